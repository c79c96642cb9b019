/** The item rows of a statement: whichever amount is typed, supply, VAT and total stay consistent. */

import type { PricedLine, QuoteItem, VatMode } from '../../core/types';
import type { VatBreakdown } from '../../core/values/money';
import { applyVatMode, fromSupply, fromTotal, sumOf, toNumber, toWon } from '../rules/amounts';
import { pricedInMode } from './supply-price';

/** What a purchase is called whose goods nobody has named. */
export const UNNAMED_GOODS = '자재·외주 매입';

export interface VoucherItemRow extends Omit<PricedLine, 'unitPrice'> {
  /** Empty when the amounts are typed directly. */
  unitPrice: number | '';
  supply: number;
  tax: number;
  total: number;
  /** As in `QuoteItem`. */
  supplyPrice?: number;
  /** A discount or return, whose amounts are negative. In any other row a negative amount counts as 0. */
  isDeduction?: boolean;
  /** The amount that the user meant. When the VAT mode changes, it is read anew in that mode. */
  _baseAmt?: number;
  _lastVatMode?: VatMode;
}

export type RowAmountField = 'qty' | 'unitPrice' | 'supply' | 'tax' | 'total';
export type RowEdit = RowAmountField | 'modeSwitch';

export const BLANK_ROW: VoucherItemRow = {
  name: '',
  spec: '1식',
  qty: 1,
  unitPrice: '',
  supply: 0,
  tax: 0,
  total: 0,
  note: '',
};

const quantityOf = ({ qty }: QuoteItem) => (toNumber(qty) > 0 ? toNumber(qty) : 1);

/** 1.15 × 10 is 11.499999… in floating point, and must round up all the same. */
const lineAmount = (qty: number, price: number) => Math.round(Number((qty * price).toFixed(6)));

/** The amount that quantity × unit price stands for: without VAT when it goes on top, else with it. */
export const pricedAmount = (amounts: { supply: number; total: number }, mode: VatMode) =>
  mode === 'exclusive' ? amounts.supply : amounts.total;

/** A deduction is computed like any other line, with its signs turned before and after. */
function negated<T extends QuoteItem>(line: T): T {
  const amounts = (['unitPrice', 'supplyPrice', 'supply', 'tax', 'total'] as const).filter(
    (field) => line[field],
  );
  return { ...line, ...Object.fromEntries(amounts.map((field) => [field, -toNumber(line[field])])) };
}

export function computeErpRowValues(
  row: VoucherItemRow,
  edited: RowEdit = 'qty',
  mode: VatMode = 'inclusive',
): VoucherItemRow {
  const priced = edited === 'modeSwitch' ? pricedInMode(row, mode) : row;
  if (priced !== row) return computeErpRowValues(priced, 'unitPrice', mode);
  if (row.isDeduction) {
    const computed = computeErpRowValues(negated({ ...row, isDeduction: false }), edited, mode);
    return { ...negated(computed), isDeduction: true };
  }
  const qty = quantityOf(row);
  const price = Math.max(0, toNumber(row.unitPrice));
  const line = lineAmount(qty, price);
  const result = ({ supply, vat, total }: VatBreakdown, _baseAmt: number | undefined) => ({
    ...row,
    qty,
    supply,
    tax: vat,
    total,
    _baseAmt,
    _lastVatMode: mode,
  });

  if (edited === 'modeSwitch') {
    const shown = row._lastVatMode === 'exclusive' ? row.supply : row.total || row.supply;
    const base = price ? line : toWon(row._baseAmt || shown);
    return result(applyVatMode(base, mode), base);
  }
  if (edited === 'tax') {
    const [supply, vat] = [toWon(row.supply), toWon(row.tax)];
    return result({ supply, vat, total: supply + vat }, row._baseAmt);
  }
  if (edited === 'unitPrice' || (edited === 'qty' && price)) {
    return { ...result(applyVatMode(line, mode), line), unitPrice: row.unitPrice === '' ? '' : price };
  }
  if (edited === 'total' || (edited === 'qty' && row.total > 0)) {
    const amounts = fromTotal(toWon(row.total), mode);
    return result(amounts, price ? row._baseAmt : pricedAmount(amounts, mode));
  }
  return result(fromSupply(toWon(row.supply), mode), price ? row._baseAmt : toWon(row.supply));
}

export const sumRows = (rows: readonly VoucherItemRow[]): VatBreakdown => ({
  supply: sumOf(rows, (row) => toNumber(row.supply)),
  vat: sumOf(rows, (row) => toNumber(row.tax)),
  total: sumOf(rows, (row) => toNumber(row.total)),
});

/**
 * A stored unit price that was only derived from the line's amount (rounded, or net of VAT by an older version)
 * must not change that amount when the row is computed again.
 */
function editablePrice(row: VoucherItemRow, storedPrice: number, mode: VatMode): number | '' {
  const amount = pricedAmount(row, mode);
  if (storedPrice <= 0) return '';
  if (lineAmount(row.qty, storedPrice) === amount) return storedPrice;
  if (![amount, row.supply].some((value) => Math.round(value / row.qty) === storedPrice)) return storedPrice;
  return Number.isInteger(amount / row.qty) ? amount / row.qty : '';
}

export function rowFromItem(item: QuoteItem, mode: VatMode): VoucherItemRow {
  const price = toNumber(item.unitPrice);
  if ((toNumber(item.total) || toNumber(item.supply) || price) < 0)
    return { ...negated(rowFromItem(negated(item), mode)), isDeduction: true };
  const row = {
    ...BLANK_ROW,
    name: item.name ?? '',
    spec: item.spec || '1식',
    qty: quantityOf(item),
    note: item.note ?? '',
    ...(item.supplyPrice !== undefined && { supplyPrice: item.supplyPrice }),
  };
  const supply = toWon(item.supply);
  if (!supply && !toWon(item.total)) {
    return computeErpRowValues({ ...row, unitPrice: price > 0 ? price : '' }, 'unitPrice', mode);
  }
  const tax = toWon(item.tax ?? fromSupply(supply, mode).vat);
  const booked = { ...row, supply, tax, total: toWon(item.total) || supply + tax, _lastVatMode: mode };
  return { ...booked, unitPrice: editablePrice(booked, price, mode), _baseAmt: pricedAmount(booked, mode) };
}

/** A document's only row, at the total that was agreed on instead of the listed price. */
export function rowAtTotal(item: QuoteItem, { supply, vat, total }: VatBreakdown, mode: VatMode) {
  const unitPrice = Math.round(pricedAmount({ supply, total }, mode) / quantityOf(item));
  return rowFromItem({ ...item, supply, tax: vat, total, unitPrice }, mode);
}

/** The row as it is stored. */
export function itemFromRow(row: VoucherItemRow, mode: VatMode, fallbackName: string): QuoteItem {
  if (row.isDeduction)
    return negated(itemFromRow(negated({ ...row, isDeduction: false }), mode, fallbackName));
  const qty = quantityOf(row);
  const tax = mode === 'none' ? 0 : toWon(row.tax);
  const total = toWon(row.total) || toWon(row.supply) + tax;
  const supply = mode === 'none' ? total : toWon(row.supply);
  const price = toNumber(row.unitPrice);
  return {
    name: row.name.trim() || fallbackName,
    spec: row.spec.trim() || '1식',
    qty,
    unitPrice: price > 0 ? price : Math.round(pricedAmount({ supply, total }, mode) / qty),
    supply,
    tax,
    total,
    note: row.note.trim(),
    ...(row.supplyPrice !== undefined && { supplyPrice: row.supplyPrice }),
  };
}
