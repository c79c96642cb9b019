/** Deleted post-its wait in the trash for 30 days. */

import { DELETED_CARD_SCOPE } from '../../books/party/deleted-cards';
import { SUPPLIER_MEMO_SCOPE } from '../../books/profile';
import { isOwnedByMe } from '../../books/visibility';
import { command } from '../../core/command';
import { removeRows } from '../../core/data/rows';
import { slot } from '../../core/slot';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { formatDateYMD, instant } from '../../core/values/dates';

const DAY_MS = 86_400_000;
const MEMO_ARCHIVE_RETENTION_MS = 30 * DAY_MS;

/** Whether a note was sent or received by this member. */
export const isMyNote = slot<(memo: Memo) => boolean>('isMyNote');

/**
 * `deleted_at` stays on the deleting device; the others see the deletion as the last update. One that came back and
 * was deleted again elsewhere still has the first deletion's time here.
 */
export const memoDeletedAt = (memo: Memo): number =>
  Math.max(instant(memo.deleted_at), instant(memo.updated_at)) || instant(memo.created_at) || Date.now();

const remainingMs = (memo: Memo) => MEMO_ARCHIVE_RETENTION_MS - Math.max(0, Date.now() - memoDeletedAt(memo));

export const getMemoArchiveRemainInfo = command('getMemoArchiveRemainInfo', (memo: Memo) => {
  const remainDays = Math.max(0, Math.ceil(remainingMs(memo) / DAY_MS));
  return {
    remainDays,
    badgeText: remainDays <= 1 ? '⚠️ 오늘 자동삭제' : `⏳ ${remainDays}일 남음`,
    delDateStr: formatDateYMD(memoDeletedAt(memo)),
  };
});

export const canCurrentUserSeeArchivedMemo = command('canCurrentUserSeeArchivedMemo', (memo: Memo) => {
  if (!memo.is_deleted || memo.scope === 'chat') return false;
  if (memo.scope === 'dm') return isMyNote(memo) === true;
  if (memo.scope === SUPPLIER_MEMO_SCOPE) return hasFinancePermission();
  if (memo.scope === DELETED_CARD_SCOPE) return state.currentUser?.role !== 'viewer';
  return memo.scope !== 'personal' || isOwnedByMe(memo);
});

/** Returns how many were deleted for good. */
export const purgeExpiredArchivedMemos = command('purgeExpiredArchivedMemos', async () => {
  const isExpired = (memo: Memo) =>
    memo.is_deleted &&
    (memo.scope !== SUPPLIER_MEMO_SCOPE || hasFinancePermission()) &&
    remainingMs(memo) <= 0;
  const ids = state.memos.filter(isExpired).map(({ id }) => id);
  await removeRows('cal_memos', ids);
  return ids.length;
});
