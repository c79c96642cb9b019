/*
 * Saves or deletes the event held in the modal's draft. A save goes through an ordered list of
 * questions whose answers are gathered in one object. The storing step turns that object into a
 * change, starts the write, closes the form and only then waits for the outcome. Success messages
 * and follow-ups come after that wait, and a failed write gets none of them. Deleting follows the
 * same pattern of starting, closing and then waiting, but needs only the draft's id.
 */
import { offerToCard } from '../../books/party/card-offer';
import { removePartyOfSlip } from '../../books/party/clients';
import { isRecurring } from '../../books/recurrence';
import { remindOfIssuedPapers } from '../../books/rules/issued-papers';
import { saveWithSettlement } from '../../books/rules/settlement/booking';
import { rememberingPayments } from '../../books/rules/settlement/replaced-payment';
import { command } from '../../core/command';
import { commitRows, findRow } from '../../core/data/rows';
import { noteOnWaiting } from '../../core/outcome';
import { showToast } from '../../core/toast';
import { closeModal, confirmAction, isModalOpen, type Question, saveAfter } from '../../ui';
import { deleteEvent, restoreEvent } from '../actions/delete-event';
import { isThereOrRestored } from '../actions/deleted-question';
import { askAboutCost } from '../actions/double-costs';
import { textOfDeleting } from '../actions/month-question';
import { deleteQuestion, mayDelete, whereToRestore } from '../actions/quick-actions';
import { answersInForm } from '../automatics/client-in-title';
import { tellOfOverwritten } from '../combined-changes';
import { areOnlyTyped, EVENT_MODAL, eventDraft } from './draft';
import { askAboutSite } from './former-client';
import { closeSavedForm, leaveRestToNextForm } from './next-form';
import { eventAsOpened } from './open';
import { filesAreRead, isReadingFiles } from './reading';
import { type Answers, changeOf } from './saving/change';
import { hintsOnRepeating, notesOnSave, sayWhereHidden, warningsOnSave } from './saving/notes';
import {
  askAboutBill,
  askAboutBookedDeposit,
  askAboutLostSale,
  askAboutMonth,
  askAboutPlannedJob,
  askForAllReceived,
  askWhoseName,
  bookPayment,
  isComplete,
  mayChangeClient,
} from './saving/questions';

/** First whether there is anything to save, then whose it is, and only then what that client is billed and has paid. */
const QUESTIONS: readonly Question<Answers>[] = [
  () => (isReadingFiles() ? filesAreRead() : undefined),
  isComplete,
  () => mayChangeClient(saveEventFromModal),
  bookPayment,
  () => isThereOrRestored(eventDraft.get().id, '일정'),
  askAboutLostSale,
  askWhoseName,
  ({ siteCards }) => (siteCards ? { form: eventDraft.get() } : askAboutSite(eventDraft.get())),
  askForAllReceived,
  askAboutBill,
  askAboutPlannedJob,
  askAboutBookedDeposit,
  askAboutMonth,
];

async function store(answers: Answers): Promise<void> {
  const { id } = answers.form;
  // Read before the restore is started, because the message at the end still has to know that the
  // event was deleted.
  const wasDeleted = findRow('cal_events', id)?.is_deleted;
  if (wasDeleted) void restoreEvent(id);
  const change = changeOf(answers);
  const { present, stored, event, stages, cards, offer } = change;
  const warnings = warningsOnSave(change);
  const settled = saveWithSettlement(event, answers.deposit?.usesCredit);
  // "Paid" was chosen and nothing else, as by a click on the badge, which can take it back.
  const isOnlyMarked = areOnlyTyped('paymentStatus', 'paidAmount');
  // The promise is kept and not awaited here, so that the form can close while the write is under
  // way. Events and client cards go into one call.
  const saving = commitRows(
    {
      cal_events: [...(isOnlyMarked ? rememberingPayments(settled) : settled), ...stages],
      cal_clients: [...cards, ...(answers.siteCards ?? [])],
    },
    { audit: event.title },
  );
  // The next form may be open before the cloud has answered: what is said of this one is read now.
  const [notes, before] = [notesOnSave(change, answers), eventAsOpened.get()];
  void answersInForm.keep(change.form.title, event.client_name ?? '');
  // The change is in `state`, and a second press finds nothing to save.
  closeSavedForm();
  const outcome = await saving;
  // Any outcome but this one goes on, also one that still waits, for which a note is added to the
  // message.
  if (outcome === 'failed') return;
  const former = stored?.client_name?.trim();
  // A new event has no stored row, so `former` is undefined and `stored!` is reached only where
  // there is one.
  if (former && former !== event.client_name) void removePartyOfSlip(stored!);
  // For a new event the right side is undefined, so any cost that is set, even 0, counts as
  // changed.
  if (event.expense_amount !== stored?.expense_amount) void askAboutCost(event);
  const waits = noteOnWaiting(outcome);
  const done = stored ? '일정이 수정되었습니다.' : '새 일정이 등록되었습니다.';
  const restored = wasDeleted && `♻️ 삭제되어 있던 일정을 복구해 저장했습니다.${waits}`;
  // `restored` is falsy unless the event was deleted, and then its text replaces the usual one,
  // without the notes.
  showToast(restored || `${done}${waits}${notes}`, 'success');
  offerToCard(offer);
  if (before && present) tellOfOverwritten({ own: event, theirs: present, before, merged: event });
  for (const warning of warnings) showToast(warning, 'warn');
  remindOfIssuedPapers(stored, event);
  for (const hint of hintsOnRepeating(event)) showToast(hint, 'info');
  sayWhereHidden(event);
}

export const saveEventFromModal = command('saveEventFromModal', async (): Promise<void> => {
  // What the first matter books is shown before it is saved.
  if (leaveRestToNextForm()) return;
  // The form is read from the draft anew on each call, while site cards from earlier answers are
  // carried over, so the question about the site isn't asked twice.
  const begin = (former?: Answers) => ({ form: eventDraft.get(), siteCards: former?.siteCards });
  return saveAfter(QUESTIONS, begin, store, () => isModalOpen(EVENT_MODAL));
});

export const deleteEventFromModal = command('deleteEventFromModal', async () => {
  // An event that was never saved has no row under the draft's id, and nothing happens.
  const event = findRow('cal_events', eventDraft.get().id);
  if (!event || !mayDelete(event)) return;
  // An event that doesn't recur and has no text about its deletion goes without a question.
  if ((isRecurring(event) || textOfDeleting(event)) && !(await confirmAction(deleteQuestion(event)))) return;
  const deleting = deleteEvent(event.id);
  closeModal(EVENT_MODAL);
  if ((await deleting) === 'failed') return;
  showToast(`일정이 삭제되었습니다. (${whereToRestore('[백업·변경이력] 탭에서 언제든 복원 가능')})`);
});
