import { readable } from '../../../books/readable';
import { isRecurring } from '../../../books/recurrence';
import {
  getLedgerData,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  ledgerSideOf,
} from '../../../books/rules/classify';
import { noteOnBilledOffer, noteOnRepeatedBill, noteOnRepeatedPayment } from '../../../books/rules/repeats';
import { noteOnPaymentsLeft } from '../../../books/rules/settlement/payments-left';
import { noteOnSurplus } from '../../../books/rules/settlement/surplus';
import { noteOnCost } from '../../../books/titles/spending';
import { isKeptOffCalendar } from '../../../books/visibility';
import { state } from '../../../core/state';
import { showToast } from '../../../core/toast';
import type { CalendarEvent } from '../../../core/types';
import { hasFinancePermission } from '../../../core/user/rights';
import { spokenDay } from '../../../core/values/dates';
import { formatWon } from '../../../core/values/money';
import { noteOnFormerMonth, noteOnRepeats } from '../../actions/month-question';
import { noteOnLeftOut } from '../../automatics/notices';
import { getEventsForDate } from '../../date-index';
import { noteOnAgreedAmount } from '../../quote-panel/quote-draft';
import { visitOf } from '../../visit';
import type { EventForm } from '../form';
import { isCopy, openedForm } from '../open';
import type { Answers, Change } from './change';
import { isNewSale } from './questions';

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
  return before > 0 && added > 0 && Number(total) < Number(amount)
    ? ` 이번에 받은 돈 ${formatWon(added)}을 더해 모두 ${formatWon(Number(total))}입니다.`
    : '';
}

/** Nobody can be asked for money that nobody is named to owe, nor be paid. */
function noteOnNobody(stored: CalendarEvent | undefined, event: CalendarEvent): string {
  const owesUnnamed = (job: CalendarEvent | undefined) => {
    const total = ledgerSideOf(job) === 'purchase' ? job?.expense_amount : job?.amount;
    return Boolean(ledgerSideOf(job)) && !job?.client_name && Number(total) > Number(job?.paid_amount);
  };
  if (owesUnnamed(stored) || !owesUnnamed(event)) return '';
  return ledgerSideOf(event) === 'purchase'
    ? ' 거래처가 비어 있어 줄 돈은 장부의 [미지정 매입처]에 있습니다.'
    : ' 거래처가 비어 있어 미수금은 장부의 [미지정 매출처]에 있습니다.';
}

/** A copy for other work lists that work alone. */
function noteOnFormerRows({ quoteItems }: EventForm, event: CalendarEvent): string {
  const [row, ...others] = getLedgerData(event).items;
  return isCopy() && quoteItems.length > 1 && row && !others.length
    ? ` 다른 일이라 복제한 품목 ${quoteItems.length}개는 빼고 [${row.name}] 한 줄로 적었습니다.`
    : '';
}

/** The same money may stand in the books twice. Whoever was asked about it has answered. */
function noteOnRepeated({ form, stored, event }: Change, { isBillAsked, deposit }: Answers): string {
  const isNewBill = isNewSale(form) || (isPurchaseStatementEvent(event) && !isCopy());
  const bill = !stored && !isBillAsked && isNewBill ? noteOnRepeatedBill(event) : '';
  return bill || (deposit ? '' : noteOnRepeatedPayment(stored, event));
}

/** What follows the word of success. Read it once the event is in the books. */
export function notesOnSave(change: Change, answers: Answers): string {
  const { form, stored, event } = change;
  const billed = stored ? noteOnBilledOffer(stored, event) : '';
  if (!hasFinancePermission()) return billed;
  const notes = stored
    ? [
        billed,
        noteOnInstalment(stored, event),
        noteOnSurplus(stored, event, event.paid_amount),
        noteOnRaisedPrice(form, event),
        noteOnNobody(stored, event),
        noteOnRepeated(change, answers),
      ]
    : [
        noteOnFormerMonth(event),
        noteOnRepeated(change, answers),
        noteOnNobody(stored, event),
        noteOnFormerRows(form, event),
      ];
  return notes.join('');
}

/** "Unpaid" may also be said of a purchase, so an expense becomes no sale before it has a price for the customer. */
function noteOnExpense({ paymentStatus }: EventForm, stored: CalendarEvent, saved: CalendarEvent): string {
  const isRelabelled = openedForm.get().paymentStatus === 'expense' && paymentStatus !== 'expense';
  if (!isRelabelled || !isPurchaseStatementEvent(saved)) return '';
  const [paid, owed] = [Number(saved.paid_amount), Number(saved.expense_amount) - Number(saved.paid_amount)];
  const isOwedNow = Number(stored.paid_amount) > paid && hasFinancePermission();
  const change = isOwedNow ? `이며, 미지급으로 바뀌어 줄 돈 ${formatWon(owed)}이 생겼습니다.` : '입니다.';
  return `💸 청구 금액이 없어 지출/매입 내역 그대로${change} 고객에게 받을 돈이면 청구 금액을 적어 주세요.`;
}

/** What is said by itself. Read it before the event is in the books, where its cost may be owed already. */
export function warningsOnSave({ form, stored, event }: Change): string[] {
  const isRetitled = form.title !== openedForm.get().title;
  const isBilledBefore = stored && (stored.amount || !event.amount);
  const leftOut = isRetitled || !isBilledBefore ? noteOnLeftOut(form) : undefined;
  const isNewCost = !stored?.expense_amount && !event.amount && hasFinancePermission();
  const agreed = hasFinancePermission() && noteOnAgreedAmount(openedForm.get());
  const isOthers = isRetitled && form.otherClient;
  return [
    stored && noteOnPaymentsLeft(stored, event.client_name ?? ''),
    leftOut ?? (isNewCost && noteOnCost(event)),
    agreed && `${agreed} 합계대로 받으시려면 일정에서 청구금액을 고쳐 주세요.`,
    isOthers &&
      `제목은 [${form.otherClient}]인데 거래처는 [${form.client}] 그대로입니다. 거래처가 바뀌었으면 일정에서 고쳐 주세요.`,
    stored && noteOnExpense(form, stored, event),
  ].filter((warning) => warning) as string[];
}

/** The calendar shows a repeating event more often than the books do, and not in each month. */
export function hintsOnRepeating(event: CalendarEvent): string[] {
  const day = Number(event.start_date.slice(8));
  const isRare = event.recurrence_type === 'monthly' && day > 28;
  return [
    noteOnRepeats(event),
    isRare
      ? `🔁 ${day}일이 없는 달에는 이 일정이 나오지 않습니다. 매달 필요하면 28일 안으로 잡아 주세요.`
      : '',
    isRecurring(event) && isGiroBillEvent(event)
      ? `🔁 달력에는 반복해서 보이지만 고지서는 ${event.start_date} 납기 한 건입니다. 다음 고지서는 그때마다 따로 등록해 주세요.`
      : '',
  ].filter(Boolean);
}

/** Whoever saves a job while a search or a filter hides it would think that it is lost. */
export function sayWhereHidden(event: CalendarEvent): void {
  const isFiltered = state.searchQuery.trim() || state.scopeFilter !== 'all';
  const { start_date: day } = visitOf(event);
  if (!isFiltered || isKeptOffCalendar(event) || getEventsForDate(day).some(({ id }) => id === event.id))
    return;
  showToast(
    `🔍 '${readable(event).title}' 일정은 ${spokenDay(day)}에 있습니다. 지금의 검색·필터를 해제하면 달력에 보입니다.`,
    'warn',
  );
}
