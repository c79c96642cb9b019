/** The calendar job that a studio document stands for. */

import { sumOfItems } from '../../books/documents/totals';
import { moneyOfJob, withJobMoney } from '../../books/jobs';
import { priceEventDocument } from '../../books/quotes/event-quote';
import { datesFrom } from '../../books/recurrence';
import {
  getLedgerData,
  hasOwnMoneyForm,
  isOffer,
  isSettlementVoucher,
  withLedgerData,
} from '../../books/rules/classify';
import { asInBooks, bookDocument, saveWithSettlement } from '../../books/rules/settlement/booking';
import { statusOfPayment } from '../../books/rules/settlement/payment';
import { replacedDeposit } from '../../books/rules/settlement/replaced-payment';
import { DEFAULT_WORK_ITEMS } from '../../books/work-kinds';
import { newEvent } from '../../core/data/new-event';
import { refuse } from '../../core/refuse';
import type { CalendarEvent } from '../../core/types';
import { sharedId, uuid } from '../../core/values/ids';
import { holdsUnreadNumber } from '../../ui';
import { JOB_TITLE, quoteFieldsOf, STUDIO_MODAL, type StudioDocument, titleOfItems } from './draft';
import { findLiveEvent } from './form-of';

export const inventJobTitle = (doc: StudioDocument) => `[${doc.category}] ${titleOfItems(doc, JOB_TITLE)}`;

/** A voucher, an opening balance, a purchase or a return: the studio's total says nothing about its money. */
export const keepsItsMoney = (event: CalendarEvent) =>
  hasOwnMoneyForm(event) ||
  event.payment_status === 'expense' ||
  Boolean(getLedgerData(event).isPurchaseStatement) ||
  Number(event.amount) < 0;

/**
 * A price that can't be read would count as 0. A discount above the prices would be a debt to the customer: only a return
 * has a negative total.
 */
export function hasValidTotal({ items, vatMode, eventId }: StudioDocument): boolean {
  if (holdsUnreadNumber(`#${STUDIO_MODAL}`)) return false;
  const job = findLiveEvent(eventId);
  if (sumOfItems(items, vatMode) >= 0 || (job && keepsItsMoney(job))) return true;
  return refuse('할인 금액이 품목 합계보다 큽니다. 금액을 확인해 주세요.');
}

/** `before`: the kind of work that the stored job's title begins with. */
const columnsOf = (doc: StudioDocument, before = '') => ({
  title: doc.title.startsWith(`[${before}]`)
    ? doc.title.replace(before, doc.category)
    : /^\[[^\]]+\]/.test(doc.title)
      ? doc.title
      : `[${doc.category}] ${doc.title}`,
  category: doc.category,
  start_date: doc.date,
  client_name: doc.client,
  contact_phone: doc.phone,
  location: doc.location,
  client_manager: doc.manager,
  client_biz_no: doc.bizNumber,
  client_email: doc.email,
  client_biz_type: doc.bizType,
});

const colorOf = (category: string) =>
  DEFAULT_WORK_ITEMS.find(({ name }) => name === category)?.color ?? '#10b981';

const priceOf = ({ priced, vatMode }: StudioDocument) => {
  const { supply, vat, grandTotal: total } = priced;
  return { total, vatMode, figures: { supply, vat, total } };
};

/** What the document says, without its price. */
function contentOf(doc: StudioDocument) {
  const { vatMode, ...content } = quoteFieldsOf(doc);
  return content;
}

/** Two devices that are offline and promote one saved quote make one job of it, billed once. */
export const firstJobIdOf = (quote: CalendarEvent): string => sharedId(quote.id);

function newJob(doc: StudioDocument, id: string, received?: number): CalendarEvent {
  const job = newEvent({
    id,
    ...columnsOf(doc),
    description: doc.memo,
    color: colorOf(doc.category),
    end_time: '18:00',
    tax_invoice_status: doc.bizNumber || doc.email ? 'unissued' : 'none',
    quote_data: { ...contentOf(doc), files: [] },
  });
  // A quote isn't a debt: without a payment status the price is only offered.
  const status = doc.paymentStatus === 'none' ? 'offer' : doc.paymentStatus;
  if (received === undefined) return withJobMoney(job, { ...priceOf(doc), status });
  const { grandTotal } = doc.priced;
  return withJobMoney(job, { ...priceOf(doc), received, status: statusOfPayment(received, grandTotal) });
}

/** A visit whose work hasn't been priced, nor paid ahead. */
function hasNoMoney(job: CalendarEvent): boolean {
  const { status, total, received } = moneyOfJob(job);
  return status === 'none' && !total && !received;
}

/** Nobody owes its price yet, so a contract makes it owed. A billed job keeps what was received for it. */
export const isUnbilled = (job: CalendarEvent | undefined) => !job || isOffer(job) || hasNoMoney(job);

function withPrice(job: CalendarEvent, doc: StudioDocument): CalendarEvent {
  // The agreed amount may differ from the rows' total, and holds until that total is changed.
  const before = priceEventDocument(job);
  const isAgreed =
    job.amount && before.grandTotal === doc.priced.grandTotal && before.vatMode === doc.vatMode;
  // The first price of a job that nobody has billed is offered, as it is in a new one.
  const isOffered = doc.paymentStatus === 'none' && hasNoMoney(job);
  const price = { ...priceOf(doc), ...(isOffered && { status: 'offer' }) };
  return withJobMoney(withLedgerData(job, contentOf(doc)), isAgreed ? {} : price);
}

/** What was received stays what it is, unless the user chose "paid" or "unpaid". `deposit` came in before "paid". */
function withPayment(job: CalendarEvent, doc: StudioDocument, deposit: number, paid = job.amount) {
  const { paymentStatus: status, loadedPaymentStatus: before } = doc;
  // A colleague may have booked a payment since the job was loaded: an untouched select must not undo it.
  if (status === before) return job;
  // "Billed" takes a payment in full back, as it was chosen in its place, but no deposit.
  const isTakenBack = status === 'unpaid' || before === 'paid';
  const received = (status === 'paid' ? paid : isTakenBack ? deposit : job.paid_amount) ?? undefined;
  return withJobMoney(job, { status: status === 'none' ? 'offer' : status, received });
}

/**
 * The job first, then the ledger rows that its change settles anew. `received` is what "paid" stands for when it isn't
 * the price: a deposit is a part of it, or a colleague has raised it since the user read it.
 */
export function jobRows(
  doc: StudioDocument,
  present: CalendarEvent | undefined,
  newId = uuid(),
  received?: number,
): CalendarEvent[] {
  if (!present) return saveWithSettlement(newJob(doc, newId, received));
  const stored = asInBooks(present);
  const dates = stored.start_date ? datesFrom(stored, doc.date) : { end_date: doc.date };
  const kind = stored.category ?? '';
  const color = stored.color === colorOf(kind) ? colorOf(doc.category) : stored.color;
  const job = { ...stored, ...columnsOf(doc, kind), ...dates, color };
  if (!keepsItsMoney(stored))
    return saveWithSettlement(withPayment(withPrice(job, doc), doc, replacedDeposit(present), received));
  const { items, ...texts } = contentOf(doc);
  const relabelled = withLedgerData(job, texts);
  const paysAnotherParty = isSettlementVoucher(stored) && doc.client !== stored.client_name?.trim();
  return paysAnotherParty ? bookDocument(relabelled).rows : saveWithSettlement(relabelled);
}
