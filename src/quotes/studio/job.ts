/** The calendar job that a studio document stands for. */

import { priceEventDocument } from '../../books/quotes/event-quote';
import { datesFrom } from '../../books/recurrence';
import { TAX_MODE_OF } from '../../books/rules/amounts';
import { asInBooks, bookDocument, saveWithSettlement } from '../../books/rules/booking';
import { getLedgerData, isSettlementVoucher, withLedgerData } from '../../books/rules/classify';
import { DEFAULT_WORK_ITEMS } from '../../books/work-items';
import { hasOwnMoneyForm } from '../../calendar/event-modal/record';
import { newEvent } from '../../core/new-event';
import type { CalendarEvent } from '../../core/types';
import { amountFieldsOf, quoteFieldsOf, type StudioDocument, summarizeItems } from './draft';

export const inventJobTitle = ({ category, client, items }: StudioDocument) =>
  [`[${category}]`, client, summarizeItems(items, '견적/거래명세')].filter(Boolean).join(' ');

/** A voucher, an opening balance, a purchase or a return: the studio's total says nothing about its money. */
export const keepsItsMoney = (event: CalendarEvent) =>
  hasOwnMoneyForm(event) ||
  event.payment_status === 'expense' ||
  Boolean(getLedgerData(event).isPurchaseStatement) ||
  Number(event.amount) < 0;

const columnsOf = (doc: StudioDocument) => ({
  title: /^\[[^\]]+\]/.test(doc.title) ? doc.title : `[${doc.category}] ${doc.title}`,
  category: doc.category,
  start_date: doc.date,
  client_name: doc.client,
  contact_phone: doc.phone,
  location: doc.location,
  client_manager: doc.contactPerson,
  client_biz_no: doc.clientBizNo,
  client_email: doc.clientEmail,
  client_biz_type: doc.clientBizType,
});

const priceOf = (doc: StudioDocument) => ({
  amount: doc.priced.grandTotal,
  vat_included: doc.vatMode === 'exclusive',
});

function newJob(doc: StudioDocument): CalendarEvent {
  const total = doc.priced.grandTotal;
  const isPaid = doc.paymentStatus === 'paid';
  return newEvent({
    ...columnsOf(doc),
    ...priceOf(doc),
    description: doc.memo,
    color: DEFAULT_WORK_ITEMS.find(({ name }) => name === doc.category)?.color ?? '#10b981',
    end_time: '18:00',
    payment_status: doc.paymentStatus === 'none' && total > 0 ? 'unpaid' : doc.paymentStatus,
    paid_amount: isPaid ? total : 0,
    paid_at: isPaid ? doc.date : null,
    tax_invoice_status: doc.clientBizNo || doc.clientEmail ? 'unissued' : 'none',
    quote_data: { ...quoteFieldsOf(doc), files: [] },
  });
}

/** The ledger reads a booked job's figures from its quote data first, so those must follow the amount. */
function withPrice(job: CalendarEvent, doc: StudioDocument): CalendarEvent {
  const { totalAmount, supplyAmount, taxMode } = getLedgerData(job);
  // The agreed amount may differ from the rows' total, and holds until that total is changed.
  const before = priceEventDocument(job);
  if (job.amount && before.grandTotal === doc.priced.grandTotal && before.vatMode === doc.vatMode)
    return withLedgerData(job, quoteFieldsOf(doc));
  const priced = withLedgerData({ ...job, ...priceOf(doc) }, quoteFieldsOf(doc));
  if ((totalAmount ?? supplyAmount ?? taxMode) === undefined) return priced;
  return withLedgerData(priced, { ...amountFieldsOf(doc), taxMode: TAX_MODE_OF[doc.vatMode] });
}

/** What was received stays what it is, unless the user chose "paid" or "unpaid". */
function withPayment(job: CalendarEvent, doc: StudioDocument): CalendarEvent {
  // A colleague may have booked a payment since the job was loaded: an untouched select must not undo it.
  if (doc.paymentStatus === 'none' || doc.paymentStatus === doc.loadedPaymentStatus) return job;
  const chosen = { ...job, payment_status: doc.paymentStatus };
  if (doc.paymentStatus === 'paid') return { ...chosen, paid_at: job.paid_at || doc.date };
  // "Billed" takes a payment in full back, as it was chosen in its place, but no deposit.
  const isTakenBack = doc.paymentStatus === 'unpaid' || doc.loadedPaymentStatus === 'paid';
  return isTakenBack ? { ...chosen, paid_amount: 0 } : chosen;
}

/** The job first, then the ledger rows that its change settles anew. */
export function jobRows(doc: StudioDocument, present: CalendarEvent | undefined): CalendarEvent[] {
  if (!present) return saveWithSettlement(newJob(doc));
  const stored = asInBooks(present);
  const { end_date } = stored.start_date ? datesFrom(stored, doc.date) : { end_date: doc.date };
  const job = { ...stored, ...columnsOf(doc), end_date };
  if (!keepsItsMoney(stored)) return saveWithSettlement(withPayment(withPrice(job, doc), doc));
  const { items, vatMode, ...texts } = quoteFieldsOf(doc);
  const relabelled = withLedgerData(job, texts);
  const paysAnotherParty = isSettlementVoucher(stored) && doc.client !== stored.client_name?.trim();
  return paysAnotherParty ? bookDocument(relabelled).rows : saveWithSettlement(relabelled);
}
