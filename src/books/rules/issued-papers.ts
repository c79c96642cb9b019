import { eventsWhere } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import { recordInvoicedSum } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { addMonths, monthOf, today } from '../../core/values/dates';
import { formatWon, type VatBreakdown } from '../../core/values/money';
import { isSameParty } from '../party/vendors';
import { ownQuoteNumber, savedQuotesOf } from '../quotes/numbers';
import { lastDayOfWork } from '../recurrence';
import { fromTotal, sumOf, vatModeOf } from './amounts';
import { isBilledInStages } from './claims/stages';
import {
  getLedgerData,
  isPurchaseStatementEvent,
  isSettlementVoucher,
  ledgerSideOf,
  withLedgerData,
} from './classify';
import { takenOffBy, takenOffInvoices } from './reductions';

export const isIssued = (event: CalendarEvent | undefined) => event?.tax_invoice_status === 'issued';

const nameOf = (event: CalendarEvent | undefined) => event?.client_name?.trim() ?? '';

/** The invoice that the tax office has of a sale which has another price or client since, or was deleted. */
export function invoiceToCorrect(event: CalendarEvent): { party: string; sum: number } | undefined {
  const { invoicedSum, invoicedTo, correctsInvoice, corrections = [] } = getLedgerData(event);
  if (correctsInvoice !== undefined) {
    const open = correctsInvoice + sumOf(corrections, ({ sum }) => sum);
    return open ? { party: nameOf(event), sum: priceOf(event) + open } : undefined;
  }
  if (!isIssued(event) || !(invoicedSum || invoicedTo)) return undefined;
  return { party: invoicedTo || nameOf(event), sum: invoicedSum || event.amount || 0 };
}

/** What the invoice says that the tax office has of a sale. */
export const invoiceOf = (event: CalendarEvent) =>
  isIssued(event) ? (invoiceToCorrect(event) ?? { party: nameOf(event), sum: event.amount || 0 }) : undefined;

/** Goods that came back, or a discount: it lowers an invoice, and never had one of its own. */
const lowersInvoice = (event: CalendarEvent) => getLedgerData(event).correctsInvoice !== undefined;

/** "누리상사 110,000원 → 120,000원", "누리상사 110,000원 → 하늘카페", "누리상사 110,000원 → 삭제" */
export function tellCorrection(event: CalendarEvent): string {
  const { party, sum } = invoiceToCorrect(event) ?? { party: '', sum: 0 };
  if (lowersInvoice(event))
    return `${party} ${event.amount ? '반품' : '할인'} ${formatWon(priceOf(event) - sum)}`;
  const price = priceOf(event) === sum ? '' : formatWon(priceOf(event));
  const client = party === nameOf(event) ? '' : nameOf(event);
  return `${party} ${formatWon(sum)} → ${event.is_deleted ? '삭제' : [client, price].filter(Boolean).join(' ')}`;
}

/** A month's invoices and corrections may be issued until this day of the next one. */
const LAST_DAY = 10;
export const isInvoiceable = (month: string, day = today()) => day <= `${addMonths(month, 1)}-${LAST_DAY}`;

/** On which day its correction counts when it is issued now: that of the change, unless it is too late for that. */
export function correctionDay(event: CalendarEvent): string {
  const { toCorrectSince } = getLedgerData(event);
  const day = lowersInvoice(event) ? event.start_date : toCorrectSince;
  return day && isInvoiceable(monthOf(day)) ? day : today();
}

/** Its new client gets an invoice of his own. */
export const isInvoicedToOther = (event: CalendarEvent): boolean =>
  (invoiceToCorrect(event)?.party ?? nameOf(event)) !== nameOf(event);

/** What it is sold for now: nothing where it was deleted, or is only offered or an expense since. */
export const priceOf = (event: CalendarEvent) => (ledgerSideOf(event) === 'sales' ? event.amount || 0 : 0);

/** A part of what the sale was invoiced for. One that costs nothing now has no VAT in its own figures. */
export function withItsVat(event: CalendarEvent, sum: number): VatBreakdown {
  const { vatAmount } = getLedgerData(event);
  // A discount is booked as money, which has no VAT.
  if (isSettlementVoucher(event)) return fromTotal(sum, 'inclusive');
  const isFree = vatModeOf(getLedgerData(event)) === 'none' || (event.amount && vatAmount === 0);
  return fromTotal(sum, isFree ? 'none' : 'inclusive');
}

/** What the correction says: by how much the invoice is too low, or below 0 too high. */
export function correctionOf(event: CalendarEvent): VatBreakdown | undefined {
  const invoiced = invoiceToCorrect(event);
  if (!invoiced) return undefined;
  return withItsVat(event, (isInvoicedToOther(event) ? 0 : priceOf(event)) - invoiced.sum);
}

/** Of a paper over these sales, what isn't invoiced yet; nothing if that is all of it, or if the paper repeats the invoice. */
export function stillToInvoice(
  sales: readonly CalendarEvent[],
  total: number,
): (VatBreakdown & { note: string }) | undefined {
  const invoiced = sales.filter((sale) => isIssued(sale) && !isInvoicedToOther(sale));
  const sum = sumOf(invoiced, (sale) => invoiceToCorrect(sale)?.sum ?? priceOf(sale));
  if (!sum || sum === total) return undefined;
  const note =
    invoiced.length === sales.length
      ? '발행한 세금계산서와의 차액, 수정세금계산서로 발행'
      : `이미 발행한 세금계산서 ${formatWon(sum)}은 뺀 금액`;
  return { ...withItsVat(invoiced[0]!, total - sum), note };
}

/** By how much the invoice is too low, or below 0 too high. */
export const differenceOf = (event: CalendarEvent) =>
  priceOf(event) - (invoiceToCorrect(event)?.sum ?? priceOf(event));

const withCorrection = (event: CalendarEvent, date: string, sum: number) => {
  const { corrections } = getLedgerData(event);
  return sum ? withLedgerData(event, { corrections: [...(corrections ?? []), { date, sum }] }) : event;
};

/**
 * The tax office has an invoice over just what the sale is now: nothing where it was deleted or costs nothing. So it is also
 * where the invoice was right, and the books held a sum or a client that was mistyped when it was marked as issued.
 */
export const asInvoicedNow = (event: CalendarEvent): CalendarEvent =>
  lowersInvoice(event)
    ? withCorrection(event, event.start_date, differenceOf(event))
    : withLedgerData(priceOf(event) ? event : { ...event, tax_invoice_status: 'unissued' }, {
        invoicedSum: undefined,
        invoicedTo: undefined,
        toCorrectSince: undefined,
      });

/** Its correction was issued. */
export const asCorrected = (event: CalendarEvent): CalendarEvent =>
  invoiceToCorrect(event)
    ? asInvoicedNow(withCorrection(event, correctionDay(event), differenceOf(event)))
    : event;

export const salesToCorrect = eventsWhere((event) => invoiceToCorrect(event) !== undefined);
/** Those that this client has the invoice of. */
export const invoicesToCorrect = (client: string) =>
  salesToCorrect().filter((event) => isSameParty(invoiceToCorrect(event)!.party, client));

function sumToCorrect(event: CalendarEvent, before: CalendarEvent | undefined): number | undefined {
  const [was, is] = [isIssued(before) ? priceOf(before!) : 0, priceOf(event)];
  const sum = was && was !== is ? getLedgerData(before).invoicedSum || was : getLedgerData(event).invoicedSum;
  return sum && sum !== is ? sum : undefined;
}

function partyToCorrect(event: CalendarEvent, before: CalendarEvent | undefined): string | undefined {
  const [known, knownBefore] = [getLedgerData(event).invoicedTo, getLedgerData(before).invoicedTo];
  const isMoved = isIssued(before) && nameOf(before) && !isSameParty(nameOf(before), nameOf(event));
  // A party that was renamed has renamed its invoices too.
  const party = isMoved && known === knownBefore ? known || nameOf(before) : known;
  return party && party !== nameOf(event) ? party : undefined;
}

const monthsOf = (...events: CalendarEvent[]) => events.map(({ start_date }) => monthOf(start_date));

/** An invoice stays on its day when the job moves, unless it can still be issued for either month. */
function dayOfInvoice(event: CalendarEvent, before: CalendarEvent | undefined): string | undefined {
  const { invoicedOn, corrections } = getLedgerData(event);
  if (!isIssued(event) && !corrections) return undefined;
  const isFixed =
    before &&
    (isIssued(before) || corrections) &&
    !monthsOf(before, event).every((month) => isInvoiceable(month));
  // Work that goes on over the end of a month is invoiced once it is done.
  const end = lastDayOfWork(event);
  const isIssuedNow = isIssued(event) && !isIssued(before) && end <= today();
  const day = invoicedOn ?? (isFixed ? before.start_date : isIssuedNow ? end : undefined);
  return day && monthOf(day) !== monthOf(event.start_date) ? day : undefined;
}

/** A return or a discount corrects the invoices that were issued before it. What they hold already is wrong without it. */
function sumTakenOff(event: CalendarEvent, before: CalendarEvent | undefined): number | undefined {
  const { correctsInvoice } = getLedgerData(before);
  const sum = (correctsInvoice ?? 0) + takenOffInvoices(event) - takenOffInvoices(before);
  // The mark of its sale may have been taken off since.
  return (
    Math.min(
      sum,
      sumOf(takenOffBy(event), (part) => part.sum),
    ) ||
    (correctsInvoice && 0)
  );
}

recordInvoicedSum.fill((event, before) => {
  const known = getLedgerData(event);
  const isSale = ledgerSideOf({ ...event, is_deleted: false }) !== 'purchase';
  // An expense keeps the invoice that it had as a sale. Another one is its supplier's.
  const wasOwn = before && isIssued(before) && (priceOf(before) > 0 || getLedgerData(before).invoicedSum);
  const isOwn = isIssued(event) && (isSale || wasOwn);
  const invoicedSum = isOwn ? sumToCorrect(event, before) : undefined;
  const invoicedTo = isOwn ? partyToCorrect(event, before) : undefined;
  const isChanged = before && (priceOf(before) !== priceOf(event) || nameOf(before) !== nameOf(event));
  const facts = {
    correctsInvoice: sumTakenOff(event, before),
    invoicedSum,
    invoicedTo,
    invoicedOn: isSale ? dayOfInvoice(event, before) : undefined,
    toCorrectSince: invoicedSum || invoicedTo ? (isChanged ? today() : known.toCorrectSince) : undefined,
  };
  const isKnown = Object.entries(facts).every(([key, fact]) => known[key] === fact);
  const noted = isKnown ? event : withLedgerData(event, facts);
  // After a correction to nothing, a new price is a new invoice, which changes no earlier one either.
  return before && known.corrections && !(isOwn && isIssued(before)) && !lowersInvoice(noted)
    ? withCorrection(noted, today(), priceOf(event) - priceOf(before))
    : noted;
});

/** A saved quote stays what was offered, so another price of its job is on the job's own paper alone. */
function remindOfSavedQuote(before: CalendarEvent | undefined, after: CalendarEvent | undefined): void {
  if (!after?.amount || (before?.amount || 0) === after.amount || isBilledInStages(after)) return;
  const quotes = savedQuotesOf(after.id);
  const offered = quotes.map((quote) => Number(getEventQuoteData(quote).totalAmount) || 0);
  const [quote] = quotes;
  if (!quote || !offered[0] || offered.includes(after.amount)) return;
  showToast(
    `📂 보관함의 견적서(${ownQuoteNumber(quote)})는 ${formatWon(offered[0])} 그대로입니다. 바뀐 금액의 견적서는 이 일정에서 인쇄하거나 보내 주세요.`,
    'warn',
  );
}

/** The invoice counts in the month for which it was written, but the books' sales go where the job goes. */
function remindOfInvoicedMonth(before: CalendarEvent, after: CalendarEvent): void {
  const [from, to] = monthsOf(before, after);
  if (from === to || !after.amount) return;
  const month = (ym = '') => `${Number(ym.slice(5))}월`;
  const moved = `${month(from)}에서 ${month(to)}로 옮겨졌습니다.`;
  showToast(
    monthsOf(before, after).every((month) => isInvoiceable(month))
      ? `🧾 세금계산서를 이미 발행한 매출이라, 장부의 매출과 부가세가 ${moved} 작성일자와 다르면 날짜를 되돌리거나 수정세금계산서를 발행해 주세요.`
      : `🧾 장부의 매출은 ${moved} 부가세는 세금계산서를 발행한 ${month(from)}에 그대로 있습니다. 작성일자도 ${month(to)}이면 계산서 발행 표시를 껐다가 다시 켜 주세요.`,
    'warn',
  );
}

/** The customer holds papers over what the sale was before: a quote, or a tax invoice, of which the tax office has one too. */
export function remindOfIssuedPapers(
  before: CalendarEvent | undefined,
  after: CalendarEvent | undefined,
): void {
  remindOfSavedQuote(before, after);
  // A supplier's invoice is the supplier's to correct.
  if (!before || !after || !isIssued(before) || !isIssued(after) || isPurchaseStatementEvent(before)) return;
  const invoiced = invoiceOf(before)!;
  const isOtherAmount = priceOf(before) !== priceOf(after) && priceOf(after) !== invoiced.sum;
  const isOtherParty = nameOf(before) !== nameOf(after) && !isSameParty(nameOf(after), invoiced.party);
  if (isOtherAmount || isOtherParty) {
    const changed = isOtherAmount ? '금액이' : '거래처가';
    showToast(
      `🧾 이미 발행한 세금계산서와 ${changed} 달라졌습니다. 수정세금계산서를 발행해 주세요. 처음부터 바뀐 내용으로 발행하셨으면 [🧾 수정발행 필요]를 눌러 알려 주세요.`,
      'warn',
    );
  }
  remindOfInvoicedMonth(before, after);
}
