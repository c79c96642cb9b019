/** A price list that was copied without its cells, from a PDF or a messenger: "채널간판 3000x600 2 450,000 900,000". */

import { formatAmount } from '../../core/values/money';
import { findAmounts, hasSum } from '../../korean/money/amounts';
import { readMoneyField } from '../../korean/money/money';
import { PERSON } from '../../korean/trade-words';
import { COUNTER, measureOf, withKnownUnits } from '../../korean/units';
import { isClose, LEAST_PRICE, productAt } from '../tables/cells';
import { isHeadCell, readHeading } from '../tables/headings';
import { findHeads } from '../tables/heads';
import { underHead, withoutTheirHead, wordsOfHead } from './cells-in-lines';

/** What a list is given for its cells. */
const COLUMNS = ['품명', '규격', '수량', '단가', '금액'];
/** Whether a text without a head has got this one with its cells. */
export const isOwnHead = (cells: readonly string[], copied: string) =>
  cells.join() === COLUMNS.join() && !copied.replace(/\s/g, '').includes(COLUMNS.join(''));

const UNIT = new RegExp(`^${COUNTER}$`, 'i');
const FIGURE = new RegExp(
  String.raw`^([-−△▲(₩@]*\d[\d,.]*)(?:원(?=\/)|${COUNTER})?(?:\/${COUNTER})?\)?$`,
  'i',
);
/** A size, a thickness or a model, behind the name. */
const IS_SPEC = /\d/;
const BULLET = /^\s*(?:[-–•·*▪■□○●▶►▷◆◇★☆✔✓]\s+|\d{1,3}[.)]?\s+(?=\D|\d+[x×*]\d))/;

interface Figure {
  /** Its place among the line's words. */
  at: number;
  value: number;
  /** It has a unit of money or a thousands separator. */
  isMoney: boolean;
}

function figureIn(word: string, at: number): Figure[] {
  const [, digits] = FIGURE.exec(word) ?? [];
  const isMoney = /,\d{3}/.test(digits ?? '') || /^[₩@]\d{3,}원?$/.test(word);
  if (digits) return [{ at, value: Number(digits.replace(/[^\d.]/g, '')), isMoney }];
  const value = /\d/.test(word) ? readMoneyField(word.replace('@', '')) : undefined;
  return value ? [{ at, value: Math.abs(value), isMoney: true }] : [];
}

/** Quantity, price and amount, in which order the first two may stand: "1,000매 x 95원". */
function productOf({ words, figures }: Line): readonly [Figure, Figure, Figure] | undefined {
  const at = productAt(figures.map(({ value }) => value));
  if (at < 0) return undefined;
  const [a, b, amount] = figures.slice(at) as [Figure, Figure, Figure];
  const isPrice = ({ at: word }: Figure) => words[word]!.endsWith('원');
  const isPriceFirst = isPrice(a) === isPrice(b) ? a.value > b.value : isPrice(a);
  return isPriceFirst ? [b, a, amount] : [a, b, amount];
}

interface Line {
  words: string[];
  figures: Figure[];
  remark: string;
}

const REMARK = /^\s*[※☞]/;

/** "25만원 입니다" */
const ENDING = /^(?:입니다|이에요|예요|이고요?|이구요|원정|정도\S*)[.,!~]*$/;

/** 각 5만원, 개당 50,000: traders write "@50,000". */
const OF_EACH = /(?<!\S)(?:@|각각?|단가|[가-힣]{1,2}당)\s*(?=₩?\d)/;
/** "3개 5만원씩" says the same. */
const EACH_AT_END = /(?<!\S)(?=\d)(\S*(?:[백천만억원]|,\d{3}))씩(?!\S)/;

/** "4개*85,000=340,000" */
const GLUED = new RegExp(String.raw`((?:\d(${COUNTER})|,\d{3}원?))(?:[x×*=])(?=₩?\d)`, 'gi');
/** "8m x 0.9m" */
const SPACED_SIZE = /(\d(?:[mc]?m)?)\s*([x×*])\s*(?=\d[\d.]*(?:[mc]?m)?(?:\s|$))/gi;

/** "간판 50만원 (원가 30만)" */
const IN_BRACKETS = /\s*(\([^()]*[가-힣][^()]*\))\s*$/;

function readLine(typed: string): Line {
  const [, found = ''] = IN_BRACKETS.exec(typed) ?? [];
  const remark = hasSum(typed.replace(IN_BRACKETS, '')) ? found : '';
  const line = withKnownUnits(remark ? typed.replace(IN_BRACKETS, '') : typed)
    .replace(BULLET, '')
    .replace(GLUED, (said, figure: string, unit = '') =>
      said.endsWith('=') || measureOf(unit) !== 'm' ? `${figure} × ` : said,
    )
    .replace(OF_EACH, '@')
    .replace(EACH_AT_END, '@$1')
    .replace(SPACED_SIZE, '$1$2')
    .replace(/(\d[십백천만억]*)\s+원/g, '$1원');
  const words = line
    .split(/\s+/)
    .filter((word) => word && !/^(?:[x×*@=:/|→⇒–—]|[-=]+>|[.·…]{2,})$/.test(word) && !ENDING.test(word));
  return { words, figures: words.flatMap(figureIn), remark };
}

/** The cells of one line; nothing where it names no price. */
function cellsIn(line: Line): string[] | undefined {
  const { words, figures, remark } = line;
  const product = productOf(line);
  // "운반비 50,000 5,000": what follows is its VAT.
  const beforeVat = figures.find(
    ({ value }, of) => value >= LEAST_PRICE && isClose(figures[of + 1]?.value ?? 0, value / 10),
  );
  const amount = product?.[2] ?? beforeVat ?? figures.findLast(({ isMoney }) => isMoney);
  if (!amount) return undefined;
  const isOfEach = !product && words[amount.at]!.startsWith('@');
  const countAt = (place: number) => figures.find(({ at }) => at === place && !words[at]!.match(/^\d+$/));
  // "개당 9천원 10통"
  const countBehind = isOfEach ? countAt(amount.at + 1) : undefined;
  // "3장 현수막 12만원"
  const countInFront = amount.at > 1 ? countAt(0) : undefined;
  const count = countAt(amount.at - 1) ?? countBehind ?? countInFront;
  const isInFront = !product && count !== undefined && count === countInFront;
  const [qty, price] = product ?? [count?.isMoney ? undefined : count, undefined];
  const others = figures.filter(({ at, isMoney }) => !product && isMoney && at < amount.at);
  const first = Math.min(
    ...[isInFront ? undefined : qty, price, amount, ...others].flatMap((figure) => figure?.at ?? []),
  );
  const inside = words.slice(first, amount.at).filter((word) => !figureIn(word, 0)[0]);
  // "간판 150만 썬팅 40만" are two.
  if (!inside.every((word) => UNIT.test(word))) return undefined;
  const between = inside[0] ?? '';
  const named = words.slice(isInFront ? 1 : 0, first).filter((word) => !PERSON.test(word));
  const isCounted = qty !== undefined && /\D$/.test(words[qty.at]!);
  const isUnitInFront = !isCounted && named.length > 1 && UNIT.test(named.at(-1)!);
  const unit = isCounted ? '' : isUnitInFront ? named.pop()! : between;
  const spec = named.length > 1 && IS_SPEC.test(named.at(-1)!) ? named.pop()! : '';
  const wordOf = (figure: Figure | undefined) => (figure ? words[figure.at]!.replace('@', '') : '');
  return [
    named.join(' ').replace(/\s*[:：-]$/, ''),
    spec,
    qty ? `${wordOf(qty)}${unit}` : '',
    wordOf(isOfEach ? amount : price),
    isOfEach ? '' : wordOf(amount),
    [...words.slice(amount.at + (countBehind && count === countBehind ? 2 : 1)), remark].join(' ').trim(),
    ...others.map(wordOf),
  ];
}

function isHead(line: string): boolean {
  const words = wordsOfHead(line);
  const known = words.filter((word) => readHeading(word).role !== 'unknown');
  return (
    words.filter(isHeadCell).length > 1 ||
    (known.length * 1.5 > words.length && findHeads([words]).length > 0)
  );
}

/** Also "개당 45000". */
const hasPrice = (line: string) => hasSum(line) || findAmounts(line).some(({ per }) => per);

const inThousands = (digits: string) => formatAmount(Number(digits));

/** "품명: 간판 / 수량: 2 / 금액: 160,000" names its own columns. */
function labelledCells(line: string): Map<string, string> {
  const cells = new Map<string, string>();
  let label = '';
  for (const part of line.split(/\s*(?:[/|;]|,(?!\d))\s*/)) {
    const [, named, value = part] = /^([^:：]{1,10}?)\s*[:：]\s*(.*)$/.exec(part) ?? [];
    label = named ?? label;
    cells.set(label, [cells.get(label), value].filter(Boolean).join(' '));
  }
  return cells;
}

const HAS_LABELS = /[:：].*[:：]/;

/** Nothing where no line does. */
function withLabelsAbove(lines: readonly string[]): string[] | undefined {
  const found = lines.map((line) => labelledCells(HAS_LABELS.test(line) ? line.replace(BULLET, '') : ''));
  const first = found.findIndex((cells) => findHeads([[...cells.keys()]]).length > 0);
  if (first < 0) return undefined;
  const labels = [...found[first]!.keys()];
  const isRow = (cells: Map<string, string>) =>
    cells.size > 1 && [...cells.keys()].every((key) => labels.includes(key));
  const rows = lines.map((line, at) =>
    isRow(found[at]!) ? labels.map((label) => found[at]!.get(label) ?? '').join('\t') : line,
  );
  return rows.toSpliced(first, 0, labels.join('\t'));
}

/** The same with tabs between the cells, when at least two of its lines have a price. */
export function withCells(text: string): string {
  if (text.includes('\t')) return text;
  const copied = text.split(/\r?\n/);
  const labelled = withLabelsAbove(copied);
  if (labelled) return labelled.join('\n');
  if (copied.length < 2) return text;
  const inCells = underHead(copied) ?? withoutTheirHead(copied);
  if (inCells) return inCells.join('\n');
  // Who writes "2장 x 45000 = 90000" separates no thousands elsewhere either.
  const isBare = copied.some((line) => line.includes('=') && !hasSum(line) && productOf(readLine(line)));
  const typed = isBare ? copied.map((line) => line.replace(/(?<=\s)\d{4,8}$/, inThousands)) : copied;
  const lines = typed.flatMap((line) => {
    // "간판 150만, 썬팅 40만"
    const parts = line.split(/(?<=\d[십백천만억]*원?)\s*[,+]\s+/);
    return parts.every(hasSum) ? parts : line;
  });
  if (!lines.some(hasPrice)) return text;
  const read = lines.map((line) => (/\d/.test(line) && !REMARK.test(line) ? readLine(line) : undefined));
  const heads = new Set(lines.filter(isHead));
  // "2장 x 45000 = 90000" needs no separators.
  const isPriced = (line: Line, at: number) =>
    hasPrice(lines[at]!) || ((heads.size > 0 || lines[at]!.includes('=')) && productOf(line) !== undefined);
  const priced = read.map((line, at) => (line && isPriced(line, at) ? cellsIn(line) : undefined));
  if (priced.filter(Boolean).length < (heads.size ? 1 : 2)) return text;
  const rows = lines.flatMap((line, at) => (heads.has(line) ? [] : (priced[at]?.join('\t') ?? line)));
  // Above it stand greetings, but no price.
  const first = rows.findIndex((row) => row.includes('\t') || hasPrice(row));
  return rows.toSpliced(first, 0, COLUMNS.join('\t')).join('\n');
}
