import { isImageAttachment } from '../../books/attachment';
import { withJobMoney } from '../../books/jobs';
import { offerToCard } from '../../books/party/card-offer';
import { isNewParty, removePartyOfSlip } from '../../books/party/clients';
import type { ForCard } from '../../books/party/party-details';
import { resolveParty } from '../../books/party/vendors';
import { isRecurring } from '../../books/recurrence';
import {
  carriesMoney,
  getLedgerData,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  ledgerSideOf,
} from '../../books/rules/classify';
import { remindOfIssuedPapers } from '../../books/rules/issued-papers';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import { noteOnBilledOffer, noteOnRepeatedBill, noteOnRepeatedPayment } from '../../books/rules/repeats';
import { asInBooks, saveWithSettlement } from '../../books/rules/settlement/booking';
import { statusOfPayment } from '../../books/rules/settlement/payment';
import { noteOnPaymentsLeft } from '../../books/rules/settlement/payments-left';
import { rememberingPayments } from '../../books/rules/settlement/replaced-payment';
import { noteOnSurplus } from '../../books/rules/settlement/surplus';
import { paysPlannedJob } from '../../books/titles/open-job';
import {
  applyAutoSalesLedgerAndStrictUnpaid,
  withoutPriceOfTitle,
  withRenamedWork,
} from '../../books/titles/sale-of-title';
import { openClientIn, parseScheduleSmartTitle } from '../../books/titles/smart-title';
import { noteOnCost, payeeIn } from '../../books/titles/spending';
import { canEditEvent, colleagueBehind, mayWriteInScope } from '../../books/visibility';
import { command } from '../../core/command';
import { commitRows, findRow } from '../../core/data/rows';
import { noteOnWaiting } from '../../core/outcome';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent, ClientRecord, QuoteAttachment } from '../../core/types';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { monthOf } from '../../core/values/dates';
import { isValidUuidStr } from '../../core/values/ids';
import { formatWon } from '../../core/values/money';
import {
  askAgain,
  beginQuestions,
  closeModal,
  confirmAction,
  goToField,
  holdsUnreadNumber,
  isModalOpen,
} from '../../ui';
import { billingQuestion } from '../actions/billing-question';
import { deleteEvent, restoreEvent } from '../actions/delete-event';
import { isThereOrRestored } from '../actions/deleted-question';
import { askAboutDeposit, coversVouchers, mayHoldDeposit, sumReceived } from '../actions/deposit-question';
import { askAboutCost } from '../actions/double-costs';
import { monthQuestion, noteOnFormerMonth, noteOnRepeats, textOfDeleting } from '../actions/month-question';
import { askWhose, partyQuestion } from '../actions/party-question';
import { deleteQuestion, mayDelete, whereToRestore } from '../actions/quick-actions';
import { answersInForm, otherClientInTitle } from '../automatics/client-in-title';
import { PICKED } from '../automatics/given';
import { noteOnLeftOut } from '../automatics/notices';
import { isPaymentAlone, leaveMoneyOut, paymentOfForm, voucherOf } from '../automatics/open-money';
import { isPriceUnsaid } from '../automatics/title-reading';
import { tellOfOverwritten } from '../combined-changes';
import { bookVoucher } from '../phone/quick-collection';
import { addVatToTypedAmount, noteOnAgreedAmount } from '../quote-panel/quote-draft';
import { sayWhereHidden } from '../say-where';
import { areOnlyTyped, EVENT_MODAL, eventDraft } from './draft';
import { type EventForm, formOf, mergeForms } from './form';
import { askAboutSite, withCardBefore } from './former-client';
import { applyClientAutoFill, clientDetails, eventAsOpened, openedForm, sourceOfForm } from './open';
import { withChosenStages } from './pipeline';
import { filesAreRead, isReadingFiles } from './reading';
import { recordOf } from './record';

/** A bill's issuer is no client, and whom a private event names first is nobody else's business. */
const forCardOf = (event: CalendarEvent): ForCard =>
  isGiroBillEvent(event) || (event.scope !== 'shared' && isNewParty(event.client_name ?? ''))
    ? { cards: [] }
    : clientDetails.forCard(event.client_name ?? '', !isPurchaseStatementEvent(event));

function refuse(message: string, fieldId: string): false {
  showToast(message, 'warn');
  goToField(document.getElementById(fieldId));
  return false;
}

/** Less than the client's vouchers have paid would count beside them. "Unpaid" makes them credit. */
function isPaidByVouchers({ id, client, paidAmount }: EventForm): boolean {
  const opened = openedForm.get();
  const isCorrected = id && paidAmount > 0 && paidAmount < opened.paidAmount && client === opened.client;
  return Boolean(isCorrected) && !coversVouchers(id, paidAmount);
}

/** An expense is no sale: one of the two sums would leave the books unseen. */
function isSaleAndExpense({ amount, expenseAmount, paymentStatus }: EventForm): boolean {
  const opened = openedForm.get();
  const isChanged = amount !== opened.amount || paymentStatus !== opened.paymentStatus;
  return (
    hasFinancePermission() && isChanged && paymentStatus === 'expense' && amount > 0 && expenseAmount > 0
  );
}

function maySave(form: EventForm): boolean {
  if (!form.title.trim()) return refuse('일정 제목을 입력해 주세요.', 'evt-title');
  if (!form.startDate) return refuse('시작일을 선택해 주세요.', 'evt-start-date');
  if (form.recurrence !== 'none' && form.recurrenceUntil && form.recurrenceUntil < form.startDate)
    return refuse('반복 종료일은 시작일보다 빠를 수 없습니다.', 'evt-recurrence-until');
  if (holdsUnreadNumber(`#${EVENT_MODAL}`)) return false;
  if (isSaleAndExpense(form))
    return refuse(
      '지출/매입 내역에는 고객에게 받을 청구 금액을 함께 적을 수 없습니다. 산 것이면 청구 금액을 지우고, 고객의 일이면 정산 상태를 바꿔 주세요.',
      'evt-payment-status',
    );
  if (isPaidByVouchers(form)) {
    goToField(document.getElementById('evt-paid-amount'));
    return false;
  }
  if (!mayWriteInScope(form.scope)) {
    goToField(document.getElementById('evt-scope'));
    return false;
  }
  const stored = findRow('cal_events', form.id);
  if (!stored) return true;
  if (!canEditEvent(stored)) {
    showToast('이 일정을 수정할 권한이 없습니다.', 'error');
    return false;
  }
  // What the one client owes would become another's debt.
  const movesMoney = form.client !== openedForm.get().client && carriesMoney(stored);
  if (movesMoney && !requireFinance('금액이 있는 일정의 거래처 변경', saveEventFromModal)) return false;
  const owner = colleagueBehind(stored);
  if (form.scope === 'shared' || stored.scope !== 'shared' || !owner) return true;
  return refuse(
    `${owner.name}님이 등록한 공용 일정은 '내 개인 일정'으로 바꿀 수 없습니다. 복제해서 개인 일정으로 저장해 주세요.`,
    'evt-scope',
  );
}

/** A shared event that becomes private belongs to whoever keeps it. */
function withPrivateOwner(event: CalendarEvent, stored: CalendarEvent | undefined): CalendarEvent {
  const user = state.currentUser;
  if (!user || event.scope === 'shared' || (stored && stored.scope !== 'shared')) return event;
  return { ...event, owner_id: isValidUuidStr(user.id) ? user.id : null, owner_name: user.name };
}

/** "하늘카페 옆집 간판": who has emptied the client, or booked the sale without one, knows better than the title. */
function isForNobody({ client, title }: EventForm): boolean {
  const opened = openedForm.get();
  const isBookedSo = opened.id && opened.amount && title === opened.title;
  return !client.trim() && (eventDraft.originOf('client') === 'user' || Boolean(isBookedSo));
}

function eventToStore(draft: EventForm, stored: CalendarEvent | undefined): CalendarEvent {
  const merged = stored ? mergeForms(openedForm.get(), draft, formOf(stored)) : draft;
  // A copy is no earlier version of itself.
  const form = { ...merged, id: draft.id };
  // The rows of a new job are those of the title that it has now. Of a stored one, an employee has seen no sums.
  const title = eventAsOpened()?.title ?? openedForm.get().title;
  const named = stored ? { ...openedForm.get(), title } : form;
  const record = withRenamedWork(recordOf(form, stored, hasFinancePermission()), named);
  const isOpen = getLedgerData(record).isMoneyElsewhere || isPriceUnsaid(form, openedForm.get(), stored);
  const unpriced = isOpen ? record : withoutPriceOfTitle(record);
  const sale = record.amount ? applyAutoSalesLedgerAndStrictUnpaid(record) : unpriced;
  // A quote that was written as a memo has its row only now.
  const event = form.paymentStatus === 'offer' ? withJobMoney(sale, { status: 'offer' }) : sale;
  if (isForNobody(form)) return { ...event, client_name: '' };
  return { ...event, client_name: event.client_name && resolveParty(event.client_name).name };
}

/** A cost of the job, noted by changing its status, would make the customer's debt one of the firm. */
function saleLostQuestion(form: EventForm): (() => Promise<boolean>) | undefined {
  const sale = findRow('cal_events', form.id);
  const becomesPurchase = form.paymentStatus === 'expense' && openedForm.get().paymentStatus !== 'expense';
  if (!becomesPurchase || !sale?.amount || ledgerSideOf(sale) !== 'sales' || !hasFinancePermission()) return;
  const client = sale.client_name ? `[${sale.client_name}] ` : '';
  return () =>
    confirmAction({
      title: '매출이 매입으로 바뀝니다',
      text: `${client}매출 ${formatWon(sale.amount!)}을 장부에서 지우고, 우리가 산 것으로 적습니다.\n이 일에 든 비용이면 취소한 뒤 정산 상태는 그대로 두고 [지출 / 매입·원가]에 적어 주세요.`,
      confirmLabel: '매입으로 바꾸기',
    });
}

/** "현수막 10만원 입금", typed as a job of its own while just that is planned, would be sold twice. */
function plannedJobQuestion(form: EventForm): (() => Promise<boolean>) | undefined {
  if (form.id || isCopy() || !isNewSale(form) || !form.paidAmount) return;
  const parse = parseScheduleSmartTitle(form.title, form.client);
  if (!parse.hasPrice || !paysPlannedJob(parse)) return;
  return () =>
    confirmAction({
      title: '예정된 일의 입금인가요?',
      text: `[${parse.vendorName}]의 같은 일이 같은 금액으로 달력에 예정되어 있습니다. 그 일의 돈이면 취소하고, 예정된 일정을 열어 받은 금액에 적어 주세요.`,
      confirmLabel: '새 매출로 등록',
    });
}

const receivedMoney = ({ id, client: party, paidAmount: typed }: EventForm) => ({
  ...{ party, id, typed },
  before: id ? Math.max(openedForm.get().paidAmount, findLedgerRow(id)?.receivedAmount ?? 0) : 0,
});

function mayHoldBookedDeposit(form: EventForm): boolean {
  const isPurchase =
    form.paymentStatus === 'expense' || isPurchaseStatementEvent(findRow('cal_events', form.id));
  return hasFinancePermission() && !isPurchase && mayHoldDeposit(receivedMoney(form));
}

/**
 * Exactly what was still open stands in the field of all that was received: the deposit is easily typed over. So is money
 * that a colleague has noted since the form was opened.
 */
function isPartAlone(form: EventForm): boolean {
  const { before, typed } = receivedMoney(form);
  const { paidAmount: seen } = openedForm.get();
  const isPartial = hasFinancePermission() && form.paymentStatus === 'partial';
  const isTyped = typed !== seen && typed !== before;
  const isUnseen = before > seen && typed > seen;
  return isPartial && before > 0 && isTyped && (isUnseen || before + typed === form.amount);
}

async function withWholePayment(form: EventForm): Promise<EventForm | undefined> {
  const readBefore = () => receivedMoney(form).before;
  const paidAmount = await sumReceived(readBefore, form.paidAmount, form.amount, openedForm.get().paidAmount);
  return paidAmount === undefined || !coversVouchers(form.id, paidAmount)
    ? undefined
    : { ...form, paidAmount, paymentStatus: statusOfPayment(paidAmount, form.amount) };
}

/** Whoever copies a sale orders it a second time. */
function isCopy(): boolean {
  const { title } = openedForm.get();
  return withoutCopyMark(title) !== title.trim();
}

/** What the first client's quote showed is on no paper for the next client. */
function withOwnPictures(form: EventForm): EventForm {
  const { client, quoteFiles: copied } = openedForm.get();
  if (!isCopy() || !client || resolveParty(form.client).name === resolveParty(client).name) return form;
  const isCopied = (file: QuoteAttachment) => copied.some(({ dataUrl }) => dataUrl === file.dataUrl);
  return {
    ...form,
    quoteFiles: form.quoteFiles.filter((file) => !isImageAttachment(file) || !isCopied(file)),
  };
}

/** Priced now, and not by the form that it was opened from. */
const isNewSale = ({ id, paymentStatus }: EventForm) =>
  hasFinancePermission() &&
  !['expense', 'offer'].includes(paymentStatus) &&
  !(openedForm.get().amount && (id || isCopy()));

/** "Unpaid" may also be said of a purchase, so an expense becomes no sale before it has a price for the customer. */
const staysExpense = ({ paymentStatus }: EventForm, saved: CalendarEvent) =>
  openedForm.get().paymentStatus === 'expense' &&
  paymentStatus !== 'expense' &&
  isPurchaseStatementEvent(saved);

function noteOnExpense(stored: CalendarEvent, saved: CalendarEvent): string {
  const [paid, owed] = [Number(saved.paid_amount), Number(saved.expense_amount) - Number(saved.paid_amount)];
  const isOwedNow = Number(stored.paid_amount) > paid && hasFinancePermission();
  const change = isOwedNow ? `이며, 미지급으로 바뀌어 줄 돈 ${formatWon(owed)}이 생겼습니다.` : '입니다.';
  return `💸 청구 금액이 없어 지출/매입 내역 그대로${change} 고객에게 받을 돈이면 청구 금액을 적어 주세요.`;
}

/** "Paid" stands for the sum that was read in the form. */
function noteOnRaisedPrice({ paymentStatus }: EventForm, { amount, paid_amount: received }: CalendarEvent) {
  const rest = Number(amount) - Number(received);
  return paymentStatus === 'paid' && Number(amount) > openedForm.get().amount && rest > 0
    ? ` 그 사이 청구액이 ${formatWon(Number(amount))}으로 바뀌어 ${formatWon(rest)}은 미수금으로 남았습니다.`
    : '';
}

/** The field holds all that was received. Who has typed only the second instalment sees here what was booked of it. */
function noteOnInstalment(stored: CalendarEvent, { paid_amount: total, amount }: CalendarEvent): string {
  const before = Number(stored.paid_amount);
  const added = Number(total) - before;
  const isInstalment = before > 0 && added > 0 && Number(total) < Number(amount);
  return isInstalment && hasFinancePermission()
    ? ` 이번에 받은 돈 ${formatWon(added)}을 더해 모두 ${formatWon(Number(total))}입니다.`
    : '';
}

/** Nobody can be asked for money that nobody is named to owe, nor be paid. */
function noteOnNobody(stored: CalendarEvent | undefined, event: CalendarEvent): string {
  const owesUnnamed = (job: CalendarEvent | undefined) => {
    const total = ledgerSideOf(job) === 'purchase' ? job?.expense_amount : job?.amount;
    return Boolean(ledgerSideOf(job)) && !job?.client_name && Number(total) > Number(job?.paid_amount);
  };
  if (owesUnnamed(stored) || !owesUnnamed(event) || !hasFinancePermission()) return '';
  return ledgerSideOf(event) === 'purchase'
    ? ' 거래처가 비어 있어 줄 돈은 장부의 [미지정 매입처]에 있습니다.'
    : ' 거래처가 비어 있어 미수금은 장부의 [미지정 매출처]에 있습니다.';
}

/** A copy for other work lists that work alone. */
function noteOnFormerRows({ quoteItems }: EventForm, event: CalendarEvent): string {
  const [row, ...others] = getLedgerData(event).items;
  if (!isCopy() || quoteItems.length < 2 || !row || others.length || !hasFinancePermission()) return '';
  return ` 다른 일이라 복제한 품목 ${quoteItems.length}개는 빼고 [${row.name}] 한 줄로 적었습니다.`;
}

/** A client who was typed by hand may be a known one, written otherwise; and nobody owes what is for an open name. */
async function isClientSettled(): Promise<boolean> {
  const { client, title, amount } = eventDraft.get();
  const isTyped = eventDraft.originOf('client') === 'user';
  const open = !client && !isTyped && amount > 0 ? openClientIn(title) : undefined;
  const isChosen = isTyped || eventDraft.originOf('client') === PICKED;
  const isRead = !isTyped && client === payeeIn(title);
  const isAnswered = !isChosen || isRead || client === answersInForm.clientOf(title);
  const ask = isAnswered ? open && (() => askWhose(open)) : partyQuestion(client);
  if (!ask) return true;
  const meant = await ask();
  if (!meant) return false;
  eventDraft.set({ client: meant });
  if (meant !== client) applyClientAutoFill(meant);
  return true;
}

/** "Paid" was chosen and nothing else, as by a click on the badge, which can take it back. */
const isOnlyMarked = () => areOnlyTyped('paymentStatus', 'paidAmount');

const MONTH_ADVICE = '일만 계속하는 것이면 시작일은 그대로 두고 종료일을 늘려 주세요.';

/**
 * The modal closes as soon as the change is in `state`, so a second press finds nothing to save. `siteCards`: what was
 * answered about the site before the save began anew.
 */
async function save(siteCards?: ClientRecord[]): Promise<void> {
  const isOutdated = beginQuestions();
  if (isReadingFiles() && !(await filesAreRead())) return;
  addVatToTypedAmount();
  if (!isModalOpen(EVENT_MODAL) || !maySave(eventDraft.get())) return;
  const payment = paymentOfForm(eventDraft.get());
  if (payment) {
    const { title, startDate } = eventDraft.get();
    const isAlone = isPaymentAlone(eventDraft.get());
    if (!(await bookVoucher(voucherOf(payment, startDate)!, title))) return;
    if (isAlone) return closeModal(EVENT_MODAL);
    leaveMoneyOut('voucher');
  }
  if (!(await isThereOrRestored(eventDraft.get().id, '일정')) || !isModalOpen(EVENT_MODAL)) return;
  const askAboutSale = saleLostQuestion(eventDraft.get());
  if (askAboutSale && !(await askAboutSale())) return;
  if (!(await isClientSettled()) || !isModalOpen(EVENT_MODAL)) return;
  const site = siteCards
    ? { form: eventDraft.get(), cards: siteCards }
    : await askAboutSite(eventDraft.get());
  if (!site || !isModalOpen(EVENT_MODAL)) return;
  const typed = isPartAlone(site.form) ? await withWholePayment(site.form) : site.form;
  if (!typed || !isModalOpen(EVENT_MODAL)) return;
  const bill = { party: typed.client, text: typed.title, amount: typed.amount, date: typed.startDate };
  const ask = isNewSale(typed)
    ? billingQuestion({ ...bill, id: typed.id, received: typed.paidAmount, isJob: true })
    : undefined;
  if (ask && !(await ask())) return;
  const askAboutPlanned = plannedJobQuestion(typed);
  if (askAboutPlanned && !(await askAboutPlanned())) return;
  const isAsked = mayHoldBookedDeposit(typed);
  const money = isAsked
    ? await askAboutDeposit(receivedMoney(typed))
    : { received: typed.paidAmount, usesCredit: false };
  if (!money || !isModalOpen(EVENT_MODAL)) return;
  if (isOutdated()) return askAgain(() => save(site.cards));
  const { received: paidAmount, usesCredit } = money;
  // Without a price, a job whose deposit stands elsewhere owes nothing.
  const paymentStatus = typed.amount || paidAmount ? statusOfPayment(paidAmount, typed.amount) : 'none';
  const otherClient = otherClientInTitle(typed);
  const draft = { ...typed, otherClient, ...(usesCredit && { paidAmount, paymentStatus }) };
  const wasDeleted = findRow('cal_events', draft.id)?.is_deleted;
  if (wasDeleted) void restoreEvent(draft.id);
  const present = findRow('cal_events', draft.id);
  const stored = present && asInBooks(present);
  const job = withPrivateOwner(eventToStore(withOwnPictures(draft), stored ?? sourceOfForm()), stored);
  const { cards, offer } = forCardOf(job);
  const [first, ...stages] = draft.createsPipeline ? withChosenStages(job) : [job];
  const event = withCardBefore(first, cards, stored);
  const isMoved = stored && monthOf(stored.start_date) !== monthOf(event.start_date);
  const askAboutMonth = monthQuestion([{ before: stored, after: event }], isMoved ? MONTH_ADVICE : '');
  if (stored && !wasDeleted && askAboutMonth) {
    if (!(await askAboutMonth()) || !isModalOpen(EVENT_MODAL)) return;
    if (isOutdated()) return askAgain(() => save(site.cards));
  }
  const isRetitled = draft.title !== openedForm.get().title;
  const agreed = hasFinancePermission() && noteOnAgreedAmount(openedForm.get());
  const isNewCost = !stored?.expense_amount && !event.amount;
  const isBilledBefore = stored && (stored.amount || !event.amount);
  const leftOut = isRetitled || !isBilledBefore ? noteOnLeftOut(draft) : undefined;
  const unbooked = leftOut ?? (isNewCost && hasFinancePermission() && noteOnCost(event));
  const settled = saveWithSettlement(event, usesCredit);
  const saving = commitRows(
    {
      cal_events: [...(isOnlyMarked() ? rememberingPayments(settled) : settled), ...stages],
      cal_clients: [...cards, ...site.cards],
    },
    { audit: event.title },
  );
  const nobody = noteOnNobody(stored, event);
  const isNewPurchase = hasFinancePermission() && isPurchaseStatementEvent(event) && !isCopy();
  const isNewBill = !stored && !ask && (isNewSale(draft) || isNewPurchase);
  const note =
    (isNewBill && noteOnRepeatedBill(event)) || (isAsked ? '' : noteOnRepeatedPayment(stored, event));
  const rows = stored ? '' : noteOnFormerRows(draft, event);
  const isStillExpense = stored && staysExpense(draft, event);
  const raised = stored && hasFinancePermission() ? noteOnRaisedPrice(draft, event) : '';
  const before = eventAsOpened();
  // The next form may be open before the cloud has answered: it forgets what was answered in this one.
  void answersInForm.keep(draft.title, event.client_name ?? '');
  closeModal(EVENT_MODAL);
  const outcome = await saving;
  if (outcome === 'failed') return;
  const former = stored?.client_name?.trim();
  if (former && former !== event.client_name) void removePartyOfSlip(stored!);
  if (event.expense_amount !== stored?.expense_amount) void askAboutCost(event);
  const waits = noteOnWaiting(outcome);
  if (wasDeleted) showToast(`♻️ 삭제되어 있던 일정을 복구해 저장했습니다.${waits}`, 'success');
  else if (stored)
    showToast(
      `일정이 수정되었습니다.${waits}${noteOnBilledOffer(stored, event)}${noteOnInstalment(stored, event)}${noteOnSurplus(stored, event, event.paid_amount)}${raised}${nobody}${note}`,
      'success',
    );
  else
    showToast(
      `새 일정이 등록되었습니다.${waits}${noteOnFormerMonth(event)}${note}${nobody}${rows}`,
      'success',
    );
  offerToCard(offer);
  if (before && present) tellOfOverwritten({ own: event, theirs: present, before, merged: event });
  const paymentsLeft = stored && noteOnPaymentsLeft(stored, event.client_name ?? '');
  if (paymentsLeft) showToast(paymentsLeft, 'warn');
  if (unbooked) showToast(unbooked, 'warn');
  if (agreed) showToast(`${agreed} 합계대로 받으시려면 일정에서 청구금액을 고쳐 주세요.`, 'warn');
  if (isRetitled && otherClient)
    showToast(
      `제목은 [${otherClient}]인데 거래처는 [${draft.client}] 그대로입니다. 거래처가 바뀌었으면 일정에서 고쳐 주세요.`,
      'warn',
    );
  if (isStillExpense) showToast(noteOnExpense(stored, event), 'warn');
  remindOfIssuedPapers(stored, event);
  const repeats = noteOnRepeats(event);
  if (repeats) showToast(repeats, 'info');
  const day = Number(event.start_date.slice(8));
  if (event.recurrence_type === 'monthly' && day > 28)
    showToast(
      `🔁 ${day}일이 없는 달에는 이 일정이 나오지 않습니다. 매달 필요하면 28일 안으로 잡아 주세요.`,
      'info',
    );
  if (isRecurring(event) && isGiroBillEvent(event))
    showToast(
      `🔁 달력에는 반복해서 보이지만 고지서는 ${event.start_date} 납기 한 건입니다. 다음 고지서는 그때마다 따로 등록해 주세요.`,
      'info',
    );
  sayWhereHidden(event);
}

export const saveEventFromModal = command('saveEventFromModal', () => save());

export const deleteEventFromModal = command('deleteEventFromModal', async () => {
  const event = findRow('cal_events', eventDraft.get().id);
  if (!event || !mayDelete(event)) return;
  if ((isRecurring(event) || textOfDeleting(event)) && !(await confirmAction(deleteQuestion(event)))) return;
  const deleting = deleteEvent(event.id);
  closeModal(EVENT_MODAL);
  if ((await deleting) === 'failed') return;
  showToast(`일정이 삭제되었습니다. (${whereToRestore('[백업·변경이력] 탭에서 언제든 복원 가능')})`);
});
