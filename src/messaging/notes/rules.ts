/** Short notes between members. Every note is on every device; these rules decide whose screen shows it. */
import { isOnBoard } from '../../calendar/trash/put-away';
import { derived } from '../../core/data/derived';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { isLoggedOut } from '../../people/device-user';
import { memberKey } from '../members/identity';
import { ALL, ALL_MEMBERS, byTime, isBetweenMeAndAnother, isReadByMe, parseDmMeta } from '../members/message';

/** Whether a note goes to everybody. */
export function isForAll(memo: Memo): boolean {
  const { toId, toName } = parseDmMeta(memo);
  return toId === ALL || toName === ALL_MEMBERS || toName === '전체';
}

/** Also of a note that was put away. Without a login, a device belongs to no member. */
export const isMyNote = (memo: Memo) => !isLoggedOut() && (isForAll(memo) || isBetweenMeAndAnother(memo));

export const isDmVisibleToMe = (memo: Memo) => memo.scope === 'dm' && isOnBoard(memo) && isMyNote(memo);

export const isDmUnreadForMe = (memo: Memo) => isDmVisibleToMe(memo) && !isReadByMe(memo);

/** This member's notes: the unread ones first, the newest before the older. */
export const notes = derived(
  ['cal_memos'],
  () => {
    const visible = state.memos.filter(isDmVisibleToMe).sort((a, b) => byTime(b, a));
    const unread = visible.filter((memo) => !isReadByMe(memo));
    return { all: [...unread, ...visible.filter((memo) => !unread.includes(memo))], unread };
  },
  memberKey,
);
