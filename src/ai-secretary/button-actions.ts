/** Does what a button of a message says. */

import { askAboutDoubleCosts } from '../calendar/actions/double-costs';
import { mayLeaveForm, openEventModal } from '../calendar/event-modal/open';
import { showDay } from '../calendar/views';
import { profileDraft, toggleClientProfileEditor } from '../clients/history/profile';
import { openClientHistoryModal } from '../clients/history/view';
import { showToast } from '../core/toast';
import { openErpVoucherModal } from '../ledger/voucher/commands';
import { printFromQsmStudio } from '../quotes/studio/outputs';
import { saveQsmToQuoteVault } from '../quotes/vault/commands';
import { shareMonthlyCalendarKakaoPdf } from '../reports/calendar/sheet';
import { HOME_TAB, switchTab } from '../shell/navigation';
import { openUnpaidKakaoReminderModal } from '../statements/unpaid/reminder-modal';
import { copyWithFeedback, openModals } from '../ui';
import { openMailRules, openShareCentre } from './actions/directory';
import { openVendorDocPdf, shareVendorDocKakao } from './actions/documents';
import { undoUpdate, updateChosen } from './actions/events/change-event';
import { deleteChosen, renderDeleteConfirm } from './actions/events/delete-event';
import { cancelCard } from './actions/events/event-cards';
import { changeAll, deleteAll, restoreAll, undoChanges } from './actions/events/many-events';
import { doCommitEv, followTypedClient } from './actions/events/new-event';
import { bookFromCard } from './actions/ledger/book';
import { cancelBooked, switchCalendar } from './actions/ledger/booked-card';
import { dropEntry, followTypedParty, payWaitingBill } from './actions/ledger/entry-card';
import { forgetMemory, saveOffered, showMemories, undoMemory } from './actions/memories';
import { doCommitMemo } from './actions/memos';
import { copyQuote, loadQuote } from './actions/quote';
import { openScreenIfAllowed } from './actions/screens';
import { copyScheduleForKakaoInAi } from './actions/share-schedule';
import { changeMessage, findMessage, setValue } from './conversation';
import { buyCredit, checkCredit } from './credit';
import { memoryPanelRequested } from './memory/memory';
import { isAsBooked } from './money/booking';
import { likelyDoublesBetween } from './money/figures';
import { applyAiDraftToQuoteStudio, undoInlineAiQuoteDraft } from './quotes/studio';
import { answeringRefusals } from './refusals';
import { drawer } from './screen/panel';
import type { ButtonAction, ButtonActions, Message, MessageButton } from './types';
import { chooseParty } from './whose-order';

/**
 * The mapped type demands a handler for each name in ButtonActions, with the arguments of that
 * name, so a new action without one doesn't compile. What a handler returns goes back through
 * pressButton to its caller.
 */
const ACTIONS: { [Name in keyof ButtonActions]: (args: ButtonActions[Name], message: Message) => unknown } = {
  openScreen: ({ screen, party }) => openScreenIfAllowed(screen, party),
  openDocument: ({ party, docType, month }) => openVendorDocPdf(party, docType, month),
  // A party fixed in the button wins over the one chosen in the message's field. The same holds
  // for the reminder below, which warns instead of going on when neither is there.
  shareDocument: ({ party, docType, as }, { values }) =>
    shareVendorDocKakao(party ?? values['party'] ?? '', docType, as),
  remindUnpaid({ party }, { values }) {
    const name = party ?? values['party'];
    return name ? openUnpaidKakaoReminderModal(name) : showToast('거래처를 선택해 주세요!', 'warn');
  },
  openShareCentre: ({ party }) => openShareCentre({ params: { vendorName: party } }),
  openScheduledMail: ({ party }) => openMailRules(party),
  // Opens the client's window and switches its editor on before the details from the message are
  // put into the draft.
  editClient({ party, details }) {
    openClientHistoryModal(party);
    toggleClientProfileEditor(true, party);
    profileDraft.set({ name: party, ...details });
  },
  shareCalendar: () => shareMonthlyCalendarKakaoPdf(),
  copySchedule: copyScheduleForKakaoInAi,
  copyText: ({ text, toast }) => copyWithFeedback(text, { toast }),

  // The form may hold unsaved input, so leaving it is asked about first, and a refusal opens
  // nothing. The void hides the outcome, so the caller gets undefined either way.
  openEvent: async ({ id }) => void ((await mayLeaveForm()) && openEventModal(id)),
  addEvent: async ({ date }) => void ((await mayLeaveForm()) && openEventModal(null, date)),
  // The calendar's tab is brought up before the day is chosen, since the press may come from
  // another screen.
  showDate({ date }) {
    switchTab(HOME_TAB);
    showDay(date);
    showToast(`📅 달력을 [${date}] 날짜로 이동했습니다!`, 'info');
  },
  commitMemo: doCommitMemo,
  commitEvent: doCommitEv,
  cancelCard,
  updateEvent: updateChosen,
  undoUpdate,
  askDelete: renderDeleteConfirm,
  deleteEvent: deleteChosen,
  deleteEvents: deleteAll,
  restoreEvents: restoreAll,
  changeEvents: changeAll,
  undoChanges,

  chooseParty,
  bookEntry: bookFromCard,
  dropEntry,
  payBill: payWaitingBill,
  openVoucher: ({ id, voucher }) => openErpVoucherModal(id, voucher),
  switchCalendar,
  // What a colleague has corrected since isn't what the card tells of, and is shown first.
  cancelEntry: (args, message) =>
    isAsBooked(args.id, args.entry) ? cancelBooked(args, message) : renderDeleteConfirm(args),
  // The message carries just the two dates. The doubles are looked up at the press, so costs
  // corrected since then are judged as they are now.
  checkDoubleCosts: ({ from, to }) => askAboutDoubleCosts(likelyDoublesBetween(from, to)),

  loadQuote,
  saveQuote: () => saveQsmToQuoteVault(true, false),
  printQuote: () => printFromQsmStudio('quote'),
  copyQuote,
  refillQuote: ({ draft }) => applyAiDraftToQuoteStudio(draft),
  undoQuote: () => undoInlineAiQuoteDraft(),

  saveMemory: saveOffered,
  forgetMemory,
  undoMemory,
  showMemories,
  openMemoryPanel: () => memoryPanelRequested.emit(),

  buyCredit,
  checkCredit,
};

/** The user types or chooses in a field of a message. */
export function editField(messageId: string, name: string, value: string): void {
  // Must come first: the two functions below get nothing but the message's id, so the new value
  // has to be in the message before they run.
  setValue(messageId, name, value);
  if (name === 'party' || name === 'date') {
    followTypedParty(messageId);
    followTypedClient(messageId);
  }
}

/**
 * Also for a row that can be pressed. Answers what the action answers, so that a typed yes knows whether the card was
 * saved. A press while an earlier one works is ignored: a double click books once.
 */
export async function pressButton(
  messageId: string,
  pressed: MessageButton | ButtonAction,
): Promise<unknown> {
  const message = findMessage(messageId);
  // Nothing runs for a message that is gone, is at work or was restored.
  if (!message || message.busy || message.isRestored) return undefined;
  // Set before the first await, so a second click already finds the message busy. A pressed row
  // has no label and sets no such mark.
  if ('label' in pressed) changeMessage(messageId, () => ({ busy: pressed }));
  // The compiler can't tie the action's name to its own arguments once both come from a union,
  // hence the cast. The types of ButtonAction keep the two together.
  const run = ACTIONS[pressed.action] as (args: unknown, message: Message) => unknown;
  // Counted before the action, to tell afterwards whether it has opened a window.
  const modals = openModals.get().length;
  try {
    // The await is needed here: with a bare return, the finally block would run at once and free
    // the button while the action still works.
    return await answeringRefusals(() => run(pressed.args, message));
  } finally {
    // Compares numbers, so an action that closes one window and opens another leaves the drawer
    // where it is.
    if (openModals.get().length > modals) drawer.makeRoom();
    // Also runs after a failure, so that the button can be tried again. If the action has removed
    // the message, no id matches and nothing changes.
    changeMessage(messageId, () => ({ busy: undefined }));
  }
}
