/** The log and its claim for mails that another feature delivers itself, such as a statement with its PDF. */
import type { Outcome } from '../../main/channels';
import { addRow, removeRows } from '../core/data/rows';
import { acceptedFields, answerOf, fetchMailsOfKey, refusedFields, withClaim } from './claim';
import {
  attemptsOf,
  contentOf,
  hasAttemptsLeft,
  hasAttemptsToday,
  isAbandoned,
  isRetryTime,
  MAILS,
  type MailRequest,
  mailOfKey,
  newMail,
} from './log';

/**
 * `due`: may be sent now. `waiting`: some copy is sending it, or the delay after a refusal is running.
 * `given-up`: no attempt is left, or the mail may have arrived; only a person sends it again.
 */
export type KeyState = 'due' | 'waiting' | 'sent' | 'given-up';

/** By this copy's list; asks nothing of the cloud. */
export function stateOfKey(key: string): KeyState {
  const mail = mailOfKey(key);
  if (!mail || mail.status === 'pending') return 'due';
  if (mail.status === 'sent') return 'sent';
  if (mail.status === 'sending' && !isAbandoned(mail)) return 'waiting';
  if (!hasAttemptsLeft(mail)) return 'given-up';
  return isRetryTime(mail) ? 'due' : 'waiting';
}

/** Also by the cloud's rows, however old. */
export async function fetchStateOfKey(key: string): Promise<KeyState> {
  if (stateOfKey(key) !== 'sent') await fetchMailsOfKey(key);
  return stateOfKey(key);
}

export type SendOnceResult<Extra> =
  | { status: 'sent'; answer: Extra }
  /** `isFinal`: no automatic attempt follows on that day. */
  | { status: 'refused'; error: string; isFinal: boolean }
  /** Nothing was sent by this call. `waiting` includes a cloud that can't be reached. */
  | { status: 'already-sent' | 'waiting' | 'given-up' };

/**
 * Calls `deliver` unless the key was sent or another copy is sending it. A key keeps one row, which is `failed`
 * between its attempts; the caller asks again until it is sent or given up. `byHand` ignores the delay and the
 * limit of attempts, never the claim.
 */
export async function sendOnce<Extra>(
  request: MailRequest,
  deliver: () => Promise<Outcome<Extra>>,
  { byHand = false } = {},
): Promise<SendOnceResult<Extra>> {
  const key = request.dedupeKey;
  const before = await fetchStateOfKey(key);
  if (before === 'sent') return { status: 'already-sent' };
  if (before !== 'due' && !byHand) return { status: before };
  if (!mailOfKey(key)) void addRow(MAILS, newMail(request));
  const result = await withClaim(
    mailOfKey(key)!.id,
    async (claimed, update): Promise<SendOnceResult<Extra>> => {
      const attempt_count = attemptsOf(claimed) + (hasAttemptsLeft(claimed) ? 1 : 0);
      await update({ ...contentOf(request), status: 'sending', attempt_count });
      const answer = await answerOf(deliver);
      if (answer.ok) {
        await update(acceptedFields());
        return { status: 'sent', answer };
      }
      const mail = { ...claimed, attempt_count };
      const refused = refusedFields(mail, answer, '발송 실패');
      await update({ ...refused, status: 'failed' });
      return {
        status: 'refused',
        error: refused.last_error,
        isFinal: !hasAttemptsToday({ ...mail, ...refused }),
      };
    },
  );
  return result ?? { status: stateOfKey(key) === 'sent' ? 'already-sent' : 'waiting' };
}

/**
 * For a person who sends while the cloud can't be asked for the claim: `sendOnce` has answered `waiting`, and by this
 * copy's list the key is still due.
 */
export async function sendUnclaimed<Extra>(
  request: MailRequest,
  deliver: () => Promise<Outcome<Extra>>,
): Promise<SendOnceResult<Extra>> {
  const answer = await answerOf(deliver);
  const waiting = mailOfKey(request.dedupeKey);
  if (waiting) void removeRows(MAILS, [waiting.id]);
  // A row of its own, as only the holder of a claim changes one.
  const mail = { ...newMail(request), dedupe_key: `${request.dedupeKey}_${Date.now()}`, attempt_count: 1 };
  if (answer.ok) {
    void addRow(MAILS, { ...mail, ...acceptedFields() });
    return { status: 'sent', answer };
  }
  const refused = refusedFields(mail, answer, '발송 실패');
  void addRow(MAILS, { ...mail, ...refused, status: 'failed' });
  return { status: 'refused', error: refused.last_error, isFinal: true };
}
