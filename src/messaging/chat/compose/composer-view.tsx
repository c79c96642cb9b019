/**
 * Where a message is written, as the panel and the chat's own window show it. The own window is a page without
 * the program's state, so this imports single parts of the kit.
 */
import './composer.css';
import { useRef } from 'preact/hooks';
import { Button, FileButton, SmallButton } from '../../../ui/button';
import { TextArea } from '../../../ui/forms/inputs';
import { Icon } from '../../../ui/quiet-emoji';
import { withWholeBrackets } from '../../members/content';
import type { ChatDraft } from '../state';
import { EmojiDrawer } from './emoji-drawer';

export interface ComposerActions {
  change(fields: Partial<ChatDraft>): void;
  attach(pictures: File[]): unknown;
  enlarge(picture: string): void;
  toggleEmoji(): void;
  sendSticker(code: string): void;
  send(): void;
}

interface ComposerViewProps {
  /** `ALL`, or the other member's name. */
  room: string;
  draft: ChatDraft;
  readOnly?: boolean;
  isEmojiOpen: boolean;
  autofocus: boolean;
  actions: ComposerActions;
}

/** Writes an emoji in place of what is selected in the input. */
export function insertEmoji(
  input: HTMLTextAreaElement | null,
  text: string,
  emoji: string,
  write: (text: string) => void,
): void {
  const [start, end] = [input?.selectionStart ?? text.length, input?.selectionEnd ?? text.length];
  const written = text.slice(0, start) + emoji + text.slice(end);
  write(written);
  if (!input) return;
  // Now, so that the caret has a place in the new text.
  input.value = written;
  input.focus();
  input.setSelectionRange(start + emoji.length, start + emoji.length);
}

const placeholderOf = (room: string) =>
  withWholeBrackets(
    room === 'ALL' ? '전체 단톡 메시지 입력 (Enter 전송)' : `${room}님께 메시지 입력 (Enter 전송)`,
  );

export function ComposerView({ room, draft, readOnly, isEmojiOpen, autofocus, actions }: ComposerViewProps) {
  const { text, picture, reply } = draft;
  const input = useRef<HTMLTextAreaElement>(null);
  const write = (written: string) => actions.change({ text: written });
  return (
    <>
      {isEmojiOpen && (
        <EmojiDrawer
          onEmoji={(emoji) => insertEmoji(input.current, text, emoji, write)}
          onSticker={actions.sendSticker}
        />
      )}
      {reply && (
        <div id="office-chat-reply-bar" class="chat-pending">
          <span class="truncate">
            <b>
              <Icon emoji="↩" /> {reply.sender}님에게 답장:
            </b>{' '}
            {reply.text}
          </span>
          <SmallButton icon="✕" title="답장 취소" onClick={() => actions.change({ reply: undefined })} />
        </div>
      )}
      {picture && (
        <div id="office-chat-img-preview" class="chat-pending">
          <img src={picture} alt="" onClick={() => actions.enlarge(picture)} />
          <span>
            <Icon emoji="📷" /> 사진 첨부됨
          </span>
          <SmallButton icon="✕" title="사진 빼기" onClick={() => actions.change({ picture: '' })} />
        </div>
      )}
      <footer class="chat-composer">
        <FileButton
          id="btn-chat-attach-img"
          inputId="office-chat-file-input"
          icon="📷"
          accept="image/*"
          title="사진·캡처 이미지 첨부 (Ctrl+V)"
          onFiles={actions.attach}
        />
        <Button
          id="btn-chat-emoji"
          icon="😊"
          title="상황별 이모티콘·스티커 열기"
          active={isEmojiOpen}
          onClick={actions.toggleEmoji}
        />
        <TextArea
          // A syllable that is being put together when another room opens ends in the room where it was begun.
          key={room}
          inputRef={input}
          readOnly={readOnly}
          value={text}
          onChange={write}
          id="office-chat-input"
          class="one-line"
          rows={1}
          autofocus={autofocus}
          placeholder={placeholderOf(room)}
          onEnter={actions.send}
        />
        <Button
          id="btn-chat-send"
          variant="primary"
          // The field keeps the focus, else a phone's keyboard would go after each message.
          onMouseDown={(event) => event.preventDefault()}
          onClick={actions.send}
        >
          전송
        </Button>
      </footer>
    </>
  );
}
