/** Reads item rows from cells that were copied in a spreadsheet. */

import type { QuoteItem, VatMode } from '../../core/types';
import { wholeWon } from '../../core/values/money';
import { isSumLabel } from '../../korean/amounts';
import { readText } from '../../korean/read';
import { COUNTER } from '../../korean/units';
import { findVat } from '../../korean/vat';
import { DEFAULT_SPEC } from '../documents/totals';
import { sumOf } from '../rules/amounts';
import { asRecorded, priceInQuote } from './rows';

const HEADER_CELL = /^(품명|항목|품목|내역|구분|no|번호)$/i;
/** In a list of deliveries the day stands in front of the goods. */
const DATE = /^(?:20)?\d{2}[-./년]\s?(?:0?\d|1[0-2])[-./월]\s?\d{1,2}일?\.?(?:\s+\d{1,2}:\d{2}(?::\d{2})?)?$/;
/** "3/5" is a day only there: behind the name it may be a size. */
const DAY_OF_YEAR = /^\d{1,2}[-./월]\s?\d{1,2}일?$/;
const isDay = (text: string, at: number) => DATE.test(text) || (at === 0 && DAY_OF_YEAR.test(text));
const IS_UNIT = new RegExp(`^${COUNTER}$`, 'i');
const MAX_QUANTITY = 500;
const MIN_UNIT_PRICE = 100;

interface PastedRow {
  /** The name, the spec and what else is said. */
  texts: string[];
  /** What the quantity counts: 장, ㎡. */
  unit?: string | undefined;
  qty: number;
  unitPrice: number;
}

interface Cell {
  text?: string;
  number?: number;
  /** Marked as money, so it is no quantity. */
  isMoney?: boolean;
  /** "3장" and the 2 of "2EA × 850,000" */
  pieces?: number;
  unit?: string;
}

function readCell(cell: string): Cell {
  const digits = cell.replace(/[,\s]/g, '');
  if (/^-?\d+(\.\d+)?$/.test(digits)) return { number: Number(digits) };
  if (IS_UNIT.test(cell)) return { text: cell };
  const { spans, rest } = readText(cell);
  const counted = spans.flatMap((span) => (span.kind === 'quantity' && span.measure === '개' ? [span] : []));
  const sums = spans.flatMap((span) => (span.kind === 'amount' ? [span] : []));
  const price = sums.find(({ per }) => per) ?? sums[0];
  const isOther =
    rest.some((words) => /[\p{L}\d]/u.test(words)) || spans.length > counted.length + sums.length;
  if (isOther || counted.length > 1 || (sums.length > 1 && !price?.per)) return { text: cell };
  const pieces = counted[0];
  return {
    ...{ number: price?.value, isMoney: !!price },
    ...(pieces && { pieces: pieces.value, unit: pieces.unit }),
  };
}

/** Each part of a sum may have been rounded. */
const isClose = (a: number, b: number) => Math.abs(a - b) <= 3;
const plus = (parts: readonly number[]) => sumOf(parts, (part) => part);
const isSumOf = (total: number, parts: readonly number[]) => parts.length > 1 && isClose(total, plus(parts));

/**
 * A construction sheet prices a row's material, labour and expenses apart. Where its own total agrees with them, that is
 * the row's price; nothing where there is only one.
 */
function priceOfParts(
  qty: number,
  sums: readonly number[],
): Pick<PastedRow, 'qty' | 'unitPrice'> | undefined {
  const total = sums.at(-1) ?? 0;
  const parts = sums.slice(0, -1);
  const isVat = parts.length === 2 && isClose(parts[1]!, parts[0]! / 10);
  if (total < MIN_UNIT_PRICE || isVat) return undefined;
  if (isSumOf(total, parts))
    return total % qty ? { qty: 1, unitPrice: total } : { qty, unitPrice: total / qty };
  const [prices, amounts] = [0, 1].map((rest) => sums.filter((_, at) => at % 2 === rest)) as [
    number[],
    number[],
  ];
  const alternates = amounts.every((amount, at) => isClose(amount, qty * prices[at]!));
  if (alternates && prices.length > amounts.length && isSumOf(total, amounts))
    return { qty, unitPrice: plus(prices.slice(0, -1)) };
  const columns = alternates && prices.length === amounts.length ? prices : parts;
  const unitPrice = columns.at(-1) ?? 0;
  return isSumOf(unitPrice, columns.slice(0, -1)) && isClose(total, qty * unitPrice)
    ? { qty, unitPrice }
    : undefined;
}

const cellsOf = (line: string) => line.split('\t').map((cell) => cell.trim());

/** What a table's head says about its cells. */
interface Columns {
  name: number;
  spec: number;
  unit: number;
  qty: number;
  /** A number there is a size or a remark: 9.5T boards are "9.5". */
  texts: ReadonlySet<number>;
}

function readRow(line: string, columns: Columns): PastedRow[] {
  const cells = cellsOf(line);
  const firstCell = cells.find(Boolean) ?? '';
  if (HEADER_CELL.test(firstCell)) return [];
  const values = cells.flatMap((cell, at) => {
    if (!cell) return [];
    return columns.texts.has(at) ? { text: cell } : readCell(cell);
  });
  const found = values.flatMap(({ text }) => text ?? []);
  const unit =
    cells[columns.unit] ||
    found.find((text, at) => at > 0 && IS_UNIT.test(text)) ||
    values.find((cell) => cell.unit)?.unit;
  const others = [...found.filter((text, at) => !isDay(text, at)), ...found.filter(isDay)].filter(
    (text) => text !== unit,
  );
  // The trade stands in front of the name, and often in its first row alone.
  const known = columns.name < 0 ? [] : [cells[columns.name] || others[0], cells[columns.spec] ?? ''];
  const texts = [...known, ...others.filter((text) => !known.includes(text))].filter(isText);
  // A small whole number in front of the name counts the rows, even those whose price is still open.
  const hasRowNumber = /^\d{1,3}$/.test(firstCell) && values[1]?.text !== undefined;
  const numbers = values.filter(({ number }) => number !== undefined).slice(hasRowNumber ? 1 : 0);
  const sums = numbers.map(({ number }) => number!);
  const [first, second, amount] = sums;
  if (!texts[0] || first === undefined) return [];
  // What stands under the items is their sum, and would double it; "네고금액 -50,000" is taken off it.
  if (isSumLabel(texts[0]) && sums.every((sum) => sum >= 0)) return [];
  // A buyer's bill of quantities is sent without prices, which the firm fills in.
  if (sums.length === 1 && readCell(cells[columns.qty] ?? '').number === first)
    return [{ texts, unit, qty: first, unitPrice: 0 }];
  const combined = priceOfParts(first, sums.slice(1)) ?? priceOfParts(1, sums);
  if (combined) return [{ texts, unit, ...combined }];
  const isPlausible = second !== undefined && first <= MAX_QUANTITY && Math.abs(second) >= MIN_UNIT_PRICE;
  // 1,000 leaflets at 50 won are told by the amount that follows.
  const hasQuantity = isPlausible || (!!amount && wholeWon(first * second!) === wholeWon(amount));
  const pieces = values.find((cell) => cell.pieces)?.pieces ?? 1;
  // "500매", 50 and 25,000 are pieces, price and amount.
  const isPriceFirst = numbers[0]!.isMoney || (pieces > 1 && pieces * first === second);
  if (hasQuantity && !isPriceFirst) return [{ texts, unit, qty: first, unitPrice: second! }];
  return [{ texts, unit, qty: pieces, unitPrice: first }];
}

/** A table whose VAT is printed below its rows has prices without it, and so has one that says "부가세 별도". */
function hasVatOnTop(text: string, items: readonly QuoteItem[]): boolean {
  const sum = items.reduce((total, { qty, unitPrice }) => total + Number(qty) * Number(unitPrice), 0);
  return text.split(/\r?\n/).some((line) => {
    const numbers = line.split('\t').flatMap((cell) => readCell(cell.trim()).number ?? []);
    const isVatRow = /부가(?:가치)?세|세\s*액|VAT/i.test(line);
    return (
      findVat(line).some(({ mode }) => mode === 'exclusive') ||
      (isVatRow && sum > 0 && numbers.some((value) => Math.abs(value - sum / 10) <= 10))
    );
  });
}

/** The rows as the quote's VAT mode needs them, and whether that put the VAT into their prices. */
export function pastedInQuote(items: readonly QuoteItem[], text: string, vatMode: VatMode) {
  const takesVat = vatMode === 'inclusive' && hasVatOnTop(text, items);
  const rows = takesVat
    ? items.map((item) => {
        const supply = Number(item.unitPrice);
        return asRecorded({ ...item, unitPrice: priceInQuote(supply, vatMode) }, supply);
      })
    : [...items];
  return { rows, takesVat };
}

const isText = (text: string | undefined) => text !== undefined;
const NAME_HEAD = /^(?:품\s*[명목]|항\s*목|내\s*역)/;
const SPEC_HEAD = /^(?:규\s*격|사\s*양)/;
const UNIT_HEAD = /^단\s*위$/;
const TEXT_HEAD = /^(?:규\s*격|사\s*양|단\s*위|비\s*고)/;

function readRows(text: string): PastedRow[] {
  const lines = text.split(/\r?\n/);
  const isQty = (cell: string) => /^수\s*량/.test(cell);
  const head = lines.map(cellsOf).find((cells) => cells.some(isQty)) ?? [];
  const columns = {
    name: head.findIndex((cell) => NAME_HEAD.test(cell)),
    spec: head.findIndex((cell) => SPEC_HEAD.test(cell)),
    unit: head.findIndex((cell) => UNIT_HEAD.test(cell)),
    qty: head.findIndex(isQty),
    texts: new Set(head.flatMap((cell, at) => (TEXT_HEAD.test(cell) ? at : []))),
  };
  return lines.flatMap((line) => readRow(line, columns));
}

/** For the event modal: every text after the name is the note. */
export const readPastedItems = (text: string): QuoteItem[] =>
  readRows(text).map(({ texts: [name, ...rest], unit, qty, unitPrice }) => ({
    name: name!,
    ...(unit && { spec: unit }),
    qty,
    unitPrice,
    note: rest.filter(Boolean).join(' '),
  }));

/** For the studio: the second text is the spec. */
export const readPastedItemsWithSpec = (text: string): QuoteItem[] =>
  readRows(text).map(({ texts: [name, spec, ...rest], unit, qty, unitPrice }) => ({
    name: name!,
    spec: [spec, unit].filter(Boolean).join(' / ') || DEFAULT_SPEC,
    qty,
    unitPrice,
    note: rest.join(' '),
  }));
