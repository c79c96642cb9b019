/** Days, weeks and months as the assistant names them. */
import { addDays, addMonths, lastDayOf, monthOf, parseDay, weekdayOf } from '../core/values/dates';

export interface ScheduleRange {
  startDate: string;
  endDate: string;
  /** Every day from the first to the last. */
  dates: string[];
  label: string;
}

/** Ten years: a model may name any day there is. */
const MOST_DAYS = 3660;

/** Every day from the first to the last; none when they are the wrong way round. */
export function buildRangeDates(start: string, end: string): string[] {
  const dates: string[] = [];
  for (let day = start; day <= end && dates.length < MOST_DAYS; day = addDays(day, 1)) dates.push(day);
  return dates;
}

/** `2025-03-24 (월요일)`, or with a lead word `내일 (2025-03-06 목요일)`. */
const dayLabel = (day: string, lead = '') =>
  lead ? `${lead} (${day} ${weekdayOf(day)}요일)` : `${day} (${weekdayOf(day)}요일)`;

const WEEKS = ['지지난', '지난', '이번', '다음', '다다음'];
const LEADS = ['그저께', '어제', '오늘', '내일', '모레', '글피'];
const sundayOf = (day: string) => addDays(day, -parseDay(day).getDay());

function labelOf(start: string, end: string, today: string): string {
  if (start === end)
    return dayLabel(
      start,
      LEADS.find((_, index) => addDays(today, index - 2) === start),
    );
  const week = WEEKS.find((_, index) => addDays(sundayOf(today), (index - 2) * 7) === start);
  if (week && end === addDays(start, 6)) return `${week} 주 (${start.slice(5)} 일 ~ ${end.slice(5)} 토)`;
  const month = monthOf(start);
  if (start === `${month}-01` && end === lastDayOf(month))
    return `${Number(month.slice(0, 4))}년 ${Number(month.slice(5))}월 전체 일정`;
  const isOneYear = start.slice(0, 4) === today.slice(0, 4) && end.slice(0, 4) === start.slice(0, 4);
  return isOneYear ? `${start.slice(5)} ~ ${end.slice(5)}` : `${start} ~ ${end}`;
}

export const rangeOf = (start: string, end: string, today: string): ScheduleRange => ({
  startDate: start,
  endDate: end,
  dates: buildRangeDates(start, end),
  label: labelOf(start, end, today),
});

export function weekRange(today: string, weeks: number): ScheduleRange {
  const sunday = addDays(sundayOf(today), weeks * 7);
  return rangeOf(sunday, addDays(sunday, 6), today);
}

export function monthRange(today: string, months: number): ScheduleRange {
  const month = addMonths(monthOf(today), months);
  return rangeOf(`${month}-01`, lastDayOf(month), today);
}
