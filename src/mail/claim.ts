/** One attempt on one row. Only the copy that holds the cloud's claim sends a mail or changes its row. */
import type { Failure, Outcome } from '../../main/channels';
import { commitRows, findRow, removeRows } from '../core/data/rows';
import { state } from '../core/state';
import { claimEmailLog, cloud, messageOf } from '../core/sync';
import { applyIncomingAuxLogDelta } from '../core/sync/realtime';
import type { EmailLog } from '../core/types';
import { finishBeforeLeaving } from '../core/user/work-under-way';
import { now } from '../core/values/dates';
import { attemptsOf, isSuperfluous, MAILS, retryTimeAfter } from './log';

const UNCONFIRMED = ' (메일이 이미 전달되었을 수 있어 자동으로 다시 보내지 않습니다)';

/** It was handed over, and the line broke before the answer. */
export const mayHaveArrived = (mail: EmailLog | undefined) =>
  mail?.status === 'failed' && Boolean(mail.last_error?.endsWith(UNCONFIRMED));

const running = new Set<string>();

export const isBeingSentHere = (id: string) => running.has(id);

/** Fetches the cloud's rows of a key, also those older than the newest that a reload brings. */
export async function fetchMailsOfKey(key: string | undefined): Promise<void> {
  if (!cloud.scoped || !key) return;
  const asked = cloud.scoped.from(MAILS).select('*').eq('dedupe_key', key);
  const { data, error } = await finishBeforeLeaving(Promise.resolve(asked));
  if (error) console.warn('Mail lookup warning:', messageOf(error));
  for (const row of data ?? []) applyIncomingAuxLogDelta('email', { eventType: 'UPDATE', new: row, old: {} });
}

export async function dropSuperfluousMails(): Promise<void> {
  const ids = state.emailLogs.filter(isSuperfluous).map(({ id }) => id);
  await removeRows(MAILS, ids);
}

async function claim(id: string): Promise<EmailLog | undefined> {
  const key = findRow(MAILS, id)?.dedupe_key;
  try {
    if (await claimEmailLog(id)) return findRow(MAILS, id);
    await fetchMailsOfKey(key);
    await dropSuperfluousMails();
  } catch (error) {
    console.warn('Mail claim warning:', messageOf(error));
  }
  return undefined;
}

/** Writes to the claimed row, and brings it back if a reload has cut it off the list meanwhile. */
export type UpdateMail = (fields: Partial<EmailLog>) => Promise<unknown>;

/** Runs `work` if this copy gets the row; undefined when another has it or the cloud can't be asked. */
export const withClaim = <T>(
  id: string,
  work: (mail: EmailLog, update: UpdateMail) => Promise<T>,
): Promise<T | undefined> => finishBeforeLeaving(claimAndWork(id, work));

async function claimAndWork<T>(
  id: string,
  work: (mail: EmailLog, update: UpdateMail) => Promise<T>,
): Promise<T | undefined> {
  if (running.has(id)) return undefined;
  running.add(id);
  try {
    const claimed = await claim(id);
    if (!claimed) return undefined;
    let mail = { ...claimed, workspace_id: state.workspaceId };
    return await work(claimed, (fields) => {
      mail = { ...mail, ...fields };
      return commitRows({ [MAILS]: [mail] });
    });
  } finally {
    running.delete(id);
  }
}

/** A bridge call that breaks off is a refusal like any other. */
export const answerOf = <Extra>(send: () => Promise<Outcome<Extra>>): Promise<Outcome<Extra>> =>
  send().catch((error) => ({ ok: false, error: messageOf(error) }));

export const acceptedFields = (): Partial<EmailLog> => ({ status: 'sent', sent_at: now(), last_error: '' });

/** For the row whose latest attempt was refused. One that may have arrived gets no further automatic attempt. */
export function refusedFields(mail: EmailLog, { error, maybeSent }: Failure, fallback: string) {
  return {
    last_error: `${error || fallback}${maybeSent ? UNCONFIRMED : ''}`,
    next_retry_at: retryTimeAfter(attemptsOf(mail), mail.created_at),
    ...(maybeSent && { max_attempts: attemptsOf(mail) }),
  };
}
