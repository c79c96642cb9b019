/*
 * Draws the floating button that toggles the chat, with the number of people online and a badge
 * for unread messages. The same button is exported twice under opposite layout tests, so that one
 * place in the program can hold it on a phone and another elsewhere.
 */
import { presenceChanged, userChanged } from '../../../core/app-events';
import { cx, EmojiIcon, FloatingButton, useEmitter, useObservable, usePhoneLayout } from '../../../ui';
import { onlineSummary } from '../../members/presence';
import { useChatMessages } from '../../members/use-memos';
import { toggleOfficeChatPanel } from '../actions';
import { unreadChatCount } from '../rooms';
import { chatPanel } from '../state';

/**
 * 99 is still shown as "99"; 100 becomes "99+", which keeps the badge narrow.
 */
export const countLabel = (count: number) => (count > 99 ? '99+' : String(count));

/**
 * The two hooks are called for the redraw, not for a value: the count is a plain read, and it
 * would go stale when messages arrive or the user changes.
 */
export function useUnreadChats(): number {
  useChatMessages();
  useEmitter(userChanged);
  return unreadChatCount();
}

function Launcher() {
  const unread = useUnreadChats();
  useEmitter(presenceChanged);
  // Every view but `closed` counts as open, the popped-out window too.
  const isOpen = useObservable(chatPanel, ({ view }) => view !== 'closed');
  const { people, title } = onlineSummary();
  return (
    <FloatingButton
      id="office-chat-fab"
      placeKey="zodaz_fab_pos_chat_v1"
      class={cx('chat-fab', unread > 0 && 'has-unread')}
      title="멤버 채팅 열기 (드래그하여 원하는 위치로 이동 · 위치 자동 기억)"
      aria-expanded={isOpen}
      onClick={() => toggleOfficeChatPanel()}
    >
      <span class="chat-fab-icon">
        <EmojiIcon emoji="💬" />
      </span>
      <span class="chat-fab-name">멤버 채팅</span>
      <small id="office-chat-online-dot" title={title}>
        {people}명
      </small>
      {unread > 0 && <b id="office-chat-unread-badge">{countLabel(unread)}</b>}
    </FloatingButton>
  );
}

export const ChatLauncher = () => (usePhoneLayout() ? null : <Launcher />);
/** On a phone every free corner lies on the calendar. */
export const PhoneChatLauncher = () => (usePhoneLayout() ? <Launcher /> : null);
