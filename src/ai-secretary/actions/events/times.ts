/** Times of day, as events hold them. */

import type { CalendarEvent } from '../../../core/types';

/** An hour later, on the same day. */
export function endOf(time: string): string {
  const [hour = '09', minute = '00'] = time.split(':');
  return `${String(Math.min(23, Number(hour) + 1)).padStart(2, '0')}:${minute}`;
}

export const timeOf = ({ all_day, start_time }: CalendarEvent) =>
  all_day || !start_time ? '종일' : start_time;
