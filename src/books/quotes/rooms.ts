/** Rows of an interior quote stand below the room, or the part of the work, that they are for. */

import { findVat } from '../../korean/money/vat';
import { isOfTrade, isPlace, isProductOrSpecWord, isWorkWord } from '../../korean/trade-words';
import { isDiscount } from '../documents/totals';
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
  /** Empty where a sentence parts the rows. */
  name: string;
  mark: string;
}

type Line = readonly string[];

const IS_NO_ROOM = /견적|내역|명세|계약|무상|[:：]/;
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

/** 현장관리비(5%), 공과잡비, 기업이윤 */
const OVERHEAD = /(?:관리비|잡비|이윤)\P{L}*$/u;
const isOfWhole = (name: string) => isDiscount(name) || OVERHEAD.test(name);

/** 원장실, VIP룸, 남자화장실, 안방욕실, 강남점: places that no list has. */
const ROOM =
  /(?:실|룸|홀|욕실|화장실|베란다|주방|팬트리|데스크|카운터|계산대|[본별신구]관|강당|운동장|체육관|[본분지]점|호점|[가-힣]{2}점|^[A-Z가나다라]동|공통|공용|옥내|옥외)$/;
const TRADE = /^(?:전기|설비|금속|창호|가구|소방|통신|냉난방|위생|사인|기타)$/;
const isPart = (word: string) => isPlace(word) || ROOM.test(word) || TRADE.test(word);

/** 거실, 욕실공사, "기존 간판 철거": no sentence. */
function isRoomOrWork(name: string): boolean {
  const words = name
    .replace(/^(?:[①-⑳*#•]|[A-Z][.)])\s*/, '')
    .split(/[\s()/·,]+/)
    .filter((word) => word && word !== '및' && !/^(?:[A-Z]|\d{1,2})$/.test(word));
  // "남자 화장실", "하늘카페 강남점": whose place it is may be any word.
  if (words.length < 4 && isPart(words.at(-1) ?? '')) return true;
  const isNamed = [isPart, isWorkWord, isProductOrSpecWord].some((is) => is(words.at(-1) ?? ''));
  return isNamed && words.every((word) => isPart(word) || isOfTrade(word));
}

interface Pasted {
  lines: readonly Line[];
  /** The name of each line's row. */
  rows: ReadonlyMap<number, string>;
  isHead: (at: number) => boolean;
  /** It has neither cells nor a head, so that any of its lines may be a sentence. */
  isPlain: boolean;
}

/** Those with rows below them. */
function headingsIn({ lines, rows, isHead, isPlain }: Pasted): Heading[] {
  const all: (Heading & { isOverTable: boolean })[] = [];
  let below: { at: number; isHeading: boolean } | undefined;
  let [firstHead, isOverTable] = [-1, false];
  for (const [at, line] of [...lines.entries()].toReversed()) {
    if (isHead(at)) [firstHead, isOverTable] = [at, true];
    if (isHead(at) || !line.some(Boolean)) continue;
    const heading = rows.has(at) ? undefined : headingIn(line, at);
    const isAboveRow = below !== undefined && rows.has(below.at);
    // Goods whose price is still open have the number before the next row's.
    const isOpenRow = isAboveRow && numberOf(line) + 1 === numberOf(lines[below!.at]);
    const isHeading = heading !== undefined && !isOpenRow && (isAboveRow || below?.isHeading === true);
    if (isHeading) all.unshift({ ...heading, isOverTable });
    below = { at, isHeading };
    isOverTable = false;
  }
  // Above a table stand its client and its terms, unless each room has a table of its own.
  const areApart = all.some((heading) => heading.isOverTable && heading.at > firstHead);
  // "■ 거실" may stand above the head, and "■ 안방" between the rows.
  const isFirst = ({ at, mark, name }: Heading) => {
    const next = all.find((heading) => heading.at > firstHead);
    return (
      next?.mark === mark && (mark === 'bracket' || mark === 'bullet' || isRoomOrWork(name)) && at < firstHead
    );
  };
  const found = all
    .filter(
      (heading) =>
        isPlain || heading.at > firstHead || (heading.isOverTable && (areApart || isFirst(heading))),
    )
    .map((heading) => {
      const isSure = !isPlain || heading.mark === 'bracket' || heading.mark === 'bullet';
      return isSure || isRoomOrWork(heading.name) ? heading : { ...heading, name: '' };
    });
  const areAll = found[0] !== undefined && ![...rows.keys()].some((at) => at < found[0]!.at);
  // "2. 기존간판 철거" between the rows of a message is one whose price is still open.
  const marked = found.filter(({ mark }) => mark !== 'none' && (mark !== 'number' || !isPlain || areAll));
  const headings = marked[0] ? marked : areAll ? found : [];
  // A single one above all columns is the title of the whole.
  const isBelowHead = marked[0] !== undefined && firstHead >= 0 && marked[0].at > firstHead;
  return headings.filter(({ name }) => name).length > 1 || isBelowHead ? headings : [];
}

/** The room of each line that holds a row: "거실", or "거실 목공사" where one heading stands below another. */
export function roomsOf(pasted: Pasted): {
  rooms: ReadonlyMap<number, string>;
  headings: ReadonlySet<number>;
} {
  const { lines, rows, isHead } = pasted;
  const headings = new Map(headingsIn(pasted).map((heading) => [heading.at, heading]));
  const last = Math.max(...headings.keys());
  const rooms = new Map<number, string>();
  let path: Heading[] = [];
  let [isOpen, hasRows] = [false, false];
  for (const [at, line] of headings.size ? lines.entries() : []) {
    const heading = headings.get(at);
    const row = rows.get(at);
    if (heading) {
      const level = path.findIndex(({ mark }) => mark === heading.mark);
      const above = level < 0 ? (hasRows ? 0 : path.length) : level;
      path = heading.name ? [...path.slice(0, above), heading] : [];
      [isOpen, hasRows] = [path.length > 0, false];
    } else if (row !== undefined) {
      hasRows = true;
      if (isOpen && !(at > last && isOfWhole(row))) rooms.set(at, path.map(({ name }) => name).join(' '));
    } else if (!isHead(at) && isSumRow(line.find((cell) => /\p{L}/u.test(cell)) ?? '')) isOpen = false;
  }
  return { rooms, headings: new Set([...headings.values()].flatMap(({ at, name }) => (name ? at : []))) };
}
