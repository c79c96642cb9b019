/*
 * Checks the statement manager's figures, rows and badges against a small ledger held in memory.
 * Before each test the same clients and vouchers are loaded; `listing` then sets the view and
 * reads the result through getListing, the path that the screen's figures take. Some tests load
 * other vouchers with booksOf, and one changes the loaded ones with applyRows. Clients, vouchers
 * and view are shared module state, so each step sees what the one before it left.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient } from '../../../test/fixtures';
import { aDocument, anOpeningBalance, applyRows, booksOf, PARTY } from '../../../test/ledger';
import { withLedgerData } from '../../books/rules/classify';
import { deleteWithSettlement } from '../../books/rules/settlement/booking';
import { togglePayment } from '../../books/rules/settlement/payment-badge';
import { state } from '../../core/state';
import { INITIAL_LEDGER_VIEW, type LedgerView, ledgerView } from '../../ledger/view-state';
import { getListing, tableLines } from './listing';
import { getBookStats, searchParties } from './parties';
import { payLabel } from './row-labels';

/**
 * A year and month have a first day, so earlier open amounts are carried in; a month alone has
 * none.
 */
const MARCH = { period: 'year_month', year: '2026', month: '03' } as const;

/**
 * Builds on the initial view each time, so a call without arguments also undoes the filters of the
 * call before it.
 */
function listing(view: Partial<LedgerView> = {}) {
  ledgerView.set({ ...INITIAL_LEDGER_VIEW, psmActiveLedgerMode: 'sales', ...view });
  return getListing();
}
const balances = (view?: Partial<LedgerView>) =>
  Object.fromEntries(listing(view).overview.parties.map((party) => [party.name, party.rawNetBalance]));

beforeEach(() => {
  // The tag in the memo lists a party without any rows: the first on the sales side, the third on
  // the purchase side. The second has neither tag nor rows and must never appear.
  state.clients = [
    aClient({ client_name: '새봄학원', memo: '[매출거래처]', contact_phone: '010-5555-0000' }),
    aClient({ client_name: '전화만 한 곳' }),
    aClient({ client_name: '대성아크릴', memo: '[매입거래처]' }),
  ];
  // The main party owes 50,000 + 110,000 + 220,000 - 20,000 + 330,000 - 80,000 = 610,000. Its
  // collection settles the opening balance first, and the other 30,000 goes to february, which
  // leaves 80,000 open there.
  booksOf(
    anOpeningBalance('sales', 50_000),
    aDocument('sales', 110_000, { id: 'february', date: '2026-02-10' }),
    aDocument('collection', 80_000, { id: 'collection', date: '2026-03-05', ledgerBook: '동네금고' }),
    aDocument('sales', 220_000, { id: 'march', date: '2026-03-20', payStatus: 'partial', paid: 20_000 }),
    aDocument('sales', 330_000, { id: 'april', date: '2026-04-01', vatMode: 'none' }),
    aDocument('prepaid_in', 70_000, { id: 'advance', party: '한길상사', date: '2026-01-15' }),
    aDocument('sales', 55_000, {
      party: '미소치과',
      date: '2025-03-02',
      payStatus: 'paid',
      hasTaxInvoice: true,
    }),
  );
});

test.each<[string, Partial<LedgerView>, Record<string, number>]>([
  ['all time', {}, { 미소치과: 0, 새봄학원: 0, 하늘카페: 610_000, 한길상사: -70_000 }],
  ['a month, with what is open from before', MARCH, { 새봄학원: 0, 하늘카페: 280_000, 한길상사: -70_000 }],
  [
    'the same month whatever the other filters say',
    { ...MARCH, payFilter: 'paid', taxFilter: 'issued', search: '없음' },
    { 새봄학원: 0, 하늘카페: 280_000, 한길상사: -70_000 },
  ],
  [
    'March of every year, with nothing carried',
    { month: '03' },
    { 미소치과: 0, 새봄학원: 0, 하늘카페: 200_000 },
  ],
  ['the other side', { psmActiveLedgerMode: 'purchase' }, { 대성아크릴: 0 }],
])('the parties and their balances: %s', (_, view, expected) => {
  // Compared as entries because toEqual ignores the order of an object's keys, and the name order
  // matters here.
  expect(Object.entries(balances(view))).toEqual(Object.entries(expected));
});

test('collected money counts once, in the month in which it came', () => {
  // The opening balance is in no total: 110,000 + 220,000 + 330,000 = 660,000. Paid is the
  // collection of 80,000 plus 20,000 on march, both in March, though part of it settled february.
  const { sums, months, party, unissuedCount } = listing({ psmSelectedVendor: PARTY });
  expect(sums).toMatchObject({ total: 660_000, supply: 630_000, vat: 30_000, paid: 100_000 });
  expect([...months.values()].map(({ ym, total, paid }) => [ym, total, paid])).toEqual([
    ['2026-02', 110_000, 0],
    ['2026-03', 220_000, 100_000],
    ['2026-04', 330_000, 0],
  ]);
  expect(party).toMatchObject({ statementCount: 5, unpaidCount: 3, oldestUnpaidDate: '2026-02-10' });
  expect(unissuedCount).toBe(2);
});

test('a change reaches the list in each period, and leaves the other parties as they were', () => {
  // Fills the cached figures for March first, so the last check shows that they are renewed and
  // not just computed for the first time.
  balances(MARCH);
  const entryOf = (name: string) => listing().overview.parties.find((party) => party.name === name);
  const untouched = entryOf('미소치과');
  applyRows(togglePayment('april'));
  applyRows(deleteWithSettlement(['advance']));
  applyRows([aDocument('sales', 11_000, { party: '가람' })]);
  expect(Object.entries(balances())).toEqual(
    Object.entries({ 가람: 11_000, 미소치과: 0, 새봄학원: 0, 하늘카페: 280_000 }),
  );
  // Identity, not equality: an entry whose ledger and period are unchanged must be the same
  // object.
  expect(entryOf('미소치과')).toBe(untouched);
  expect(balances(MARCH)).toEqual({ 가람: 11_000, 새봄학원: 0, 하늘카페: 280_000 });
});

test.each<[Partial<LedgerView>, number]>([
  [{ psmSelectedVendor: '한길상사' }, -70_000],
  [{ psmSelectedVendor: '미소치과' }, 610_000],
  [{ psmSelectedBook: '동네금고' }, 610_000],
  [
    { psmSelectedBook: '외상매출', period: 'custom_range', rangeStart: '2026-04-01', rangeEnd: '2026-04-30' },
    330_000,
  ],
])('the balance shown for %o', (view, balance) => {
  // A selection with nothing open or planned falls back to what all parties owe, 610,000, from
  // which the credit of 70,000 isn't taken. The last case counts only April's rows of the book,
  // without the 280,000 from before.
  expect(listing(view).balance).toBe(balance);
});

test('planned work is told beside the balance of its own party, though that is nothing', () => {
  booksOf(
    aDocument('sales', 55_000, { party: '미소치과', date: '2026-03-02' }),
    aDocument('sales', 400_000, { date: '2099-01-05' }),
  );
  // The planned amount alone keeps the party's own 0 on show; without it the balance would fall
  // back to the 55,000 of the other party.
  expect(listing({ psmSelectedVendor: PARTY })).toMatchObject({ balance: 0, planned: 400_000 });
  // Both stand in one payment book.
  expect(listing({ psmSelectedBook: '외상매출' })).toMatchObject({ balance: 55_000, planned: 400_000 });
});

test('the rows of advances hold what was overpaid, as the figure above them does', () => {
  booksOf(
    aDocument('sales', 100_000, { date: '2026-03-02' }),
    aDocument('collection', 120_000, { date: '2026-03-05' }),
    aDocument('sales', 50_000, { party: '미소치과', paid: 50_000 }),
  );
  // 120,000 against 100,000 leaves 20,000 of credit. That row is a collection, so its total is 0;
  // the party that paid exactly what it owed isn't listed.
  const { overview, rows } = listing({ payFilter: 'prepaid' });
  expect(overview.creditPartyCount).toBe(1);
  expect(rows.map(({ vendorName, totalAmount }) => [vendorName, totalAmount])).toEqual([[PARTY, 0]]);
});

test("a search closes with what is open of its rows, such as a site's material", () => {
  const site = { memo: '래미안 1204호', party: '서울벽지' };
  booksOf(
    aDocument('purchase', 1_188_000, { ...site, date: '2026-03-02' }),
    aDocument('purchase', 880_000, { ...site, party: '대성목재', date: '2026-03-02', payStatus: 'paid' }),
    aDocument('purchase', 1_100_000, { memo: '대림빌라 201호', party: '우리장판', date: '2026-03-03' }),
    aDocument('payment', 188_000, { party: '서울벽지', date: '2026-03-04' }),
    aDocument('purchase', 70_000, { ...site, date: '2099-01-05' }),
  );
  const view = { psmActiveLedgerMode: 'purchase' } as const;
  expect(listing(view).selected).toBeUndefined();
  // The total takes in the paid and the later row: 1,188,000 + 880,000 + 70,000. The payment
  // doesn't carry the searched memo, yet it lowers the first row to 1,000,000.
  expect(listing({ ...view, search: '래미안' })).toMatchObject({
    sums: { total: 2_138_000 },
    selected: { balance: 1_000_000, planned: 70_000 },
  });
});

test('a book outside the usual ones is listed after them, with what its vouchers moved', () => {
  // The sales side has 18 usual books, so the slice starts at the last of them.
  expect(getBookStats(listing().overview.parties, true).slice(17)).toEqual([
    { name: '신용카드', count: 0, total: 0 },
    { name: '동네금고', count: 1, total: 80_000 },
  ]);
});

test.each([
  ['ㅎㄱ', ['한길상사']],
  [' 한길 상사', ['한길상사']],
  ['5555', ['새봄학원']],
  ['ㅋㅋ', []],
])('searching the parties for "%s"', (query, names) => {
  expect(searchParties(listing().overview.parties, query).map(({ name }) => name)).toEqual(names);
});

test('the carry-over stands first in both orders, and the oldest rows are the folded ones', () => {
  const year = listing({ psmSelectedVendor: PARTY, year: '2026' });
  const ids = (isOldestFirst: boolean) => tableLines(year, 2, isOldestFirst).map(({ id }) => id);
  expect(ids(true)).toEqual(['carry', 'folded', 'month:2026-03', 'march', 'month:2026-04', 'april']);
  expect(ids(false)).toEqual(['carry', 'month:2026-04', 'april', 'month:2026-03', 'march', 'folded']);
  // The collection is folded away, but its month still counts it.
  expect(year.months.get('2026-03')!.ids).toEqual(['collection', 'march']);
});

test('each kind of row has its pay badge', () => {
  // Oldest first, as getListing returns the rows.
  expect(listing().rows.map((row) => payLabel(row, true).text)).toEqual([
    '✅ 수금완료',
    '✅ 이월정산됨',
    '💰 선입잔여 70,000',
    '🌓 잔액 80,000',
    '💵 수금기록',
    '🌓 잔액 200,000',
    '🚨 미수금',
  ]);
});

test('a deposit that was given back has paid nothing', () => {
  const refunds = [{ date: '2026-03-08', sum: 70_000 }];
  // One document gives two rows here, the deposit and its refund.
  booksOf(withLedgerData(aDocument('prepaid_in', 0, { date: '2026-03-01' }), { refunds }));
  expect(listing().rows.map((row) => payLabel(row, true).text)).toEqual(['💰 선입환불완료', '💵 환불기록']);
});

test('the figures of a month add up: what some have paid ahead stands beside what the others owe', () => {
  const { carryOver, sums, balance, credit } = listing(MARCH);
  expect([balance, credit]).toEqual([280_000, 70_000]);
  // Carried in are 50,000 + 110,000 - 70,000 = 90,000; with 220,000 billed and 100,000 paid that
  // makes 210,000, which is 280,000 - 70,000.
  expect(carryOver!.rawUnpaid + sums.total - sums.paid).toBe(balance - credit);
  expect(listing({ ...MARCH, psmSelectedVendor: PARTY }).credit).toBe(0);
});
