/** Which days each view of the calendar shows, and how the previous and next buttons move it. */

import { calendarView, state, type ViewMode } from '../core/state';
import { addDays, parseDay, today, weekdayOf } from '../core/values/dates';

export const VIEW_MODES: Record<ViewMode, { label: string; days: number; pills: number }> = {
  month: { label: '월간', days: 42, pills: 4 },
  '2weeks': { label: '2주', days: 14, pills: 8 },
  week: { label: '1주일', days: 7, pills: 20 },
  day: { label: '일간', days: 1, pills: 20 },
};

const sundayBefore = (ymd: string) => addDays(ymd, -parseDay(ymd).getDay());
const monthDay = (ymd: string) => `${Number(ymd.slice(5, 7))}.${Number(ymd.slice(8))}`;

/** The days that a view shows; `month` is `YYYY-MM`. */
export function daysOf(view: ViewMode, month: string, selected: string): string[] {
  const first =
    view === 'month' ? sundayBefore(`${month}-01`) : view === 'day' ? selected : sundayBefore(selected);
  return Array.from({ length: VIEW_MODES[view].days }, (_, i) => addDays(first, i));
}

export function periodLabel(view: ViewMode, month: string, days: readonly string[]): string {
  const first = days[0]!;
  if (view === 'month') return `${Number(month.slice(0, 4))}년 ${Number(month.slice(5))}월`;
  if (view === 'day') {
    return `${Number(first.slice(0, 4))}.${monthDay(first)} (${weekdayOf(first)} · 일간)`;
  }
  return `${monthDay(first)} ~ ${monthDay(days.at(-1)!)} (${VIEW_MODES[view].label})`;
}

/** The displayed month as `YYYY-MM`. */
export const shownMonth = () => `${state.currentYear}-${String(state.currentMonth + 1).padStart(2, '0')}`;

export const shownPeriodLabel = () =>
  periodLabel(state.viewMode, shownMonth(), daysOf(state.viewMode, shownMonth(), state.selectedDate));

export function showMonthOf(date: string) {
  const day = parseDay(date);
  calendarView.patch({ currentYear: day.getFullYear(), currentMonth: day.getMonth() });
}

/** Selects a day and shows its month. */
export function showDay(date: string) {
  showMonthOf(date);
  calendarView.patch({ selectedDate: date });
}

/** Where the window is too low for the whole month. */
export const revealSelectedDay = () =>
  requestAnimationFrame(() =>
    document.querySelector('.day-cell.selected')?.scrollIntoView({ block: 'nearest' }),
  );

/** Selects an earlier or a later day; the month shown follows it. */
export function stepDay(days: number) {
  showDay(addDays(state.selectedDate, days));
  revealSelectedDay();
}

export function showToday() {
  showDay(today());
  revealSelectedDay();
}

/** One period back (-1) or on (1). The month view leaves the selected day where it is. */
export function movePeriod(direction: -1 | 1) {
  if (state.viewMode === 'month') {
    const month = new Date(state.currentYear, state.currentMonth + direction, 1);
    calendarView.patch({ currentYear: month.getFullYear(), currentMonth: month.getMonth() });
    return;
  }
  showDay(addDays(state.selectedDate, direction * VIEW_MODES[state.viewMode].days));
}
