/*
 * Checks the range and label of each view, and how moving by one period changes the shown month
 * and the selected day.
 */
import { expect, test } from 'vitest';
import { state, type ViewMode } from '../core/state';
import { daysOf, movePeriod, periodLabel } from './views';

// The selected day is Saturday 26 December 2026, so the week views begin on Sunday the 20th.
// February 2026 itself begins on a Sunday, so its 42 days need no lead-in from January.
test.each<[ViewMode, string, string, string, string]>([
  ['month', '2026-02', '2026-02-01', '2026-03-14', '2026년 2월'],
  ['month', '2026-12', '2026-11-29', '2027-01-09', '2026년 12월'],
  ['2weeks', '2026-12', '2026-12-20', '2027-01-02', '12.20 ~ 1.2 (2주)'],
  ['week', '2026-12', '2026-12-20', '2026-12-26', '12.20 ~ 12.26 (1주일)'],
  ['day', '2026-12', '2026-12-26', '2026-12-26', '2026.12.26 (토 · 일간)'],
])('%s of %s', (view, month, first, last, label) => {
  const days = daysOf(view, month, '2026-12-26');
  expect([days[0], days.at(-1), periodLabel(view, month, days)]).toEqual([first, last, label]);
});

test('the month view turns the year and leaves the selected day; the others take it along', () => {
  Object.assign(state, { viewMode: 'month', currentYear: 2026, currentMonth: 0, selectedDate: '2026-01-03' });
  movePeriod(-1);
  expect(state).toMatchObject({ currentYear: 2025, currentMonth: 11, selectedDate: '2026-01-03' });
  state.viewMode = 'week';
  // A week before 3 January is 27 December, so the shown month stays in December.
  movePeriod(-1);
  expect(state).toMatchObject({ currentYear: 2025, currentMonth: 11, selectedDate: '2025-12-27' });
});
