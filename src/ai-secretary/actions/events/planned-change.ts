/** What an order changes of an event. */

import { withBillInStep } from '../../../books/documents/giro-bill';
import { editedTexts, readable } from '../../../books/readable';
import { datesFrom } from '../../../books/recurrence';
import { continuedFrom, presentDay, restPutOff, resumedDays } from '../../../books/rules/unfinished';
import { withWorkOfTitle } from '../../../books/titles/sale-of-title';
import { sameValue } from '../../../core/sync/merge/values';
import type { CalendarEvent } from '../../../core/types';
import { addDays, minutesOf, timeAt, today } from '../../../core/values/dates';
import { isDay, isTime } from '../../language/values';
import type { ChangedEvent, EventChange, EventOrder } from '../../types';
import { endOf } from './times';

/** As long as before, on the same day. */
function endAfterMove({ start_time, end_time, all_day }: CalendarEvent, time: string): string {
  if (all_day || !isTime(start_time) || !isTime(end_time) || end_time <= start_time) return endOf(time);
  const end = minutesOf(time) + minutesOf(end_time) - minutesOf(start_time);
  return end < 24 * 60 ? timeAt(end) : '23:59';
}

/** Nothing for an event without a time, and none past midnight. */
function shifted({ all_day, start_time }: CalendarEvent, minutes: number): string | undefined {
  const time = minutesOf(start_time ?? '') + minutes;
  if (all_day || !isTime(start_time) || time < 0 || time >= 24 * 60) return undefined;
  return timeAt(time);
}

/** What the fields of a change hold now. */
export const fieldsOf = (event: CalendarEvent, change: EventChange): EventChange => ({
  ...Object.fromEntries(Object.keys(change).map((field) => [field, event[field as keyof EventChange]])),
  // Left out, it would stay as it is on the other devices.
  ...(change.is_done !== undefined && { is_done: Boolean(event.is_done) }),
});

/** Without anything told, the order names nothing that the assistant can change. */
export function changeOf(event: CalendarEvent, order: EventOrder): { change: EventChange; told: string[] } {
  const { mode, isDone, moveDays, moveMinutes } = order;
  const newTime = moveMinutes ? shifted(event, moveMinutes) : order.newTime;
  const present = presentDay(event);
  const newDate = moveDays ? addDays(present, moveDays) : order.newDate;
  const rest = isDay(newDate) && restPutOff(event, moveDays ? addDays(today(), moveDays) : newDate);
  const newTitle = order.newTitle?.trim();
  const told: string[] = [];
  const change: EventChange = {};
  if (mode === 'complete') {
    change.is_done = isDone !== false;
    told.push(change.is_done ? '✅ 완료 처리' : '↩️ 미완료로 변경');
  }
  if (rest) {
    Object.assign(change, rest);
    told.push(`📅 남은 일: ${resumedDays({ ...event, ...rest })}`);
  } else if (isDay(newDate) && newDate !== present) {
    Object.assign(change, continuedFrom(event, present, newDate) ?? datesFrom(event, newDate));
    told.push(`📅 날짜: ${present} → ${newDate}`);
  }
  if (isTime(newTime)) {
    Object.assign(change, { start_time: newTime, end_time: endAfterMove(event, newTime), all_day: false });
    told.push(`⏰ 시각: ${newTime}`);
  }
  if (newTitle) {
    change.title = editedTexts(event, { ...readable(event), title: newTitle }).title;
    told.push(`✏️ 제목: ${newTitle}`);
  }
  return { change, told };
}

/** A bill's due date follows its day, and the work on the papers its title. */
export const eventAfter = (event: CalendarEvent, change: EventChange): CalendarEvent =>
  withWorkOfTitle(withBillInStep({ ...event, ...change }, event), event);

/** Whether nobody has changed the same again since then. */
export const isAsChanged = (event: CalendarEvent, { after }: ChangedEvent) =>
  sameValue(fieldsOf(event, after), after);
