/** Which events a reminder tells of, when, and to whom. */

import { holdsHiddenSums, readableText } from '../books/readable';
import { alertMinutesOf, byStartTime } from '../books/recurrence';
import { canUserViewEvent, canViewEvent, isDaysWork } from '../books/visibility';
import { eventsFallingOn } from '../calendar/date-index';
import { inStoredOrder } from '../core/data/row-index';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent, EmailLog, WorkspaceUser } from '../core/types';
import { addDays, daysBetween, formatDateYMD } from '../core/values/dates';

/** An alert stays due for so many minutes after its time, which spans several ticks. */
const ALERT_WINDOW_MINUTES = 2;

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

const minutesOfDay = (time: string) => Number(time.slice(0, -3)) * 60 + Number(time.slice(-2));
const minutesSinceMidnight = (at: Date) =>
  at.getHours() * 60 + at.getMinutes() + (at.getSeconds() + at.getMilliseconds() / 1000) / 60;
const minutesUntilDay = (day: string, at: Date) =>
  daysBetween(formatDateYMD(at), day) * 1440 - minutesSinceMidnight(at);

export const minutesUntilStart = (event: CalendarEvent, day: string, at: Date) =>
  minutesUntilDay(day, at) + minutesOfDay(startTimeOf(event));

/** "30분", "1시간" or "하루", as the event's form offers it. */
export const leadTime = (minutes: number) =>
  minutes >= 1440 ? '하루' : minutes === 60 ? '1시간' : `${minutes}분`;

export interface DueAlert {
  event: CalendarEvent;
  /** The day of the occurrence. */
  day: string;
  minutes: number;
}

/** The alerts of all members' events that are due at this moment. */
export function findDueAlerts(at: Date): DueAlert[] {
  const due: DueAlert[] = [];
  const today = formatDateYMD(at);
  for (const day of [today, addDays(today, 1)]) {
    const untilDay = minutesUntilDay(day, at);
    for (const event of eventsFallingOn(day)) {
      if (event.is_deleted || event.is_done || event.all_day) continue;
      const left = Math.round(untilDay + minutesOfDay(startTimeOf(event)));
      if (left < 0) continue;
      for (const minutes of alertMinutesOf(event)) {
        const isDue = left <= minutes && left >= minutes - ALERT_WINDOW_MINUTES;
        if (isDue && isDaysWork(event)) due.push({ event, day, minutes });
      }
    }
  }
  return due;
}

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
