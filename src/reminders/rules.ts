/** Which events a reminder tells of, when, and to whom. */

import { holdsHiddenSums, readableText } from '../books/readable';
import { alertMinutesOf, beginsOn, byStartTime, isRecurring } from '../books/recurrence';
import { canUserViewEvent, canViewEvent, isDaysWork } from '../books/visibility';
import { eventsFallingOn } from '../calendar/date-index';
import { inStoredOrder } from '../core/data/row-index';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent, EmailLog, WorkspaceUser } from '../core/types';
import { addDays, daysBetween, formatDateYMD, instant, minutesOf } from '../core/values/dates';

export const morningTimeOf = (user: WorkspaceUser) => user.morning_mail_time || '08:30';
export const startTimeOf = (event: CalendarEvent) => event.start_time || '09:00';
export const timeRangeOf = (event: CalendarEvent) =>
  event.all_day ? '종일' : [startTimeOf(event), event.end_time].filter(Boolean).join(' ~ ');

const takesPart = (user: WorkspaceUser, event: CalendarEvent) =>
  event.owner_id === user.id || Boolean(event.attendees?.includes(user.id));

/** By the recipient's rights, not the sender's. Whoever is invited to a personal event hears of it. */
const mayBeTold = (user: WorkspaceUser, event: CalendarEvent) =>
  (event.scope === 'shared' || takesPart(user, event)) &&
  canUserViewEvent({ ...event, scope: 'shared' }, user);

/** In the order of the day, as it is worked through. */
export const briefingEventsOf = (user: WorkspaceUser, day: string) =>
  eventsFallingOn(day)
    .filter((event) => isDaysWork(event) && mayBeTold(user, event))
    .sort((a, b) => byStartTime(a, b, '') || inStoredOrder(a, b));

export const alertRecipientsOf = (event: CalendarEvent, users: readonly WorkspaceUser[]) =>
  users.filter(
    (user) =>
      user.email && user.pre_alert_mail_enabled !== false && takesPart(user, event) && mayBeTold(user, event),
  );

const minutesSinceMidnight = (at: Date) =>
  at.getHours() * 60 + at.getMinutes() + (at.getSeconds() + at.getMilliseconds() / 1000) / 60;
const minutesUntilDay = (day: string, at: Date) =>
  daysBetween(formatDateYMD(at), day) * 1440 - minutesSinceMidnight(at);

export const minutesUntilStart = (event: CalendarEvent, day: string, at: Date) =>
  minutesUntilDay(day, at) + minutesOf(startTimeOf(event));

export interface DueAlert {
  event: CalendarEvent;
  /** On which the work begins. */
  day: string;
  /** How long before the start the alert was wanted. */
  minutes: number;
  /** How long before the start it is now. */
  left: number;
}

/** An alert that comes at its time says the time that was chosen. */
const ON_TIME_MINUTES = 2;

/** "30분", "1시간" or "하루", as the event's form offers it. A late alert says what is left: "7시간 30분". */
export function leadTime({ minutes, left }: Pick<DueAlert, 'minutes' | 'left'>): string {
  const shown = minutes - left <= ON_TIME_MINUTES ? minutes : left;
  if (shown >= 1440) return '하루';
  const parts = [Math.floor(shown / 60), shown % 60].map(
    (count, at) => count && `${count}${['시간', '분'][at]}`,
  );
  return parts.filter(Boolean).join(' ');
}

/**
 * The alerts of all members' events whose time has come while the work is still ahead: of several for one start the last.
 * A PC that was off or asleep at the time finds them later, so whoever tells of one looks up whether it was told already.
 */
export function findDueAlerts(at: Date): DueAlert[] {
  const due: DueAlert[] = [];
  const today = formatDateYMD(at);
  for (const day of [today, addDays(today, 1)]) {
    const untilDay = minutesUntilDay(day, at);
    for (const event of eventsFallingOn(day)) {
      if (event.is_deleted || event.is_done) continue;
      const left = Math.round(untilDay + minutesOf(startTimeOf(event)));
      if (left <= 0 || !beginsOn(event, day)) continue;
      // Nobody has missed an alert from before the event was entered.
      const known = left + Math.round((at.getTime() - instant(event.created_at)) / 60_000);
      const passed = alertMinutesOf(event).filter((minutes) => left <= minutes && minutes <= known);
      if (passed.length && isDaysWork(event)) due.push({ event, day, minutes: Math.min(...passed), left });
    }
  }
  return due;
}

/** The last alert of a piece of work: for which start, and how long before. */
export interface ToldAlert {
  /** "2026-03-10 09:00" */
  start: string;
  minutes: number;
}

export const toldBy = ({ event, day, minutes }: DueAlert): ToldAlert => ({
  start: `${day} ${startTimeOf(event)}`,
  minutes,
});

/** A start that has moved since is told again. */
export const isTold = (last: ToldAlert | undefined, alert: DueAlert): boolean =>
  last !== undefined && last.start === toldBy(alert).start && last.minutes <= alert.minutes;

/** Each visit of a series is work of its own. */
export const workOf = ({ event, day }: Pick<DueAlert, 'event' | 'day'>) =>
  isRecurring(event) ? `${event.id} ${day}` : event.id;

function eventsToldOf({ mail_type, event_id, recipient_user_id, target_date }: EmailLog): CalendarEvent[] {
  const event = findRow('cal_events', event_id);
  if (event) return [event];
  const recipient = mail_type === 'morning_briefing' && findRow('cal_users', recipient_user_id);
  return recipient && target_date ? briefingEventsOf(recipient, target_date) : [];
}

/** The log is open to every member; a colleague's reminder must not show what the calendar hides from them. */
const holdsHiddenEvents = (mail: EmailLog) =>
  mail.recipient_user_id !== state.currentUser?.id &&
  eventsToldOf(mail).some((event) => !canViewEvent({ ...event, is_deleted: false }));

/** Nor the prices that only its recipient may read. */
export const holdsHiddenWords = (mail: EmailLog) =>
  holdsHiddenEvents(mail) ||
  (mail.recipient_user_id !== state.currentUser?.id && eventsToldOf(mail).some(holdsHiddenSums));

/** An alert's subject names its event. */
export const visibleSubject = (mail: EmailLog) =>
  mail.event_id && holdsHiddenEvents(mail) ? '🔒 비공개 일정 알림' : readableText(mail.subject ?? '');
