/** Which alerts have been told of already, on this PC and by mail. */

import { isRecurring } from '../books/recurrence';
import { readLocalJson, writeLocal } from '../core/device/local-storage';
import { state } from '../core/state';
import type { EmailLog } from '../core/types';
import { addDays, instant, today } from '../core/values/dates';
import { type DueAlert, isTold, type ToldAlert, toldBy, workOf } from './rules';

const SHOWN = 'zodaz_alerts_shown_v1';
const shownAlerts = () => readLocalJson<Record<string, ToldAlert>>(SHOWN) ?? {};

export const isShownHere = (alert: DueAlert) => isTold(shownAlerts()[workOf(alert)], alert);

export function rememberShown(alert: DueAlert): void {
  const present = Object.entries(shownAlerts()).filter(([, { start }]) => start >= addDays(today(), -1));
  writeLocal(SHOWN, JSON.stringify({ ...Object.fromEntries(present), [workOf(alert)]: toldBy(alert) }));
}

/** The start that an alert's mail names, at the end of its subject. */
export const timeInSubject = ({ subject }: EmailLog) => /\((\d\d:\d\d)\)$/.exec(subject ?? '')?.[1];

/** How long before the start the alert was wanted. */
export const minutesInKey = ({ dedupe_key }: EmailLog) => Number(/_(\d+)M_/.exec(dedupe_key ?? '')?.[1] ?? 0);

/** The last alert that this member got of the work. */
export function lastMailed(alert: DueAlert, userId: string): ToldAlert | undefined {
  const isOfWork = ({ mail_type, event_id, recipient_user_id, target_date }: EmailLog) =>
    mail_type === 'pre_event_alert' &&
    event_id === alert.event.id &&
    recipient_user_id === userId &&
    (!isRecurring(alert.event) || target_date === alert.day);
  const [mail] = state.emailLogs
    .filter(isOfWork)
    .sort((a, b) => instant(b.created_at) - instant(a.created_at));
  return (
    mail && {
      start: `${mail.target_date} ${timeInSubject(mail)}`,
      minutes: minutesInKey(mail),
    }
  );
}
