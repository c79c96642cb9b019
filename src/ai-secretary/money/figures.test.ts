import { expect, test, vi } from 'vitest';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../../test/ledger';
import { getVendorUnpaidSummary } from './figures';

test('what was carried over, sold and received comes to the balance', () => {
  vi.useFakeTimers({ now: new Date('2026-03-20T09:00:00') });
  booksOf(
    anOpeningBalance('sales', 100_000),
    aDocument('sales', 330_000, { date: '2026-02-10', paid: 30_000 }),
    aDocument('collection', 150_000, { date: '2026-03-02' }),
    aDocument('sales', 220_000, { date: '2026-03-05', paid: 20_000 }),
    aDocument('sales', 990_000, { date: '2026-03-28' }),
  );
  expect(getVendorUnpaidSummary(PARTY)).toMatchObject({
    carryUnpaid: 400_000,
    curTotal: 220_000,
    received: 170_000,
    balance: 450_000,
    planned: 990_000,
  });
  vi.useRealTimers();
});
