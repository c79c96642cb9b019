import type { QuoteItem, VatMode } from '../../core/types';
import { getQuoteVatBreakdown, lineAmount, quantityOf, sumOfItems } from './totals';

interface Quote {
  amount: number;
  items: readonly QuoteItem[];
  vatMode: VatMode;
}

const keyOf = ({ name, spec = '' }: QuoteItem) => JSON.stringify([name?.trim(), spec]);
const keysOf = (items: readonly QuoteItem[]) => new Set(items.map(keyOf));

const totalOf = ({ items, vatMode }: Omit<Quote, 'amount'>) =>
  getQuoteVatBreakdown(sumOfItems(items, vatMode), vatMode).grandTotal;

/** Rows whose price is their sum, as in a form. */
export const pricedByRows = ({ items, vatMode }: Omit<Quote, 'amount'>): Quote => ({
  items,
  vatMode,
  amount: totalOf({ items, vatMode }),
});

const isSameRow = (a: QuoteItem, b: QuoteItem, vatMode: VatMode) =>
  quantityOf(a) === quantityOf(b) && lineAmount(a, vatMode) === lineAmount(b, vatMode);

/** The later rows; one that was left as it was has the quantity and price that the other version gave it. */
function withChangedRows(before: Quote, later: Quote, other: Quote): readonly QuoteItem[] {
  const only = ({ items }: Quote, key: string) => {
    const found = items.filter((item) => keyOf(item) === key);
    return found.length === 1 ? found[0] : undefined;
  };
  let isChanged = false;
  const items = later.items.map((item) => {
    const [known, theirs] = [before, other].map((quote) => only(quote, keyOf(item)));
    if (!known || !theirs || !only(later, keyOf(item))) return item;
    if (!isSameRow(known, item, later.vatMode) || isSameRow(known, theirs, later.vatMode)) return item;
    isChanged = true;
    return theirs;
  });
  return isChanged ? items : later.items;
}

const TEXTS = ['name', 'spec', 'note'] as const;

/** What differs between two versions of a row. */
function changesIn(known: QuoteItem, row: QuoteItem, vatMode: VatMode) {
  const texts = TEXTS.filter((field) => (known[field] ?? '').trim() !== (row[field] ?? '').trim());
  return isSameRow(known, row, vatMode) ? texts : [...texts, 'price' as const];
}

interface Rules {
  vatMode: VatMode;
  /** Otherwise the rows were only made to fit an agreed price. */
  hasNewPrices: boolean;
}

/** Nothing when one has changed the row and the other may have put another one in its place. */
function rowOfBoth(known: QuoteItem, later: QuoteItem, other: QuoteItem, { vatMode, hasNewPrices }: Rules) {
  const [own, theirs] = [changesIn(known, later, vatMode), changesIn(known, other, vatMode)];
  if (!theirs.length) return later;
  const isFitted = theirs.includes('price') && !hasNewPrices;
  if (!own.length && !isFitted) return other;
  if ([...own, ...theirs].includes('name')) return undefined;
  const isTaken = (part: (typeof theirs)[number]) => theirs.includes(part) && !own.includes(part);
  const priced = isTaken('price') && !isFitted ? other : later;
  const [spec, note] = [(isTaken('spec') ? other : later).spec, (isTaken('note') ? other : later).note];
  const isAsLater = priced === later && spec === later.spec && note === later.note;
  return isAsLater ? later : { ...priced, spec, note };
}

/**
 * The later rows with what the other version has written into them. Nothing where rows were added, taken out or moved, and
 * nobody can tell which belong together.
 */
function withWrittenRows(before: Quote, later: Quote, other: Quote, hasNewPrices: boolean) {
  if ([later, other].some(({ items }) => items.length !== before.items.length)) return undefined;
  const rules = { vatMode: later.vatMode, hasNewPrices };
  const items = before.items.map((known, at) => rowOfBoth(known, later.items[at]!, other.items[at]!, rules));
  if (!items.every((item) => item !== undefined)) return undefined;
  return items.every((item, at) => item === later.items[at]) ? later.items : items;
}

/**
 * Two people have changed one quote: the later version gets the other one's new rows too, and where the price is that
 * of the rows, also what the other one has changed in them. Where somebody rewrote the rows, or both wrote the first
 * ones, the other's may say the same in other words, and would be billed twice.
 */
export function withAddedRows(before: Quote, later: Quote, other: Quote): Pick<Quote, 'amount' | 'items'> {
  const [known, kept] = [keysOf([...before.items, ...later.items]), keysOf(other.items)];
  if (!before.items.length || other.vatMode !== later.vatMode) return later;
  const isOfRows = (quote: Quote) => quote.amount === totalOf(quote);
  const followsRows = isOfRows(later) && isOfRows(other);
  const hasNewPrices = followsRows && isOfRows(before);
  const written = withWrittenRows(before, later, other, hasNewPrices);
  const isRewritten = !before.items.every((item) => kept.has(keyOf(item)));
  if (isRewritten && !written) return later;
  const present = written ?? (hasNewPrices ? withChangedRows(before, later, other) : later.items);
  const added = written ? [] : other.items.filter((item) => item.name?.trim() && !known.has(keyOf(item)));
  if (!added.length && present === later.items) return later;
  const items = [...present, ...added];
  return { items, amount: followsRows ? totalOf({ ...later, items }) : later.amount };
}
