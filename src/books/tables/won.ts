/** A sheet's money in won, whatever unit its heads or a note above them name. */
import { formatAmount } from '../../core/values/money';
import { plainText } from '../../core/values/text';
import { currencyOfHeading, foreignSumIn, notedCurrency, withoutCurrency } from '../../korean/money/currency';
import { MONEY_UNIT, notedUnit, wonIn } from '../../korean/money/printed-unit';
import { sumOf } from '../rules/amounts';
import { subsetsOf } from './arithmetic';
import { readCell } from './cells';
import { COST_RANK, type Heading, PRICE_ROLES, type Role } from './headings';
import { type Cell, findHeads, type Head, type Row } from './heads';

const UNIT_ABOVE = new RegExp(`(?:^|[\\t\\n])\\s*[([]\\s*${MONEY_UNIT}\\s*[)\\]]`);
const MONEY: readonly Role[] = ['price', 'amount', 'money', 'fee', 'charge', 'vat', 'discount', 'balance'];
const NUMBER = /^(\(?[-₩\s]*)(\d[\d,]*(?:\.\d+)?)(\s*\)?)$/;

/** What one is worth in each column: a head may say "단가(원)" beside "금액(천원)", and a note above it "단위: 천원". */
function wonOfColumns(headings: readonly Heading[], noted: number): number[] {
  const columns: number[] = [];
  for (const [at, { text, role }] of headings.entries()) {
    const [, own, unit = ''] = /((백만|천|만)?\s*원)(?![가-힣])/.exec(text) ?? [];
    // A head that spans several columns stands in the first.
    const ofFirst = text ? 1 : (columns[at - 1] ?? 1);
    columns.push(own ? wonIn(unit) : MONEY.includes(role) ? noted : ofFirst);
  }
  return columns;
}

function inWon(cell: Cell, worth: number): Cell {
  if (typeof cell === 'number') return cell * worth;
  const [, before, digits, after] = NUMBER.exec(cell.trim()) ?? [];
  return digits ? before + formatAmount(Number(digits.replaceAll(',', '')) * worth) + after : cell;
}

const textOf = (rows: readonly Row[]) => rows.map((row) => row.map(plainText).join('\t')).join('\n');

const bare = (cell: Cell) => (typeof cell === 'string' ? withoutCurrency(cell) : cell);
const figureIn = (cell: Cell | undefined) =>
  typeof cell === 'number' ? cell : (readCell(plainText(bare(cell ?? ''))).number ?? Number.NaN);

export interface MoneyInWon {
  rows: readonly Row[];
  /** The unit that is named without saying of which column, or of whole won that were typed under it. */
  openUnit: string;
  /** Its prices are in no won: "USD". */
  currency: string;
}

interface Figures {
  /** Of each column; NaN where a cell has none. */
  values: readonly (readonly number[])[];
  /** Whether one is the price of a piece and the other the amount: then both are in the same unit. */
  areOfOneUnit(a: number, b: number): boolean;
  /** Whether these add up to it, as material and labour do. */
  areParts(parts: readonly number[], whole: number): boolean;
}

const MOST_COUNTS = 8;
const MOST_PARTS = 6;

function figuresUnder(headings: readonly Heading[], goods: readonly Row[]): Figures {
  const values = headings.map((_, at) => goods.map((row) => figureIn(row[at])));
  const isCount = ({ role }: Heading, at: number) =>
    ['count', 'measure', 'size', 'base'].includes(role) && values[at]!.some((value) => value);
  const countsAt = headings.flatMap((heading, at) => (isCount(heading, at) ? at : [])).slice(0, MOST_COUNTS);
  const isProduct = (whole: number, part: number, count?: number) => {
    const known = goods.flatMap((_, row) => {
      const sum = values[whole]![row]!;
      const product = values[part]![row]! * (count === undefined ? 1 : values[count]![row]!);
      return sum && product ? Math.abs(product - sum) * 100 <= Math.abs(sum) : [];
    });
    return known.length > 0 && known.every(Boolean);
  };
  const areOfOneUnit = (a: number, b: number) =>
    [undefined, ...countsAt.filter((at) => at !== a && at !== b)].some(
      (count) => isProduct(a, b, count) || isProduct(b, a, count),
    );
  const areParts = (parts: readonly number[], whole: number) =>
    parts.length > 1 &&
    goods.every((_, row) => {
      const [sum, ofParts] = [values[whole]![row] || 0, sumOf(parts, (at) => values[at]![row] || 0)];
      return Math.abs(ofParts - sum) * 100 <= Math.abs(sum);
    });
  return { values, areOfOneUnit, areParts };
}

/** A price in dollars says nothing beside one in won. What a heading doesn't say, the sums do. */
function currenciesOf(goods: readonly Row[], headings: readonly Heading[], noted: string): string[] {
  const { values, areOfOneUnit } = figuresUnder(headings, goods);
  const isOpen = headings.map(({ role, text }) => MONEY.includes(role) && !/원|₩|KRW/i.test(text));
  const inCells = (at: number) =>
    goods
      .map((row, line) => (Number.isNaN(values[at]![line]) ? '' : foreignSumIn(plainText(row[at]))))
      .find(Boolean);
  const named = headings.map(
    ({ text }, at) => currencyOfHeading(text) || inCells(at) || (isOpen[at] ? noted : ''),
  );
  return named.map((own, at) => {
    const other = isOpen[at] && !own && named.findIndex((found, of) => found && areOfOneUnit(at, of));
    return own || (typeof other === 'number' && named[other]) || '';
  });
}

function withoutForeignMoney(rows: readonly Row[], heads: readonly Head[]): Omit<MoneyInWon, 'openUnit'> {
  const text = textOf(rows);
  if (!foreignSumIn(text) && !currencyOfHeading(text)) return { rows, currency: '' };
  const noted = notedCurrency(text);
  let currency = heads.length ? '' : foreignSumIn(text);
  const changed = currency ? rows.map((row) => row.map(bare)) : [...rows];
  for (const [at, { end, headings }] of heads.entries()) {
    const goods = rows.slice(end, heads[at + 1]?.at);
    const foreign = currenciesOf(goods, headings, noted);
    const isInWon = headings.some(
      ({ role }, column) =>
        !foreign[column] &&
        ['price', 'amount', 'money'].includes(role) &&
        goods.some((row) => figureIn(row[column])),
    );
    if (!isInWon) currency ||= foreign.find(Boolean) ?? '';
    for (const [line, row] of goods.entries())
      changed[end + line] = row.map((cell, column) => (foreign[column] ? (isInWon ? '' : bare(cell)) : cell));
  }
  return { rows: changed, currency };
}

/**
 * Under "단위: 천원" a column is in thousands where its heading names money, or the sums tie it to one whose does.
 * Nothing where that leaves no price, and other columns with figures may be it.
 */
function wonUnderNote(
  goods: readonly Row[],
  headings: readonly Heading[],
  noted: number,
): number[] | undefined {
  const worths = wonOfColumns(headings, noted);
  if (noted === 1) return worths;
  const { values, areOfOneUnit, areParts } = figuresUnder(headings, goods);
  const columnsWith = (isIt: (heading: Heading) => boolean) =>
    headings.flatMap((heading, at) => (isIt(heading) && values[at]!.some((value) => value) ? at : []));
  const money = columnsWith(({ role }) => MONEY.includes(role));
  const unknown = columnsWith(({ role, text }) => role === 'unknown' && text !== '');
  const partsOf = (whole: number) =>
    subsetsOf([...unknown, ...money].filter((at) => at !== whole).slice(0, MOST_PARTS)).filter((parts) =>
      areParts(parts, whole),
    );
  const parts = new Set(money.flatMap(partsOf).flat());
  const tied = unknown.filter((at) => parts.has(at) || money.some((other) => areOfOneUnit(at, other)));
  for (const at of tied) worths[at] = noted;
  const hasPrice =
    columnsWith(({ role, rank }) => PRICE_ROLES.includes(role) && rank !== COST_RANK).length > 0;
  return hasPrice || tied.length === unknown.length ? worths : undefined;
}

export function withMoneyInWon(typed: readonly Row[]): MoneyInWon {
  const heads = findHeads(typed);
  const [first] = heads;
  const { rows, currency } = withoutForeignMoney(typed, heads);
  const noted =
    notedUnit(textOf(rows)) || (UNIT_ABOVE.exec(textOf(rows.slice(0, first?.at ?? 0)))?.[1] ?? '');
  if (!first) return { rows, currency, openUnit: noted && `${noted}원` };
  const columns = heads.map(({ end, headings }, at) =>
    wonUnderNote(rows.slice(end, heads[at + 1]?.at), headings, wonIn(noted)),
  );
  if (columns.every((worths) => worths?.every((worth) => worth === 1)))
    return { rows, currency, openUnit: '' };
  const scaled = rows.map((row, at) => {
    const worths = columns[heads.findLastIndex(({ end }) => end <= at)];
    return row.map((cell, column) => ((worths?.[column] ?? 1) > 1 ? inWon(cell, worths![column]!) : cell));
  });
  const isTyped = scaled.flat().some((cell) => /^\d{10,}$|\d,\d{3},\d{3},\d{3}/.test(plainText(cell)));
  const inHead = new RegExp(MONEY_UNIT).exec(textOf(rows.slice(first.at, first.end)))?.[1];
  return isTyped || columns.includes(undefined)
    ? { rows, currency, openUnit: `${noted || inHead}원` }
    : { rows: scaled, currency, openUnit: '' };
}
