/**
 * The office chat has one room for everybody and one for each pair of members. A room is named as this device
 * sees it: `ALL`, or the other member's name (`nameInChat`).
 */
import { derived } from '../../core/data/derived';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { activeUsers } from '../../core/user/roles';
import { isLoggedOut } from '../../people/device-user';
import { getMyMemberIdentity, memberKey } from '../members/identity';
import {
  ALL,
  ALL_MEMBERS,
  byTime,
  type ChatMeta,
  isBeforeMember,
  isBetweenMeAndAnother,
  isDmFromMe,
  isReadByMe,
  parseDmMeta,
} from '../members/message';
import { readersOf } from '../members/receipts';
import { addressOf, memberNames, nameInChat } from '../members/recipients';

/** The same for both members of a pair. */
export const buildDirectChatRoomKey = (one: string, other: string) =>
  [one.trim(), other.trim()].sort().join('::');

function isGroupMessage(memo: Memo): boolean {
  const { room, toId, toName } = parseDmMeta(memo);
  return room === ALL || toId === ALL || toName === ALL_MEMBERS;
}

/** What goes to all members isn't for a device on which none is logged in: its last one may have left the firm. */
export const isChatMsgVisibleToMe = (memo: Memo) =>
  memo.scope === 'chat' &&
  !memo.is_deleted &&
  !isLoggedOut() &&
  (isGroupMessage(memo) || isBetweenMeAndAnother(memo));

/** The room in which this device shows a message. */
export function getChatPeerTargetForMsg(memo: Memo): string {
  if (isGroupMessage(memo)) return ALL;
  const { toName, toId } = parseDmMeta(memo);
  return isDmFromMe(memo) ? nameInChat(toName, toId) : nameInChat(memo.owner_name || toName, memo.owner_id);
}

export const isChatMsgUnreadForMe = (memo: Memo) => isChatMsgVisibleToMe(memo) && !isReadByMe(memo);

interface Room {
  /** The oldest first. */
  messages: readonly Memo[];
  unread: readonly Memo[];
}

const NO_MESSAGES: Room = { messages: [], unread: [] };

const rooms = derived(
  ['cal_memos', 'cal_users'],
  () => {
    const found = new Map<string, { messages: Memo[]; unread: Memo[] }>();
    for (const memo of state.memos) {
      if (!isChatMsgVisibleToMe(memo)) continue;
      const target = getChatPeerTargetForMsg(memo);
      const room = found.get(target) ?? { messages: [], unread: [] };
      found.set(target, room);
      room.messages.push(memo);
      if (!isReadByMe(memo)) room.unread.push(memo);
    }
    // New rows stand in front, and those of one moment keep their order.
    for (const { messages } of found.values()) messages.reverse().sort(byTime);
    return found as ReadonlyMap<string, Room>;
  },
  memberKey,
);

export const roomOf = (target: string): Room => rooms().get(target) ?? NO_MESSAGES;

export const unreadChatCount = () =>
  [...rooms().values()].reduce((sum, { unread }) => sum + unread.length, 0);

/** Every message that this member may see, the oldest first. */
export const allMessages = () => [...rooms().values()].flatMap(({ messages }) => messages).sort(byTime);

export function addressOfRoom(target: string): Pick<ChatMeta, 'toId' | 'toName' | 'room'> {
  const room = target === ALL ? ALL : buildDirectChatRoomKey(getMyMemberIdentity().name, target);
  return { ...addressOf(target), room };
}

/**
 * Who has read a message besides its sender, and how many members of the room haven't. A member may have several
 * devices, an earlier name, or have left: so members are counted, not readers.
 */
export function receiptOf(memo: Memo) {
  const sender = memo.owner_name?.trim() ?? '';
  const readers = readersOf(memo);
  const others = isGroupMessage(memo)
    ? memberNames().filter((name) => name !== sender)
    : [parseDmMeta(memo).toName];
  const joinedLater = activeUsers().flatMap((user) => (isBeforeMember(memo, user) ? user.name.trim() : []));
  const hasNotRead = (name: string) => !readers.includes(name) && !joinedLater.includes(name);
  const unread = others.length ? others.filter(hasNotRead).length : Number(!readers.length);
  return { readers, unread };
}
