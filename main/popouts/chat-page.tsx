/** The office chat's page: it shows what the calendar's panel shows, and sends what is written here. */
import { createRef } from 'preact';
import { scrollSideways } from '../../src/ui/dom/scroll-sideways';
import { Icon, quietEmoji } from '../../src/ui/quiet-emoji';
import type { ChatPopoutPayload } from '../channels';
import {
  calendar,
  closestTo,
  DockTool,
  isSendKey,
  Mirror,
  PinTool,
  readPayload,
  redraw,
  scrollToEnd,
  startPage,
  Tool,
} from './frame';

const view = readPayload<ChatPopoutPayload>();
const title = view.title || '멤버 채팅';
view.onlineLabel ??= '🟢 접속 중';
document.title = `${title} (독립창)`;
const theme = view.chatTheme || 'auto';
document.documentElement.dataset['chatTheme'] = theme;
if (theme !== 'auto') {
  document.documentElement.dataset['theme'] = theme === 'midnight' ? 'midnight' : 'frost';
}

const list = createRef<HTMLDivElement>();
const input = createRef<HTMLTextAreaElement>();
const chooser = createRef<HTMLInputElement>();

let pendingPicture = '';
let enlargedPicture = '';

function attach(picture: string): void {
  pendingPicture = picture;
  redraw();
}

function readPicture(file: File | null | undefined): void {
  if (!file) return;
  const reader = new FileReader();
  reader.onload = () => attach(String(reader.result));
  reader.readAsDataURL(file);
}

function pastePicture(event: ClipboardEvent): void {
  const item = [...(event.clipboardData?.items ?? [])].find(({ type }) => type.startsWith('image/'));
  if (!item) return;
  event.preventDefault();
  readPicture(item.getAsFile());
}

function send(): void {
  const text = input.current!.value.trim();
  if (!text && !pendingPicture) return;
  calendar.sendChatPopoutMsg({ text, imageData: pendingPicture });
  input.current!.value = '';
  input.current!.focus();
  attach('');
}

function enlarge(picture: string): void {
  enlargedPicture = picture;
  redraw();
}

function enlargePicture(event: MouseEvent): void {
  const picture = closestTo(event, 'img.chat-attached-img');
  if (picture) enlarge((picture as HTMLImageElement).src);
}

calendar.onChatPopoutSync((payload) => {
  if (!payload) return;
  for (const key of ['onlineLabel', 'roomsHtml', 'noticeHtml', 'messagesHtml'] as const) {
    if (typeof payload[key] === 'string') view[key] = payload[key];
  }
  redraw();
  if (payload.forceScroll) scrollToEnd(list.current!);
});

function chooseRoom(event: MouseEvent): void {
  const room = closestTo(event, '[data-pop-room]');
  if (room) calendar.selectChatPopoutRoom(room.dataset['popRoom'] || 'ALL');
}

function dock(): void {
  calendar.sendChatPopoutAction({ special: 'dock' });
  calendar.closeChatPopout();
}

const ChatPage = () => (
  <>
    <header class="popout-bar">
      <div class="popout-name">
        <h1>
          <Icon emoji="💬" /> {title}
        </h1>
        <p>{view.onlineLabel}</p>
      </div>
      <PinTool pin={calendar.toggleChatPopoutPin} />
      <DockTool onClick={dock} />
      <Tool title="닫기" onClick={calendar.closeChatPopout}>
        ✕
      </Tool>
    </header>
    <Mirror class="popout-chips" html={view.roomsHtml} onClick={chooseRoom} onWheel={scrollSideways} />
    {view.noticeHtml?.trim() && <Mirror class="chat-notice" html={view.noticeHtml} />}
    <div class="popout-list" ref={list}>
      <Mirror class="chat-messages" html={view.messagesHtml} onClick={enlargePicture} />
    </div>
    {pendingPicture && (
      <div class="chat-attachment">
        <img src={pendingPicture} alt="첨부 미리보기" />
        <span>첨부 이미지 준비됨</span>
        <button type="button" class="btn" onClick={() => attach('')}>
          취소
        </button>
      </div>
    )}
    <footer class="popout-composer">
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        onChange={({ currentTarget }) => {
          readPicture(currentTarget.files?.[0]);
          currentTarget.value = '';
        }}
      />
      <button type="button" class="icon-btn" title="사진 첨부" onClick={() => chooser.current!.click()}>
        {quietEmoji('📷')}
      </button>
      <textarea
        ref={input}
        rows={1}
        placeholder="메시지 입력 (Enter 전송 · Ctrl+V 이미지 붙여넣기)"
        onPaste={pastePicture}
        onKeyDown={(event) => {
          if (!isSendKey(event)) return;
          event.preventDefault();
          send();
        }}
      />
      <button type="button" class="btn btn-primary" onClick={send}>
        전송
      </button>
    </footer>
    <div class="resize-hint" />
    {enlargedPicture && (
      <div class="chat-enlarged" onClick={() => enlarge('')}>
        <img src={enlargedPicture} alt="확대" />
      </div>
    )}
  </>
);

startPage(ChatPage, list, input);
