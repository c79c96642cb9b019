/**
 * What a title tells of its money, in all the words in which people do: what the form fills in never contradicts them, and
 * where it asks, the truth is among the answers.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import { certainPayment, type MoneyKind, readMoney } from './money';
import { parseScheduleSmartTitle, receivedOf } from './smart-title';

/**
 * The roles hold only through what the setup below records: one name gets a sale, one is just a
 * client, one gets a purchase. The last must stay out of all records, or its titles stop testing
 * somebody new.
 */
const [OWES, KNOWN, SUPPLIER, NEW] = ['해동상회', '하늘카페', '종로타일', '미소분식'];

// Sums in the titles lean on these. Of the 900,000 billed, 90만원 is the whole, 30만원 a part and 3만원
// a small remainder. Of the 500,000 purchase, 50만원 is the whole.
beforeEach(() => {
  openFirm([aClient({ client_name: KNOWN })]);
  booksOf(aDocument('sales', 900_000, { party: OWES }), aDocument('purchase', 500_000, { party: SUPPLIER }));
});

/**
 * Joins one word of each list, in list order, into every possible title. The start with one empty
 * text lets the first list in, and trim drops the space that an empty word would leave, so ''
 * means "nothing said here". Lists of 2, 2, 3 and 3 words give 36 titles; an empty list would give
 * none, and its family would pass unchecked.
 */
const product = (...lists: readonly (readonly string[])[]): string[] =>
  lists.reduce<string[]>(
    (said, words) => said.flatMap((text) => words.map((word) => `${text} ${word}`.trim())),
    [''],
  );

/**
 * 'billed' also covers a price of which only a part has come; 'nothing' means that no price was
 * filled in.
 */
type Truth = 'paid' | 'billed' | 'nothing';
/**
 * An empty mayFill forbids the form to fill in a price at all. An empty truth demands nothing of
 * the options, so such a family only checks that nothing is filled in.
 */
interface Family {
  titles: readonly string[];
  /** What the form may fill in by itself. */
  mayFill: readonly Truth[];
  /** One of these is offered where it asks. */
  truth: readonly MoneyKind[];
  /** And stands first. */
  isLikeliest?: true;
}

/**
 * Three families share these, so that only the words behind the price decide between paid and
 * owed.
 */
const SOLD = ['배너 8만원', '간판 수리 35만원'];
/**
 * Each key becomes the name of a test.
 */
const FAMILIES: Record<string, Family> = {
  'money that came': {
    titles: product(
      [NEW, KNOWN],
      SOLD,
      [
        '',
        ...[
          '현찰로',
          '수표로',
          '상품권으로',
          '통장으로',
          '국민은행으로',
          '기업은행 통장으로',
          '카카오페이로',
          '토스로',
        ],
        ...['사장님께', '사모님이', '상무님한테', '직원이', '현장에서', '어제', '시공하고'],
      ],
      ['받음', '입금', '결제', '입금됨', '받았어요', '완납', '들어옴', '송금받음', '결제완료'],
    ),
    mayFill: ['paid'],
    truth: ['paid'],
  },
  'money that came after the work': {
    titles: product(
      [NEW, KNOWN],
      SOLD,
      ['설치후', '시공 후', '납품하고 나서'],
      ['받음', '입금됨', '들어왔어요'],
    ),
    mayFill: ['paid'],
    truth: ['paid'],
  },
  'a sale that is still owed': {
    titles: product([NEW, KNOWN], SOLD, [
      ...[
        '',
        '외상',
        '미수',
        '미입금',
        '아직 못 받음',
        '나중에 준대',
        '다음달 입금 예정',
        '월말 결제',
        '입금 전',
      ],
      ...[
        '청구',
        '계산서 발행',
        '급함',
        '내일 설치',
        '김대리 담당',
        '010-1234-5678',
        '(2층)',
        '무상 A/S 1년',
      ],
    ]),
    mayFill: ['billed'],
    truth: ['billed'],
  },
  'money of somebody who owes it': {
    titles: product(
      [OWES],
      ['90만원', '30만원'],
      ['카카오페이', '토스', '수표', '회수', '입금', '받음', '현찰', '통장으로 들어옴', '사장님이 보내주심'],
    ),
    mayFill: [],
    truth: ['received'],
    isLikeliest: true,
  },
  'less than was billed': {
    titles: product(
      [OWES],
      ['3만원', '5만원'],
      ['절사', '탕감', '대손', '깎아줌', 'DC', '할인', '빼줌', '감면', '면제'],
    ),
    mayFill: [],
    truth: [],
  },
  'what the firm has bought of somebody new': {
    titles: product(
      ['세광LED', '부산상사', '김사장', '대성산업'],
      ['모듈 50개 5만원', '크레인 25만원', '실리콘 2박스 8만원'],
      ['', '외상', '카드', '계좌이체'],
    ),
    mayFill: [],
    truth: ['spent'],
    isLikeliest: true,
  },
  'what workers are paid': {
    titles: product(
      ['', OWES, KNOWN],
      [
        '인부 3명 20만원씩',
        '철거 김반장팀 4인 80만원',
        '김반장 외 2명 18만원씩',
        '목수 이반장 2일 30만원씩',
        '도배사 4명 25만원',
        '금속하청 250만원',
        '철거 2명 18만원씩',
      ],
    ),
    mayFill: [],
    truth: ['spent'],
    isLikeliest: true,
  },
  'what a shop or a craftsman got for the job of a client': {
    titles: product(['타일나라 600각 25박스 72만원', '전기 박기사 2일치 60만원'], [OWES, KNOWN]),
    mayFill: [],
    truth: ['spent'],
    isLikeliest: true,
  },
  'more work for somebody who owes': {
    titles: product(
      [OWES],
      [
        '설계비 150만원 별도',
        '추가 베란다 확장 350만원',
        '콘센트 추가 12만원',
        '상부장 추가 180만원',
        '도어락 2개 18만원 청구',
      ],
    ),
    mayFill: ['billed'],
    truth: ['billed'],
    isLikeliest: true,
  },
  'a purchase on credit': {
    titles: product([SUPPLIER], ['타일 30만원', '30만원', '50만원'], ['외상', '외상으로']),
    mayFill: [],
    truth: ['spent'],
    isLikeliest: true,
  },
  'a price that nobody has agreed on': {
    titles: product(
      [NEW, KNOWN],
      ['간판 500만원'],
      [
        ...[
          '될듯',
          '예상',
          '정도',
          '생각중',
          '견적',
          '견적 넣음',
          '제안',
          '불러봄',
          '얘기중',
          '고민중',
          '어떠냐고 물어봄',
        ],
        ...['부르던데', '할지도 모름', '이면 한대', '말씀하심', '희망'],
      ],
    ),
    mayFill: [],
    truth: ['offered', 'billed'],
  },
};

const filledBy = (title: string) => {
  const { price, options = [] } = readMoney(title);
  const received = price && receivedOf(price.receipt, price.rawSupplySum);
  // The missing price has to be ruled out first, since the sum is read from it next. With a sum of
  // 80,000, a receipt of 80,000 is 'paid', while 30,000 or none is 'billed'.
  const filled: Truth = !price ? 'nothing' : received === price.rawSupplySum ? 'paid' : 'billed';
  return { filled, kinds: options.map(({ kind }) => kind) };
};

test.each(Object.entries(FAMILIES))('%s', (_, { titles, mayFill, truth, isLikeliest }) => {
  // Collects every title that fails instead of stopping at the first, so one run shows all the
  // wordings that a change has broken.
  const wrong = titles.flatMap((title) => {
    const { filled, kinds } = filledBy(title);
    // Without any option the slice is empty too, so a family that expects an answer fails there.
    const offered = isLikeliest ? kinds.slice(0, 1) : kinds;
    const isOffered = !truth[0] || truth.some((kind) => offered.includes(kind));
    // The options count only where nothing was filled in. A title of paid money may thus stay
    // unfilled, as long as 'paid' is offered.
    const isTrue = filled === 'nothing' ? isOffered : mayFill.includes(filled);
    return isTrue ? [] : `${title}: ${filled} ${kinds}`;
  });
  expect(wrong).toEqual([]);
});

test('on the last day of a month, what is to be paid at its end has not come', () => {
  // The clock stands on 31 March, so 월말 and 오늘 mean the same day and only the wording tells them
  // apart.
  openFirm([], '2026-03-31T09:00:00+09:00');
  expect(filledBy(`${NEW} 현수막 5만원 월말 결제`).filled).toBe('billed');
  expect(filledBy(`${NEW} 현수막 5만원 오늘 결제`).filled).toBe('paid');
});

test('what the job of a known client takes is no sale to somebody new who is called by the same place', () => {
  const contract = anEvent({
    title: '카페 인테리어 계약금 500만원',
    client_name: '김영희(수원)',
    amount: 22_000_000,
    payment_status: 'unpaid',
  });
  // The contract is made first because the clock is set to the day it starts.
  openFirm([aClient({ client_name: '김영희(수원)' })], `${contract.start_date}T09:00:00+09:00`);
  booksOf(contract);
  // This title shares both 수원 and 카페 with the client and his job; the 떡집 below shares only the
  // place, so it remains a name of its own.
  expect(parseScheduleSmartTitle('수원 카페 폐기물 70만원').hasPrice).toBe(false);
  expect(parseScheduleSmartTitle('수원 떡집 간판 70만원')).toMatchObject({ vendorName: '수원 떡집' });
});

test('who delivers on credit is owed it, wherever the title names him', () => {
  const [option] = readMoney('주방 상부장 발주 한샘대리점 410만원 외상').options ?? [];
  expect(option).toEqual({ kind: 'spent', sum: 4_100_000, party: '한샘대리점' });
});

test('a subcontractor who got a part is owed the rest', () => {
  const { options = [] } = readMoney(`대성금속 금속하청 600만원 계약금 200만원 이체 ${OWES}`);
  // The sum stays the whole 6,000,000 and the 2,000,000 stands beside it, which leaves 4,000,000
  // owed. The client at the end of the title must not become the party.
  expect(options[0]).toEqual({ kind: 'spent', sum: 6_000_000, party: '대성금속', received: 2_000_000 });
});

test('what a client keeps back is not taken for what he has paid', () => {
  for (const kept of ['하자유보 10 남김', '10만원 유보', '하자유보금 10만원', '10 남음']) {
    const title = `${OWES} 잔금 80만원 입금 ${kept}`;
    const { options = [] } = readMoney(title);
    // The title stands on both sides so that a failure shows which wording caused it.
    expect([title, options[0]]).toEqual([title, { kind: 'received', sum: 800_000, party: OWES }]);
    // Leaving the payment undecided is allowed, but a sum changed by what was kept back, such as
    // 700,000, is not.
    expect([undefined, 800_000]).toContain(certainPayment(title, options)?.sum);
  }
});

test('a supplier who is named beside the customer of his site may be paid what he is owed', () => {
  const { options = [] } = readMoney(`${SUPPLIER} ${KNOWN} 타일공사 끝남 30만원 보냄`);
  // It may stand anywhere among the options, as the title leaves open what the money was for.
  expect(options).toContainEqual({ kind: 'repaid', sum: 300_000, party: SUPPLIER });
});
