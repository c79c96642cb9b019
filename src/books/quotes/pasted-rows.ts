/** Reads item rows from cells that were copied in a spreadsheet. */

import type { QuoteItem } from '../../core/types';
import { wholeWon } from '../../core/values/money';
import { DEFAULT_SPEC } from '../documents/totals';

const HEADER_CELL = /^(품명|항목|품목|내역|구분|no|번호)$/i;
const MAX_QUANTITY = 500;
const MIN_UNIT_PRICE = 100;

interface PastedRow {
  texts: string[];
  qty: number;
  unitPrice: number;
}

function readCell(cell: string): string | number {
  const digits = cell.replace(/[,원\s]/g, '');
  return /^-?\d+(\.\d+)?$/.test(digits) ? Number(digits) : cell;
}

function readRow(line: string): PastedRow[] {
  const cells = line
    .trim()
    .split('\t')
    .map((cell) => cell.trim());
  if (HEADER_CELL.test(cells[0]!)) return [];
  const values = cells.filter(Boolean).map(readCell);
  const texts = values.filter((value) => typeof value === 'string');
  const numbers = values.filter((value) => typeof value === 'number');
  // A small whole number in front of the name counts the rows, even those whose price is still open.
  const hasRowNumber = /^\d{1,3}$/.test(cells[0]!) && typeof values[1] === 'string';
  const [first, second, amount] = hasRowNumber ? numbers.slice(1) : numbers;
  if (!texts.length || first === undefined) return [];
  const isPlausible = second !== undefined && first <= MAX_QUANTITY && Math.abs(second) >= MIN_UNIT_PRICE;
  // 1,000 leaflets at 50 won are told by the amount that follows.
  const hasQuantity = isPlausible || (!!amount && wholeWon(first * second!) === wholeWon(amount));
  return [hasQuantity ? { texts, qty: first, unitPrice: second! } : { texts, qty: 1, unitPrice: first }];
}

const readRows = (text: string) => text.split(/\r?\n/).flatMap(readRow);

/** For the event modal: every text after the name is the note. */
export const readPastedItems = (text: string): QuoteItem[] =>
  readRows(text).map(({ texts: [name, ...rest], qty, unitPrice }) => ({
    name: name!,
    qty,
    unitPrice,
    note: rest.join(' '),
  }));

/** For the studio: the second text is the spec. */
export const readPastedItemsWithSpec = (text: string): QuoteItem[] =>
  readRows(text).map(({ texts: [name, spec = DEFAULT_SPEC, ...rest], qty, unitPrice }) => ({
    name: name!,
    spec,
    qty,
    unitPrice,
    note: rest.join(' '),
  }));
