/** What can be done with the chat and with a message in it. */

import { convertMemoToEvent } from '../../calendar/event-modal/open';
import { command } from '../../core/command';
import { addRow, findRow, removeRows } from '../../core/data/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { Memo } from '../../core/types';
import { holds } from '../../core/user/desk';
import { hasOfficeRights } from '../../core/user/rights';
import { copyImageDataToClipboard } from '../../images/copy-save';
import { requireLogin } from '../../people/login-modal';
import { openUserModal, USER_MODAL } from '../../people/user-modal';
import { confirmAction, copyTextSafe, copyWithFeedback, isModalOpen, observable } from '../../ui';
import { showBoardTab } from '../board/state';
import { changeMemos } from '../members/change-memos';
import {
  beginningOf,
  formatChatHumanPreview,
  PICTURE_ONLY,
  parseChatStickerContent,
} from '../members/content';
import { getMyMemberIdentity, isBossMember } from '../members/identity';
import { ALL, isDmFromMe, newMemo } from '../members/message';
import { markVisibleRoomChatsAsRead } from './compose/send';
import { getChatPeerTargetForMsg, roomOf } from './rooms';
import { chat, chatPanel, draftOf, focusChatInput, scrollRequested } from './state';

/**
 * Post-its and notes share this table, so their ids are found too; they give undefined here, and
 * the commands below then do nothing.
 */
const findMessage = (id: string): Memo | undefined => {
  const memo = findRow('cal_memos', id);
  return memo?.scope === 'chat' ? memo : undefined;
};

// ---- Rooms

export const selectOfficeChatTarget = command('selectOfficeChatTarget', (target: string = ALL) => {
  // The default only covers a missing target, so `||` catches an empty one as well. The patch
  // comes first because the next line reads the room back from `chat`.
  chat.patch({ target: target || ALL, isNoticeOpen: false });
  markVisibleRoomChatsAsRead(chat.get().target);
  scrollRequested.emit('end');
  focusChatInput();
});

/** Opens or closes the panel. While the chat has a window of its own, that one comes to the front. */
export const toggleOfficeChatPanel = command('toggleOfficeChatPanel', (isOpen = !chatPanel.isOpen()) => {
  // Called without an argument, `isOpen` is the opposite of the present state, which makes this a
  // switch; true or false asks for one state outright.
  if (!isOpen) {
    chat.patch({ sheet: undefined });
    chatPanel.close();
    return;
  }
  // This also runs when the panel is open already, so asking for it again marks the room as read
  // and scrolls to its end.
  chatPanel.open();
  markVisibleRoomChatsAsRead(chat.get().target);
  scrollRequested.emit('end');
});

export const openOfficeChatToTarget = command('openOfficeChatToTarget', (target: string = ALL) => {
  // The room is only patched when it differs, so an unfolded notice stays open when the same room
  // is asked for again.
  if (target !== chat.get().target) chat.patch({ target: target || ALL, isNoticeOpen: false });
  toggleOfficeChatPanel(true);
});

/** For a new member; the form stays shut for whoever may not add one. */
export function addMember(): void {
  // Opening the form may be refused, so the panel makes room only once the form is really there.
  openUserModal();
  if (isModalOpen(USER_MODAL)) chatPanel.makeRoom();
}

// ---- Messages

export const setOfficeChatReplyTarget = command('setOfficeChatReplyTarget', (id: string) => {
  const memo = findMessage(id);
  if (!memo) return;
  const text = beginningOf(formatChatHumanPreview(memo.content || '📷 사진'), 80);
  // The quote goes into the draft of the message's own room, where sending picks it up and then
  // clears it. The text was cut to 80 beforehand, since it is only a reminder of the message.
  draftOf(getChatPeerTargetForMsg(memo)).set({ reply: { id, sender: memo.owner_name || '멤버', text } });
  focusChatInput();
});

/** A room has one notice at most. */
export const pinOfficeChatNotice = command('pinOfficeChatNotice', async (id: string) => {
  const memo = findMessage(id);
  if (!memo) return;
  // This is the state wanted after the press, taken before the rows change; the toast at the end
  // relies on it too.
  const isPinned = !memo.is_pinned;
  const room = roomOf(getChatPeerTargetForMsg(memo)).messages;
  // Other pinned messages of the room join the same change, which keeps it at one notice. Pinning
  // b while a is pinned changes [b, a]: b becomes true and a false. Pressing b again changes [b]
  // to false.
  const others = room.filter((other) => other.is_pinned && other.id !== id).map((other) => other.id);
  chat.patch({ isNoticeOpen: false });
  const outcome = await changeMemos([id, ...others], (row) => ({
    is_pinned: row.id === id && isPinned,
  }));
  if (outcome === 'failed') return;
  showToast(isPinned ? '📢 이 대화방 상단 공지로 등록되었습니다!' : '상단 공지가 해제되었습니다.', 'success');
});

/** Members choose their name and department themselves, so calling oneself the boss is not enough. */
const mayDeleteOthers = () => isBossMember() && (!state.currentUser || hasOfficeRights(state.currentUser));

/**
 * A member's own message passes at once; the boss's name and rights matter only for somebody
 * else's.
 */
export const mayDelete = (memo: Memo) => isDmFromMe(memo) || mayDeleteOthers();

/** For good, on every device. */
export const deleteOfficeChatMessage = command('deleteOfficeChatMessage', async (id: string) => {
  const memo = findMessage(id);
  // The right is checked in the command itself, so it holds wherever the command is called from.
  if (!memo || !mayDelete(memo)) return;
  const whose = isDmFromMe(memo) ? '이' : `${memo.owner_name || '멤버'}님의`;
  const words = beginningOf(formatChatHumanPreview(memo.content || PICTURE_ONLY), 40);
  const text = `${whose} 메시지를 삭제할까요?\n"${words}"\n\n대화방의 모든 사람에게서 지워지고, 다시 되살릴 수 없습니다.`;
  if (await confirmAction({ text, confirmLabel: '모두에게서 삭제', danger: true }))
    await removeRows('cal_memos', [id]);
});

export const promoteChatToPostit = command('promoteChatToPostit', async (id: string) => {
  const memo = findMessage(id);
  if (!memo || !requireLogin()) return;
  const text = '1:1 대화 내용입니다. 모든 직원이 보는 공용 포스트잇에 붙일까요?';
  // What was said between two becomes visible to all staff, so it needs a yes first. Messages of
  // the common room skip the question, as everybody could read them already.
  if (getChatPeerTargetForMsg(memo) !== ALL && !(await confirmAction({ text }))) return;
  // The post-it is a new row and the chat message stays as it is. It carries the name of the
  // message's writer, not of whoever puts it up, unless the message has no name.
  const outcome = await addRow(
    'cal_memos',
    newMemo({
      scope: 'work',
      title: '업무포스트잇',
      content: formatChatHumanPreview(memo.content),
      owner_name: memo.owner_name || getMyMemberIdentity().name,
      color: state.selectedPostitColor || '#fef08a',
      image_data: memo.image_data ?? '',
    }),
  );
  // With false the tab opens now but isn't kept as the one for the next start.
  showBoardTab('work', false);
  if (outcome !== 'failed') showToast('📌 대화 내용을 공용 포스트잇에 붙였습니다.', 'success');
});

export function planFromMessage(id: string): void {
  // The panel gives way before the form for the event opens.
  chatPanel.makeRoom();
  convertMemoToEvent(id);
}

// ---- Copying

/** A press on a button clears the selection, so the last one is kept. */
const lastSelection = observable('');
holds([lastSelection.keep]);

/**
 * Gives an empty string when nothing or only white space is selected, which callers take as no
 * selection.
 */
export function selectedText(): string {
  return document.getSelection()?.toString().trim() ?? '';
}

export const keepSelection = (text: string) => {
  lastSelection.set(text);
};

export const copySelectedChatSubstringNow = command('copySelectedChatSubstringNow', async () => {
  // A selection that still stands wins over the kept one, which may be older.
  const text = selectedText() || lastSelection.get();
  if (!text) return;
  // Only the toast is shortened: 22 characters appear whole, 23 are cut and get an ellipsis. The
  // clipboard receives the full text.
  const preview = text.length > 22 ? `${beginningOf(text, 22)}…` : text;
  await copyWithFeedback(text, { toast: `📋 선택한 부분 복사 완료: "${preview}"` });
});

/** The selected part if there is one; else the text, or the picture of a message that has none. */
export const copyOfficeChatMessage = command('copyOfficeChatMessage', async (id: string) => {
  // A selection is copied before the message is even looked up, whatever `id` says.
  if (selectedText()) return copySelectedChatSubstringNow();
  const memo = findMessage(id);
  if (!memo) return;
  const hasText = memo.content && memo.content !== PICTURE_ONLY && !parseChatStickerContent(memo.content);
  if (!hasText && memo.image_data) return copyImageDataToClipboard(memo.image_data);
  await copyWithFeedback(formatChatHumanPreview(memo.content), {
    toast: '📋 대화 내용이 클립보드에 복사되었습니다!',
  });
});

export async function copyWholeMessage(memo: Memo): Promise<void> {
  // Takes the whole message even when part of it is selected, and stays silent when copying didn't
  // succeed.
  if (await copyTextSafe(formatChatHumanPreview(memo.content)))
    showToast('📋 말풍선 전체 내용이 복사되었습니다!', 'success');
}
