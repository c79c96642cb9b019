/*
 * Checks the giro rules on real rows and without a screen: due labels, payment and its reversal,
 * duplicate papers, hand entry, filters and issuer totals. Most cases build bills with aBill, then
 * read them back through getGiroBillDetails or the list. The tests share state.events, giroDraft
 * and giroView, so a test sets the rows and filters it depends on before it looks. The clock is
 * held at one day for all of them.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { anEvent, TODAY } from '../../test/fixtures';
import { aBill } from '../../test/giro';
import { applyRows, booksOf } from '../../test/ledger';
import { getGiroBillDetails, paidPatch } from '../books/documents/giro-bill';
import { payTogether, togglePayment } from '../books/rules/settlement/payment-badge';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import { getFilteredGbmBills, giroView, groupByIssuer, INITIAL_GIRO_VIEW } from './listing';
import { buildQuickBill, findEntered, giroDraft } from './quick-entry';

// Late in the evening, local time: a bill due today must still count as due today half an hour
// before midnight. void keeps the hook from returning a value.
beforeEach(() => void vi.useFakeTimers({ now: new Date(`${TODAY}T23:30`) }));
afterAll(() => void vi.useRealTimers());

// Today is 2026-03-10 here. Five days ahead is the last day that counts as due soon, and six is
// not. A paid bill is neither overdue nor due soon, and a date without leading zeros gets no
// label.
test.each([
  ['2026-03-09', false, '🔥 기한경과 D+1', true, false],
  ['2026-03-10', false, '🚨 오늘 마감 (D-Day)', false, true],
  ['2026-03-15', false, '⏰ 마감임박 D-5', false, true],
  ['2026-03-16', false, '📅 납기 D-6', false, false],
  ['2026-03-09', true, '✅ 납부완료', false, false],
  ['2026-3-9', false, '', false, false],
])('due %s, paid %s: "%s"', (dueDate, isPaid, ddayLabel, isOverdue, isDueSoon) => {
  expect(getGiroBillDetails(aBill({ dueDate }, isPaid))).toMatchObject({ ddayLabel, isOverdue, isDueSoon });
});

test('a bill with unreadable data has its paid amount as its amount, and keeps it when unpaid', () => {
  // The broken quote_data cannot be parsed, so paid_amount is what tells the sum. Taking the
  // payment back must not lose those 14,000 won.
  const bill = anEvent({ payment_status: 'giro', paid_amount: 14_000, quote_data: '{broken' });
  const facts = { totalAmount: 14_000, giroCategory: 'other_giro', issuerName: '기타 청구기관' };
  expect(getGiroBillDetails(bill)).toMatchObject({ ...facts, isPaid: true });
  expect(getGiroBillDetails({ ...bill, ...paidPatch(bill, false) })).toMatchObject({
    ...facts,
    isPaid: false,
  });
});

test('paying a bill stored as text keeps what its notice says', () => {
  const stored = aBill({ afterDueAmount: 15_000, vehicleNo: '12가3456', virtualAccount: '농협 1' });
  // quote_data may be stored as JSON text. The patch has to read that text and return the full
  // notice with the paid mark added, not the mark alone.
  const bill = { ...stored, quote_data: JSON.stringify(stored.quote_data) };
  expect(paidPatch(bill, true)).toMatchObject({
    paid_amount: 14_000,
    paid_at: TODAY,
    quote_data: { ...(stored.quote_data as object), vendorPayStatus: 'paid' },
  });
});

test('the click that pays a bill closes the earlier one it asks for again, and the next click opens both', () => {
  const january = aBill({ dueDate: '2026-01-31' });
  // Due on the same day as january but not linked to february, so it shows that carriedBill
  // decides and not the date.
  const other = aBill({ dueDate: '2026-01-31' });
  const february = aBill({ dueDate: '2026-02-28', carriedBill: january.id });
  booksOf(january, other, february);
  const paid = () => state.events.filter((event) => getGiroBillDetails(event).isPaid).map(({ id }) => id);
  applyRows(togglePayment(february.id));
  // Both sides are sorted because it matters which bills are paid, not in what order the rows
  // stand.
  expect(paid().sort()).toEqual([january.id, february.id].sort());
  applyRows(togglePayment(february.id));
  expect(paid()).toEqual([]);
  // Two bills go in and three end up paid, since january comes along with february.
  applyRows(payTogether([other, february]));
  expect(paid()).toHaveLength(3);
  // Reopening february takes january with it but leaves other paid, although all three were paid
  // in one go.
  applyRows(togglePayment(february.id));
  expect(paid()).toEqual([other.id]);
  // Now january is paid by itself first. Paying and reopening february must then leave it paid,
  // because that click did not close it.
  applyRows(togglePayment(january.id));
  applyRows(togglePayment(february.id));
  applyRows(togglePayment(february.id));
  expect(paid()).toEqual([january.id, other.id]);
});

test.each([
  ['read from a picture, whatever its issuer was read as', {}, true],
  ['typed for another issuer', { issuerName: '강남구청' }, false],
  ['with another payment number', { electronicPayNo: '0999' }, false],
  ['for another vehicle', { vehicleNo: '34나5678' }, false],
])('a notice of the same sum and day, %s', (_, fields, isThere) => {
  const facts = { dueDate: '2026-03-20', totalAmount: 14_000 };
  state.events = [
    aBill({ ...facts, issuerName: '한국도로공사', vehicleNo: '12가3456', electronicPayNo: '0123' }),
  ];
  announceAllRows();
  // An empty vehicle or payment number on either paper counts as unknown and not as a difference.
  // The first case also has no issuerName, so it matches whatever the issuer is.
  const notice = { ...facts, vehicleNo: '', electronicPayNo: '', ...fields };
  expect(findEntered(notice) !== undefined).toBe(isThere);
});

// An account with Hangul in it names a bank and becomes a virtual account; otherwise it is a
// payment number. '1234가3456' holds no plate, since a plate starts with two or three digits at a
// word boundary.
test.each([
  ['12 가 3456 미납', '농협 351-1', '12가3456', '농협 351-1', ''],
  ['1234가3456', '0123-456', '', '', '0123-456'],
  ['차량123허4567호', '', '123허4567', '', ''],
])(
  'the quick entry reads the memo "%s" and the account "%s"',
  (memo, account, vehicleNo, virtualAccount, electronicPayNo) => {
    // The spaces around the name test the trimming, and the draft takes the toll category from the
    // issuer, which the title shows.
    giroDraft.set({ issuer: ' 도로공사 ' });
    const bill = buildQuickBill({ ...giroDraft.get(), amount: 900, memo, account });
    expect(getGiroBillDetails(bill)).toMatchObject({
      vehicleNo,
      virtualAccount,
      electronicPayNo,
      dueDate: TODAY,
    });
    expect(bill.title).toBe(`[지로·통행료] 도로공사${vehicleNo && ` (${vehicleNo})`} · ${memo}`);
  },
);

test('the quick entry has the category of its issuer, unless the user chooses another', () => {
  // No name pattern fits 마포구청, so its category can come from this earlier bill alone.
  state.events = [aBill({ issuerName: '마포구청', giroCategory: 'fine_penalty' })];
  announceAllRows();
  const categoryOf = (issuer: string) => {
    giroDraft.set({ issuer });
    return giroDraft.get().category;
  };
  // In turn: known by name, known by its last bill, known by name, and unknown, which falls back
  // to other_giro.
  expect(['한국전력공사', '마포구청', '국민건강보험공단', '처음 보는 곳'].map(categoryOf)).toEqual([
    'utility_power_gas',
    'fine_penalty',
    'health_insurance',
    'other_giro',
  ]);
  const kindOf = (memo: string) => {
    giroDraft.set({ issuer: '마포구청', memo });
    return giroDraft.get().category;
  };
  // What the memo says goes before the issuer's last bill; with an empty memo that bill decides
  // again.
  expect(['자동차세 2기분', '주정차 과태료', ''].map(kindOf)).toEqual([
    'tax_national_local',
    'fine_penalty',
    'fine_penalty',
  ]);
  // Set as the user's own choice, so the next issuer no longer replaces it, although its name says
  // toll.
  giroDraft.set({ category: 'dues_maint' });
  expect(categoryOf('한국도로공사')).toBe('dues_maint');
  // The draft is shared, and the chosen category would otherwise carry over into later tests.
  giroDraft.reset();
});

// Letters are issuers in list order. Unfiltered, B, C and D follow by due date, and A comes last
// because it is paid, although it is due first.
test.each([
  [{}, 'BCDA'],
  [{ period: 'this_month' }, 'C'],
  [{ period: 'last_month' }, 'BA'],
  [{ period: 'this_year' }, 'CD'],
  [{ gbmSelectedCategory: 'dues_maint' }, 'BC'],
  [{ payFilter: 'overdue_soon' }, 'BC'],
  [{ plate: '12가3456' }, 'D'],
  [{ plate: 'of a deleted bill' }, 'BCDA'],
  [{ search: ' 77000' }, 'C'],
  [{ gbmSelectedIssuer: 'A' }, 'A'],
])('with the calendar on January, %o lists %s', (filters, expected) => {
  // Month 0 is January while the clock stands in March, so 'this_month' listing C proves that the
  // calendar decides. 'last_month' has to cross into December 2025.
  Object.assign(state, { currentYear: 2026, currentMonth: 0 });
  state.events = [
    aBill({ issuerName: 'A', dueDate: '2025-12-01' }, true),
    aBill({ issuerName: 'D', dueDate: '2026-04-01', vehicleNo: '12가3456' }),
    aBill({ issuerName: 'C', dueDate: '2026-01-20', giroCategory: 'other_giro', totalAmount: 77_000 }),
    aBill({ issuerName: 'B', dueDate: '2025-12-31', giroCategory: 'dues_maint' }),
    { ...aBill({ issuerName: 'deleted' }), is_deleted: true },
    anEvent({ amount: 1000 }),
  ];
  // Starts from the initial view, so no filter of the previous case remains.
  giroView.set({ ...INITIAL_GIRO_VIEW, ...filters });
  expect(
    getFilteredGbmBills()
      .map((bill) => bill.issuerName)
      .join(''),
  ).toBe(expected);
});

test('issuers are ordered by what they are still owed', () => {
  const bills = [
    aBill({ totalAmount: 90_000 }, true),
    aBill({ virtualAccount: '농협 1' }),
    aBill({ issuerName: '세무서', totalAmount: 20_000 }),
  ];
  // 세무서 leads with 20,000 unpaid against 14,000, although 도로공사 has the larger total of 90,000 +
  // 14,000 = 104,000.
  expect(groupByIssuer(bills.map((bill) => getGiroBillDetails(bill)))).toMatchObject([
    { name: '세무서' },
    { name: '도로공사', count: 2, totalAmount: 104_000, unpaidAmount: 14_000, virtualAccount: '농협 1' },
  ]);
});
