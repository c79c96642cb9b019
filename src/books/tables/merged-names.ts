/** Names in several columns: "노무비" spans the rows of "직접노무비" and "간접노무비", as its heading spans both columns. */
import { plainText } from '../../core/values/text';
import { findSizes } from '../../korean/sizes';
import { isTrait } from '../../korean/trade-words';
import { IS_UNIT, isSumRow, readCell } from './cells';
import type { Heading } from './headings';
import type { Row } from './heads';

const isWordy = (text: string) =>
  /\p{L}{2}/u.test(text) && !isTrait(text) && !IS_UNIT.test(text) && !findSizes(text).length;

/** "노무비 | 간접노무비" needs no "노무비" before it, "현수막 | 양면 인쇄" does. */
const joined = (kind: string, own: string) =>
  !kind || own.includes(kind) || isSumRow(own) ? own : `${kind} ${own}`;

/**
 * The rows from `start` with the deepest of their names in the column of the first; as they were where no row would lose
 * its name otherwise. `headings` are theirs, of which the columns without a text belong to the name in front of them.
 */
export function withMergedNames(
  rows: readonly Row[],
  start: number,
  last: number,
  headings: readonly Heading[],
  nameAt: number,
): readonly Row[] {
  const [first] = headings.slice(nameAt);
  const behind = headings.findIndex(
    ({ text, order }, at) => at > nameAt && text !== '' && order !== first!.order,
  );
  const columns = headings.flatMap((_, at) => (at >= nameAt && (behind < 0 || at < behind) ? at : []));
  const textsIn = (row: Row) => columns.map((at) => plainText(row[at]).replace(/\s+/g, ' '));
  const isPriced = (row: Row) =>
    row.some((cell, at) => !columns.includes(at) && readCell(plainText(cell)).number);
  const isNameless = (row: Row) => {
    const [own, ...others] = textsIn(row);
    return !own && isPriced(row) && others.some((text) => isWordy(text) && !isSumRow(text));
  };
  if (nameAt < 0 || columns.length < 2 || !rows.slice(start, last).some(isNameless)) return rows;
  const path: string[] = [];
  return rows.map((row, line) => {
    const texts = textsIn(row);
    const deepest = texts.findLastIndex(Boolean);
    if (line < start || line >= last || deepest < 0) return row;
    path.length = Math.min(path.length, texts.findIndex(Boolean));
    for (const [level, text] of texts.entries()) if (text) path[level] = text;
    const isNamed = headings[columns[deepest]!]!.text !== '';
    const kind = isNamed ? '' : (path.slice(0, deepest).findLast(Boolean) ?? '');
    const name = joined(kind, texts[deepest]!);
    return row.map((cell, at) => (at === nameAt ? name : columns.includes(at) ? '' : cell));
  });
}
