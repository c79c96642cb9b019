/*
 * Checks how a party's dated ledger is built and read: each row's running balance, the day on
 * which money counts, and what is carried over to a date. Most tests put events into the shared
 * state, through the fixtures or a commit, and then read the ledgers derived from it; a few hand
 * rows straight to the builders. The refund cases go through the whole path from row to form to
 * document and back into the books. Later tests cover what is rebuilt after a change, and the
 * period windows and filters that pick rows from a finished ledger.
 */
import { expect, test, vi } from 'vitest';
import { anEvent } from '../../../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../../../test/ledger';
import { openFirm } from '../../../../test/no-page';
import { announceRows } from '../../../core/data/derived';
import { commitRows, findRow } from '../../../core/data/rows';
import { state } from '../../../core/state';
import type { CalendarEvent, QuoteData } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { buildDocument } from '../../documents/document';
import { formForDocument } from '../../documents/form-values';
import { claimOfLedger } from '../claims/claims';
import { withLedgerData } from '../classify';
import { bookDocument, deleteWithSettlement, setPaymentByHand } from '../settlement/booking';
import { statusOfPayment } from '../settlement/payment';
import { changesOfMonths } from './booked-months';
import { buildPartyLedger, carryOver, ledgerMerger } from './chronology';
import { moneyIn } from './details';
import { dateWindow, filterStatements, type LedgerFilter, type PeriodChoice } from './filters';
import { buildAllEnrichedPsmStatements, claimOn, getDatedLedger, getPartyLedger } from './ledgers';

/**
 * A job of one day, since its end follows the given start. The given fields are spread last, so
 * they win over these defaults, the payment day included.
 */
const aPaidJob = (fields: Partial<CalendarEvent>) =>
  anEvent({ client_name: PARTY, paid_at: '2026-02-20', end_date: fields.start_date, ...fields });
/**
 * Reads the ledger anew at each call, so the books must be filled first.
 */
const balances = () => getPartyLedger(PARTY, true).map((row) => row._vendorRunningBalance);

test('a payment lowers the balance on its own date, not on the date of the statement that it paid', () => {
  booksOf(
    aDocument('sales', 100_000, { date: '2026-03-01' }),
    aDocument('collection', 60_000, { date: '2026-03-10' }),
  );
  const ledger = getPartyLedger(PARTY, true);
  expect(balances()).toEqual([100_000, 40_000]);
  // The date given is the first day not carried over: the 60,000 that came on the 10th is still
  // missing here and counts from the 11th.
  expect(carryOver(ledger, '2026-03-10')).toEqual({
    unpaid: 100_000,
    rawUnpaid: 100_000,
    total: 100_000,
    paid: 0,
    count: 1,
  });
  expect(carryOver(ledger, '2026-03-11')).toMatchObject({ unpaid: 40_000, paid: 60_000 });
  // An empty date carries nothing over.
  expect(carryOver(ledger, '').count).toBe(0);
});

test('what was paid on a sale itself counts on the day on which it came, so a closed year stays as it was', () => {
  // Together 70,000, the same as the paid amount of the event that holds them, with one payment on
  // each side of the turn of the year.
  const partPayments = [
    { date: '2025-12-10', sum: 20_000 },
    { date: '2026-01-20', sum: 50_000 },
  ];
  state.events = [
    anEvent({
      id: 'parts',
      paid_amount: 70_000,
      payment_status: 'partial',
      quote_data: { partPayments, items: [{ name: '철거' }, { name: '도장' }] } as never,
    }),
    anEvent({ id: 'later', paid_amount: 100_000, payment_status: 'paid', paid_at: '2026-01-05' }),
    anEvent({ id: 'at once', paid_amount: 100_000, payment_status: 'paid', paid_at: '2025-12-15' }),
    anEvent({ id: 'too much', paid_amount: 107_000, payment_status: 'paid', paid_at: '2026-01-25' }),
  ].map((event) => ({ ...event, client_name: PARTY, amount: 100_000, start_date: '2025-12-15' }));
  // The events were assigned to the state directly, without a commit, so the views derived from
  // them have to be told.
  announceRows('cal_events', 'remote');
  const ledger = getDatedLedger(PARTY, true);
  // A payment of another day than its sale becomes a row of its own, with the sale's id and the
  // payment's index. "at once" was paid on its own day, so it keeps its 100,000 and leaves the
  // balance at -20,000. The four sales then take it to 280,000 at the end of the year, and the
  // three payments of January bring it down to 23,000.
  expect(ledger.map((row) => [row.date, row.id, moneyIn(row), row._vendorRunningBalance])).toEqual([
    ['2025-12-10', 'parts:0', 20_000, -20_000],
    ['2025-12-15', 'at once', 100_000, -20_000],
    ['2025-12-15', 'later', 0, 80_000],
    ['2025-12-15', 'parts', 0, 180_000],
    ['2025-12-15', 'too much', 0, 280_000],
    ['2026-01-05', 'later:0', 100_000, 180_000],
    ['2026-01-20', 'parts:1', 50_000, 130_000],
    ['2026-01-25', 'too much:0', 107_000, 23_000],
  ]);
  expect(ledger[0]!.items[0]!.name).toBe('철거 외 1건 입금');
  // Paid before the new year are 20,000 of "parts" and 100,000 of "at once"; 400,000 billed less
  // these 120,000 leaves 280,000.
  expect(carryOver(ledger, '2026-01-01')).toMatchObject({ unpaid: 280_000, paid: 120_000 });
  // Open is what "parts" lacks, 100,000 - 70,000. The 7,000 paid too much on another sale does not
  // shrink that entry, though the last running balance, 23,000, has it taken off.
  expect(claimOfLedger(ledger)).toMatchObject({ total: claimOn(PARTY).total, open: [{ amount: 30_000 }] });
});

test('the rest of a purchase that is marked as paid beside a payment voucher was paid on the day of the mark', async () => {
  openFirm([]);
  booksOf(
    aDocument('purchase', 600_000, { id: 'p', date: '2025-12-20' }),
    aDocument('payment', 200_000, { date: '2025-12-22' }),
  );
  // The voucher already covers 200,000 of the 600,000, so the mark may add only 400,000, or the
  // purchase would be paid twice over.
  await commitRows({ cal_events: setPaymentByHand(['p'], 'paid') });
  const ledger = getDatedLedger(PARTY, false);
  expect(ledger.map((row) => [row.date, moneyIn(row), row._vendorRunningBalance])).toEqual([
    ['2025-12-20', 0, 600_000],
    ['2025-12-22', 200_000, 400_000],
    [today(), 400_000, 0],
  ]);
  // Put back only after today() was read above, so that the expected day comes from the same clock
  // as the mark.
  vi.useRealTimers();
});

// Each case has a name, the event, the sum given back, and the expected rows as date, money in and
// running balance. A refund is money in below zero on its own day, so it raises the balance:
// -700,000 becomes -100,000 when 600,000 goes back.
test.each<[string, CalendarEvent, number, [string, number, number][]]>([
  [
    'an advance',
    aDocument('prepaid_in', 700_000, { date: '2026-02-20' }),
    600_000,
    [
      ['2026-02-20', 700_000, -700_000],
      ['2026-03-10', -600_000, -100_000],
    ],
  ],
  [
    'what a job was paid above its price',
    aPaidJob({ amount: 950_000, paid_amount: 1_200_000, payment_status: 'paid', start_date: '2026-02-10' }),
    250_000,
    [
      ['2026-02-10', 0, 950_000],
      ['2026-02-20', 1_200_000, -250_000],
      ['2026-03-10', -250_000, 0],
    ],
  ],
  [
    'the deposit of a job that is called off',
    aPaidJob({
      amount: 1_000_000,
      paid_amount: 500_000,
      payment_status: 'partial',
      start_date: '2026-03-25',
    }),
    500_000,
    [
      ['2026-02-20', 500_000, -500_000],
      ['2026-03-10', -500_000, 0],
      ['2026-03-25', 0, 1_000_000],
    ],
  ],
])(
  '%s that is given back leaves the month in which it had come as it was',
  async (_, event, sum, expected) => {
    // The clock stands on the day of the refund. March is then the current month and February is
    // over, which decides what changesOfMonths reports further down.
    openFirm([], '2026-03-10T09:00:00+09:00');
    await commitRows({ cal_events: bookDocument(event).rows });
    const owedThen = claimOfLedger(getPartyLedger(PARTY, true), '2026-02-28').balance;
    const row = getPartyLedger(PARTY, true)[0]!;
    const form = formForDocument(row, true);
    const refund = { date: '2026-03-10', sum };
    // The form holds the paid sum after the refund, with the refund beside it: 1,200,000 - 250,000
    // leaves 950,000, the price of that job.
    const left = {
      ...form,
      refund,
      paid: form.paid - sum,
      payStatus: statusOfPayment(form.paid - sum, form.total),
    };
    const after = buildDocument(left, row.rawEvent);
    // Sums of the current month are passed over there, so the refund itself is not listed. The
    // payment of February must cancel out between before and after; were it merely lowered,
    // February would show up here.
    expect(changesOfMonths([{ before: row.rawEvent, after }])).toEqual([]);
    await commitRows({ cal_events: bookDocument(after).rows });
    const ledger = getDatedLedger(PARTY, true);
    expect(ledger.map((each) => [each.date, moneyIn(each), each._vendorRunningBalance])).toEqual(expected);
    expect(claimOfLedger(getPartyLedger(PARTY, true), '2026-02-28').balance).toBe(owedThen);
    // The claim reaches up to the present day. For the job called off that is the 0 after the
    // refund, not the 1,000,000 of the row on the 25th, which is still to come.
    expect(claimOn(PARTY).balance).toBe(expected.findLast(([date]) => date <= '2026-03-10')![2]);
    // Whoever types the former sum again has given nothing back.
    await commitRows({ cal_events: bookDocument(buildDocument(form, findRow('cal_events', event.id))).rows });
    // The old form is saved over the stored event, which has the refund in it by now. The balance
    // falls by that sum again, from -100,000 to -700,000 for the advance, while February stays as
    // it was.
    expect(claimOn(PARTY).balance).toBe(expected.findLast(([date]) => date <= '2026-03-10')![2] - sum);
    expect(claimOfLedger(getPartyLedger(PARTY, true), '2026-02-28').balance).toBe(owedThen);
    vi.useRealTimers();
  },
);

test('an advance takes the balance below zero', () => {
  booksOf(
    aDocument('prepaid_in', 50_000, { date: '2026-02-01' }),
    aDocument('sales', 30_000, { date: '2026-02-05' }),
  );
  expect(balances()).toEqual([-50_000, -20_000]);
  // What is unpaid stops at zero, while the raw figure keeps its sign and so shows the 20,000 of
  // the advance still left.
  expect(carryOver(getPartyLedger(PARTY, true), '2026-02-06')).toMatchObject({
    unpaid: 0,
    rawUnpaid: -20_000,
  });
});

test('allocations count up to the paid amount, the earlier voucher first', () => {
  // Both vouchers claim 30,000 of the same sale, 60,000 in all, although only 40,000 of it is
  // paid.
  const settledAllocations = [{ id: 's', date: '', appliedAmt: 30_000 }];
  const voucher = (date: string) =>
    withLedgerData(aDocument('collection', 30_000, { date }), { settledAllocations });
  const statement = aDocument('sales', 100_000, { id: 's', date: '2026-03-01', paid: 40_000 });
  const ledger = buildPartyLedger([voucher('2026-03-03'), statement, voucher('2026-03-02')], true);
  // Rows come out by date, whatever order they went in. The voucher of the 2nd gets its full
  // 30,000, and the one of the 3rd the 10,000 that remains.
  expect(ledger.map((row) => row._chronoDeductAmt)).toEqual([0, 30_000, 10_000]);
});

test('on one day the opening balance stands first, then rows by the moment of their creation', () => {
  const opening = { voucherType: 'opening_balance', totalAmount: 5 } as unknown as QuoteData;
  const ledger = buildPartyLedger(
    [
      anEvent({ id: 'c', amount: 1, created_at: '2026-01-01T01:00:00Z' }),
      anEvent({ id: 'b', amount: 1, created_at: '2026-01-01T01:00:00Z' }),
      anEvent({ id: 'd', amount: 1, created_at: '2026-01-01T09:30:00+09:00' }),
      anEvent({ id: 'z', quote_data: opening, created_at: '2026-02-01T00:00:00Z' }),
      anEvent({ id: 'undated', amount: 1, start_date: '' }),
    ],
    true,
  );
  // "d" was created at 00:30 UTC, before the other two, though its text sorts after theirs:
  // moments are compared, not strings. "b" and "c" share a moment, so the id decides. "z" leads
  // its day despite being created last, and a row without a date precedes all.
  expect(ledger.map(({ id }) => id)).toEqual(['undated', 'z', 'd', 'b', 'c']);
});

test("a side's rows stand in date order across its parties, each with its own party's balance", () => {
  booksOf(
    aDocument('sales', 1, { date: '2026-03-03' }),
    aDocument('sales', 10, { date: '2026-03-01' }),
    aDocument('sales', 100, { date: '2026-03-02', party: '다른 곳' }),
  );
  // The last row adds 1 to the 10 of its own party; the 100 of the other party between them is
  // left out.
  expect(buildAllEnrichedPsmStatements(true).map((row) => row._vendorRunningBalance)).toEqual([10, 100, 11]);
});

test('a change rebuilds the party that it touches and no other', () => {
  // The second name is also a property of every plain object, so a lookup keyed by party must not
  // stumble over it.
  booksOf(aDocument('sales', 1000, { id: 'a' }), aDocument('sales', 2000, { id: 'b', party: '__proto__' }));
  const [all, other] = [buildAllEnrichedPsmStatements(true), getPartyLedger('__proto__', true)];
  // Compared by identity: without a change the same array comes back, not an equal copy.
  expect(buildAllEnrichedPsmStatements(true)).toBe(all);
  applyRows(deleteWithSettlement(['a']));
  expect(buildAllEnrichedPsmStatements(true).map(({ id }) => id)).toEqual(['b']);
  expect(getPartyLedger('__proto__', true)).toBe(other);
});

test('a merged ledger equals a fresh one whichever parties came, changed or went', () => {
  // Between none and three rows, on days that shift with the turn. Party 1 has none in turn 3, for
  // example, and so drops out.
  const rowsAt = (turn: number, party: number) =>
    Array.from({ length: (turn + party) % 4 }, (_, n) =>
      anEvent({ id: `${party}-${n}`, start_date: `2026-03-0${1 + ((turn + party * n) % 5)}`, amount: 1 }),
    );
  const merge = ledgerMerger();
  const ledgers = new Map<string, ReturnType<typeof buildPartyLedger>>();
  for (let turn = 0; turn < 40; turn++) {
    for (const party of [turn % 5, (turn * 3) % 7]) {
      const rows = buildPartyLedger(rowsAt(turn, party), true);
      if (rows.length) ledgers.set(`${party}`, rows);
      else ledgers.delete(`${party}`);
    }
    // The long-lived merger gets a copy, because the map is altered in the next turn and would
    // otherwise change under whatever it remembers. A new merger with no past gives the result to
    // match.
    expect(merge(new Map(ledgers)), `turn ${turn}`).toEqual(ledgerMerger()(ledgers));
  }
});

const choice: PeriodChoice = {
  treeNode: 'all',
  period: 'all',
  year: 'all',
  month: 'all',
  rangeStart: '',
  rangeEnd: '',
};

// The current month counts from 0, so it is January and the month before lies in 2023. A month
// ends on the 31st even in February, which is enough when dates compare as text. A month without a
// year gives no bounds, only the month after the tilde, and a range without an end closes on its
// start.
test.each<[Partial<PeriodChoice>, string]>([
  [{ period: 'this_month' }, '2024-01-01~2024-01-31'],
  [{ period: 'last_month' }, '2023-12-01~2023-12-31'],
  [{ period: 'this_month', year: '2025', month: '02' }, '2025-02-01~2025-02-31'],
  [{ period: 'this_year' }, '2024-01-01~2024-12-31'],
  [{ month: '03' }, '~03'],
  [{ period: 'year_month' }, '~'],
  [{ period: 'custom_range', rangeEnd: '2024-05-05' }, '~2024-05-05'],
  [{ period: 'custom_range', rangeStart: '2024-05-05' }, '2024-05-05~2024-05-05'],
  [{ treeNode: 'daily' }, '2024-01-09~2024-01-09'],
])('the window of %j', (fields, expected) => {
  const window = dateWindow(
    { ...choice, ...fields },
    { currentYear: 2024, currentMonth: 0, selectedDate: '2024-01-09' },
  );
  expect(`${window.startDate}~${window.endDate}${window.monthOnly}`).toBe(expected);
});

// Vouchers count as paid but appear under neither tax choice. The search finds the memo 현수막 by its
// initial consonants. A row without a date falls outside a window even when only the end is set.
test.each<[LedgerFilter, string[]]>([
  [{ pay: 'unpaid' }, ['undated', 'open']],
  [{ pay: 'paid' }, ['paid', 'voucher']],
  [{ tax: 'unissued' }, ['undated', 'open']],
  [{ tax: 'issued' }, ['paid']],
  [{ search: 'ㅎㅅㅁ' }, ['open']],
  [{ book: '보통예금' }, ['voucher']],
  [{ window: { startDate: '', endDate: '2026-02-31', monthOnly: '' } }, ['paid']],
  [{ window: { startDate: '', endDate: '', monthOnly: '03' } }, ['open', 'voucher']],
])('rows kept by %j', (filter, ids) => {
  const ledger = buildPartyLedger(
    [
      anEvent({ id: 'undated', amount: 1100, start_date: '' }),
      aDocument('sales', 1100, { id: 'paid', date: '2026-02-28', payStatus: 'paid', hasTaxInvoice: true }),
      aDocument('sales', 1100, { id: 'open', date: '2026-03-01', memo: '현수막' }),
      aDocument('collection', 500, { id: 'voucher' }),
    ],
    true,
  );
  expect(filterStatements(ledger, filter).map(({ id }) => id)).toEqual(ids);
});
