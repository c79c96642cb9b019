/** Which ledger an event belongs to. The side is never stored: it follows from the event's fields. */
import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent } from '../../core/types';
import { isNoParty, NO_CLIENT, NO_SUPPLIER } from '../party/vendors';
import { isBookedOn } from '../recurrence';
import { toNumber } from './amounts';
import type { LedgerData, LedgerSide } from './types';

type MaybeEvent = CalendarEvent | null | undefined;

/** The event's quote data with the ledger's fields. Read only. */
export const getLedgerData = (event: MaybeEvent) => getEventQuoteData(event) as LedgerData;

/** A copy of the event with these fields laid over its quote data. */
export const withLedgerData = (event: CalendarEvent, fields: Partial<LedgerData>): CalendarEvent => ({
  ...event,
  quote_data: { ...getLedgerData(event), ...fields },
});

/** Also of an event in the trash. */
export const marksGiroBill = (event: CalendarEvent, data = getLedgerData(event)) =>
  event.payment_status === 'giro' || Boolean(data.isGiroBill);

export const marksSavedQuote = (event: CalendarEvent, data: LedgerData) =>
  event.payment_status === 'quote_draft' || Boolean(data.isSavedQuoteVault);

export const isGiroBillEvent = (event: MaybeEvent): boolean =>
  !!event && !event.is_deleted && marksGiroBill(event, getLedgerData(event));

export const isSavedQuoteVaultEvent = (event: MaybeEvent): boolean =>
  !!event && !event.is_deleted && marksSavedQuote(event, getLedgerData(event));

/** "간판 실측" and "실측 및 제작 견적", but not "실측 후 시공" or what is charged for measuring. */
const MEASURING = /(?:실측|답사)(?!비|.*(?:시공|설치|제작|출력|납품|부착)(?!\s*견적))/;

/** A visit that only takes the sizes: nothing has been built when it is done. */
export const isMeasuringVisit = (title = ''): boolean =>
  MEASURING.test(title.replace(/^\s*(?:\[[^\]]*\]\s*)+/, ''));

/** Whether the tick has billed the offer: until `doneOffer` was noted, that alone did. */
const isBilledByTick = ({ is_done, title }: CalendarEvent, { doneOffer, hasStageBills }: LedgerData) =>
  Boolean(is_done) && !doneOffer && !hasStageBills && !isMeasuringVisit(title);

/** An offer that stands in the calendar: priced rows, marked as not billed. */
const marksOffer = (event: CalendarEvent, data: LedgerData) =>
  event.payment_status === 'none' &&
  !isBilledByTick(event, data) &&
  !toNumber(event.paid_amount) &&
  !toNumber(data.paidAmount) &&
  data.items.length > 0;

export function ledgerSideOf(event: MaybeEvent): LedgerSide | undefined {
  if (!event || event.is_deleted) return undefined;
  const data = getLedgerData(event);
  if (marksGiroBill(event, data) || marksSavedQuote(event, data)) return undefined;
  const type = data.voucherType;
  if (data.isSalesCreditAdjustment || data.isSalesStatement || data.isCollectionVoucher) return 'sales';
  if (type === 'collection' || type === 'receipt' || type === 'sales') return 'sales';
  if (type === 'opening_balance') return data.isPurchaseOpening ? 'purchase' : 'sales';
  if (data.isPaymentVoucher || data.isPurchaseStatement) return 'purchase';
  if (type === 'payment' || type === 'disbursement' || type === 'purchase') return 'purchase';
  if (event.payment_status === 'expense') return 'purchase';
  // Any other job with a price is a sale.
  if (toNumber(event.amount) !== 0) return marksOffer(event, data) ? undefined : 'sales';
  return toNumber(event.expense_amount) > 0 ? 'purchase' : undefined;
}

/** Its price was taken away; a job that never had one isn't in the books. Only `isFree` says that the work is a gift. */
export function isPricedAtZero(event: CalendarEvent): boolean {
  const { isSalesStatement, totalAmount } = getLedgerData(event);
  return Boolean(isSalesStatement) && totalAmount !== undefined && !toNumber(totalAmount) && !event.amount;
}

/** Offered at what its rows come to, but no customer is asked for that beside what he owes. */
export const isUnpricedAgain = (event: CalendarEvent): boolean =>
  isPricedAtZero(event) && !getLedgerData(event)['isFree'];

/** Nobody who may see money has said yet what the sum in its title is. */
export function isMoneyUnsaid(event: CalendarEvent): boolean {
  const { isMoneyElsewhere, isFollowOn, isFree } = getLedgerData(event);
  return !event.amount && !isMoneyElsewhere && !isFollowOn && !isFree && !isPricedAtZero(event);
}

/** Priced, but owed by nobody yet. */
export const isOffer = (event: CalendarEvent): boolean =>
  toNumber(event.amount) > 0 && !ledgerSideOf(event) && marksOffer(event, getLedgerData(event));

/**
 * The new version of an event, in which an offer stays an offer and a sale a sale, as long as only the work was ticked off,
 * taken up again or renamed.
 */
export function withOfferKept(event: CalendarEvent, before: CalendarEvent | undefined): CalendarEvent {
  if (!before || event.is_deleted || before.is_deleted) return event;
  if (isOffer(event)) {
    const isSameMoney = event.quote_data === before.quote_data;
    if (isSameMoney && ledgerSideOf(before) === 'sales') return { ...event, payment_status: 'unpaid' };
    return !event.is_done && getLedgerData(event).doneOffer
      ? withLedgerData(event, { doneOffer: undefined })
      : event;
  }
  const kept = withLedgerData(event, { doneOffer: 'open' });
  return isOffer(before) && isOffer(kept) ? kept : event;
}

export const isSalesStatementEvent = (event: MaybeEvent) => ledgerSideOf(event) === 'sales';
export const isPurchaseStatementEvent = (event: MaybeEvent) => ledgerSideOf(event) === 'purchase';

export function marksVoucher(data: LedgerData, isSales: boolean): boolean {
  const type = data.voucherType;
  if (type === 'opening_balance') return false;
  if (!isSales) return Boolean(data.isPaymentVoucher) || type === 'payment' || type === 'prepaid_out';
  if (data.isCollectionVoucher || data.isSalesCreditAdjustment) return true;
  return type === 'collection' || type === 'receipt' || type === 'prepaid_in';
}

/** A collection, a payment or an advance. Its amount is changed only in the voucher form. */
export function isSettlementVoucher(event: MaybeEvent): boolean {
  const data = getLedgerData(event);
  return marksVoucher(data, true) || marksVoucher(data, false);
}

export const isOpeningBalance = (event: MaybeEvent) => getLedgerData(event).voucherType === 'opening_balance';

/** These keep their figures in fields that the event form doesn't show; only their own forms may change them. */
export const hasOwnMoneyForm = (event: CalendarEvent) =>
  isSettlementVoucher(event) ||
  isOpeningBalance(event) ||
  isGiroBillEvent(event) ||
  isSavedQuoteVaultEvent(event);

/**
 * A voucher or statement that is no job, deleted or not. Its title and memo carry amounts, so it must not be
 * shown to a user without the finance right.
 */
export function isLedgerDocument(event: CalendarEvent): boolean {
  const data = getLedgerData(event);
  if (data.voucherType || isSettlementVoucher(event)) return true;
  // Priced jobs carry the statement flags too; what the ledger wrote itself has a tag in its title.
  if (!data.isSalesStatement && !data.isPurchaseStatement) return false;
  return data.showOnCalendar === false || /^\[(출고·매출|거래명세표)/.test(event.title ?? '');
}

/** A sale that the ledger has written. It stands on the calendar for the day of its delivery too. */
export const isDelivery = (event: CalendarEvent): boolean =>
  isSalesStatementEvent(event) && isLedgerDocument(event) && !hasOwnMoneyForm(event);

/** The memo of what was booked in one line on the dashboard. */
export const QUICK_ENTRY = '[장부 빠른 기장]';

/** Wages, fuel: there is nothing left to do, and they belong to the day on which they were paid. */
export const isPaidPurchase = (event: CalendarEvent): boolean =>
  Boolean(event.expense_amount) &&
  isPurchaseStatementEvent(event) &&
  (event.paid_amount ?? 0) >= event.expense_amount!;

/** A record of money, and no work that somebody does. */
export const isBookEntry = (event: CalendarEvent): boolean =>
  isLedgerDocument(event) || Boolean(event.description?.startsWith(QUICK_ENTRY));

/** The later days of a repeating bill remind of the next ones. Only the first was entered, and can be paid. */
export const remindsOfBill = (event: CalendarEvent, date: string): boolean =>
  isGiroBillEvent(event) && !isBookedOn(event, date);

/** Entries are stored as done from the start. One that is still owed isn't. */
export function looksDone(event: CalendarEvent, date = event.start_date): boolean {
  if (remindsOfBill(event, date)) return false;
  if (!event.is_done || !isBookEntry(event)) return Boolean(event.is_done);
  const { salesPayStatus, vendorPayStatus } = getLedgerData(event);
  return !['unpaid', 'partial'].includes(vendorPayStatus ?? salesPayStatus ?? '');
}

/** Whether deleting the event for good would take money out of the firm's records, also from the trash. */
export function carriesMoney(event: CalendarEvent): boolean {
  const data = getLedgerData(event);
  return (
    marksGiroBill(event, data) ||
    marksSavedQuote(event, data) ||
    ledgerSideOf({ ...event, is_deleted: false }) !== undefined ||
    toNumber(event.paid_amount) !== 0 ||
    data.items.length > 0
  );
}

/** The party as the ledger of that side names it. */
export function partyOf(event: CalendarEvent, isSales: boolean): string {
  const name = event.client_name?.trim() ?? '';
  return isNoParty(name) ? (isSales ? NO_CLIENT : NO_SUPPLIER) : name;
}
