/** The event that a filled form stands for. */

import { withBillInStep } from '../../books/documents/giro-bill';
import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { isCustomer } from '../../books/party/directory';
import { rawQuoteTotal } from '../../books/quotes/event-quote';
import { isFilledItem } from '../../books/quotes/rows';
import { fromTotal, TAX_MODE_OF, toWon } from '../../books/rules/amounts';
import { bookForStatement } from '../../books/rules/books';
import {
  getLedgerData,
  isGiroBillEvent,
  isOpeningBalance,
  isPurchaseStatementEvent,
  isSalesStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
  withLedgerData,
} from '../../books/rules/classify';
import { getStatementDetails } from '../../books/rules/details';
import { withReceived } from '../../books/rules/payment';
import { editedMemo } from '../../books/visibility';
import { serializeEventImages } from '../../core/device/images';
import { getEventQuoteData } from '../../core/quote-data';
import { activeUsers } from '../../core/roles';
import { state } from '../../core/state';
import type { CalendarEvent, QuoteData, QuoteItem, Subtask, VatMode } from '../../core/types';
import { now, today } from '../../core/values/dates';
import { isValidUuidStr, uuid } from '../../core/values/ids';
import { parseKoreanMoneyValue } from '../../korean/money';
import { ALERT_MINUTES, type EventForm } from './form';
import { statusByAmounts } from './ledger-line';

/** These keep their figures in fields that the modal doesn't show; only their own forms may change them. */
export const hasOwnMoneyForm = (event: CalendarEvent) =>
  isSettlementVoucher(event) ||
  isOpeningBalance(event) ||
  isGiroBillEvent(event) ||
  isSavedQuoteVaultEvent(event);

const storedItems = (items: readonly QuoteItem[]) =>
  items
    .map((item) => ({
      ...item,
      unitPrice: Number(item.unitPrice) || parseKoreanMoneyValue(item.unitPrice),
    }))
    .filter(isFilledItem);

/** The part of the quote data that is no money: anybody who may edit the event may change it. */
const openQuoteData = (form: EventForm) => ({
  files: form.quoteFiles.map((file) => ({ ...file })),
  clientManager: form.clientManager.trim(),
  clientBizNo: form.clientBizNo.trim(),
  clientEmail: form.clientEmail.trim(),
  clientBizType: form.clientBizType.trim(),
  permitAsTrack: form.permitAsTrack || undefined,
});

const MONEY_COLUMNS = [
  'amount',
  'paid_amount',
  'expense_amount',
  'payment_status',
  'tax_invoice_status',
  'payment_method',
  'vat_included',
  'paid_at',
] as const;

type Money = Pick<CalendarEvent, (typeof MONEY_COLUMNS)[number] | 'quote_data'>;

const storedMoney = (form: EventForm, stored: CalendarEvent): Money => ({
  ...Object.fromEntries(MONEY_COLUMNS.map((column) => [column, stored[column]])),
  quote_data: { ...getEventQuoteData(stored), ...openQuoteData(form) },
});

/** What an unpriced job has cost is no purchase from its customer, unless the user says that it is an expense. */
const isCostOfJob = (event: CalendarEvent, stored: CalendarEvent | undefined) =>
  event.payment_status !== 'expense' &&
  !event.amount &&
  isPurchaseStatementEvent(event) &&
  !isPurchaseStatementEvent(stored) &&
  !getLedgerData(event).isPurchaseStatement &&
  isCustomer(event.client_name ?? '');

function moneyOf(form: EventForm, stored: CalendarEvent | undefined): Money {
  const quote: QuoteData = {
    ...getEventQuoteData(stored),
    ...form.extraQuoteData,
    ...openQuoteData(form),
    items: storedItems(form.quoteItems),
    memo: form.quoteMemo.trim(),
    vatMode: form.vatMode,
    theme: form.theme || 'orange',
  };
  // The lines of a purchase are what the firm pays: they must not turn into a sale.
  const isPurchase = quote.isPurchaseStatement || form.paymentStatus === 'expense';
  const quoteTotal = isPurchase ? 0 : rawQuoteTotal(quote.items, quote.memo, form.vatMode);
  const amount = form.amount || getQuoteVatBreakdown(quoteTotal, form.vatMode).grandTotal;
  // A deposit may have been typed before the rows gave the job its price.
  const status = statusByAmounts({ ...form, amount }) || 'none';
  const received = toWon(form.extraQuoteData?.['paidAmount'] ?? form.paidAmount);
  return {
    amount,
    // "Paid" without an amount is in full, as the form's summary says.
    paid_amount: received || (status === 'paid' ? amount : 0),
    expense_amount: form.expenseAmount,
    // What came in before there is a price is a deposit, also on a job that is marked unpaid.
    payment_status: status === 'unpaid' && received && !amount ? 'partial' : status,
    tax_invoice_status: form.taxInvoiceStatus || 'none',
    payment_method: form.paymentMethod,
    vat_included: form.vatIncluded || form.vatMode === 'exclusive',
    paid_at: stored?.paid_at || (form.paymentStatus === 'paid' ? today() : null),
    quote_data: quote,
  };
}

function figuresOf(totalAmount: number, vatMode: VatMode = 'inclusive') {
  const { supply, vat } = fromTotal(totalAmount, TAX_MODE_OF[vatMode]);
  return { totalAmount, supplyAmount: supply, vatAmount: vat, taxMode: TAX_MODE_OF[vatMode] };
}

/** The status that the user chose says on which side of the books the event stands, whatever it was before. */
function withChosenSide(event: CalendarEvent, stored: CalendarEvent): CalendarEvent {
  const isExpense = event.payment_status === 'expense';
  const isOtherSide = isExpense
    ? isSalesStatementEvent(event)
    : stored.payment_status === 'expense' && Number(event.amount) > 0 && isPurchaseStatementEvent(event);
  if (!isOtherSide) return event;
  const { ledgerBook = '', voucherType } = getLedgerData(stored);
  const total = (isExpense && event.expense_amount) || event.amount || 0;
  return withLedgerData(
    { ...event, ...(isExpense && { amount: 0, expense_amount: total }) },
    {
      ...figuresOf(total, getEventQuoteData(event).vatMode),
      isSalesStatement: !isExpense,
      isPurchaseStatement: isExpense,
      salesPayStatus: undefined,
      vendorPayStatus: undefined,
      voucherType: voucherType && (isExpense ? 'purchase' : 'sales'),
      ledgerBook: bookForStatement(ledgerBook, !isExpense),
    },
  );
}

const PAID_AT_ONCE = ['카드결제', '현금'];

/** What is bought by card or in cash isn't owed. */
function withSpotPayment(event: CalendarEvent, stored: CalendarEvent | undefined): CalendarEvent {
  const method = event.payment_method ?? '';
  const isChosen = PAID_AT_ONCE.includes(method) && method !== stored?.payment_method;
  if (!isChosen || event.paid_amount || !isPurchaseStatementEvent(event)) return event;
  return withReceived(event, false, getStatementDetails(event, false).totalAmount, event.start_date);
}

/** The ledger reads a booked event's figures from its quote data first, so those must follow the columns. */
function withBookedFigures(event: CalendarEvent, stored: CalendarEvent, vatMode: VatMode): CalendarEvent {
  const booked = getLedgerData(stored);
  const differs = (column: (typeof MONEY_COLUMNS)[number]) => (event[column] || 0) !== (stored[column] || 0);
  const totalColumn = isPurchaseStatementEvent(event) ? 'expense_amount' : 'amount';
  const isOtherMode = vatMode !== (booked.vatMode ?? vatMode);
  if (booked.totalAmount === undefined || !(differs(totalColumn) || isOtherMode)) return event;
  return withLedgerData(event, figuresOf(event[totalColumn] ?? 0, vatMode));
}

/** A step that was typed, but not added with Enter, belongs to the list as well. */
function withPendingStep({ subtasks, newSubtask }: EventForm): Subtask[] {
  const text = newSubtask.trim();
  return text ? [...subtasks, { text, done: false }] : subtasks;
}

/** `mayEditMoney` false keeps the stored event's amounts and quote as they are. */
export function recordOf(form: EventForm, stored: CalendarEvent | undefined, mayEditMoney: boolean) {
  const keepsMoney = stored && (!mayEditMoney || hasOwnMoneyForm(stored));
  const endsBeforeStart = form.endDate < form.startDate;
  const ownerId = stored ? stored.owner_id : state.currentUser?.id;
  const alerts = ALERT_MINUTES.filter((minutes) => form.alertMinutes.includes(minutes));
  const record: CalendarEvent = {
    id: stored?.id ?? uuid(),
    title: form.title.trim(),
    description: stored ? editedMemo(stored, form.description) : form.description.trim(),
    scope: form.scope,
    category: form.category,
    color: form.color,
    start_date: form.startDate,
    end_date: endsBeforeStart ? form.startDate : form.endDate,
    start_time: form.startTime || '09:00',
    end_time: form.endTime || '10:00',
    all_day: form.allDay,
    owner_id: isValidUuidStr(ownerId) ? ownerId : null,
    owner_name: stored ? stored.owner_name : (state.currentUser?.name ?? '익명'),
    attendees: activeUsers().flatMap(({ id }) => (form.attendees.includes(id) ? [id] : [])),
    recurrence_type: form.recurrence,
    recurrence_interval: 1,
    recurrence_days: form.recurrenceDays.toSorted(),
    recurrence_until: (form.recurrence !== 'none' && form.recurrenceUntil) || null,
    excluded_dates: [...form.excludedDates],
    alert_minutes_before: alerts.length ? alerts : [30],
    email_alert_enabled: form.emailAlert,
    pc_alert_enabled: form.pcAlert,
    location: form.location.trim(),
    contact_phone: form.phone.trim(),
    client_name: form.client.trim(),
    work_folder: form.workFolder.trim(),
    is_starred: form.isStarred,
    show_dday: form.showDday,
    is_done: form.isDone,
    ...(keepsMoney ? storedMoney(form, stored) : moneyOf(form, stored)),
    subtasks: withPendingStep(form).map((step) => ({ ...step })),
    image_data: serializeEventImages(form.images),
    is_deleted: false,
    created_at: stored?.created_at ?? now(),
    updated_at: now(),
  };
  if (keepsMoney) return withBillInStep(record, stored);
  if (isCostOfJob(record, stored)) return withLedgerData(record, { isSalesStatement: true });
  const event = withSpotPayment(stored ? withChosenSide(record, stored) : record, stored);
  // A receipt has brought the new figures along.
  if (!stored || form.extraQuoteData?.supplyAmount) return event;
  return withBookedFigures(event, stored, form.vatMode);
}
