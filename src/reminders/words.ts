/** What a reminder mail says. A mail may wait for hours, so its words are made anew when it is sent. */

import { findRow } from '../core/data/rows';
import type { EmailLog, WorkspaceUser } from '../core/types';
import { buildMorningBriefingHtml, buildPreAlertHtml, mailedTo } from './mail-bodies';
import {
  alertRecipientsOf,
  briefingEventsOf,
  type DueAlert,
  leadTime,
  minutesUntilStart,
  startTimeOf,
} from './rules';
import { minutesInKey } from './told';

interface Words {
  subject: string;
  html: string;
}

export function briefingWords(user: WorkspaceUser, day: string): Words {
  // Subject and body are made from this one list, so the number in the subject matches what the
  // body is given.
  const events = briefingEventsOf(user, day);
  return {
    subject: `[누브라 AI 비서 오늘의 일정] ${day} (${user.name}님 브리핑 - 총 ${events.length}건)`,
    html: buildMorningBriefingHtml(user, day, events),
  };
}

/**
 * The start time in brackets must stay at the very end of the subject: `timeInSubject` reads it
 * back from there, and `lastMailed` builds the alert's start from it.
 */
export const alertWords = (user: WorkspaceUser, alert: DueAlert): Words => ({
  subject: `⏰ [일정 ${leadTime(alert)} 전 알림] ${mailedTo(user, alert.event).title} (${startTimeOf(alert.event)})`,
  html: buildPreAlertHtml(user, alert),
});

function presentWords(mail: EmailLog, user: WorkspaceUser, day: string): Words | undefined {
  if (mail.mail_type === 'morning_briefing') return briefingWords(user, day);
  const event = findRow('cal_events', mail.event_id);
  // An event that is gone, or that no longer has this user among its recipients, leaves nothing to
  // say.
  if (!event || !alertRecipientsOf(event, [user]).length) return undefined;
  const queuedAt = new Date(mail.created_at ?? '');
  // Counted from when the mail was queued, not from now, and never below 1. Queued 9.7 minutes
  // before the start, it gives 10.
  const left = Math.max(1, Math.round(minutesUntilStart(event, day, queuedAt)));
  // `minutesInKey` gives 0 for a key without a lead time; then the time left stands in.
  return alertWords(user, { event, day, minutes: minutesInKey(mail) || left, left });
}

/** The mail with what its recipient may read now; nothing when that is nothing any more. */
export function withPresentWords(mail: EmailLog): EmailLog | undefined {
  const { mail_type, recipient_user_id, target_date } = mail;
  const isReminder = mail_type === 'morning_briefing' || mail_type === 'pre_event_alert';
  // Other mails, and reminders without a recipient or day, go back unchanged.
  if (!isReminder || !recipient_user_id || !target_date) return mail;
  const user = findRow('cal_users', recipient_user_id);
  const words = user && presentWords(mail, user, target_date);
  // A copy, so the logged row keeps its old words. An unknown user gives `undefined` here too.
  return words && { ...mail, subject: words.subject, body_html: words.html };
}
