/** The events that the agenda lists. */

import { isRecurring } from '../../books/recurrence';
import { canViewEvent, isKeptOffCalendar, viewerKey } from '../../books/visibility';
import { eventsWhere } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';

/**
 * Its keys make up AgendaFilter, so a new filter is added here.
 */
const FILTERS = {
  all: () => true,
  recurring: isRecurring,
  shared: ({ scope }: CalendarEvent) => scope === 'shared',
  personal: ({ scope }: CalendarEvent) => scope === 'personal',
};
export type AgendaFilter = keyof typeof FILTERS;

/**
 * Dates in the form 2026-03-10 sort correctly as text. An event without a start date counts as an
 * empty string and comes last; events of the same day compare as equal and keep their given order.
 */
function latestFirst(a: CalendarEvent, b: CalendarEvent): number {
  const [dayA, dayB] = [a.start_date || '', b.start_date || ''];
  if (dayA === dayB) return 0;
  return dayA > dayB ? -1 : 1;
}

const viewableEvents = eventsWhere((event) => canViewEvent(event) && !isKeptOffCalendar(event), {
  compare: latestFirst,
  key: viewerKey,
});

export const agendaEvents = (filter: AgendaFilter) => viewableEvents().filter(FILTERS[filter]);
