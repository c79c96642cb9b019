/*
 * Follows a client's debt from booked rows to what may be asked for on a given day. Rows are
 * booked through `bookDocument` or `saveWithSettlement`, stored with `applyRows`, and then read
 * back as a claim, as the instalments due or as a printed balance. Each `applyRows` has to come
 * before the next booking, because booking settles against what is stored by then. The clock
 * stands at 2026-03-10, which decides what is due when no day is passed. The later tests settle
 * which statement a payment goes to when an unfinished contract is older than other debts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { anEvent } from '../../../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../../../test/ledger';
import { buildPrintContext } from '../../../reports/context';
import { completeOptions } from '../../../reports/options';
import { claimOn, findLedgerRow, getDatedLedger } from '../ledger/ledgers';
import { bookDocument, saveWithSettlement } from '../settlement/booking';
import { awaitedSince, payableFrom, type Share } from './claims';
import { instalmentsDue } from './instalments';

const JOB = { client_name: PARTY, payment_status: 'unpaid', updated_at: '2026-03-10T00:00:00Z' };

/** Planned, done, half-paid, overpaid, recurring, returned, purchased and merely offered work of one party. */
beforeEach(() => {
  // At this instant it is 2026-03-10 in Korea and in UTC alike, so the day doesn't depend on the
  // machine's time zone.
  vi.useFakeTimers({ now: new Date('2026-03-10T09:00:00+09:00') });
  // `booksOf` starts the books afresh: tests that call it again count none of these rows. The
  // purchase of 90,000 must never show up in the sums of the sales side.
  booksOf(
    aDocument('sales', 330_000, { id: 'february', date: '2026-02-20' }),
    aDocument('purchase', 90_000, { date: '2026-02-21' }),
  );
  for (const job of [
    anEvent({ ...JOB, id: 'half', start_date: '2026-03-02', amount: 200_000, paid_amount: 90_000 }),
    anEvent({ ...JOB, id: 'weekly', start_date: '2026-03-05', amount: 50_000, recurrence_type: 'weekly' }),
    anEvent({ ...JOB, id: 'may', start_date: '2026-05-11', amount: 7_700_000 }),
  ])
    applyRows(saveWithSettlement(job));
  const quote_data = {
    items: [{ name: '간판', qty: 1, unitPrice: 4_000_000 }],
    files: [],
    memo: '',
  } as never;
  // The offer has a price but is neither done nor billed, so its 4,000,000 may appear neither
  // among the open statements nor in what is planned.
  applyRows([
    anEvent({
      ...JOB,
      id: 'offer',
      start_date: '2026-03-03',
      amount: 4_000_000,
      payment_status: 'none',
      quote_data,
    }),
  ]);
});

afterEach(() => void vi.useRealTimers());

const shares = (list: readonly Share[]) => list.map(({ row, amount }) => `${row.id} ${amount}`).join(', ');
/**
 * Gives total, open statements, credits and planned sum, in this order. Tests that use `slice(0,
 * 3)` leave the planned sum out.
 */
const claim = (day: string) => {
  const { total, open, credits, planned } = claimOn(PARTY, true, day);
  return [total, shares(open), shares(credits), planned];
};

test('a client is asked for done or billed work up to the day, less all payments up to it', () => {
  // Planned are 110,000 of the half-paid job, 50,000 and 7,700,000, together 7,860,000. Ten days
  // later 160,000 of it has moved into the total, and total plus planned is 8,190,000 on both
  // days.
  expect(claim('2026-02-28')).toEqual([330_000, 'february 330000', '', 7_860_000]);
  const march = [490_000, 'february 330000, half 110000, weekly 50000', ''];
  expect(claim('2026-03-10')).toEqual([...march, 7_700_000]);

  // It pays the oldest first; the day before, all of it was still open.
  applyRows(bookDocument(aDocument('collection', 400_000, { date: '2026-04-02' })).rows);
  expect(claim('2026-04-01').slice(0, 3)).toEqual(march);
  // The 400,000 covers February's 330,000, and the other 70,000 lowers the half-paid job from
  // 110,000 to 40,000.
  expect(claim('2026-04-05').slice(0, 3)).toEqual([90_000, 'half 40000, weekly 50000', '']);
});

test('money that came in for later work counts, as in the running balance', () => {
  applyRows(bookDocument(aDocument('prepaid_in', 200_000, { id: 'advance', date: '2026-03-09' })).rows);
  const later = anEvent({ ...JOB, id: 'later', start_date: '2026-04-20', amount: 150_000 });
  applyRows(saveWithSettlement(later));
  // The total is 490,000 less the advance of 200,000. The advance is listed whole, since the job
  // that uses 150,000 of it doesn't count before 2026-04-20. From that day only 50,000 is left as
  // credit.
  expect(claim('2026-03-10').slice(0, 3)).toEqual([
    290_000,
    'february 330000, half 110000, weekly 50000',
    'advance 200000',
  ]);
  expect(claim('2026-04-20')[2]).toBe('advance 50000');
});

test('a deposit for planned work that extra work of today uses up is still to come for the planned', () => {
  const [contract] = booksOf(anEvent({ ...JOB, id: 'may', start_date: '2026-05-11', amount: 15_000_000 }));
  applyRows(bookDocument(aDocument('collection', 4_500_000, { date: '2026-03-03' })).rows);
  expect(findLedgerRow(contract!.id)).toMatchObject({ unpaidAmount: 10_500_000 });
  // The deposit is settled on the contract, yet the contract doesn't count today, so the balance
  // is negative. The planned sum is already net of the deposit: 15,000,000 - 4,500,000.
  expect(claimOn(PARTY, true)).toMatchObject({ balance: -4_500_000, planned: 10_500_000 });
  applyRows(bookDocument(aDocument('sales', 1_200_000, { date: '2026-03-06' })).rows);
  // Today's work takes 1,200,000 of the deposit, which leaves 3,300,000 for the contract and
  // 11,700,000 to come.
  expect(claimOn(PARTY, true)).toMatchObject({ balance: -3_300_000, planned: 11_700_000 });
  applyRows(bookDocument(aDocument('sales', 5_000_000, { date: '2026-03-07' })).rows);
  // Work of 6,200,000 has used up the deposit and 1,700,000 more, so the contract is to come in
  // full. Taking the deposit off here as well would count it twice.
  expect(claimOn(PARTY, true)).toMatchObject({ balance: 1_700_000, planned: 15_000_000 });
});

test('a deposit that came before its job is in the books is taken off what is still to come', () => {
  booksOf(aDocument('prepaid_in', 5_000_000, { date: '2026-03-03' }));
  applyRows(saveWithSettlement(anEvent({ ...JOB, start_date: '2026-05-11', amount: 24_200_000 })));
  expect(claimOn(PARTY, true)).toMatchObject({ balance: -5_000_000, planned: 19_200_000 });
});

test('the money of a long job is awaited from its last day, or from the agreed one', () => {
  const [long, agreed] = booksOf(
    anEvent({ ...JOB, start_date: '2026-02-02', end_date: '2026-03-06', amount: 9_000_000 }),
    aDocument('sales', 330_000, { date: '2026-02-20', dueDate: '2026-03-31' }),
  ).map(({ id }) => findLedgerRow(id)!);
  expect([long, agreed].map((row) => payableFrom(row!))).toEqual(['2026-03-06', '2026-03-31']);
  // The earliest of the days wins, not the day of the first row in the list.
  expect(awaitedSince([agreed!, long!])).toBe('2026-03-06');
});

test('what planned work was paid with stays with it, and what is above its price has paid the oldest', () => {
  const planned = anEvent({ ...JOB, id: 'planned', start_date: '2026-03-20', amount: 100_000 });
  // Of the 450,000 the job keeps its price of 100,000. The other 350,000 pays February's 330,000
  // and takes 20,000 off the half-paid job, which leaves 90,000.
  applyRows(saveWithSettlement({ ...planned, payment_status: 'paid', paid_amount: 450_000 }));
  expect(findLedgerRow('february')!.isPaid).toBe(true);
  const open = 'half 90000, weekly 50000';
  expect(claim('2026-03-10')).toEqual([140_000, open, '', 7_700_000]);
  // The planned job is fully paid, so nothing changes on the day it starts to count.
  expect(claim('2026-03-20')).toEqual([140_000, open, '', 7_700_000]);
  const request = { mode: 'sales', scope: 'vendor', party: PARTY, endDate: '2026-03-10' } as const;
  const options = completeOptions({ ...request, startDate: '', issueDate: '2026-03-10' });
  // The paper has to name the same balance as the claim, whether or not it lists paid statements.
  for (const unpaidOnly of [true, false])
    expect(buildPrintContext({ ...options, unpaidOnly }, getDatedLedger(PARTY, true)).finalBalance).toBe(
      140_000,
    );
});

test('two payments of one day both count on the paper of the month before', () => {
  const partPayments = [100_000, 50_000].map((sum) => ({ date: '2026-03-05', sum }));
  const quote_data = { partPayments } as never;
  booksOf(anEvent({ ...JOB, start_date: '2026-02-10', amount: 300_000, paid_amount: 150_000, quote_data }));
  const request = { mode: 'sales', scope: 'vendor', party: PARTY, issueDate: '2026-03-10' } as const;
  const february = completeOptions({ ...request, startDate: '2026-02-01', endDate: '2026-02-28' });
  // Both payments come after the paper's period but before its issue date. If one of them were
  // lost, the balance would be 200,000 or 250,000 instead of 150,000.
  expect(buildPrintContext(february, getDatedLedger(PARTY, true)).finalBalance).toBe(150_000);
});

// The columns are the terms, changes to the job, what is paid, the parts asked for now, and what
// remains for later. With 4,000,000 paid on dated parts, 6,000,000 and 10,000,000 are due by
// 2026-03-10, which leaves 13,000,000. Parts that add up to 30,000,000 of a price of 33,000,000
// are read as being without VAT, so a first part of 10,000,000 leaves 22,000,000. Percentages keep
// to the price in the title: at 35,000,000 the middle part is still 13,200,000, and 11,900,000
// remains. An empty name with 0 means that nothing is held back for later.
test.each([
  ['계약금 1000만 중도금 1000만 잔금 1300만', {}, 0, '계약금', 23_000_000],
  ['계약금 1000만 중도금 1000만 잔금 1300만', {}, 10_000_000, '중도금', 13_000_000],
  ['계약금 1000만(3/2) 중도금 1000만(3/9) 잔금 1300만(4/20)', {}, 4_000_000, '계약금·중도금', 13_000_000],
  ['계약금 30% 중도금 40% 잔금 30%', {}, 9_900_000, '중도금', 9_900_000],
  ['선급금 30% 1차 기성 40% 잔금 30%', {}, 0, '선급금', 23_100_000],
  ['계약금 1000만 잔금 2000만', {}, 0, '계약금', 22_000_000],
  // The rest goes without saying, and is asked for once the work is over.
  ['선급금 70%', { end_date: '2026-03-20' }, 0, '선급금', 9_900_000],
  ['선급금 70%', { end_date: '2026-03-20' }, 23_100_000, '', 9_900_000],
  ['계약금 1000만 중도금 1000만 잔금 1300만', { end_date: '2026-03-20' }, 20_000_000, '', 13_000_000],
  ['계약금 1000만(3/2) 중도금 1000만(3/9) 잔금 1300만(4/20)', {}, 20_000_000, '', 13_000_000],
  ['선급금 70%', {}, 0, '', 0],
  ['계약금 1000만 중도금 1000만 잔금 1000만', {}, 11_000_000, '중도금', 11_000_000],
  ['계약금 1000만 중도금 1000만 잔금 1000만', {}, 10_000_000, '중도금', 13_000_000],
  // The first part came without its VAT, and half of the second: the rest of that is asked for without it as well.
  ['계약금 1000만 중도금 1000만 잔금 1000만', {}, [10_000_000, 5_000_000], '중도금', 13_000_000],
  ['계약금 1000만 중도금 1000만 잔금 1300만', {}, 20_000_000, '', 0],
  ['계약금 1000만 중도금 1000만 잔금 1300만', { is_done: true }, 0, '', 0],
  ['1차 기성 1500만 2차 기성 1500만 준공금 300만', {}, 15_000_000, '2차기성', 3_000_000],
  // Its price was changed later: the last part takes the difference.
  ['계약금 1000만 중도금 1000만 잔금 1300만', { amount: 30_000_000 }, 10_000_000, '중도금', 10_000_000],
  ['계약금 30% 중도금 40% 잔금 30%', { amount: 35_000_000 }, 9_900_000, '중도금', 11_900_000],
  ['계약금 1000만 중도금 1000만 잔금 1300만', { amount: 19_000_000 }, 0, '', 0],
  // The work is over by the calendar.
  ['계약금 1000만 중도금 1000만 잔금 1300만', { end_date: '2026-03-09' }, 10_000_000, '', 0],
  ['계약금 1000만 중도금 1000만 잔금 1300만', { end_date: '2026-03-10' }, 10_000_000, '', 0],
  ['계약금 1000만 중도금 1000만 잔금 1300만', { end_date: '2026-03-11' }, 10_000_000, '중도금', 13_000_000],
  ['계약금 1000만 받음', {}, 10_000_000, '', 0],
  ['계약금 1000만 잔금 1300만', {}, 0, '', 0],
])(
  'a contract "%s" %o of which %j is paid asks for %s, and later for %i',
  (terms, job, paid, name, later) => {
    const title = `${PARTY} 인테리어 3300만원 ${terms}`;
    // `job` is spread last, so that a case can override the price or add an end date.
    booksOf(anEvent({ ...JOB, title, start_date: '2026-03-02', amount: 33_000_000, ...job }));
    // A list is booked as separate payments, in its order, and 0 books none.
    for (const sum of [paid].flat())
      if (sum) applyRows(bookDocument(aDocument('collection', sum, { date: '2026-03-05' })).rows);
    expect(instalmentsDue(claimOn(PARTY))).toMatchObject({ name, later });
    // What is owed besides is asked for along with it.
    applyRows(bookDocument(aDocument('sales', 440_000, { date: '2026-03-06' })).rows);
    // The extra 440,000 is booked after the payments, so they can't have gone to it. It adds 미수금
    // in front of the part's name and leaves the later sum as it was. Where nothing is held back,
    // the name stays empty.
    const names = later ? ['미수금', name].filter(Boolean).join('·') : '';
    expect(instalmentsDue(claimOn(PARTY))).toMatchObject({ name: names, later });
  },
);

test('who pays to the won what a finished job has open is not asked for it again while an older contract goes on', () => {
  booksOf(
    anEvent({
      ...JOB,
      title: '인테리어',
      start_date: '2026-03-02',
      end_date: '2026-03-20',
      amount: 33_000_000,
    }),
    aDocument('sales', 1_980_000, { date: '2026-03-06' }),
  );
  applyRows(bookDocument(aDocument('collection', 1_980_000, { date: '2026-03-09' })).rows);
  // The contract is older but still has all of its 33,000,000 open. Paying strictly the oldest
  // first would leave it at 31,020,000 and the finished job unpaid.
  expect(instalmentsDue(claimOn(PARTY)).later).toBe(33_000_000);
});

const PARTS = '인테리어 3300만원 계약금 1000만 중도금 1000만 잔금 1300만';
// Asked for are 1,100,000 and 660,000, together 1,760,000. A payment of 1,500,000 settles the
// first and leaves 260,000 of the second. One of 2,000,000 settles both, and its extra 240,000
// lowers the contract to 32,760,000. With parts in the title, 11,760,000 is the first part of
// 10,000,000 plus both debts.
test.each([
  ['all that is asked for', '인테리어', 1_760_000, [33_000_000]],
  ['a part of it', '인테리어', 1_500_000, [33_000_000, 260_000]],
  ['more than that', '인테리어', 2_000_000, [32_760_000]],
  ['the first part of the contract and the rest', PARTS, 11_760_000, [23_000_000]],
])('who pays %s isn’t asked for it again while an older contract goes on', (_, title, paid, open) => {
  const contract = { ...JOB, start_date: '2026-03-02', end_date: '2026-03-20', amount: 33_000_000 };
  booksOf(
    anEvent({ ...contract, title }),
    aDocument('sales', 1_100_000, { date: '2026-03-06' }),
    aDocument('sales', 660_000, { date: '2026-03-08' }),
  );
  applyRows(bookDocument(aDocument('collection', paid, { date: '2026-03-09' })).rows);
  // `|| []` drops the rows with nothing unpaid, so just the open sums remain, in the order of the
  // ledger.
  expect(getDatedLedger(PARTY, true).flatMap(({ unpaidAmount }) => unpaidAmount || [])).toEqual(open);
});

// The payment equals the contract's first part to the won. That has to decide, even when its memo
// is empty or shares the word 인테리어 with the older debt. Going by age would clear the 440,000 and
// leave 23,440,000 on the contract.
test.each(['', '인테리어'])('the deposit of a contract, noted as "%s", pays no older debt', (memo) => {
  const title = '인테리어 3300만원 계약금 1000만 중도금 1000만 잔금 1300만';
  booksOf(
    aDocument('sales', 440_000, { memo: '인테리어 보수', date: '2026-02-02' }),
    anEvent({ ...JOB, title, start_date: '2026-03-02', end_date: '2026-04-20', amount: 33_000_000 }),
  );
  // The names rely on the order by date: the debt is of February, the contract of March.
  const [debt, job] = getDatedLedger(PARTY, true);
  applyRows(bookDocument(aDocument('collection', 10_000_000, { memo, date: '2026-03-05' })).rows);
  // The rows are looked up again by id, because the ones above were read before the payment was
  // booked.
  const open = [debt, job].map((row) => findLedgerRow(row!.id)!.unpaidAmount);
  expect(open).toEqual([440_000, 23_000_000]);
});
