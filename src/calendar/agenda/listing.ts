/** The events that the agenda lists. */

import { canViewEvent, isKeptOffCalendar, isRecurring, viewerKey } from '../../books/event-rules';
import { derived } from '../../core/derived';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';

const FILTERS = {
  all: () => true,
  recurring: isRecurring,
  shared: ({ scope }: CalendarEvent) => scope === 'shared',
  personal: ({ scope }: CalendarEvent) => scope === 'personal',
};
export type AgendaFilter = keyof typeof FILTERS;

function latestFirst(a: CalendarEvent, b: CalendarEvent): number {
  const [dayA, dayB] = [a.start_date || '', b.start_date || ''];
  if (dayA === dayB) return 0;
  return dayA > dayB ? -1 : 1;
}

const viewableEvents = derived(
  ['cal_events'],
  () => state.events.filter((event) => canViewEvent(event) && !isKeptOffCalendar(event)).sort(latestFirst),
  viewerKey,
);

export const agendaEvents = (filter: AgendaFilter) => viewableEvents().filter(FILTERS[filter]);
