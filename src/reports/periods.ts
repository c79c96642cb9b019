/** The print modal's period buttons. Weeks run from Monday to Sunday. */

import type { PsmDateWindow } from '../books/rules/ledger/filters';
import { addDays, formatDateYMD, parseDay } from '../core/values/dates';

export interface ReportPeriod {
  startDate: string;
  endDate: string;
}

interface Situation extends ReportPeriod {
  today: string;
  /** The dates of the rows in question, in order. */
  dates: () => readonly string[];
}

interface Preset {
  key: string;
  label: string;
  /** Only an arrow has one. It moves the present period, and is never marked. */
  title?: string;
  period: (situation: Situation) => ReportPeriod;
}

const between = (startDate: string, endDate = startDate): ReportPeriod => ({ startDate, endDate });

/** The month counts from 1 and may lie outside its year. */
const months = (year: number, first: number, count = 1) =>
  between(formatDateYMD(new Date(year, first - 1, 1)), formatDateYMD(new Date(year, first - 1 + count, 0)));

const yearOf = (day: string) => Number(day.slice(0, 4));

/** Of a day, or of a `YYYY-MM`. */
export const monthAround = (day: string, offset = 0) => months(yearOf(day), Number(day.slice(5, 7)) + offset);

function weekAround(day: string): ReportPeriod {
  const monday = addDays(day, -((parseDay(day).getDay() + 6) % 7));
  return between(monday, addDays(monday, 6));
}

type Rule = Preset['period'];
const shift =
  (days: number): Rule =>
  ({ startDate, endDate }) =>
    between(addDays(startDate, days), addDays(endDate, days));
const shiftMonth =
  (offset: number): Rule =>
  ({ startDate }) =>
    monthAround(startDate, offset);
const day =
  (offset: number): Rule =>
  ({ today }) =>
    between(addDays(today, offset));
const week =
  (offset: number): Rule =>
  ({ today }) =>
    weekAround(addDays(today, 7 * offset));
const month =
  (offset: number): Rule =>
  ({ today }) =>
    monthAround(today, offset);
const ofYear =
  (first: number, count: number): Rule =>
  ({ today }) =>
    months(yearOf(today), first, count);
/** The latest that has begun, since nothing can be reported of a later one: in January "4분기" is last year's. */
const latest =
  (first: number, count: number): Rule =>
  ({ today }) => {
    const period = months(yearOf(today), first, count);
    return period.startDate > today ? months(yearOf(today) - 1, first, count) : period;
  };

function everything({ today, dates }: Situation): ReportPeriod {
  const all = dates().filter(Boolean);
  return between(all[0] ?? `${yearOf(today)}-01-01`, all.at(-1) ?? today);
}

export const PRESET_ROWS: readonly (readonly Preset[])[] = [
  [
    { key: 'prev_day', label: '◀', title: '하루 이전', period: shift(-1) },
    { key: 'yesterday', label: '어 제', period: day(-1) },
    { key: 'today', label: '오 늘', period: day(0) },
    { key: 'tomorrow', label: '내 일', period: day(1) },
    { key: 'next_day', label: '▶', title: '하루 다음', period: shift(1) },
  ],
  [
    { key: 'prev_week', label: '◀◀', title: '1주 이전', period: shift(-7) },
    { key: 'last_week', label: '지난 주', period: week(-1) },
    { key: 'this_week', label: '이번 주', period: week(0) },
    { key: 'next_week', label: '다음 주', period: week(1) },
    { key: 'next_week_shift', label: '▶▶', title: '1주 다음', period: shift(7) },
  ],
  [
    { key: 'prev_month', label: '⏮', title: '1개월 이전', period: shiftMonth(-1) },
    { key: 'last_month', label: '지난 달', period: month(-1) },
    { key: 'this_month', label: '이번 달', period: month(0) },
    { key: 'next_month', label: '다음 달', period: month(1) },
    { key: 'next_month_shift', label: '⏭', title: '1개월 다음', period: shiftMonth(1) },
  ],
  [
    { key: 'q1', label: '1분기', period: latest(1, 3) },
    { key: 'q2', label: '2분기', period: latest(4, 3) },
    { key: 'q3', label: '3분기', period: latest(7, 3) },
    { key: 'q4', label: '4분기', period: latest(10, 3) },
    { key: 'h1', label: '상반기', period: latest(1, 6) },
    { key: 'h2', label: '하반기', period: latest(7, 6) },
  ],
  [
    { key: 'last_year', label: '작 년', period: ofYear(-11, 12) },
    { key: 'this_year', label: '금 년 (올해)', period: ofYear(1, 12) },
    { key: 'all', label: '📂 전체 자료 (처음~끝 자동맞춤)', period: everything },
  ],
];

/** Nothing for an unknown key. A bound that is no date counts as today. */
export function presetPeriod(key: string, situation: Situation): ReportPeriod | undefined {
  const orToday = (date: string) => (/^\d{4}-\d\d-\d\d$/.test(date) ? date : situation.today);
  const preset = PRESET_ROWS.flat().find((each) => each.key === key);
  return preset?.period({
    ...situation,
    ...between(orToday(situation.startDate), orToday(situation.endDate)),
  });
}

/** The statement manager's window, whose months all end on day 31. Nothing when it is open-ended. */
export function periodOfWindow({ startDate, endDate }: PsmDateWindow): ReportPeriod | undefined {
  if (!startDate || !endDate || endDate > '2099-12-31') return undefined;
  return between(startDate, endDate.endsWith('-31') ? monthAround(endDate).endDate : endDate);
}
