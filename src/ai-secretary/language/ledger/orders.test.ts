/*
 * Pins how Korean sentences about money become ledger entries, cards to confirm, questions, memos
 * or jobs. A sentence is read by a test helper or by readSentence followed by readWithoutModel,
 * and the result is compared in part, so a row names just the fields it is about. Whether an entry
 * is booked straight away or waits for a yes shows in autoExecute. What the books know comes in as
 * small callbacks such as isVendor, isOwed or hasOpenSale, and the same words may change their
 * kind with them. Dates in the rows count from Wednesday, 5 March 2025.
 */
import { beforeAll, expect, test } from 'vitest';
import { cardsOf, openBooks, parties, type Read, read, today } from '../../../../test/assistant-rules';
import { entriesOf } from '../../../../test/entry-cards';
import { readWithoutModel } from '../last-resort';
import { readSentence } from '../reading';
import { parseLocalKoreanCommand } from '../rules';

// The tables of test.each are built while the tests are collected, before this hook runs. A row
// can therefore use values that exist on import, such as today, but nothing that the hook
// prepares.
beforeAll(openBooks);

// Sentences with an explicit order to book, and nothing left open. A date without a month falls on
// the latest such day: on 5 March, 3일날 is 2025-03-03, while 24일 is still to come in March and so
// becomes 2025-02-24. Sums are put together from their parts: 삼십만 오천원 is 300,000 + 5,000 =
// 305,000, and "만 5천원" is 15,000. 광복절 행사 현수막 keeps the holiday in its name and today as its date.
test.each([
  [
    '한빛상사 거래내역에 현수막 50,000원 추가해줘',
    {
      entryType: 'sales',
      amount: 50_000,
      itemName: '현수막',
      qty: 1,
      spec: '1식',
      vatMode: 'auto',
      date: today,
    },
  ],
  [
    '한빛상사 매입 장부에 자재 3개 12만원 등록',
    { entryType: 'purchase', amount: 120_000, itemName: '자재', qty: 3, spec: '개' },
  ],
  ['한빛상사 50만원 선입금 등록해줘', { entryType: 'prepaid_in', itemName: '선입금 (선수금)' }],
  ['한빛상사 매출 5만원 장부에 넣어줄 수 있어?', { entryType: 'sales' }],
  ['한빛상사 현수막 5만원 부별 매출 등록해줘', { vatMode: 'exclusive' }],
  ['한빛상사 현수막 10만원 세금 별도 매출 등록해줘', { vatMode: 'exclusive' }],
  ['한빛상사 50만원 입금 처리해줘', { entryType: 'collection', itemName: '외상매출 대금 입금' }],
  ['한빛상사 장부에 30만원 받음 등록해줘', { entryType: 'collection' }],
  ['한빛상사 수금 30만원 장부에 기장해줘', { entryType: 'collection', amount: 300_000 }],
  ['한빛상사 미수금 30만원 입금 처리해줘', { entryType: 'collection', amount: 300_000 }],
  ['한빛상사 전기이월 30만원 등록해줘', { entryType: 'sales', itemName: '전기이월' }],
  ['한빛상사 전기이월 매입 미지급금 30만원 등록', { entryType: 'purchase', itemName: '전기이월' }],
  ['한빛상사 외상값 30만원 받았어 처리해줘', { entryType: 'collection' }],
  ['한빛상사 선금 30만원 받았어 등록해줘', { entryType: 'prepaid_in', paymentStatus: 'prepaid' }],
  ['한빛상사 자재 선금 30만원 기장해줘', { entryType: 'prepaid_out' }],
  ['한빛상사 선급금 30만원 등록해줘', { entryType: 'prepaid_out' }],
  ['한빛상사 선급금 30만원 입금 등록해줘', { entryType: 'prepaid_in' }],
  [
    '한빛상사 매출 50,000원 부가세 별도 달력에도 표시해서 추가',
    { vatMode: 'exclusive', showOnCalendar: true },
  ],
  [
    '한빛상사 매출 50,000원 달력에 등록하지 말고 장부에만 추가해줘',
    { showOnCalendar: false, itemName: '출고·납품' },
  ],
  ['한빛상사 아크릴 500*700 현판 8만원 매출 등록', { itemName: '아크릴 500*700 현판' }],
  ['내일디자인 매출 현수막 5만원 추가', { date: today, itemName: '현수막', vendorName: '내일디자인' }],
  ['지난달 28일 한빛상사 매출 5만원 추가해줘', { date: '2025-02-28' }],
  ['한빛상사 매출 삼십만원 3일날로 등록', { date: '2025-03-03', amount: 300_000, itemName: '출고·납품' }],
  ['한빛상사 매출 5만원 2/28일자로 등록', { date: '2025-02-28', itemName: '출고·납품' }],
  ['월요일 한빛상사 현수막 5만원 외상으로 달아줘', { date: '2025-03-03', itemName: '현수막' }],
  ['한빛상사 배너 5만원+부가세 매출 등록해주세요~', { vatMode: 'exclusive', itemName: '배너' }],
  ['한빛상사 불 안 들어오는 간판 수리 5만원 매출 등록', { itemName: '불 안 들어오는 간판 수리' }],
  ['한빛상사 배너 만 5천원 매출 등록', { amount: 15_000, itemName: '배너' }],
  ['한빛상사 배너 20 만원 매출 등록', { amount: 200_000 }],
  ['한빛상사 배너 삼십만 오천원 매출 등록', { amount: 305_000, itemName: '배너' }],
  [
    '한빛상사 배너 5만원 현금 받았어 매출 등록',
    { entryType: 'sales', paymentStatus: 'paid', paymentMethod: '현금' },
  ],
  ['한빛상사 50만원 현금으로 입금 처리해줘', { entryType: 'collection', paymentMethod: '현금' }],
  ['24일 한빛상사 수금 30만원 등록', { date: '2025-02-24' }],
  ['한빛상사 광복절 행사 현수막 5만원 매출 등록', { date: today, itemName: '광복절 행사 현수막' }],
])('%s is booked at once', (text, entry) => {
  // autoExecute stands behind the spread, so no row can weaken it by accident: an entry that
  // merely shows a card fails here.
  expect(read(text)).toMatchObject({
    action: 'create_ledger_entry',
    params: { ledgerEntry: { ...entry, autoExecute: true } },
  });
});

// Both words are also said of money going out: 선급금 with no verb of receiving is prepaid_out in the
// table above. Here 받음 settles the direction, and just the open sale decides between the two
// kinds.
test.each(['중도금', '선급금'])(
  '%s pays the job that is in the books, and is a deposit before there is one',
  (part) => {
    // If nothing is read, the optional chain gives undefined, which matches neither expected kind,
    // so a sentence that is no longer understood fails instead of passing unseen.
    const kindOf = (more: object) =>
      read(`하늘카페 ${part} 300만원 받음`, more)?.params.ledgerEntry?.['entryType'];
    expect([kindOf({ hasOpenSale: () => true }), kindOf({})]).toEqual(['collection', 'prepaid_in']);
  },
);

// An empty note is a claim of its own: the reply must be exactly '', so a known name for a part
// payment is taken without remark. A word the assistant can't place is still booked as a payment,
// but quoted back for checking.
test.each([
  ['2차 기성', ''],
  ['1차중도금', ''],
  ['공사대금', ''],
  ['가나다', '📒 "가나다"은(는) 알아듣지 못했습니다. 맞는지 확인해 주세요!'],
])('a client pays %s: %s', (part, note) => {
  expect(read(`하늘카페 ${part} 300만원 입금`, { hasOpenSale: () => true })).toMatchObject({ reply: note });
});

// Two names stand in one sentence. The shop becomes the party of the entry, and the client moves
// into the item name, so that the cost can still be told apart by job.
test("what a shop sold for a client's job names the client, also when no word says that it was bought", () => {
  const known = { today, parties, isCustomer: (party: string) => party === '하늘카페' };
  const said = readSentence('하늘카페 우리철물 시멘트 30만원 카드', known);
  expect(readWithoutModel(said)?.params).toMatchObject({
    ledgerEntry: { entryType: 'purchase', vendorName: '우리철물', itemName: '하늘카페 시멘트' },
  });
});

test("a day's wage is the cost of one day, and who sells tiles is paid for tiles", () => {
  // With nothing owed, 지급 can't settle an older debt, so the wage has to come out as a new
  // purchase that is paid at once.
  const isOwed = () => false;
  expect(read('한빛상사 일당 18만원 지급', { isOwed })?.params.ledgerEntry).toMatchObject({
    entryType: 'purchase',
    paymentStatus: 'paid',
    itemName: '일당',
    amount: 180_000,
    vatMode: 'none',
  });
  // Here 3일 is a length of time, and the wage is multiplied: 250,000 * 3 = 750,000, dated today.
  // Beside 지급 the same 3일 may also be the 3rd of the month, so both 180,000 * 3 = 540,000 and the
  // plain 180,000 have to be offered as options.
  const worked = readSentence('목수 김반장 일당 25만원 3일 하늘카페 현장', { today, parties });
  expect(readWithoutModel(worked)).toMatchObject({
    params: { ledgerEntry: { entryType: 'purchase', vendorName: '김반장', amount: 750_000, date: today } },
  });
  // For each of them, or for both?
  expect(read('목수 2명 일당 50만원 줬어')?.params.ledgerEntry).toBeUndefined();
  // For three days, or on the 3rd?
  for (const sum of [540_000, 180_000])
    expect(read('한빛상사 일당 18만원 3일 지급', { isOwed })?.params['options']).toContainEqual(
      expect.objectContaining({ kind: 'spent', sum }),
    );
  // Arrays are compared with their length, so exactly one entry may come back: a second card that
  // takes the shop for a paying client would fail.
  const paid = readSentence('을지로타일 타일 85만원 카드로 결제', { today, parties });
  expect(entriesOf(readWithoutModel(paid))).toMatchObject([
    { entryType: 'purchase', vendorName: '을지로타일', paymentStatus: 'paid' },
  ]);
});

test('of a worker and the site where he was, the worker is owed; his next day is, while an earlier one is open', () => {
  // The worker is owed something already, which might tempt a reader to take the new wage for a
  // payment of it. It has to stay an unpaid purchase, whichever of the two names comes first.
  const isOwed = (party: string) => party === '한빛상사';
  for (const text of ['한빛상사 일당 18만원 하늘카페 현장', '하늘카페 현장 한빛상사 일당 18만원']) {
    const found = readWithoutModel(readSentence(text, { today, parties, isOwed })) as Read;
    expect(found.params.ledgerEntry).toMatchObject({
      ...{ entryType: 'purchase', vendorName: '한빛상사', amount: 180_000, paymentStatus: 'unpaid' },
      itemName: expect.stringContaining('하늘카페'),
    });
  }
  const unknown = readSentence('하늘카페 현장 김씨 일당 18만원', { today, parties });
  const found = readWithoutModel(unknown) as Read;
  expect(found.params.ledgerEntry).toMatchObject({ vendorName: '김씨', itemName: '하늘카페 일당' });
});

// A short name is widened to the full client where it fits one, 은하수빌 to 은하수빌 1동 201호. 강남 stays as
// said, although 강남치과 is a client, since it is a district too.
test.each([
  ['은하수빌 현장에 자재 145만원 한솔문구에서 외상 구입', '은하수빌 1동 201호 현장 자재'],
  ['한솔문구에서 은하수빌 벽지 80만원 외상', '은하수빌 1동 201호 벽지'],
  ['한솔문구에서 강남 벽지 80만원 외상', '강남 벽지'],
])('"%s" keeps whose job it was bought for, which is asked for by the same name', (text, itemName) => {
  const clients = ['은하수빌 1동 201호', '강남치과'];
  const isCustomer = (party: string) => clients.includes(party);
  const isVendor = (party: string) => party === '한솔문구';
  const around = { parties: [...clients, '한솔문구'], isCustomer, isVendor };
  expect(read(text, around)?.params.ledgerEntry).toMatchObject({ vendorName: '한솔문구', itemName });
  // The later question must resolve 은하수빌 to the same full name that was written into the item. If
  // booking and asking widened names differently, the cost would be in the books and not be found.
  expect(read('은하수빌 자재비 얼마 썼어', around)?.params).toMatchObject({
    site: clients[0],
    thing: '자재비',
  });
});

// 추가 has two uses: in 추가공사 it belongs to the name of the work, while standing alone behind 목공 it
// is dropped from it.
test.each([
  ['한빛상사 추가공사 120만원 매출 등록해줘', '추가공사'],
  ['한빛상사 목공 추가 50만원 외상', '목공'],
])('%s names the work on the paper', (text, itemName) => {
  expect(read(text)?.params.ledgerEntry).toMatchObject({ entryType: 'sales', itemName });
});

test('wages are a cost where nothing was owed, and may be a payment where something was', () => {
  // The sentence stays the same apart from the party, and owedTo gives the debt. The first two
  // checks demand a single purchase; the last one, with 3,000,000 owed against 1,500,000 paid,
  // asks that both readings be among the cards, in any order.
  const typesWith = (party: string, owed: number) =>
    cardsOf(`${party} 인건비 150만원 줬어`, { owedTo: () => owed }).map(({ entryType }) => entryType);
  expect(typesWith('한빛상사', 0)).toEqual(['purchase']);
  // The tax that was withheld from the wage before.
  expect(typesWith('한빛상사', 29_700)).toEqual(['purchase']);
  expect(typesWith('대한아크릴', 3_000_000)).toEqual(expect.arrayContaining(['purchase', 'payment']));
});

// Here something is left to confirm. An empty object asks just for some card that isn't booked by
// itself. Counts multiply where the price is for one: 12장x55000원 is 660,000, and "5m 3장 장당 4만원" is
// 3 * 40,000, the 5m being a size. "50만 2개" stays 500,000. The particle turns the direction: 한빛상사
// 송금했어 is a payment, 한빛상사에서 송금했어 a collection.
test.each([
  ['시공 매출 5만원 추가해줘', { vendorName: '하늘카페', itemName: '시공' }],
  ['한빛상사 미지급금 20만원 지급 처리해줘', { entryType: 'payment' }],
  ['한빛상사 미수금 30만원 추가해줘', { entryType: 'sales', paymentStatus: 'unpaid' }],
  ['한빛상사 자재대 30만원 송금했어 지급 처리해줘', { entryType: 'purchase', itemName: '자재대' }],
  ['한빛상사 간판 50만원 중 20만원 입금 등록해줘', { entryType: 'collection', amount: 200_000 }],
  ['한빛상사 이월 미수금 30만원 장부에 등록', { entryType: 'sales', itemName: '전기이월' }],
  ['한빛상사 이월 미수금 30만원 입금 등록해줘', { entryType: 'collection' }],
  ['한빛상사 외상값 30만원 갚았어 등록해줘', { entryType: 'collection' }],
  ['현수막 5만원 장부에 추가해줘', { vendorName: '하늘카페' }],
  ['한빛상사 간판 매출 50만원 입금완료로 추가해줘', {}],
  ['한빛상사 매출 5만원 추가해줘 아니 잠깐만', {}],
  ['한빛상사 배너 3개 5만원씩 매출 등록', { amount: 150_000, qty: 3, itemName: '배너' }],
  ['한빛상사 거래내역에 배너 50만 2개 추가해줘', { amount: 500_000, qty: 2, itemName: '배너' }],
  ['한빛상사 배너 2장 각 5만원 매출 등록', { amount: 100_000, itemName: '배너' }],
  ['입금 한빛상사 30만원', { entryType: 'collection', itemName: '외상매출 대금 입금' }],
  ['한빛상사 배너 50,000원*3 매출 등록', { amount: 150_000, qty: 3, itemName: '배너' }],
  ['한빛상사 미수금 30만원 처리해줘', { entryType: 'collection' }],
  ['한빛상사 외상 30만원 처리해줘', {}],
  ['한빛상사 30만원 입금됐어', { entryType: 'collection', amount: 300_000 }],
  ['한빛상사 30만원 송금했어', { entryType: 'payment' }],
  ['한빛상사에서 30만원 송금했어', { entryType: 'collection' }],
  ['한빛상사 30만원 송금받았어', { entryType: 'collection' }],
  [
    '한빛상사 간판 수리비 13만원 받았어',
    { entryType: 'sales', itemName: '간판 수리비', paymentStatus: 'paid' },
  ],
  ['한빛상사 현수막 12만원 매출', { entryType: 'sales', itemName: '현수막' }],
  ['한빛상사 간판 중도금 100만원 청구', { entryType: 'sales', itemName: '간판 중도금' }],
  ['한빛상사 간판 2차 중도금 100만원 청구', { entryType: 'sales', itemName: '간판 2차 중도금' }],
  ['한빛상사 1,980,000 입금처리', { entryType: 'collection', amount: 1_980_000 }],
  ['한빛상사 현수막 12장x55000원 매출 등록', { amount: 660_000, qty: 12, itemName: '현수막' }],
  ['한빛상사 현수막 5m 3장 장당 4만원 매출 등록', { amount: 120_000, qty: 3 }],
  ['2월 한빛상사 매출 5만원 등록', { date: '2025-02-28' }],
  ['한빛상사 5월 행사 현수막 5만원 매출 등록', { date: today, itemName: '5월 행사 현수막' }],
  ['한빛상사 강남점 매출 5만원 등록', { vendorName: '한빛상사' }],
  ['한빛상사 10만원 받고 매출 등록', {}],
  ['한빛상사 현수막 5만원 하늘카페 매출로 등록', {}],
  ['한빛상사 매출 5만원 3.4 등록', {}],
  ['한빛상사 매출 1 50만원 등록', {}],
  ['한빛상사 매출 3천 등록', {}],
  ['한빛상사 매출 5만원 체크해줘', {}],
  ['한빛상사 30만원 입금해줘', {}],
  ['"한빛상사 매출 5만원 등록해줘"', {}],
  ['한빛상사 1월 매출 5만원 입금 처리해줘', { entryType: 'collection' }],
  ['한빛상사 키링 5만원 매출 등록', { itemName: '키링' }],
  ['[Web발신] 03/04 한빛상사 300,000원 입금 잔액 1,234,567원', { amount: 300_000, date: '2025-03-04' }],
  ['한빛상사 매출 150,000만원 등록', {}],
  ['한빛상사 시트 5미터 미터당 2만원 매출 등록', { amount: 100_000, itemName: '시트', qty: 5, spec: '미터' }],
  ['대한아크릴 30만원 이체', { entryType: 'payment' }],
  ['한솔문구에 계약금 30만원 보냈어', { entryType: 'prepaid_out' }],
  ['한솔문구에서 싱크대 들어왔어 210만원', { entryType: 'purchase', itemName: '싱크대' }],
  ['대한아크릴에 30만원 입금했어', { entryType: 'payment', amount: 300_000 }],
  ['대한아크릴에서 아크릴판 매입 44만원', { entryType: 'purchase', amount: 440_000, itemName: '아크릴판' }],
  ['대한아크릴 아크릴 10장 들어왔어 33만원', { entryType: 'purchase', amount: 330_000 }],
  ['한빛상사 강남점 매출 5만원', { itemName: '출고·납품' }],
])('%s shows its card first', (text, entry) => {
  // lastVendor supplies the party where a sentence names none, as in "현수막 5만원 장부에 추가해줘". The same
  // words stand in the table of sentences that book nothing, where no earlier party is given.
  const more = { lastVendor: '하늘카페', isVendor: (party: string) => party === '대한아크릴' };
  expect(cardsOf(text, more)).toContainEqual(expect.objectContaining({ ...entry, autoExecute: false }));
});

test('what a supplier is owed anew is booked at once, and is no payment of what he is owed already', () => {
  const more = { isVendor: (party: string) => party === '대한아크릴' };
  expect(read('대한아크릴 5T 10장 외상 50만원 추가', more)?.params.ledgerEntry).toMatchObject({
    ...{ entryType: 'purchase', vendorName: '대한아크릴', paymentStatus: 'unpaid', autoExecute: true },
  });
});

// Refusals, questions, plans, negations, texts to translate or rewrite, and sums that can't be
// read for certain, such as 30~40만원 or 1,50,000원. The check also passes when nothing at all is
// read, so it doesn't tell which answer is given instead.
test.each([
  '한빛상사 미수 입금 안 됐는데 왜 그래',
  '한빛상사 거래내역에 추가해줘',
  '현수막 5만원 장부에 추가해줘',
  '한빛상사 현수막 10만원, 배너 5만원 매출 등록',
  '한빛상사 30만원 입금됐어?',
  '한빛상사 30만원 아직 안 들어왔어',
  '한빛상사 30~40만원 매출 등록',
  '한빛상사 매출 5만원 취소 처리해줘',
  '한빛상사 어닝 200만원 계약 해지',
  '한빛상사 매출 45만원으로 정정 처리해줘',
  '한빛상사 미입금 30만원 처리해줘',
  '한빛상사 30만원 입금 안 했어 처리해줘',
  '한빛상사 매출 5만원 등록 안 해도 돼',
  '한빛상사 매출 5만원 등록하지 말고 기다려',
  '한빛상사 내일 30만원 준대',
  '한빛상사에 30만원 보내야 돼',
  '한빛상사 매출 3만원 할인 처리해줘',
  '한빛상사 매출 36만원 반품 처리해줘',
  '한빛상사 외상 상계 처리해줘 9만원',
  '한빛상사 매출 9만원 매입이랑 상계해줘',
  '영어로 번역해줘: 한빛상사 귀하, 300만원 입금 처리 부탁드립니다',
  '이 메일에 답장 써줘: 한빛상사입니다. 30만원 입금 처리 부탁드립니다',
  '한빛상사 30만원 입금 처리 부탁드립니다 이 문장 정중하게 고쳐줘',
  '한빛상사 매출 5만원 중복 등록',
  '한빛상사 매출 5만원 등록했어',
  '한빛상사 5만원 배너 시안 보내줘',
  '한빛상사 매출 1,50,000원 등록',
  '한빛상사 20만원 입금요청 등록',
  '한빛상사 삼사십만원 매출 등록',
])('"%s" books nothing', (text) => {
  expect(read(text)?.action).not.toBe('create_ledger_entry');
});

// Work, with or without a price, becomes a job; an amount of 0 means that none was said. Verbs
// turn into the noun of the work, 고쳤어 into 수리, and several prices add up: 50,000 + 30,000 =
// 80,000. Rows with undefined may lead to some other action, but not to a job.
test.each([
  ['하늘카페 현수막 3만5천', { vendorName: '하늘카페', title: '하늘카페 현수막', amount: 35_000 }],
  ['화장실 표지판 5만원', { vendorName: '', amount: 50_000 }],
  ['하늘카페 현수막 5만원 배너 3만원', { amount: 80_000 }],
  ['담주 월욜 하늘카페 간판 달기', { date: '2025-03-10', title: '하늘카페 간판 달기', amount: 0 }],
  ['하늘카페 간판 고쳤어 8만원', { title: '하늘카페 간판 수리', amount: 80_000 }],
  ['하늘카페 배너 달아줬어 3만원', { title: '하늘카페 배너 설치', amount: 30_000 }],
  ['하늘카페 전등 교체했어 4만원', { title: '하늘카페 전등 교체', amount: 40_000 }],
  ['내일 3시 하늘카페 견적', { date: '2025-03-06', startTime: '15:00' }],
  ['하늘카페 인건비 2명 2일 25만원씩', undefined],
  ['장갑 5만원', undefined],
  ['수고했어 오늘', undefined],
  ['내일 날씨 어때', undefined],
  ['하늘카페 작년 현수막 또 해달래. 4월 10일 납품', { date: '2025-04-10', vendorName: '하늘카페' }],
  ['하늘카페 시안 보내기 낼까지', { date: '2025-03-06', title: '하늘카페 시안 보내기' }],
  ['낼 3시 하늘카페 시안 보여주기로 했어', { date: '2025-03-06', title: '하늘카페 시안 보여주기' }],
  ['하늘카페 시트지 60만원 하기로 확정', { date: '2025-03-05', title: '하늘카페 시트지' }],
  ['금요일 3시 하늘카페 전화하기', { date: '2025-03-07', startTime: '15:00' }],
  ['내일 하늘카페 견적서 보내야 돼', { date: '2025-03-06', amount: 0 }],
  ['지난주에 하늘카페 갔었지', undefined],
  ['하늘카페 간판 50만원?', undefined],
  ['하늘카페 30만원 입금', undefined],
])('without a model, "%s" is proposed as the job %o', (text, job) => {
  const found = readWithoutModel(readSentence(text, { today, parties }));
  if (job) expect(found).toMatchObject({ action: 'create_event', params: job });
  else expect(found?.action).not.toBe('create_event');
});

test('goods that came in with their invoice are a purchase', () => {
  // 받고 is said of the invoice and not of money. Taken for a receipt, it would turn a debt of
  // 2,000,000 to the supplier into income.
  const said = '대한아크릴 아크릴 200만원 세금계산서 받고 외상으로 들여왔어';
  const isVendor = (party: string) => party === '대한아크릴';
  expect(parseLocalKoreanCommand(said, { today, parties, isVendor })?.params).toMatchObject({
    ledgerEntry: { entryType: 'purchase', amount: 2_000_000, paymentStatus: 'unpaid' },
  });
});

test('a vendor’s price is what the firm pays', () => {
  const isVendor = (party: string) => party === '대한아크릴';
  const found = (text: string) =>
    readWithoutModel(readSentence(text, { today, parties, isVendor })) as Read | undefined;
  // The price is for the whole lot, so 5장 leaves 350,000 as it is. The first sentence has no verb,
  // which readVendorsPrice accepts as long as goods are named; in the second, 주문 is a noun of
  // buying and 다섯장 a count in words.
  for (const text of ['대한아크릴 아크릴 5장 35만원', '아크릴 다섯장 주문 대한아크릴 35만원'])
    expect(found(text)?.params.ledgerEntry).toMatchObject({
      ...{ entryType: 'purchase', amount: 350_000, autoExecute: false },
    });
  // A day makes it a plan: readVendorsPrice gives up as soon as the sentence holds any day, so 내일
  // alone keeps this out of the books.
  expect(found('내일 대한아크릴 아크릴 5장 35만원')?.action).not.toBe('create_ledger_entry');
});

// Near twins show what decides. 발행했어 tells of an invoice and gets an explanation, even with a sum,
// but with goods and a sum it is booked; 발행해줘 asks for one and opens a form. The question about
// the drill has to stay without any action.
test.each([
  ['시트지 떨어졌다', 'create_memo'],
  ['하늘카페 50 중에 30 들어옴', 'create_ledger_entry'],
  ['갈바 5장 주문해야돼', 'create_memo'],
  ['하늘카페 간판 불이 안 들어온대', 'create_event'],
  ['하늘카페 세금계산서 끊었나', 'explain_ledger'],
  ['하늘카페 세금계산서 발행했어', 'explain_ledger'],
  ['하늘카페 세금계산서 50만원 발행했어', 'explain_ledger'],
  ['하늘카페 간판 50만원 세금계산서 발행했어', 'create_ledger_entry'],
  ['하늘카페에 정중하게 미수 독촉 문구 써줘', 'kakao_center'],
  ['하늘카페 세금계산서 발행해줘', 'open_modal'],
  ['하늘카페 현금영수증 발행했어', 'explain_ledger'],
  ['드릴 어디 뒀지', undefined],
  ['현수막 5만원 떼였어', 'create_ledger_entry'],
])('what nobody understands is not lost: "%s" → %s', (text, action) => {
  expect(readWithoutModel(readSentence(text, { today, parties }))?.action).toBe(action);
});
