import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, applyRows } from '../../../test/ledger';
import { priceDocument } from '../../books/documents/totals';
import { withLedgerData } from '../../books/rules/classify';
import { findLedgerRow } from '../../books/rules/ledgers';
import type { VatMode } from '../../core/types';
import { readStudio } from './draft';
import { formOf, showInStudio } from './form-of';
import { jobRows } from './job';

test.each<[string, VatMode]>([
  ['현수막', 'inclusive'],
  ['현수막', 'exclusive'],
  ['현수막, 배너', 'inclusive'],
])('a job whose rows (%s) have no prices keeps its billed amount, VAT %s', (names, vatMode) => {
  const items = names.split(', ').map((name) => ({ name, qty: 1, unitPrice: 0, supply: 0, total: 0 }));
  const job = anEvent({ amount: 550_000, quote_data: { items, memo: '', files: [], vatMode } });
  const form = formOf(job);
  expect(priceDocument({ items: form.items, vatMode }).grandTotal).toBe(550_000);
  expect(form.items.slice(0, items.length)).toMatchObject(items.map(({ name }) => ({ name })));
});

test('a payment that two devices have settled away is not booked again by saving the job', () => {
  const job = {
    ...aDocument('sales', 100_000, { id: 'job', paid: 60_000 }),
    paid_amount: 100_000,
    payment_status: 'paid',
  };
  const voucherPayments = [{ voucherId: 'elsewhere', amount: 40_000 }];
  const stored = withLedgerData(job, { paidAmount: 100_000, salesPayStatus: 'paid', voucherPayments });
  applyRows([stored]);
  showInStudio({ ...formOf(stored), eventId: 'job' });
  applyRows(jobRows(readStudio(), stored));
  expect(findLedgerRow('job')).toMatchObject({ receivedAmount: 60_000, unpaidAmount: 40_000 });
});
