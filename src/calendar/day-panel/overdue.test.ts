import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { applyRows } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import { findRow } from '../../core/rows';
import { carryOverAllOverdueToToday } from './overdue';

beforeAll(() => openFirm([], '2027-01-04T09:00:00+09:00'));
afterAll(() => void vi.useRealTimers());

test('in January, December’s sales and purchases stay in the half-year of their VAT return', async () => {
  const day = { start_date: '2026-12-29', end_date: '2026-12-29', client_name: '하늘카페' };
  applyRows([
    anEvent({ ...day, id: 'visit', amount: 0 }),
    anEvent({ ...day, id: 'sale', amount: 330_000, payment_status: 'unpaid' }),
    anEvent({ ...day, id: 'purchase', expense_amount: 150_000, payment_status: 'expense' }),
    anEvent({
      id: 'new',
      start_date: '2027-01-02',
      end_date: '2027-01-02',
      amount: 50_000,
      payment_status: 'unpaid',
    }),
  ]);
  await carryOverAllOverdueToToday();
  const days = ['visit', 'sale', 'purchase', 'new'].map((id) => findRow('cal_events', id)?.start_date);
  expect(days).toEqual(['2027-01-04', '2026-12-29', '2026-12-29', '2027-01-04']);
});
