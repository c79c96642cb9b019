/*
 * Checks that payment marks can be undone: a click on a badge, "all paid" or a sum set by hand
 * changes the books, and a later click has to bring back the earlier state or keep what has really
 * come in since. A test fills the books with booksOf, passes the rows that a booking function
 * returns to applyRows or commitRows, and then reads the stored rows or the party's balance. The
 * steps share these stored books, so their order matters. Where days count, the clock is set
 * before the click that should see it, and given back at the end.
 */
import { expect, test, vi } from 'vitest';
import { anEvent } from '../../../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../../../test/ledger';
import { commitRows, findRow } from '../../../core/data/rows';
import { sameValue } from '../../../core/sync/merge/values';
import type { CalendarEvent } from '../../../core/types';
import { addDays, today } from '../../../core/values/dates';
import { newGiroBill } from '../../documents/giro-bill';
import { getLedgerData } from '../classify';
import { computePartySignedBalance, findLedgerRow } from '../ledger/ledgers';
import { bookDocument, reopenByHand, saveWithSettlement, setPaymentByHand, settleParty } from './booking';
import { paymentsOf } from './part-payments';
import { togglePayment } from './payment-badge';
import { isMarkedPaid } from './replaced-payment';

/**
 * The id comes before the given fields, so a test that needs a second job can name it 't', while
 * the clicked row is 's' by default.
 */
const job = (fields: Partial<CalendarEvent>) => anEvent({ id: 's', client_name: PARTY, ...fields });
/**
 * 2,000,000 of it is still open. A case that spreads this and raises paid_amount to 3,000,000 has
 * to change the status too, as nothing here derives one from the other.
 */
const deposit = {
  amount: 3_000_000,
  paid_amount: 1_000_000,
  paid_at: '2026-02-03',
  payment_status: 'partial',
};
const bill = {
  giroCategory: 'utility_power_gas' as const,
  issuerName: '세무서',
  issueDate: '2026-03-01',
  dueDate: '2026-03-31',
  totalAmount: 90_000,
  afterDueAmount: 0,
  electronicPayNo: '',
  virtualAccount: '',
  vehicleNo: '',
  projectMemo: '',
  showOnCalendar: true,
};

// The clicked row is 's' in each case; the rows beside it show whether a click also disturbs a
// voucher, an advance or another statement. They come from functions, so they are built when the
// test runs and not while the table is read.
test.each<[string, () => CalendarEvent[]]>([
  ['a deposit', () => [job(deposit)]],
  ['a job paid last month', () => [job({ ...deposit, paid_amount: 3_000_000, payment_status: 'paid' })]],
  ['a job that was billed', () => [job({ amount: 300_000, payment_status: 'billed' })]],
  ['a visit without a price', () => [job({})]],
  [
    'a statement paid in part by a voucher',
    () => [aDocument('sales', 50_000, { id: 's' }), aDocument('collection', 30_000, { id: 'v' })],
  ],
  [
    'a statement paid by a voucher among others',
    () => [
      aDocument('sales', 10_000, { id: 'a', date: '2026-03-01' }),
      aDocument('sales', 20_000, { id: 's', date: '2026-03-02' }),
      aDocument('sales', 30_000, { id: 'b', date: '2026-03-03' }),
      aDocument('collection', 50_000, { id: 'v' }),
    ],
  ],
  [
    'a sale beside a later advance',
    () => [
      aDocument('sales', 50_000, { id: 's', date: '2026-03-01' }),
      aDocument('prepaid_in', 30_000, { id: 'v', date: '2026-03-01' }),
    ],
  ],
  [
    'a sale beside an advance that came after it',
    () => [
      aDocument('sales', 50_000, { id: 's', date: '2026-03-01' }),
      aDocument('prepaid_in', 30_000, { id: 'v', date: '2026-03-02' }),
    ],
  ],
  [
    'a statement whose overpayment has paid another one',
    () => [
      aDocument('sales', 30_000, { id: 'b', date: '2026-03-01' }),
      { ...job({ amount: 50_000, paid_amount: 70_000, payment_status: 'paid' }), color: '#123456' },
    ],
  ],
  ['a purchase', () => [aDocument('purchase', 50_000, { id: 's' })]],
  ['an unpaid bill', () => [{ ...newGiroBill(bill, false, ''), id: 's', color: '#123456' }]],
  ['a bill paid last month', () => [{ ...newGiroBill(bill, true, ''), id: 's', paid_at: '2026-02-03' }]],
])('the badge pressed twice leaves every row as it was: %s', (_, rows) => {
  // Shallow copies: a column that is later assigned on a stored row cannot change what the end is
  // compared with.
  const before = booksOf(...rows()).map((event) => ({ ...event }));
  // Looks the row up anew at each call, since a click stores another version of it.
  const isPaid = () => isMarkedPaid(findRow('cal_events', 's')!);
  const [wasPaid, balance] = [isPaid(), computePartySignedBalance(PARTY, true)];
  applyRows(togglePayment('s'));
  const marked = computePartySignedBalance(PARTY, true);
  // However often somebody clicks, there are only these two states.
  for (const [state, owed] of [
    [wasPaid, balance],
    [!wasPaid, marked],
    [wasPaid, balance],
  ] as const) {
    // Checked before the click, so the state must still be the opposite of the one the click leads
    // to. With the click above the loop there are four in all, an even number, which ends where it
    // began.
    expect(isPaid()).toBe(!state);
    applyRows(togglePayment('s'));
    expect(computePartySignedBalance(PARTY, true)).toBe(owed);
  }
  const factsOf = (event: CalendarEvent) => {
    // When a voucher was first linked to its statements on both sides says nothing about money, nor what a click replaced.
    const { hasMirroredAllocations, replacedPayment, ...data } = getLedgerData(event);
    // The fields of quote_data are compared one by one through the ledger data, so a difference is
    // reported by its own key; the time of the last write says nothing about the payment.
    const { updated_at, quote_data, ...columns } = event;
    return { ...columns, ...data };
  };
  const changes = before.flatMap((event) => {
    const [was, is] = [factsOf(event), factsOf(findRow('cal_events', event.id)!)] as Record<
      string,
      unknown
    >[];
    // Keys of both versions, so a field that a click has added or dropped counts as a change too.
    // Each entry holds the row's id, the key and both values, which a failure then prints.
    return Object.keys({ ...was, ...is }).flatMap((key) =>
      sameValue(was![key], is![key]) ? [] : [[event.id, key, was![key], is![key]]],
    );
  });
  expect(changes).toEqual([]);
});

test.each([
  ['sales', 'prepaid_in'],
  ['purchase', 'prepaid_out'],
] as const)(
  'beside an advance that came after a %s, its badge books what is still asked for',
  (bill, advance) => {
    booksOf(
      aDocument(bill, 300_000, { id: 's', date: '2026-03-01' }),
      aDocument(bill, 50_000, { id: 't', date: '2026-03-02' }),
      aDocument(advance, 90_000, { date: '2026-03-05' }),
    );
    // The clicks add up, 't' before 's'. Of 350,000 billed the advance leaves 260,000 owed; the
    // click on 't' books its 50,000 and leaves 210,000. The click on 's' must book just that: its
    // full 300,000 would count the advance twice and end at -90,000.
    const owed = ['t', 's'].map((id) => {
      applyRows(togglePayment(id));
      return computePartySignedBalance(PARTY, bill === 'sales');
    });
    expect(owed).toEqual([210_000, 0]);
  },
);

test('a payment whose mark is taken off and set again on a later day keeps its own', async () => {
  const [first, later] = ['2026-03-10', '2026-04-02'];
  const click = () => commitRows({ cal_events: togglePayment('s') });
  // Without fake timers this replaces the date alone, so the awaited commits run as usual. Nine
  // o'clock at +09:00 is midnight in UTC, so both name the same day.
  vi.setSystemTime(new Date(`${first}T09:00:00+09:00`));
  booksOf(job({ amount: 259_000, paid_amount: 254_000, paid_at: first, payment_status: 'partial' }));
  await click();
  vi.setSystemTime(new Date(`${later}T09:00:00+09:00`));
  await click();
  // The mark from March is taken off and set again within one day in April. The 5,000 that the
  // first click added must still be dated 2026-03-10.
  await click();
  const days = paymentsOf(findLedgerRow('s')!).map(({ date }) => date);
  // A set, because the deposit and the rest may be listed as one payment or as two, as long as
  // they share the day.
  expect([isMarkedPaid(findRow('cal_events', 's')!), new Set(days)]).toEqual([true, new Set([first])]);
  vi.useRealTimers();
});

test('a purchase whose day is corrected was paid when it was paid', async () => {
  vi.setSystemTime(new Date('2026-03-13T09:00:00+09:00'));
  booksOf(aDocument('purchase', 50_000, { id: 's', date: '2026-02-19' }));
  await commitRows({ cal_events: togglePayment('s') });
  const fields = { date: '2026-02-20', payStatus: 'paid', paid: 50_000 } as const;
  const corrected = aDocument('purchase', 50_000, fields, findRow('cal_events', 's')!);
  await commitRows({ cal_events: bookDocument(corrected).rows });
  // A changed date moves the payment along only if the row was paid on its own day. This one is of
  // 2026-02-19 and was paid on 2026-03-13, so the payment stays where it is.
  expect(paymentsOf(findLedgerRow('s')!)).toMatchObject([{ date: '2026-03-13', sum: 50_000 }]);
  vi.useRealTimers();
});

test.each<[string, () => void]>([
  [
    'the badge of each sale',
    () => {
      for (const id of ['t', 's', 'u']) applyRows(togglePayment(id));
    },
  ],
  ['calling them all unpaid', () => applyRows(reopenByHand(['t', 's', 'u']))],
])('after "all paid", %s puts back the deposits', (_, takeBack) => {
  const before = booksOf(
    job(deposit),
    job({ id: 't', amount: 500_000, paid_amount: 0, paid_at: null, payment_status: 'unpaid' }),
    aDocument('sales', 50_000, { id: 'u' }),
    aDocument('collection', 20_000, { id: 'v', date: '2026-03-01' }),
  ).map(({ id, paid_amount, paid_at, payment_status }) => ({ id, paid_amount, paid_at, payment_status }));
  applyRows(settleParty(PARTY, true));
  // Makes sure that there is something to take back: without it, a settlement that did nothing
  // would pass as well.
  expect(computePartySignedBalance(PARTY, true)).toBe(0);
  takeBack();
  // Compares the id and the three payment columns, also of the voucher 'v', which must come out of
  // it unchanged.
  for (const event of before) expect(findRow('cal_events', event.id)).toMatchObject(event);
});

test('"all paid" leaves alone what is planned for a later day', () => {
  // The two days on either side of the limit: today is still settled, tomorrow no longer.
  booksOf(
    aDocument('sales', 50_000, { id: 'due', date: today() }),
    aDocument('sales', 70_000, { id: 'planned', date: addDays(today(), 1) }),
  );
  applyRows(settleParty(PARTY, true));
  expect(findRow('cal_events', 'due')).toMatchObject({ paid_amount: 50_000, payment_status: 'paid' });
  expect(findRow('cal_events', 'planned')).toMatchObject({ paid_amount: 0, payment_status: 'unpaid' });
});

test('a sale that was marked unpaid and is paid on another day is paid on that day', () => {
  vi.useFakeTimers({ now: new Date('2026-03-10T09:00:00') });
  booksOf(job({ ...deposit, paid_amount: 3_000_000, payment_status: 'paid' }));
  applyRows(togglePayment('s'));
  // Two days lie between the clicks. The same job in the table above is clicked twice on one day
  // and gets its 2026-02-03 back; here the second click is a new payment.
  vi.setSystemTime(new Date('2026-03-12T09:00:00'));
  applyRows(togglePayment('s'));
  expect(findRow('cal_events', 's')?.paid_at).toBe('2026-03-12');
  vi.useRealTimers();
});

test('money that came in after a click stays', () => {
  booksOf(aDocument('sales', 50_000, { id: 's' }));
  applyRows(togglePayment('s'));
  applyRows(togglePayment('s'));
  // The sale enters the new books with all that the two clicks left on it, now beside 20,000 that
  // they knew nothing of. The next click may add only 30,000; another 50,000 would bring the
  // balance to -20,000.
  booksOf(findRow('cal_events', 's')!, aDocument('collection', 20_000, { id: 'v' }));
  applyRows(togglePayment('s'));
  expect([findLedgerRow('s')?.isPaid, computePartySignedBalance(PARTY, true)]).toEqual([true, 0]);
});

test('a sum that was corrected after the mark stays corrected when a deposit has paid the rest', () => {
  const total = 165_000;
  booksOf(job({ amount: total, paid_amount: 143_000, payment_status: 'partial' }));
  applyRows(togglePayment('s'));
  applyRows(setPaymentByHand(['s'], 44_000));
  // 44,000 by hand and 121,000 by the voucher make up the 165,000, so the job counts as paid again
  // and the next click takes that off. Were the 143,000 from before the first mark put back
  // instead, the balance would be -99,000.
  applyRows(bookDocument(aDocument('collection', 121_000)).rows);
  applyRows(togglePayment('s'));
  // The collection is credit again, and nothing else has come in.
  expect(computePartySignedBalance(PARTY, true)).toBe(total - 121_000);
});

test('a job that was paid too much and moves to another client pays nothing of the first one again', () => {
  booksOf(
    aDocument('sales', 100_000, { id: 's' }),
    aDocument('sales', 50_000, { date: addDays(today(), -1) }),
  );
  // 50,000 more than the sale costs, which pays yesterday's sale, hence the balance of 0.
  applyRows(setPaymentByHand(['s'], 150_000));
  expect(computePartySignedBalance(PARTY, true)).toBe(0);
  applyRows(togglePayment('s'));
  applyRows(saveWithSettlement({ ...findRow('cal_events', 's')!, client_name: '금강건설' }));
  applyRows(togglePayment('s'));
  // The sale that stayed is open again. Had the last click brought back the 150,000, its surplus
  // could have paid this sale once more, with money now booked at another client.
  expect(computePartySignedBalance(PARTY, true)).toBe(50_000);
});
