/** Rows of an interior quote stand below the room, or the part of the work, that they are for. */

import { findVat } from '../../korean/money/vat';
import { isGoods, isInstalment, isSumRow } from '../tables/cells';

/** "[거실]", "■ 안방", "4. 욕실공사" */
const MARKS = {
  bracket: /^[[<【〔「《](.+)[\])>】〕」》]$/,
  bullet: /^[■□▣◆◇●○◎▶▷]\s*(.+)$/,
  number: /^(?:\d{1,2}|[가-하]|[IVX]+)\s?[.)]\s*(.+)$/,
  none: /^(.+)$/,
};

interface Heading {
  at: number;
  name: string;
  mark: string;
}

type Line = readonly string[];

const IS_NO_ROOM = /견적|내역|명세|계약|[:：]/;
const LONGEST_NAME = 20;

function headingIn(line: Line, at: number): Heading | undefined {
  const [text = '', other] = line.filter((cell) => /\p{L}/u.test(cell));
  const number = /^\d{1,2}$/.exec(line.find(Boolean) ?? '');
  const whole = number ? `${number[0]}. ${text}` : text;
  const [heading] = Object.entries(MARKS).flatMap(([mark, pattern]): Heading | [] => {
    const name = pattern.exec(whole)?.[1]?.trim();
    return name ? { at, name, mark } : [];
  });
  if (!heading || other !== undefined) return undefined;
  const { name, mark } = heading;
  const isOther = isSumRow(name) || isInstalment(name) || findVat(name).length > 0 || IS_NO_ROOM.test(name);
  // Goods whose price is still open have no mark, nor has a row that wasn't read.
  const isRow = mark === 'none' && (isGoods(name) || line.some((cell) => /\d/.test(cell)));
  return isOther || isRow || name.length > LONGEST_NAME ? undefined : heading;
}

const numberOf = (line: Line = []) =>
  Number(/^\d{1,2}(?=[.)]?$|[.)]?\s*\D)/.exec(line.find(Boolean) ?? '')?.[0]);

/** Those with rows below them. */
function headingsIn(lines: readonly Line[], isRow: (at: number) => boolean, isHead: (at: number) => boolean) {
  const found: Heading[] = [];
  let below: { at: number; isHeading: boolean } | undefined;
  let firstHead = Number.POSITIVE_INFINITY;
  for (const [at, line] of [...lines.entries()].toReversed()) {
    if (isHead(at)) firstHead = at;
    if (isHead(at) || !line.some(Boolean)) continue;
    const heading = isRow(at) ? undefined : headingIn(line, at);
    const isAboveRow = below !== undefined && isRow(below.at);
    // Goods whose price is still open have the number before the next row's.
    const isOpenRow = isAboveRow && numberOf(line) + 1 === numberOf(lines[below!.at]);
    const isHeading = heading !== undefined && !isOpenRow && (isAboveRow || below?.isHeading === true);
    if (isHeading) found.unshift(heading);
    below = { at, isHeading };
  }
  const marked = found.filter(({ mark }) => mark !== 'none');
  const areAll = found[0] !== undefined && !lines.slice(0, found[0].at).some((_, at) => isRow(at));
  const headings = marked[0] ? marked : areAll ? found : [];
  // A single one above all columns is the title of the whole.
  return headings.length > 1 || (marked[0] && marked[0].at > firstHead) ? headings : [];
}

/** The room of each line that holds a row: "거실", or "거실 목공사" where one heading stands below another. */
export function roomsOf(
  lines: readonly Line[],
  isRow: (at: number) => boolean,
  isHead: (at: number) => boolean,
): { rooms: ReadonlyMap<number, string>; headings: ReadonlySet<number> } {
  const headings = new Map(headingsIn(lines, isRow, isHead).map((heading) => [heading.at, heading]));
  const rooms = new Map<number, string>();
  let path: Heading[] = [];
  let [isOpen, hasRows] = [false, false];
  for (const [at, line] of headings.size ? lines.entries() : []) {
    const heading = headings.get(at);
    if (heading) {
      const level = path.findIndex(({ mark }) => mark === heading.mark);
      const above = level < 0 ? (hasRows ? 0 : path.length) : level;
      path = [...path.slice(0, above), heading];
      [isOpen, hasRows] = [true, false];
    } else if (isRow(at)) {
      hasRows = true;
      if (isOpen) rooms.set(at, path.map(({ name }) => name).join(' '));
    } else if (!isHead(at) && isSumRow(line.find((cell) => /\p{L}/u.test(cell)) ?? '')) isOpen = false;
  }
  return { rooms, headings: new Set(headings.keys()) };
}
