/**
 * What a row's price is without VAT, where a table or the firm's own records said it. Such a row comes to the same sum
 * with the VAT on top and with the VAT inside. A price that was typed has none: it is read as the VAT mode means it.
 */
import type { QuoteItem, VatMode } from '../../core/types';
import { withVat } from '../../core/values/money';

/** A price without VAT as it stands in a quote, and the other way round: not rounded, so that it leads back. */
export const priceInQuote = (supply: number, vatMode: VatMode) =>
  vatMode === 'inclusive' ? withVat(supply) : Math.round(supply);
export const supplyInQuote = (price: number, vatMode: VatMode) =>
  vatMode === 'inclusive' ? price / 1.1 : price;

type Priced = Pick<QuoteItem, 'unitPrice' | 'supplyPrice'>;

/** Whoever types another price means that one. */
export function withoutSupplyPrice<R extends Priced>({
  supplyPrice: _former,
  ...row
}: R): Omit<R, 'supplyPrice'> {
  return row;
}

/** The row after a change of the VAT mode. Without VAT, its price stays as it stands. */
export function pricedInMode<R extends Priced>(row: R, vatMode: VatMode): R {
  const { unitPrice, supplyPrice } = row;
  if (supplyPrice === undefined || vatMode === 'none') return row;
  // What has been written over it since is no such price.
  const isIts = (mode: VatMode) => Math.abs(priceInQuote(supplyPrice, mode) - Number(unitPrice)) <= 1;
  return isIts('inclusive') || isIts('exclusive')
    ? { ...row, unitPrice: priceInQuote(supplyPrice, vatMode) }
    : row;
}
