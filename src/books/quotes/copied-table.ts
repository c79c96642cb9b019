/** A table as spreadsheets copy it, and as its rows can be read: one line for each, its money in won. */

import { formatAmount } from '../../core/values/money';
import { MONEY_UNIT, notedUnit, wonIn } from '../../korean/money/printed-unit';
import { isHeadCell, isRowNumberHead, withCells } from './plain-table';
import { withGatheredRows } from './scattered-cells';

export const cellsOf = (line: string) => line.split('\t').map((cell) => cell.trim());

/** The line that names the columns, or -1. */
export const findHead = (lines: readonly string[]) =>
  lines.findIndex((line) => cellsOf(line).filter(isHeadCell).length > 1);

/** A cell of several lines stands in quotation marks, and its own are doubled. */
const onOneLine = (text: string) =>
  text.replace(/(?<=^|[\t\n])"((?:[^"\t]|"")*\n(?:[^"\t]|"")*)"(?=[\t\r\n]|$)/g, (_, cell: string) =>
    cell
      .trim()
      .replace(/\s*\n\s*/g, ' ')
      .replaceAll('""', '"'),
  );

const UNIT_ABOVE = new RegExp(`(?:^|[\\t\\n])\\s*[([]\\s*${MONEY_UNIT}\\s*[)\\]]`);
const MONEY_HEAD = /단\s*가|[금가총]\s*액|세\s*액|공\s*급\s*가|부\s*가\s*세|계$|비$/;
const NUMBER = /^(\(?[-₩\s]*)(\d[\d,]*(?:\.\d+)?)(\s*\)?)$/;

/** What one is worth in each column: a head may say "단가(원)" beside "금액(천원)", and a note above it "단위: 천원". */
function wonOfColumns(head: readonly string[], noted: number): number[] {
  const columns: number[] = [];
  for (const [at, cell] of head.entries()) {
    const [, own, unit = ''] = /((백만|천|만)?\s*원)\s*[)\]]?$/.exec(cell) ?? [];
    const isMoney = MONEY_HEAD.test(cell.replace(/\s*[([].*/, ''));
    // A head that spans several columns stands in the first.
    const ofFirst = cell ? 1 : (columns[at - 1] ?? 1);
    columns.push(own ? wonIn(unit) : isMoney ? noted : ofFirst);
  }
  return columns;
}

/**
 * The line with its cells under their heads. A word processor and a mail copy a merged cell as one, so that what stands
 * behind it moves to the left: "운반비" and its amount. The first cell with words is the wide one.
 */
function aligned(line: string, head: readonly string[]): string {
  const cells = cellsOf(line);
  const columns = head.findLastIndex(Boolean) + 1;
  // Rows are often numbered in a column without a head.
  const isNumbered = /^\d{1,3}$/.test(cells[0]!) && !isRowNumberHead(head[0]!);
  if (cells.length === columns + 1 && isNumbered) return cells.slice(1).join('\t');
  const wide = cells.findIndex((cell) => /\p{L}/u.test(cell));
  const isPriced = /^\D{0,3}\d[\d,]{2,}\D{0,3}$/.test(cells.findLast(Boolean) ?? '');
  if (cells.length < 2 || cells.length >= columns || wide < 0 || !isPriced) return line;
  return cells.toSpliced(wide + 1, 0, ...Array.from({ length: columns - cells.length }, () => '')).join('\t');
}

/** The text to read rows from, and the unit that it names without saying of which column. */
export function readCopiedTable(copied: string): { text: string; openUnit: string } {
  const typed = withCells(withGatheredRows(onOneLine(copied))).split(/\r?\n/);
  const headLine = findHead(typed);
  const head = cellsOf(typed[headLine] ?? '');
  const lines = typed.map((line, at) => (headLine >= 0 && at > headLine ? aligned(line, head) : line));
  const text = lines.join('\n');
  const above = lines.slice(0, Math.max(0, headLine)).join('\n');
  const unit = notedUnit(text) || (UNIT_ABOVE.exec(above)?.[1] ?? '');
  if (headLine < 0) return { text, openUnit: unit && `${unit}원` };
  const columns = wonOfColumns(head, wonIn(unit));
  const inWon = (line: string) =>
    line.split('\t').map((cell, at) => {
      const worth = columns[at] ?? 1;
      const [, before, digits, after] = (worth > 1 && NUMBER.exec(cell.trim())) || [];
      return digits ? before + formatAmount(Number(digits.replaceAll(',', '')) * worth) + after : cell;
    });
  if (columns.every((worth) => worth === 1)) return { text, openUnit: '' };
  const scaled = lines.map((line, at) => (at > headLine ? inWon(line).join('\t') : line)).join('\n');
  // The note of a template under which whole won were typed.
  const inHead = new RegExp(MONEY_UNIT).exec(lines[headLine]!)?.[1];
  if (/\d,\d{3},\d{3},\d{3}/.test(scaled)) return { text, openUnit: `${unit || inHead}원` };
  return { text: scaled, openUnit: '' };
}
