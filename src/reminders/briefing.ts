/** The morning briefing: one mail for each member and day. */
import { command } from '../core/command';
import { findRow } from '../core/data/rows';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { activeUsers } from '../core/user/roles';
import { formatDateYMD, formatTimeHM, today } from '../core/values/dates';
import { isKeyUsed } from '../mail/used-keys';
import { enqueueAndDispatchEmail, tellUnsent } from './queue';
import { morningTimeOf } from './rules';
import { briefingWords } from './words';

/**
 * Sending files the mail under this key, and usersDueForBriefing looks for the same key. If the
 * two built it differently, a member who already has the mail would stay due.
 */
const briefingKey = (day: string, user: WorkspaceUser) => `MORNING_${day}_${user.id}`;

export const sendMorningBriefingForUser = command(
  'sendMorningBriefingForUser',
  async (userId: string | undefined, isManual = false): Promise<void> => {
    const user = findRow('cal_users', userId);
    if (!user) return;
    const day = today();
    const { ok, skipped, error } = await enqueueAndDispatchEmail({
      dedupeKey: briefingKey(day, user),
      mailType: 'morning_briefing',
      user,
      ...briefingWords(user, day),
      targetDate: day,
      forceDuplicate: isManual,
    });
    // A skipped mail is no failure. A failed one is reported only when somebody sent it by hand;
    // the automatic run stays silent.
    if (isManual && !ok && !skipped) tellUnsent(`발송 실패 (재전송 큐에 등록됨): ${error}`, error);
  },
);

/** By hand, whatever their own switch says. */
export async function sendAllMorningBriefings(): Promise<void> {
  const users = activeUsers().filter(({ email }) => email);
  if (!users.length) showToast('이메일이 등록된 직원이 없습니다.', 'warn');
  for (const { id } of users) await sendMorningBriefingForUser(id, true);
}

export function usersDueForBriefing(at: Date): WorkspaceUser[] {
  // The times are compared as text, which needs HH:MM with leading zeros on both sides: 08:55
  // comes before 09:00. There is no upper limit, so at 11:20 a member set to 09:00 is still due
  // unless today's key is used.
  const [day, time] = [formatDateYMD(at), formatTimeHM(at)];
  return activeUsers().filter(
    (user) =>
      user.email &&
      user.morning_mail_enabled !== false &&
      time >= morningTimeOf(user) &&
      !isKeyUsed(briefingKey(day, user)),
  );
}
