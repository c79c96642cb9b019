/** One line of a copied table: its name, its quantity and its price. */

import { wholeWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { isDiscount } from '../documents/totals';
import { sumOf } from '../rules/amounts';
import {
  countIn,
  IS_UNIT,
  isClose,
  isDay,
  isRowNumber,
  isTotal,
  type ReadCell,
  readCell,
} from '../tables/cells';
import { isHeadCell, isRowNumberHead } from './plain-table';

const HEADER_CELL = /^(품명|항목|품목|내역|구분|no|번호)$/i;
const MAX_QUANTITY = 500;
const MIN_UNIT_PRICE = 100;

type Price = Pick<TableRow, 'qty' | 'unitPrice'>;

export interface TableRow {
  /** The name, the spec and what else is said. */
  texts: string[];
  /** What the quantity counts: 장, ㎡. */
  unit?: string | undefined;
  qty: number;
  unitPrice: number;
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

/** How many numbers are the sizes in front of quantity and price: 1200, 2400, 2, 150,000, 300,000. */
function countSizes(numbers: readonly number[]): number {
  const product = numbers.findLastIndex(
    (qty, at) => numbers[at + 2]! >= MIN_UNIT_PRICE && isClose(qty * numbers[at + 1]!, numbers[at + 2]!),
  );
  if (product >= 0) return product;
  const [qty = 0, price = 0] = numbers.slice(-2);
  const isPlain = qty > 0 && qty < MIN_UNIT_PRICE && price >= MIN_UNIT_PRICE;
  const sizes = numbers.slice(0, -2);
  const areSizes = sizes.length === 1 || (sizes.length === 2 && sizes.every((size) => size >= 100));
  return isPlain && areSizes ? sizes.length : 0;
}

/** Nothing costs 3 won: the price stood in front of the quantity. */
const inOrder = (qty: number, unitPrice: number): PricedCells =>
  unitPrice > 0 && unitPrice < 10 && qty >= MIN_UNIT_PRICE
    ? { qty: unitPrice, unitPrice: qty }
    : { qty, unitPrice };

/** What a table's head says about its cells. */
interface Columns {
  /** What the goods cost the firm, which no customer reads. */
  ownCosts: ReadonlySet<number>;
  /** Row numbers, as "1-1" is neither a size nor a day. A cell that spans the name's column begins there, too. */
  rowNumbers: ReadonlySet<number>;
  name: number;
  spec: number;
  unit: number;
  qty: number;
  /** Nothing where material and labour have their own. */
  unitPrice: number;
  amount: number;
  /** A number there is a size or a remark: 9.5T boards are "9.5". */
  texts: ReadonlySet<number>;
}

interface PricedCells extends Price {
  /** Numbers in front of them, which belong to the goods. */
  sizes?: number[];
  /** The cell with the quantity. */
  counted?: string;
}

/** What the row's amount confirms goes before what only the head, or the figures' size, suggests. */
function priceOf(
  cells: readonly string[],
  columns: Columns,
  values: readonly ReadCell[],
  numbers: readonly ReadCell[],
): PricedCells {
  const sums = numbers.map(({ number }) => number!);
  const [first = 0, second, amount] = sums;
  const priced = (counted: string, unitPrice: number): PricedCells => {
    const { qty } = countIn(counted);
    const sizes = sums.slice(0, sums.indexOf(unitPrice)).filter((number) => number !== qty);
    return { qty, unitPrice, sizes, counted };
  };
  const [headQty = '', headPrice = 0] = [cells[columns.qty], readCell(cells[columns.unitPrice] ?? '').number];
  const headAmounts = readCell(cells[columns.amount] ?? '').number ?? 0;
  // "운반비 … 200,000 20,000 220,000": behind the amount stand its VAT and their sum.
  if (headAmounts && !headQty && !headPrice) return { qty: 1, unitPrice: headAmounts };
  // "공과잡비", 5 %, 264,000: without a price for one, the row's amount is divided, or taken whole.
  if (!headPrice && headAmounts && numbers.length === 2 && countIn(headQty).qty === first) {
    const isDivided = cells[columns.unit] !== '%' && headAmounts % first === 0;
    const [qty, unitPrice] = isDivided ? [first, headAmounts / first] : [1, headAmounts];
    return { qty, unitPrice, counted: headQty };
  }
  const isHeaded = countIn(headQty).qty > 0 && headPrice !== 0;
  const headAmount = countIn(headQty).qty * headPrice;
  if (isHeaded && sums.some((sum, at) => at > sums.indexOf(headPrice) && isClose(sum, headAmount)))
    return priced(headQty, headPrice);
  for (const [at, price] of sums.entries()) {
    const counted = cells.find(
      (cell) => countIn(cell).measure && isClose(countIn(cell).qty * price, sums[at + 1] ?? 0),
    );
    if (counted) return priced(counted, price);
  }
  const sizeCount = countSizes(sums);
  if (sizeCount)
    return { ...inOrder(sums[sizeCount]!, sums[sizeCount + 1]!), sizes: sums.slice(0, sizeCount) };
  const combined = priceOfParts(first, sums.slice(1)) ?? priceOfParts(1, sums);
  if (combined) return combined;
  if (isHeaded) return priced(headQty, headPrice);
  const isPlausible = second !== undefined && first <= MAX_QUANTITY && Math.abs(second) >= MIN_UNIT_PRICE;
  // 1,000 leaflets at 50 won are told by the amount that follows.
  const hasQuantity = isPlausible || (!!amount && wholeWon(first * second!) === wholeWon(amount));
  const pieces = values.find((cell) => cell.pieces)?.pieces ?? 1;
  // "500매", 50 and 25,000 are pieces, price and amount.
  const isPriceFirst = numbers[0]!.isMoney || (pieces > 1 && pieces * first === second);
  return hasQuantity && !isPriceFirst ? inOrder(first, second!) : { qty: pieces, unitPrice: first };
}

const isText = (text: string | undefined) => text !== undefined;
const OWN_COST = /^(?:원\s*가|매\s*입|입고가|실\s*행|마\s*진|이익)/;
const NAME_HEAD = /^(?:품\s*[명목]|항\s*목|내\s*역|(?:공사|작업)\s*내용)/;
const SPEC_HEAD = /^(?:규\s*격|사\s*양)/;
const UNIT_HEAD = /^단\s*위$/;
const TEXT_HEAD = /^(?:규\s*격|사\s*양|단\s*위|비\s*고)/;
export function columnsOf(cells: readonly string[]): Columns {
  const columnsOf = (words: RegExp) => new Set(cells.flatMap((cell, at) => (words.test(cell) ? at : [])));
  const ownCosts = columnsOf(OWN_COST);
  const head = cells.map((cell, at) => (ownCosts.has(at) ? '' : cell));
  const find = (words: RegExp) => head.findIndex((cell) => words.test(cell));
  const prices = head.flatMap((cell, at) => (/단\s*가/.test(cell) ? at : []));
  return {
    ownCosts,
    rowNumbers: new Set(cells.flatMap((cell, at) => (isRowNumberHead(cell) ? at : []))),
    name: find(NAME_HEAD),
    spec: find(SPEC_HEAD),
    unit: find(UNIT_HEAD),
    qty: find(/^[수물]\s*량/),
    unitPrice: prices.length === 1 ? prices[0]! : -1,
    amount: prices.length > 1 ? -1 : find(/^(?:금\s*액|공\s*급\s*가)/),
    texts: columnsOf(TEXT_HEAD),
  };
}

const isHead = (cells: readonly string[]) =>
  HEADER_CELL.test(cells.find(Boolean) ?? '') || cells.filter(isHeadCell).length > 1;

/** Where the price of all can't be divided, the number of pieces is only told. */
function withAmount({ texts, unit = '', qty }: TableRow, amount: number): TableRow {
  if (amount % qty === 0) return { texts, unit, qty, unitPrice: amount / qty };
  return { texts: [...texts, `${qty}${unit}`], unit: '', qty: 1, unitPrice: amount };
}

/** `above` names the rows that share its merged cell. */
export function readRow(line: readonly string[], columns: Columns, above?: TableRow): TableRow | undefined {
  const cells = line.map((cell, at) =>
    columns.ownCosts.has(at) || (columns.rowNumbers.has(at) && isRowNumber(cell)) ? '' : cell,
  );
  const firstCell = cells.find(Boolean) ?? '';
  if (isHead(cells)) return undefined;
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
  const hasNoName = columns.name >= 0 && !cells.slice(0, columns.name + 1).some(Boolean);
  const isPriced = [columns.qty, columns.unitPrice].every((at) => readCell(cells[at] ?? '').number);
  const shared = hasNoName && isPriced ? above?.texts[0] : undefined;
  // The trade stands in front of the name, and often in its first row alone.
  const known =
    columns.name < 0 ? [] : [cells[columns.name] || shared || others[0], cells[columns.spec] ?? ''];
  const texts = [...known, ...others.filter((text) => !known.includes(text))].filter(isText);
  // A small whole number in front of the name counts the rows, even those whose price is still open.
  const hasRowNumber = /^\d{1,3}$/.test(firstCell) && values[1]?.text !== undefined;
  const numbers = values.filter(({ number }) => number !== undefined).slice(hasRowNumber ? 1 : 0);
  const sums = numbers.map(({ number }) => number!);
  const [first] = sums;
  if (!texts[0] || first === undefined) return undefined;
  // What stands under the items is their sum, and would double it; "네고금액 -50,000" is taken off it.
  if (isTotal(texts[0]) && !isDiscount(texts[0]) && sums.every((sum) => sum >= 0)) return undefined;
  // A buyer's bill of quantities is sent without prices, which the firm fills in.
  const isOpen = sums.every((sum, at) => !at || !sum) && readCell(cells[columns.qty] ?? '').number === first;
  if (isOpen && !isDiscount(texts[0])) return { texts, unit, qty: first, unitPrice: 0 };
  const { qty, unitPrice, sizes = [], counted } = priceOf(cells, columns, values, numbers);
  const [name, ...rest] = texts.filter((text) => text !== counted);
  const row: TableRow = {
    texts: [name!, ...(sizes.length ? [sizes.join('×')] : []), ...rest],
    unit: unit || countIn(counted ?? '').measure,
    qty,
    unitPrice,
  };
  const isOnlyPrice =
    qty !== 1 && sums.filter((sum) => sum !== qty).length === 1 && !values.some(({ isOfEach }) => isOfEach);
  const amount = readCell(cells[columns.amount] ?? '').number || (isOnlyPrice ? unitPrice : 0);
  if (!amount || isClose(amount, qty * unitPrice)) return row;
  // "어닝 2개 160만원", as people say it, is the price of both.
  const isSaid =
    columns.name < 0 &&
    isOnlyPrice &&
    values.some(({ pieces }) => pieces) &&
    values.some(({ isMoney }) => isMoney);
  const whole = withAmount(row, amount);
  return isSaid ? { ...whole, otherwise: row } : { ...row, otherwise: whole };
}

/** Whether a line says something that is neither a column's head nor a sum. */
export function isNote(line: readonly string[]): boolean {
  const name = line.find((cell) => /\p{L}/u.test(cell));
  return name !== undefined && !isHead(line) && !isTotal(name) && !/^\P{L}*(?:총|합\s*계)/u.test(name);
}

/** A line that is neither a row nor a heading, a note or a sum: "운반비 … 별도 협의", "※ 사다리차 150,000원 별도". */
export function readLeftOver(line: readonly string[], columns: Columns): TableRow | undefined {
  const cells = line.filter((cell, at) => /\p{L}/u.test(cell) && !columns.ownCosts.has(at));
  const [name, ...others] = cells;
  if (!name || !isNote(line)) return undefined;
  const [sum] = findAmounts(line.join('\t')).filter(({ isBare }) => !isBare);
  const isUnderPrices = [columns.qty, columns.unitPrice, columns.amount].some((at) => line[at]);
  if (!sum && !isUnderPrices) return undefined;
  return { texts: [name, ...others], qty: 1, unitPrice: sum?.value ?? 0 };
}
