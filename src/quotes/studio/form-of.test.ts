import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { priceDocument } from '../../books/documents/totals';
import type { VatMode } from '../../core/types';
import { formOf } from './form-of';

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
