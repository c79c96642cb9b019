/*
 * Checks what a sum in a job's title is taken for, and what the user is told or offered when the
 * title alone does not settle it. Most cases put a user in the shared state, fill the books with
 * booksOf, and pass a title to openMoney or to the readers beneath it, such as moneyOptions. What
 * comes back is a list of options with kind, sum and party, in which the first is the likeliest.
 * The user, the clients, the draft and the opened form are module state that outlives a test, so a
 * case has to set up what it depends on before the title is read.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent, USERS } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { certainPayment, moneyOptions, readMoney } from '../../books/titles/money';
import { saysPaidByUs } from '../../books/titles/payout';
import { openClientIn, parseScheduleSmartTitle, receivedOf } from '../../books/titles/smart-title';
import { noteOnCost, payeeIn } from '../../books/titles/spending';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { addDays, today } from '../../core/values/dates';
import { eventDraft } from '../event-modal/draft';
import { formOf, newForm } from '../event-modal/form';
import { openedForm } from '../event-modal/open';
import { recordOf } from '../event-modal/record';
import { labelsOf, saidOption } from './money-choice';
import { noteOnLeftOut } from './notices';
import { fieldsOf, leaveMoneyOut, openMoney, voucherOf } from './open-money';

/**
 * Only fragments of the two notes, matched with toContain. The first also begins the LEFT_OUT text
 * in notices.ts, so rewording that sentence breaks these cases.
 */
const [LEFT_OUT, SECOND_PURCHASE] = ['제목의 금액은 장부에 적지 않았습니다', '새 매입으로 적었습니다'];

// The first two rows leave the cost at 0, so the title's sum is still unanswered. The next two
// have 1,320,000 typed in as a cost although the same sum is already owed for a purchase, so it
// would stand in the books twice. The last is a small cost that matches no debt and needs no word.
test.each([
  ['하도급비 132만원 송금 완료', 0, LEFT_OUT],
  ['잔금 132만원 송금', 0, LEFT_OUT],
  ['하도급비 132만원 송금 완료', 1_320_000, SECOND_PURCHASE],
  ['외상값 132만원 송금 완료', 1_320_000, SECOND_PURCHASE],
  ['부속 5만원 현금 결제', 50_000, undefined],
])('"%s" to a subcontractor who is owed 1,320,000, with a cost of %i', (title, expenseAmount, said) => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('purchase', 1_320_000, { party: '대명전기' }));
  const form = { ...newForm('2026-03-10'), title: `대명전기 ${title}`, client: '대명전기', expenseAmount };
  // The order matters: noteOnCost is asked only when noteOnLeftOut has nothing to say. A sum that
  // is still open therefore hides the note on a second purchase.
  const note = noteOnLeftOut(form) ?? noteOnCost(recordOf(form, undefined, true));
  if (said) expect(note).toContain(said);
  else expect(note).toBeUndefined();
});

// Sums are in ten thousands, and the list must match in full and in order. Costs named side by
// side are added up, as 20 for material and 10 for labour give "spent 30". What the form already
// holds is not offered again: a cost of 200,000 in its field empties the list. "paid 0" stands for
// a payment whose size the title does not tell.
test.each([
  ['간판 110만원 외주비 20만원', {}, ['spent 20']],
  ['간판 110만원 외주비 20만원', { expenseAmount: 200_000 }, []],
  ['간판 110만원 재료비 20만원 인건비 10만원', {}, ['spent 30']],
  ['간판 110만원 마진 20만원', {}, []],
  ['간판 110만원 중 40 받음', {}, ['paid 40']],
  ['간판 110만원 계약금 30만원 외주비 20만원', {}, ['paid 30', 'spent 20']],
  ['간판 110만원 계약금 30만원', { paidAmount: 300_000 }, []],
  ['간판 110만원 계약금 30만원 다음주 입금', {}, []],
  // So all of it will be paid, which says of nothing that it has been.
  ['간판 110만원 계약금 50만원 잔금 60만원', {}, []],
  ['간판 110만원 계약금 30%(33만원) 중도금 40%(44만원) 잔금 30%(33만원)', {}, []],
  ['간판 110만원 계약금 44만원(40%) 잔금 66만원(60%)', {}, []],
  // Only the user knows how much.
  ['간판 110만원 일부 입금', {}, ['paid 0']],
])('"%s" for 1,100,000, with %o in the form, also names: %j', (title, known, options) => {
  state.currentUser = USERS.admin;
  // The known fields are spread last, so that they replace the defaults of a new form.
  const form = { ...newForm('2026-03-10'), title, client: '하늘카페', amount: 1_100_000, ...known };
  expect(openMoney(form).map(({ kind, sum }) => `${kind} ${sum / 10_000}`)).toEqual(options);
});

// Here the sums are in whole won. Two banners were billed at 60,000; a new total of 90,000 for
// three might be a bill or a payment on either side, so all four kinds are offered. An addition of
// 30,000 yields no list at all, which is undefined and not an empty one.
test.each([
  ['배너 3장으로 변경이요 총 9만원', ['billed 90000', 'paid 90000', 'received 90000', 'spent 90000']],
  ['배너 2장→3장 3만원 추가', undefined],
])('"%s" from whom two of them were billed', (title, options) => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('sales', 60_000, { party: '행복마트' }));
  const read = readMoney(`행복마트 ${title}`).options;
  expect(read?.map(({ kind, sum }) => `${kind} ${sum}`)).toEqual(options);
});

// noteOnUnbooked answers an open sum before it looks at the user's rights. That the employee gets
// the office's note therefore also shows that openMoney offers an employee nothing for this title.
test('an employee, for whom nothing is booked, is told to pass a sum on', () => {
  state.currentUser = USERS.staff;
  const noteOn = (title: string) => {
    const form = { ...newForm('2026-03-10'), title, client: '하늘카페' };
    return noteOnLeftOut(form);
  };
  expect(noteOn('하늘카페 배너 5만원 받음')).toContain('사무실에 알려 주세요');
  // Without a sum in the title there is nothing to pass on.
  expect(noteOn('하늘카페 배너 설치')).toBeUndefined();
});

/** The possible kinds of a title's money, each with its sum in ten thousands. */
const openIn = (title: string, client = '') =>
  openMoney({ ...newForm('2026-03-10'), title, client }).map(({ kind, sum }) => `${kind} ${sum / 10_000}`);

// A digit after a unit counts the next lower one: 3백5 is 350 and 2천5 is 2500, both in ten
// thousands, while a parcel fee of 3천5 is 3,500 won and so 0.35. Parts of a price are added, 60
// and 40 giving 100, and 10% off 100 leaves 90. At 8,000 a metre, one length of 10 m costs 80,000
// and three cost 240,000, so both readings have a row.
test.each([
  ['간판 3백', 'billed 300'],
  ['도배 60만원 인건비 40만원', 'billed 100'],
  ['간판 3백5', 'billed 350'],
  ['간판 2천5', 'billed 2500'],
  ['간판 1억2 계약금 3천', 'received 3000'],
  ['택배비 3천5', 'spent 0.35'],
  ['담배 4500', 'spent 0.45'],
  ['창고 4500 중 1500 입금', 'billed 4500'],
  ['간판 350~400만', 'billed 400'],
  ['목수 일당 25', 'spent 25'],
  ['추가 120', 'billed 120'],
  ['관리비에서 200 들어옴', 'received 200'],
  ['간판 330에서 300으로', 'billed 300'],
  ['총공사비 2600으로 증액', 'billed 2600'],
  ['간판 100만원 10% 할인', 'billed 90'],
  ['바닥 에폭시 170만원 받기로 했어', 'billed 170'],
  // It says of nothing what was sold.
  ['30만원 팔았어', 'billed 30'],
  // Of each piece's length, or of all together
  ['펜스 현수막 10m 3장 m당 8천원', 'billed 24'],
  ['펜스 현수막 10m 3장 m당 8천원', 'billed 8'],
  ['간판 교체 15만원 안하기로 함', undefined],
  ['미수 50만원 다음달로 이월', undefined],
  ['입간판 반품 18만원', undefined],
  ['105동 1203호 방문', undefined],
  ['H빔 200x200 12개 도착', undefined],
])('"%s" books nothing by itself and offers, among others: %s', (title, truth) => {
  state.currentUser = USERS.admin;
  const options = openIn(`하늘카페 ${title}`, '하늘카페');
  // A truth need only be among the options, wherever it stands. A row with undefined is stricter,
  // as nothing may be offered for it.
  if (truth) expect(options).toContain(truth);
  else expect(options).toEqual([]);
});

// The first column is the client in the form, the last the party that the option must name, and
// the two may differ: a shop that sold on credit is owed the money even when the form holds the
// client whose site it was for. Sums are worked out before they are offered: 120,000 with VAT on
// top is 132,000, two carpenters at 250,000 make 500,000, and three days at that rate 750,000. An
// empty party means that the cost is tied to nobody.
test.each([
  ['한국유통', '한국유통 포맥스 10장 12만원 매입', 'spent', 120_000, '한국유통'],
  ['', '부가세 2기 확정 38만1천원 납부', 'spent', 381_000, ''],
  ['', '카페모모 인테리어 800만 계약금 200만 받음', 'billed', 8_000_000, '카페모모'],
  ['', '이월 만복상회 8만5천', 'carried', 85_000, '만복상회'],
  ['', '옛날장부 진미식당 35만 남음', 'carried', 350_000, '진미식당'],
  ['한국유통', '한국유통 포맥스 10장 12만원 부가세 별도 외상', 'spent', 132_000, '한국유통'],
  ['한국유통', '한국유통 포맥스 10장 12만원 외상', 'spent', 120_000, '한국유통'],
  ['한국유통', '한국유통 포맥스 10장 12만원', 'spent', 120_000, '한국유통'],
  ['', '하늘카페 방수 하자 무상 우레탄 12만원 외상 한국유통', 'spent', 120_000, '한국유통'],
  ['정우전기', '정우전기 지난달 외상 45만원 송금함', 'repaid', 450_000, '정우전기'],
  ['한국유통', '한국유통 외상값 18만원', 'repaid', 180_000, '한국유통'],
  ['정우전기', '정우전기 외상값 14만원 입금함', 'repaid', 140_000, '정우전기'],
  ['한국유통', '한국유통 18만원 이체', 'repaid', 180_000, '한국유통'],
  ['한국유통', '한국유통 18만원 카드', 'repaid', 180_000, '한국유통'],
  ['정우전기', '정우전기 배선 12만원 카드', 'spent', 120_000, '정우전기'],
  ['', '태산스카이 크레인 35만원 현금 지급', 'spent', 350_000, '태산스카이'],
  ['', '동양아크릴에서 아크릴판 8만원 구입', 'spent', 80_000, '동양아크릴'],
  ['', '관리비 12만원 이체', 'spent', 120_000, ''],
  ['', '옥외광고협회 회비 10만원', 'spent', 100_000, '옥외광고협회'],
  ['', '월 임대료 50만원', 'spent', 500_000, ''],
  ['', '한빛전기 배선공사 90만원 계산서 받음', 'spent', 900_000, '한빛전기'],
  ['', '폐기물 66만원 우성환경 이체', 'spent', 660_000, '우성환경'],
  ['', '폐기물 66만원 국민은행 이체', 'spent', 660_000, ''],
  ['', '점심 24000 카드', 'spent', 24_000, ''],
  // Whoever eats or shops there pays at once, and owes nothing.
  ['', '점심 김밥 1만2천원', 'spent', 12_000, ''],
  ['', '대성식당 점심 2만7천원', 'spent', 27_000, ''],
  ['', '대성식당 점심 2만7천원 외상', 'spent', 27_000, '대성식당'],
  ['', '편의점 생수 4천원', 'spent', 4000, ''],
  ['', '대한현수막 출력비 4만5천원 외상', 'spent', 45_000, '대한현수막'],
  ['', '래미안 1203호 폐기물 처리비 45만원 지출', 'spent', 450_000, ''],
  ['하늘카페', '하늘카페 주차비 1만원', 'spent', 10_000, '하늘카페'],
  ['하늘카페', '하늘카페 잔금 50만원 결제', 'received', 500_000, '하늘카페'],
  ['', '서초현장 전기자재 32만원 카드', 'spent', 320_000, ''],
  ['', '지게차 임대 3일 60만원', 'spent', 600_000, ''],
  ['', '크레인 25톤 70만원', 'spent', 700_000, ''],
  ['', '동양철강 각파이프 396만원', 'spent', 3_960_000, '동양철강'],
  ['', '새한건재 방수액 5통 30만원 외상', 'spent', 300_000, '새한건재'],
  // Owed to the shop, whoever it was bought for.
  ['하늘카페', '새한건재 방수액 5통 30만원 외상 하늘카페 현장', 'spent', 300_000, '새한건재'],
  ['', '미장 김반장 25만원 현금', 'spent', 250_000, '김반장'],
  ['', '목수 2명 일당 25만원씩', 'spent', 500_000, ''],
  ['', '목수 일당 25만원 2명 지급', 'spent', 500_000, ''],
  ['', '목수 일당 25만원 3일치 지급', 'spent', 750_000, ''],
  // He may have been paid, and is no work.
  ['', '최미장 62만원 입금', 'spent', 620_000, '최미장'],
  ['', '오철거 62만 입금', 'spent', 620_000, '오철거'],
  // For each of them, or for both?
  ['', '목수 2명 일당 50만원 지급', 'spent', 500_000, ''],
  ['', '조명 4개 개당 3만원 구입', 'spent', 120_000, ''],
  ['한국유통', '한국유통 아크릴 12만원, 본드 3만원 구입', 'spent', 150_000, '한국유통'],
] as const)('with the party "%s", "%s" may be: %s %i, %s', (client, title, kind, sum, party) => {
  state.currentUser = USERS.admin;
  // The supplier's open bill is exactly 180,000. That is why a bare transfer of 180,000 is
  // expected as "repaid", while 120,000 for goods from the same supplier is a new cost.
  booksOf(aDocument('purchase', 180_000, { party: '한국유통' }), aDocument('sales', 500_000));
  state.clients = [aClient({ client_name: '정우전기', grade: 'partner' })];
  // Wherever this suite replaces state.clients, announceAllRows follows before a title is read.
  // Keep that order when adding a case.
  announceAllRows();
  const options = openMoney({ ...newForm('2026-03-10'), title, client });
  // Other options may stand beside this one, but kind, sum and party must all match in the same
  // option.
  expect(options).toContainEqual({ kind, sum, party });
});

// Goods taken on credit are not paid yet, so the word for credit alone gives false. A verb of
// sending or paying back turns it into a payment, also when the sum is a bare 410 without its
// unit.
test.each([
  ['을지아크릴에서 아크릴판 8만원 현금으로 샀음', true],
  ['동아철물 외상값 30만원 갚음', true],
  ['동아철물 페인트 20만원 외상', false],
  ['한샘대리점 외상 410만원 송금', true],
  ['한샘대리점 외상 410 송금', true],
])('"%s" is paid: %s', (title, isPaid) => expect(saysPaidByUs(title)).toBe(isPaid));

test('what a job takes is a purchase, whether the shop is owed it, named or neither; what work takes is its own cost', () => {
  const title = '새한건재 방수액 30만원 외상 하늘카페 현장';
  const form = { title, client: '하늘카페', amount: 0, startDate: '2026-03-10' };
  const owed = { kind: 'spent', sum: 300_000, party: '새한건재' } as const;
  // The seller differs from the form's client, so the entry moves to the seller and becomes an
  // expense. toEqual also proves that no further field is touched.
  expect(fieldsOf(owed, form)).toEqual({
    client: '새한건재',
    expenseAmount: 300_000,
    paymentStatus: 'expense',
  });
  // A known name, of whom nothing was bought yet
  const first = { ...form, title: '한빛목재 합판 30만원 외상', client: '한빛목재' };
  expect(fieldsOf({ ...owed, party: '한빛목재' }, first)).toMatchObject({ client: '한빛목재' });
  // Here the option names the job's own client, who sold nothing. The client is emptied, so that
  // the purchase is not put down to a customer.
  const paid = { ...form, title: '하늘카페 방수액 30만원' };
  expect(fieldsOf({ ...owed, party: '하늘카페' }, paid)).toMatchObject({
    client: '',
    paymentStatus: 'expense',
  });
  // The same sum spent on work changes only the cost. Client and payment status are absent from
  // the result, and the job stays what it was.
  const work = { ...form, title: '하늘카페 방수 30만원 들었음' };
  expect(fieldsOf({ ...owed, party: '하늘카페' }, work)).toEqual({ expenseAmount: 300_000 });
});

// The debt in the second column is in won, the answer in ten thousands. A share is taken from what
// is owed, so 50% of 3,000,000 is 150, and "paid in full" takes the whole 50,000. Where nothing is
// owed, the same kind of receipt is expected as "paid" and not as "received". Rates are multiplied
// out: three workers at 170,000 give 51, three months at 450,000 give 135.
test.each([
  ['하늘카페 잔금 5만원 입금', 50_000, 'received 5'],
  ['하늘카페 잔금 5만원 입금 예정', 50_000, undefined],
  ['하늘카페 45만원 중 20만원 입금', 450_000, 'received 20'],
  ['하늘카페 45만원 중 20만원 입금', 3_000_000, 'received 20'],
  ['하늘카페 잔금 완납', 50_000, 'received 5'],
  ['하늘카페 선금 50% 입금', 3_000_000, 'received 150'],
  ['하늘카페 절반 입금', 3_000_000, 'received 150'],
  ['하늘카페 간판값 받음', 50_000, 'received 5'],
  ['하늘카페 5만원 입금', 0, 'paid 5'],
  ['하늘카페 5만원', 50_000, 'received 5'],
  ['하늘카페 베란다 페인트 45만원 입금', 450_000, 'received 45'],
  ['하늘카페 간판 180만원 중 90만원 선금받음', 1_800_000, 'received 90'],
  ['하늘카페 배너 6만원 5만원에 해줌', 0, 'billed 5'],
  ['하늘카페 목수 인건비 30만원 현금', 300_000, 'spent 30'],
  ['하늘카페 목공 인건비 40만원 보냄', 0, 'spent 40'],
  ['하늘카페 철거 인부 3명 일당 17만원 줬어', 0, 'spent 51'],
  ['하늘카페 철거 김반장 이틀 50만원 이체', 0, 'spent 50'],
  ['하늘카페 철거 1/6~7 김반장 2일 60만원', 0, 'spent 60'],
  ['하늘카페 인부 3명 4일 18만씩 216만원 이체', 0, 'spent 216'],
  ['하늘카페 목수 두명 왔고 56만원 줬어', 500_000, 'spent 56'],
  ['하늘카페 하자보수 실리콘값 2만원 들었어', 0, 'spent 2'],
  ['하늘카페 강화도어 110만원 유리집 송금', 0, 'spent 110'],
  ['하늘카페 도배 장판 220만원 한반장 외상', 0, 'spent 220'],
  ['하늘카페 계약금 50 받음', 0, 'prepaid_in 50'],
  // 중도금 is no 도금, where metal is plated.
  ['하늘카페 중도금 30 입금', 500_000, 'received 30'],
  ['하늘카페 잔금 2310 3/9에 들어옴', 30_000_000, 'received 2310'],
  ['점심 8500 카드', 0, 'spent 0.85'],
  ['하늘카페 창틀 실리콘 9만원 완료 내일 준대', 0, 'billed 9'],
  ['하늘카페 4만원 현금으로 받음 작년거', 40_000, 'received 4'],
  ['하늘카페 간판 150만원 매달 50만원씩', 0, 'billed 150'],
  ['하늘카페 간판 150만원 50만원씩 3개월', 0, 'billed 150'],
  ['하늘카페 전기이월 120만원', 0, 'carried 120'],
  ['하늘카페 예전 미수금 120만원', 0, 'carried 120'],
  ['하늘카페 이월금 120만원', 0, 'carried 120'],
  ['하늘카페 작년 간판 120만원', 0, 'carried 120'],
  ['지난주 목수 1명 28만원 아직 못줌', 0, 'spent 28'],
  ['하늘카페 물받이 청소 사람 셋 각 8만원', 0, 'spent 24'],
  ['하늘카페 휀스 임대 월 45만원 3개월치', 0, 'billed 135'],
  ['하늘카페 방수 1000만원 기성 50% 청구', 3_000_000, 'billed 500'],
  ['하늘카페 3월분 기성 500 청구', 3_300_000, 'billed 500'],
  ['하늘카페 90만원 30만씩 세번', 880_000, 'received 90'],
  ['하늘카페 1층 2층 안내판 각 4만5천', 0, 'billed 9'],
  ['하늘카페 화분받침 4만2천', 880_000, 'billed 4.2'],
  ['하늘카페 간판 90 불렀음', 0, 'offered 90'],
  ['하늘카페 타일 줄눈 견적 120 얘기함', 0, 'offered 120'],
  ['하늘카페 크레인 30만원 불렀음', 0, 'spent 30'],
  ['하늘카페 싱크대 5만원 받았고 문고리 2만원은 나중에 준대', 0, 'paid 5'],
  ['하늘카페 지난달 사다리차 12만원 못받음', 0, 'carried 12'],
  ['하늘카페 지난해 공사비 120만원', 0, 'carried 120'],
])('"%s" of a client who owes %i is most likely: %s', (title, owed, said) => {
  state.currentUser = USERS.admin;
  // A debt of 0 means empty books, not a bill of nothing.
  booksOf(...(owed ? [aDocument('sales', owed, { party: '하늘카페' })] : []));
  expect(openIn(title, '하늘카페')[0]).toBe(said);
});

// With empty books only the words can tell a cost from a sale. Each of two workers gets 100,000,
// hence "spent 20", and two signs at 700,000 make "billed 140". Moving the firm's own money
// between accounts offers nothing, so the first option is undefined.
test.each([
  ['한샘대리점 외상 410 송금', 'spent 410'],
  ['대성총판 외상값 200만원 이체', 'spent 200'],
  ['대성목재 150 결제', 'spent 150'],
  ['이군 박군 10만원씩', 'spent 20'],
  ['사다리 빌림 하루 3만원', 'spent 3'],
  ['경유 7만', 'spent 7'],
  ['점심 백반 넷 36000', 'spent 3.6'],
  ['간판 하나에 70 두개', 'billed 140'],
  ['배너 단가 3천원 내림', undefined],
  // It is the firm's own, before and after.
  ['대표 가수금 200만원', undefined],
  ['통장이체 국민에서 신한 300만', undefined],
])('"%s" to somebody new is most likely: %s', (title, said) => {
  state.currentUser = USERS.admin;
  booksOf();
  expect(openIn(title)[0]).toBe(said);
});

// Both titles name the goods of the open bill as well as the party. The payment is then a part of
// that bill, "received" for a sale and "repaid" for a purchase, and not a new sale or cost.
test('money for what was billed pays that bill, on either side', () => {
  state.currentUser = USERS.admin;
  booksOf(
    { ...aDocument('sales', 1_200_000, { party: '하늘카페' }), title: '하늘카페 네온' },
    { ...aDocument('purchase', 1_900_000, { party: '한빛조명' }), title: '한빛조명 조명탑' },
  );
  expect(openIn('하늘카페 네온 잔금 60 받음', '하늘카페')[0]).toBe('received 60');
  expect(openIn('한빛조명 조명탑 값 중에 95만원 송금', '한빛조명')[0]).toBe('repaid 95');
});

// The supplier is owed 500,000. "All paid back" has no figure and takes that whole debt, hence 50,
// and of "30 paid, 20 left" the paid part counts. A sum that must still be sent offers nothing,
// even when it equals the debt.
test.each([
  ['레일등 열개 17만원 카드', 'spent 17'],
  ['못이랑 장갑 12300원', 'spent 1.23'],
  ['30 갚고 20 남음', 'repaid 30'],
  ['외상값 다 갚음', 'repaid 50'],
  ['2만원 환불받음', 'received 2'],
  ['단가 올랐어요 17만원', undefined],
  ['50만원 월요일에 보내야 돼', undefined],
  ['20만원 월요일에 보내야 돼', undefined],
])('"%s" of a supplier who is owed money is most likely: %s', (title, said) => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('purchase', 500_000, { party: '한빛조명' }));
  expect(openIn(`한빛조명 ${title}`, '한빛조명')[0]).toBe(said);
});

test('what a job takes is a cost, also when it is noted after the job', () => {
  state.currentUser = USERS.admin;
  const title = '폐기물 1톤 35만';
  const job = { client_name: '하늘카페', amount: 3_000_000, payment_status: 'paid', is_done: true } as const;
  // The dates are counted from today, so that the job has been over for two days whenever the test
  // runs. It is also paid, which leaves the client no open bill to which the 350,000 could belong.
  booksOf(anEvent({ ...job, start_date: addDays(today(), -9), end_date: addDays(today(), -2) }));
  expect(openIn(title, '하늘카페')[0]).toBe('spent 35');
});

test('a part of a contract that came in without a figure is the one that is asked for now', () => {
  state.currentUser = USERS.admin;
  const title = '하늘카페 외벽 도장 1000만원 계약금 30% 중도금 40% 잔금 30%';
  const job = { title, client_name: '하늘카페', amount: 10_000_000, payment_status: 'unpaid' } as const;
  booksOf(anEvent({ ...job, start_date: today(), end_date: addDays(today(), 9) }));
  // The title has no figure, so it comes from the contract: 30% of 10,000,000 is 3,000,000. The
  // whole price remains as the second choice.
  expect(openIn('하늘카페 계약금 입금', '하늘카페')).toEqual(['received 300', 'received 1000']);
  const isCertain = (text: string) => certainPayment(text, moneyOptions(text, '하늘카페')) !== undefined;
  // The last of these, 2,500,000, is not the agreed 30%, yet it still counts as certain.
  const parts = ['계약금 300만원', '중도금 400만원', '계약금 250만원'].map((part) => `하늘카페 ${part} 입금`);
  expect(parts.every(isCertain), 'it has no other open bill').toBe(true);
});

test('a stage of a contract that is billed in stages pays no other debt', () => {
  state.currentUser = USERS.admin;
  const items = [{ name: '목공', qty: 1, unitPrice: 20_000_000 }];
  // The stage flag sits in the quote and not in the job's own fields. The job's 22,000,000 is this
  // line of 20,000,000 with a tenth added.
  const quote = { items, memo: '', files: [], hasStageBills: true };
  const job = { client_name: '하늘카페', amount: 22_000_000, payment_status: 'none', quote_data: quote };
  booksOf(
    aDocument('sales', 1_650_000, { party: '하늘카페' }),
    anEvent({ ...job, title: '하늘카페 리모델링' }),
  );
  const said = ['중도금 880만원 입금', '잔금 165만원 입금', '중도금 100 입금'].map(
    (money) => openIn(`하늘카페 ${money}`, '하늘카페')[0],
  );
  // Only 1,650,000 is owed outside the contract. The 8,800,000 exceeds that and is expected as
  // "paid", while 1,650,000 and 1,000,000 fit within the debt and are "received".
  expect(said).toEqual(['paid 880', 'received 165', 'received 100']);
});

test('money of a client who owes nothing is no debt that he pays', () => {
  state.currentUser = USERS.admin;
  const labels = (...owed: Parameters<typeof booksOf>) => {
    booksOf(...owed);
    // Three labels are taken although two are expected below, so a third button would make those
    // comparisons fail.
    return labelsOf(moneyOptions('하늘카페 계약금 30만원 입금', '하늘카페')).slice(0, 3);
  };
  expect(labels()).toEqual(['30만원 선금으로 받음', '30만원 선금으로 줌']);
  expect(labels(aDocument('sales', 500_000, { party: '하늘카페' }))[0]).toBe('밀린 30만원 받음');
  // Work that lies nine days ahead is no debt yet. Its money gets a label of its own, neither
  // overdue nor a deposit.
  const planned = anEvent({
    client_name: '하늘카페',
    amount: 900_000,
    payment_status: 'unpaid',
    start_date: addDays(today(), 9),
  });
  expect(labels(planned)).toEqual(['예정된 일 30만원 받음', '30만원 선금으로 줌']);
  const isCertain = (text: string) => certainPayment(text, moneyOptions(text, '하늘카페')) !== undefined;
  // The planned job is still in the books here. Its full price of 900,000 is certain to be meant;
  // 800,000 is not.
  expect(['하늘카페 잔금 90만원 입금', '하늘카페 잔금 80만원 입금'].map(isCertain)).toEqual([true, false]);
});

test('what a supplier takes off is no new cost, also once he is paid', () => {
  state.clients = [aClient({ client_name: '삼우시트', grade: 'partner', memo: '[거래구분: purchase]' })];
  announceAllRows();
  // The supplier's bill is tried once open and once fully paid. Without an open bill a return
  // could easily be mistaken for a new purchase, so both must give an empty list.
  for (const paid of [0, 187_000]) {
    booksOf(aDocument('purchase', 187_000, { party: '삼우시트', paid }));
    expect(moneyOptions('삼우시트 반품 3만원 차감')).toEqual([]);
    expect(moneyOptions('삼우시트 시트지 2롤 반품 44,000')).toEqual([]);
  }
});

test('what was taken off a bill is no sale, also once the rest is paid', () => {
  // The bill is settled in full, so no open debt is left to show that the 30,000 is a discount.
  // The words alone must keep it from becoming a sale.
  booksOf(aDocument('sales', 330_000, { party: '하늘카페', paid: 330_000 }));
  expect(moneyOptions('하늘카페 표지판 3만원 할인해줌', '하늘카페')).toEqual([]);
});

// The sum equals the open bill of 380,000, which would otherwise look just like its payment. The
// word for a bad debt has to outweigh that match.
test.each(['대손', '대손 폐업', '대손처리'])('"%s" brings no money', (lost) => {
  booksOf(aDocument('sales', 380_000, { party: '하늘카페' }));
  expect(moneyOptions(`하늘카페 38만원 ${lost}`, '하늘카페')).toEqual([]);
});

// The first sum is the whole debt and the second the part that came, so 1,000,000 must lead the
// options. Likeliest is not certain, though, and certainPayment still declines it.
test.each(['220 중 100 카드', '잔금 220만원 중 100만원 이체'])('of "%s" the second sum has come', (said) => {
  booksOf(aDocument('sales', 2_200_000, { party: '하늘카페' }));
  const options = moneyOptions(`하늘카페 ${said}`, '하늘카페');
  expect(options[0]).toMatchObject({ kind: 'received', sum: 1_000_000 });
  expect(certainPayment(said, options)).toBeUndefined();
});

// The sum equals the debt in all rows, so only the words after it decide. A means of payment by
// itself counts as received, but a wish to pay by card, a card terminal or a request for a receipt
// does not.
test.each([
  ['카드', true],
  ['국민은행 입금', true],
  ['오늘 현금으로 받았습니다', true],
  ['입금 세금계산서 발행함', true],
  ['받음 나머지 다음달', true],
  ['카드로 하자고 함', false],
  ['카드로 달라고', false],
  ['카드 단말기 가져가기', false],
  ['현금 영수증 요청', false],
])('50만원 %s: it has certainly come: %s', (said, isCertain) => {
  booksOf(aDocument('sales', 500_000, { party: '하늘카페' }));
  const text = `하늘카페 50만원 ${said}`;
  expect(certainPayment(text, moneyOptions(text, '하늘카페')) !== undefined).toBe(isCertain);
});

test('a debt from earlier books is owed by a client and to a supplier', () => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('purchase', 50_000, { party: '한국유통' }));
  // The option is the same for both parties apart from the name. The side comes from the books:
  // whoever has sold to the firm is owed the money, and a party without any entry is taken for a
  // client who owes it.
  const tell = (party: string) => {
    const option = { kind: 'carried', sum: 380_000, party } as const;
    return [voucherOf(option, '2026-03-10')?.direction, labelsOf([option])[0]];
  };
  expect(tell('한국유통')).toEqual(['purchase', '38만원 이월 미지급']);
  expect(tell('하늘카페')).toEqual(['sales', '38만원 이월 미수']);
});

// 9천 may be 9,000 won or, with the ten thousands left unsaid, 90,000,000. In the unit of openIn
// these are 0.9 and 9000.
test('two readings of one figure are offered, and not their sum', () => {
  state.currentUser = USERS.admin;
  booksOf();
  const billed = openIn('하늘카페 스티커 30장 9천').filter((option) => option.startsWith('billed'));
  // Sorted, because only the set of readings matters here and not which of them comes first.
  expect(billed.toSorted()).toEqual(['billed 0.9', 'billed 9000']);
  // Nobody spends 90 million so.
  const spent = openIn('철거폐기물 마대 30장 9천').filter((option) => option.startsWith('spent'));
  expect(spent).toEqual(['spent 0.9']);
});

test('what the user has said of a sum is asked no more, until the sum changes', () => {
  state.currentUser = USERS.admin;
  booksOf();
  const form = { ...newForm('2026-03-10'), title: '하늘카페 간판 하자 공제 5만원', client: '하늘카페' };
  // leaveMoneyOut is given no form, so the draft must be set before it. The later checks read the
  // draft again, since the form above does not carry the answer.
  eventDraft.set(form);
  expect(openMoney(form)).not.toEqual([]);
  leaveMoneyOut();
  expect(openMoney(eventDraft.get())).toEqual([]);
  // The answer holds for the sum and not for the wording: a word added to the title keeps it,
  // while 70,000 in place of 50,000 asks anew.
  expect(openMoney({ ...eventDraft.get(), title: `${form.title} 완료` })).toEqual([]);
  expect(openMoney({ ...eventDraft.get(), title: '하늘카페 간판 하자 공제 7만원' })).not.toEqual([]);
});

// "Last year" describes the sign, the rate or the design here, not the debt, and the price is
// plain enough to leave nothing open. A bare sign of last year with its price is expected as
// "carried" in the table further up.
test.each([
  '하늘카페 작년 간판 수리 12만원',
  '하늘카페 간판 작년 단가로 12만원',
  '하늘카페 현수막 작년 시안 5만원',
])('"%s" is work of today', (title) => {
  state.currentUser = USERS.admin;
  booksOf();
  expect(openIn(title, '하늘카페')).toEqual([]);
});

test.each([
  ['사다리차 12만원', 'spent 12'],
  ['폐기물 처리 45만원', 'spent 45'],
  ['추가공사 45만원', undefined],
])('"하늘카페 %s" has its price; while a contract goes on there: %s', (goods, said) => {
  state.currentUser = USERS.admin;
  const job = { client_name: '하늘카페', amount: 44_000_000, payment_status: 'unpaid' };
  booksOf(anEvent({ ...job, title: '하늘카페 인테리어' }));
  expect(openIn(`하늘카페 ${goods}`, '하늘카페')).toEqual([]);
  // The same contract, now with its terms in the title: 10,000,000 and 34,000,000 make up the
  // 44,000,000. Only then may goods with a price be a cost of that contract, and an extra job
  // still offers nothing.
  booksOf(anEvent({ ...job, title: '하늘카페 인테리어 계약금 1000만원 잔금 3400만원' }));
  const options = openIn(`하늘카페 ${goods}`, '하늘카페');
  if (said) expect(options).toContain(said);
  else expect(options).toEqual([]);
});

// Only what the new title adds to the stored job is offered. Deposit and balance of 100 and 230
// have both come, so "paid 330" names the total and not the rest, and it vanishes once 3,300,000
// are recorded. A remark in brackets changes nothing, while a new price of 350 is offered as a
// bill.
test.each([
  ['330만원 계약금 100만원 입금 잔금 230만원 입금', 1_000_000, ['paid 330']],
  ['330만원 계약금 100만원 입금 잔금 230만원 입금', 3_300_000, []],
  ['330만원 계약금 100만원 입금 잔금 230만원 (급함)', 1_000_000, []],
  ['350만원 계약금 100만원 입금', 1_000_000, ['billed 350']],
])('a job of 3,300,000 that is retitled "%s", with %i received, offers %j', (terms, paid_amount, options) => {
  state.currentUser = USERS.admin;
  const payment_status = paid_amount < 3_300_000 ? 'partial' : 'paid';
  const title = '하늘카페 간판 330만원 계약금 100만원 입금 잔금 230만원';
  const sums = { amount: 3_300_000, paid_amount, payment_status };
  const [job] = booksOf(anEvent({ client_name: '하늘카페', title, ...sums }));
  const form = formOf(job!);
  eventDraft.set(form);
  // The opened form keeps the old title and sums, and the form passed below differs from it in the
  // title alone.
  openedForm.set(form);
  const found = openMoney({ ...form, title: `하늘카페 간판 ${terms}` });
  expect(found.map(({ kind, sum }) => `${kind} ${sum / 10_000}`)).toEqual(options);
});

// An empty result means that no seller is named. The client whose site it is must not be taken for
// one, even when that is the only name in the title.
test.each([
  ['성우타일 하늘카페 타일 96만원 외상', '성우타일'],
  ['을지로조명 하늘카페 등기구 15만원 외상', '을지로조명'],
  ['하늘카페 조명 15만원 외상', ''],
  ['하늘카페 목수 최반장 일당 5일 140만원', '최반장'],
  ['하늘카페 한국유통 몰딩 12만원', '한국유통'],
  ['하늘카페 자재 30만원', ''],
  ['한별아크릴 포맥스 5장 27만원 외상으로 삼', '한별아크릴'],
  ['하늘카페 포맥스 5장 27만원 외상으로 삼', ''],
])('for "%s" the firm pays "%s"', (title, payee) => {
  state.clients = [aClient({ client_name: '하늘카페' }), aClient({ client_name: '한별아크릴' })];
  booksOf(aDocument('purchase', 50_000, { party: '한국유통' }));
  announceAllRows();
  expect(payeeIn(title)).toBe(payee);
});

// A button is pressed without asking only where one meaning is left. With 300,000 owed, a receipt
// of 200,000 is a part payment, but 400,000 is more than the debt and 200,000 for a banner may be
// a new sale, so both wait for the user.
test.each([
  ['하늘카페 30만원 받음', 300_000, 'received'],
  ['하늘카페 20만원 받음', 300_000, 'received'],
  ['하늘카페 20만 입금됨', 300_000, 'received'],
  ['하늘카페 40만 입금됨', 300_000, undefined],
  ['하늘카페 150 다 들어왔다', 1_500_000, 'received'],
  ['하늘카페 배너 20만 입금됨', 300_000, undefined],
  ['하늘카페 30만원 받음', 0, 'paid'],
  ['하늘카페 지난번 외상 3만원 받음', 0, undefined],
  ['하늘카페 콘센트 공사 55만원 계산서 받음', 0, undefined],
  ['하늘카페 30만원 더 들어옴', 300_000, 'received'],
  ['하늘카페 장갑 1만원 지출', 300_000, 'spent'],
  ['하늘카페 간판 60 계약금 20 받음', 0, undefined],
  ['하늘카페 20만원 못 받음', 300_000, undefined],
])('"%s" with %i owed presses the button %s by itself', (line, owed, kind) => {
  state.currentUser = USERS.admin;
  booksOf(...(owed ? [aDocument('sales', owed, { party: '하늘카페' })] : []));
  expect(saidOption(line, moneyOptions(line, '하늘카페'))?.kind).toBe(kind);
});

test.each([
  ['간판 하자로 5만원 차감', []],
  ['하늘카페 간판 5만원 깎아줌', []],
  ['하늘카페 늦게 설치해서 5만원 빼드림', []],
  [
    '하늘카페 간판 잔금 145만원 입금 하자로 5만원 차감',
    ['received 145', 'paid 145', 'billed 145', 'spent 145'],
  ],
  ['하늘카페 공사 지연 위약금 10만원', ['billed 10', 'paid 10', 'received 10', 'spent 10']],
])('what is taken off a bill is no money by itself: "%s" may be %j', (title, ways) => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('sales', 1_500_000, { party: '하늘카페' }));
  // A title that offers nothing may come back without a list, which counts as an empty one here.
  // No price may be set either, since it would be booked without a question.
  const { price, options = [] } = readMoney(title);
  expect(price).toBeUndefined();
  expect(options.map(({ kind, sum }) => `${kind} ${sum / 10_000}`)).toEqual(ways);
});

// Both numbers are in ten thousands, which is why the test's name appends the zeros. A later date
// of payment bills 5 and receives 0, while "settled" or a means of payment receives all 5. With
// one pane at 4, two panes are billed at 8.
test.each([
  ['배너 5만원 월말에 결제', 5, 0],
  ['배너 5만원 다음달에 결제', 5, 0],
  ['배너 5만원 후불', 5, 0],
  ['배너 5만원 계산 끝', 5, 5],
  ['배너 5만원 지역화폐', 5, 5],
  ['배너 5만원 남편분이 보내심', 5, 5],
  ['배너 7만원 부르고 5만원에 함', 0, 0],
  ['유리 두쪽 한쪽 4만원', 8, 0],
])('of "%s" %i0,000 are billed and %i0,000 have come', (title, billed, come) => {
  const parse = parseScheduleSmartTitle(`새봄분식 ${title}`);
  // The sum counts only when the title has a settled price. Two prices in one title, 7 asked and 5
  // agreed, leave it open, and both numbers are then 0.
  const sum = parse.hasPrice ? parse.rawSupplySum : 0;
  expect([sum, parse.hasPrice ? receivedOf(parse.receipt, sum) : 0]).toEqual([
    billed * 10_000,
    come * 10_000,
  ]);
});

test('an offer that was sent is no payment of what its client owes', () => {
  state.currentUser = USERS.admin;
  booksOf(aDocument('sales', 300_000, { party: '하늘카페' }));
  // The 300,000 that is owed tempts to read any sum with "sent" as its payment, but an offer has
  // to come first.
  expect(moneyOptions('하늘카페 견적 보냄 180만원', '하늘카페')[0]).toMatchObject({ kind: 'offered' });
});

// The price is found wherever it stands, also behind the deposit, and 60*60 is a size and no sum.
// A deposit of 30 and a balance of 60 add up to 90, and a discount of 5 leaves 95 of 100.
test.each([
  ['하늘카페 간판 60 계약금 20', 60, 20],
  ['돌출 60*60 양면 35 하늘카페 선금 15', 35, 15],
  ['하늘카페 사장님이 선금 30 주고 감 간판 90', 90, 30],
  ['하늘카페 간판 계약금 30 잔금 60', 90, undefined],
  ['하늘카페 시트 48만 3회분할 16만 받음', 48, 16],
  ['하늘카페 간판 100만 할인 5만 받음', 95, undefined],
])('"%s" is likeliest for %i, of which %s have come', (line, sum, part) => {
  state.currentUser = USERS.admin;
  booksOf();
  const [likeliest] = moneyOptions(line, '하늘카페');
  // Where no part is given, the spread adds nothing, so these rows do not check what has been
  // received.
  expect(likeliest).toMatchObject({ sum: sum * 10_000, ...(part && { received: part * 10_000 }) });
});

// A button names its sum only where another could be confused with it. The deposit leaves a single
// price, so the plain bill needs no figure; the 16 paid of 48 in instalments does.
test.each([
  // Whoever names a deposit has one price.
  ['하늘카페 간판 60 계약금 20', ['60만원 청구 · 20만원 받음', '청구']],
  ['하늘카페 시트 48만 3회분할 16만 받음', ['48만원 청구 · 16만원 받음', '48만원 청구']],
])('the buttons for "%s" that bill something tell each sum apart: %j', (line, labels) => {
  state.currentUser = USERS.admin;
  booksOf();
  expect(labelsOf(moneyOptions(line, '하늘카페')).filter((label) => label.includes('청구'))).toEqual(labels);
});

test.each(['달빛 카페', '온기 미용실', '바른 정형외과', '국제 상사'])(
  'of "%s 50만원 입금" the sum is no part of the name, nor is the name cut in two',
  (name) => {
    Object.assign(state, { currentUser: USERS.admin, clients: [] });
    announceAllRows();
    booksOf();
    expect(moneyOptions(`${name} 50만원 입금`)[0]).toMatchObject({ party: name, sum: 500_000 });
    // Each name has one blank, so this joins it into a single word. The client is stored in that
    // form, and only the memo holds the spelling that the title uses.
    const known = name.replace(' ', '');
    // The other name in the memo ends with the very sum of the title. The 500,000 must still be
    // read as money, and the party must be the stored name.
    state.clients = [aClient({ client_name: known, memo: `[다른이름: ${name} 50만원]` })];
    announceAllRows();
    expect(openClientIn(`${name} 50만원 입금`)).toBeUndefined();
    expect(moneyOptions(`${name} 50만원 입금`)[0]).toMatchObject({ party: known, sum: 500_000 });
  },
);
