import { num } from '../model/numbers';
import { fillRow, type XlsxCell, type XlsxRow } from './sheet';

export const text = (c: number, v: unknown, s: number): XlsxCell => ({ c, v: String(v ?? ''), s });
export const value = (c: number, v: unknown, s: number): XlsxCell => ({ c, v: num(v), s });
/** A format with decimals would end a whole number in a bare point: 12,000. */
export const quantity = (c: number, v: unknown): XlsxCell =>
  value(c, v, num(v) >= 1000 && Number.isInteger(num(v)) ? 10 : 11);
/** Without a formula it is the value alone. */
export const formula = (c: number, f: string | undefined, v: unknown, s: number): XlsxCell => ({
  c,
  v: num(v),
  s,
  f,
});

/** A text that follows the figures of the sheet. */
export const textFormula = (c: number, f: string, v: string, s: number): XlsxCell => ({ c, v, s, f });

/** A sheet's rows with their merged ranges. */
export interface SheetContent {
  rows: XlsxRow[];
  merges: string[];
}

/**
 * The nine numbers of a cost row, from its quantity in D: a unit price and an amount for material, labour and
 * expense, and their sums.
 */
export function costCells(
  r: number,
  prices: readonly [cell: XlsxCell, cell: XlsxCell, cell: XlsxCell],
  amounts: readonly [number, number, number],
  decimals: 0 | 1,
): XlsxCell[] {
  const unitTotal = prices.reduce((sum, { v }) => sum + num(v), 0);
  return [
    prices[0],
    formula(6, `TRUNC(E${r}*D${r},${decimals})`, amounts[0], 10),
    prices[1],
    formula(8, `TRUNC(G${r}*D${r},${decimals})`, amounts[1], 10),
    prices[2],
    formula(10, `TRUNC(I${r}*D${r},${decimals})`, amounts[2], 10),
    formula(11, `E${r}+G${r}+I${r}`, unitTotal, 10),
    formula(12, `F${r}+H${r}+J${r}`, amounts[0] + amounts[1] + amounts[2], 10),
  ];
}

/** A subtotal row: the formulas of its amounts in F, H and J, and their sum in L. */
export function subtotalCells(
  r: number,
  amounts: readonly [f: string | undefined, v: number][],
  format: number,
): XlsxCell[] {
  return [
    ...[5, 7, 9, 11].map((column) => value(column, 0, format)),
    ...amounts.map(([f, v], index) => formula(6 + 2 * index, f, v, format)),
    formula(
      12,
      `F${r}+H${r}+J${r}`,
      amounts.reduce((sum, [, v]) => sum + v, 0),
      format,
    ),
  ];
}

const LINE_HEIGHT = 12.5;
/** Of a column's width, which is given in digits. */
const SYLLABLE = 1.8;

const linesOf = (content: string, width: number) =>
  content.length * SYLLABLE <= width
    ? 1
    : Math.ceil([...content].reduce((sum, each) => sum + (each > '\u1100' ? SYLLABLE : 1), 0) / width);

/** The usual height, or room for all lines of the row's longest text. Each text comes with its column's width. */
export function heightFor(usual: number, ...texts: readonly [content: unknown, width: number][]): number {
  const lines = Math.max(...texts.map(([content, width]) => linesOf(String(content ?? ''), width)));
  return lines > 1 ? lines * LINE_HEIGHT : usual;
}

export const row = (r: number, ht: number, cells: XlsxCell[], filler = 0, columns = 13): XlsxRow => ({
  r,
  ht,
  cells: fillRow(cells, columns, filler),
});
