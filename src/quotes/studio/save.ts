import { offerToCard } from '../../books/party/card-offer';
import { savedQuotesOf } from '../../books/quotes/numbers';
import { reminderOfReopening } from '../../books/reopened';
import { isOffer } from '../../books/rules/classify';
import { remindOfIssuedPapers } from '../../books/rules/issued-papers';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { noteOnRepeatedBill, noteOnSameSum, sameSaleOf } from '../../books/rules/repeats';
import { markPayment } from '../../books/rules/settlement/payment-badge';
import { replacedDeposit } from '../../books/rules/settlement/replaced-payment';
import { noteOnSurplus } from '../../books/rules/settlement/surplus';
import { mayStore } from '../../books/visibility';
import { restoreEvent } from '../../calendar/actions/delete-event';
import { isThereOrRestored } from '../../calendar/actions/deleted-question';
import { askAboutDeposit, mayHoldDeposit } from '../../calendar/actions/deposit-question';
import { monthQuestion } from '../../calendar/actions/month-question';
import { partyQuestion } from '../../calendar/actions/party-question';
import { tellOfOverwritten } from '../../calendar/combined-changes';
import { command } from '../../core/command';
import { commitRows, findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { inBrackets } from '../../core/values/text';
import { askAgain, beginQuestions } from '../../ui';
import {
  clientOf,
  findSavedQuote,
  isLaterOrder,
  isSameOffer,
  nextOrSameVersion,
  vaultDataOf,
  withVaultData,
} from '../vault/saved-quote';
import { forCardOf, keepSiteOf, recipientOf } from './client';
import { isEmptyDocument, QUOTE_TITLE, readStudio, studioDraft, titleOfItems } from './draft';
import {
  findLiveEvent,
  formOf,
  hasUnsavedText,
  jobAsLoaded,
  keepPlaceOnCalendar,
  noteBooked,
  noteSaved,
  paymentFieldsOf,
  takeColleaguesChanges,
  takePriceOfJob,
  titleThatHolds,
  withTextsOfJob,
} from './form-of';
import { firstJobIdOf, hasValidTotal, inventJobTitle, isUnbilled, jobRows, keepsItsMoney } from './job';
import { mayUseStudio } from './rights';
import { beginAnew, chooseJob, isPaidByAnother, isTakenOver, takeColleaguesQuote } from './which-job';

/** The saved quote of a job that was opened by itself. Where there are several, none is known to be the agreed one. */
function quoteBehind(job: CalendarEvent | undefined): CalendarEvent | undefined {
  const [quote, ...others] = job && !keepsItsMoney(job) ? savedQuotesOf(job.id) : [];
  return quote && !others.length ? findSavedQuote(quote.id) : undefined;
}

/**
 * "Paid" and "unpaid", chosen for a job that keeps the price that was read, are marked as on its badge: a deposit that
 * the one replaces comes back with the other.
 */
function takeMark(job: CalendarEvent, read: number): 'paid' | 'unpaid' | undefined {
  const { paymentStatus: status, loadedPaymentStatus: before, priced } = readStudio();
  const isRepriced = [Number(job.amount), read].some((total) => total !== priced.grandTotal);
  if (status === before || isRepriced || isUnbilled(job) || keepsItsMoney(job)) return undefined;
  const mark = status === 'billed' && replacedDeposit(job) ? 'unpaid' : status;
  if (mark !== 'paid' && mark !== 'unpaid') return undefined;
  studioDraft.set({ paymentStatus: before }, 'initial');
  return mark;
}

/**
 * Creates or updates the job, and tells whether it was stored. The draft names the job before anything is
 * awaited, so a second press updates the same one.
 */
export const saveQsmStudioToCalendar = command('saveQsmStudioToCalendar', async (): Promise<boolean> => {
  if (!mayUseStudio(saveQsmStudioToCalendar)) return false;
  if (isEmptyDocument(readStudio())) {
    showToast('거래처명, 건명, 또는 산출 품목을 입력해 주세요.', 'warn');
    return false;
  }
  const isOutdated = beginQuestions();
  const read = readStudio().priced.grandTotal;
  if (!hasValidTotal(readStudio())) return false;
  const { client, eventId, vaultId } = studioDraft.get();
  // A saved quote is booked anew. A job by itself comes back as it was, with its payments.
  const linked = vaultId ? undefined : findRow('cal_events', eventId);
  const deleted = linked?.is_deleted ? linked : undefined;
  if (deleted && !(await isThereOrRestored(eventId, '일정'))) return false;
  const askClient = partyQuestion(client);
  if (askClient) {
    const meant = await askClient();
    if (!meant) return false;
    studioDraft.set({ client: meant });
  }
  takeColleaguesQuote();
  // Without a question nothing is awaited before the draft names its job.
  const isChosen = chooseJob(deleted);
  if (isChosen !== true && !(await isChosen)) return false;
  // Only now is it sure that this is no sale of its own, beside which the deleted one would be owed again.
  if (deleted && studioDraft.get().eventId === eventId) void restoreEvent(eventId);
  const stored = findLiveEvent(studioDraft.get().eventId);
  if (!mayStore(stored)) return false;
  if (stored) keepSiteOf(stored);
  if (stored && studioDraft.get().vaultId) {
    keepPlaceOnCalendar(stored);
    takePriceOfJob(stored);
  } else if (stored) takeColleaguesChanges(formOf(stored));
  const { paymentStatus: chosen } = studioDraft.get();
  const mark = stored && takeMark(stored, read);
  const opened = findSavedQuote(studioDraft.get().vaultId);
  // Linked to the next client's job, the first one's quote would change that when it is booked.
  if (!stored && opened && isTakenOver(opened)) {
    beginAnew();
    studioDraft.set({ vaultId: '' });
  }
  const quote = findSavedQuote(studioDraft.get().vaultId);
  const isOrder = !stored && studioDraft.get().paymentStatus !== 'none';
  if (isOrder && quote && isLaterOrder(quote) && studioDraft.originOf('date') !== 'user')
    studioDraft.set({ date: today() }, 'initial');
  const title = titleThatHolds() || inventJobTitle(readStudio());
  // The saved quote's own title is made when that is saved.
  if (!quote) studioDraft.set({ title });

  const form = { ...readStudio(), title };
  const own = stored && quote ? withTextsOfJob(form, stored) : form;
  const doc = stored && quote && isPaidByAnother(stored, quote) ? { ...own, ...recipientOf(stored) } : own;
  const isNewlyPaid = !stored && doc.paymentStatus === 'paid';
  const money = { party: doc.client, before: 0, typed: isNewlyPaid ? doc.priced.grandTotal : 0 };
  const answered = mayHoldDeposit(money) ? await askAboutDeposit(money) : undefined;
  if (answered === null) return false;
  if (isOutdated() && answered) return askAgain(saveQsmStudioToCalendar);
  const isRaised = stored && doc.priced.grandTotal > read;
  const firstId = quote && !vaultDataOf(quote).linkedEventId ? firstJobIdOf(quote) : undefined;
  const rows = jobRows(
    doc,
    stored,
    findRow('cal_events', firstId) ? undefined : firstId,
    answered?.usesCredit ? answered.received : isRaised ? read : undefined,
  );
  const job = rows[0]!;
  const marked = mark ? markPayment(stored!, mark) : [];
  const changed = [job, ...marked].map((after) => ({ before: findRow('cal_events', after.id), after }));
  const askAboutMonth = stored && monthQuestion(changed);
  if (askAboutMonth) {
    const isWilling = await askAboutMonth();
    // The payment that was chosen is still to be marked.
    if (!isWilling || isOutdated()) studioDraft.set({ paymentStatus: chosen });
    if (!isWilling) return false;
    if (isOutdated()) return askAgain(saveQsmStudioToCalendar);
  }
  // What was agreed on is the offer from now on. Opened again, the refused one would be billed and printed.
  const typed = readStudio();
  const offer = quote ?? quoteBehind(stored);
  // The open quote takes a new title or phone number too: nothing that was typed is left unsaved.
  const isChanged = offer && (!isSameOffer(offer, typed) || (quote && hasUnsavedText()));
  const isRevised = isChanged && clientOf(offer) === typed.client;
  const agreed = isRevised
    ? nextOrSameVersion(offer, {
        ...typed,
        // The job's title begins with its work stage.
        title: (quote ? titleThatHolds() : titleWithoutTag(title)) || titleOfItems(typed, QUOTE_TITLE),
        date: offer.start_date,
        stage: vaultDataOf(offer).quoteStage,
      })
    : quote;
  // Without the link, promoting the saved quote later would book the same sale a second time.
  const isStageChosen = studioDraft.originOf('stage') === 'user';
  const isAccepted = !isOffer(job) && (!stored || isOffer(stored));
  const isNoted = agreed === quote && !isStageChosen && !isAccepted;
  if (agreed && !(isNoted && vaultDataOf(agreed).linkedEventId === job.id)) {
    const present = isAccepted ? '계약확정' : vaultDataOf(agreed).quoteStage;
    const quoteStage = isStageChosen ? typed.stage : present;
    rows.push(withVaultData(agreed, { linkedEventId: job.id, quoteStage }));
    studioDraft.set({ stage: quoteStage }, 'initial');
  }
  // A colleague has planned the work with its price, on the day on which it is done.
  const planned =
    isChosen === true
      ? sameSaleOf({ party: doc.client, amount: Number(job.amount), date: doc.date })
      : undefined;
  const forCard = forCardOf(form);
  const saving = [commitRows({ cal_events: rows, cal_clients: forCard.cards }, { audit: job.title })];
  if (mark) {
    const remind = reminderOfReopening([job.id]);
    const marking = commitRows(
      { cal_events: markPayment(findLiveEvent(job.id)!, mark) },
      { audit: job.title },
    );
    saving.push(marking);
    void remind(marking);
  }
  studioDraft.set({ eventId: job.id, ...paymentFieldsOf(mark ? findLiveEvent(job.id) : job) });
  // A title that was made of the rows is made anew in the studio too: the next message quotes it.
  if (quote && isRevised) studioDraft.set({ title: agreed!.title });
  // The saved quote may still be another one than its job.
  if (quote) noteBooked(job, { ...form, title: readStudio().title });
  const before = quote ? undefined : jobAsLoaded();
  if (!quote || isRevised) noteSaved();
  if ((await Promise.all(saving)).includes('failed')) return false;

  if (stored && before?.id === job.id) tellOfOverwritten({ own: job, theirs: stored, before, merged: job });
  const text = `✏️ 저장 완료 · 편집 모드: [${doc.date}] ${job.title}`;
  if ((!stored || isRevised) && studioDraft.get().eventId === job.id)
    studioDraft.set({ badge: { mode: 'saved', text, tone: 'success' } });

  const name = inBrackets(job.title);
  if (isOffer(job) && !(stored && isOffer(stored)))
    showToast(
      `💾 ${name} 견적이 달력(${doc.date})에 등록되었습니다. 청구하기 전까지 미수금에 들어가지 않습니다.`,
      'success',
    );
  else if (stored) {
    const keepsPayment = doc.paymentStatus === doc.loadedPaymentStatus && !keepsItsMoney(stored);
    const surplus = keepsPayment ? noteOnSurplus(stored, job, stored.paid_amount) : '';
    showToast(`💾 ${name} 일정 및 견적·거래명세 내역이 업데이트되었습니다!${surplus}`, 'success');
  } else {
    // An accepted quote seldom has a day for its work yet, and would count as undone tomorrow.
    const advice = quote && doc.date === today() ? ' 작업일이 정해지면 일정을 그날로 옮겨 주세요.' : '';
    showToast(
      `💾 ${name} 내역이 달력(${doc.date})과 통합 장부에 등록되었습니다!${advice}${noteOnRepeatedBill(job) || noteOnSameSum(planned?.date, doc.date)}`,
      'success',
    );
  }
  offerToCard(forCard.offer);
  if (stored) remindOfIssuedPapers(stored, job);
  return true;
});
