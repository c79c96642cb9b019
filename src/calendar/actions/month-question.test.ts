import { afterAll, expect, test, vi } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import { commitRows } from '../../core/data/rows';
import { noteOnFormerMonth, noteOnRepeats, textOfDeleting } from './month-question';

vi.mock('../../core/store', async (original) => ({
  ...(await original<typeof import('../../core/store')>()),
  saveChangesNow: async () => undefined,
}));
afterAll(() => void vi.useRealTimers());

test('a new job of a former month tells of its deposit, too', async () => {
  openFirm([], '2026-12-30T09:00:00+09:00');
  const money = { amount: 1_600_000, paid_amount: 500_000, payment_status: 'partial' } as const;
  const job = anEvent({ start_date: '2026-11-12', client_name: '하늘카페', ...money });
  await commitRows({ cal_events: [job] });
  expect(noteOnFormerMonth(job)).toContain('11월 매출 1,600,000원, 11월 수금 500,000원');
});

test('with a sale of a former month goes what was written off of it', async () => {
  openFirm([], '2026-12-30T09:00:00+09:00');
  const [sale, writeOff] = booksOf(
    aDocument('sales', 330_000, { date: '2026-10-12' }),
    aDocument('collection', 330_000, { date: '2026-11-20', ledgerBook: '대손' }),
  );
  const lost = '11월 상계·대손 330,000원 줄어듦';
  expect(textOfDeleting(sale!).split('\n').slice(1)).toEqual(['• 10월 매출 330,000원 줄어듦', `• ${lost}`]);
  expect(textOfDeleting(sale!, writeOff!).match(new RegExp(lost, 'g'))).toHaveLength(1);
});

test('of a rent that the calendar repeats, the books hold the first one, and say so', () => {
  openFirm([]);
  const rent = anEvent({ expense_amount: 660_000, payment_status: 'expense', recurrence_type: 'monthly' });
  expect(noteOnRepeats(rent)).toContain('660,000원은 첫 회');
  expect(noteOnRepeats({ ...rent, recurrence_type: 'none' })).toBe('');
});
