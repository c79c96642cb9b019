/*
 * Checks that figures carried over from one change to the next equal those computed after the
 * whole event table is announced as changed. A single test runs a chain of bookings on shared
 * state, compares both readings after each step, and holds the receivables against fixed sums. The
 * steps build on one another, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { anEvent, TODAY } from '../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../test/ledger';
import { bookDocument, saveWithSettlement } from '../books/rules/settlement/booking';
import { monthStats } from '../calendar/toolbar/month-stats';
import { announceRows } from '../core/data/derived';
import { state } from '../core/state';
import { addDays } from '../core/values/dates';
import { addUp, allDocuments, listedClients } from '../quotes/studio/documents';
import { computeStudioFigures } from './figures';

const shown = () => ({
  start: computeStudioFigures(),
  month: monthStats(),
  studio: addUp(allDocuments()),
  clients: listedClients().map(({ name, count, revenue }) => [name, count, revenue]),
});

test('sums that are kept for what stayed as it was equal those of all rows after every change', () => {
  vi.useFakeTimers({ now: new Date(`${TODAY}T09:00:00+09:00`) });
  [state.currentYear, state.currentMonth] = [Number(TODAY.slice(0, 4)), Number(TODAY.slice(5, 7)) - 1];
  const job = (id: string, client_name: string, amount: number, start_date = TODAY) =>
    saveWithSettlement(anEvent({ id, client_name, amount, start_date, payment_status: 'unpaid' }));
  booksOf(aDocument('sales', 330_000), aDocument('purchase', 90_000));
  // Functions, so each step works on the state that the earlier ones left. The second 'a' moves
  // that job to another client; the last step changes no row, only the day.
  const steps = [
    () => job('a', '바다횟집', 200_000),
    () => job('nobody', '', 70_000),
    () => job('unnamed', '미지정 고객', 50_000),
    () => bookDocument(aDocument('collection', 400_000)).rows,
    () => job('credit pays', '하늘카페', 30_000),
    () => job('tomorrow', '바다횟집', 110_000, addDays(TODAY, 1)),
    () => job('a', '하늘카페', 250_000),
    () => state.events.filter(({ id }) => id === 'unnamed').map((event) => ({ ...event, is_deleted: true })),
    () => {
      vi.setSystemTime(new Date(`${addDays(TODAY, 1)}T09:00:00+09:00`));
      return [];
    },
  ];
  const owed: number[] = [];
  for (const step of steps) {
    applyRows(step());
    // Has to be read before announceRows, or the comparison would no longer test what was kept.
    const kept = shown();
    announceRows('cal_events', 'remote');
    expect(kept).toEqual(shown());
    owed.push(kept.start.receivables.sum);
  }
  // The 400,000 collected meets a debt of 330,000: 650,000 falls to 320,000, and the 70,000 left
  // over covers the 30,000 job. Moving 'a' takes 200,000 from one client and leaves the other
  // owing 250,000 - 40,000 = 210,000, so 330,000 in all. The job of 110,000 counts only once its
  // day has come: 280,000 becomes 390,000.
  expect(owed).toEqual([530_000, 600_000, 650_000, 320_000, 320_000, 320_000, 330_000, 280_000, 390_000]);
  vi.useRealTimers();
});
