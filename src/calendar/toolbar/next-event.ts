import { beginsOn } from '../../books/recurrence';
import type { CalendarEvent } from '../../core/types';
import { formatDateYMD } from '../../core/values/dates';

/** An event stays in the bar for this long after its start. */
const RUNNING_MINUTES = 15;

export interface NextEvent {
  event: CalendarEvent;
  start: string;
  /** Until the start; 0 or less while it runs. */
  minutes: number;
}

/** Of a day's open, timed events that begin on it the one that has just started, else the soonest. */
export function findNextEvent(events: readonly CalendarEvent[], now: Date): NextEvent | undefined {
  let next: NextEvent | undefined;
  for (const event of events) {
    if (event.is_done || event.all_day || !beginsOn(event, formatDateYMD(now))) continue;
    const start = event.start_time || '09:00';
    const [hour = Number.NaN, minute = Number.NaN] = start.split(':').map(Number);
    const minutes = (hour - now.getHours()) * 60 + minute - now.getMinutes();
    if (minutes >= -RUNNING_MINUTES && (!next || minutes < next.minutes)) next = { event, start, minutes };
  }
  return next;
}
