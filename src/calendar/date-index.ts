/**
 * Finds the events of a day without walking through all of them.
 *
 * Features change events in place and tell nobody which. So each redraw compares where every event lies with
 * where it lay before: three fields of each, which takes a fraction of building an index anew.
 */

import { byDisplayOrder, fallsOn, isRecurring, shownOn } from '../books/event-rules';
import { command } from '../core/command';
import { getPerfDataStamp } from '../core/redraw';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';

/** A day as a number that grows with it, `20261226`; 0 when there is none. */
const dayNumber = (ymd: string | undefined) =>
  ymd ? Number(ymd.slice(0, 4) + ymd.slice(5, 7) + ymd.slice(8, 10)) || 0 : 0;
const FOR_EVER = 99_999_999;

/** As last seen, side by side with the events of `state`: what decides where each lies, and where it does. */
const seen = {
  stamp: '',
  count: 0,
  fields: [] as unknown[],
  first: new Int32Array(),
  last: new Int32Array(),
};

interface Month {
  /** By the day of the month. */
  oneDay: CalendarEvent[][];
  /** Recurring events and those over several days. */
  long: CalendarEvent[];
}
const monthsInUse = new Map<number, Month>();

function makeRoom(count: number) {
  for (const side of ['first', 'last'] as const) {
    const longer = new Int32Array(count * 2);
    longer.set(seen[side]);
    seen[side] = longer;
  }
}

function lastDayOf(event: CalendarEvent, first: number): number {
  if (isRecurring(event)) return FOR_EVER;
  return !event.end_date || event.end_date === event.start_date ? first : dayNumber(event.end_date);
}

/** The months that an event lies in, or lay in, are gathered anew when they are next asked for. */
function forgetMonths(first: number, last: number) {
  for (const month of monthsInUse.keys()) {
    if (first <= month + 31 && last >= month) monthsInUse.delete(month);
  }
}

function noticeChanges() {
  const stamp = getPerfDataStamp();
  if (seen.stamp === stamp) return;
  seen.stamp = stamp;
  const { events } = state;
  const { fields } = seen;
  if (events.length > seen.first.length) makeRoom(events.length);
  for (let i = 0, at = 0; i < events.length; i++, at += 4) {
    const event = events[i]!;
    // `===` would fetch each text from memory, where this sees at once that it is the very same.
    if (
      Object.is(event, fields[at]) &&
      Object.is(event.start_date, fields[at + 1]) &&
      Object.is(event.end_date, fields[at + 2]) &&
      Object.is(event.recurrence_type, fields[at + 3])
    ) {
      continue;
    }
    fields[at] = event;
    fields[at + 1] = event.start_date;
    fields[at + 2] = event.end_date;
    fields[at + 3] = event.recurrence_type;
    forgetMonths(seen.first[i]!, seen.last[i]!);
    seen.first[i] = dayNumber(event.start_date);
    seen.last[i] = lastDayOf(event, seen.first[i]!);
    forgetMonths(seen.first[i]!, seen.last[i]!);
  }
  for (let i = events.length; i < seen.count; i++) forgetMonths(seen.first[i]!, seen.last[i]!);
  seen.count = events.length;
  fields.length = events.length * 4;
}

function eventsOfMonth(ymd: string): Month {
  noticeChanges();
  const month = dayNumber(`${ymd.slice(0, 7)}-00`);
  let found = monthsInUse.get(month);
  if (found) return found;
  found = { oneDay: Array.from({ length: 32 }, () => []), long: [] };
  const { first, last } = seen;
  for (let i = 0; i < seen.count; i++) {
    if (first[i]! > month + 31 || last[i]! < month || !first[i]) continue;
    if (first[i] === last[i]) found.oneDay[first[i]! - month]?.push(state.events[i]!);
    else found.long.push(state.events[i]!);
  }
  monthsInUse.set(month, found);
  return found;
}

/** The events shown on a day under the present filter and search text, in display order. */
export const getEventsForDate = command('getEventsForDate', (date: string): CalendarEvent[] => {
  const { oneDay, long } = eventsOfMonth(date);
  return shownOn(date, oneDay[Number(date.slice(8))] ?? [], long).sort(byDisplayOrder);
});

/** Every event of a day, whoever may see it and whatever the filter; deleted ones too. */
export function eventsFallingOn(date: string): CalendarEvent[] {
  const { oneDay, long } = eventsOfMonth(date);
  return [...(oneDay[Number(date.slice(8))] ?? []), ...long].filter((event) => fallsOn(event, date));
}

/** Every event that starts or ends in a month (`YYYY-MM`), whoever may see it. */
export function eventsDatedIn(month: string): CalendarEvent[] {
  const { oneDay, long } = eventsOfMonth(month);
  const isDatedHere = (event: CalendarEvent) =>
    event.start_date.startsWith(month) || event.end_date?.startsWith(month);
  return [...oneDay.flat(), ...long.filter(isDatedHere)];
}
