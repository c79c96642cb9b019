/*
 * Checks the arithmetic behind the client screens without a browser: quick entries, statement
 * lines, period tallies, costs that may be counted twice, tax texts, searches and proofs of
 * invoice. The tests share the global `state` and the two stores `entryDraft` and
 * `settlementFilters`. Only the clients are put back here before each test, so a test that reads
 * the books fills them itself, through booksOf or by assigning `state.events`, and one that reads
 * a tally sets the filters first. Changes to booked rows then go through applyRows, changeRows or
 * commitRows, after which the same question is asked again.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent, USERS } from '../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../test/ledger';
import { likelyDoublesOf } from '../books/double-costs';
import { getClientDirectoryMap } from '../books/party/directory';
import { priceEventDocument } from '../books/quotes/event-quote';
import { sumOf } from '../books/rules/amounts';
import { getLedgerData, withLedgerData } from '../books/rules/classify';
import { withCostAnswer } from '../books/rules/job-costs';
import { getSalesStatementDetails, sumOfClosings } from '../books/rules/ledger/details';
import { computePartySignedBalance } from '../books/rules/ledger/ledgers';
import { bookDocument, deleteWithSettlement } from '../books/rules/settlement/booking';
import { searchTest } from '../books/search';
import { announceAllRows } from '../core/data/derived';
import { changeRows, commitRows, findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { markInvoiceCorrected } from '../ledger/row-actions';
import { collectErpPartyItems } from '../smartinput/history/parties';
import { clientSearch, eventSearchOf, rankedClients } from './history/search';
import { proofOf } from './settlement/payments';
import {
  getFilteredSettlementEvents,
  INITIAL_FILTERS,
  isVatOnTop,
  likelyDoublesInPeriod,
  periodTally,
  settlementFilters,
  tallyOf,
} from './settlement/query';
import {
  addQuickLedgerEntry,
  buildLedgerEntry,
  entryDraft,
  type LedgerEntry,
} from './settlement/quick-entry';
import { statementLines } from './settlement/statement-lines';
import { clientTaxText } from './texts';

// The two clients differ in the tag in the memo, which makes VAT come on top for the first one.
// Some tests assign a list of their own, and this undoes it for the next.
beforeEach(() => {
  state.clients = [
    aClient({ client_name: '별도상사', memo: '[세금: vat_exclusive]' }),
    aClient({ client_name: '가나자재' }),
  ];
});

/**
 * Spread into the later bookings of SINCE, to put them in the month after their sale.
 */
const FEBRUARY = { date: '2026-02-05' };

/**
 * `fields` is spread last and so wins over the client, the amount and the draft. The draft itself
 * isn't written, and the event is in no books until a test hands it to booksOf. The tests that do
 * write the draft stand below those that build with this, which therefore start from its defaults.
 */
const entry = (fields: Partial<LedgerEntry>) =>
  buildLedgerEntry({ ...entryDraft.get(), client: '새손님', amount: 110_000, ...fields });

// VAT within the price splits 110,000 into 100,000 and 10,000, while 'exclusive' puts 11,000 on
// top and makes 121,000. An expense without an amount takes its sum from what was paid: of 50,000,
// one eleventh or 4,545 is VAT. With `owedTo` naming the same party, though spelled with a space,
// the expense stays unpaid.
test.each<[Partial<LedgerEntry>, object]>([
  [
    {},
    {
      amount: 110_000,
      payment_status: 'unpaid',
      quote_data: { supplyAmount: 100_000, ledgerBook: '외상매출' },
    },
  ],
  [{ vatMode: 'exclusive' }, { amount: 121_000, quote_data: { vatAmount: 11_000 } }],
  // The line takes the client's VAT mode when the client is entered; what is chosen afterwards holds.
  [{ client: '별도상사' }, { amount: 110_000, quote_data: { vatAmount: 10_000 } }],
  [
    { client: '별도상사', vatMode: 'none' },
    { amount: 110_000, quote_data: { vatAmount: 0 } },
  ],
  [{ received: 30_000 }, { payment_status: 'partial', paid_amount: 30_000, is_done: false }],
  [{ received: 110_000 }, { payment_status: 'paid', is_done: true, quote_data: { salesPayStatus: 'paid' } }],
  [{ kind: 'paid' }, { paid_amount: 110_000, title: '새손님 매출 기장' }],
  [
    { kind: 'expense', client: '별도상사', amount: 0, received: 50_000 },
    {
      amount: 0,
      expense_amount: 50_000,
      quote_data: { ledgerBook: '외상매입', items: [], vatAmount: 4_545, vendorPayStatus: 'paid' },
    },
  ],
  [
    { kind: 'expense', client: '가나자재', owedTo: '가나 자재' },
    { quote_data: { vendorPayStatus: 'unpaid' } },
  ],
  [
    { kind: 'expense', client: '가나자재', received: 40_000 },
    { paid_amount: 40_000, quote_data: { vendorPayStatus: 'partial' } },
  ],
])('the one-line entry %o', (fields, expected) => {
  const event = entry(fields);
  expect(event).toMatchObject(expected);
  // The price worked out for the event's document has to come back to the booked amount, whichever
  // VAT mode the row chose. Rows with an amount of 0 have no price to compare.
  if (event.amount) expect(priceEventDocument(event).grandTotal).toBe(event.amount);
});

// The sale counts 0 and 30,000 came in, so the balance is 0 − 30,000. Above zero it would be what
// the client owes; `true` asks for the sales side.
test('a deposit entered in one line before there is a price is the client’s credit', () => {
  booksOf(entry({ amount: 0, received: 30_000 }));
  expect(computePartySignedBalance('새손님', true)).toBe(-30_000);
});

// The first job has 50,000 too much, which covers the 30,000 of the second. Billed is 100,000 +
// 30,000 − 20,000 = 110,000 and received is 150,000. The 40,000 left over must not show up as a
// negative open sum, and the job without a price adds to none of the three.
test('money counts once, also where it came before the price or above it, and another job has used it', () => {
  const job = { client_name: '새손님', payment_status: 'paid' };
  booksOf(
    anEvent({ ...job, amount: 100_000, paid_amount: 150_000 }),
    anEvent({ ...job, amount: 30_000, payment_status: 'unpaid' }),
    anEvent({ ...job, title: '가격 없는 일' }),
    anEvent({ ...job, title: '반품', amount: -20_000, payment_status: 'unpaid' }),
  );
  const lines = statementLines(state.events);
  const sums = (['billed', 'received', 'open'] as const).map((key) => sumOf(lines, (line) => line[key]));
  // A return is no money, and lowers what was sold.
  expect(sums).toEqual([110_000, 150_000, 0]);
});

test('what was sold is collected, open, or planned for later', () => {
  const job = { client_name: '새손님', payment_status: 'unpaid', start_date: '2026-03-20' };
  booksOf(
    anEvent({ ...job, amount: 2_000_000, paid_amount: 1_000_000, payment_status: 'partial' }),
    anEvent({ ...job, amount: 300_000, start_date: '2026-03-02' }),
  );
  // What was sold is 2,000,000 + 300,000, and 1,000,000 of it has come in, so 1,300,000 is left.
  // The check adds `remaining` and `planned`, and so doesn't pin how the rest is divided between
  // the two.
  const { revenue, remaining, planned } = tallyOf(state.events);
  expect([revenue.sum, remaining.sum + planned.sum]).toEqual([2_300_000, 1_300_000]);
  expect(sumOf(statementLines(state.events), ({ received }) => received)).toBe(1_000_000);
});

// Jobs without a client name share one account in the ledger, under the name asked for below. The
// 50,000 paid beyond the first job therefore goes against the second: 80,000 − 50,000 = 30,000, on
// both sides.
test('jobs without a client owe on the dashboard what they owe in the ledger', () => {
  booksOf(
    anEvent({ amount: 100_000, paid_amount: 150_000, payment_status: 'paid' }),
    anEvent({ amount: 80_000, payment_status: 'unpaid' }),
  );
  expect(tallyOf(state.events).remaining.sum).toBe(30_000);
  expect(computePartySignedBalance('미지정 매출처', true)).toBe(30_000);
});

// The purchase of 55,000 is already within the job's 85,000, because a receipt with its party,
// date and total is on the job; the space in the party's name makes no difference. All costs
// together are 85,000 and not 140,000. The same receipt stands there twice, but there is one
// purchase, so 55,000 is taken off once.
test("a receipt that is a job's cost and a purchase lowers the profit once, while both are shown", () => {
  const receipt = { party: '가나 자재', date: '2026-03-10', total: 55_000 };
  const job = anEvent({ client_name: '새손님', amount: 330_000, expense_amount: 85_000 });
  const withReceipts = { ...job, quote_data: { ...getLedgerData(job), costReceipts: [receipt, receipt] } };
  const purchase = aDocument('purchase', 55_000, { party: '가나자재', date: '2026-03-10' });
  // periodTally reads the filter store and takes no arguments. Starting from INITIAL_FILTERS each
  // time keeps a client chosen in one call out of the next.
  const costs = (filters: Partial<typeof INITIAL_FILTERS>) => {
    settlementFilters.set({ ...INITIAL_FILTERS, ...filters });
    return periodTally().expense.sum;
  };
  booksOf(withReceipts, purchase);
  expect(costs({ period: 'all' })).toBe(85_000);
  expect([costs({ period: 'all', client: '새손님' }), costs({ period: 'all', client: '가나자재' })]).toEqual([
    85_000, 55_000,
  ]);
  // Without the purchase there is nothing left to set off, and the job's own 85,000 must stand in
  // full.
  applyRows(deleteWithSettlement([purchase.id]));
  expect(costs({ period: 'all' })).toBe(85_000);
});

// Two clues tie a purchase to a job here: the wood has the client's name in its memo, without the
// company prefix, and the tiles have the district from the job's title in an item's spec. Together
// they are 1,150,000, which fits into the 1,700,000 typed on the job.
test('typed costs that may be purchases are asked about once, and count once when they are', () => {
  const bought = (total: number, memo: string, party = '대림목재') =>
    withLedgerData(aDocument('purchase', total, { party, date: '2026-03-12' }), { projectMemo: memo });
  const wood = bought(850_000, '한솔 합판');
  const tiles = withLedgerData(bought(300_000, '', '대림타일'), {
    items: [{ name: '타일', spec: '상계동', qty: 1, unitPrice: 300_000, note: '' }],
  });
  // Neither may be asked about for the first job: one memo names another client whose name merely
  // begins alike, and 5,000,000 is more than the job's whole cost. The 200,000 does equal the cost
  // of the second job, and is asked about there.
  const others = [bought(200_000, '한솔유치원 페인트'), bought(5_000_000, '한솔 창호')];
  const built = anEvent({
    title: '상계동 사무실 인테리어',
    ...{ client_name: '(주)한솔', amount: 9_900_000, expense_amount: 1_700_000 },
  });
  const visit = anEvent({ client_name: '서초동 박여사', expense_amount: 200_000 });
  const repair = withLedgerData(visit, { isSalesStatement: true });
  booksOf(
    { ...built, start_date: '2026-03-10' },
    { ...repair, start_date: '2026-03-10' },
    wood,
    tiles,
    ...others,
  );
  settlementFilters.set({ ...INITIAL_FILTERS, period: 'all' });
  const asked = () =>
    likelyDoublesInPeriod().map(({ job, purchases }) => [job.client_name, ...purchases.map(({ id }) => id)]);
  // Answers the first open question alone, and stores the answer with the job. The list is read
  // anew on each call because an answered question drops out and the next one moves up.
  const answer = (isSeparate: boolean) => {
    const { job, purchases } = likelyDoublesInPeriod()[0]!;
    applyRows([withCostAnswer(job, purchases, isSeparate)]);
  };
  const all = 1_700_000 + 200_000 + 850_000 + 300_000 + 200_000 + 5_000_000;
  expect(asked()).toEqual([
    ['(주)한솔', wood.id, tiles.id],
    ['서초동 박여사', others[0]!.id],
  ]);
  expect(periodTally().expense.sum).toBe(all);
  answer(false);
  // "Not separate" makes the wood and the tiles part of the job's 1,700,000, so 850,000 + 300,000
  // no longer count beside it.
  expect(periodTally().expense.sum).toBe(all - 1_150_000);
  // "Separate" ends the second question and leaves the sum as it is, since both costs are real.
  answer(true);
  expect([asked(), periodTally().expense.sum]).toEqual([[], all - 1_150_000]);
  // A purchase that is corrected or deleted later takes no real cost with it.
  applyRows(deleteWithSettlement([wood.id]));
  // The purchases are now 850,000 less, but only the 300,000 of the tiles is still set off against
  // the job. Both changes cancel out, and the total stays the same.
  expect(periodTally().expense.sum).toBe(all - 1_150_000);
});

// Once the 950,000 is taken as part of the 1,100,000, the rest of that job is 150,000, exactly the
// price of the second purchase. That one has already been answered as a cost of its own, so the
// fit must raise no new question.
test('a cost apart from one job is not asked about again for another where its sum happens to fit', () => {
  const day = { date: '2026-03-12' };
  const letters = aDocument('purchase', 950_000, { ...day, party: '대림채널' });
  const redone = aDocument('purchase', 150_000, { ...day, party: '박기사' });
  const jobAt = (client_name: string, expense_amount: number) =>
    anEvent({ client_name, expense_amount, amount: 3_000_000, start_date: '2026-03-10' });
  const answered = withCostAnswer(jobAt('한솔', 600_000), [redone], true);
  booksOf(withCostAnswer(jobAt('대성', 1_100_000), [letters], false), answered, letters, redone);
  settlementFilters.set({ ...INITIAL_FILTERS, period: 'all' });
  expect(likelyDoublesInPeriod()).toEqual([]);
});

// No memo names a site, so the sum alone can tie a purchase to a job. 330,000 is 300,000 with 10%
// VAT and 450,000 fits as it is; 70,000 equals neither cost, and being smaller than both isn't
// enough.
test('a purchase asks about the job that has its price as a cost, with or without its VAT', () => {
  const jobAt = (client_name: string, expense_amount: number) =>
    anEvent({ client_name, expense_amount, amount: 3_000_000, start_date: '2026-03-10' });
  const bought = (total: number, party: string) =>
    aDocument('purchase', total, { party, date: '2026-03-12' });
  const purchases = [bought(330_000, '대림목재'), bought(450_000, '대림타일'), bought(70_000, '대림철물')];
  booksOf(jobAt('한솔', 300_000), jobAt('대성', 450_000), ...purchases);
  const asked = purchases.map((event) => likelyDoublesOf(event).map(({ job }) => job.client_name));
  expect(asked).toEqual([['한솔'], ['대성'], []]);
});

// Each purchase fits the cost of some job by its sum, and the other clues decide. 132,000 is
// 120,000 with VAT, but its memo names another site, as does that of the 1,080,000. The 250,000 is
// for wages where the job paid for a waste truck. Only the ladder truck agrees in both the thing
// and the sum: 300,000 with VAT is 330,000.
test('a cost is not taken for what was bought for another site, nor for something else of the same price', () => {
  const note = (client_name: string, text: string, expense_amount: number) => {
    const spent = { client_name, title: `${client_name} ${text}`, expense_amount };
    return withLedgerData(anEvent({ ...spent, start_date: '2026-03-10' }), { isSalesStatement: true });
  };
  const bought = (total: number, party: string, item: string, projectMemo = '') =>
    withLedgerData(aDocument('purchase', total, { party, date: '2026-03-12' }), {
      projectMemo,
      items: [{ name: item, qty: 1, unitPrice: total }],
    });
  const purchases = [
    bought(132_000, '성원아크릴', '아크릴', '미소치과 채널간판'),
    bought(250_000, '김목수', '일당'),
    bought(330_000, '스카이렌탈', '사다리차'),
    bought(1_080_000, '미지정 매입처', '인부 2명 3일 일당', '바다횟집'),
  ];
  booksOf(
    note('바다횟집', '크레인 12만 지출', 120_000),
    // Its client has bought something smaller, too.
    note('미소치과', '폐기물차 25만원', 250_000),
    note('미소치과', '전기공사 하청 250만원', 2_500_000),
    note('미소치과', '인부 2명 일당 18만 3일', 1_080_000),
    note('한솔', '사다리차 30만', 300_000),
    ...purchases,
  );
  const asked = purchases.map((event) => likelyDoublesOf(event).map(({ job }) => job.client_name));
  expect(asked).toEqual([[], [], ['한솔'], []]);
});

test("material that comes after the month of its job counts in the job's month alone", () => {
  const wood = aDocument('purchase', 850_000, { party: '대림목재', date: '2026-04-02' });
  const job = anEvent({
    start_date: '2026-03-10',
    client_name: '새손님',
    ...{ amount: 3_000_000, expense_amount: 850_000 },
  });
  // The answer binds the purchase of April to the job of March, so that its 850,000 goes with the
  // job's date. Counted by its own date as well, it would lower the profit of two months.
  booksOf(withCostAnswer(job, [wood], false), wood);
  const costsIn = (month: number) => {
    // `currentMonth` counts from 0, so March is 2. The initial filters follow the month that the
    // calendar shows.
    Object.assign(state, { currentYear: 2026, currentMonth: month - 1 });
    settlementFilters.set(INITIAL_FILTERS);
    return periodTally().expense.sum;
  };
  expect([costsIn(3), costsIn(4)]).toEqual([850_000, 0]);
});

// The flag `vat_included` decides for the plain event, but not for the first one, which has the
// flag too and yet was entered with VAT within its price.
test('only a sale with VAT on top is labelled so', () => {
  const older = { ...entry({}), vat_included: true };
  expect([older, entry({ vatMode: 'exclusive' }), anEvent({ vat_included: true })].map(isVatOnTop)).toEqual([
    false,
    true,
    true,
  ]);
});

// A job belongs to the month it starts in, so C, which ends on 2 January, isn't in January.
// 'recent_3m' begins on 1 November and leaves out E by one day, but still takes in A in March. A
// client that doesn't exist filters nothing. The status narrows the list and not the sum: C alone
// is listed, while the revenue stays 4000 + 1000 + 2000 + 8000 = 15,000.
test.each<[Partial<typeof INITIAL_FILTERS>, string, number]>([
  [{}, 'B', 1000],
  [{ period: 'recent_3m' }, 'ABCD', 15_000],
  [{ period: 'current_year' }, 'AB', 5000],
  [{ period: 'all', client: '다온' }, 'E', 16_000],
  [{ client: 'gone' }, 'B', 1000],
  [{ period: 'recent_3m', status: 'partial' }, 'C', 15_000],
  [{ search: '카드' }, 'B', 1000],
])('with the calendar on January, %o lists %s and adds up %i', (filters, titles, revenue) => {
  Object.assign(state, { currentYear: 2026, currentMonth: 0 });
  const job = (title: string, start_date: string, amount: number, more = {}) =>
    anEvent({ title, start_date, amount, ...more });
  // The jobs stand in no order of date, so the joined titles also prove that the latest comes
  // first. The last two would show as an extra title or, for the saved quote, as 500 more in
  // January.
  state.events = [
    job('E', '2025-10-31', 16_000, { client_name: ' 다온 ' }),
    job('C', '2025-12-28', 2000, { end_date: '2026-01-02', paid_amount: 500 }),
    job('A', '2026-03-05', 4000),
    job('B', '2026-01-15', 1000, { payment_method: '카드' }),
    job('D', '2025-11-01', 8000),
    job('no money', '2026-01-15', 0),
    job('saved quote', '2026-01-15', 500, { payment_status: 'quote_draft' }),
  ];
  settlementFilters.set({ ...INITIAL_FILTERS, ...filters });
  expect(
    getFilteredSettlementEvents()
      .filteredRows.map(({ title }) => title)
      .join(''),
  ).toBe(titles);
  expect(periodTally().revenue.sum).toBe(revenue);
});

// The party is known here from a booked sale. Its business type has to stay empty, since a default
// would be printed as if the client had stated it.
test('a business type that nobody knows is claimed on no tax invoice', () => {
  booksOf(aDocument('sales', 110_000));
  expect(getClientDirectoryMap().get(PARTY)!.bizType).toBe('');
});

// Of the first 100,000, 90,909 is the price and 9,091 the VAT; the 50,000 was sold without VAT and
// counts as price in full. That makes 140,909 + 9,091. Backing VAT out of the whole 150,000 would
// claim too much.
test("a client's tax details back the VAT out of what was sold with it only", () => {
  const sales = [entry({ amount: 100_000 }), entry({ amount: 50_000, vatMode: 'none' })].map(
    getSalesStatementDetails,
  );
  expect(clientTaxText('새손님', sales)).toMatch(/150,000원 \(공급가 140,909원 \+ 세액 9,091원\)$/);
  expect(clientTaxText('새손님', [])).toMatch(/• 연락처: \(미입력\)$/);
  // The invoiced 330,000 counts in the running total of 480,000, but must not be put on an invoice
  // a second time.
  const invoiced = { ...entry({ amount: 330_000 }), tax_invoice_status: 'issued' as const };
  expect(clientTaxText('새손님', [getSalesStatementDetails(invoiced), ...sales])).toMatch(
    /누적 합계금액: 480,000원 .*\n• 그중 발행할 금액: 150,000원 \(공급가 140,909원 \+ 세액 9,091원\)$/,
  );
  // The invoice was over 440,000 and the sale is now 330,000. Nothing new is to be issued, and the
  // difference of −110,000 is split like a price, into −100,000 and −10,000.
  const cheaper = withLedgerData(invoiced, { invoicedSum: 440_000 });
  expect(clientTaxText('새손님', [getSalesStatementDetails(cheaper)], {}, [cheaper])).toMatch(
    /발행할 금액: 0원 .*\n• 수정세금계산서로 발행할 차액: -110,000원 \(공급가 -100,000원 \+ 세액 -10,000원\)$/,
  );
});

// The job without a client is found through its title. The branch is a client of its own, and its
// job stays out although both its client and its title begin with the name that is searched.
test('a client’s history has no job of another client whose name begins like it', () => {
  booksOf(
    anEvent({ title: '하늘카페 간판', client_name: '하늘카페' }),
    anEvent({ title: '하늘카페 2호점 간판', client_name: '하늘카페 2호점' }),
    anEvent({ title: '하늘카페 실측', client_name: '' }),
  );
  const titles = eventSearchOf('하늘카페')('').map(({ title }) => title);
  expect(titles.sort()).toEqual(['하늘카페 간판', '하늘카페 실측']);
});

test('a caller is found by the number as the phone shows it, while it is typed and afterwards', () => {
  const contact_phone = '010-2222-3333';
  const client_name = PARTY;
  booksOf(anEvent({ client_name, contact_phone }), anEvent({ client_name, contact_phone: '010-2222-3334' }));
  const search = eventSearchOf('');
  // Types the first ten digits one by one before the full number is searched. Those ten still fit
  // both callers, so a result kept from a shorter text would bring up the wrong one as well.
  for (let length = 1; length < 11; length++) search('01022223333'.slice(0, length));
  expect(search('01022223333')).toMatchObject([{ contact_phone }]);
  // `toBe` asks for the very same array: a search repeated with the same text mustn't build a new
  // result.
  expect(search('01022223333')).toBe(search('01022223333'));
  expect(state.events.filter(searchTest('01022223333'))).toMatchObject([{ contact_phone }]);
});

test.each([
  ['unpaid', '전기이월', 'opening_balance', 300_000],
  ['expense', '전월 이월 외상', 'opening_balance', 300_000],
  ['expense', '아크릴 5T 외상', undefined, 300_000],
  ['expense', '아크릴 5T', undefined, 0],
  ['expense', '외상값', undefined, 0],
] as const)(
  'a quick line of the kind "%s" with "%s" books what is owed, and an old debt as no sale or expense',
  async (kind, title, voucherType, owed) => {
    // Empties the books, because the list expected below holds the new line and nothing else.
    booksOf();
    entryDraft.set({ client: '새손님', title, amount: 300_000, kind });
    // An expense counts as paid unless its title says it was bought on credit, as the third row
    // does with its 외상. The same two syllables inside 외상값, the last row, must not count, and leave
    // 0 owed. A title with 이월 makes the line an opening balance on either side.
    await addQuickLedgerEntry();
    expect(state.events.map((event) => getLedgerData(event).voucherType)).toEqual([voucherType]);
    expect(computePartySignedBalance('새손님', kind !== 'expense')).toBe(owed);
  },
);

// "Kind" means the side of the books here. From expense to 'unpaid' the line turns from a cost
// into a sale and loses the card; from 'unpaid' to 'paid' it remains a sale and keeps 'issued'.
test('the proof of one quick line stays for the next of its kind only', async () => {
  booksOf();
  entryDraft.set({ client: '주유소', title: '유류비', amount: 70_000, kind: 'expense', proof: 'card' });
  await addQuickLedgerEntry();
  expect(entryDraft.get().proof).toBe('card');
  entryDraft.set({ kind: 'unpaid' });
  expect(entryDraft.get().proof).toBe('none');
  entryDraft.set({ proof: 'issued' });
  entryDraft.set({ kind: 'paid' });
  expect(entryDraft.get().proof).toBe('issued');
});

test('an invoice over another sum than the sale is to be corrected in the settlement too', async () => {
  state.currentUser = USERS.admin;
  booksOf({ ...aDocument('sales', 500_000, { id: 'sign' }), tax_invoice_status: 'issued' });
  // Looks the row up on each call, as a change may put a new object in its place.
  const proof = () => proofOf(findRow('cal_events', 'sign')!).csv;
  expect(proof()).toBe('계산서발행완료');
  // The row is still marked as issued, but the invoice was over 500,000. Marking it as corrected
  // settles it for the new sum of 550,000.
  await changeRows('cal_events', 'sign', { amount: 550_000 });
  expect(proof()).toBe('수정발행 필요');
  await markInvoiceCorrected('sign');
  expect(proof()).toBe('계산서발행완료');
});

test('what came back is on the invoice of its sale, or on the correction of that', async () => {
  state.currentUser = USERS.admin;
  const proofs = () => [...state.events].reverse().map((event) => proofOf(event).csv);
  const invoice = (id: string) => changeRows('cal_events', id, { tax_invoice_status: 'issued' });
  // The first return is in the books before the invoice is issued, so the invoice of the sale
  // covers it without a mark of its own.
  booksOf(aDocument('sales', 330_000, { id: 'sign' }), aDocument('sales', -33_000, { id: 'before' }));
  await invoice('sign');
  expect(proofs()).toEqual(['계산서발행완료', '계산서발행완료']);
  // This return comes after the invoice, which is now 11,000 too high. The need for a correction
  // shows on the return, and it is marked there.
  await commitRows({ cal_events: bookDocument(aDocument('sales', -11_000, { id: 'after' })).rows });
  const proof = () => proofOf(findRow('cal_events', 'after')!).csv;
  expect(proof()).toBe('수정발행 필요');
  await markInvoiceCorrected('after');
  expect(proof()).toBe('계산서발행완료');
});

test('to an employee, no list of clients is in an order of their money', () => {
  const names = ['가나자재', '나래상사', '별도상사'];
  state.clients = names.map((name) => aClient({ id: name, client_name: name }));
  const lists = () => [
    clientSearch()('').map(({ name }) => name),
    rankedClients().map(({ name }) => name),
    collectErpPartyItems('any').map(({ name }) => name),
  ];
  booksOf(
    aDocument('sales', 500_000, { party: '별도상사' }),
    aDocument('sales', 900_000, { party: '나래상사' }),
  );
  // The clients were assigned to `state` directly, so whatever is derived from the rows has to be
  // told before the lists are read.
  announceAllRows();
  state.currentUser = USERS.admin;
  // The client with 900,000 comes first for the admin, in all three lists.
  expect(lists().map(([first]) => first)).toEqual(['나래상사', '나래상사', '나래상사']);
  state.currentUser = USERS.staff;
  // The same books give the plain order of names to staff. The sales were booked in yet another
  // order, so that one would be noticed too.
  expect(lists()).toEqual([names, names, names]);
  // Puts the admin back, since `state` outlives the test.
  state.currentUser = USERS.admin;
});

/** Booked in February on a sale of January, of which 100,000 had come in. */
const SINCE: Record<string, [document: () => CalendarEvent, january: number[], february?: number[]]> = {
  'a discount': [() => aDocument('collection', 30_000, { ledgerBook: '할인', ...FEBRUARY }), [100, 30, 200]],
  'a write-off': [() => aDocument('collection', 30_000, { ledgerBook: '대손', ...FEBRUARY }), [100, 30, 200]],
  'a return': [() => aDocument('sales', -30_000, FEBRUARY), [100, 30, 200]],
  'a payment': [() => aDocument('collection', 30_000, FEBRUARY), [130, 0, 200]],
  'an advance': [() => aDocument('prepaid_in', 30_000, FEBRUARY), [130, 0, 200]],
  'too large an advance': [() => aDocument('prepaid_in', 250_000, FEBRUARY), [330, 0, 0], [0, 20, 0, 0]],
  'money for returned goods': [
    () => aDocument('sales', -30_000, { ...FEBRUARY, payStatus: 'paid' }),
    [100, 0, 230],
    [-30, -30, 0, 0],
  ],
};

// A line reads billed, received, closed without money, and open, in thousands, and the last three
// add up to the first. A discount of 30 gives 100 + 30 + 200 and a payment of 30 gives 130 + 0 +
// 200. Of an advance of 250, January takes the 230 that were open and February keeps 20. Money
// handed back for returned goods leaves January alone and is told in February as −30 billed and
// −30 received.
test.each(Object.keys(SINCE))('a month is told with what became of its sales: %s', (name) => {
  const [document, january, february] = SINCE[name]!;
  const date = '2026-01-10';
  booksOf(aDocument('sales', 330_000, { date }), aDocument('collection', 100_000, { date }), document());
  // Each month hands over its own events only. That a booking of February still changes January's
  // line means that what came later is looked up in the books.
  const told = ['2026-01', '2026-02'].map((month) =>
    statementLines(state.events.filter(({ start_date }) => start_date.startsWith(month))).map(
      ({ billed, received, closings, open }) =>
        [billed, received, sumOfClosings(closings), open].map((sum) => sum / 1000),
    ),
  );
  // A case without `february` expects no line there at all, because January has told the whole
  // booking.
  expect(told).toEqual([[[330, ...january]], february ? [february] : []]);
});
