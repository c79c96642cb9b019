/**
 * A table that a PDF gave up cell by cell, each on a line of its own: first the columns' names, then the rows in the same
 * order. An empty cell has no line, so a row is told by its figures: quantity × price = amount.
 */
import { COUNTER } from '../../korean/units';
import { IS_UNIT, isClose } from '../tables/cells';
import { isHeadCell, type Role, readHeading } from '../tables/headings';

type Kind = 'number' | 'name' | 'text' | 'unit' | 'qty' | 'price' | 'amount' | 'sum';

const KINDS: Partial<Record<Role, Kind>> = {
  ...{ number: 'number', name: 'name', spec: 'text', note: 'text', unit: 'unit' },
  ...{ count: 'qty', price: 'price', amount: 'amount', vat: 'sum' },
};

/** What stands behind the amounts is their VAT and the sum with it. */
const kindsOf = (cells: readonly string[]): (Kind | undefined)[] => {
  // "금액: 360,000" names its own figure.
  const kinds = cells.map((cell) => (/[:：]\s*\S/.test(cell) ? undefined : KINDS[readHeading(cell).role]));
  const first = kinds.indexOf('amount');
  return kinds.map((kind, at) => (kind === 'amount' && at > first ? 'sum' : kind));
};

const ROW_NUMBER = /^\d{1,3}$/;
const NUMBER = new RegExp(String.raw`^[-−△(₩\s]*(\d[\d,]*(?:\.\d+)?)\s*(?:원|${COUNTER})?\)?$`, 'i');
const numberIn = (cell = '') => Number(NUMBER.exec(cell)?.[1]?.replaceAll(',', '') ?? Number.NaN);
const isMoney = (cell: string) => /\d,\d{3}/.test(cell) && !Number.isNaN(numberIn(cell));

interface Head {
  start: number;
  kinds: readonly Kind[];
}

function findHead(cells: readonly string[]): Head | undefined {
  const kinds = kindsOf(cells);
  const start = kinds.findIndex((kind, at) => kind && kinds[at + 1] && kinds[at + 2]);
  const after = kinds.findIndex((kind, at) => at > start && !kind);
  if (start < 0 || after < 0) return undefined;
  const found = kinds.slice(start, after) as Kind[];
  const hasFigures = ['name', 'qty', 'price', 'amount'].every((kind) => found.includes(kind as Kind));
  return hasFigures && cells.slice(start, after).some(isHeadCell) ? { start, kinds: found } : undefined;
}

const cellsIn = (text: string) =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

/** The columns from the quantity or price to the last sum, as they begin at this cell; nothing when they don't. */
function figuresAt(cells: readonly string[], start: number, kinds: readonly Kind[]): string[] | undefined {
  const row: string[] = [];
  let at = start;
  for (const kind of kinds) {
    const cell = cells[at] ?? '';
    const isMissing = kind === 'unit' ? !IS_UNIT.test(cell) : kind === 'sum' && !isMoney(cell);
    if (!isMissing && kind !== 'unit' && Number.isNaN(numberIn(cell))) return undefined;
    row.push(isMissing ? '' : cell);
    if (!isMissing) at++;
  }
  const [qty, price, amount] = (['qty', 'price', 'amount'] as const).map((kind) =>
    numberIn(row[kinds.indexOf(kind)]),
  ) as [number, number, number];
  return amount > 0 && isClose(qty * price, amount) ? row : undefined;
}

/** The cells in front of a row's figures under their heads; nothing when they are too many. */
function textsUnder(kinds: readonly Kind[], texts: readonly string[]): string[] | undefined {
  const left = [...texts];
  const take = (kind: Kind, isIt: boolean, from: 'shift' | 'pop') =>
    kinds.includes(kind) && left.length > 1 && isIt ? left[from]()! : '';
  const number = take('number', ROW_NUMBER.test(left[0] ?? ''), 'shift');
  const unit = take('unit', IS_UNIT.test(left.at(-1) ?? ''), 'pop');
  const row = kinds.map((kind) =>
    kind === 'number' ? number : kind === 'unit' ? unit : (left.shift() ?? ''),
  );
  return left.length ? undefined : row;
}

/** The same text with a line for each row; as it was when its cells don't repeat in the head's order. */
export function withGatheredRows(text: string): string {
  if (text.includes('\t')) return text;
  const cells = cellsIn(text);
  const head = findHead(cells);
  if (!head) return text;
  const { start, kinds } = head;
  const first = kinds.findIndex((kind) => kind === 'qty' || kind === 'price');
  const end = kinds.findLastIndex((kind) => ['qty', 'price', 'amount', 'sum'].includes(kind)) + 1;
  const [before, figures, behind] = [kinds.slice(0, first), kinds.slice(first, end), kinds.length - end];
  const rows: string[][] = [];
  let texts: string[] = [];
  for (let at = start + kinds.length; at < cells.length; ) {
    const found = texts.length ? figuresAt(cells, at, figures) : undefined;
    const isSum = isMoney(cells[at]!) && !figuresAt(cells, at + 1, figures);
    if (found) {
      // Behind the figures of the row above may stand its note.
      const ofNumber = before.includes('number') ? texts.findIndex((cell) => ROW_NUMBER.test(cell)) : -1;
      const surplus = Math.max(ofNumber, texts.length - before.length);
      const notes = rows.length ? texts.splice(0, Math.min(behind, surplus)) : [];
      if (notes.length) rows.push([...rows.pop()!.slice(0, end), ...notes]);
      const row = textsUnder(before, texts);
      if (!row) return text;
      rows.push([...row, ...found, ...Array.from({ length: behind }, () => '')]);
      at += found.filter(Boolean).length;
      texts = [];
    } else if (texts.length && isSum) {
      // "운반비" and "합계" have an amount alone.
      const name = texts.pop()!;
      if (!/\p{L}/u.test(name)) return text;
      const notes = texts.filter((note) => /\p{L}/u.test(note));
      rows.push(...notes.map((note) => [note]), [name, cells[at++]!]);
      texts = [];
    } else if (isSum && rows.length) rows.at(-1)!.push(cells[at++]!);
    else texts.push(cells[at++]!);
  }
  if (!rows.some((row) => row.length === kinds.length)) return text;
  const lines = [...rows, ...texts.map((note) => [note])].map((row) => row.join('\t'));
  return [...cells.slice(0, start), cells.slice(start, start + kinds.length).join('\t'), ...lines].join('\n');
}

/** Such a table whose rows can't be told from each other, as when one column follows the other. */
export function isScattered(text: string): boolean {
  if (text.includes('\t')) return false;
  const kinds = new Set(kindsOf(cellsIn(text)));
  const isTable = kinds.has('name') && kinds.has('qty') && (kinds.has('price') || kinds.has('amount'));
  return isTable && withGatheredRows(text) === text;
}

export const SAYS_SCATTERED =
  '⚠️ 표의 칸이 한 줄씩 흩어져 있어 품목으로 나눌 수 없습니다. 표를 캡처해 사진으로 읽거나 품목을 직접 적어 주세요.';
