/** A table as spreadsheets copy it, and as its rows can be read: one line for each, its money in won. */

import { plainText } from '../../core/values/text';
import { readChatMessage } from '../../korean/chat-message';
import { foreignSumIn, withoutCurrency } from '../../korean/money/currency';
import { withFormsInRows } from '../tables/forms';
import type { Heading } from '../tables/headings';
import { findHeads } from '../tables/heads';
import { withMoneyInWon } from '../tables/won';
import { isOwnHead, withCells } from './plain-table';
import { withGatheredRows } from './scattered-cells';

export const cellsOf = (line: string) => line.split('\t').map((cell) => cell.trim());

/** A cell of several lines stands in quotation marks, and its own are doubled. */
const onOneLine = (text: string) =>
  text.replace(/(?<=^|[\t\n])"((?:[^"\t]|"")*\n(?:[^"\t]|"")*)"(?=[\t\r\n]|$)/g, (_, cell: string) =>
    cell
      .trim()
      .replace(/\s*\n\s*/g, ' ')
      .replaceAll('""', '"'),
  );

/** The rows as they were copied. */
export const cellsByLine = (copied: string) => onOneLine(copied).split(/\r?\n/).map(cellsOf);

/**
 * The line with its cells under their heads. A word processor and a mail copy a merged cell as one, so that what stands
 * behind it moves to the left: "운반비" and its amount. The first cell with words is the wide one.
 */
function aligned(cells: string[], head: readonly Heading[]): string[] {
  const columns = head.findLastIndex(({ text }) => text) + 1;
  // On a photographed page "1 교실 명판" stand in one cell.
  const [, number, first] =
    (head[0]!.role === 'number' &&
      cells.length < columns &&
      /^(\d{1,3})[.)]? +(\p{L}.*)$/u.exec(cells[0]!)) ||
    [];
  if (number && first) return aligned([number, first, ...cells.slice(1)], head);
  // Rows are often numbered in a column without a head.
  const isNumbered = /^\d{1,3}$/.test(cells[0]!) && head[0]!.role !== 'number';
  if (cells.length === columns + 1 && isNumbered) return cells.slice(1);
  const wide = cells.findIndex((cell) => /\p{L}/u.test(cell));
  const isPriced = /^\D{0,3}\d[\d,]{2,}\D{0,3}$/.test(cells.findLast(Boolean) ?? '');
  if (cells.length < 2 || cells.length >= columns || wide < 0 || !isPriced) return cells;
  return cells.toSpliced(wide + 1, 0, ...Array.from({ length: columns - cells.length }, () => ''));
}

interface CopiedTable {
  /** What rows are read from. */
  text: string;
  /** The unit that it names without saying of which column, or the currency of its prices. */
  openUnit: string;
  /** A message, say, whose columns only its words tell. */
  isWithoutHead: boolean;
}

/** Without who has written each message of a chat, and when, nor the marks of a quoted mail and of bold words. */
const withoutSenders = (copied: string) =>
  copied
    .replace(/^(?:>\s?)+|\*\*/gm, '')
    .replace(/^\S.*$/gm, (line) => readChatMessage(line.trim())?.text ?? line);

/** Where cells stand apart by several spaces, as many in the rows as in their head. */
function withSpacedCells(text: string): string {
  // Forms spread short words: "품  명".
  const solid = (line: string) => line.trim().replace(/(?<!\S)([가-힣])\s+([가-힣])(?=\s|$)/g, '$1$2');
  const rows = text.split('\n').map((line) => solid(line).split(/\s{2,}/));
  const [head] = findHeads(rows);
  const goods = rows.slice(head?.end).filter((row) => row.some((cell) => /\d/.test(cell)));
  const { length } = head?.headings ?? [];
  const areCells = length > 2 && goods.filter((row) => row.length === length).length * 2 >= goods.length;
  return areCells ? rows.map((row) => row.join('\t')).join('\n') : text;
}

export function readCopiedTable(chosen: string): CopiedTable {
  const copied = chosen.includes('\t') ? chosen : withSpacedCells(withoutSenders(chosen));
  const currency = copied.includes('\t') ? '' : foreignSumIn(copied);
  const inWords = onOneLine(copied);
  const gathered = withGatheredRows(currency ? withoutCurrency(inWords) : inWords);
  const rowsOf = (text: string) => text.split(/\r?\n/).map(cellsOf);
  const inForms = rowsOf(gathered);
  const inRows = withFormsInRows(inForms);
  const isOfForms = inRows !== inForms;
  const typed = isOfForms ? inRows.map((row) => row.map(plainText)) : rowsOf(withCells(gathered));
  const heads = findHeads(typed);
  const lines = typed.map((line, at) => {
    const head = heads.findLast(({ end }) => end <= at);
    return head ? aligned(line, head.headings) : line;
  });
  const inWon = withMoneyInWon(lines);
  const openUnit = currency || inWon.currency || inWon.openUnit;
  const isWithoutHead =
    !isOfForms && !copied.includes('\t') && !heads.some(({ at }) => !isOwnHead(typed[at]!, copied));
  return { text: inWon.rows.map((row) => row.join('\t')).join('\n'), openUnit, isWithoutHead };
}
