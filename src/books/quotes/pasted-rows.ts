/** Reads item rows from cells that were copied in a spreadsheet. */

import type { QuoteItem, VatMode } from '../../core/types';
import { formatWon, wholeWon } from '../../core/values/money';
import { isSumLabel } from '../../korean/amounts';
import { PRICE_PART } from '../../korean/breakdowns';
import { readText } from '../../korean/read';
import { COUNTER } from '../../korean/units';
import { findVat } from '../../korean/vat';
import { adjustmentName, DEFAULT_SPEC, isDiscount, priceDocument, signedPrice } from '../documents/totals';
import { sumOf } from '../rules/amounts';
import { cellsOf, findHead, readCopiedTable } from './copied-table';
import { asRecorded, priceInQuote, supplyInQuote } from './rows';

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
  /** Its place among the text's lines. */
  line: number;
  /** The name, the spec and what else is said. */
  texts: string[];
  /** What the quantity counts: 장, ㎡. */
  unit?: string | undefined;
  qty: number;
  unitPrice: number;
  /** Taken off the sum with VAT, in a table whose prices are without it. */
  holdsVat?: boolean;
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
  // So does a spreadsheet write what is less than 0.
  const [, negative] = /^\(([₩\s]*\d{1,3}(?:,\d{3})+)\)$/.exec(cell) ?? [];
  if (negative) return { number: -Number(negative.replace(/\D/g, '')), isMoney: true };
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

/** "12m" of film and "3명" may be quantities. */
function countIn(cell: string): { qty: number; measure: string } {
  const [, digits = '', measure = ''] = /^([\d,.]+)\s*((?!원)[^\d\s]*)$/.exec(cell) ?? [];
  return { qty: Number(digits.replaceAll(',', '')), measure };
}

/** How many numbers are the sizes in front of quantity and price: 1200, 2400, 2, 150,000, 300,000. */
function countSizes(numbers: readonly number[]): number {
  const product = numbers.findIndex(
    (qty, at) => at + 2 < numbers.length && isClose(qty * numbers[at + 1]!, numbers[at + 2]!),
  );
  if (product >= 0) return product;
  const [qty = 0, price = 0] = numbers.slice(-2);
  const isPlain = qty > 0 && qty < MIN_UNIT_PRICE && price >= MIN_UNIT_PRICE;
  const sizes = numbers.slice(0, -2);
  const areSizes = sizes.length === 1 || (sizes.length === 2 && sizes.every((size) => size >= 100));
  return isPlain && areSizes ? sizes.length : 0;
}

/** Nothing costs 3 won: the price stood in front of the quantity. */
const inOrder = (qty: number, unitPrice: number): Price =>
  unitPrice > 0 && unitPrice < 10 && qty >= MIN_UNIT_PRICE
    ? { qty: unitPrice, unitPrice: qty }
    : { qty, unitPrice };

/** What a table's head says about its cells. */
interface Columns {
  /** Row numbers, as "1-1" is neither a size nor a day; and what the goods cost the firm, which no customer reads. */
  ignored: ReadonlySet<number>;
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

interface Price {
  qty: number;
  unitPrice: number;
  /** Numbers in front of them, which belong to the goods. */
  sizes?: number[];
  /** The cell with the quantity. */
  counted?: string;
}

/** What the row's amount confirms goes before what only the head, or the figures' size, suggests. */
function priceOf(
  cells: readonly string[],
  columns: Columns,
  values: readonly Cell[],
  numbers: readonly Cell[],
): Price {
  const sums = numbers.map(({ number }) => number!);
  const [first = 0, second, amount] = sums;
  const priced = (counted: string, unitPrice: number): Price => {
    const { qty } = countIn(counted);
    const sizes = sums.slice(0, sums.indexOf(unitPrice)).filter((number) => number !== qty);
    return { qty, unitPrice, sizes, counted };
  };
  const [headQty = '', headPrice = 0] = [cells[columns.qty], readCell(cells[columns.unitPrice] ?? '').number];
  const headAmounts = readCell(cells[columns.amount] ?? '').number ?? 0;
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

/** "견적금액(VAT 별도)" */
const withoutNote = (name: string) => name.replace(/(?<=\S)\s*[([].*/, '');
/** "최종 견적가", but not "현수막 할인가" */
const PRICE_LABEL =
  /^(?:(?:총|특별|최종|확정|결정|합의|조정|계약|제안|네고|할인|절[사삭]|견적|공사)\s?)+(?:가격?|후)$|^최종(?:\s?견적)?$/;
const isTotal = (name: string) =>
  isSumLabel(name) || isSumLabel(withoutNote(name)) || PRICE_LABEL.test(withoutNote(name));

function readRow(line: string, columns: Columns): Omit<PastedRow, 'line'>[] {
  const cells = cellsOf(line).map((cell, at) => (columns.ignored.has(at) ? '' : cell));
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
  const [first] = sums;
  if (!texts[0] || first === undefined) return [];
  // What stands under the items is their sum, and would double it; "네고금액 -50,000" is taken off it.
  if (isTotal(texts[0]) && !isDiscount(texts[0]) && sums.every((sum) => sum >= 0)) return [];
  // A buyer's bill of quantities is sent without prices, which the firm fills in.
  const isOpen = sums.every((sum, at) => !at || !sum) && readCell(cells[columns.qty] ?? '').number === first;
  if (isOpen && !isDiscount(texts[0])) return [{ texts, unit, qty: first, unitPrice: 0 }];
  const { qty, unitPrice, sizes = [], counted } = priceOf(cells, columns, values, numbers);
  const [name, ...rest] = texts.filter((text) => text !== counted);
  return [
    {
      texts: [name!, ...(sizes.length ? [sizes.join('×')] : []), ...rest],
      unit: unit || countIn(counted ?? '').measure,
      qty,
      unitPrice,
    },
  ];
}

const amountOf = ({ qty, unitPrice }: Pick<PastedRow, 'qty' | 'unitPrice'>) => qty * unitPrice;

const MENTIONS_VAT = /부가(?:가치)?세|세\s*액|VAT/i;
const isNear = (a: number, b: number) => Math.abs(a - b) <= 10;
const numbersOf = (line: string) => cellsOf(line).flatMap((cell) => readCell(cell).number ?? []);

/**
 * Where a table whose prices are without VAT adds it: below its rows, or in a column of its own, which counts as behind
 * the last line. What is taken off further below is taken off the sum with VAT.
 */
function lineOfVat(text: string, rows: readonly PastedRow[]): number | undefined {
  const lines = text.split(/\r?\n/);
  const hasVatColumn = cellsOf(lines[findHead(lines)] ?? '').some((cell) => MENTIONS_VAT.test(cell));
  let sum = 0;
  for (const [at, line] of lines.entries()) {
    const own = sumOf(rows, (row) => (row.line === at ? amountOf(row) : 0));
    sum += own;
    const numbers = numbersOf(line);
    const has = (figure: number) => numbers.some((value) => isNear(value, figure));
    const signs = [hasVatColumn, has(own / 10), has(own * 1.1)].filter(Boolean);
    if (own > 1000 && signs.length > 1) return lines.length;
    if (!own && sum > 1000 && (has(sum * 1.1) || (MENTIONS_VAT.test(line) && has(sum / 10)))) return at;
  }
  return findVat(text).some(({ mode }) => mode === 'exclusive') ? lines.length : undefined;
}

/** Says so where the table prints another total: a line was left out or misread. */
function doubtAbout(text: string, rows: readonly PastedRow[], sums: readonly number[]): string {
  const totals = text.split(/\r?\n/).flatMap((line, at) => {
    const isTotal = /합\s*계|^\W*총|금\s*액|TOTAL/i.test(cellsOf(line).find(Boolean) ?? '');
    if (!isTotal || rows.some((row) => row.line === at)) return [];
    const isFoot = rows.some((row) => row.line < at);
    const below = sumOf(rows, (row) => (isFoot && row.line > at ? amountOf(row) : 0));
    // "견적금액 (₩2,200,000)" isn't less than 0.
    return numbersOf(line).map((number) => ({ printed: Math.abs(number), below }));
  });
  const last = totals.at(-1)?.printed;
  const isPrinted = (sum: number) =>
    totals.some(({ printed, below }) => isNear(printed + below, sum)) ||
    isNear(
      sumOf(totals, ({ printed }) => printed),
      sum,
    );
  if (last === undefined || sums.some(isPrinted)) return '';
  return `⚠️ 표의 합계는 ${formatWon(last)}인데 붙여넣은 품목은 ${formatWon(sums[0]!)}입니다. 부가세 구분과 빠진 줄을 확인해 주세요.`;
}

/** The rows as the quote's VAT mode needs them, whether that put the VAT into their prices, and what is to be checked. */
export function pastedInQuote(items: readonly QuoteItem[], copied: string, vatMode: VatMode) {
  const { text, openUnit } = readCopiedTable(copied);
  const read = readRows(copied).slice(0, items.length);
  const vatLine = lineOfVat(text, read);
  const takesVat = vatMode === 'inclusive' && vatLine !== undefined;
  const rows = items.map((item, at) => {
    const price = Number(item.unitPrice);
    const { line, holdsVat: isGross } = read[at]!;
    const holdsVat = vatLine !== undefined && (isGross || line > vatLine);
    if (!takesVat && !(holdsVat && vatMode === 'exclusive')) return item;
    const supply = holdsVat ? supplyInQuote(price, 'inclusive') : price;
    return asRecorded(
      { ...item, unitPrice: holdsVat && takesVat ? price : priceInQuote(supply, vatMode) },
      supply,
    );
  });
  const { grandTotal } = priceDocument({ items: rows, vatMode });
  const isSupplyPrinted = vatLine !== undefined || !MENTIONS_VAT.test(text);
  const sums = isSupplyPrinted ? [grandTotal, sumOf(read, amountOf)] : [grandTotal];
  const doubt = openUnit
    ? `⚠️ 표에 금액 단위가 ${openUnit}으로 적혀 있지만 품목은 적힌 숫자 그대로 넣었습니다. 단가를 확인해 주세요.`
    : doubtAbout(text, read, sums);
  return { rows, takesVat, doubt };
}

const isText = (text: string | undefined) => text !== undefined;
const ROW_NUMBER = /^(?:no\.?|번\s*호|[순연]\s*번)$/i;
const OWN_COST = /^(?:원\s*가|매\s*입|입고가|실\s*행|마\s*진|이익)/;
const NAME_HEAD = /^(?:품\s*[명목]|항\s*목|내\s*역)/;
const SPEC_HEAD = /^(?:규\s*격|사\s*양)/;
const UNIT_HEAD = /^단\s*위$/;
const TEXT_HEAD = /^(?:규\s*격|사\s*양|단\s*위|비\s*고)/;

/** How the price is to be paid, below the goods: "계약금(30%)". */
const INSTALMENT = new RegExp(`^${PRICE_PART}(?![가-힣])`);
const isInstalment = ({ texts: [name = ''] }: Pick<PastedRow, 'texts'>) => INSTALMENT.test(name);

/** "직접공사비" stands above the overheads that are reckoned from it. */
const isSumSoFar = (name: string, amount: number, sum: number) =>
  /(?:직접|순)\s?공사(?:비|원가)|직접비/.test(name) && sum > 0 && isClose(amount, sum);

const AGREED = /최종|확정|결정|합의|조정|계약|제안|네고|할인|에누리|절[사삭]|단수|D\.?C/i;
/** "절사 후 금액", "합계(만원단위 절사)", "최종 견적가" */
const isAgreedPrice = (name: string) => AGREED.test(name) && (isTotal(name) || isDiscount(withoutNote(name)));

/**
 * What a line below the rows takes off their sum when it names the price that remains to pay. "할인금액 50,000" is the
 * discount itself: nothing.
 */
function discountTo(lines: readonly string[], line: number, sum: number): PastedRow | undefined {
  const name = cellsOf(lines[line]!).find(Boolean) ?? '';
  const numbers = numbersOf(lines[line]!);
  const price = numbers.find((number) => number * 2 > sum);
  if (!sum || !price || !isAgreedPrice(name)) return undefined;
  const has = (figures: readonly number[], figure: number) => figures.some((each) => isNear(each, figure));
  const isPrinted = (figure: number) => lines.slice(0, line).some((above) => has(numbersOf(above), figure));
  const holdsVat = isPrinted(sum * 1.1) && !has(numbers, price * 1.1);
  // So much is let off only where the table says what it was: else a row was misread.
  const isKnown = price > sum * 0.8 || isPrinted(sum);
  const unitPrice = isKnown ? Math.min(0, price - wholeWon(holdsVat ? sum * 1.1 : sum)) : 0;
  return { line, texts: [adjustmentName(-1)], qty: 1, unitPrice, holdsVat };
}

function readRows(copied: string): PastedRow[] {
  const lines = readCopiedTable(copied).text.split(/\r?\n/);
  const isQty = (cell: string) => /^수\s*량/.test(cell);
  const headLine = findHead(lines);
  const wholeHead = cellsOf(lines[headLine] ?? '');
  const ignored = new Set(
    wholeHead.flatMap((cell, at) => (ROW_NUMBER.test(cell) || OWN_COST.test(cell) ? at : [])),
  );
  const head = wholeHead.map((cell, at) => (ignored.has(at) ? '' : cell));
  const prices = head.flatMap((cell, at) => (/단\s*가/.test(cell) ? at : []));
  const columns = {
    ignored,
    name: head.findIndex((cell) => NAME_HEAD.test(cell)),
    spec: head.findIndex((cell) => SPEC_HEAD.test(cell)),
    unit: head.findIndex((cell) => UNIT_HEAD.test(cell)),
    qty: head.findIndex(isQty),
    unitPrice: prices.length === 1 ? prices[0]! : -1,
    amount: prices.length > 1 ? -1 : head.findIndex((cell) => /^금\s*액/.test(cell)),
    texts: new Set(head.flatMap((cell, at) => (TEXT_HEAD.test(cell) ? at : []))),
  };
  const rows: PastedRow[] = [];
  let sum = 0;
  // Above it stand the customer, the day and the total.
  for (const [line, cells] of lines.entries()) {
    if (line < headLine) continue;
    const discount = discountTo(lines, line, sum);
    for (const read of discount ? [discount] : readRow(cells, columns)) {
      const row = { ...read, line, unitPrice: signedPrice(read.texts[0], read.unitPrice) };
      const amount = amountOf(row);
      if (discount ? !amount : isSumSoFar(row.texts[0]!, amount, sum)) continue;
      if (isInstalment(row) && rows.some((goods) => !isInstalment(goods))) continue;
      rows.push(row);
      sum += amount;
    }
  }
  return rows;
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
