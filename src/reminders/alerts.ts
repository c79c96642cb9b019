/** The alert before an event starts: a notice on this device, and a mail to each who takes part. */

import { readable } from '../books/readable';
import { canViewEvent } from '../books/visibility';
import { playAlertChime } from '../calendar/actions/bell';
import { mayLeaveForm, openEventModal } from '../calendar/event-modal/open';
import { findRow } from '../core/data/rows';
import { hostBridge } from '../core/host';
import { cloud } from '../core/sync';
import { showToast } from '../core/toast';
import type { CalendarEvent, WorkspaceUser } from '../core/types';
import { activeUsers } from '../core/user/roles';
import { isKeyUsed } from '../mail/used-keys';
import { isPageCovered } from '../people/page-cover';
import { enqueueAndDispatchEmail } from './queue';
import { alertRecipientsOf, type DueAlert, isTold, leadTime, startTimeOf, timeRangeOf } from './rules';
import { isShownHere, lastMailed, rememberShown } from './told';
import { alertWords } from './words';

export async function showAlertNotice(alert: DueAlert): Promise<void> {
  const { event } = alert;
  if (event.pc_alert_enabled === false || !canViewEvent(event) || isShownHere(alert)) return;
  rememberShown(alert);
  playAlertChime();
  const { title } = readable(event);
  showToast(`⏰ [${leadTime(alert)} 전 알림] ${title} (${startTimeOf(event)})`, 'info');
  await hostBridge()?.notifyNative?.({
    title: `⏰ 일정 ${leadTime(alert)} 전 알림`,
    // A locked screen keeps the words to itself.
    body: isPageCovered() ? timeRangeOf(event) : `${title} (${timeRangeOf(event)})`,
    eventId: event.id,
  });
}

/** A locked screen stays locked, and a job that is being written stays open. */
export function followAlertClicks(): void {
  hostBridge()?.onArrivalNotificationOpen?.(async ({ eventId }) => {
    if (!findRow('cal_events', eventId) || isPageCovered()) return;
    if (await mayLeaveForm()) openEventModal(eventId);
  });
}

interface AlertMail extends DueAlert {
  user: WorkspaceUser;
  dedupeKey: string;
}

/** All devices find the same key, so that one of them sends the mail. */
function alertKey(alert: DueAlert, { id }: WorkspaceUser): string | undefined {
  const { event, day, minutes } = alert;
  const first = `PRE_${event.id}_${day}_${minutes}M_${id}`;
  const last = lastMailed(alert, id);
  if (isTold(last, alert)) return undefined;
  if (!isKeyUsed(first)) return first;
  // The row of an earlier mail has left the log, which keeps the newest.
  if (!last) return undefined;
  let count = 2;
  while (isKeyUsed(`${first}_${count}`)) count++;
  return `${first}_${count}`;
}

/** A start that the others don't know yet would be mailed in turns with theirs. */
const isMovedHereOnly = ({ _base, start_date, start_time }: CalendarEvent) =>
  _base !== undefined &&
  ((_base as CalendarEvent).start_date !== start_date || (_base as CalendarEvent).start_time !== start_time);

export function alertMailsOf(alert: DueAlert): AlertMail[] {
  const { event } = alert;
  if (event.email_alert_enabled === false || (cloud.scoped && isMovedHereOnly(event))) return [];
  return alertRecipientsOf(event, activeUsers()).flatMap((user) => {
    const dedupeKey = alertKey(alert, user);
    return dedupeKey ? { ...alert, user, dedupeKey } : [];
  });
}

export function sendAlertMail(mail: AlertMail) {
  const { event, day, user, dedupeKey } = mail;
  return enqueueAndDispatchEmail({
    dedupeKey,
    mailType: 'pre_event_alert',
    user,
    ...alertWords(user, mail),
    eventId: event.id,
    targetDate: day,
  });
}
