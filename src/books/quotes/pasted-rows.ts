/** Reads item rows from a table that was copied in a spreadsheet, a document, a mail or a messenger. */

import type { QuoteItem, VatMode } from '../../core/types';
import { groupBy } from '../../core/values/groups';
import { formatWon, wholeWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { readText } from '../../korean/read';
import { wordsLeft } from '../../korean/text';
import { measureOf } from '../../korean/units';
import { withOtherReading, withTextsBeside } from '../documents/row-readings';
import { pricedInMode, supplyInQuote } from '../documents/supply-price';
import { adjustmentName, isDiscount, priceDocument, signedPrice } from '../documents/totals';
import { sumOf } from '../rules/amounts';
import {
  isClose,
  isDay,
  isInstalment,
  isSumSoFar,
  isTotal,
  readCell,
  withoutDash,
  withoutNote,
} from '../tables/cells';
import type { Heading } from '../tables/headings';
import { findHeads } from '../tables/heads';
import {
  type Good,
  isMark,
  type ReadTable,
  readTables,
  readWithoutHead,
  type TextBeside,
  withoutCovers,
} from '../tables/read-tables';
import { cellsOf, readCopiedTable } from './copied-table';
import { priceInMemo } from './memo-amount';
import { roomsOf } from './rooms';
import { piecesLost, saysMarked, saysUnclear } from './says-unclear';
import { isScattered } from './scattered-cells';
import { joinSpec } from './spec-unit';
import { areNumbered, isNote, type Price, readLeftOver, readRow, type TableRow } from './table-row';
import { withoutBargaining } from './talk';

interface PastedRow extends TableRow {
  /** Its place among the text's lines. */
  line: number;
  /** The first line of its table. */
  tableAt?: number;
  /** Its price is one with VAT, or what is taken off the sum with it. */
  holdsVat?: boolean;
  /** Its figures contradict each other. */
  isDoubtful?: boolean;
}

interface Reading {
  rows: PastedRow[];
  /** Lines that seem to name a price, and no row could be made of: only the user can say what they are. */
  leftOut: PastedRow[];
  /** What is neither a row nor a sum: "유효기간 30일". */
  notes: string[];
  /** The columns that may hold the price, where nothing says which of them does. */
  rivals: readonly string[];
  isProven: boolean;
  /** What is in no row, as it may be for the firm alone. */
  beside: readonly TextBeside[];
  /** Several quantities, of which no amount says whether they multiply. */
  openCounts: readonly string[];
  /** Which column its prices are from, where neither the headings nor the sums leave no choice. */
  unclear: string;
  /** It has the firm's costs alone. */
  isCost: boolean;
  /** For which room each line's row is. */
  rooms: ReadonlyMap<number, string>;
}

/** What a line holds: a row, or one that may be. */
type Found = Pick<Reading, 'rows' | 'leftOut'>;

const amountOf = ({ qty, unitPrice }: Pick<PastedRow, 'qty' | 'unitPrice'>) => qty * unitPrice;
const sumOfRows = (rows: readonly PastedRow[]) => sumOf(rows, amountOf);

const VAT = '부가(?:가치)?세|세\\s*액|V\\.?A\\.?T|TAX(?![a-z])';
const MENTIONS_VAT = new RegExp(VAT, 'i');
const IS_VAT = new RegExp(`^\\P{L}*(?:${VAT})`, 'iu');
const isNear = (a: number, b: number) => Math.abs(a - b) <= 10;

const MOST_LINES = 2000;
const numbersByLine = new Map<string, readonly number[]>();
/** Each line is asked for again with every other reading of the table. */
function numbersOf(line: string): readonly number[] {
  const known = numbersByLine.get(line) ?? cellsOf(line).flatMap((cell) => readCell(cell).number ?? []);
  if (numbersByLine.size > MOST_LINES) numbersByLine.clear();
  numbersByLine.set(line, known);
  return known;
}

/**
 * Where a table whose prices are without VAT adds it: below its rows, or in a column of its own, which counts as behind
 * the last line. What is taken off further below is taken off the sum with VAT.
 */
function lineOfVat(text: string, rows: readonly PastedRow[]): number | undefined {
  const lines = text.split('\n');
  const [head] = findHeads(lines.map(cellsOf));
  const hasVatColumn = head?.headings.some((heading) => MENTIONS_VAT.test(heading.text));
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
  // "사다리차 별도" is no VAT.
  const isOnTop = findVat(text).some(
    ({ mode, start, end }) => mode === 'exclusive' && text.slice(start, end) !== '별도',
  );
  return isOnTop ? lines.length : undefined;
}

interface PrintedTotal {
  line: number;
  figures: number[];
  /** What the rows below it come to. */
  below: number;
  /** What the tables above its own do, which it may not hold. */
  above: number;
}

function totalsIn(lines: readonly string[], rows: readonly PastedRow[]): PrintedTotal[] {
  return lines.flatMap((line, at) => {
    const name = cellsOf(line).find(Boolean) ?? '';
    const isSum = isTotal(name) || /합\s*계|^\W*총|금\s*액|TOTAL/i.test(name);
    // "견적금액 (₩2,200,000)" isn't less than 0.
    const numbers = numbersOf(line);
    const figures = (numbers[0] ? numbers : findAmounts(line).map(({ value }) => value)).map(Math.abs);
    if (!isSum || IS_VAT.test(name) || !figures[0] || rows.some((row) => row.line === at)) return [];
    const isFoot = rows.some((row) => row.line < at);
    const { tableAt = 0 } = rows.findLast((row) => row.line < at) ?? {};
    return {
      ...{ line: at, figures },
      below: sumOf(rows, (row) => (isFoot && row.line > at ? amountOf(row) : 0)),
      above: sumOf(rows, (row) => ((row.tableAt ?? 0) < tableAt ? amountOf(row) : 0)),
    };
  });
}

const isPrinted = (totals: readonly PrintedTotal[], sum: number) =>
  totals.some(({ figures, below, above }) =>
    figures.some((figure) => isNear(figure + below, sum) || isNear(figure + below + above, sum)),
  ) ||
  isNear(
    sumOf(totals, ({ figures }) => sumOf(figures, (figure) => figure)),
    sum,
  );

/** Each table has its total, and nothing that of all: they may be offers to choose from. */
function areApart(
  totals: readonly PrintedTotal[],
  rows: readonly PastedRow[],
  sums: readonly number[],
): boolean {
  const tablesOf = (lines: readonly { line: number }[]) =>
    new Set(lines.map(({ line }) => rows.findLast((row) => row.line <= line)?.tableAt)).size;
  const isOfAll = totals.some(({ figures }) =>
    figures.some((figure) => sums.some((sum) => isNear(figure, sum))),
  );
  return !isOfAll && tablesOf(rows) > 1 && tablesOf(totals) === tablesOf(rows);
}

/** What the table's own figures contradict: its total, or where it prints none, a row's amount. */
function contradictionIn(
  text: string,
  rows: readonly PastedRow[],
  sums: readonly number[],
  areGross: boolean,
): string {
  const totals = totalsIn(text.split('\n'), rows);
  const last = totals.at(-1);
  // Prices that had to be parted from their VAT may come to a few won less.
  const isOff = areGross && !last?.figures.includes(sums[0]!);
  if (last && !isOff && sums.some((sum) => isPrinted(totals, sum)))
    return areApart(totals, rows, sums)
      ? '⚠️ 표마다 합계가 따로 있습니다. 여러 안 가운데 하나를 고르는 견적이면 나머지 품목은 지워 주세요.'
      : '';
  const printed = last && Math.max(...last.figures);
  const namesOf = (is: (row: PastedRow) => boolean | undefined) =>
    rows.flatMap((row) => (is(row) ? row.texts[0]! : [])).join(', ');
  const names = namesOf(({ isDoubtful }) => isDoubtful);
  const unsure = namesOf(({ isUnsure }) => isUnsure);
  const wholes = namesOf((row) => countOfParts(row, rows.slice(rows.indexOf(row) + 1)) > 1);
  const either = namesOf((row) => row.otherwise && !row.isDoubtful);
  return [
    printed &&
      `⚠️ 표의 합계는 ${formatWon(printed)}인데 붙여넣은 품목은 ${formatWon(sums[0]!)}입니다. 부가세 구분과 빠진 줄을 확인해 주세요.`,
    names && `⚠️ 수량 × 단가가 금액과 다른 줄은 표의 금액대로 넣었습니다: ${names}. 확인해 주세요.`,
    wholes && `⚠️ 아래 줄들을 더한 금액과 같은 줄이 있습니다: ${wholes}. 소계이면 지워 주세요.`,
    either &&
      `⚠️ 금액이 하나 값인지 전체 값인지 적혀 있지 않은 줄이 있습니다: ${either}. 품목 아래에서 확인해 주세요.`,
    unsure &&
      `⚠️ 숫자가 여러 개라 단가가 확실하지 않은 줄이 있습니다: ${unsure}. 머리글 줄까지 함께 복사하면 더 정확합니다.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** Without and with VAT. */
type KnownPrices = Partial<Record<'supply' | 'gross', number>> | undefined;

/** What one sum beside a quantity is for, where the books have the item at one of the two prices. */
function asKnown(row: PastedRow, pricesOf: (name: string) => KnownPrices): PastedRow {
  const { otherwise, ...read } = row;
  const { supply, gross } = (otherwise && pricesOf(row.texts[0]!)) || {};
  const isKnown = ({ unitPrice }: Price) => unitPrice === supply || unitPrice === gross;
  if (!otherwise || isKnown(row) === isKnown(otherwise)) return row;
  return isKnown(row) ? read : { ...read, ...otherwise };
}

/**
 * The rows as the quote's VAT mode needs them, whether that put the VAT into their prices, what is to be checked, and
 * the lines that no row was made of. `pricesOf` an item are those that the books have.
 */
export function pastedInQuote(
  pasted: string,
  vatMode: VatMode,
  pricesOf: (name: string) => KnownPrices = () => undefined,
) {
  const copied = withoutBargaining(pasted);
  const { text, openUnit } = readCopiedTable(copied);
  const { rows: found, leftOut, rivals, beside, openCounts, unclear, isCost, rooms } = readRows(copied);
  const read = found.map((row) => asKnown(row, pricesOf));
  const vatLine = lineOfVat(text, read);
  const takesVat = vatMode === 'inclusive' && vatLine !== undefined;
  // "합계 (VAT 포함)", where nothing adds it.
  const isAdded =
    vatLine !== undefined || findAmounts(text).some(({ value }) => isNear(value, sumOfRows(read) * 1.1));
  const areGross = !isAdded && findVat(text).some(({ mode }) => mode === 'inclusive');
  const inVatMode = (item: QuoteItem, { line, holdsVat: isGross }: PastedRow): QuoteItem => {
    const price = Number(item.unitPrice);
    const holdsVat = isGross || areGross || (vatLine !== undefined && line > vatLine);
    if (!holdsVat && vatLine === undefined) return item;
    const supplyPrice = supplyInQuote(price, holdsVat ? 'inclusive' : 'exclusive');
    return pricedInMode({ ...item, supplyPrice }, vatMode);
  };
  // "선택사항" may have only rows that are left out.
  const ofRows = new Set(read.map(({ line }) => rooms.get(line)));
  const inRoom = (row: PastedRow): QuoteItem => {
    const [item, room] = [asItem(row), rooms.get(row.line)];
    const isNamed = room && ofRows.has(room) && !item.name.includes(room);
    return isNamed ? { ...item, name: `[${room}] ${item.name}` } : item;
  };
  const rows = read.map((row) => {
    const { otherwise } = row;
    const other = otherwise && inVatMode(inRoom({ ...row, ...otherwise }), row);
    const texts = beside.filter(({ at }) => at === row.line);
    return withOtherReading(
      withTextsBeside(inVatMode(inRoom(row), row), texts),
      other && withTextsBeside(other, texts),
    );
  });
  const { grandTotal } = priceDocument({ items: rows, vatMode });
  const isSupplyPrinted = vatLine !== undefined || !MENTIONS_VAT.test(text);
  const sums = isSupplyPrinted ? [grandTotal, sumOfRows(read)] : [grandTotal];
  const doubts = [
    openUnit
      ? `⚠️ 표의 금액 단위가 ${openUnit}인데 품목은 적힌 숫자 그대로 넣었습니다. 단가를 확인해 주세요.`
      : contradictionIn(text, read, sums, areGross),
    rivals[0] &&
      `⚠️ 표에 가격이 여러 가지 있어 [${rivals[0]}] 열로 넣었습니다. 단가를 확인해 주세요. (다른 열: ${rivals.slice(1).join(', ')})`,
    openCounts.length &&
      `⚠️ 표에 금액이 없어 수량을 곱해서 넣었습니다: ${openCounts.join(' × ')}. 확인해 주세요.`,
    unclear,
    isCost && '⚠️ 표에 매입가나 원가만 있어 그 가격으로 넣었습니다. 고객에게 보일 단가로 고쳐 주세요.',
  ];
  const doubt = doubts.filter(Boolean).join(' ');
  return {
    ...{ rows, takesVat, doubt },
    leftOut: leftOut.map((row) => inVatMode(inRoom(row), row)),
  };
}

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

/** "목공사 1,500,000" stands above the rows that it is the sum of, without a price for one: how many they are. */
function countOfParts({ qty, unitPrice }: PastedRow, below: readonly PastedRow[]): number {
  let sum = 0;
  for (const [at, row] of (qty === 1 ? below : []).entries()) {
    sum += amountOf(row);
    if (isClose(sum, unitPrice)) return at + 1;
    if (sum > unitPrice) return 0;
  }
  return 0;
}

/** What stands below the last total of its table, which is right without it, may be an option. */
function withoutOptions(lines: readonly string[], { rows, leftOut, ...reading }: Reading): Reading {
  const last = totalsIn(lines, rows).at(-1);
  const tableAt = rows.findLast(({ line }) => last && line < last.line)?.tableAt;
  const isOption = (row: PastedRow) =>
    last !== undefined && row.line > last.line && row.tableAt === tableAt && amountOf(row) > 0;
  const sum = sumOfRows(rows.filter((row) => !isOption(row)));
  const isRight = last?.figures.some((figure) => isNear(figure, sum) || isNear(figure, sum * 1.1));
  const [options, others] = [rows.filter(isOption), rows.filter((row) => !isOption(row))];
  return isRight && options.length
    ? { ...reading, rows: others, leftOut: [...leftOut, ...options] }
    : { ...reading, rows, leftOut };
}

/** Where the rows don't come to the printed total, but do with one of them read otherwise, it is that. */
function fittedToTotal(lines: readonly string[], reading: Reading): Reading {
  const { rows, leftOut } = reading;
  const sumsOf = ({ rows }: Found) => {
    const vatLine = lineOfVat(lines.join('\n'), rows) ?? lines.length;
    const withVat = sumOf(rows, (row) => amountOf(row) * (row.holdsVat || row.line > vatLine ? 1 : 1.1));
    return [sumOfRows(rows), withVat];
  };
  const fits = (other: Found) => {
    const totals = totalsIn(lines, other.rows);
    return !totals[0] || sumsOf(other).some((sum) => isPrinted(totals, sum));
  };
  const settled = <F extends Found>(found: F): F =>
    totalsIn(lines, found.rows).length
      ? { ...found, rows: found.rows.map(({ otherwise: _, ...row }) => row) }
      : found;
  if (!rows.length || fits(reading)) return settled(reading);
  const sums = sumsOf(reading);
  const missing = totalsIn(lines, rows).flatMap(({ figures, below }) =>
    figures.flatMap((figure) => sums.map((sum) => Math.abs(figure + below - sum))),
  );
  const explains = (row: PastedRow) =>
    missing.some((sum) => [1, 1.1].some((factor) => isNear(Math.abs(amountOf(row)) * factor, sum)));
  const inOrder = (some: readonly PastedRow[]) => some.toSorted((a, b) => a.line - b.line);
  const move = (row: PastedRow, from: readonly PastedRow[], to: readonly PastedRow[]) =>
    [from.filter((other) => other !== row), inOrder([...to, row])] as const;
  const others: Found[] = [
    { rows: rows.map(({ otherwise, ...row }) => ({ ...row, ...otherwise })), leftOut },
    { rows: rows.filter((row, at) => !countOfParts(row, rows.slice(at + 1))), leftOut },
    { rows: inOrder([...rows, ...leftOut]), leftOut: [] },
    ...leftOut.filter(explains).map((row) => {
      const [rest, more] = move(row, leftOut, rows);
      return { rows: more, leftOut: rest };
    }),
    ...rows
      .filter((row) => amountOf(row) > 0 && explains(row))
      .map((row) => {
        const [rest, more] = move(row, rows, leftOut);
        return { rows: rest, leftOut: more };
      }),
  ];
  const other = others.find((found) => found.rows.length > 0 && fits(found));
  return { ...reading, ...(other && settled(other)) };
}

/** An amount without a name, which isn't the sum of the rows above it. */
function unnamedPrice(line: string, sum: number): TableRow | undefined {
  const unitPrice = Math.max(...numbersOf(line));
  const isSum = [sum, sum * 1.1, sum / 10].some((known) => isNear(known, unitPrice));
  return /\p{L}/u.test(line) || unitPrice < 1000 || isSum ? undefined : { texts: [''], qty: 1, unitPrice };
}

const inOneLine = (line: string) => cellsOf(line).filter(Boolean).join(' ');

let latest: { copied: string; reading: Reading } | undefined;
/** A paste asks for its rows, and then for what else the table says. */
function readRows(copied: string): Reading {
  if (latest?.copied !== copied) latest = { copied, reading: readTable(copied) };
  return latest.reading;
}

/** Where the amount can't be divided, the number of pieces is only told. */
function rowOfGood(good: Good, { holdsVat }: ReadTable, isWithoutHead: boolean): PastedRow {
  const { at: line, name, spec, note, unit, qty, amount, contradicting: listed } = good;
  const texts = [name, spec, note];
  const fits = (price: number) => Math.abs(qty * price - amount) <= (Number.isInteger(qty) ? 0.5 : 3);
  // A sticker may cost 12.5 won, but nothing costs 33,333.3333.
  const unitPrice = [wholeWon(good.unitPrice), wholeWon(good.unitPrice * 10) / 10].find(fits);
  const whole =
    unitPrice === undefined
      ? { texts: [...texts, unit ? `${qty}${unit}` : `수량 ${qty}`], qty: 1, unitPrice: amount }
      : { texts, unit, qty, unitPrice };
  if (good.isVague && qty > 1) {
    const ofAll = { texts, unit, qty, unitPrice: good.unitPrice / qty };
    const [likelier, otherwise] = good.isLikelyTotal ? [ofAll, whole] : [whole, ofAll];
    return { line, holdsVat, ...likelier, otherwise };
  }
  if (listed === undefined) {
    // "간판 8m 280만원" says how long it is.
    const isOpen = isWithoutHead && !good.isPriced && qty !== 1 && measureOf(unit) !== 'm';
    return {
      line,
      holdsVat,
      ...whole,
      ...(isOpen && { otherwise: { texts, unit, qty, unitPrice: amount } }),
    };
  }
  const byPrice = { texts, unit, qty, unitPrice: listed };
  // "(300,000)" is an option beside the total, or less than 0.
  const [likelier, otherwise] = amount < 0 && listed > 0 ? [byPrice, whole] : [whole, byPrice];
  return { line, holdsVat, isDoubtful: true, ...likelier, otherwise };
}

/** The headings are those of a list that has none, by what stands in its columns. */
function findTables(rows: readonly string[][]): {
  tables: readonly ReadTable[];
  headings: readonly Heading[];
} {
  const tables = withoutCovers(readTables(rows));
  if (tables.length || rows.every((row) => row.length < 3)) return { tables, headings: [] };
  const { table, headings } = readWithoutHead(rows);
  return { tables: table ? [table] : [], headings };
}

/** The rows of the tables, or of a list whose figures don't multiply out, and what else may be one. */
function findRows(
  lines: readonly string[],
  tables: readonly ReadTable[],
  listed: readonly Heading[],
  isWithoutHead: boolean,
): Found {
  const leftOver = (line: number, headings: readonly Heading[] = []) => {
    // "품 | 수 | 금" is a head, too.
    if (!line && !numbersOf(lines[line]!).length) return [];
    const left = readLeftOver(cellsOf(lines[line]!), headings);
    return left && !isInstalment(left.texts[0]!) ? [{ ...left, line }] : [];
  };
  const chargeOf = ({ charge, head }: ReadTable, isCharged: boolean): PastedRow[] =>
    charge?.isCharged === isCharged
      ? [{ line: charge.at, tableAt: head.at, texts: [charge.name], qty: 1, unitPrice: charge.amount }]
      : [];
  const rowsOf = (goods: readonly Good[], table: ReadTable) =>
    goods.map((good) => ({
      ...rowOfGood(good, table, isWithoutHead),
      ...{ tableAt: table.head.at, isUnsure: good.isUncounted },
    }));
  if (tables.length)
    return {
      rows: tables.flatMap((table) => [...rowsOf(table.goods, table), ...chargeOf(table, true)]),
      leftOut: tables.flatMap((table) => [
        ...rowsOf(table.offers, table),
        ...table.unread.flatMap(({ at }) => leftOver(at, table.head.headings)),
        ...chargeOf(table, false),
      ]),
    };
  const isNumbered = areNumbered(lines.map(cellsOf));
  const rows = lines.map((text) => readRow(cellsOf(text), listed, isNumbered));
  return {
    rows: rows.flatMap((row, line) => (row ? { ...row, line } : [])),
    leftOut: rows.flatMap((row, line) => (row ? [] : leftOver(line))),
  };
}

const byLine = (rows: readonly PastedRow[]) => {
  const lines = groupBy(rows, ({ line }) => line);
  return (line: number) => lines.get(line) ?? [];
};

function readTable(copied: string): Reading {
  if (isScattered(copied)) return readTable('');
  const { text: inCells, isWithoutHead } = readCopiedTable(copied);
  const lines = inCells.split('\n');
  const { tables, headings } = findTables(lines.map(cellsOf));
  const found = findRows(lines, tables, headings, isWithoutHead);
  const isSchedule = lines.filter((line) => cellsOf(line).some(isInstalment)).length > 1;
  const [rowsAt, leftOutAt] = [byLine(found.rows), byLine(found.leftOut)];
  const rows: PastedRow[] = [];
  const leftOut: PastedRow[] = [];
  const notes = new Map<number, string>();
  let sum = 0;
  const take = (row: PastedRow) => {
    const [name] = row.texts as [string];
    const priced = { ...row, unitPrice: signedPrice(name, row.unitPrice) };
    const isPart = isInstalment(name) && (isSchedule || rows.some(({ texts }) => !isInstalment(texts[0]!)));
    if (!tables.length && (isPart || isSumSoFar(name, amountOf(priced), sum, rows.length))) return;
    rows.push(priced);
    sum += amountOf(priced);
  };
  for (const [line, text] of lines.entries()) {
    // Above it stand the customer, the day and the total.
    if (line < (tables[0]?.head.at ?? 0)) {
      if (text.trim()) notes.set(line, inOneLine(text));
      continue;
    }
    const discount = discountTo(lines, line, sum);
    if (discount) {
      if (amountOf(discount)) take(discount);
      continue;
    }
    const unnamed = rowsAt(line).length ? undefined : unnamedPrice(text, sum);
    // "= 33만원 (부가세 별도)"
    const isSum = ({ texts: [name = ''], unitPrice }: PastedRow) =>
      isNear(unitPrice, sum) && !/\p{L}/u.test(wordsLeft(name, readText(name)));
    const left = unnamed ? [{ ...unnamed, line }] : leftOutAt(line).filter((row) => !isSum(row));
    for (const row of rowsAt(line)) take(row);
    leftOut.push(...left);
    if (!rowsAt(line).length && !left.length && isNote(cellsOf(text))) notes.set(line, inOneLine(text));
  }
  const isProven =
    tables.length > 0 &&
    tables.every((table) => table.isProven && table.head.at >= 0) &&
    !found.rows.some(({ isDoubtful }) => isDoubtful);
  const rivals = tables.find((table) => table.rivals.length)?.rivals ?? [];
  const beside = [
    ...tables.flatMap((table) => table.beside),
    ...rows.flatMap(({ line, unused = [] }) => unused.map((text) => ({ at: line, column: '', text }))),
  ];
  const isCost = tables.some((table) => table.isCost);
  const openCounts = tables.flatMap((table) => table.openCounts);
  // The head of a message is our own.
  const hasCells = copied.includes('\t');
  const doubts = tables.flatMap((table) =>
    saysUnclear(table, hasCells || (isWithoutHead && table.head.at >= 0)),
  );
  const lost = isWithoutHead ? piecesLost(copied, [...rows, ...leftOut]) : [];
  if (lost.length) doubts.push(`⚠️ 품목에 넣지 못한 수량이 있습니다: ${lost.join(', ')}. 확인해 주세요.`);
  // "전부 105만" is none of the goods.
  const sums = isWithoutHead ? rows.filter((row, at) => countOfParts(row, rows.slice(0, at)) > 1) : [];
  if (sums.length)
    doubts.push(
      `⚠️ 위 줄들을 더한 금액과 같은 줄이 있습니다: ${sums.map(({ texts }) => texts[0]).join(', ')}. 합계이면 지워 주세요.`,
    );
  const marks = new Set(rows.map(({ unused = [] }) => unused.find(isMark) ?? ''));
  if (marks.size > 1) doubts.push(saysMarked([...marks].find(Boolean)!));
  const unclear = [...new Set(doubts)].join(' ');
  const reading = {
    ...{ rows, leftOut, notes: [], rivals, isProven, isCost, openCounts, unclear, beside },
    rooms: new Map(),
  };
  const fitted = fittedToTotal(lines, withoutOptions(lines, reading));
  const { rooms, headings: ofRooms } = roomsOf({
    lines: lines.map(cellsOf),
    rows: new Map([...fitted.rows, ...fitted.leftOut].map(({ line, texts }) => [line, texts[0]!])),
    isHead: (line) => tables.some(({ head }) => line >= head.at && line < head.end),
    isPlain: isWithoutHead,
  });
  return { ...fitted, rooms, notes: [...notes].flatMap(([line, note]) => (ofRooms.has(line) ? [] : note)) };
}

/** The second text is the spec, if it is no day. A unit may stand in the spec's column, too: "㎡". */
function asItem({ texts: [name = '', second = '', ...rest], unit, qty, unitPrice }: TableRow): QuoteItem {
  const spec = isDay(second, 1) ? '' : second;
  return {
    name: withoutDash(name),
    spec: joinSpec(spec, unit),
    qty,
    unitPrice,
    note: (spec ? rest : [second, ...rest]).filter(Boolean).join(' '),
  };
}

export const readPastedItems = (text: string): QuoteItem[] => readRows(text).rows.map(asItem);

/** Only of tables with a head, whose own sums say what their columns are and contradict no row. */
export const readProvenItems = (text: string): QuoteItem[] =>
  readRows(text).isProven ? readPastedItems(text) : [];

/**
 * A table that was typed or pasted into the quote's memo, whose sum nobody reads there: how many rows it has, and what
 * remains of the memo without them.
 */
export function tableInMemo(memo: string, vatMode: VatMode): { count: number; notes: string } | undefined {
  if (!memo.includes('\n') || priceInMemo(memo, vatMode)) return undefined;
  const { rows, notes } = readRows(withoutBargaining(memo));
  return rows.length > 1 ? { count: rows.length, notes: notes.join('\n') } : undefined;
}
