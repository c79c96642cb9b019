/** The queue of reminder mails: every mail is a row first, then gets up to three attempts. */
import { beginsOn } from '../books/recurrence';
import { command } from '../core/command';
import { addRow, findRow } from '../core/data/rows';
import { readLocalJson, writeLocal } from '../core/device/local-storage';
import { isDesktop } from '../core/host';
import { state } from '../core/state';
import { showNews, showToast, type ToastKind } from '../core/toast';
import type { EmailLog } from '../core/types';
import { activeUsers } from '../core/user/roles';
import { today } from '../core/values/dates';
import { getMailAccount } from '../mail/account';
import {
  acceptedFields,
  answerOf,
  isBeingSentHere,
  mayHaveArrived,
  refusedFields,
  type UpdateMail,
  withClaim,
} from '../mail/claim';
import {
  attemptsOf,
  getMailLog,
  hasAttemptsLeft,
  isAbandoned,
  isRetryTime,
  isStatementMail,
  isSuperfluous,
  MAILS,
  type MailRequest,
  type MailType,
  mailOfKey,
  minutesSince,
  newMail,
  retryTimeAfter,
} from '../mail/log';
import { canSendHere, isLeftToPc, isWaitingForSender, transmit, waitingText } from '../mail/transport';
import { isKeyUsed } from '../mail/used-keys';
import { minutesUntilStart, startTimeOf, visibleSubject } from './rules';
import { timeInSubject } from './told';
import { withPresentWords } from './words';

export interface SendResult {
  ok: boolean;
  error?: string;
  deduplicated?: true;
  skipped?: true;
  reason?: 'NO_EMAIL';
}

/** For this long only the copy that queued the row makes the first attempt. */
const TAKE_OVER_MINUTES = 2;
/** An alert for an event's very start still gets its retries. */
const LATE_ALERT_MINUTES = 10;

const NOT_CLAIMED =
  '다른 PC에서 발송 중이거나 클라우드에 연결되어 있지 않습니다. 잠시 후 발송 상태를 확인해 주세요.';
const OUTDATED = '알림 시각이 지나 자동 발송하지 않았습니다.';
const BROKEN_OFF = '발송 도중 프로그램이 종료되었습니다.';
const NOT_A_MEMBER =
  '수신 주소가 직원 명단에 없어 발송하지 않았습니다. [직원·권한] 탭의 이메일을 확인해 주세요.';
const NOT_THEIRS = '받는 직원이 더 이상 볼 수 없는 일정이라 발송하지 않았습니다.';

async function leaveWaiting(update: UpdateMail, attempts: number): Promise<SendResult> {
  const error = waitingText();
  await update({
    status: 'pending',
    attempt_count: attempts,
    last_error: error,
    next_retry_at: retryTimeAfter(1),
  });
  return { ok: false, error };
}

const addressOf = (text: string | undefined) => text?.trim().toLowerCase() ?? '';

/** Every device can add rows to the log, so the queue writes to members only, and to this PC's own account. */
function isForMember({ recipient_email }: EmailLog): boolean {
  const address = addressOf(recipient_email);
  const known = [getMailAccount().user, ...activeUsers().map(({ email }) => email)];
  return address !== '' && known.some((own) => addressOf(own) === address);
}

const BY_ITSELF: Partial<Record<MailType, string>> = {
  morning_briefing: '아침 브리핑',
  pre_event_alert: '일정 알림',
};
const TOLD = 'zodaz_reminder_mails_told';

/** The first of a day stands for all: each member gets one each morning, and one before each job. */
function tellOfFirstToday(topic: string, message: string, kind: ToastKind): void {
  const told = readLocalJson<Record<string, string>>(TOLD) ?? {};
  if (told[topic] === today()) return;
  writeLocal(TOLD, JSON.stringify({ ...told, [topic]: today() }));
  showNews(`mail ${topic}`, message, kind);
}

/** `attemptsBefore` is given where a user asked for the mail, and waits for the answer. */
async function send(claimed: EmailLog, update: UpdateMail, attemptsBefore?: number): Promise<SendResult> {
  const present = withPresentWords(claimed);
  if (!present || !isForMember(claimed)) {
    const error = present ? NOT_A_MEMBER : NOT_THEIRS;
    await update({ status: 'failed', last_error: error });
    return { ok: false, error };
  }
  const attempts = attemptsBefore ?? attemptsOf(claimed);
  if (!canSendHere()) return leaveWaiting(update, attempts);
  const { subject, body_html } = present;
  const begun = { subject, body_html, status: 'sending', attempt_count: attempts + 1 } as const;
  const mail = { ...claimed, ...begun };
  await update(begun);
  const name = attemptsBefore === undefined && BY_ITSELF[mail.mail_type as MailType];
  const answer = await answerOf(() => transmit(mail));
  if (answer.ok) {
    const about = isDesktop() ? `: ${visibleSubject(mail)}` : '';
    if (name) tellOfFirstToday(name, `✉️ 오늘의 ${name} 메일을 보냈습니다.`, 'success');
    else showToast(`✉️ [${mail.recipient_name}] 메일 발송 완료${about}`, 'success');
    await update(acceptedFields());
    return { ok: true };
  }
  if (!isDesktop()) {
    console.warn('Mail web hook warning:', answer.error);
    return leaveWaiting(update, attempts);
  }
  const refused = refusedFields(mail, answer, 'SMTP 발송 실패');
  // Whoever tests the account reads the answer at once; a later copy would tell nothing.
  const isRepeated = mail.mail_type !== 'manual_test' && hasAttemptsLeft({ ...mail, ...refused });
  await update({ ...refused, status: isRepeated ? 'pending' : 'failed' });
  if (name && !isRepeated) {
    const advice = '[환경·메일 설정]에서 메일 계정을 확인해 주세요.';
    tellOfFirstToday(
      'failed',
      `✉️ ${name} 메일을 보내지 못했습니다. ${advice} (${refused.last_error})`,
      'error',
    );
  }
  return { ok: false, error: refused.last_error };
}

/** One attempt. `attemptsBefore` lets a retry by hand start from a lower count. */
const attemptSendEmailLog = command(
  'attemptSendEmailLog',
  async (given: EmailLog | undefined, attemptsBefore?: number): Promise<SendResult> => {
    const mail = findRow(MAILS, given?.id);
    if (!mail || mail.status === 'sent') return { ok: true };
    const result = await withClaim(mail.id, (claimed, update) => send(claimed, update, attemptsBefore));
    if (result) return result;
    const isSent = mailOfKey(mail.dedupe_key)?.status === 'sent';
    return isSent ? { ok: true, deduplicated: true } : { ok: false, error: NOT_CLAIMED };
  },
);

export const enqueueAndDispatchEmail = command(
  'enqueueAndDispatchEmail',
  async (request: MailRequest & { forceDuplicate?: boolean }): Promise<SendResult> => {
    const { dedupeKey, user, forceDuplicate } = request;
    if (!user?.email?.trim()) {
      const advice = '[직원·권한] 탭에서 이메일을 입력해 주세요.';
      if (forceDuplicate)
        showToast(`${user?.name || '직원'}님의 이메일 주소가 등록되지 않았습니다. ${advice}`, 'warn');
      return { ok: false, skipped: true, reason: 'NO_EMAIL' };
    }
    const isUsed = isKeyUsed(dedupeKey);
    if (isUsed && !forceDuplicate) return { ok: true, deduplicated: true };
    const mail = newMail({ ...request, dedupeKey: isUsed ? `${dedupeKey}_MANUAL_${Date.now()}` : dedupeKey });
    // The row is in the list before the first wait, so an overlapping tick finds its key.
    if (!canSendHere()) {
      await addRow(MAILS, { ...mail, last_error: waitingText() });
      return { ok: false, error: waitingText() };
    }
    void addRow(MAILS, mail);
    return attemptSendEmailLog(mail, forceDuplicate ? 0 : undefined);
  },
);

/** What waits for a PC hasn't failed. */
export function tellUnsent(failure: string, error: string | undefined): void {
  if (isLeftToPc(error)) showToast(`⏳ ${error}`, 'info');
  else showToast(failure, 'error');
}

export const canRetry = (mail: EmailLog) => mail.status !== 'sent' && !isStatementMail(mail);

/** A retry by hand uses up no attempt. */
export const retrySingleEmail = command('retrySingleEmail', async (id: string): Promise<void> => {
  const mail = findRow(MAILS, id);
  if (!mail || !canRetry(mail)) return;
  const { ok, error } = await attemptSendEmailLog(mail, Math.max(0, (mail.attempt_count ?? 1) - 1));
  if (!ok) tellUnsent(`재전송 실패: ${error || 'SMTP 설정을 확인하세요.'}`, error);
});

const WAYS_FOR_STATEMENTS: Partial<Record<MailType, string>> = {
  statement_auto: ' 실패한 예약 거래명세표는 [⚡ 지금 예약 점검]을 눌러 다시 보내 주세요.',
  statement_batch: ' 일괄발송에서 실패한 거래명세표는 [메일 일괄발송]에서 다시 보내 주세요.',
};
/** Where the failed ones, which go out only with their PDF, are sent again. */
function wayForStatements(): string {
  const failed = new Set(
    state.emailLogs.map((mail) => mail.status === 'failed' && !mayHaveArrived(mail) && mail.mail_type),
  );
  return Object.entries(WAYS_FOR_STATEMENTS)
    .map(([type, way]) => (failed.has(type) ? way : ''))
    .join('');
}

/** Gives every failed or pending reminder that still tells anything its three attempts again. */
export async function retryAllEmails(): Promise<void> {
  const isWanted = (mail: EmailLog | undefined) =>
    mail && canRetry(mail) && mail.status !== 'sending' && !isOutdated(mail);
  const mails = getMailLog().filter(isWanted);
  if (!mails.length) showToast(`재전송할 실패/대기 메일이 없습니다.${wayForStatements()}`, 'info');
  const errors: (string | undefined)[] = [];
  for (const mail of mails) {
    if (!isWanted(findRow(MAILS, mail.id))) continue;
    const { ok, error } = await attemptSendEmailLog(mail, 0);
    if (!ok) errors.push(error);
  }
  if (errors.length) tellUnsent(`재전송 실패: ${errors[0]} (${errors.length}건)`, errors[0]);
}

/** Whether the scheduler of this copy should take the row now. */
function isDueForRetry(mail: EmailLog): boolean {
  if (mail.status === 'sent' || isStatementMail(mail) || isBeingSentHere(mail.id)) return false;
  if (mail.status !== 'pending' || !hasAttemptsLeft(mail)) return isAbandoned(mail);
  // The delay after a refusal by a web hook doesn't concern a PC.
  if (isWaitingForSender(mail)) return isDesktop() || isRetryTime(mail);
  return attemptsOf(mail) ? isRetryTime(mail) : minutesSince(mail.created_at) >= TAKE_OVER_MINUTES;
}

/** A PC that is switched on on Monday doesn't send the weekend's briefings and alerts. */
export function isOutdated(mail: EmailLog): boolean {
  const { mail_type, target_date, event_id } = mail;
  if (!target_date) return false;
  const event = mail_type === 'pre_event_alert' && findRow('cal_events', event_id);
  if (!event) return target_date < today();
  const time = timeInSubject(mail);
  // Another mail tells the new time.
  const isMoved = !beginsOn(event, target_date) || (time !== undefined && time !== startTimeOf(event));
  return (
    Boolean(event.is_deleted) ||
    isMoved ||
    minutesUntilStart(event, target_date, new Date()) < -LATE_ALERT_MINUTES
  );
}

export const dueMails = () => (canSendHere() ? state.emailLogs.filter(isDueForRetry) : []);

/** The scheduler's attempt on a row, if that is still due after the attempts before it. */
export async function retryIfDue({ id }: EmailLog): Promise<void> {
  const mail = findRow(MAILS, id);
  // Another row with its key may have gone out a moment ago. The next tick drops this one.
  if (!mail || !isDueForRetry(mail) || isSuperfluous(mail)) return;
  const reason = isOutdated(mail) ? OUTDATED : !hasAttemptsLeft(mail) && BROKEN_OFF;
  if (reason) await withClaim(id, (_, update) => update({ status: 'failed', last_error: reason }));
  else await attemptSendEmailLog(mail);
}
