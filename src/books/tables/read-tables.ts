/** Reads the goods of a sheet's tables, whoever wrote them and whatever their columns are called. */
import type { PricedLine } from '../../core/types';
import { plainText } from '../../core/values/text';
import { findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { findSizes } from '../../korean/sizes';
import { isTrait } from '../../korean/trade-words';
import { sumOf } from '../rules/amounts';
import { type Column, priceIn, type Reading, solveTable } from './arithmetic';
import {
  countIn,
  isClose,
  isDay,
  isGoods,
  isInstalment,
  isPart,
  isRowNumber,
  isSumRow,
  isSumSoFar,
  LEAST_PRICE,
  readCell,
  withoutDash,
} from './cells';
import { withFormulas } from './formulas';
import {
  ANY_NAME,
  COST_RANK,
  countsWork,
  type Heading,
  OWN_NAME,
  PRICE_ROLES,
  type Role,
  readHeading,
  speaksOfCosts,
  VAGUE_NAME,
} from './headings';
import { type Cell, findHeads, type Head, type Row, TEXTS } from './heads';
import { withMergedNames } from './merged-names';
import { unexplainedBy } from './unexplained';
import { headingsWithout, IS_CODE, isSomebody } from './without-head';

export interface Good extends PricedLine {
  /** Its row on the sheet. */
  at: number;
  unit: string;
  /** What one costs: the amount, divided, where a size or a discount stands between them. */
  unitPrice: number;
  amount: number;
  /** The price that is printed beside an amount which contradicts it, and holds. */
  contradicting?: number | undefined;
  /** It has an amount alone. */
  isBare: boolean;
  /** Only its amount was read: "4 / 50,000" under "수량/단가" may be anything. */
  isUncounted: boolean;
  /** The price of one is printed. */
  isPriced: boolean;
  /** Its price is what one of several people or days comes to. */
  isShared: boolean;
  /** "수량 | 가격" doesn't say whether that is for one or for all. */
  isVague: boolean;
  /** "견적가" is rather for all, "공급가" for one. */
  isLikelyTotal: boolean;
}

export interface TextBeside {
  /** The row on the sheet. */
  at: number;
  /** Its heading, if it has one. */
  column: string;
  text: string;
  /** It may name the goods, too. */
  isName?: boolean;
}

export interface ReadTable {
  head: Head;
  goods: Good[];
  /** The same as the first of them, at what other firms ask. */
  offers: readonly Good[];
  /** Rows that name something, and no figure under a heading for one. */
  unread: readonly Pick<Good, 'at' | 'name'>[];
  /** Whether the sums, or headings that leave no choice, say which column is the price. */
  isProven: boolean;
  /** The headings of the columns that may be the price. */
  rivals: readonly string[];
  holdsVat: boolean;
  /** It has no other prices than what the firm pays. */
  isCost: boolean;
  /** Several quantities, of which no amount says whether they multiply. */
  openCounts: readonly string[];
  /** Headings over figures that may be the price or the quantity as well, as the table's sums don't decide. */
  unexplained: readonly string[];
  /** The heading over its prices. */
  pricedBy: string;
  /** What may be meant for the customer or for the firm alone, and is in no row. */
  beside: readonly TextBeside[];
  /** Whether its heading, or nothing beside it, says that the names are those of the goods. */
  isNamed: boolean;
  /** The heading over marks in some of the rows, which may say what is ordered. */
  markedBy: string;
  /** What a column of delivery charges comes to, and whether the table's sums hold it. */
  charge?: { at: number; name: string; amount: number; isCharged: boolean } | undefined;
  /** What is left of it are overheads, or the sums of tables that weren't read. */
  isCover?: boolean;
}

const DITTO = /^(?:[〃″"'`]+|''|상동|동상|위와\s?같음)$/;

function figureIn(cell: Cell | undefined, role: Role): number {
  if (!cell && cell !== 0) return Number.NaN;
  if (TEXTS.includes(role)) return Number.NaN;
  if (typeof cell === 'number') return cell;
  const [, percent] = /^-?([\d.]+)\s*%$/.exec(cell) ?? [];
  if (percent) return role === 'count' ? Number(percent) : Number(percent) / 100;
  const { number, pieces } = readCell(cell);
  if (role !== 'count' && role !== 'measure' && role !== 'base') return number ?? Number.NaN;
  return pieces ?? number ?? (countIn(cell).qty || Number.NaN);
}

/** "우진아크릴 발주" as a note says who makes it. */
function isInternal(column: number, row: Row, headings: readonly Heading[]): boolean {
  const text = plainText(row[column]);
  const isNamed = ({ role }: Heading, at: number) =>
    role === 'internal' && /\p{L}{2}/u.test(plainText(row[at])) && text.includes(plainText(row[at]));
  const isNote = headings[column]!.role === 'note';
  return speaksOfCosts(text) || (isNote && (text.split(/\s+/).some(isSomebody) || headings.some(isNamed)));
}

/** What customers may read of the wanted columns. */
const textsIn = (row: Row, headings: readonly Heading[], wanted: (heading: Heading, at: number) => boolean) =>
  headings.flatMap((heading, at) => {
    const text = wanted(heading, at) ? plainText(row[at]) : '';
    return text && !isInternal(at, row, headings) ? text : [];
  });

function nameColumnOf(headings: readonly Heading[], rows: readonly Row[]): number {
  const wordsUnder = (column: number) =>
    rows.map((row) => plainText(row[column])).filter((text) => /\p{L}{2}/u.test(text) && !isSumRow(text));
  const isText = (column: number) => wordsUnder(column).length > 0;
  // "Item" may stand above the numbers of the rows.
  const named = headings
    .filter(({ role }, at) => role === 'name' && (!rows.length || isText(at)))
    .sort((a, b) => a.order - b.order);
  const best = named[0] ?? headings.find(({ role }) => role === 'group');
  const at = best ? headings.indexOf(best) : -1;
  // "업소명" may name whom the goods are for.
  const isMostly = (column: number, is: (text: string) => boolean) =>
    areMostly(
      rows.map((row) => plainText(row[column])).filter((text) => text && !isSumRow(text)),
      is,
    );
  const goodsAt = headings.findIndex(
    ({ role }, column) =>
      (role === 'unknown' || role === 'group' || (!best && role === 'note')) && isMostly(column, isGoods),
  );
  if (goodsAt >= 0 && (!best || best.role === 'group' || isMostly(at, isSomebody))) return goodsAt;
  const isPlace = best?.role === 'group' && !/^공/.test(best.text);
  if (best && best.order !== VAGUE_NAME && !isPlace) return at;
  const [kinds, rowsOfKind] = [new Set(wordsUnder(at)).size, wordsUnder(at).length];
  // Several goods may be of one kind.
  const isBetter = (column: number) =>
    isPlace || isMostly(column, isGoods) || kinds < rowsOfKind || rowsOfKind < wordsUnder(column).length;
  const mayName = ({ role }: Heading, column: number) =>
    column > at &&
    (role === 'unknown' || (!best && role === 'spec')) &&
    wordsUnder(column).length >= rowsOfKind &&
    isBetter(column);
  const others = headings.flatMap((heading, column) => (mayName(heading, column) ? column : []));
  const other = others.find((column) => !isMostly(column, isSomebody)) ?? others[0] ?? -1;
  const found = Math.max(at, other);
  // "적요" stands above the goods of an account.
  return found < 0 ? headings.findIndex(({ role }, column) => role === 'note' && isText(column)) : found;
}

/**
 * A name may span the rows below it, which have figures of their own, and the columns in front of it: then it stands
 * under whatever heading these have.
 */
function nameIn(
  row: Row,
  headings: readonly Heading[],
  nameAt: number,
  above: string,
  isShared: boolean,
): string {
  const own = plainText(row[nameAt]).replace(/\s+/g, ' ');
  if (DITTO.test(own)) return above;
  const isName = (text: string, at: number) => /\p{L}/u.test(text) && !isRowNumber(text) && !isDay(text, at);
  const textsUnder = (isWanted: (role: Role) => boolean) =>
    row.slice(0, nameAt).map((cell, at) => (isWanted(headings[at]!.role) ? plainText(cell) : ''));
  const inFront = textsUnder((role) => role === 'number').findLast(isName);
  // "인건비 | 2인 1일"
  const kind = textsUnder((role) => role === 'name' || role === 'group').findLast(isName);
  if (own && kind && !/\p{L}{2}/u.test(own)) return `${kind} ${own}`;
  // "간판 | 전면 5m" under "구분 | 내용"
  const { role, order } = headings[nameAt] ?? {};
  const named = row.find((cell, at) => at < nameAt && headings[at]!.order === VAGUE_NAME && cell !== '');
  if (own && named && role === 'name' && order !== OWN_NAME && !isGoods(own))
    return `${plainText(named)} ${own}`;
  if (own || inFront) return own || inFront!;
  if (isShared && above) return above;
  return textsUnder((role) => !['code', 'internal', 'day'].includes(role)).findLast(isName) ?? '';
}

/** What one heading calls goods may be their price under another. */
const isPrice = (cell: Cell | undefined) => (readCell(plainText(cell)).number ?? 0) >= LEAST_PRICE;

const HAS_SIZE = /\d\s*[x×*]\s*\d/i;

/** Only what a heading calls a spec, besides sizes under any heading: whatever else a row says may be the firm's own. */
function specIn(row: Row, headings: readonly Heading[], nameAt: number, counts: readonly Column[]): string {
  const specs = textsIn(
    row,
    headings,
    ({ role }, at) =>
      (role === 'spec' && at !== nameAt) || (role === 'name' && at > nameAt && !isPrice(row[at])),
  );
  const unnamed = textsIn(row, headings, ({ role }, at) => role === 'unknown' && at !== nameAt).filter(
    (text) => HAS_SIZE.test(text),
  );
  const sizes = textsIn(row, headings, ({ role }) => role === 'size').join('×');
  const factors = counts.filter(({ at }) => plainText(row[at]));
  // A price list says how many its price is for.
  const bases = factors.length ? [] : textsIn(row, headings, ({ role }) => role === 'base');
  const areFactors = factors.length > 1 && factors.some(({ at }) => plainText(row[at]) !== '1');
  const counted = factors.map(({ text, at }) => `${text} ${plainText(row[at])}`.trim()).join(' × ');
  const said = specs.length ? specs : unnamed;
  return [...said, sizes, ...bases.map((base) => `${base} 기준`), areFactors && counted]
    .filter(Boolean)
    .join(' ');
}

interface Line {
  at: number;
  row: Row;
  name: string;
}

function linesOf(rows: readonly Row[], { end, headings }: Head, last: number, nameAt: number) {
  const lines: Line[] = [];
  const unread: Line[] = [];
  const sums: Row[] = [];
  const hasFigure = (row: Row, ...roles: Role[]) =>
    headings.some(({ role }, at) => roles.includes(role) && figureIn(row[at], role));
  for (let at = end; at < last; at++) {
    const row = rows[at]!;
    const isCounted = hasFigure(row, 'count');
    const hasSpec = textsIn(row, headings, ({ role }) => role === 'spec').length > 0;
    const isPriced = hasFigure(row, 'price') && hasFigure(row, 'amount', 'unknown');
    const isShared = hasFigure(row, 'price', 'money', 'fee', 'unknown')
      ? isPriced || isCounted || hasSpec
      : hasFigure(row, 'amount') && isCounted && hasSpec;
    const above = lines.at(-1)?.name ?? '';
    const name = nameIn(row, headings, nameAt, above, isShared);
    const first = row.map(plainText).find((text) => /\p{L}{2}/u.test(text)) ?? '';
    const label = name === above ? first : name || first;
    if (isSumRow(label)) {
      sums.push(row);
      continue;
    }
    const isGood = hasFigure(row, ...PRICE_ROLES, 'count', 'unknown');
    if (isGood && isPart(name)) {
      const whole = unread.at(-1)?.name ?? '';
      lines.push({ at, row, name: `${isPart(whole) ? '' : whole} ${withoutDash(name)}`.trim() });
    } else if (name) (isGood ? lines : unread).push({ at, row, name });
    else if (first && hasFigure(row, ...PRICE_ROLES)) unread.push({ at, row, name: first });
  }
  return { lines, unread, sums };
}

function textsOf({ row, name }: Line, headings: readonly Heading[], nameAt: number, { counts }: Reading) {
  const under = (...roles: Role[]) =>
    textsIn(row, headings, ({ role }, at) => roles.includes(role) && at !== nameAt);
  const counted = under('count').map((text) => countIn(text).measure);
  return {
    spec: specIn(row, headings, nameAt, counts),
    unit: under('unit')[0] ?? counted.find(Boolean) ?? '',
    note: under('group', 'note')
      .filter((text) => text !== name)
      .join(' '),
  };
}

type Priced = ReturnType<typeof textsOf> & ReturnType<typeof priceIn>;
/** "일반관리비 5%" is one sum, and not 5 pieces. */
const withoutShare = (good: Priced): Priced =>
  good.unit === '%'
    ? { ...good, unit: '', note: `${good.note} ${good.qty}%`.trim(), qty: 1, unitPrice: good.amount }
    : good;

/** What isn't in the rows, as nobody says that it is for customers. */
function textsBeside(lines: readonly Line[], headings: readonly Heading[], nameAt: number): TextBeside[] {
  const isLeft = (text: string) => /\p{L}{2}/u.test(text) && !HAS_SIZE.test(text) && !findVat(text).length;
  return lines.flatMap(({ at, row }) =>
    headings.flatMap(({ role, text: column }, place) => {
      const text = plainText(row[place]);
      const isOpen =
        role === 'unknown' || ((role === 'spec' || role === 'note') && isInternal(place, row, headings));
      return place !== nameAt && isOpen && isLeft(text) ? { at, column, text } : [];
    }),
  );
}

const areMostly = (texts: readonly string[], is: (text: string) => boolean) =>
  texts.filter(is).length * 2 > texts.length;

/** Else what stands beside them may be the goods, and these their maker or place. */
function areNamed(goods: readonly Good[], beside: readonly TextBeside[], { role, order }: Heading): boolean {
  const names = goods.map(({ name }) => name);
  const goodsIn = (texts: readonly string[]) =>
    texts.filter((text) => isGoods(text) && !isSomebody(text)).length;
  const textsIn = (column: string) => beside.flatMap((other) => (other.column === column ? other.text : []));
  const most = Math.max(...beside.map(({ column }) => goodsIn(textsIn(column))));
  const isOwnName = role === 'name' && order !== ANY_NAME;
  if (most > goodsIn(names) || (!isOwnName && most * 2 > names.length)) return false;
  const isOther = (name: string) => isSomebody(name) || IS_CODE.test(name);
  return areMostly(names, isGoods) || (new Set(names).size === names.length && !areMostly(names, isOther));
}

/** ●, O, x */
export const isMark = (text: string) => /^[^\p{L}\d\s]$|^[ovx]$/iu.test(text);

/** "선택 ●" in some of the rows. */
function markColumnIn(lines: readonly Line[], headings: readonly Heading[]): string {
  const at = headings.findIndex(({ role }, place) => {
    const texts = lines.map(({ row }) => plainText(row[place]));
    const areMarks = texts.some(isMark) && texts.every((text) => !text || isMark(text));
    return role === 'unknown' && areMarks && new Set(texts).size > 1;
  });
  return headings[at]?.text || plainText(lines.find(({ row }) => row[at])?.row[at]);
}

/** Neither how the price is to be paid nor what the overheads are reckoned from. */
function soldIn(goods: readonly Good[]): Good[] {
  const sold: Good[] = [];
  for (const good of goods) {
    const { name, amount, isBare } = good;
    const above = sumOf(sold, (other) => other.amount);
    const isSum = isInstalment(name) || isSumSoFar(name, amount, above, sold.length);
    if (!isBare || !sold.length || !isSum) sold.push(good);
  }
  return sold;
}

const isUnreadFigure =
  (cells: Row, row: number) =>
  ({ role, at, values }: Column) =>
    (role === 'count' || role === 'price') && Number.isNaN(values[row]) && /\d/.test(plainText(cells[at]));

/** "1 현수막", "2 배너": number and name share a cell. */
function withoutNumbers(lines: readonly Line[]): readonly Line[] {
  const numbered = lines.map(({ name }) => /^(\d{1,3})[.)]?\s+(?=\D)/.exec(name));
  const first = Number(numbered[0]?.[1]);
  const areNumbers = numbered.every((found, at) => Number(found?.[1]) === first + at);
  return areNumbers && (first === 1 || lines.length > 1)
    ? lines.map((line, at) => ({ ...line, name: line.name.slice(numbered[at]![0].length) }))
    : lines;
}

/** 20260302 */
const IS_DAY_NUMBER = /^20\d\d(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])$/;

/** Rows may go on behind the last heading. "장비" ends like a fee, but holds words. */
const withAllColumns = (headings: readonly Heading[], rows: readonly Row[]) =>
  Array.from({ length: Math.max(headings.length, ...rows.map(({ length }) => length)) }, (_, at): Heading => {
    const heading = headings[at] ?? readHeading('');
    const cells = rows.map((row) => plainText(row[at])).filter(Boolean);
    const are = (is: (cell: string) => boolean) => cells.length > 0 && cells.every(is);
    const as = (role: Role): Heading => ({ ...heading, role });
    const isWords = (cell: string) => /^[^\d]*\p{L}{2}/u.test(cell) && !readCell(cell).pieces;
    if ((PRICE_ROLES.includes(heading.role) || heading.role === 'count') && are(isWords))
      return as('unknown');
    // "구성비"
    if (PRICE_ROLES.includes(heading.role) && are((cell) => cell.endsWith('%'))) return as('rate');
    // "요율" may be in won.
    if (heading.role === 'rate' && are((cell) => (readCell(cell).number ?? 0) >= LEAST_PRICE))
      return as('unknown');
    return heading.role === 'unknown' && are((cell) => IS_DAY_NUMBER.test(cell)) ? as('day') : heading;
  });

/** Beside the goods "벤더명" may name anybody, and sizes are theirs whatever stands above them. */
function besideName(heading: Heading, cells: readonly string[]): Heading {
  if (heading.order === ANY_NAME) return { ...heading, role: 'unknown' };
  const isSpec =
    heading.role === 'unknown' &&
    cells.length > 0 &&
    // "20260305-41000012-a1" is no paper size.
    cells.every((cell) => findSizes(cell).length > 0 && !/\d{5}/.test(cell));
  return isSpec ? { ...heading, role: 'spec' } : heading;
}

/** Each row has the same goods at the price of another firm, or in another make: the customer takes one of them. */
function areOffers(goods: readonly Good[], lines: readonly Line[], headings: readonly Heading[]): boolean {
  const areSame = (of: (good: Good) => unknown) => new Set(goods.map(of)).size === 1;
  const differ = (values: readonly unknown[]) => new Set(values).size === values.length;
  const prices = goods.map(({ unitPrice }) => unitPrice);
  if (goods.length < 2 || !differ(prices)) return false;
  if (goods.every(({ name, qty }) => qty === 1 && name.split(/\s+/).every(isTrait))) return true;
  return (
    areSame(({ name, spec, qty }) => [name, spec, qty].join()) &&
    Math.max(...prices) < Math.min(...prices) * 2 &&
    headings.some(({ role }, at) => role === 'internal' && differ(lines.map(({ row }) => plainText(row[at]))))
  );
}

const isPartOfPrice = ({ row }: Pick<Line, 'row'>) => row.some((cell) => isInstalment(plainText(cell)));

/** "15,000 per 10 m" gives the amount of 50 m where that is what the sums say. */
function solveWithBase(columns: readonly Column[], printed: readonly number[]) {
  const base = columns.find(({ role }) => role === 'base');
  const ofOne = columns.map((column) =>
    base && column.role === 'price'
      ? { ...column, values: column.values.map((value, row) => value / (base.values[row] || 1)) }
      : column,
  );
  const solved = base && solveTable(ofOne, printed);
  return solved?.reading.isProven && solved.reading.fits.some(Boolean)
    ? solved
    : solveTable(columns, printed);
}

function readTable(
  typed: readonly Row[],
  typedHead: Head,
  last: number,
  printed: readonly number[],
): ReadTable {
  const { rows: inFactors, head: given } = withFormulas(typed, typedHead, last);
  const found = inFactors.slice(given.end, last);
  const all = withAllColumns(given.headings, found);
  const nameAt = nameColumnOf(all, found);
  const rows = withMergedNames(inFactors, given.end, last, all, nameAt);
  const below = rows.slice(given.end, last);
  const headings = all.map((heading, at) => {
    const cells = below.map((row) => plainText(row[at])).filter(Boolean);
    // "가맹점" may be where it was bought.
    const namesFirms = heading.role === 'group' && cells.filter(isSomebody).length * 2 >= cells.length;
    if (at !== nameAt && namesFirms && cells.length) return { ...heading, role: 'unknown' as const };
    return at > nameAt ? besideName(heading, cells) : heading;
  });
  const head = { ...given, headings };
  const { lines: numbered, unread, sums } = linesOf(rows, head, last, nameAt);
  const lines = withoutNumbers(numbered);
  const columnsIn = headings.map((heading, at): Column => {
    const valueIn = (row: Row) => figureIn(row[at], heading.role);
    return { ...heading, at, values: lines.map(({ row }) => valueIn(row)), sums: sums.map(valueIn) };
  });
  const solved = solveWithBase(columnsIn, printed);
  const { reading, columns, charge, isCharged = false } = solved;
  const { price, amount, rivals, vat } = reading;
  const isVague = !amount && price !== undefined && price.role !== 'price' && !rivals.length;
  // A price list has prices of what nobody has ordered.
  const used = [amount ?? price, ...reading.counts].flatMap((column) => column ?? []);
  const isUnordered = (row: number) => used.length > 1 && used.every(({ values }) => values[row] === 0);
  const isRead = (_: unknown, row: number) =>
    !used.length || (!isUnordered(row) && used.some(({ values }) => !Number.isNaN(values[row]!)));
  const priced = lines.map(
    (line, row): Good => ({
      ...{ at: line.at, name: line.name },
      ...withoutShare({ ...textsOf(line, headings, nameAt, reading), ...priceIn(reading, columns, row) }),
      contradicting: reading.fits[row] === false ? price?.values[row] : undefined,
      isPriced: Boolean(price?.values[row]),
      isShared:
        !price?.values[row] &&
        reading.counts.some(({ text, values }) => countsWork(text) && values[row]! > 1),
      isVague: isVague && !readCell(plainText(line.row[price!.at])).isOfEach,
      isLikelyTotal: price?.role !== 'money' || !/(?<!견적)가$/.test(price.text),
      isUncounted: !price?.values[row] && columns.some(isUnreadFigure(line.row, row)),
      isBare: !columns.some(
        (column) => (column.role === 'count' || (column === price && !isVague)) && column.values[row],
      ),
    }),
  );
  const goods = priced.filter(isRead);
  const isSchedule = rows.slice(head.end, last).filter((row) => isPartOfPrice({ row })).length > 1;
  const isInSchedule = ({ isBare, at }: Good) => isSchedule && isBare && isPartOfPrice({ row: rows[at]! });
  const sold = soldIn(goods.filter((good) => !isInSchedule(good)));
  const isChoice = areOffers(sold, lines, headings);
  const unexplained = unexplainedBy(solved, columnsIn).flatMap(
    ({ at, text }) => (at > nameAt && !isInstalment(text) && text) || [],
  );
  const beside = textsBeside(lines, headings, nameAt);
  const markedBy = markColumnIn(lines, headings);
  const areNames = sold.every(({ name }) => /\p{L}/u.test(name));
  const isNamed = areNames && (!beside.length || areNamed(sold, beside, headings[nameAt] ?? readHeading('')));
  return {
    ...{ head: typedHead, unread: [...unread, ...lines.filter((line, row) => !isRead(line, row))] },
    goods: isChoice ? sold.slice(0, 1) : sold,
    offers: isChoice ? sold.slice(1) : [],
    isProven: reading.isProven && !unexplained.length && !isChoice && isNamed && !markedBy,
    rivals: rivals.length ? [amount ?? price, ...rivals].flatMap((column) => column?.text ?? []) : [],
    holdsVat: vat === 1 && Boolean(price?.holdsVat || amount?.holdsVat),
    openCounts: (reading.openCounts ?? []).map(({ text }) => text),
    unexplained,
    pricedBy: (amount ?? price)?.text ?? '',
    isCost: (amount ?? price)?.rank === COST_RANK,
    ...{ isNamed, markedBy },
    beside: isNamed ? beside : beside.map((text) => ({ ...text, isName: true })),
    charge: charge && {
      at: lines.at(-1)!.at,
      name: charge.text.replace(/\s*[([].*/, ''),
      amount: sumOf(charge.values, (value) => value || 0),
      isCharged,
    },
  };
}

/** "품명 | 규격 | 단가 | 품명 | 규격 | 단가" are two tables side by side. */
function sideBySide({ headings, ...head }: Head): Head[] {
  const { text: first } = headings[nameColumnOf(headings, [])] ?? {};
  const starts = headings.flatMap(({ text, role }, at) => (role === 'name' && text === first ? at : []));
  if (starts.length < 2) return [{ ...head, headings }];
  const blank = { ...headings[0]!, text: '', role: 'internal' as const };
  return starts.map((start, side) => ({
    ...head,
    headings: headings.map((heading, at) =>
      (side && at < start) || at >= (starts[side + 1] ?? headings.length) ? blank : heading,
    ),
  }));
}

const figuresIn = (cell: Cell) =>
  typeof cell === 'number'
    ? [cell]
    : [readCell(cell).number ?? findAmounts(cell).map(({ value }) => value)].flat();

const saysCopy = (cell: Cell) => typeof cell === 'string' && /보관용/.test(cell);
const contentOf = ({ goods }: ReadTable) =>
  JSON.stringify(goods.map(({ name, qty, amount }) => [name, qty, amount]));

/** Money is read as it stands: see `withMoneyInWon`. */
export function readTables(rows: readonly Row[]): ReadTable[] {
  const heads = findHeads(rows);
  const printed = rows.slice(0, heads[0]?.at ?? 0).flatMap((row) => row.flatMap(figuresIn));
  const tables = heads.flatMap((head, at) =>
    sideBySide(head).map((side) => readTable(rows, side, heads[at + 1]?.at ?? rows.length, printed)),
  );
  // A statement is printed twice on its sheet: one for each side to keep.
  const contents = rows.some((row) => row.some(saysCopy)) ? tables.map(contentOf) : [];
  return tables.filter((_, at) => contents.indexOf(contents[at]!) === (contents.length ? at : -1));
}

/** Rows that were copied without their head; nothing where their figures don't say which column is the price. */
export function readWithoutHead(typed: readonly Row[]): { headings: readonly Heading[]; table?: ReadTable } {
  const width = Math.max(...typed.map(({ length }) => length));
  const blank = Array.from({ length: width }, () => readHeading(''));
  const { at, rows } = withFormulas(typed, { at: -1, end: 0, headings: blank }, typed.length);
  const { headings, isProven, rivals } = headingsWithout(rows);
  if (!isProven) return { headings: at < 0 ? headings : headings.toSpliced(at + 1, 2) };
  const table = readTable(rows, { at: -1, end: 0, headings }, rows.length, []);
  return { headings, table: rivals.length ? { ...table, isProven: false, rivals } : table };
}

/** A cover's rows are the sums of the tables behind it, besides the overheads. */
export function withoutCovers(tables: readonly ReadTable[]): ReadTable[] {
  const sums = tables.map(({ goods }) => sumOf(goods, ({ amount }) => amount));
  return tables.map((table, at) => {
    const least = table.goods.length > 1 ? 1 : 2;
    const behind = sums.filter((_, other) => other > at && tables[other]!.goods.length >= least);
    const isSum = ({ qty, amount }: Good) =>
      qty === 1 && behind.some((sum) => sum > 0 && isClose(sum, amount));
    const goods = table.goods.filter((good) => !isSum(good));
    const found = table.goods.length - goods.length;
    const isCover = found > 1 || (found > 0 && found >= goods.length);
    return isCover ? { ...table, goods, isCover } : table;
  });
}
