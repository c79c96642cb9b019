import { offerToCard } from '../../books/party/card-offer';
import { reminderOfReopening } from '../../books/reopened';
import { isOffer } from '../../books/rules/classify';
import { remindOfIssuedPapers } from '../../books/rules/issued-papers';
import { noteOnRepeatedBill, noteOnSameSum, sameSaleOf } from '../../books/rules/repeats';
import { markPayment } from '../../books/rules/settlement/payment-badge';
import { noteOnSurplus } from '../../books/rules/settlement/surplus';
import { mayStore } from '../../books/visibility';
import { restoreEvent } from '../../calendar/actions/delete-event';
import { isThereOrRestored } from '../../calendar/actions/deleted-question';
import { askAboutDeposit, mayHoldDeposit } from '../../calendar/actions/deposit-question';
import { monthQuestion } from '../../calendar/actions/month-question';
import { tellOfOverwritten } from '../../calendar/combined-changes';
import { commitRows, findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { inBrackets } from '../../core/values/text';
import { type Question, saveAfter } from '../../ui';
import { findSavedQuote, isLaterOrder } from '../vault/saved-quote';
import { forCardOf, keepSiteOf } from './client';
import { isEmptyDocument, propose, readStudio, studioDraft } from './draft';
import {
  findLiveEvent,
  formOf,
  jobAsLoaded,
  keepPlaceOnCalendar,
  noteBooked,
  noteSaved,
  paymentFieldsOf,
  takeColleaguesChanges,
  takePriceOfJob,
} from './form-of';
import { hasValidTotal, keepsItsMoney } from './job';
import type { JobChange } from './job-change';
import { type Answers, agreedQuote, changeOfJob } from './job-change';
import { studioCommand } from './rights';
import { askAboutUnpricedJob } from './unpriced-job';
import { beginAnew, chooseJob, isTakenOver, takeColleaguesQuote } from './which-job';
import { clientQuestion } from './whose-client';

function noteOnNewJob({ job, quote, doc: { date } }: JobChange, plannedOn?: string): string {
  // An accepted quote seldom has a day for its work yet, and would count as undone tomorrow.
  const advice = quote && date === today() ? ' 작업일이 정해지면 일정을 그날로 옮겨 주세요.' : '';
  const repeated = noteOnRepeatedBill(job) || noteOnSameSum(plannedOn, date);
  return `내역이 달력(${date})과 통합 장부에 등록되었습니다!${advice}${repeated}`;
}

/** What the user hears of the saved job. `plannedOn`: a colleague has planned the same work with its price on that day. */
function noteOnSave(change: JobChange, plannedOn?: string): string {
  const { job, stored, doc } = change;
  const name = `💾 ${inBrackets(job.title)}`;
  if (isOffer(job) && !(stored && isOffer(stored)))
    return `${name} 견적이 달력(${doc.date})에 등록되었습니다. 청구하기 전까지 미수금에 들어가지 않습니다.`;
  if (!stored) return `${name} ${noteOnNewJob(change, plannedOn)}`;
  const keepsPayment = doc.paymentStatus === doc.loadedPaymentStatus && !keepsItsMoney(stored);
  const surplus = keepsPayment ? noteOnSurplus(stored, job, stored.paid_amount) : '';
  return `${name} 일정 및 견적·거래명세 내역이 업데이트되었습니다!${surplus}`;
}

function isComplete(): boolean {
  const doc = readStudio();
  if (!isEmptyDocument(doc)) return hasValidTotal(doc);
  showToast('거래처명, 건명, 또는 산출 품목을 입력해 주세요.', 'warn');
  return false;
}

async function askAboutDeleted(job: CalendarEvent): Promise<boolean> {
  if (!(await isThereOrRestored(job.id, '일정')) || !(await chooseJob(job))) return false;
  // Only now is it sure that this is no sale of its own, beside which the deleted one would be owed again.
  if (studioDraft.get().eventId === job.id) void restoreEvent(job.id);
  return true;
}

function askWhichJob() {
  const { eventId, vaultId } = studioDraft.get();
  // A saved quote is booked anew. A job by itself comes back as it was, with its payments.
  const linked = vaultId ? undefined : findRow('cal_events', eventId);
  takeColleaguesQuote();
  const isChosen = linked?.is_deleted ? askAboutDeleted(linked) : chooseJob();
  return isChosen === true || isChosen.then((isJobChosen) => isJobChosen && { isJobChosen });
}

/** What has become of the job, or of its quote, since they were loaded. */
function takeChanges(): boolean {
  const { eventId, vaultId, paymentStatus } = studioDraft.get();
  const [stored, quote] = [findLiveEvent(eventId), findSavedQuote(vaultId)];
  if (!mayStore(stored)) return false;
  if (stored) keepSiteOf(stored);
  if (stored && vaultId) {
    keepPlaceOnCalendar(stored);
    takePriceOfJob(stored);
  } else if (stored) takeColleaguesChanges(formOf(stored));
  else if (quote && isTakenOver(quote)) {
    // Linked to the next client's job, the first one's quote would change that when it is booked.
    beginAnew();
    studioDraft.set({ vaultId: '' });
  } else if (quote && paymentStatus !== 'none' && isLaterOrder(quote)) propose({ date: today() });
  return true;
}

function askAboutPaid() {
  const { eventId, client: party, paymentStatus, priced } = readStudio();
  const isNewlyPaid = paymentStatus === 'paid' && !findLiveEvent(eventId);
  const money = { party, before: 0, typed: isNewlyPaid ? priced.grandTotal : 0 };
  return mayHoldDeposit(money)
    ? askAboutDeposit(money).then((paid) => paid && (!paid.usesCredit || { received: paid.received }))
    : undefined;
}

function askAboutMonth(answers: Answers) {
  const stored = findLiveEvent(studioDraft.get().eventId);
  if (!stored) return undefined;
  const { job, mark } = changeOfJob(answers);
  const changed = [job, ...(mark ? markPayment(stored, mark) : [])];
  return monthQuestion(changed.map((after) => ({ before: findRow('cal_events', after.id), after })))?.();
}

/** Whose the document is decides which job it updates, and that job decides what is billed and paid. */
const QUESTIONS: readonly Question<Answers>[] = [
  isComplete,
  () => clientQuestion()?.(),
  askWhichJob,
  askAboutUnpricedJob,
  takeChanges,
  askAboutPaid,
  askAboutMonth,
];

async function store(answers: Answers): Promise<boolean> {
  const change = changeOfJob(answers);
  const { form, stored, quote, doc, mark, rows, job } = change;
  const agreed = agreedQuote(change);
  const sale = { party: doc.client, amount: Number(job.amount), date: doc.date };
  const planned = answers.isJobChosen ? undefined : sameSaleOf(sale);
  const { cards, offer } = forCardOf(form);
  const changed = agreed ? [...rows, agreed.row] : rows;
  const saving = [commitRows({ cal_events: changed, cal_clients: cards }, { audit: job.title })];
  if (mark) {
    const remind = reminderOfReopening([job.id]);
    const marking = commitRows(
      { cal_events: markPayment(findLiveEvent(job.id)!, mark) },
      { audit: job.title },
    );
    saving.push(marking);
    void remind(marking);
  }
  // The draft names its job before the cloud has answered: a second press updates the same one.
  studioDraft.set({ eventId: job.id, ...paymentFieldsOf(mark ? findLiveEvent(job.id) : job) });
  if (agreed) studioDraft.set({ stage: agreed.stage }, 'initial');
  // A title that was made of the rows is made anew in the studio too: the next message quotes it.
  if (!quote) studioDraft.set({ title: form.title });
  else if (agreed?.isRevised) studioDraft.set({ title: agreed.row.title });
  // The saved quote may still be another one than its job.
  if (quote) noteBooked(job, { ...form, title: readStudio().title });
  const before = quote ? undefined : jobAsLoaded.get();
  if (!quote || agreed?.isRevised) noteSaved();
  if ((await Promise.all(saving)).includes('failed')) return false;

  if (stored && before?.id === job.id) tellOfOverwritten({ own: job, theirs: stored, before, merged: job });
  const text = `✏️ 저장 완료 · 편집 모드: [${doc.date}] ${job.title}`;
  if ((!stored || agreed?.isRevised) && studioDraft.get().eventId === job.id)
    studioDraft.set({ badge: { mode: 'saved', text, tone: 'success' } });
  showToast(noteOnSave(change, planned?.date), 'success');
  offerToCard(offer);
  if (stored) remindOfIssuedPapers(stored, job);
  return true;
}

/** Creates or updates the job, and tells whether it was stored. */
export const saveQsmStudioToCalendar = studioCommand('saveQsmStudioToCalendar', async () => {
  const read = readStudio().priced.grandTotal;
  const begin = (former?: Answers) => ({ read, isJobChosen: former?.isJobChosen });
  return (await saveAfter(QUESTIONS, begin, store)) ?? false;
});
