/** Finds where the tables of a sheet begin. */
import { plainText } from '../../core/values/text';
import { readCell } from './cells';
import { type Heading, type Role, readHeading } from './headings';

export type Cell = string | number;
export type Row = readonly Cell[];

export interface Head {
  /**
   * The row of the headings, or -1 for rows that were copied without any.
   */
  at: number;
  /** The first row below it. */
  end: number;
  /**
   * By column, so that a heading and the cells of its goods share an index. Rows may be longer
   * than this list.
   */
  headings: readonly Heading[];
}

/**
 * `figureIn` reads no figure under these, so a number in such a column can't become a price or a
 * quantity.
 */
export const TEXTS: readonly Role[] = ['name', 'group', 'spec', 'unit', 'number', 'note', 'code', 'day'];
const FIGURES: readonly Role[] = ['price', 'amount', 'money', 'fee', 'charge', 'count'];
const isFigure = (cell: Cell) => typeof cell === 'number' || readCell(cell).number !== undefined;
const holdsFigure = (row: Row) => row.some((cell) => cell !== '' && isFigure(cell));

const countOf = (headings: readonly Heading[], roles: readonly Role[]) =>
  headings.filter(({ role }) => roles.includes(role)).length;

/** "내역 | 금액", but neither "합계금액 | 일금 오만원정" nor "품명: 간판". */
function areHeadings(headings: readonly Heading[]): boolean {
  // "내역 | 금액" passes with one text and one figure. An empty list fails all four conditions, which
  // `headAt` relies on when there is no second row.
  const [texts, figures] = [countOf(headings, TEXTS), countOf(headings, FIGURES)];
  const isNamed = headings.some(({ role, text }) => role === 'name' && text.length < 8);
  const isPriced = countOf(headings, ['price']) > 0 && countOf(headings, ['amount']) > 0;
  return (
    (texts > 0 && figures > 0) ||
    isPriced ||
    figures > 2 ||
    (isNamed && headings.filter(({ text }) => text).length > 2)
  );
}

/** Under "재료비" and "합계", which span two columns each, a second row says which is the price and which the amount. */
function withSecondRow(top: Row, below: Row): Heading[] {
  const words = below.map(plainText);
  const named = words.filter(Boolean).map(readHeading);
  // A row of goods must not be swallowed as headings, so one figure, or one word that no column of
  // figures would have, rules it out.
  if (
    named.length < 2 ||
    countOf(named, [...FIGURES, 'vat', 'size', 'internal', 'rate']) < named.length ||
    holdsFigure(below)
  )
    return [];
  let group = '';
  return Array.from({ length: Math.max(top.length, words.length) }, (_, at) => {
    const [above, own] = [plainText(top[at]), words[at] ?? ''];
    // The group carries on over the blanks of its span: "재료비 | (blank)" above "단가 | 금액" gives "재료비
    // 단가" and "재료비 금액". A column that is blank in both rows ends it.
    group = above || (own ? group : '');
    const isSize = readHeading(own).role === 'size';
    // Sizes are matched from the start of a heading, so a group in front of "가로" would hide its
    // role.
    return readHeading(isSize ? own : own ? `${group} ${own}` : above);
  });
}

/** "Task | Hours | Total": of words alone, where the rows below have figures under each heading for one. */
function isAboveFigures(row: Row, headings: readonly Heading[], below: readonly Row[]): boolean {
  const figures = headings.flatMap(({ role }, at) => (FIGURES.includes(role) ? at : []));
  // A single digit in the row makes it no head here, as this test has less to go by than the
  // names.
  const isWords = row.every((cell) => cell === '' || /^[^\d]*\p{L}[^\d]*$/u.test(plainText(cell)));
  return (
    isWords &&
    row.filter((cell) => cell !== '').length > 2 &&
    figures.length > 0 &&
    below.length > 1 &&
    below.every((goods) => figures.every((column) => isFigure(goods[column] ?? '')))
  );
}

function headAt(rows: readonly Row[], at: number): Head[] {
  const row = rows[at]!;
  if (row.filter((cell) => cell !== '').length < 2) return [];
  const own = row.map((cell) => readHeading(plainText(cell)));
  // Tried only if the upper row names a text column. Otherwise, or if the two rows together make
  // no head, the row's own headings count.
  const twofold = countOf(own, TEXTS) ? withSecondRow(row, rows[at + 1] ?? []) : [];
  const headings = areHeadings(twofold) ? twofold : own;
  const isHead = areHeadings(headings) || isAboveFigures(row, own, rows.slice(at + 1, at + 3));
  if (!isHead || holdsFigure(row)) return [];
  // The second row belongs to the head, so the goods start one row later.
  return [{ at, end: headings === twofold ? at + 2 : at + 1, headings }];
}

export function findHeads(rows: readonly Row[]): Head[] {
  const heads: Head[] = [];
  // Rows that the head before has taken are skipped, or its second row could be found again as a
  // head.
  for (const at of rows.keys()) if (at >= (heads.at(-1)?.end ?? 0)) heads.push(...headAt(rows, at));
  return heads;
}
