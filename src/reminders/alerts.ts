/** The alert before an event starts: a notice on this device, and a mail to each who takes part. */

import { readable } from '../books/readable';
import { canViewEvent } from '../books/visibility';
import { playAlertChime } from '../calendar/actions/alert-chime';
import { mayLeaveForm, openEventModal } from '../calendar/event-modal/open';
import { findRow } from '../core/data/rows';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { activeUsers } from '../core/user/roles';
import { isKeyUsed } from '../mail/used-keys';
import { isPageCovered } from '../people/page-cover';
import { buildPreAlertHtml, mailedTo } from './mail-bodies';
import { enqueueAndDispatchEmail } from './queue';
import { alertRecipientsOf, type DueAlert, leadTime, startTimeOf, timeRangeOf } from './rules';

export async function showAlertNotice({ event, day, minutes }: DueAlert): Promise<void> {
  // A start that was moved after its alert is told of again.
  const key = `PC_${event.id}_${day}_${startTimeOf(event)}_${minutes}`;
  if (event.pc_alert_enabled === false || state.pcNotifiedKeys.has(key) || !canViewEvent(event)) return;
  state.pcNotifiedKeys.add(key);
  playAlertChime();
  const { title } = readable(event);
  showToast(`⏰ [${leadTime(minutes)} 전 알림] ${title} (${startTimeOf(event)})`, 'info');
  await hostBridge()?.notifyNative?.({
    title: `⏰ 일정 ${leadTime(minutes)} 전 알림`,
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
}

/** Holds no time: an event whose start is moved doesn't alert again on that day. */
const alertKey = ({ event, day, minutes, user }: AlertMail) =>
  `PRE_${event.id}_${day}_${minutes}M_${user.id}`;

export function alertMailsOf(alert: DueAlert): AlertMail[] {
  if (alert.event.email_alert_enabled === false) return [];
  return alertRecipientsOf(alert.event, activeUsers())
    .map((user) => ({ ...alert, user }))
    .filter((mail) => !isKeyUsed(alertKey(mail)));
}

export function sendAlertMail(mail: AlertMail) {
  const { event, day, minutes, user } = mail;
  return enqueueAndDispatchEmail({
    dedupeKey: alertKey(mail),
    mailType: 'pre_event_alert',
    user,
    subject: `⏰ [일정 ${leadTime(minutes)} 전 알림] ${mailedTo(user, event).title} (${startTimeOf(event)})`,
    html: buildPreAlertHtml(user, event, day, minutes),
    eventId: event.id,
    targetDate: day,
  });
}
