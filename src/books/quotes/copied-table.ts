/** A table as spreadsheets copy it, and as its rows can be read: one line for each, its money in won. */

import { formatAmount } from '../../core/values/money';
import { MONEY_UNIT, notedUnit, wonIn } from '../../korean/printed-unit';

export const cellsOf = (line: string) => line.split('\t').map((cell) => cell.trim());

const HEAD = /^(?:품\s*[명목]|규\s*격|단\s*위|수\s*량|단\s*가|금\s*액|비\s*고)/;
/** The line that names the columns, or -1. */
export const findHead = (lines: readonly string[]) =>
  lines.findIndex((line) => cellsOf(line).filter((cell) => HEAD.test(cell)).length > 1);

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

/** The text to read rows from, and the unit that it names without saying of which column. */
export function readCopiedTable(copied: string): { text: string; openUnit: string } {
  const text = onOneLine(copied);
  const lines = text.split(/\r?\n/);
  const headLine = findHead(lines);
  const above = lines.slice(0, Math.max(0, headLine)).join('\n');
  const unit = notedUnit(text) || (UNIT_ABOVE.exec(above)?.[1] ?? '');
  if (headLine < 0) return { text, openUnit: unit && `${unit}원` };
  const columns = wonOfColumns(cellsOf(lines[headLine]!), wonIn(unit));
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
