/** What the user can do with what has just come, in the popup and in the desktop's notification. */
import { showPostits } from '../../calendar/phone/nav';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { notifyInBrowser } from '../../core/device/notification';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import { isPageCovered } from '../../people/page-cover';
import { openModals } from '../../ui';
import { openMemoDetailModal } from '../board/detail-modal';
import { showBoardTab } from '../board/state';
import { openOfficeChatToTarget } from '../chat/actions';
import { sendToRoom } from '../chat/compose/send';
import { _isAppActivelyFocused, focusChatInput } from '../chat/state';
import { isBossMember } from '../members/identity';
import { ALL } from '../members/message';
import { markDmAsRead, noteFilter, rememberRecipient, replyToDmSender, sendNote } from './actions';
import { type Arrival, arrivals, headlineOf, showArrival } from './arrival';
import { isDmVisibleToMe } from './rules';

export const dismissDmArrivalPopup = command('dismissDmArrivalPopup', () => {
  const { last, next, isHeld } = arrivals.get();
  // The next one stands under the same pointer.
  arrivals.set({ last: next ?? last, isShown: Boolean(next), reply: '', isHeld: isHeld && Boolean(next) });
});

/** A modal lies over the board; the window of one note lies over the modal. */
const isBoardCovered = () => openModals.get().length > 0;

type Conversation = Pick<Arrival, 'kind' | 'sender' | 'target' | 'memoId'>;

/** With `keepTab`, the next start opens the board with its notes too. */
function openConversation({ kind, sender, target, memoId }: Conversation, keepTab = false): void {
  dismissDmArrivalPopup();
  if (kind === 'chat') {
    openOfficeChatToTarget(target || sender || ALL);
    focusChatInput();
    return;
  }
  showPostits();
  noteFilter.set('all');
  // What is written beside the note is an answer to it.
  if (sender) rememberRecipient(sender);
  showBoardTab('dm', keepTab);
  if (memoId) markDmAsRead(memoId, true);
  if (isBoardCovered()) openMemoDetailModal(memoId);
  document.getElementById('bottom-memo-card')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}

export const openDmFromArrivalPopup = command('openDmFromArrivalPopup', () => {
  const { last } = arrivals.get();
  if (last) openConversation(last, true);
});

const replyFromArrivalPopup = command('replyFromArrivalPopup', () => {
  const { last } = arrivals.get();
  if (last?.kind !== 'dm' || isBoardCovered()) return openDmFromArrivalPopup();
  dismissDmArrivalPopup();
  showPostits();
  replyToDmSender(last.sender, last.memoId);
});

/** True when the text has been sent. Without one, the conversation opens. */
export const sendQuickReplyFromArrivalPopup = command(
  'sendQuickReplyFromArrivalPopup',
  (given?: string): boolean => {
    const { last, reply } = arrivals.get();
    const text = (given || reply).trim();
    if (!last || !text) {
      replyFromArrivalPopup();
      return false;
    }
    const { kind, sender, target, memoId, isSample } = last;
    if (isSample) {
      dismissDmArrivalPopup();
      showToast('🔔 알림 점검용 예시라 답장은 보내지 않았습니다.');
      return false;
    }
    if (kind === 'dm') markDmAsRead(memoId, true);
    const room = target === ALL ? '전체 단톡방' : `${target}님`;
    const isSent =
      kind === 'dm'
        ? sendNote(sender, text, '', `✉️ ${sender}님에게 바로 답장 쪽지를 보냈습니다.`)
        : sendToRoom(target, { content: text }, `💬 ${room}에게 답장을 전송했습니다!`);
    if (isSent) dismissDmArrivalPopup();
    return isSent;
  },
);

function notifyOutside(arrival: Arrival): void {
  const { kind, sender, preview, target, memoId } = arrival;
  // A locked screen keeps the words to itself.
  const [title, body] = [headlineOf(arrival), isPageCovered() ? `[${sender}]` : `[${sender}] ${preview}`];
  const notify = hostBridge()?.notifyNative;
  if (!notify) {
    if (globalThis.Notification?.permission === 'default') void Notification.requestPermission();
    if (document.visibilityState === 'visible') return;
    notifyInBrowser(title, body, () => {
      window.focus();
      openConversation(arrival);
    });
    return;
  }
  notify({ title, body, kind, sender, chatTarget: target, memoId, isBoss: isBossMember() }).catch((error) =>
    console.warn('[arrival]', error),
  );
}

/** In the page, and on the desktop for a user who is looking elsewhere. */
export function showRoleAwareArrivalPopup(arrival: Arrival): void {
  if (!_isAppActivelyFocused()) notifyOutside(arrival);
  showArrival(arrival);
}

export function followNotificationClicks(): void {
  hostBridge()?.onArrivalNotificationOpen?.(({ kind, sender, chatTarget, memoId }) => {
    if (kind !== 'chat' && kind !== 'dm') return;
    // The system still lists what came for whoever was logged in before.
    const note = findRow('cal_memos', memoId);
    if (kind === 'dm' && note && !isDmVisibleToMe(note)) return;
    openConversation({ kind, sender, target: chatTarget, memoId });
  });
}
