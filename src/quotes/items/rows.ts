/** Item rows while they are edited. Every change makes a new row, so that an editor redraws only that one. */

import { DEFAULT_SPEC, toLine } from '../../books/documents/totals';
import type { QuoteItem, VatMode } from '../../core/types';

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

/** A row counts when it has a name or a price. */
export const isFilledItem = (item: QuoteItem) => !!item.name?.trim() || Number(item.unitPrice) > 0;

/** Copies of stored rows for an editor, each with the unit price that its line amount means. */
export const toEditableItems = (items: readonly QuoteItem[], vatMode: VatMode): QuoteItem[] =>
  items.map((item) => (item.total ? { ...item, unitPrice: toLine(item, vatMode).unitPrice } : { ...item }));

/** Once quantity, price or VAT mode change, what the ledger booked for a row no longer holds. */
export const withoutBookedAmounts = ({ supply, tax, total, ...item }: QuoteItem): QuoteItem => item;

export function withItemField(item: QuoteItem, field: ItemField, value: string | number): QuoteItem {
  if (field !== 'qty' && field !== 'unitPrice') return { ...item, [field]: String(value) };
  return { ...withoutBookedAmounts(item), [field]: value === '' ? '' : Number(value) || 0 };
}
