import type { QuoteItem, VatMode } from '../../core/types';
import { getQuoteVatBreakdown, sumOfItems } from './totals';

interface Quote {
  amount: number;
  items: readonly QuoteItem[];
  vatMode: VatMode;
}

const keyOf = ({ name, spec = '' }: QuoteItem) => JSON.stringify([name?.trim(), spec]);
const keysOf = (items: readonly QuoteItem[]) => new Set(items.map(keyOf));

const totalOf = ({ items, vatMode }: Omit<Quote, 'amount'>) =>
  getQuoteVatBreakdown(sumOfItems(items, vatMode), vatMode).grandTotal;

/**
 * Two people have added rows to one quote: the later version gets the other one's too. Where somebody rewrote the
 * rows, or both wrote the first ones, the other's may say the same in other words, and would be billed twice.
 */
export function withAddedRows(before: Quote, later: Quote, other: Quote): Pick<Quote, 'amount' | 'items'> {
  const [known, kept] = [keysOf([...before.items, ...later.items]), keysOf(other.items)];
  const added = other.items.filter((item) => item.name?.trim() && !known.has(keyOf(item)));
  const isAddition = before.items.length > 0 && before.items.every((item) => kept.has(keyOf(item)));
  if (!added.length || !isAddition || other.vatMode !== later.vatMode) return later;
  const items = [...later.items, ...added];
  const followsRows = [later, other].every((quote) => quote.amount === totalOf(quote));
  return { items, amount: followsRows ? totalOf({ ...later, items }) : later.amount };
}
