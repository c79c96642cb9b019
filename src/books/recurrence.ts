/** On which days an event falls, at what time, and in which order a day lists its events. */
import { command } from '../core/command';
import type { CalendarEvent } from '../core/types';
import { addDays, daysBetween, parseDay, WEEKDAYS } from '../core/values/dates';

/** An event's days, also as a form has them. */
type Schedule = Pick<
  CalendarEvent,
  'start_date' | 'end_date' | 'excluded_dates' | 'recurrence_type' | 'recurrence_days' | 'recurrence_until'
>;

export const isRecurring = (event: Schedule) =>
  Boolean(event.recurrence_type) && event.recurrence_type !== 'none';

/** The day on which work that takes several is done. */
export const lastDayOfWork = ({ start_date, end_date }: Schedule): string =>
  end_date && end_date > start_date ? end_date : (start_date ?? '');

/** The days off within work that was carried over, which since then takes place on some days only. */
export const pausesIn = (event: Schedule): string[] =>
  (event.excluded_dates ?? []).filter((day) => day > event.start_date && day < lastDayOfWork(event)).sort();

/** The last of the days for which the work was planned at first. */
export function lastOwnDay(event: Schedule): string {
  const [pause] = pausesIn(event);
  return pause ? addDays(pause, -1) : lastDayOfWork(event);
}

/** Days that follow one another belong together. */
export const spansOf = (days: readonly string[]): string[][] =>
  days.reduce<string[][]>((spans, day) => {
    const span = spans.at(-1);
    if (span && addDays(span.at(-1)!, 1) === day) span.push(day);
    else spans.push([day]);
    return spans;
  }, []);

/** "2026-12-28 ~ 2026-12-30, 2027-01-18" */
export function writtenDays(event: Schedule): string {
  const pauses = pausesIn(event);
  const last = isRecurring(event) ? event.start_date : lastDayOfWork(event);
  const days = Array.from({ length: daysBetween(event.start_date, last) + 1 }, (_, at) =>
    addDays(event.start_date, at),
  );
  return spansOf(days.filter((day) => !pauses.includes(day)))
    .map((span) => [...new Set([span[0], span.at(-1)])].join(' ~ '))
    .join(', ');
}

const weekdays = new Map<string, number>();
/** Asked for every weekly event on every day that is drawn. */
function weekdayOf(ymd: string): number {
  const known = weekdays.get(ymd);
  if (known !== undefined) return known;
  const weekday = parseDay(ymd).getDay();
  weekdays.set(ymd, weekday);
  return weekday;
}

function recursOn(event: CalendarEvent, date: string): boolean {
  const start = event.start_date;
  switch (event.recurrence_type) {
    case 'daily':
      return true;
    case 'weekly': {
      const weekday = weekdayOf(date);
      const days = event.recurrence_days;
      return days?.length ? days.some((day) => Number(day) === weekday) : weekday === weekdayOf(start);
    }
    case 'monthly':
      return date.slice(8) === start.slice(8);
    case 'yearly':
      return date.slice(5) === start.slice(5);
    default:
      return false;
  }
}

/** The fewest days from one visit of a series to the next. */
function leastGap(event: Schedule): number {
  if (event.recurrence_type !== 'weekly') return LEAST_GAPS[event.recurrence_type ?? ''] ?? 1;
  const days = [...new Set(event.recurrence_days?.map(Number))].sort();
  return Math.min(...days.map((day, at) => (days[at + 1] ?? days[0]! + 7) - day), 7);
}
const LEAST_GAPS: Record<string, number> = { monthly: 28, yearly: 365 };

/**
 * How many days each visit of a series takes. Where the next one would begin before the end, the end date was meant as the
 * series' own, and each visit is a single day.
 */
function daysOfVisit(event: Schedule): number {
  const { start_date: start, end_date: end } = event;
  if (!end || end <= start) return 1;
  const days = daysBetween(start, end) + 1;
  return days <= leastGap(event) ? days : 1;
}

/** The first day of the visit that takes place on this day. Without that day, the whole visit is left out. */
function visitStart(event: CalendarEvent, date: string): string | undefined {
  const { start_date: start, recurrence_until: until, excluded_dates: excluded } = event;
  const days = daysOfVisit(event);
  for (let back = 0; back < days; back++) {
    const first = back ? addDays(date, -back) : date;
    const isFirst = first >= start && !(until && first > until) && recursOn(event, first);
    if (isFirst) return excluded?.includes(first) ? undefined : first;
  }
  return undefined;
}

/** By this time the work of a day has begun. */
const WORK_BEGINS = '09:00';

/**
 * Work that went on through the night is over before that of its last day begins: nobody sets out for it again in the
 * evening. Never by the clock, or tomorrow's list would lose by tonight what ends tomorrow.
 */
function isOverBy(event: CalendarEvent, date: string): boolean {
  const { start_time, end_time, all_day } = event;
  if (all_day || !end_time || end_time > WORK_BEGINS || end_time >= (start_time || WORK_BEGINS)) return false;
  const { start_date, end_date } = occurrenceOn(event, date);
  return start_date < date && end_date === date;
}

/** Whether there is work to do on that day, whoever may see it. */
export function fallsOn(event: CalendarEvent, date: string): boolean {
  if (!event.start_date || date < event.start_date || event.excluded_dates?.includes(date)) return false;
  const isWithin = isRecurring(event)
    ? visitStart(event, date) !== undefined
    : date <= (event.end_date || event.start_date);
  return isWithin && !isOverBy(event, date);
}

/** Work over several days begins once, on the first of them, and again where it goes on after a pause. */
export function beginsOn(event: CalendarEvent, date: string): boolean {
  if (!fallsOn(event, date)) return false;
  if (isRecurring(event)) return visitStart(event, date) === date;
  return date === event.start_date || pausesIn(event).includes(addDays(date, -1));
}

/** A repeating event as it takes place on one of its days; any other event as it is. */
export function occurrenceOn(event: CalendarEvent, date: string): CalendarEvent {
  if (!isRecurring(event) || !date) return event;
  const start_date = visitStart(event, date) ?? date;
  return { ...event, start_date, end_date: addDays(start_date, daysOfVisit(event) - 1) };
}

/** What repeats is booked once, with its first visit: on the other days it is neither owed nor paid. */
export const isBookedOn = (event: CalendarEvent, date: string) =>
  !isRecurring(event) || (date >= event.start_date && date < addDays(event.start_date, daysOfVisit(event)));

/** No series pauses for longer: one on 29 February comes every fourth year. */
const LONGEST_PAUSE = 4 * 366;

export function nextOccurrence(event: CalendarEvent, from: string): string | undefined {
  const { recurrence_until: until } = event;
  if (until && addDays(until, daysOfVisit(event)) <= from) return undefined;
  const first = event.start_date > from ? event.start_date : from;
  for (let days = 0, day = first; days <= LONGEST_PAUSE; days++, day = addDays(first, days))
    if (fallsOn(event, day)) return day;
  return undefined;
}

/** The weekdays of a weekly series that begins on another day than before. */
function weekdaysFrom(days: readonly (number | string)[], from: string, date: string): number[] {
  const known = days.map(Number);
  const [before, after] = [weekdayOf(from), weekdayOf(date)];
  if (!known.length || known.includes(after)) return known;
  return [...known.filter((day) => day !== before), after].sort();
}

/** The dates of an event that begins on another day: it stays as long as it is, and a series repeats on from there. */
export function datesFrom(event: Schedule, date: string): Partial<Schedule> {
  if (!isRecurring(event) && pausesIn(event).length && date !== event.start_date)
    return {
      start_date: date,
      end_date: addDays(date, daysBetween(event.start_date, lastOwnDay(event))),
      excluded_dates: [],
    };
  const length = Math.max(0, daysBetween(event.start_date, event.end_date || event.start_date));
  const { recurrence_until: until, recurrence_days, excluded_dates } = event;
  const days = {
    start_date: date,
    end_date: addDays(date, length),
    // A job that is moved to one of its excluded days takes place there.
    ...(excluded_dates?.includes(date) && { excluded_dates: excluded_dates.filter((day) => day !== date) }),
  };
  if (!isRecurring(event)) return days;
  return {
    ...days,
    ...(until && until < date && { recurrence_until: addDays(until, daysBetween(event.start_date, date)) }),
    ...(event.recurrence_type === 'weekly' &&
      recurrence_days?.length && {
        recurrence_days: weekdaysFrom(recurrence_days, event.start_date, date),
      }),
  };
}

export const getRecurrenceLabel = command('getRecurrenceLabel', (event: CalendarEvent): string => {
  switch (event.recurrence_type) {
    case 'daily':
      return '매일 반복';
    case 'weekly': {
      const days = event.recurrence_days?.map((day) => WEEKDAYS[Number(day)]);
      return days?.length ? `매주 (${days.join(',')})` : '매주 반복';
    }
    case 'monthly':
      return '매월 반복';
    case 'yearly':
      return '매년 반복';
    default:
      return '단일';
  }
});

export function latestFirst(a: CalendarEvent, b: CalendarEvent): number {
  const [dayA, dayB] = [a.start_date || '', b.start_date || ''];
  return dayA === dayB ? 0 : dayA > dayB ? -1 : 1;
}

/** By start time; an event without one counts as starting at `missing`. */
export function byStartTime(a: CalendarEvent, b: CalendarEvent, missing = '00:00'): number {
  const timeA = a.start_time || missing;
  const timeB = b.start_time || missing;
  if (timeA === timeB) return 0;
  return timeA < timeB ? -1 : 1;
}

/** Starred events first, then by time; equal ones keep their order. */
export const byDisplayOrder = (a: CalendarEvent, b: CalendarEvent): number => {
  if (Boolean(a.is_starred) !== Boolean(b.is_starred)) return a.is_starred ? -1 : 1;
  return byStartTime(a, b);
};

/** `종일`, or the two times with this between them. */
export const timeSpanOf = (event: CalendarEvent, separator = '~') =>
  event.all_day || !event.start_time
    ? '종일'
    : [event.start_time, event.end_time].filter(Boolean).join(separator);

/** A missing list means half an hour; an empty one means no alert. What takes all day has no start to be told of. */
export const alertMinutesOf = ({ alert_minutes_before: minutes, all_day }: CalendarEvent): number[] => {
  if (all_day) return [];
  return Array.isArray(minutes) ? minutes.map(Number) : [30];
};
