/** The office chat's page: it shows what the calendar's panel shows, and what is being written there. */
import { createRef } from 'preact';
import { type ComposerActions, ComposerView } from '../../src/messaging/chat/compose/composer-view';
import { scrollSideways } from '../../src/ui/dom/scroll-sideways';
import { usePictureIntake } from '../../src/ui/files/pictures';
import { Icon } from '../../src/ui/quiet-emoji';
import type { ChatPopoutPayload } from '../channels';
import {
  calendar,
  closestTo,
  DockTool,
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
/**
 * With 'auto' no `theme` is set on the document. Otherwise 'midnight' stays 'midnight' and each
 * other chat theme is shown on 'frost'.
 */
const theme = view.chatTheme || 'auto';
document.documentElement.dataset['chatTheme'] = theme;
if (theme !== 'auto') {
  document.documentElement.dataset['theme'] = theme === 'midnight' ? 'midnight' : 'frost';
}

const list = createRef<HTMLDivElement>();

let room = view.room ?? 'ALL';
let draft = view.draft ?? { text: '', picture: '' };
/** Each change of the text has a number. Until the calendar has the last one, what it says of the text is old. */
let edit = view.edit ?? 0;
/** A room has been chosen that the calendar hasn't opened yet. Until then, nobody can write into the last one. */
let isTurning = false;
let isEmojiOpen = false;
let enlargedPicture = '';

/**
 * Gives the change the next number and returns the message that reports it. The draft on show
 * changes only if the text belongs to the room still open; a late change from a room already left
 * is sent under that room's name and doesn't spill into the new one.
 */
function write(writtenIn: string, text: string) {
  edit += 1;
  if (writtenIn === room) draft = { ...draft, text };
  redraw();
  return { room: writtenIn, text, edit };
}

/**
 * Only the first file is read; `count` tells the calendar how many were offered. The room is noted
 * before reading, because the reader finishes later and another room may be open by then.
 */
function attach(files: readonly File[]): void {
  const [file] = files;
  if (!file) return;
  const attachedIn = room;
  const reader = new FileReader();
  reader.onload = () =>
    calendar.sendChatPopoutAction({
      special: 'attach',
      room: attachedIn,
      imageData: String(reader.result),
      count: files.length,
    });
  reader.readAsDataURL(file);
}

function toggleEmoji(): void {
  isEmojiOpen = !isEmojiOpen;
  redraw();
}

/**
 * The actions are bound to the room they were drawn for, so a call that comes after a turn still
 * names the room in which it was made.
 */
const actionsIn = (shown: string): ComposerActions => ({
  change({ text, ...dropped }) {
    if (text !== undefined) calendar.sendChatPopoutAction({ special: 'write', ...write(shown, text) });
    // The presence of the key is the signal, whatever its value: `{ picture: '' }` drops the
    // picture, while a change without that key leaves it.
    for (const part of ['picture', 'reply'] as const)
      if (part in dropped) calendar.sendChatPopoutAction({ special: 'drop', room: shown, part });
  },
  attach,
  enlarge,
  toggleEmoji,
  sendSticker(code) {
    calendar.sendChatPopoutAction({ special: 'sticker', room: shown, code });
    toggleEmoji();
  },
  send() {
    // The text is taken out before `write` empties the draft, and it is put after the spread so
    // that it replaces the empty one. With edit 4 and the text "hi", the message carries "hi" and
    // edit 5, while the composer is already empty. The picture stays in the draft until a sync
    // replaces it.
    const { text, picture } = draft;
    if (text.trim() || picture) calendar.sendChatPopoutMsg({ ...write(shown, ''), text });
  },
});

function enlarge(picture: string): void {
  enlargedPicture = picture;
  redraw();
}

function enlargePicture(event: MouseEvent): void {
  const picture = closestTo(event, 'img.chat-attached-img');
  if (picture) enlarge((picture as HTMLImageElement).src);
}

// While a room is being turned to, a payload without the latest number is dropped whole, as it may
// still describe the last room. If choosing the room made `edit` 7, a payload with 6 is ignored
// and the one with 7 ends the turning.
calendar.onChatPopoutSync((payload) => {
  if (!payload || (isTurning && payload.edit !== edit)) return;
  const hasTurned = isTurning;
  isTurning = false;
  // Testing the type lets an empty string through, so an empty notice takes the old one away;
  // parts that are absent keep their last contents.
  for (const key of ['onlineLabel', 'roomsHtml', 'noticeHtml', 'messagesHtml'] as const) {
    if (typeof payload[key] === 'string') view[key] = payload[key];
  }
  const isOtherRoom = payload.room !== undefined && payload.room !== room;
  if (payload.draft) {
    // For the same room with an older number, the picture and the reply are taken over but the
    // text typed here stays. With edit 5 here and 4 in the payload, only the payload's text is
    // refused. For another room the whole draft is taken, since the text here belongs to the room
    // being left.
    const isOld = !isOtherRoom && payload.edit !== edit;
    draft = isOld ? { ...payload.draft, text: draft.text } : payload.draft;
  }
  if (isOtherRoom) room = payload.room!;
  redraw();
  // Done after the redraw, when the composer is no longer read-only. Other syncs leave the focus
  // where it is.
  if (isOtherRoom || hasTurned) focusInput();
  if (payload.forceScroll) scrollToEnd(list.current!);
});

const focusInput = () => document.getElementById('office-chat-input')!.focus();

/** What is read here is read. */
const reportFocus = () => calendar.sendChatPopoutAction({ special: 'focus', isFocused: document.hasFocus() });
window.addEventListener('focus', reportFocus);
window.addEventListener('blur', reportFocus);

/**
 * The page turns at once and waits for the calendar to follow. The draft is emptied so that the
 * last room's text doesn't show in the new one. A chip with an empty room name stands for 'ALL'.
 */
function chooseRoom(event: MouseEvent): void {
  const chip = closestTo(event, '[data-pop-room]');
  if (!chip) return;
  room = chip.dataset['popRoom'] || 'ALL';
  draft = { text: '', picture: '' };
  isTurning = true;
  // The raised number marks the answer to this turn: of two quick choices, only a sync that
  // carries the second one's number ends the waiting.
  edit += 1;
  calendar.selectChatPopoutRoom(room);
  calendar.sendChatPopoutAction({ special: 'turn', edit });
  redraw();
}

function dock(): void {
  calendar.sendChatPopoutAction({ special: 'dock' });
  calendar.closeChatPopout();
}

function ChatPage() {
  const { areaProps } = usePictureIntake(attach);
  return (
    <div class="chat-page" {...areaProps}>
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
      <ComposerView
        room={room}
        draft={draft}
        readOnly={isTurning}
        isEmojiOpen={isEmojiOpen}
        autofocus
        actions={actionsIn(room)}
      />
      <div class="resize-hint" />
      {enlargedPicture && (
        <div class="chat-enlarged" onClick={() => enlarge('')}>
          <img src={enlargedPicture} alt="확대" />
        </div>
      )}
    </div>
  );
}

/** The last thing that was opened comes first. */
function closeOne(): void {
  // One press of Escape closes one thing: with a picture enlarged over the open emoji panel, the
  // window itself goes at the third press.
  if (enlargedPicture) enlarge('');
  else if (isEmojiOpen) toggleEmoji();
  else calendar.closeChatPopout();
}

startPage(ChatPage, list, focusInput, closeOne);
// The events tell only of changes, so the state at the start is reported once here.
reportFocus();
