/** Which days a printed schedule shows, and what it is called. */
import { daysOf } from '../../calendar/views';
import type { ViewMode } from '../../core/state';
import { weekdayOf } from '../../core/values/dates';

export interface SheetPeriod {
  days: string[];
  /** `YYYY-MM` in the month view, whose first and last days belong to other months. */
  month?: string;
  label: string;
  slug: string;
}

const partsOf = (day: string) => day.split('-').map(Number);

export function sheetPeriod(view: ViewMode, month: string, selected: string): SheetPeriod {
  const days = daysOf(view, month, selected);
  const first = days[0]!;
  if (view === 'month') {
    const [year, number] = partsOf(month);
    const shown = days[35]!.startsWith(month) ? days : days.slice(0, 35);
    return { days: shown, month, label: `${year}년 ${number}월 일정표`, slug: `${month}_월간일정표` };
  }
  if (view === 'day') {
    const [year, number, day] = partsOf(first);
    const weekday = weekdayOf(first);
    return {
      days,
      label: `${year}년 ${number}월 ${day}일 (${weekday}) 일간 일정표`,
      slug: `${first}_일간일정표`,
    };
  }
  const span = view === 'week' ? '주간' : '2주';
  const label = `${partsOf(first).join('.')} ~ ${partsOf(days.at(-1)!).slice(1).join('.')} (${span} 일정표)`;
  return { days, label, slug: `${first}_${span}일정표` };
}
