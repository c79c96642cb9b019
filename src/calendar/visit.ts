import { fallsOn, isRecurring, nextOccurrence, occurrenceOn } from '../books/recurrence';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { today } from '../core/values/dates';

/**
 * A repeating job as it takes place on the day that its user means: the one that was clicked, else the selected day,
 * else the next one. Any other event as it is.
 */
export function visitOf(event: CalendarEvent, clicked?: string | null): CalendarEvent {
  if (!isRecurring(event)) return event;
  const day = [clicked, state.selectedDate].find((day) => day && fallsOn(event, day));
  return occurrenceOn(event, day || nextOccurrence(event, today()) || event.start_date);
}
