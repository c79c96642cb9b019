/*
 * Checks that money noted on a deleted job or purchase leaves the books with it and can be kept as
 * vouchers. Each test fills the books, deletes through `cancel`, and runs the toast buttons caught
 * in `actions`, which all tests share. The party's balance is compared at each step.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../test/ledger';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { remindersOfDeleting } from './kept-money';
import { computePartySignedBalance, getPartyLedger } from './rules/ledger/ledgers';
import { deleteWithSettlement, restoreWithSettlement } from './rules/settlement/booking';
import { paymentsOf } from './rules/settlement/part-payments';

const actions: (() => unknown)[] = [];
// `action` comes fourth because the wrapper gets one argument ahead of the toast's own three.
showToast.wrap('listen', (...[, , , action]) => {
  if (action) actions.push(action.run);
});

const job = anEvent({
  title: '욕실 리모델링',
  client_name: '김영숙',
  start_date: '2026-12-28',
  amount: 4_800_000,
  paid_amount: 1_500_000,
  payment_status: 'partial',
  quote_data: {
    items: [],
    files: [],
    memo: '',
    partPayments: [
      { date: '2026-11-20', sum: 1_000_000 },
      { date: '2026-12-28', sum: 500_000 },
    ],
  } as never,
});

const balance = () => computePartySignedBalance('김영숙', true);

async function cancel(id = job.id) {
  // The rows must be read before the delete; awaiting the reminder makes sure its button is in
  // `actions` when a test takes it.
  const remind = remindersOfDeleting([id]);
  applyRows(deleteWithSettlement([id]));
  await remind(Promise.resolve('synced'));
}

test('the deposits of a cancelled job stay with one tap, on their days, and once after the job has come back', async () => {
  booksOf(job);
  await cancel();
  expect(balance()).toBe(0);
  actions.pop()!();
  expect(balance()).toBe(-1_500_000);
  const came = getPartyLedger('김영숙', true).flatMap(paymentsOf);
  expect(came).toEqual([
    { date: '2026-11-20', sum: 1_000_000 },
    { date: '2026-12-28', sum: 500_000 },
  ]);
  // Keeping the deposit set the job's own received sum to 0, so 4,800,000 less the vouchers'
  // 1,500,000 leaves 3,300,000; counted twice, it would be 1,800,000.
  applyRows(restoreWithSettlement([job.id]));
  expect(balance()).toBe(3_300_000);
});

const unpriced = anEvent({
  client_name: PARTY,
  amount: 0,
  paid_amount: 500_000,
  payment_status: 'none',
  quote_data: { items: [], files: [], memo: '', isSalesStatement: true } as never,
});

// A purchase gets a button only while partly paid, so the second case has nothing to run and keeps
// 0.
test.each<[what: string, kept: number, row: CalendarEvent]>([
  [
    'an order that was paid in part',
    500_000,
    aDocument('purchase', 1_500_000, { payStatus: 'partial', paid: 500_000 }),
  ],
  ['a cost that was paid at once', 0, aDocument('purchase', 30_000, { payStatus: 'paid', paid: 30_000 })],
  ['a job without a price yet', 500_000, unpriced],
])('with %s, what was paid goes, and %i can stay', async (_, kept, row) => {
  // Subtracting from 0 avoids the -0 of a plain minus sign, which `toBe` tells apart from 0.
  const credit = () => 0 - computePartySignedBalance(PARTY, !row.expense_amount);
  booksOf(row);
  actions.length = 0;
  await cancel(row.id);
  expect(credit()).toBe(0);
  for (const keep of actions) keep();
  expect(credit()).toBe(kept);
});

test('a job that was restored meanwhile has its deposit itself; what a voucher paid needs no tap', async () => {
  booksOf(job, aDocument('collection', 300_000, { party: '김영숙' }));
  await cancel();
  applyRows(restoreWithSettlement([job.id]));
  const restored = balance();
  // The button looks the row up when tapped, finds it no longer deleted, and books nothing.
  actions.pop()!();
  expect(balance()).toBe(restored);
});
