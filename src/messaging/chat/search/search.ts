/** Finding messages, and going to one of them. */

import { command } from '../../../core/command';
import { findRow } from '../../../core/data/rows';
import { showToast } from '../../../core/toast';
import type { Memo } from '../../../core/types';
import { holds } from '../../../core/user/desk';
import { matchesKoreanChosungSearch } from '../../../core/values/hangul';
import { observable } from '../../../ui';
import { formatChatHumanPreview } from '../../members/content';
import { markVisibleRoomChatsAsRead } from '../compose/send';
import { allMessages, getChatPeerTargetForMsg, isChatMsgVisibleToMe, roomOf } from '../rooms';
import { chat, scrollRequested } from '../state';

/**
 * `index` is a place in `found`, with −1 for none. Ids are kept rather than memos, so each step
 * looks up the current row.
 */
export const chatSearch = observable({
  isOpen: false,
  query: '',
  isEverywhere: false,
  /** The ids of the messages found, the oldest first. */
  found: [] as readonly string[],
  index: -1,
});
/** What a member has looked for is their own affair. */
holds([chatSearch.keep]);

/** By words, by initial consonants ("ㄱㅈ ㅁㅇ") or by sender. */
export const _matchChatMsgQuery = (memo: Memo, query: string) =>
  query.trim() !== '' &&
  matchesKoreanChosungSearch(`${memo.owner_name ?? ''} ${formatChatHumanPreview(memo.content)}`, query);

/** The text in pieces, of which every second one is a match. */
export function splitAtMatches(text: string, query: string): string[] {
  const wanted = query.trim();
  // Initial consonants can match a message without standing in its text, so there's nothing to
  // mark and the text stays whole.
  if (!wanted || /^[ㄱ-ㅎ\s]+$/.test(wanted)) return [text];
  // The capturing group is what keeps the matches in the result: "회의 후 회의" split at "회의" gives "",
  // "회의", " 후 ", "회의", "". Escaping makes a query such as "1+1" literal.
  return text.split(new RegExp(`(${wanted.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')})`, 'gi'));
}

function showMessage(memo: Memo): void {
  const target = getChatPeerTargetForMsg(memo);
  // A match may lie in another room, which has to be open before the list can scroll to the
  // message. Opening it also marks it as read.
  if (target !== chat.get().target) {
    chat.patch({ target, isNoticeOpen: false });
    markVisibleRoomChatsAsRead(target);
  }
  chat.patch({ focusedId: memo.id });
  scrollRequested.emit('focused');
}

function showMatch(index: number): void {
  const { found } = chatSearch.get();
  const memo = findRow('cal_memos', found[index]);
  // The index moves even if the row is gone by now, so that stepping can get past it.
  chatSearch.patch({ index });
  if (memo) showMessage(memo);
}

export const onOfficeChatSearchInput = command('onOfficeChatSearchInput', (query: string) => {
  const pool = chatSearch.get().isEverywhere ? allMessages() : roomOf(chat.get().target).messages;
  const found = pool.filter((memo) => _matchChatMsgQuery(memo, query)).map(({ id }) => id);
  chatSearch.patch({ query, found, index: -1 });
  // The search starts from the newest match, the last in `found`.
  if (found.length) showMatch(found.length - 1);
  else chat.patch({ focusedId: '' });
});

export const toggleOfficeChatSearchScope = command('toggleOfficeChatSearchScope', () => {
  const { isEverywhere, query } = chatSearch.get();
  chatSearch.patch({ isEverywhere: !isEverywhere });
  // Has to follow the patch, as the search reads the scope from the store.
  onOfficeChatSearchInput(query);
});

export const stepOfficeChatSearch = command('stepOfficeChatSearch', (step: number) => {
  const { found, index } = chatSearch.get();
  // Adding the length keeps a step back from going below 0: of three matches, from 0 by −1, it
  // gives (0 − 1 + 3) % 3 = 2.
  if (found.length) showMatch((index + step + found.length) % found.length);
});

export const toggleOfficeChatSearchBar = command(
  'toggleOfficeChatSearchBar',
  (isOpen = !chatSearch.get().isOpen) => {
    // Asked to open while open, it selects the old query for overwriting and keeps the results.
    if (isOpen && chatSearch.get().isOpen) {
      const input = document.querySelector<HTMLInputElement>('#office-chat-search-input')!;
      input.focus();
      input.select();
      return;
    }
    // Opening and closing both start from an empty search.
    chatSearch.patch({ isOpen, query: '', found: [], index: -1 });
    chat.patch({ focusedId: '', ...(isOpen && chat.get().sheet === 'media' && { sheet: undefined }) });
  },
);

const MARKED_FOR_MS = 1800;

export const jumpToOfficeChatMessage = command('jumpToOfficeChatMessage', (id: string) => {
  if (!id) return;
  const memo = findRow('cal_memos', id);
  // The row may still exist though it's deleted or not meant for this member.
  if (!memo || !isChatMsgVisibleToMe(memo))
    return showToast('원본 메시지가 삭제되었거나 보관 기한이 지났습니다.');
  chat.patch({ sheet: undefined });
  showMessage(memo);
  setTimeout(() => {
    // The mark stays if another message has been focused meanwhile or a search is open, which then
    // owns the focus.
    if (chat.get().focusedId === id && !chatSearch.get().isOpen) chat.patch({ focusedId: '' });
  }, MARKED_FOR_MS);
});
