import { expect, test } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../test/ledger';
import { showToast } from '../core/toast';
import { remindersOfDeleting } from './rules/issued-papers';
import { computePartySignedBalance, getPartyLedger } from './rules/ledger/ledgers';
import { deleteWithSettlement, restoreWithSettlement } from './rules/settlement/booking';
import { paymentsOf } from './rules/settlement/part-payments';

let keep: (() => unknown) | undefined;
showToast.wrap('listen', (...[, , , action]) => {
  keep = action?.run ?? keep;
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

async function cancel() {
  const remind = remindersOfDeleting([job.id]);
  applyRows(deleteWithSettlement([job.id]));
  await remind(Promise.resolve('synced'));
}

test('the deposits of a cancelled job stay with one tap, on their days, and once after the job has come back', async () => {
  booksOf(job);
  await cancel();
  expect(balance()).toBe(0);
  keep!();
  expect(balance()).toBe(-1_500_000);
  const came = getPartyLedger('김영숙', true).flatMap(paymentsOf);
  expect(came).toEqual([
    { date: '2026-11-20', sum: 1_000_000 },
    { date: '2026-12-28', sum: 500_000 },
  ]);
  applyRows(restoreWithSettlement([job.id]));
  expect(balance()).toBe(3_300_000);
});

test('a job that was restored meanwhile has its deposit itself; what a voucher paid needs no tap', async () => {
  booksOf(job, aDocument('collection', 300_000, { party: '김영숙' }));
  await cancel();
  applyRows(restoreWithSettlement([job.id]));
  const restored = balance();
  keep!();
  expect(balance()).toBe(restored);
});
