/** The chat in a window of its own: on the desktop the host's, elsewhere a browser's. */
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { ChatPopoutMessage, ChatPopoutPayload } from '../../../../main/channels';
import { command } from '../../../core/command';
import { hostBridge } from '../../../core/host';
import {
  Button,
  createPopout,
  followEnd,
  Mirror,
  quietEmoji,
  readPictures,
  scrollSideways,
  scrollToEnd,
  TextInput,
  useDraft,
} from '../../../ui';
import { selectOfficeChatTarget, toggleOfficeChatPanel } from '../actions';
import { sendFromPopout } from '../compose/send';
import { chat, chatPanel } from '../state';

const markupOf = (id: string) => document.getElementById(id)?.innerHTML ?? '';

function payload(): ChatPopoutPayload {
  return {
    title: '멤버 채팅',
    onlineLabel: document.getElementById('office-chat-online-label')?.textContent ?? '🟢 접속 중',
    roomsHtml: markupOf('office-chat-rooms-bar'),
    noticeHtml: markupOf('office-chat-notice-bar'),
    messagesHtml: markupOf('office-chat-messages'),
    chatTheme: chat.get().theme,
    isLight: getComputedStyle(document.documentElement).colorScheme === 'light',
  };
}

function BrowserPage({ onlineLabel, roomsHtml, messagesHtml, chatTheme, forceScroll }: ChatPopoutPayload) {
  const list = useRef<HTMLDivElement>(null);
  const draft = useDraft(() => ({ text: '' }));
  useLayoutEffect(() => followEnd(list.current!), []);
  useLayoutEffect(() => void (forceScroll && scrollToEnd(list.current!)));
  function send() {
    if (!sendFromPopout(draft.get().text)) return;
    draft.reset();
    chatPopout.sync({ forceScroll: true });
  }
  return (
    <div class="chat-web-popout" data-chat-theme={chatTheme}>
      <header>
        <h2>{quietEmoji('💬 멤버 채팅')}</h2>
        <span id="wcp-on">{onlineLabel}</span>
        <span class="spacer" />
        <Button id="wcp-dock" size="sm" onClick={dock}>
          ↩️ 달력으로
        </Button>
      </header>
      <Mirror
        class="chat-rooms-copy"
        html={roomsHtml}
        onWheel={scrollSideways}
        onClick={({ target }) => {
          const chip = (target as Element).closest<HTMLElement>('button');
          if (chip) chooseRoom(chip.dataset['popRoom']);
        }}
      />
      <div ref={list} class="chat-list-copy">
        <Mirror class="chat-messages" html={messagesHtml} />
      </div>
      <footer>
        <TextInput
          {...draft.bind('text')}
          id="wcp-inp"
          placeholder="메시지 입력 후 Enter"
          autofocus
          onEnter={send}
        />
        <Button id="wcp-send" variant="primary" onClick={send}>
          전송
        </Button>
      </footer>
    </div>
  );
}

export const chatPopout = createPopout<ChatPopoutPayload>({
  panel: chatPanel,
  payload,
  host: {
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

function dock(): void {
  chatPopout.close();
  toggleOfficeChatPanel(true);
}

function chooseRoom(target: string | undefined): void {
  selectOfficeChatTarget(target);
  chatPopout.sync({ forceScroll: true });
}

async function send({ text, imageData }: ChatPopoutMessage): Promise<void> {
  const [picture] = imageData ? await readPictures([imageData]) : [];
  if (sendFromPopout(text, picture)) chatPopout.sync({ forceScroll: true });
}

export function followChatPopout(): void {
  // Whatever opens the panel brings the chat's window to the front while it has one.
  toggleOfficeChatPanel.wrap('popout', (inner, ...args) => {
    if (!chatPopout.isOpen()) inner(...args);
    else if (args[0] !== false) void chatPopout.open();
  });
  const host = hostBridge();
  host?.onChatPopoutSend?.(send);
  host?.onChatPopoutRoom?.(chooseRoom);
  host?.onChatPopoutAction?.(({ special }) => void (special === 'dock' && dock()));
  // One that was open before this page was loaded shows a panel that is gone.
  void host?.closeChatPopout?.();
}
