import { carriesMoney, isPurchaseStatementEvent, ledgerSideOf } from '../../../books/rules/classify';
import { findLedgerRow } from '../../../books/rules/ledger/ledgers';
import { statusOfPayment } from '../../../books/rules/settlement/payment';
import { paysPlannedJob } from '../../../books/titles/open-job';
import { openClientIn, parseScheduleSmartTitle, titleWithSpaces } from '../../../books/titles/smart-title';
import { payeeIn } from '../../../books/titles/spending';
import { colleagueBehind, mayStore, mayWriteInScope } from '../../../books/visibility';
import { findRow } from '../../../core/data/rows';
import { showToast } from '../../../core/toast';
import { hasFinancePermission, requireFinance } from '../../../core/user/rights';
import { monthOf } from '../../../core/values/dates';
import { formatWon } from '../../../core/values/money';
import { isTooLong } from '../../../korean/read-once';
import { confirmAction, goToField, holdsUnreadNumber } from '../../../ui';
import { billingQuestion } from '../../actions/billing-question';
import {
  askAboutDeposit,
  coversVouchers,
  depositsOf,
  mayHoldDeposit,
  sumReceived,
} from '../../actions/deposit-question';
import { monthQuestion } from '../../actions/month-question';
import { askWhose, partyQuestion } from '../../actions/party-question';
import { answersInForm } from '../../automatics/client-in-title';
import { PICKED } from '../../automatics/given';
import {
  isPaymentAlone,
  leaveMoneyOut,
  paymentOfForm,
  takeMoney,
  voucherOf,
} from '../../automatics/open-money';
import { bookVoucher } from '../../phone/quick-collection';
import { addVatToTypedAmount } from '../../quote-panel/quote-draft';
import { EVENT_MODAL, eventDraft } from '../draft';
import type { EventForm } from '../form';
import { closeSavedForm } from '../next-form';
import { applyClientAutoFill, isCopy, openedForm } from '../open';
import { type Answers, changeOf } from './change';

/** Priced now, and not by the form that it was opened from. */
export const isNewSale = ({ id, paymentStatus }: EventForm) =>
  hasFinancePermission() &&
  !['expense', 'offer'].includes(paymentStatus) &&
  !(openedForm.get().amount && (id || isCopy()));

function pointAt(fieldId: string): false {
  goToField(document.getElementById(fieldId));
  return false;
}

function refuse(message: string, fieldId: string): false {
  showToast(message, 'warn');
  return pointAt(fieldId);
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

export function isComplete(): boolean {
  addVatToTypedAmount();
  const form = eventDraft.get();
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
  if (isPaidByVouchers(form)) return pointAt('evt-paid-amount');
  if (!mayWriteInScope(form.scope)) return pointAt('evt-scope');
  const stored = findRow('cal_events', form.id);
  if (!stored) return true;
  if (!mayStore(stored)) return false;
  const owner = colleagueBehind(stored);
  if (form.scope === 'shared' || stored.scope !== 'shared' || !owner) return true;
  return refuse(
    `${owner.name}님이 등록한 공용 일정은 '내 개인 일정'으로 바꿀 수 없습니다. 복제해서 개인 일정으로 저장해 주세요.`,
    'evt-scope',
  );
}

/** What the one client owes would become another's debt. */
export function mayChangeClient(retry: () => unknown): boolean {
  const { id, client } = eventDraft.get();
  const stored = client === openedForm.get().client ? undefined : findRow('cal_events', id);
  return !stored || !carriesMoney(stored) || requireFinance('금액이 있는 일정의 거래처 변경', retry);
}

/** Money that came in or went out, and stands in the title alone, gets a voucher; without any work there is no job. */
export async function bookPayment(): Promise<boolean> {
  const form = eventDraft.get();
  const payment = paymentOfForm(form);
  if (!payment) return true;
  const voucher = voucherOf(payment, form.startDate);
  if (!voucher) {
    takeMoney(payment);
    return true;
  }
  const isAlone = isPaymentAlone(form);
  if (!(await bookVoucher(voucher, titleWithSpaces(form.title), form.title))) return false;
  if (isAlone) {
    closeSavedForm();
    return false;
  }
  leaveMoneyOut('voucher');
  // The voucher has it now.
  if (payment.sum === form.expenseAmount) eventDraft.set({ expenseAmount: 0, paymentStatus: 'none' });
  return true;
}

/** A cost of the job, noted by changing its status, would make the customer's debt one of the firm. */
export function askAboutLostSale(): Promise<boolean> | undefined {
  const { id, paymentStatus } = eventDraft.get();
  const sale = findRow('cal_events', id);
  const becomesPurchase = paymentStatus === 'expense' && openedForm.get().paymentStatus !== 'expense';
  if (!becomesPurchase || !sale?.amount || ledgerSideOf(sale) !== 'sales' || !hasFinancePermission()) return;
  const client = sale.client_name ? `[${sale.client_name}] ` : '';
  return confirmAction({
    title: '매출이 매입으로 바뀝니다',
    text: `${client}매출 ${formatWon(sale.amount)}을 장부에서 지우고, 우리가 산 것으로 적습니다.\n이 일에 든 비용이면 취소한 뒤 정산 상태는 그대로 두고 [지출 / 매입·원가]에 적어 주세요.`,
    confirmLabel: '매입으로 바꾸기',
  });
}

/** A client who was typed by hand may be a known one, written otherwise; and nobody owes what is for an open name. */
export async function askWhoseName(): Promise<boolean> {
  if (isTooLong(eventDraft.get().title)) return true;
  const { client, title: typed, amount } = eventDraft.get();
  const title = titleWithSpaces(typed);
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

/** What the firm has paid for a purchase is nothing that it has received, once that has become a sale. */
const isSaleNow = ({ paymentStatus }: EventForm) =>
  openedForm.get().paymentStatus === 'expense' && paymentStatus !== 'expense';

const receivedMoney = (form: EventForm, { id, client: party, paidAmount: typed } = form) => ({
  ...{ party, id, typed },
  before:
    id && !isSaleNow(form)
      ? Math.max(openedForm.get().paidAmount, findLedgerRow(id)?.receivedAmount ?? 0)
      : 0,
});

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

export async function askForAllReceived({ form }: Answers) {
  if (!isPartAlone(form)) return true;
  const readBefore = () => receivedMoney(form).before;
  const paidAmount = await sumReceived(readBefore, form.paidAmount, form.amount, openedForm.get().paidAmount);
  if (paidAmount === undefined || !coversVouchers(form.id, paidAmount)) return false;
  return { form: { ...form, paidAmount, paymentStatus: statusOfPayment(paidAmount, form.amount) } };
}

export function askAboutBill({ form }: Answers) {
  const { id, client: party, title: text, amount, startDate: date, paidAmount: received } = form;
  const ask = isNewSale(form) && billingQuestion({ id, party, text, amount, date, received, isJob: true });
  return ask ? ask().then((isBillAsked) => isBillAsked && { isBillAsked }) : undefined;
}

/** "현수막 10만원 입금", typed as a job of its own while just that is planned, would be sold twice. */
export function askAboutPlannedJob({ form }: Answers): Promise<boolean> | undefined {
  if (form.id || isCopy() || !isNewSale(form) || !form.paidAmount) return;
  const parse = parseScheduleSmartTitle(form.title, form.client);
  if (!parse.hasPrice || !paysPlannedJob(parse)) return;
  return confirmAction({
    title: '예정된 일의 입금인가요?',
    text: `[${parse.vendorName}]의 같은 일이 같은 금액으로 달력에 예정되어 있습니다. 그 일의 돈이면 취소하고, 예정된 일정을 열어 받은 금액에 적어 주세요.`,
    confirmLabel: '새 매출로 등록',
  });
}

export function askAboutBookedDeposit({ form }: Answers) {
  const isPurchase =
    form.paymentStatus === 'expense' || isPurchaseStatementEvent(findRow('cal_events', form.id));
  const money = receivedMoney(form);
  // What the deposit leaves of the price is the rest.
  const isRest = form.amount === form.paidAmount + depositsOf(form.client, form.id);
  return hasFinancePermission() && !isPurchase && !isRest && mayHoldDeposit(money)
    ? askAboutDeposit(money).then((deposit) => deposit && { deposit })
    : undefined;
}

export function askAboutMonth(answers: Answers) {
  const present = findRow('cal_events', answers.form.id);
  // What was deleted comes back as a whole.
  if (!present || present.is_deleted) return undefined;
  const { stored, event } = changeOf(answers);
  const isMoved = monthOf(present.start_date) !== monthOf(event.start_date);
  const advice = isMoved ? '일만 계속하는 것이면 시작일은 그대로 두고 종료일을 늘려 주세요.' : '';
  return monthQuestion([{ before: stored, after: event }], advice)?.();
}
