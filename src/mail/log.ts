/** The rows of the mail log, and what their state allows. */

import { derived } from '../core/data/derived';
import { state } from '../core/state';
import type { EmailLog } from '../core/types';
import { instant, now } from '../core/values/dates';
import { uuid } from '../core/values/ids';

export const MAILS = 'cal_email_logs';

const MAX_ATTEMPTS = 3;
/** A rule's statement then gets one more on each of the days on which it can be caught up. */
const MORE_DAYS = 7;
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const RETRY_MINUTES = [1, 5];
/** As in the cloud's `claim_email_log`. */
const CLAIM_MINUTES = 10;

const TYPE_LABELS = {
  morning_briefing: '🌅 아침 오늘일정 브리핑',
  pre_event_alert: '⏰ 일정 시작전 개별알림',
  manual_test: '🚀 수동/테스트 발송',
  statement_batch: '🧾 거래명세표 일괄발송',
  statement_auto: '🗓️ 거래명세표 예약자동발송',
};
export type MailType = keyof typeof TYPE_LABELS;

export const mailTypeLabel = ({ mail_type = '' }: EmailLog) =>
  Object.hasOwn(TYPE_LABELS, mail_type) ? TYPE_LABELS[mail_type as MailType] : mail_type;

/** These go out only with their PDF, which the log doesn't keep: the queue never sends one. */
export const isStatementMail = ({ mail_type }: EmailLog) =>
  mail_type === 'statement_auto' || mail_type === 'statement_batch';

export interface MailRequest {
  dedupeKey: string;
  mailType: MailType;
  /** The recipient: a member, or a party without an id. */
  user: { id?: string; name?: string; email?: string };
  subject: string;
  html: string;
  eventId?: string | null;
  targetDate?: string;
}

export const contentOf = (request: MailRequest) => ({
  recipient_user_id: request.user.id || null,
  recipient_name: request.user.name ?? '',
  recipient_email: request.user.email?.trim() ?? '',
  subject: request.subject,
  body_html: request.html,
  event_id: request.eventId ?? null,
  target_date: request.targetDate ?? '',
});

export const newMail = (request: MailRequest): EmailLog => ({
  id: uuid(),
  dedupe_key: request.dedupeKey,
  mail_type: request.mailType,
  ...contentOf(request),
  status: 'pending',
  attempt_count: 0,
  max_attempts: MAX_ATTEMPTS + (request.mailType === 'statement_auto' ? MORE_DAYS : 0),
  next_retry_at: now(),
  last_error: '',
  sent_at: null,
  created_at: now(),
});

export const attemptsOf = (mail: EmailLog) => mail.attempt_count ?? 0;
export const maxAttemptsOf = (mail: EmailLog) => mail.max_attempts ?? MAX_ATTEMPTS;
export const hasAttemptsLeft = (mail: EmailLog) => attemptsOf(mail) < maxAttemptsOf(mail);
export const hasAttemptsToday = (mail: EmailLog) => hasAttemptsLeft(mail) && attemptsOf(mail) < MAX_ATTEMPTS;
const isUntouched = (mail: EmailLog) => mail.status === 'pending' && attemptsOf(mail) === 0;
export const minutesSince = (moment: string | undefined) => (Date.now() - instant(moment)) / MINUTE;
export const isRetryTime = (mail: EmailLog) => minutesSince(mail.next_retry_at) >= 0;
/** The copy that was sending it has died. */
export const isAbandoned = (mail: EmailLog) =>
  mail.status === 'sending' && minutesSince(mail.updated_at) > CLAIM_MINUTES;

/** After the attempts of its first day, a mail waits for the next day, at the time at which it was begun. */
export function retryTimeAfter(attempt: number, begun: string = now()): string {
  const minutes = RETRY_MINUTES[attempt - 1];
  const daysSince = Math.floor((Date.now() - instant(begun)) / DAY);
  const next = minutes ? Date.now() + minutes * MINUTE : instant(begun) + (daysSince + 1) * DAY;
  return new Date(next).toISOString();
}

/** Newest first. The list itself is in the order of arrival. */
export const getMailLog = derived([MAILS], () =>
  state.emailLogs.toSorted((a, b) => instant(b.created_at) - instant(a.created_at)),
);

const RANKS = { sent: 3, sending: 2, failed: 1, pending: 0 };
const progressOf = (mail: EmailLog) => (RANKS[mail.status ?? 'pending'] ?? 0) * 100 + attemptsOf(mail);

const mailsByKey = derived([MAILS], () => {
  const byKey = new Map<string | undefined, EmailLog>();
  for (const mail of state.emailLogs) {
    const twin = byKey.get(mail.dedupe_key);
    if (!twin || progressOf(mail) > progressOf(twin)) byKey.set(mail.dedupe_key, mail);
  }
  return byKey;
});

/** The row of a key; when two devices queued it at once, the one that has come furthest. */
export const mailOfKey = (key: string | undefined) => mailsByKey().get(key);

/** Another row with its key is the one that goes out; the cloud refuses every claim of this one. */
export const isSuperfluous = (mail: EmailLog) =>
  isUntouched(mail) && Boolean(mail.dedupe_key) && !isUntouched(mailOfKey(mail.dedupe_key) ?? mail);
