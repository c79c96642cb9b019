/*
 * Builds a whole event record from a few given fields, reading the current user and workspace from
 * `state` when it is called. It only returns the object; storing it is left to the caller.
 */
import { state } from '../state';
import type { CalendarEvent } from '../types';
import { now, today } from '../values/dates';
import { isValidUuidStr, uuid } from '../values/ids';

/** A shared, all-day event of the current user that doesn't repeat, with these fields over the defaults. */
export function newEvent(fields: Partial<CalendarEvent> & { title: string }): CalendarEvent {
  const user = state.currentUser;
  // Without a valid UUID the owner is null and `attendees` is empty, though `owner_name` still
  // carries the user's name.
  const ownerId = user && isValidUuidStr(user.id) ? user.id : null;
  const day = fields.start_date || today();
  const moment = now();
  // `fields` is spread last, so whatever the caller gives wins; `start_date` '2026-12-01' alone
  // also sets `end_date`, for one day.
  return {
    id: uuid(),
    workspace_id: state.workspaceId,
    description: '',
    scope: 'shared',
    start_date: day,
    end_date: day,
    start_time: '09:00',
    end_time: '10:00',
    all_day: true,
    owner_id: ownerId,
    owner_name: user?.name ?? '관리자',
    attendees: ownerId ? [ownerId] : [],
    recurrence_type: 'none',
    recurrence_interval: 1,
    recurrence_days: [],
    recurrence_until: null,
    excluded_dates: [],
    alert_minutes_before: [30],
    email_alert_enabled: false,
    pc_alert_enabled: true,
    is_done: false,
    is_starred: false,
    show_dday: false,
    is_deleted: false,
    created_at: moment,
    updated_at: moment,
    ...fields,
  };
}
