/** The event that a filled form stands for. */

import { isPenalty, isWages, usualVatMode } from '../../books/documents/carry-over';
import { withBillInStep } from '../../books/documents/giro-bill';
import { sumOfItems } from '../../books/documents/totals';
import { type JobMoney, withJobMoney } from '../../books/jobs';
import { isSupplier } from '../../books/party/directory';
import { storedDetails } from '../../books/party/party-details';
import { isFilledItem } from '../../books/quotes/rows';
import { editedTexts } from '../../books/readable';
import { isRecurring, pausesIn } from '../../books/recurrence';
import { toWon } from '../../books/rules/amounts';
import { hasOwnMoneyForm, isPurchaseStatementEvent, ledgerSideOf } from '../../books/rules/classify';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import { CALLED } from '../../books/titles/new-client';
import { isByCard, saysInvoiceReceived } from '../../books/titles/payment-method';
import { isPayableLater, saysNothingOfPayment, saysOwedByUs, saysPaidByUs } from '../../books/titles/payout';
import { isPutOff } from '../../books/visibility';
import { getEventQuoteData } from '../../core/data/quote-data';
import { serializeEventImages } from '../../core/device/images';
import { state } from '../../core/state';
import type { CalendarEvent, QuoteData, QuoteItem, Subtask, VatMode } from '../../core/types';
import { activeUsers } from '../../core/user/roles';
import { now } from '../../core/values/dates';
import { isValidUuidStr, uuid } from '../../core/values/ids';
import { findAmounts } from '../../korean/money/amounts';
import { parseKoreanMoneyValue } from '../../korean/money/money';
import { isBill } from '../../korean/own-costs';
import { wordsLeft } from '../../korean/text';
import { HIRED_PERSON } from '../../korean/trade-words';
import { findVerbs } from '../../korean/verbs';
import { ALERT_MINUTES, type EventForm } from './form';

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
  ...storedDetails(form),
  permitAsTrack: form.permitAsTrack || undefined,
  otherClient: form.otherClient || undefined,
  isMoneyElsewhere: form.isMoneyElsewhere || undefined,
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

/** Whether nobody has chosen the VAT on top. A stored mode was settled when it was first saved. */
function isVatProposed({ vatMode, userManualVat }: EventForm, stored: CalendarEvent | undefined): boolean {
  const before = getEventQuoteData(stored);
  return vatMode === 'exclusive' && (before.vatMode === vatMode ? !!before.isVatProposed : !userManualVat);
}

/**
 * "폐기물차 25만원 나옴" was read as a sale until the sum was moved to the costs. Its row is no work for a customer, whose
 * papers would show it, and what its title says is answered.
 */
function withoutRowOfCost(quote: QuoteData, { amount, paidAmount, expenseAmount, ...form }: EventForm) {
  const isSale = amount || paidAmount || form.isFree || form.paymentStatus === 'expense';
  const rows = sumOfItems(quote.items, form.vatMode);
  if (isSale || quote.isPurchaseStatement || !rows || rows !== expenseAmount) return quote;
  const unpriced = { totalAmount: undefined, supplyAmount: undefined, vatAmount: undefined };
  return { ...quote, ...unpriced, items: [], isMoneyElsewhere: true };
}

/** The quote as it is typed, over what the stored event or a scanned paper says about the document. */
const quoteOf = (form: EventForm, stored: CalendarEvent | undefined): QuoteData => ({
  ...getEventQuoteData(stored),
  ...form.extraQuoteData,
  ...openQuoteData(form),
  items: storedItems(form.quoteItems),
  memo: form.quoteMemo.trim(),
  theme: form.theme || 'orange',
  isFree: (form.isFree && !form.amount) || undefined,
  isVatProposed: isVatProposed(form, stored) || undefined,
  ...(form.quoteNo && { quoteNo: form.quoteNo }),
  // The ledger reads its own note of the method first.
  ...(stored &&
    form.paymentMethod !== (stored.payment_method ?? '') && { paymentMethod: form.paymentMethod }),
});

/** Nothing was supplied for "위약금 30만원". */
const saleVatMode = ({ title, userManualVat, vatMode }: EventForm): VatMode =>
  !userManualVat && isPenalty(title) ? 'none' : vatMode;

/** The form's mode is meant for its price. What the firm pays without VAT, such as wages, is booked without it here too. */
function expenseVatMode(form: EventForm, stored: CalendarEvent | undefined): VatMode {
  if (form.userManualVat || isPurchaseStatementEvent(stored)) return form.vatMode;
  // "일용직 2명 36만 지급" names them before what they got.
  const work = wordsLeft(form.title, [...findAmounts(form.title), ...findVerbs(form.title)]);
  const isFree = [form.title, work].some((name) => usualVatMode(form.client, false, [name]) === 'none');
  return isFree ? 'none' : form.vatMode;
}

/** 박씨 and 박반장 get their day's wages in hand. An agency sends its bill. */
const isPaidByDay = (title: string, client: string) =>
  isWages(title) && (CALLED.test(client) || HIRED_PERSON.test(client)) && saysNothingOfPayment(title);

/** "사다리차 12만원 지출": whoever ends so has pressed that button, for a copy, too. */
const isSpent = (title: string) => /\s지출$/.test(title.trimEnd()) && !saysOwedByUs(title);

/** "부속 5만원 현금 결제": the shop, named or not, is owed nothing, unless the ledger has put it on account since. */
const isPaidToShop = ({ title, client, paymentStatus, paymentMethod }: EventForm) =>
  paymentMethod !== '외상' &&
  (paymentStatus === 'expense' || !client.trim() || isSupplier(client)) &&
  (saysPaidByUs(withoutCopyMark(title)) ||
    isPaidByDay(title, client.trim()) ||
    isSpent(withoutCopyMark(title)));

/**
 * "박씨 일당" or "주유" with nothing but a cost is no job that has cost something: the firm itself has paid, and nobody is
 * named to whom it is owed. When the sum is corrected, it stays paid.
 */
function isPaidCost(form: EventForm, stored: CalendarEvent | undefined): boolean {
  const { title, client, startDate, expenseAmount, paidAmount, paymentStatus } = form;
  const isOwnCost = !client.trim() && (isWages(title) || isBill(title));
  if (!expenseAmount || !(isOwnCost || isPaidToShop(form))) return false;
  if (form.id && isPurchaseStatementEvent(stored)) return paidAmount === stored?.expense_amount;
  if (saysOwedByUs(title) || isPayableLater(startDate, title)) return false;
  // Of several sums it is open which was paid. The only one of a copy's title may be that of the first purchase.
  const sums = findAmounts(title);
  const isOfFirst = !form.id && stored !== undefined && sums.length === 1;
  if (!isOwnCost && !isOfFirst && sums.some(({ value }) => value !== expenseAmount)) return false;
  // What was saved as a job or its cost, and is a purchase only now, was paid as its title says, too.
  const isNew = !ledgerSideOf(stored) || paymentStatus === 'expense';
  return (isOwnCost && paymentStatus === 'none') || (paymentStatus !== 'unpaid' && !paidAmount && isNew);
}

/** The slip of "부속 5만원 카드" is all there will be: no invoice is to come for it. "계산서 받음" says that it has come. */
function withPurchasePaper(job: CalendarEvent, stored: CalendarEvent | undefined): CalendarEvent {
  const isNew = isPurchaseStatementEvent(job) && !isPurchaseStatementEvent(stored);
  if (!isNew || job.tax_invoice_status !== 'none') return job;
  const title = job.title ?? '';
  if (saysInvoiceReceived(title)) return { ...job, tax_invoice_status: 'issued' };
  const isPaid = job.paid_amount === job.expense_amount;
  return isPaid && isByCard(title, job.payment_method) ? { ...job, tax_invoice_status: 'card' } : job;
}

/** Only the amount that the form shows: new rows have written theirs there. */
function moneyOf(typed: EventForm, quote: QuoteData, stored: CalendarEvent | undefined): Partial<JobMoney> {
  // What was read as a sale before it was marked as an expense is what the firm pays.
  const isMisread = typed.paymentStatus === 'expense' && typed.amount > 0 && !typed.expenseAmount;
  const form = isMisread ? { ...typed, amount: 0, expenseAmount: typed.amount } : typed;
  // The lines of a purchase are what the firm pays: they must not turn into a sale.
  const isPurchase = quote.isPurchaseStatement || form.paymentStatus === 'expense';
  const { amount: total, expenseAmount: cost } = form;
  if (!total && isPaidCost(form, stored))
    return { total, cost, vatMode: expenseVatMode(form, stored), status: 'expense', received: cost };
  return {
    // An imported row may have its total in its quote data alone, where the form doesn't show it.
    ...((total || !stored || stored.amount) && { total }),
    cost,
    vatMode: isPurchase ? expenseVatMode(form, stored) : saleVatMode(form),
    status: form.paymentStatus || 'none',
    received: toWon(form.extraQuoteData?.['paidAmount'] ?? form.paidAmount),
  };
}

/** A step that was typed, but not added with Enter, belongs to the list as well. */
function withPendingStep({ subtasks, newSubtask }: EventForm): Subtask[] {
  const text = newSubtask.trim();
  return text ? [...subtasks, { text, done: false }] : subtasks;
}

/** What the title has filled in, unseen by somebody without the finance right. */
const withoutPrice = (form: EventForm): EventForm => ({
  ...form,
  ...{ amount: 0, paidAmount: 0, expenseAmount: 0, paymentStatus: 'none' },
  ...{ quoteItems: [], extraQuoteData: null },
});

/** `mayEditMoney` false keeps the stored event's amounts and quote as they are, and gives a new event none. */
export function recordOf(form: EventForm, stored: CalendarEvent | undefined, mayEditMoney: boolean) {
  const keepsMoney = stored && (!mayEditMoney || hasOwnMoneyForm(stored));
  const endsBeforeStart = form.endDate < form.startDate;
  const ownerId = stored ? stored.owner_id : state.currentUser?.id;
  const alerts = ALERT_MINUTES.filter((minutes) => form.alertMinutes.includes(minutes));
  const typed = {
    title: form.title.trim(),
    description: form.description.trim(),
    subtasks: withPendingStep(form).map((step) => ({ ...step })),
  };
  const record: CalendarEvent = {
    id: stored?.id ?? uuid(),
    ...(stored ? editedTexts(stored, typed) : typed),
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
    is_done: form.isDone && !isPutOff(stored, form.startDate),
    tax_invoice_status: form.taxInvoiceStatus || 'none',
    payment_method: form.paymentMethod,
    paid_at: stored?.paid_at ?? null,
    image_data: serializeEventImages(form.images),
    is_deleted: false,
    created_at: stored?.created_at ?? now(),
    updated_at: now(),
  };
  // Whoever types another end of work that was put off has it done on that day.
  if (!isRecurring(record)) record.excluded_dates = pausesIn(record);
  if (keepsMoney) return withBillInStep({ ...record, ...storedMoney(form, stored) }, stored);
  const priced = mayEditMoney ? form : withoutPrice(form);
  const quote_data = withoutRowOfCost(quoteOf(priced, stored), priced);
  // What is bought once more by card is paid once more, though nothing has been paid of the copy yet.
  const before = form.id || !stored ? stored : { ...stored, payment_method: '', tax_invoice_status: 'none' };
  const job = withJobMoney({ ...record, quote_data }, moneyOf(priced, quote_data, stored), before);
  return withPurchasePaper(job, stored);
}
