/** Deleted post-its, and notes that were put away, wait in the trash for 30 days. */

import { DELETED_CARD_SCOPE } from '../../books/party/deleted-cards';
import { SUPPLIER_MEMO_SCOPE } from '../../books/profile';
import { isOwnedByMe } from '../../books/visibility';
import { command } from '../../core/command';
import { changeRows, findRow, removeRows, type SaveOutcome } from '../../core/data/rows';
import { slot } from '../../core/slot';
import { state } from '../../core/state';
import { isClockConfirmed } from '../../core/sync/transfer/clock';
import type { Memo } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { formatDateYMD, instant } from '../../core/values/dates';
import { MEMO_ARCHIVE_RETENTION_MS, placeOf, putNotes } from './put-away';

const DAY_MS = 86_400_000;

/** Whether a note was sent or received by this member. */
export const isMyNote = slot<(memo: Memo) => boolean>('isMyNote');

/**
 * `deleted_at` stays on the deleting device; the others see the deletion as the last update. One that came back and
 * was deleted again elsewhere still has the first deletion's time here.
 */
export const memoDeletedAt = (memo: Memo): number =>
  (!memo.is_deleted && instant(placeOf(memo)?.since)) ||
  Math.max(instant(memo.deleted_at), instant(memo.updated_at)) ||
  instant(memo.created_at) ||
  Date.now();

const remainingMs = (memo: Memo) => MEMO_ARCHIVE_RETENTION_MS - Math.max(0, Date.now() - memoDeletedAt(memo));

export const getMemoArchiveRemainInfo = command('getMemoArchiveRemainInfo', (memo: Memo) => {
  const remainDays = Math.max(0, Math.ceil(remainingMs(memo) / DAY_MS));
  return {
    remainDays,
    badgeText: remainDays <= 1 ? '⚠️ 오늘 자동삭제' : `⏳ ${remainDays}일 남음`,
    delDateStr: formatDateYMD(memoDeletedAt(memo)),
  };
});

function isInNoteArchive(note: Memo): boolean {
  const place = placeOf(note)?.place;
  if (place === 'nowhere' || !isMyNote(note)) return false;
  return note.is_deleted === true || (place === 'archive' && remainingMs(note) > 0);
}

export const canCurrentUserSeeArchivedMemo = command('canCurrentUserSeeArchivedMemo', (memo: Memo) => {
  if (memo.scope === 'dm') return isInNoteArchive(memo);
  if (!memo.is_deleted || memo.scope === 'chat') return false;
  if (memo.scope === SUPPLIER_MEMO_SCOPE) return hasFinancePermission();
  if (memo.scope === DELETED_CARD_SCOPE) return state.currentUser?.role !== 'viewer';
  return memo.scope !== 'personal' || isOwnedByMe(memo);
});

/** Back to the board, or to where its kind has its place. */
export async function takeOutOfArchive(id: string): Promise<SaveOutcome> {
  const memo = findRow('cal_memos', id);
  if (memo?.scope === 'dm' && !memo.is_deleted) return putNotes([id], 'board');
  return changeRows('cal_memos', id, { is_deleted: false, deleted_at: undefined });
}

/** Nobody deletes a note for the others. */
export async function destroyArchived(ids: readonly string[]): Promise<SaveOutcome> {
  const notes = ids.filter((id) => findRow('cal_memos', id)?.scope === 'dm');
  const others = ids.filter((id) => !notes.includes(id));
  const outcomes = await Promise.all([putNotes(notes, 'nowhere'), removeRows('cal_memos', others)]);
  return outcomes.includes('failed') ? 'failed' : outcomes[0]!;
}

/** Returns how many were deleted for good. */
export const purgeExpiredArchivedMemos = command('purgeExpiredArchivedMemos', async () => {
  if (!isClockConfirmed()) return 0;
  const isExpired = (memo: Memo) =>
    memo.is_deleted &&
    (memo.scope !== SUPPLIER_MEMO_SCOPE || hasFinancePermission()) &&
    remainingMs(memo) <= 0;
  const ids = state.memos.filter(isExpired).map(({ id }) => id);
  await removeRows('cal_memos', ids);
  return ids.length;
});
