/** What a quote that is being edited, or that lies on a stored event, comes to. */

import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent, QuoteData, QuoteItem, VatMode } from '../../core/types';
import type { VatBreakdown } from '../../core/values/money';
import { asVatMode, type DocumentSource, priceDocument, sumOfItems } from '../documents/totals';
import { getQuoteSupplierConfig } from '../profile';
import { vatModeOf } from '../rules/amounts';
import { isBilledInStages } from '../rules/claims/stages';
import { isSavedQuoteVaultEvent } from '../rules/classify';
import { getEventMoney } from '../rules/ledger/details';
import { priceInMemo } from './memo-amount';

/** The origin that the event modal's billed amount has while it is the quote's total. */
export const QUOTE_TOTAL = 'quote-total';

/** An editor's total before VAT handling: the sum of its rows, else the amount in its memo. */
export function rawQuoteTotal(items: readonly QuoteItem[], memo: string, vatMode: VatMode): number {
  const sum = sumOfItems(items, vatMode);
  return sum > 0 ? sum : priceInMemo(memo, vatMode);
}

/** The VAT mode that a record names, else the firm's default. */
export const vatModeOrDefault = (vatMode?: string, vatOnTop?: boolean): VatMode =>
  asVatMode(vatMode || (vatOnTop ? 'exclusive' : getQuoteSupplierConfig().defaultVatMode));

/** A long list passes the firm's default, which is otherwise read from the profile for each event. */
export function eventVatMode(event: CalendarEvent, firmDefault?: VatMode): VatMode {
  const vatMode = vatModeOf(getEventQuoteData(event));
  return vatModeOrDefault(vatMode || (event.vat_included ? 'exclusive' : firmDefault));
}

/** The ledger's figures, unless the lines have been changed since and no longer lead to them. */
function bookedTotals(quote: QuoteData, lineSum: number, amount: number): VatBreakdown | undefined {
  const total = Number(quote.totalAmount) || 0;
  const supply = Number(quote.supplyAmount) || 0;
  const isCurrent = total === (amount || total) && (lineSum === total || lineSum === supply);
  return total && supply && isCurrent ? { supply, vat: total - supply, total } : undefined;
}

/** A job's billed amount as a document's total. It already holds the VAT, also where VAT comes on top. */
export function billedAmount(job: Pick<CalendarEvent, 'amount' | 'quote_data'>, vatMode: VatMode) {
  const money = getEventMoney(job);
  const booked = vatMode === 'none' ? { supply: money.total, vat: 0, total: money.total } : money;
  return { total: vatMode === 'exclusive' ? booked.supply : booked.total, booked };
}

/** The figures of an amount that was agreed on whatever the rows come to. */
export function agreedTotals(
  job: Pick<CalendarEvent, 'amount' | 'quote_data'>,
  vatMode: VatMode,
): VatBreakdown | undefined {
  const amount = Number(job.amount);
  if (!(amount > 0)) return undefined;
  const isSumOfRows = priceDocument({ items: getEventQuoteData(job).items, vatMode }).grandTotal === amount;
  return isSumOfRows ? undefined : billedAmount(job, vatMode).booked;
}

/** The rows keep their prices, and a line takes them off. */
export const FREE_OF_CHARGE: VatBreakdown = { supply: 0, vat: 0, total: 0 };

/** The document of a stored event: its items, else its amount, else the amount in its memo. */
export function eventDocumentSource(
  event: CalendarEvent,
  vatMode = eventVatMode(event),
): DocumentSource & { vatMode: VatMode } {
  const quote = getEventQuoteData(event);
  const { title } = event;
  const { items } = quote;
  // A saved quote is in no books, so its price lies only beside its rows. It may be an agreed one.
  const amount = Number(isSavedQuoteVaultEvent(event) ? quote.totalAmount : event.amount) || 0;
  const lineSum = sumOfItems(items, vatMode);
  if (lineSum) {
    if (quote.isFree && !amount) return { title, items, vatMode, booked: FREE_OF_CHARGE };
    const current = bookedTotals(quote, lineSum, amount);
    if (current) return { title, items, vatMode, booked: current };
    const booked = agreedTotals({ amount, quote_data: quote }, vatMode);
    return { title, items, vatMode, booked, isStaged: booked && isBilledInStages(event) };
  }

  const billed = amount || Number(quote.totalAmount) || 0;
  if (billed <= 0) return { title, items, vatMode, total: priceInMemo(quote.memo, vatMode) };
  const { total, booked } = billedAmount({ amount: billed, quote_data: quote }, vatMode);
  return { title, items, vatMode, total, booked };
}

export const priceEventDocument = (event: CalendarEvent) => priceDocument(eventDocumentSource(event));
