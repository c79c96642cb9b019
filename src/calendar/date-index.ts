/** Finds the events of a day or a month without walking through all of them. */

import { byDisplayOrder, fallsOn, isRecurring } from '../books/recurrence';
import { searchTest, shownOn } from '../books/search';
import { isKeptOffCalendar, isVisible, viewerKey } from '../books/visibility';
import { command } from '../core/command';
import { type EventList, eventsBy, perInputs } from '../core/data/event-views';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { addMonths, lastDayOf } from '../core/values/dates';

/** The events that may fall on any month: recurring ones, and those of very many months. */
const ANY_MONTH = '';
const MOST_MONTHS = 36;

const isOneDay = ({ start_date: start, end_date: end }: CalendarEvent) => !end || end === start;

/** Its day (`YYYY-MM-DD`), or the months (`YYYY-MM`) of an event over several days. */
function placesOf(event: CalendarEvent): string | string[] | undefined {
  if (!event.start_date) return undefined;
  if (isRecurring(event)) return ANY_MONTH;
  if (isOneDay(event)) return event.start_date.slice(0, 10);
  const months = [event.start_date.slice(0, 7)];
  const last = event.end_date!.slice(0, 7);
  while (months.at(-1)! < last) {
    if (months.length > MOST_MONTHS) return ANY_MONTH;
    months.push(addMonths(months.at(-1)!, 1));
  }
  return months;
}

const eventsAt = eventsBy(placesOf);

/** What may fall on a day: the events of that day alone, and the rest. */
const partsOf = (date: string) => [eventsAt(date), eventsAt(date.slice(0, 7)), eventsAt(ANY_MONTH)] as const;

const underFilter = perInputs<string, EventList>();
const found = perInputs<string, EventList>();

/** A letter in the search box changes nothing of it. */
function eventsUnderFilter(date: string, viewer: string): EventList {
  const [ofDay, ofMonth, recurring] = partsOf(date);
  return underFilter(date, [ofDay, ofMonth, recurring, viewer, state.scopeFilter], () =>
    shownOn(date, ofDay, [...ofMonth, ...recurring]).sort(byDisplayOrder),
  );
}

/** As `getEventsForDate`: the same list until one of the day's events or the filter changes. Not to be changed. */
export function shownEventsOf(date: string): EventList {
  const viewer = viewerKey();
  const events = eventsUnderFilter(date, viewer);
  const { searchQuery: text, chosenKind } = state;
  return text
    ? found(date, [events, viewer, text, chosenKind], () => events.filter(searchTest(text)))
    : events;
}

/** The events shown on a day under the present filter and search text, in display order. */
export const getEventsForDate = command('getEventsForDate', (date: string) => [...shownEventsOf(date)]);

/** All that may fall on a day, and some that don't. */
const eventsNear = (date: string): CalendarEvent[] => partsOf(date).flat();

/** Every event of a day, whoever may see it and whatever the filter; deleted ones too. */
export const eventsFallingOn = (date: string): CalendarEvent[] =>
  eventsNear(date).filter((event) => fallsOn(event, date));

/** All that the user may see of a day, whatever the month is searched or filtered for. */
export const wholeDayOf = (date: string): CalendarEvent[] =>
  eventsFallingOn(date)
    .filter((event) => isVisible(event) && !isKeptOffCalendar(event))
    .sort(byDisplayOrder);

export const daysIn = (month: string) =>
  Array.from(
    { length: Number(lastDayOf(month).slice(8)) },
    (_, at) => `${month}-${String(at + 1).padStart(2, '0')}`,
  );

const inView = perInputs<string, EventList>();

/** What the calendar shows in a month (`YYYY-MM`) when nothing is searched for, each event once. */
export function eventsShownIn(month: string): EventList {
  const viewer = viewerKey();
  const days = daysIn(month).map((day) => eventsUnderFilter(day, viewer));
  return inView(month, days, () => [...new Set(days.flat())]);
}

const dated = perInputs<string, EventList>();

/** Every event that starts or ends in a month (`YYYY-MM`), whoever may see it: the same list while none changes. */
export function eventsDatedIn(month: string): EventList {
  const days = daysIn(month).map((day) => eventsAt(day));
  const others = [eventsAt(month), eventsAt(ANY_MONTH)];
  const isDated = ({ start_date, end_date }: CalendarEvent) =>
    start_date.startsWith(month) || end_date?.startsWith(month);
  return dated(month, [...days, ...others], () => [...days.flat(), ...others.flat().filter(isDated)]);
}

/** The months in which events start (`YYYY-MM`), and some more; the latest first. */
export function datedMonths(): string[] {
  const months = eventsAt.keys().map((place) => place.slice(0, 7));
  const recurring = eventsAt(ANY_MONTH).map(({ start_date }) => start_date.slice(0, 7));
  return [...new Set([...months, ...recurring])]
    .filter((month) => month !== ANY_MONTH)
    .sort()
    .reverse();
}
