/*
 * Ties the chat's input to the draft of a room. `Composer` follows the open room and its draft and
 * passes both to `ComposerView`, whose actions write back to that draft, which draws the view
 * anew. Pictures and emoji from elsewhere go into the draft of whichever room is open at that
 * moment.
 */
import { command } from '../../../core/command';
import { showToast } from '../../../core/toast';
import { openImageLightbox } from '../../../images/lightbox';
import { firstPicture, useObservable, usePhoneLayout } from '../../../ui';
import { attachTo } from '../../members/drafts';
import { chat, draftOf, focusChatInput, toggleSheet } from '../state';
import { type ComposerActions, ComposerView, insertEmoji } from './composer-view';
import { sendOfficeChatMessage, sendOfficeChatSticker } from './send';

export async function attachPicture(files: readonly File[], from?: 'paste' | 'drop'): Promise<void> {
  // When nothing was attached, the focus stays where it is and no toast appears.
  if (!(await attachTo(draftOf(chat.get().target), firstPicture(files)))) return;
  focusChatInput();
  if (from === 'paste') showToast('📷 채팅창에 캡처 이미지가 첨부되었습니다.');
  if (from === 'drop') showToast('📷 드래그한 이미지가 채팅창에 첨부되었습니다! (Enter 전송)', 'success');
}

command('insertEmojiIntoChatInput', (emoji: string) => {
  const draft = draftOf(chat.get().target);
  // The field may be absent; `insertEmoji` then adds the emoji at the end of the draft's text.
  const input = document.querySelector<HTMLTextAreaElement>('#office-chat-input');
  insertEmoji(input, draft.get().text, emoji, (text) => draft.set({ text }));
});

/**
 * Typing and sending are bound to the room that was drawn, so a late event still reaches that room
 * and not one opened since.
 */
const actionsIn = (room: string): ComposerActions => ({
  change: (fields) => draftOf(room).set(fields),
  attach: attachPicture,
  enlarge: (picture) => openImageLightbox(picture, '전송 예정 이미지'),
  toggleEmoji: () => toggleSheet('emoji'),
  sendSticker: (code) => sendOfficeChatSticker(code, room),
  send: () => sendOfficeChatMessage(room),
});

export function Composer() {
  const room = useObservable(chat, ({ target }) => target);
  const isEmojiOpen = useObservable(chat, ({ sheet }) => sheet === 'emoji');
  const isPhone = usePhoneLayout();
  // Each room has its own draft, so changing rooms swaps the text, picture and quote together.
  const draft = useObservable(draftOf(room));
  return (
    <ComposerView
      room={room}
      draft={draft}
      isEmojiOpen={isEmojiOpen}
      autofocus={!isPhone}
      actions={actionsIn(room)}
    />
  );
}
