/** A price list that was copied without its cells, from a PDF or a messenger: "채널간판 3000x600 2 450,000 900,000". */

import { hasSum } from '../../korean/amounts';
import { COUNTER } from '../../korean/units';

const NUMBER = String.raw`[-−△▲(₩]*\d[\d,.]*\s?(?:[천백만억]*\s?원?|${COUNTER})(?:\/${COUNTER})?\)?`;
const HEAD = /^(?:품\s*[명목]|규\s*격|단\s*위|[수물]\s*량|단\s*가|금\s*액|비\s*고)/;
const ROW_NUMBER = /^(?:no\.?|번\s*호|[순연]\s*번)$/i;
export const isRowNumberHead = (cell: string) => ROW_NUMBER.test(cell);
/** Names a column. */
export const isHeadCell = (cell: string) => HEAD.test(cell);

const SIZE = String.raw`\d[\d.,]*[x×*]\d\S*`;
/** The numbers at the end of a line, with the units and signs between them, and a remark behind at least two. */
const PRICED = new RegExp(
  String.raw`^(.*?[\p{L})\]])[\s:：]+((?:(?:${NUMBER}|${SIZE}|${COUNTER}|[x×*@=:])\s+)*${NUMBER})(?:(?<=\d\S*\s.*)\s+(\p{L}.*))?$`,
  'iu',
);
const BULLET = /^\s*(?:[-–•·*▪■□○●]\s+|(\d{1,3})[.)]?\s+(?=\D))/;

function cellsIn(typed: string): string[] {
  const [bullet = '', number = ''] = BULLET.exec(typed) ?? [];
  const line = typed.slice(bullet.length).trim();
  const words = line.split(/\s+/);
  if (words.filter(isHeadCell).length > 1) return number ? [number, ...words] : words;
  const columns = line.split(/\s{2,}/);
  const [, name = line, numbers = '', remark] = PRICED.exec(line) ?? [];
  const priced = [name, ...numbers.split(/\s+(?:[x×*@=:]\s+)?/), remark ?? ''].filter(Boolean);
  return [...(number ? [number] : []), ...(columns.length > 2 ? columns : priced)];
}

/** The same with tabs between the cells, when at least two of its lines have a price. */
export function withCells(text: string): string {
  if (text.includes('\t') || !text.includes('\n')) return text;
  const lines = text.split(/\r?\n/).map(cellsIn);
  const isPriced = (cells: readonly string[]) => cells.length > 1 && hasSum(cells.slice(1).join(' '));
  return lines.filter(isPriced).length > 1 ? lines.map((cells) => cells.join('\t')).join('\n') : text;
}
