import { showToast } from '../../../core/toast';
import { openImageLightbox } from '../../../images/lightbox';
import { Button, FileButton, Icon, readPictures, TextArea, useObservable, usePhoneLayout } from '../../../ui';
import { withWholeBrackets } from '../../members/content';
import { ALL } from '../../members/message';
import { attachInRoom, chat, chatDraft, focusChatInput, toggleSheet } from '../state';
import { sendOfficeChatMessage } from './send';

/** One picture goes with a message: a new one takes the place of the last. */
export async function attachPicture([file]: readonly File[], from?: 'paste' | 'drop'): Promise<void> {
  const { target } = chat.get();
  const [picture] = file ? await readPictures([file]) : [];
  if (!picture) return;
  attachInRoom(target, picture);
  focusChatInput();
  if (from === 'paste') showToast('📷 채팅창에 캡처 이미지가 첨부되었습니다.');
  if (from === 'drop') showToast('📷 드래그한 이미지가 채팅창에 첨부되었습니다! (Enter 전송)', 'success');
}

function PicturePreview() {
  const { picture } = useObservable(chatDraft);
  if (!picture) return null;
  return (
    <div id="office-chat-img-preview" class="chat-pending">
      <img src={picture} alt="" onClick={() => openImageLightbox(picture, '전송 예정 이미지')} />
      <span>
        <Icon emoji="📷" /> 사진 첨부됨
      </span>
      <Button
        size="sm"
        variant="icon"
        title="사진 빼기"
        onClick={() => {
          chatDraft.set({ picture: '' });
          chat.patch({ reply: undefined });
        }}
      >
        ✕
      </Button>
    </div>
  );
}

function ReplyBar() {
  const { reply } = useObservable(chat);
  if (!reply) return null;
  return (
    <div id="office-chat-reply-bar" class="chat-pending">
      <span class="truncate">
        <b>
          <Icon emoji="↩" /> {reply.sender}님에게 답장:
        </b>{' '}
        {reply.text}
      </span>
      <Button size="sm" variant="icon" title="답장 취소" onClick={() => chat.patch({ reply: undefined })}>
        ✕
      </Button>
    </div>
  );
}

function Line() {
  const target = useObservable(chat, (state) => state.target);
  const isEmojiOpen = useObservable(chat, ({ sheet }) => sheet === 'emoji');
  const isPhone = usePhoneLayout();
  useObservable(chatDraft);
  return (
    <footer class="chat-composer">
      <FileButton
        id="btn-chat-attach-img"
        inputId="office-chat-file-input"
        variant="icon"
        accept="image/*"
        title="사진·캡처 이미지 첨부 (Ctrl+V)"
        onFiles={attachPicture}
      >
        📷
      </FileButton>
      <Button
        id="btn-chat-emoji"
        variant="icon"
        title="상황별 이모티콘·스티커 열기"
        active={isEmojiOpen}
        onClick={() => toggleSheet('emoji')}
      >
        😊
      </Button>
      <TextArea
        {...chatDraft.bind('text')}
        id="office-chat-input"
        class="one-line"
        rows={1}
        autofocus={!isPhone}
        placeholder={withWholeBrackets(
          target === ALL ? '전체 단톡 메시지 입력 (Enter 전송)' : `${target}님께 메시지 입력 (Enter 전송)`,
        )}
        onEnter={sendOfficeChatMessage}
      />
      <Button
        id="btn-chat-send"
        variant="primary"
        // The field keeps the focus, else a phone's keyboard would go after each message.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => sendOfficeChatMessage()}
      >
        전송
      </Button>
    </footer>
  );
}

export const Composer = () => (
  <>
    <ReplyBar />
    <PicturePreview />
    <Line />
  </>
);
