import type { CalendarEvent } from '../core/types';
import { daysBetween, today } from '../core/values/dates';

export interface Dday {
  label: string;
  urgent: boolean;
}

/** Days to the start of an event that counts them: deadlines, and those that ask for it. */
export function ddayOf(event: CalendarEvent, from = today()): Dday | undefined {
  if (!event.show_dday && event.category !== '마감') return undefined;
  const days = daysBetween(from, event.start_date);
  if (!(days >= -7 && days <= 60)) return undefined;
  return {
    label: days === 0 ? 'D-Day' : days > 0 ? `D-${days}` : `D+${-days}`,
    urgent: days >= 0 && days <= 3 && !event.is_done,
  };
}

export const DdayBadge = ({ label, urgent }: Partial<Dday>) =>
  label ? <span class={urgent ? 'dday-badge urgent' : 'dday-badge'}>{label}</span> : null;
