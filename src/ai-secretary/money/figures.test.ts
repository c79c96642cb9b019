import { expect, test, vi } from 'vitest';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../../test/ledger';
import { getVendorUnpaidSummary, receivedBetween } from './figures';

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

test('what came in on a day: vouchers, and jobs marked as paid then, each once', () => {
  booksOf(
    aDocument('sales', 330_000, { date: '2026-03-02' }),
    aDocument('collection', 150_000, { date: '2026-03-05' }),
    { ...aDocument('sales', 80_000, { date: '2026-03-03', paid: 80_000 }), paid_at: '2026-03-05' },
    aDocument('purchase', 50_000, { date: '2026-03-05', paid: 50_000 }),
  );
  expect(receivedBetween('2026-03-05', '2026-03-05')).toEqual([{ name: PARTY, sum: 230_000 }]);
  expect(receivedBetween('2026-03-02', '2026-03-04')).toEqual([]);
});
