/**
 * A clean page with its cells set in rows. A text engine looks for lines that run across the whole page, and where a label
 * of two lines stands beside a name, it cuts the name in halves. So each piece of text gets a row with those at its height,
 * and room above and below.
 */
import type { GreyImage } from './page-cleaning';
import type { Box } from './tesseract-cells';

const INK = 200;
/** Beside and below each other, as parts of a letter's height. */
const COLUMN_GAP = 0.9;
const ROW_GAP = 0.22;
/** Inside a title's letters there are gaps as well: the two parts of 요 are one line, up to that many letters high. */
const HIGHEST_TITLE = 2.6;
const GAP_IN_LETTER = 0.15;
/** How far the middles of two pieces in one row may lie apart. */
const SAME_ROW = 0.25;
const SPACE_BETWEEN_ROWS = 0.7;

export interface SetPage extends GreyImage {
  /** From where on the page each row was taken. */
  rows: { top: number; bottom: number; from: number }[];
}

const middleOf = ({ y0, y1 }: Box) => (y0 + y1) / 2;

/** The parts of a line of the page that aren't blank, unless the gap between them is small. */
function partsOf(isBlank: (at: number) => boolean, start: number, end: number, gap: number) {
  const parts: [start: number, end: number][] = [];
  for (let at = start; at < end; at++) {
    if (isBlank(at)) continue;
    const last = parts.at(-1);
    if (last && at - last[1] < gap) last[1] = at + 1;
    else parts.push([at, at + 1]);
  }
  return parts;
}

/** Cut along its blank rows and columns, until only pieces of one line are left. */
function piecesOf({ width, height, data }: GreyImage, letter: number): Box[] {
  const pieces: Box[] = [];
  const cut = ({ x0, y0, x1, y1 }: Box, isAcross: boolean, isWhole: boolean) => {
    const hasInk = (from: number, to: number, step: number) => {
      for (let at = from; at < to; at += step) if (data[at]! < INK) return true;
      return false;
    };
    const inLetter = y1 - y0 <= HIGHEST_TITLE * letter ? GAP_IN_LETTER * (y1 - y0) : 0;
    const rowGap = Math.max(ROW_GAP * letter, inLetter);
    const parts = isAcross
      ? partsOf((y) => !hasInk(y * width + x0, y * width + x1, 1), y0, y1, rowGap)
      : partsOf((x) => !hasInk(y0 * width + x, y1 * width + x, width), x0, x1, COLUMN_GAP * letter);
    for (const [start, end] of parts) {
      const part = isAcross ? { x0, x1, y0: start, y1: end } : { x0: start, x1: end, y0, y1 };
      const isUncut = parts.length === 1 && !isWhole;
      if (isUncut) pieces.push(part);
      else cut(part, !isAcross, false);
    }
  };
  cut({ x0: 0, y0: 0, x1: width, y1: height }, true, true);
  return pieces;
}

const LEAST_LETTER = 10;
const USUAL_LETTER = 20;
/** What is much lower than a line is a speck. */
const LOWEST_LINE = 0.3;

function rowsOf(pieces: readonly Box[], letter: number): Box[][] {
  const rows: Box[][] = [];
  for (const piece of pieces.toSorted((a, b) => middleOf(a) - middleOf(b))) {
    const fits = (row: readonly Box[]) =>
      row.every(({ x0, x1 }) => piece.x1 <= x0 || piece.x0 >= x1) &&
      row.some((other) => Math.abs(middleOf(other) - middleOf(piece)) <= SAME_ROW * letter);
    const row = rows.findLast(fits);
    if (row) row.push(piece);
    else rows.push([piece]);
  }
  return rows;
}

export function setInRows(page: GreyImage): SetPage {
  const heights = piecesOf(page, USUAL_LETTER)
    .map(({ y0, y1 }) => y1 - y0)
    .filter((height) => height >= LEAST_LETTER)
    .sort((a, b) => a - b);
  const letter = heights[Math.floor(heights.length / 2)] ?? LEAST_LETTER;
  const isText = ({ x0, x1, y0, y1 }: Box) => y1 - y0 >= LOWEST_LINE * letter || x1 - x0 >= letter;
  const pieces = piecesOf(page, letter).filter(isText);
  const space = Math.round(SPACE_BETWEEN_ROWS * letter);
  let top = space;
  const placed = rowsOf(pieces, letter).map((row) => {
    const from = Math.min(...row.map(({ y0 }) => y0));
    const height = Math.max(...row.map(({ y1 }) => y1)) - from;
    top += height + space;
    return { row, top: top - height - space, bottom: top - space, from };
  });
  const { width, data } = page;
  const set = new Uint8Array(width * top).fill(255);
  for (const { row, top, from } of placed) {
    for (const { x0, x1, y0, y1 } of row) {
      for (let y = y0; y < y1; y++)
        set.set(data.subarray(y * width + x0, y * width + x1), (y - from + top) * width + x0);
    }
  }
  return {
    width,
    height: top,
    data: set,
    rows: placed.map(({ top, bottom, from }) => ({ top, bottom, from })),
  };
}

/** Where on the page a text stands that was found in its row. */
export function onPage(box: Box, rows: SetPage['rows']): Box {
  const middle = middleOf(box);
  const distance = ({ top, bottom }: SetPage['rows'][number]) => Math.max(top - middle, middle - bottom);
  const row = rows.reduce((nearest, row) => (distance(row) < distance(nearest) ? row : nearest));
  const down = row.from - row.top;
  return { ...box, y0: box.y0 + down, y1: box.y1 + down };
}
