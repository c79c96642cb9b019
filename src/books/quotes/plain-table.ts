/** A price list that was copied without its cells, from a PDF or a messenger: "채널간판 3000x600 2 450,000 900,000". */

import { hasSum } from '../../korean/money/amounts';
import { readMoneyField } from '../../korean/money/money';
import { PERSON } from '../../korean/trade-words';
import { COUNTER } from '../../korean/units';
import { findProduct } from '../tables/arithmetic';
import { isClose, productAt } from '../tables/cells';
import { isHeadCell, readHeading } from '../tables/headings';
import { findHeads } from '../tables/heads';
import { isSomebody } from '../tables/without-head';

/** What a list is given for its cells. */
const COLUMNS = ['품명', '규격', '수량', '단가', '금액', '', '비고'];

const UNIT = new RegExp(`^${COUNTER}$`, 'i');
const FIGURE = new RegExp(String.raw`^([-−△▲(₩]*\d[\d,.]*)(?:${COUNTER})?(?:\/${COUNTER})?\)?$`, 'i');
/** A size, a thickness or a model, behind the name. */
const IS_SPEC = /\d/;
const BULLET = /^\s*(?:[-–•·*▪■□○●]\s+|\d{1,3}[.)]?\s+(?=\D|\d+[x×*]\d))/;

interface Figure {
  /** Its place among the line's words. */
  at: number;
  value: number;
  /** It has a unit of money or a thousands separator. */
  isMoney: boolean;
}

function figureIn(word: string, at: number): Figure[] {
  const [, digits] = FIGURE.exec(word) ?? [];
  if (digits) return [{ at, value: Number(digits.replace(/[^\d.]/g, '')), isMoney: /,\d{3}/.test(digits) }];
  const value = /\d/.test(word) ? readMoneyField(word) : undefined;
  return value ? [{ at, value: Math.abs(value), isMoney: true }] : [];
}

/** Quantity, price and amount, in which order the first two may stand. */
function productOf(figures: readonly Figure[]): readonly [Figure, Figure, Figure] | undefined {
  const at = productAt(figures.map(({ value }) => value));
  if (at < 0) return undefined;
  const [a, b, amount] = figures.slice(at) as [Figure, Figure, Figure];
  return a.value <= b.value ? [a, b, amount] : [b, a, amount];
}

interface Line {
  words: string[];
  figures: Figure[];
  /** Those that follow one another, as the cells of a row do: a size in the name isn't among them. */
  cells: Figure[];
}

const REMARK = /^\s*[※☞]/;
const SHARE = /^\d+(?:\.\d+)?%$/;

function readLine(typed: string): Line {
  const line = typed.replace(BULLET, '').replace(/(\d[십백천만억]*)\s+원/g, '$1원');
  const words = line.split(/\s+/).filter((word) => word && !/^[x×*@=:/|]$/.test(word));
  const figures = words.flatMap(figureIn);
  const cells = words.flatMap((word, at) =>
    SHARE.test(word) ? { at, value: Number.parseFloat(word) / 100, isMoney: false } : figureIn(word, at),
  );
  const start = cells.findLastIndex(({ at }, of) =>
    words.slice((cells[of - 1]?.at ?? -1) + 1, at).some((word) => !UNIT.test(word)),
  );
  return { words, figures, cells: cells.slice(Math.max(0, start)) };
}

/** Quantity, price and amount of a row, as the columns have them. */
type Layout = (line: Line) => string[] | undefined;

/** Of rows with as many figures as most have, more than a quantity, a price and an amount. */
function layoutOf(lines: readonly Line[]): Layout | undefined {
  const lengths = lines.map(({ cells }) => cells.length).filter((length) => length > 3);
  const length = lengths.toSorted((a, b) => a - b)[lengths.length >> 1];
  const rows = lines.filter(({ cells }) => cells.length === length);
  if (!length) return undefined;
  const { product } = findProduct(
    Array.from({ length }, (_, at) => ({
      ...{ ...readHeading(''), at, sums: [] },
      values: rows.map(({ cells }) => cells[at]!.value),
    })),
  );
  if (!product) return undefined;
  const { counts, price, amount, sizes, less } = product;
  return ({ words, cells }) => {
    if (cells.length !== length) return undefined;
    const wordAt = ({ at }: { at: number }) => words[cells[at]!.at]!;
    const qty =
      counts.length > 1
        ? `${counts.reduce((all, { at }) => all * cells[at]!.value, 1)}`
        : counts.map(wordAt)[0];
    return [qty ?? '', sizes.length || less ? '' : wordAt(price), wordAt(amount)];
  };
}

/** Behind a row's price, and in front of it: what may be the firm's own. */
const isOwn = (word: string, hasOwn: boolean) =>
  /^\d[\d,]*,\d{3}$|%$/.test(word) || PERSON.test(word) || (hasOwn && isSomebody(word));

interface Head {
  /** The list says that a note stands behind the price. */
  isNoted: boolean;
  /** It names suppliers, or who does the work. */
  hasOwn: boolean;
}

/** The cells of one line; nothing where it names no price. */
function cellsIn(line: Line, layout: Layout | undefined, { isNoted, hasOwn }: Head): string[] | undefined {
  const { words, figures, cells } = line;
  const found = layout?.(line);
  const product = found ? undefined : productOf(figures);
  // "운반비 50,000 5,000": what follows is its VAT.
  const beforeVat = figures.find(
    ({ value }, of) => value && isClose(figures[of + 1]?.value ?? 0, value / 10),
  );
  const amount = found
    ? cells.at(-1)
    : (product?.[2] ?? beforeVat ?? figures.findLast(({ isMoney }) => isMoney));
  if (!amount) return undefined;
  const count = figures.find(({ at }) => at === amount.at - 1 && !words[at]!.match(/^\d+$/));
  const [qty, price] = product ?? [count?.isMoney ? undefined : count, undefined];
  const others = figures.filter(({ at, isMoney }) => !product && !found && isMoney && at < amount.at);
  const first = found
    ? cells[0]!.at
    : Math.min(...[qty, price, amount, ...others].flatMap((figure) => figure?.at ?? []));
  const inside = words.slice(first, amount.at).filter((word) => !figureIn(word, 0)[0] && !SHARE.test(word));
  // "간판 150만 썬팅 40만" are two.
  if (!inside.every((word) => UNIT.test(word))) return undefined;
  const between = inside[0] ?? '';
  const isForAll = (word: string) => !isOwn(word, hasOwn);
  const inFront = words.slice(0, first);
  const behind = words.slice(amount.at + 1);
  const own = [...inFront, ...behind].filter((word) => !isForAll(word));
  const notes = behind.filter(isForAll).join(' ');
  const named = inFront.filter(isForAll);
  const unit = named.length > 1 && UNIT.test(named.at(-1)!) ? named.pop()! : between;
  const spec = named.length > 1 && IS_SPEC.test(named.at(-1)!) ? named.pop()! : '';
  const wordOf = (figure: Figure | undefined) => (figure ? words[figure.at]! : '');
  const [pieces = '', ...sums] = found ?? [wordOf(qty), wordOf(price), wordOf(amount)];
  return [
    named.join(' ').replace(/[:：]$/, ''),
    spec,
    pieces && `${pieces}${unit}`,
    ...sums,
    ...(isNoted ? [own.join(' '), notes] : [[...own, notes].join(' ').trim(), '']),
    ...others.map(wordOf),
  ];
}

/** Forms spread short words: "품 명", "금 액". */
const wordsOfHead = (line: string) =>
  line
    .trim()
    .replace(/(?<!\S)([가-힣])\s+([가-힣])(?=\s|$)/g, '$1$2')
    .split(/\s+/);

function isHead(line: string): boolean {
  const words = wordsOfHead(line);
  const known = words.filter((word) => readHeading(word).role !== 'unknown');
  return (
    words.filter(isHeadCell).length > 1 ||
    (known.length * 1.5 > words.length && findHeads([words]).length > 0)
  );
}

function readHead(line: string): Head {
  const roles = wordsOfHead(line).map((word) => readHeading(word).role);
  return { isNoted: roles.includes('note'), hasOwn: roles.includes('internal') };
}

/** The same with tabs between the cells, when at least two of its lines have a price. */
export function withCells(text: string): string {
  if (text.includes('\t') || !text.includes('\n')) return text;
  const lines = text.split(/\r?\n/).flatMap((line) => {
    // "간판 150만, 썬팅 40만"
    const parts = line.split(/(?<=\d[십백천만억]*원?)\s*[,+]\s+/);
    return parts.every(hasSum) ? parts : line;
  });
  if (!lines.some(hasSum)) return text;
  const read = lines.map((line) => (/\d/.test(line) && !REMARK.test(line) ? readLine(line) : undefined));
  const layout = layoutOf(read.flatMap((line) => line ?? []));
  const heads = new Set(lines.filter(isHead));
  const [headLine] = heads;
  // Without a head, so many figures in each row are the firm's own sheet.
  const head = headLine ? readHead(headLine) : { isNoted: false, hasOwn: layout !== undefined };
  const isPriced = (line: Line, at: number) =>
    hasSum(lines[at]!) || layout?.(line) !== undefined || (headLine && productOf(line.figures) !== undefined);
  const priced = read.map((line, at) =>
    line && isPriced(line, at) ? cellsIn(line, layout, head) : undefined,
  );
  if (priced.filter(Boolean).length < (headLine ? 1 : 2)) return text;
  const rows = lines.flatMap((line, at) => (heads.has(line) ? [] : (priced[at]?.join('\t') ?? line)));
  const first = rows.findIndex((row) => row.includes('\t'));
  return rows.toSpliced(first, 0, COLUMNS.join('\t')).join('\n');
}
