/** Writing into a room. */
import { command } from '../../../core/command';
import { removeRows } from '../../../core/data/rows';
import { state } from '../../../core/state';
import { isClockConfirmed, presentTime } from '../../../core/sync/transfer/clock';
import type { Memo } from '../../../core/types';
import { activeUsers } from '../../../core/user/roles';
import { groupBy } from '../../../core/values/groups';
import { requireLogin } from '../../../people/login-modal';
import { PICTURE_ONLY, stickerContent } from '../../members/content';
import { deliver } from '../../members/delivery';
import { pictureFor } from '../../members/drafts';
import { byTime, isAddressedTo, newMessage, parseDmMeta, type Quote, sentAt } from '../../members/message';
import { markRead, readersOf } from '../../members/receipts';
import { _STICKER_LOOKUP } from '../../members/stickers';
import { addressOfRoom, roomOf } from '../rooms';
import { chat, draftOf, isWatching, scrollRequested } from '../state';

const MOST_MESSAGES = 400;
const LONGEST_AGE_MS = 30 * 86_400_000;

export const markVisibleRoomChatsAsRead = (target: string) => markRead(roomOf(target).unread, target);

/** For whatever shows that the user is looking at the chat. */
export function readWatchedRoom(): void {
  const { target } = chat.get();
  if (isWatching(target)) markVisibleRoomChatsAsRead(target);
}

/** What went to one member alone, who hasn't read it yet. */
const isAwaited = (memo: Memo) =>
  activeUsers().some((user) => isAddressedTo(memo, user)) && !readersOf(memo).length;

/** Each room's oldest messages go for good, also where this member doesn't see it, but no room's notice. */
function pruneOldChatMessagesIfNeeded(): void {
  const messages = state.memos
    .filter(({ scope, is_pinned }) => scope === 'chat' && !is_pinned)
    .sort((a, b) => byTime(b, a));
  const isOld = (memo: Memo) =>
    isClockConfirmed() && sentAt(memo) > 0 && sentAt(memo) < Date.now() - LONGEST_AGE_MS;
  const rooms = groupBy(messages, (memo) => parseDmMeta(memo).room);
  const old = [...rooms.values()].flatMap((room) =>
    room.filter((memo, i) => (i >= MOST_MESSAGES || isOld(memo)) && !isAwaited(memo)),
  );
  void removeRows(
    'cal_memos',
    old.map(({ id }) => id),
  );
}

interface OutgoingMessage {
  content?: string;
  picture?: string;
  reply?: Quote;
}

/** As far may two devices' clocks differ for their messages to stand in the order in which they were written. */
const CLOCKS_DIFFER_MS = 10 * 60_000;

/** When a message is written: after what its writer sees in the room, also when that came from a faster clock. */
function timeToSend(target: string): string {
  const last = roomOf(target).messages.at(-1);
  const next = last ? sentAt(last) + 1 : 0;
  const present = presentTime();
  return new Date(next - present < CLOCKS_DIFFER_MS ? Math.max(present, next) : present).toISOString();
}

/** False when there is nothing to send, or nobody who sends it. `success` is said when it has been sent. */
export function sendToRoom(
  target: string,
  { content = '', picture = '', reply }: OutgoingMessage,
  success?: string,
): boolean {
  const text = content.trim();
  if ((!text && !picture) || !requireLogin()) return false;
  const message = newMessage(
    {
      scope: 'chat',
      content: text || PICTURE_ONLY,
      image_data: picture,
      created_at: timeToSend(target),
    },
    { ...addressOfRoom(target), replyTo: reply },
  );
  void deliver(message, success);
  // The message is on its way and on the screen before the rest is done.
  setTimeout(() => {
    markVisibleRoomChatsAsRead(target);
    pruneOldChatMessagesIfNeeded();
  });
  return true;
}

/** The quote that was begun in the room goes with whatever is sent there next. */
function sendWithReply(room: string, message: OutgoingMessage): boolean {
  const draft = draftOf(room);
  if (!sendToRoom(room, { ...message, reply: draft.get().reply })) return false;
  draft.set({ reply: undefined });
  if (room === chat.get().target) scrollRequested.emit('end');
  return true;
}

/** Sends what has been written in a room. */
export const sendOfficeChatMessage = command(
  'sendOfficeChatMessage',
  async (room: string = chat.get().target): Promise<void> => {
    const draft = draftOf(room);
    const reading = pictureFor(draft);
    if (reading) await reading;
    // Meanwhile another member or another firm may have taken over.
    if (draft !== draftOf(room)) return;
    const { text, picture } = draft.get();
    if (sendWithReply(room, { content: text, picture })) draft.reset();
  },
);

export const sendOfficeChatSticker = command(
  'sendOfficeChatSticker',
  (code: string, room: string = chat.get().target) => {
    if (_STICKER_LOOKUP.has(code) && sendWithReply(room, { content: stickerContent(code) }))
      chat.patch({ sheet: undefined });
  },
);
