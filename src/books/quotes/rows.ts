/** Item rows while they are edited. Every change makes a new row, so that an editor redraws only that one. */

import type { QuoteItem, VatMode } from '../../core/types';
import { inEachReading, textsBeside, withTextsBeside } from '../documents/row-readings';
import { pricedInMode, withoutSupplyPrice } from '../documents/supply-price';
import { DEFAULT_SPEC, isDiscount, signedPrice, toLine } from '../documents/totals';
import { toNumber } from '../rules/amounts';

export type ItemField = 'name' | 'spec' | 'qty' | 'unitPrice' | 'note';

export function newQuoteItem(
  name = '',
  qty: number | string = 1,
  unitPrice: number | string = '',
  note = '',
  spec = DEFAULT_SPEC,
): QuoteItem {
  return {
    name: String(name ?? ''),
    spec: String(spec || DEFAULT_SPEC),
    qty: Number.parseFloat(String(qty)) === 0 ? 0 : Number(qty) || 1,
    unitPrice: unitPrice === '' ? '' : Number(unitPrice) || 0,
    note: String(note ?? ''),
  };
}

/** A row counts when it has a name or a price, which is negative on a discount. */
export const isFilledItem = (item: QuoteItem) => !!item.name?.trim() || !!Number(item.unitPrice);

/** Copies of stored rows for an editor, each with the unit price that its line amount means. */
export const toEditableItems = (items: readonly QuoteItem[], vatMode: VatMode): QuoteItem[] =>
  items.map((item) => (item.total ? { ...item, unitPrice: toLine(item, vatMode).unitPrice } : { ...item }));

/** Once quantity, price or VAT mode change, what the ledger booked for a row no longer holds. */
const withoutBookedAmounts = ({ supply, tax, total, ...item }: QuoteItem): QuoteItem => item;

/** The rows after a change of the quote's VAT mode; the same list when no figure in it changes. */
export function rowsInVatMode(items: QuoteItem[], vatMode: VatMode): QuoteItem[] {
  const rows = items.map((item) =>
    inEachReading(item, (reading) => pricedInMode(withoutBookedAmounts(reading), vatMode)),
  );
  return items.some((item, at) => item.total || item.unitPrice !== rows[at]!.unitPrice) ? rows : items;
}

/** Rows whose price was taken off by the name that they got behind it. */
const takenOff = new WeakSet<QuoteItem>();

/** "할인" may be named after its sum, and "할인 행사 현수막" passes through that name while it is typed. */
function withName(item: QuoteItem, name: string): QuoteItem {
  const price = toNumber(item.unitPrice);
  const isGoods = takenOff.has(item) && !isDiscount(name);
  const unitPrice = isGoods ? -price : signedPrice(name, price);
  const isSame = unitPrice === price;
  const row = isSame
    ? { ...item, name }
    : { ...withoutSupplyPrice(withoutBookedAmounts(item)), name, unitPrice };
  if (!isGoods && (!isSame || takenOff.has(item))) takenOff.add(row);
  return row;
}

function withText(item: QuoteItem, field: 'name' | 'spec' | 'note', value: string): QuoteItem {
  return field === 'name' ? withName(item, value) : { ...item, [field]: value };
}

export function withItemField(item: QuoteItem, field: ItemField, value: string | number): QuoteItem {
  if (field !== 'qty' && field !== 'unitPrice')
    return inEachReading(item, (reading) => withText(reading, field, String(value)));
  const typed = Number(value) || 0;
  const figure = field === 'unitPrice' ? signedPrice(item.name, typed) : typed;
  const row = { ...withoutBookedAmounts(item), [field]: value === '' ? '' : figure };
  return withTextsBeside(field === 'qty' ? row : withoutSupplyPrice(row), textsBeside(item));
}
