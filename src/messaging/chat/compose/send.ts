/** Writing into a room. */
import { command } from '../../../core/command';
import { addRow, removeRows } from '../../../core/rows';
import { state } from '../../../core/state';
import type { Memo } from '../../../core/types';
import { isLoggedOut } from '../../../people/device-user';
import { openLoginModal } from '../../../people/login-modal';
import { markAlerted } from '../../members/alerted';
import { PICTURE_ONLY, stickerContent } from '../../members/content';
import { byTime, newMessage, type Quote, sentAt } from '../../members/message';
import { markRead } from '../../members/receipts';
import { _STICKER_LOOKUP } from '../../members/stickers';
import { addressOfRoom, roomOf } from '../rooms';
import { chat, chatDraft, isWatching, scrollRequested } from '../state';

const MOST_MESSAGES = 400;
const LONGEST_AGE_MS = 30 * 86_400_000;

export const markVisibleRoomChatsAsRead = (target: string) => markRead(roomOf(target).unread, target);

/** For whatever shows that the user is looking at the chat. */
export function readWatchedRoom(): void {
  const { target } = chat.get();
  if (isWatching(target)) markVisibleRoomChatsAsRead(target);
}

/** The oldest messages go for good, also those of rooms that this member doesn't see. */
function pruneOldChatMessagesIfNeeded(): void {
  const messages = state.memos.filter(({ scope }) => scope === 'chat').sort((a, b) => byTime(b, a));
  const isOld = (memo: Memo) => sentAt(memo) > 0 && sentAt(memo) < Date.now() - LONGEST_AGE_MS;
  const old = messages.filter((memo, i) => i >= MOST_MESSAGES || isOld(memo));
  void removeRows(
    'cal_memos',
    old.map(({ id }) => id),
  );
}

interface Letter {
  content?: string;
  picture?: string;
  reply?: Quote;
}

/** False when there is nothing to send, or nobody who sends it. */
export function sendToRoom(target: string, { content = '', picture = '', reply }: Letter): boolean {
  const text = content.trim();
  if (!text && !picture) return false;
  if (isLoggedOut()) {
    openLoginModal();
    return false;
  }
  const message = newMessage(
    { scope: 'chat', content: text || PICTURE_ONLY, image_data: picture },
    { ...addressOfRoom(target), replyTo: reply },
  );
  void addRow('cal_memos', message);
  // The message is on its way and on the screen before the rest is done.
  setTimeout(() => {
    markAlerted([message.id]);
    markVisibleRoomChatsAsRead(target);
    pruneOldChatMessagesIfNeeded();
  });
  return true;
}

function sendHere(letter: Letter): boolean {
  const { target, reply } = chat.get();
  if (!sendToRoom(target, { ...letter, reply })) return false;
  chat.patch({ reply: undefined });
  scrollRequested.emit('end');
  return true;
}

export const sendOfficeChatMessage = command('sendOfficeChatMessage', () => {
  const { text, picture } = chatDraft.get();
  if (sendHere({ content: text, picture })) chatDraft.reset();
});

/** What was written in the chat's own window. The panel's half-typed text stays. */
export const sendFromPopout = (content: string, picture = '') => sendHere({ content, picture });

export const sendOfficeChatSticker = command('sendOfficeChatSticker', (code: string) => {
  if (_STICKER_LOOKUP.has(code) && sendHere({ content: stickerContent(code) }))
    chat.patch({ sheet: undefined });
});
