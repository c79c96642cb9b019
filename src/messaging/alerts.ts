/** What happens when messages come in from other devices. */
import { cloudReloaded, rowsChanged, userChanged, workspaceEntered } from '../core/app-events';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { Memo } from '../core/types';
import { isLoggedOut } from '../people/device-user';
import { screenLockChanged } from '../people/screen-lock/lock';
import { unfoldPostits } from '../shell/frame/side-panel';
import { isPhoneLayout } from '../ui';
import { postits } from './board/postits';
import { readWatchedRoom } from './chat/compose/send';
import { getChatPeerTargetForMsg, isChatMsgUnreadForMe } from './chat/rooms';
import { chat, chatPanel, isInPopout, isWatching } from './chat/state';
import { isAlerted, markAlerted, skipAlerts } from './members/alerted';
import { beginningOf, formatChatHumanPreview } from './members/content';
import { memberKey } from './members/identity';
import { ALL, byTime, sentAt } from './members/message';
import { type Arrival, arrivals } from './notes/arrival';
import { dismissDmArrivalPopup, showRoleAwareArrivalPopup } from './notes/arrival-actions';
import { isDmUnreadForMe, isForAll } from './notes/rules';
import { speakSecretaryVoiceAlert } from './voices/play';

const HOUR = 3_600_000;
const TOO_OLD_MS = { chat: 6 * HOUR, dm: 12 * HOUR };
/** What is older when the program starts was announced where it came, or is found in the badges. */
const RECENT_MS = 180_000;
const PREVIEW_LENGTH = 85;
/** After a break, many arrive at once. */
const MOST_AT_ONCE = 2;

const isUnread = (memo: Memo) => isChatMsgUnreadForMe(memo) || isDmUnreadForMe(memo);
const ageOf = (memo: Memo) => (sentAt(memo) ? Date.now() - sentAt(memo) : 0);

function alert(memo: Memo): void {
  const isChat = memo.scope === 'chat';
  const kind = isChat ? 'chat' : 'dm';
  if (ageOf(memo) > TOO_OLD_MS[kind]) return;
  speakSecretaryVoiceAlert(kind);
  const target = isChat ? getChatPeerTargetForMsg(memo) : ALL;
  const isTyping = document.activeElement?.id === 'office-chat-input';
  // On a phone the popup would cover the chat; from the chat's own window, nobody sees it.
  if (isChat && isWatching(target) && (isTyping || isPhoneLayout() || isInPopout())) return;
  const text = isChat ? formatChatHumanPreview(memo.content) : memo.content || '📷 사진이 첨부된 쪽지입니다.';
  showRoleAwareArrivalPopup({
    kind,
    sender: memo.owner_name || '관리자',
    isForAll: isChat ? target === ALL : isForAll(memo),
    preview: beginningOf(text, PREVIEW_LENGTH),
    memoId: memo.id,
    target,
  });
}

/** Whoever comes to look at the room sees the message there. */
function dismissSeenArrival(): void {
  const { last, isShown, reply } = arrivals.get();
  const isSeen = last?.memoId && last.kind === 'chat' && isWatching(last.target);
  if (isShown && isSeen && !reply.trim()) dismissDmArrivalPopup();
}

/** What was taken back is read no more. A half-typed answer to it stays. */
function dismissTakenBack(): void {
  const { last, next, isShown, reply } = arrivals.get();
  const isGone = (arrival?: Arrival) => Boolean(arrival?.memoId && !findRow('cal_memos', arrival.memoId));
  if (isGone(next)) arrivals.patch({ next: undefined });
  if (!last || !isShown || !isGone(last)) return;
  if (reply.trim()) arrivals.patch({ last: { ...last, memoId: '', preview: '회수된 메시지입니다.' } });
  else dismissDmArrivalPopup();
}

/** Seeing a message comes before hearing of it. */
const AFTER_PAINT_MS = 30;

/** Until the cloud's rows are here for the first time, most of what comes is old. */
let isFirstLoad = true;

function alertArrivals(memos: readonly Memo[], isFirstLoad: boolean): void {
  if (isLoggedOut()) return;
  const arrived = memos.filter((memo) => isUnread(memo) && !isAlerted(memo.id)).sort(byTime);
  const known = isFirstLoad ? arrived.filter((memo) => ageOf(memo) > RECENT_MS) : [];
  skipAlerts(known.map(({ id }) => id));
  const fresh = arrived.filter((memo) => !known.includes(memo));
  // Before anything is shown: a message comes twice, by broadcast and with its row.
  markAlerted(fresh.map(({ id }) => id));
  for (const scope of ['dm', 'chat']) {
    fresh
      .filter((memo) => memo.scope === scope)
      .slice(-MOST_AT_ONCE)
      .forEach(alert);
  }
}

/** In a low window the board is folded, and a colleague's new post-it would stay unseen. */
function showNewPostits(): void {
  const idsOnBoard = () => new Set(postits().work.map(({ id }) => id));
  let known = idsOnBoard();
  rowsChanged.on(({ table, ids, source }) => {
    if (table !== 'cal_memos') return;
    const before = known;
    known = idsOnBoard();
    if (source === 'remote' && ids?.some((id) => known.has(id) && !before.has(id))) unfoldPostits();
  });
}

export function followArrivals(): void {
  showNewPostits();
  rowsChanged.on(({ table }) => table === 'cal_memos' && dismissTakenBack());
  rowsChanged.on(({ table, ids, source }) => {
    if (table !== 'cal_memos' || source !== 'remote') return;
    const isOld = isFirstLoad;
    setTimeout(() => {
      alertArrivals(ids ? ids.flatMap((id) => findRow('cal_memos', id) ?? []) : state.memos, isOld);
      readWatchedRoom();
    }, AFTER_PAINT_MS);
  });
  cloudReloaded.on(() => {
    isFirstLoad = false;
  });
  workspaceEntered.on(() => {
    isFirstLoad = true;
  });
  // What another member has not read is no news to this one.
  let member = memberKey();
  userChanged.on(() => {
    if (member === memberKey()) return;
    member = memberKey();
    skipAlerts(state.memos.filter(isUnread).map(({ id }) => id));
  });
  const look = () => {
    readWatchedRoom();
    dismissSeenArrival();
  };
  window.addEventListener('focus', look);
  document.addEventListener('visibilitychange', look);
  screenLockChanged.on(look);
  chat.on(dismissSeenArrival);
  chatPanel.on(dismissSeenArrival);
}
