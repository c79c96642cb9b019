/** Finds the events of a day or a month without walking through all of them. */

import { byDisplayOrder, fallsOn, isRecurring, shownOn } from '../books/event-rules';
import { command } from '../core/command';
import { derived } from '../core/derived';
import { type EventList, eventsBy, perList } from '../core/event-views';
import type { CalendarEvent } from '../core/types';

/** The events that may fall on any month: recurring ones, and those of very many months. */
const ANY_MONTH = '';
const MOST_MONTHS = 36;

const monthAfter = (month: string) => {
  const [year, number] = [Number(month.slice(0, 4)), Number(month.slice(5))];
  return number === 12 ? `${year + 1}-01` : `${month.slice(0, 5)}${String(number + 1).padStart(2, '0')}`;
};

function monthsOf(event: CalendarEvent): string | string[] | undefined {
  if (!event.start_date) return undefined;
  if (isRecurring(event)) return ANY_MONTH;
  const first = event.start_date.slice(0, 7);
  const last = event.end_date?.slice(0, 7) || first;
  if (last <= first) return first;
  const months = [first];
  while (months.at(-1)! < last) {
    if (months.length > MOST_MONTHS) return ANY_MONTH;
    months.push(monthAfter(months.at(-1)!));
  }
  return months;
}

/** By month (`YYYY-MM`), and under `ANY_MONTH`. */
const ofMonth = eventsBy(monthsOf);

const isOneDay = ({ start_date: start, end_date: end }: CalendarEvent) => !end || end === start;

/** A month's events of one day by the day of the month, and those over several days. */
const byDay = perList((events) => {
  const oneDay: CalendarEvent[][] = Array.from({ length: 32 }, () => []);
  for (const event of events) if (isOneDay(event)) oneDay[Number(event.start_date.slice(8, 10))]?.push(event);
  return { oneDay, long: events.filter((event) => !isOneDay(event)) };
});

function eventsNear(date: string): Record<'oneDay' | 'others', EventList> {
  const { oneDay, long } = byDay(ofMonth(date.slice(0, 7)));
  return { oneDay: oneDay[Number(date.slice(8, 10))] ?? [], others: [...long, ...ofMonth(ANY_MONTH)] };
}

/** The events shown on a day under the present filter and search text, in display order. */
export const getEventsForDate = command('getEventsForDate', (date: string): CalendarEvent[] => {
  const { oneDay, others } = eventsNear(date);
  return shownOn(date, oneDay, others).sort(byDisplayOrder);
});

/** Every event of a day, whoever may see it and whatever the filter; deleted ones too. */
export function eventsFallingOn(date: string): CalendarEvent[] {
  const { oneDay, others } = eventsNear(date);
  return [...oneDay, ...others].filter((event) => fallsOn(event, date));
}

let askedMonth = '';

const datedInAskedMonth = derived(
  [() => ofMonth(askedMonth), () => ofMonth(ANY_MONTH)],
  (): EventList =>
    [...ofMonth(askedMonth), ...ofMonth(ANY_MONTH)].filter(
      ({ start_date, end_date }) => start_date.startsWith(askedMonth) || end_date?.startsWith(askedMonth),
    ),
  () => askedMonth,
);

/** Every event that starts or ends in a month (`YYYY-MM`), whoever may see it: the same list while none changes. */
export function eventsDatedIn(month: string): EventList {
  askedMonth = month;
  return datedInAskedMonth();
}
