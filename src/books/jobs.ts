/**
 * The money of a job. Whatever books one (the event form, a title, the studio, the dashboard's line, the assistant)
 * hands plain values to `withJobMoney`, and stores what it returns with `saveWithSettlement`. Nothing else writes an
 * event's amount, payment, cost or VAT.
 */

import type { CalendarEvent, QuoteItem, VatMode } from '../core/types';
import { type VatBreakdown, wholeWon } from '../core/values/money';
import { paysAtOnce } from '../korean/money/payment-methods';
import { isSupplier } from './party/directory';
import { getPartyMasterConfig, ownVatMode } from './party/master';
import { fromTotal, toNumber, toWon, vatFields, vatModeOf } from './rules/amounts';
import { bookForStatement } from './rules/books';
import { getLedgerData, isOffer, isPurchaseStatementEvent, withLedgerData } from './rules/classify';
import { dayOfPayment, provesPayment, statusOfPayment } from './rules/settlement/payment';
import type { LedgerData } from './rules/types';

export interface JobMoney {
  /** What the customer owes for the work, VAT inside; 0 while it has no price. */
  total: number;
  /** What the work costs the firm; of an expense, what the firm owes. */
  cost: number;
  vatMode: VatMode;
  /**
   * "none", "unpaid", "billed", "partial", "paid", "expense" for what the firm buys, or "offer" for a price that
   * the customer doesn't owe before it is billed.
   */
  status: string;
  /** What has come in for it so far, or was paid to the supplier. "paid" without a sum means in full. */
  received: number;
  /** Its VAT as printed or typed, which holds while it adds up. */
  figures?: VatBreakdown;
}

/** The job's money as it stands. A row from elsewhere may name no VAT mode; then its party's counts. */
export function moneyOfJob(job: CalendarEvent): JobMoney {
  const data = getLedgerData(job);
  const own = ownVatMode(getPartyMasterConfig(job.client_name ?? '').name);
  const usual = own ?? (job.vat_included ? 'exclusive' : 'inclusive');
  return {
    total: wholeWon(job.amount || (isPurchaseStatementEvent(job) ? 0 : data.totalAmount)),
    cost: toWon(job.expense_amount),
    vatMode: vatModeOf(data) ?? usual,
    status: isOffer(job) ? 'offer' : job.payment_status || 'none',
    received: toWon(job.paid_amount),
  };
}

/** The voucher form rounds VAT line by line and lets it be typed: while they fit, its figures stay. */
function figuresOf(data: LedgerData, { figures, vatMode }: JobMoney, total: number): VatBreakdown {
  if (figures?.total === total) return figures;
  const [supply, vat] = [toNumber(data.supplyAmount), toNumber(data.vatAmount)];
  const isSameMode = (vatModeOf(data) ?? vatMode) === vatMode;
  const fits = isSameMode && supply + vat === total && (vatMode !== 'none' || !vat);
  return fits ? { supply, vat, total } : fromTotal(total, vatMode);
}

/** A single booked line is the whole statement, and follows its amount. An emptied one leaves it its price. */
function linesOf(items: readonly QuoteItem[], { supply, vat, total }: VatBreakdown, vatMode: VatMode) {
  const [line] = items;
  if (!total || !line?.total || items.length > 1 || line.qty !== 1) return items;
  return [{ ...line, unitPrice: vatMode === 'exclusive' ? supply : total, supply, tax: vat, total }];
}

function bookedFields(job: CalendarEvent, money: JobMoney, total: number, isSales: boolean) {
  const { vatMode } = money;
  const data = getLedgerData(job);
  const figures = figuresOf(data, money, total);
  return {
    ...vatFields(vatMode),
    isSalesStatement: isSales,
    isPurchaseStatement: !isSales,
    voucherType: data.voucherType && (isSales ? 'sales' : 'purchase'),
    ledgerBook: bookForStatement(data.ledgerBook ?? '', isSales),
    supplyAmount: figures.supply,
    vatAmount: figures.vat,
    totalAmount: total,
    items: linesOf(data.items, figures, vatMode),
  };
}

function saleStatus({ status, received, total }: JobMoney): string {
  // What comes in before there is a price is a deposit, also on a job that is marked unpaid.
  if (!total) return status === 'unpaid' && received ? 'partial' : status === 'offer' ? 'none' : status;
  // A return is no debt.
  if (total < 0) return status;
  // "Billed" says more than "unpaid", and no less about the money.
  if (status === 'billed') return status;
  return status === 'paid' && !received ? 'paid' : statusOfPayment(received, total);
}

const staysOffer = (job: CalendarEvent, { status, total, received }: JobMoney): boolean =>
  status === 'offer' && total > 0 && !received && getLedgerData(job).items.length > 0;

function asOffer(job: CalendarEvent, money: JobMoney): CalendarEvent {
  const { total, cost, vatMode } = money;
  const offer = {
    ...job,
    amount: total,
    expense_amount: cost,
    vat_included: vatMode === 'exclusive',
    payment_status: 'none',
    paid_amount: 0,
    paid_at: null,
  };
  return withLedgerData(offer, {
    ...bookedFields(job, money, total, true),
    isSalesStatement: undefined,
    isPurchaseStatement: undefined,
    voucherType: undefined,
    salesPayStatus: undefined,
    paidAmount: undefined,
    doneOffer: job.is_done ? (getLedgerData(job).doneOffer === 'kept' ? 'kept' : 'open') : undefined,
  });
}

const NOT_MARKED = {
  ...{ salesPayStatus: undefined, paidAmount: undefined },
  ...{ fifoPaidAmount: undefined, manualDirectPaid: undefined },
};

function asSale(job: CalendarEvent, money: JobMoney): CalendarEvent {
  if (staysOffer(job, money)) return asOffer(job, money);
  const { total, cost, vatMode } = money;
  const status = saleStatus(money);
  const received = money.received || (status === 'paid' ? total : 0);
  const sale = {
    ...job,
    amount: total,
    expense_amount: cost,
    vat_included: vatMode === 'exclusive',
    payment_status: status,
    paid_amount: received,
    paid_at: job.paid_at || (status === 'paid' ? dayOfPayment(job) : null),
  };
  const data = getLedgerData(job);
  // Without a price it is in the books only for what it has cost or brought in, or because it had a price.
  if (!total && data.totalAmount === undefined)
    return withLedgerData(sale, {
      vatMode,
      ...((cost > 0 || received > 0) && { isSalesStatement: true }),
      // What a mark has left there says that nothing was received.
      ...(data.salesPayStatus && NOT_MARKED),
    });
  return withLedgerData(sale, {
    ...bookedFields(job, money, total, true),
    vendorPayStatus: undefined,
    salesPayStatus: total < 0 ? data.salesPayStatus : statusOfPayment(received, total),
    paidAmount: received,
  });
}

const isPaidAtOnce = ({ payment_method, tax_invoice_status }: CalendarEvent) =>
  paysAtOnce(payment_method) || provesPayment(tax_invoice_status);

function asPurchase(job: CalendarEvent, money: JobMoney, stored: CalendarEvent | undefined): CalendarEvent {
  // It may have been typed into the field of a sale.
  const total = money.cost || money.total;
  const { vatMode } = money;
  const wasBought = stored && isPurchaseStatementEvent(stored) && isPaidAtOnce(stored);
  const before = wasBought && moneyOfJob(stored);
  // Its corrected total is what the card slip says. One that was marked as owed all the same stays so.
  const isPaid = isPaidAtOnce(job) && (!before || (before.received > 0 && before.received === before.cost));
  const isAsBefore = money.received === (before ? before.received : 0);
  const received = isPaid && isAsBefore ? total : money.received;
  const purchase = {
    ...job,
    amount: 0,
    expense_amount: total,
    vat_included: vatMode === 'exclusive',
    payment_status: 'expense',
    paid_amount: received,
    paid_at: received ? job.paid_at || job.start_date : total < 0 ? (job.paid_at ?? null) : null,
  };
  return withLedgerData(purchase, {
    ...bookedFields(job, money, total, false),
    salesPayStatus: undefined,
    // Whether the money of a return was handed back is said in the ledger's form alone.
    vendorPayStatus: total < 0 ? getLedgerData(job).vendorPayStatus : statusOfPayment(received, total),
    paidAmount: received,
  });
}

/**
 * `stored` is the version that is edited: what was a purchase stays one until it gets a price for a customer. One that costs
 * nothing was a customer's job, marked as an expense by mistake.
 */
function isPurchase(job: CalendarEvent, money: JobMoney, stored: CalendarEvent | undefined): boolean {
  if (money.status === 'expense') return true;
  if (getLedgerData(job).isPurchaseStatement || isPurchaseStatementEvent(stored))
    return money.total ? stored?.payment_status !== 'expense' : money.cost !== 0;
  // What an unpriced visit costs is owed to a shop that the firm buys from, and never to the customer.
  return !money.total && money.cost > 0 && isSupplier(job.client_name ?? '');
}

/** The job with this money; what is left out stays as it is. */
export function withJobMoney(
  job: CalendarEvent,
  change: Partial<JobMoney>,
  stored?: CalendarEvent,
): CalendarEvent {
  const money = { ...moneyOfJob(job), ...change };
  return isPurchase(job, money, stored) ? asPurchase(job, money, stored) : asSale(job, money);
}

/** A saved quote is no sale: its price lies only in its quote data. */
export function withOfferedPrice(
  quote: CalendarEvent,
  { supply, vat, total }: VatBreakdown,
  vatMode: VatMode,
): CalendarEvent {
  const unbooked = { amount: 0, expense_amount: 0, paid_amount: 0, payment_status: 'quote_draft' };
  return withLedgerData(
    { ...quote, ...unbooked, vat_included: vatMode === 'exclusive' },
    { isSavedQuoteVault: true, vatMode, supplyAmount: supply, vatAmount: vat, totalAmount: total },
  );
}
