/*
 * Joins chat, notes, board and voices into one feature that the shell can mount. The object at the
 * end names the components for each place on the page, the shortcut, and two stages of work:
 * `wrap` connects this part with the rest of the program, and `start` holds what is to be run
 * afterwards or repeated. The functions above it serve the shortcut, the hourly purge and the
 * change of workspace.
 */
import { chatPreview } from '../calendar/outside-slots';
import { showPostits } from '../calendar/phone/nav';
import { isMyNote as myNoteTest, purgeExpiredArchivedMemos } from '../calendar/trash/memo-archive';
import { workspaceEntered } from '../core/app-events';
import { showToast } from '../core/toast';
import { withNewName as renameInMessage } from '../people/accounts';
import { onMemberRenamed } from '../people/renames';
import type { Feature } from '../shell/feature';
import { makeWayOnPhone } from '../shell/panels-on-phone';
import { openModals } from '../ui';
import { followArrivals } from './alerts';
import { Board } from './board/board';
import { MemoDetailModal } from './board/detail-modal';
import { openTab, showBoardTab } from './board/state';
import { toggleOfficeChatPanel } from './chat/actions';
import { SelectionCopyButton } from './chat/messages/selection-copy';
import { chatPanel, renameRoom } from './chat/state';
import { ChatLauncher, PhoneChatLauncher } from './chat/window/launcher';
import { ChatPanel } from './chat/window/panel';
import { chatPopout, followChatPopout } from './chat/window/popout';
import { followTitle } from './chat/window/window-title';
import { formatChatHumanPreview } from './members/content';
import { withNewName } from './members/message';
import { announceMyOfficePresence, followPresence } from './members/presence';
import { followReceipts } from './members/receipts';
import { focusQuickMemo, purgeLeftNotes, renameRecipient } from './notes/actions';
import { followNotificationClicks } from './notes/arrival-actions';
import { ArrivalPopup } from './notes/arrival-popup';
import { isMyNote } from './notes/rules';
import { GreetingButton, greetWithAssistant } from './voices/greeting';
import { voiceCard } from './voices/voice-list';

const HOUR_MS = 3_600_000;

/**
 * Listed in `start` both directly and on a timer, so it runs at the beginning and then every
 * 3,600,000 ms. Neither purge is waited for, so they may overlap and must not rely on each other's
 * order.
 */
function purge(): void {
  void purgeExpiredArchivedMemos();
  void purgeLeftNotes();
}

function writePostit() {
  // The board lies behind the form, and what is typed next belongs to neither.
  if (openModals.get().length)
    return showToast('열려 있는 창을 닫은 뒤에 Alt+M으로 포스트잇을 적을 수 있습니다.', 'warn');
  showPostits();
  // Only `dm` and `trash` are left for the `work` tab; on another tab the user stays where they
  // are. The focus is set after this, once the right tab has been chosen.
  if (openTab() === 'dm' || openTab() === 'trash') showBoardTab('work', false);
  focusQuickMemo();
  showToast('📌 빠른 포스트잇 메모 입력창으로 이동했습니다. (Ctrl+Enter로 즉시 등록)');
}

/** The rooms are the firm's. */
function closeOnSwitch(): void {
  workspaceEntered.on(() => {
    // The window goes first, because while it is open the wrapped `toggleOfficeChatPanel(false)`
    // has no effect.
    if (chatPopout.isOpen()) chatPopout.close();
    toggleOfficeChatPanel(false);
  });
}

export const messaging: Feature = {
  name: 'messaging',
  regions: { 'postit-board': Board, 'assistant-tools': GreetingButton },
  layers: [MemoDetailModal, ChatPanel, ChatLauncher, ArrivalPopup, SelectionCopyButton],
  phoneChips: [{ order: 45, Chip: PhoneChatLauncher }],
  settings: [voiceCard],
  shortcuts: [{ keys: 'Alt+KeyM', action: 'new-memo', run: writePostit }],
  wrap() {
    // These three calls hand messaging's own functions to slots that the calendar and the accounts
    // declare, so that those parts can use them without importing messaging.
    myNoteTest.fill(isMyNote);
    renameInMessage.fill(withNewName);
    // The arrow passes on the content alone, so further arguments from the caller can't reach the
    // formatter.
    chatPreview.fill((content) => formatChatHumanPreview(content));
    followReceipts();
    followPresence();
    followArrivals();
    followTitle();
    followChatPopout();
    makeWayOnPhone(chatPanel);
    greetWithAssistant();
    followNotificationClicks();
    closeOnSwitch();
    // Drafts, the shown room and a note's recipient go by the member's name, so each has to be
    // moved to the new one; otherwise a text already begun would stay under a name that is no
    // longer used.
    onMemberRenamed((former, name) => {
      renameRoom(former, name);
      renameRecipient(former, name);
    });
  },
  start: [announceMyOfficePresence, purge, () => void setInterval(purge, HOUR_MS)],
};
