/** The chat in a window of its own: on the desktop the host's, elsewhere a browser's. */

import { useLayoutEffect, useRef } from 'preact/hooks';
import type { ChatPopoutAction, ChatPopoutMessage, ChatPopoutPayload } from '../../../../main/channels';
import { command } from '../../../core/command';
import { hostBridge } from '../../../core/host';
import { holds } from '../../../core/user/desk';
import {
  createPopout,
  followEnd,
  Mirror,
  quietEmoji,
  SmallButton,
  scrollSideways,
  scrollToEnd,
  tellOfOthers,
  useObservable,
  usePictureIntake,
} from '../../../ui';
import { attachTo } from '../../members/drafts';
import { selectOfficeChatTarget, toggleOfficeChatPanel } from '../actions';
import { attachPicture, Composer } from '../compose/composer';
import { readWatchedRoom, sendOfficeChatMessage, sendOfficeChatSticker } from '../compose/send';
import { chat, chatPanel, draftOf, scrollRequested } from '../state';

/**
 * Takes what the panel has already drawn, so an id used here must match the one in the component.
 * An element that isn't on the page gives an empty string.
 */
const markupOf = (id: string) => document.getElementById(id)?.innerHTML ?? '';

/** The last text that the host's window has reported. */
let lastEdit = 0;

/**
 * Gathers everything the other window shows, anew for each sync. Markup travels as text and loses
 * its handlers, which is why presses there have to come back as messages. `edit` returns the last
 * number received from that window together with the draft it belongs to.
 */
function payload(): ChatPopoutPayload {
  const { target, theme } = chat.get();
  return {
    title: '멤버 채팅',
    onlineLabel: document.getElementById('office-chat-online-label')?.textContent ?? '🟢 접속 중',
    roomsHtml: markupOf('office-chat-rooms-bar'),
    noticeHtml: markupOf('office-chat-notice-bar'),
    messagesHtml: markupOf('office-chat-messages'),
    chatTheme: theme,
    isLight: getComputedStyle(document.documentElement).colorScheme === 'light',
    room: target,
    draft: draftOf(target).get(),
    edit: lastEdit,
  };
}

/**
 * The flag is set before the room is read, because `isWatching` counts the popped-out chat as
 * watched only while the flag is true.
 */
function setFocused(isPopoutFocused: boolean): void {
  chat.patch({ isPopoutFocused });
  readWatchedRoom();
}

/**
 * Drawn into another document but run by this page's program, so elements are looked up through
 * `ownerDocument`; the global `document` is the main window's. The rooms and messages are copies
 * of markup, while the composer is the live component and needs no messages to and fro.
 */
function BrowserPage({ onlineLabel, roomsHtml, messagesHtml, chatTheme, forceScroll }: ChatPopoutPayload) {
  const list = useRef<HTMLDivElement>(null);
  const { areaProps } = usePictureIntake(attachPicture);
  const room = useObservable(chat, ({ target }) => target);
  useLayoutEffect(() => followEnd(list.current!), []);
  // Without a dependency list this runs after every drawing, so two payloads in a row with
  // `forceScroll` both scroll to the end.
  useLayoutEffect(() => void (forceScroll && scrollToEnd(list.current!)));
  // Runs on opening and on each change of room, so that typing can go on without a click.
  useLayoutEffect(() => {
    const { ownerDocument } = list.current!;
    ownerDocument.getElementById('office-chat-input')!.focus();
  }, [room]);
  useLayoutEffect(() => {
    const { ownerDocument } = list.current!;
    const view = ownerDocument.defaultView!;
    const report = () => setFocused(ownerDocument.hasFocus());
    for (const event of ['focus', 'blur']) view.addEventListener(event, report);
    // The window may already have the focus before the listeners are attached, and no event would
    // tell of it.
    report();
    return () => {
      for (const event of ['focus', 'blur']) view.removeEventListener(event, report);
    };
  }, []);
  return (
    <div class="chat-web-popout" data-chat-theme={chatTheme} {...areaProps}>
      <header>
        <h2>{quietEmoji('💬 멤버 채팅')}</h2>
        <span id="wcp-on">{onlineLabel}</span>
        <span class="spacer" />
        <SmallButton id="wcp-dock" onClick={dock}>
          ↩️ 달력으로
        </SmallButton>
      </header>
      <Mirror
        class="chat-rooms-copy"
        html={roomsHtml}
        onWheel={scrollSideways}
        onClick={({ target }) => {
          // The copied chips have no handlers, so one handler serves them all. A press on the dot
          // or the count within a chip still finds its button through `closest`.
          const chip = (target as Element).closest<HTMLElement>('button');
          if (chip) selectOfficeChatTarget(chip.dataset['popRoom']);
        }}
      />
      <div ref={list} class="chat-list-copy">
        <Mirror class="chat-messages" html={messagesHtml} />
      </div>
      <Composer />
    </div>
  );
}

export const chatPopout = createPopout<ChatPopoutPayload>({
  panel: chatPanel,
  payload,
  host: {
    // The bridge is asked for at each call. Where it, or the method, doesn't exist, the call gives
    // undefined and nothing is sent.
    open: (content) => hostBridge()?.openChatPopout?.(content),
    sync: (content) => hostBridge()?.syncChatPopout?.(content),
    close: () => hostBridge()?.closeChatPopout?.(),
    onClosed: (listener) => hostBridge()?.onChatPopoutClosed?.(listener),
  },
  browser: {
    name: 'office_chat_popout_web',
    title: '💬 멤버 채팅 (독립창)',
    width: 430,
    height: 650,
    Page: BrowserPage,
  },
  texts: {
    opened: '🪟 멤버 채팅창을 독립 창으로 뺐습니다! 달력 밖 어디로든 자유롭게 이동·크기 조절하세요.',
    blocked: '브라우저 팝업 차단을 해제하시면 채팅창을 별도 독립 창으로 뺄 수 있습니다.',
  },
});

export const openOfficeChatPopout = command('openOfficeChatPopout', () => chatPopout.open());

/**
 * The window has to be closed first. As long as `chatPopout` is open, the wrapper in
 * `followChatPopout` turns `toggleOfficeChatPanel(true)` into another call of `chatPopout.open()`,
 * and the panel would not come back.
 */
function dock(): void {
  chatPopout.close();
  toggleOfficeChatPanel(true);
}

/**
 * The text goes to the room that the message names, so something typed just before a change of
 * room stays where it was written. Without a name it goes to the room shown now.
 */
function write({ room = chat.get().target, text, edit }: ChatPopoutMessage): void {
  lastEdit = edit;
  draftOf(room).set({ text });
}

/**
 * Carries out what was pressed in the host's window. The last branch takes the remaining kind of
 * action, which removes a part of the draft: the picture if `part` says so, otherwise the reply.
 */
function act(action: ChatPopoutAction): void {
  if (action.special === 'dock') dock();
  else if (action.special === 'focus') setFocused(action.isFocused);
  else if (action.special === 'turn') {
    // Stored before the sync, so that the payload sent in answer already carries this number.
    lastEdit = action.edit;
    chatPopout.sync();
  } else if (action.special === 'write') write(action);
  else if (action.special === 'attach') {
    // The action brings the data of one picture, whatever its `count`; a missing count stands for
    // one.
    tellOfOthers(action.count ?? 1);
    void attachTo(draftOf(action.room), action.imageData);
  } else if (action.special === 'sticker') sendOfficeChatSticker(action.code, action.room);
  else draftOf(action.room).set(action.part === 'picture' ? { picture: '' } : { reply: undefined });
}

/**
 * Meant to be called once at startup: it wraps the panel's toggle and adds listeners that are not
 * taken off again.
 */
export function followChatPopout(): void {
  // The next user's drafts take the place of this one's there too.
  holds([() => () => chatPopout.sync()]);
  // Whatever opens the panel brings the chat's window to the front while it has one.
  toggleOfficeChatPanel.wrap('popout', (inner, ...args) => {
    // While the window is open, a call with true or with no argument goes to `open`. An explicit
    // false does nothing at all, so whoever wants the chat gone must close the window as well.
    if (!chatPopout.isOpen()) inner(...args);
    else if (args[0] !== false) void chatPopout.open();
  });
  const host = hostBridge();
  host?.onChatPopoutSend?.((message) => {
    // The text has to be in the draft before sending, since the sending function is given just the
    // room.
    write(message);
    sendOfficeChatMessage(message.room);
    // Also when it wasn't sent: then the text comes back.
    chatPopout.sync();
  });
  host?.onChatPopoutRoom?.((room) => selectOfficeChatTarget(room));
  host?.onChatPopoutAction?.(act);
  // A jump to a focused message is not passed on; only a scroll to the end reaches the window.
  scrollRequested.on((to) => void (to === 'end' && chatPopout.sync({ forceScroll: true })));
  // One that was open before this page was loaded shows a panel that is gone.
  void host?.closeChatPopout?.();
}
