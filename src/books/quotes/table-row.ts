/** One line of a copied table: its name, its quantity and its price. */

import { wholeWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { measureOf, UNIT } from '../../korean/units';
import { sumOf } from '../rules/amounts';
import {
  countIn,
  IS_UNIT,
  isClose,
  isDay,
  isSumRow,
  LEAST_PRICE,
  productAt,
  type ReadCell,
  readCell,
} from '../tables/cells';
import { COST_RANK, type Heading, isHeadCell, PRICE_ROLES, speaksOfCosts } from '../tables/headings';
import { findHeads } from '../tables/heads';
import { isSomebody } from '../tables/without-head';

const MAX_QUANTITY = 500;
const IS_VAT_NOTE = /^\P{L}*(?:V\.?A\.?T\.?|부가(?:가치)?세)\s*(?:포함|별도)\P{L}*$/iu;
const IS_ANY_UNIT = new RegExp(`^${UNIT}$`, 'i');

export type Price = Pick<TableRow, 'qty' | 'unitPrice'>;

export interface TableRow {
  /** The name, the spec and what else is said. */
  texts: string[];
  /** What the quantity counts: 장, ㎡. */
  unit?: string | undefined;
  qty: number;
  unitPrice: number;
  /** Texts of which nobody says for whom they are. */
  unused?: readonly string[];
  /** It has other figures, of which one may be the price. */
  isUnsure?: boolean;
  /** The other reading of a figure that may be the price of one or of all. */
  otherwise?: Pick<TableRow, 'texts' | 'unit' | 'qty' | 'unitPrice'>;
}

const plus = (parts: readonly number[]) => sumOf(parts, (part) => part);
const isSumOf = (total: number, parts: readonly number[]) => parts.length > 1 && isClose(total, plus(parts));

/**
 * A construction sheet prices a row's material, labour and expenses apart. Where its own total agrees with them, that is
 * the row's price; nothing where there is only one.
 */
function priceOfParts(qty: number, sums: readonly number[]): Price | undefined {
  const total = sums.at(-1) ?? 0;
  const parts = sums.slice(0, -1);
  const isVat = parts.length === 2 && isClose(parts[1]!, parts[0]! / 10);
  if (total < LEAST_PRICE || isVat) return undefined;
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

/** How many numbers are the sizes in front of quantity and price: 1200, 2400, 2, 150,000, 300,000. */
function countSizes(numbers: readonly number[]): number {
  const product = productAt(numbers);
  if (product >= 0) return product;
  const [qty = 0, price = 0] = numbers.slice(-2);
  const isPlain = qty > 0 && qty < LEAST_PRICE && price >= LEAST_PRICE;
  const sizes = numbers.slice(0, -2);
  const areSizes = sizes.length === 1 || (sizes.length === 2 && sizes.every((size) => size >= 100));
  return isPlain && areSizes ? sizes.length : 0;
}

/** Nothing costs 3 won: the price stood in front of the quantity. */
const inOrder = (qty: number, unitPrice: number): PricedCells =>
  unitPrice > 0 && unitPrice < 10 && qty >= LEAST_PRICE
    ? { qty: unitPrice, unitPrice: qty }
    : { qty, unitPrice };

interface PricedCells extends Price {
  /** Numbers in front of them, which belong to the goods. */
  sizes?: number[];
  /** The cell with the quantity. */
  counted?: string;
}

/** What the row's amount confirms goes before what only the figures' size suggests. */
function priceOf(
  cells: readonly string[],
  values: readonly ReadCell[],
  numbers: readonly ReadCell[],
): PricedCells {
  const sums = numbers.map(({ number }) => number!);
  const [first = 0, second, amount] = sums;
  for (const [at, price] of sums.entries()) {
    const counted = cells.find(
      (cell) => countIn(cell).measure && isClose(countIn(cell).qty * price, sums[at + 1] ?? 0),
    );
    if (!counted) continue;
    const { qty } = countIn(counted);
    return { qty, unitPrice: price, sizes: sums.slice(0, at).filter((size) => size !== qty), counted };
  }
  const sizeCount = countSizes(sums);
  if (sizeCount)
    return { ...inOrder(sums[sizeCount]!, sums[sizeCount + 1]!), sizes: sums.slice(0, sizeCount) };
  const combined = (first > 0 && priceOfParts(first, sums.slice(1))) || priceOfParts(1, sums);
  if (combined) return combined;
  const isPlausible = second !== undefined && first <= MAX_QUANTITY && Math.abs(second) >= LEAST_PRICE;
  // 1,000 leaflets at 50 won are told by the amount that follows.
  const hasQuantity = isPlausible || (!!amount && wholeWon(first * second!) === wholeWon(amount));
  const pieces = values.find((cell) => cell.pieces)?.pieces ?? 1;
  // "500매", 50 and 25,000 are pieces, price and amount.
  const isPriceFirst = numbers[0]!.isMoney || (pieces > 1 && pieces * first === second);
  const counted = pieces === 1 && second === undefined ? cells.find(counts) : undefined;
  if (counted) return { qty: countIn(counted).qty, unitPrice: first, counted };
  return hasQuantity && !isPriceFirst ? inOrder(first, second!) : { qty: pieces, unitPrice: first };
}

/** "12㎡", "3명", but neither the length of a sign nor its floor */
const counts = (cell: string) => {
  const { measure } = countIn(cell);
  return IS_ANY_UNIT.test(measure) && !['m', '층'].includes(measureOf(measure));
};

const isHead = (cells: readonly string[]) =>
  cells.filter(isHeadCell).length > 1 || findHeads([cells]).length > 0;

/** Where the price of all can't be divided, the number of pieces is only told. */
function withAmount({ texts, unit = '', qty }: TableRow, amount: number): TableRow {
  if (amount % qty === 0) return { texts, unit, qty, unitPrice: amount / qty };
  return { texts: [...texts, `${qty}${unit}`], unit: '', qty: 1, unitPrice: amount };
}

/** "1200" is a size beside a price of "45,000"; "28,000" may be a cost. */
const isSize = (size: number, price: number, cells: readonly string[]) =>
  cells.includes(`${size}`) && !cells.includes(`${price}`);

/** Numbers that count the rows go up by one: others in front of the names are quantities. */
export function areNumbered(rows: readonly (readonly string[])[]): boolean {
  const numbers = rows.flatMap((cells) => {
    const first = cells.findIndex(Boolean);
    return /^\d{1,3}$/.test(cells[first] ?? '') && /\p{L}/u.test(cells[first + 1] ?? '')
      ? Number(cells[first])
      : [];
  });
  return numbers.every((number, at) => number === (at ? numbers[at - 1]! + 1 : number));
}

/** Of a list that has no head, or that is none. */
export function readRow(
  typed: readonly string[],
  headings: readonly Heading[] = [],
  isNumbered = true,
): TableRow | undefined {
  if (isHead(typed)) return undefined;
  // A share that no head explains may be what the firm earns.
  const nameAt = typed.findIndex((cell) => /\p{L}{2}/u.test(cell));
  const namesFirm = (at: number) => at > nameAt && typed[at]!.split(/\s+/).some(isSomebody);
  const isOpen = (at: number) =>
    namesFirm(at) ||
    headings[at]?.role === 'unknown' ||
    (headings[at]?.role !== 'name' && (speaksOfCosts(typed[at]!) || /^-?[\d.]+\s*%$/.test(typed[at]!)));
  const cells = typed.map((cell, at) => (isOpen(at) ? '' : cell));
  // Under "3000x900", "600" is a size.
  const isSpec = (at: number) => headings[at]?.role === 'spec' && /^\d+$/.test(cells[at]!);
  const values = cells.flatMap((cell, at) => (isSpec(at) ? { text: cell } : cell ? readCell(cell) : []));
  const found = values.flatMap(({ text }) => text ?? []);
  const unit =
    found.find((text, at) => at > 0 && IS_UNIT.test(text)) || values.find((cell) => cell.unit)?.unit;
  const texts = [...found.filter((text, at) => !isDay(text, at)), ...found.filter(isDay)].filter(
    (text) => text !== unit,
  );
  // A small whole number in front of the name counts the rows, even those whose price is still open.
  const figures = values.filter(({ number }) => number !== undefined);
  const hasNumber = /^\d{1,3}$/.test(cells.find(Boolean) ?? '') && values[1]?.text !== undefined;
  const numbers = figures.slice(hasNumber && (isNumbered || figures.length !== 2) ? 1 : 0);
  const sums = numbers.map(({ number }) => number!);
  if (!texts[0] || !numbers.length) return undefined;
  // What stands under the items is their sum, and would double it; "네고금액 -50,000" is taken off it.
  if (isSumRow(texts[0]) && sums.every((sum) => sum >= 0)) return undefined;
  const { qty, unitPrice: first, sizes: before = [], counted } = priceOf(cells, values, numbers);
  // What the firm pays for one stands in front of what it asks: 120 | 850 | 1,500.
  const isAsked = (sum: number) =>
    sum > first && sum < first * 10 && (qty === 1 ? !isClose(sum, first * 1.1) : sum * 2 < first * qty);
  const unitPrice = Math.max(first, ...sums.slice(sums.indexOf(first)).filter(isAsked));
  const [name, ...rest] = texts.filter((text) => text !== counted && !IS_VAT_NOTE.test(text));
  const sizes = before.filter((size) => isSize(size, unitPrice, cells));
  const known = [qty, unitPrice, ...sizes];
  const isKnown = (sum: number) => known.includes(sum) || isClose(Math.abs(sum), Math.abs(qty * unitPrice));
  const unused = typed.filter((cell, at) => cell && isOpen(at) && !IS_VAT_NOTE.test(cell));
  const isUnsure = sums.some((sum) => sum >= LEAST_PRICE && !isKnown(sum));
  const row: TableRow = {
    texts: [name!, ...(sizes.length ? [sizes.join('×')] : []), ...rest],
    unit: unit || countIn(counted ?? '').measure,
    qty,
    unitPrice,
    unused,
    isUnsure,
  };
  const isOnlyPrice =
    qty !== 1 && sums.filter((sum) => sum !== qty).length === 1 && !values.some(({ isOfEach }) => isOfEach);
  if (!isOnlyPrice) return row;
  // "어닝 2개 160만원", as people say it, is the price of both.
  const isSaid = values.some(({ pieces }) => pieces);
  const whole = withAmount(row, unitPrice);
  return isSaid ? { ...row, ...whole, otherwise: row } : { ...row, otherwise: whole };
}

/** Whether a line says something that is neither a column's head nor a sum. */
export function isNote(line: readonly string[]): boolean {
  const name = line.find((cell) => /\p{L}/u.test(cell));
  return name !== undefined && !isHead(line) && !isSumRow(name) && !/^\P{L}*(?:총|합\s*계)/u.test(name);
}

/** A line that is neither a row nor a heading, a note or a sum: "운반비 … 별도 협의", "※ 사다리차 150,000원 별도". */
export function readLeftOver(line: readonly string[], headings: readonly Heading[]): TableRow | undefined {
  const isOwn = (at: number) => headings[at]?.role === 'internal' || headings[at]?.rank === COST_RANK;
  const cells = line.filter((cell, at) => /\p{L}/u.test(cell) && !isOwn(at));
  const [name, ...others] = cells;
  if (!name || !isNote(line)) return undefined;
  const [sum] = findAmounts(line.join('\t')).filter(({ isBare }) => !isBare);
  const isUnderPrices = headings.some(
    ({ role }, at) => (role === 'count' || PRICE_ROLES.includes(role)) && line[at],
  );
  if (!sum && !isUnderPrices) return undefined;
  return { texts: [name, ...others], qty: 1, unitPrice: sum?.value ?? 0 };
}
