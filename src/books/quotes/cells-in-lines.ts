/**
 * Gives the words of a table that was copied without its cells, from a PDF or a messenger, their places in its columns:
 * those of its head, or as they look.
 */
import { MONEY_UNIT } from '../../korean/money/printed-unit';
import { isTrait } from '../../korean/trade-words';
import { COUNTER, UNIT } from '../../korean/units';
import { findNet, findProduct, solveTable } from '../tables/arithmetic';
import { IS_UNIT, isDay, isGoods, isRowNumber, isSumRow } from '../tables/cells';
import { COST_RANK, type Heading, PRICE_ROLES, type Role, readHeading } from '../tables/headings';
import { findHeads } from '../tables/heads';
import { countedIn, isSomebody } from '../tables/without-head';

interface Word {
  text: string;
  isFigure: boolean;
  isGoods: boolean;
  /** 무광, 백색 */
  isTrait: boolean;
  isSomebody: boolean;
}

const FIGURE = /^[-−△▲(₩]*\d[\d,]*(?:\.\d+)?(?:원|%)?\)?$/;
const COUNTED = new RegExp(String.raw`^\d[\d,]*(?:\.\d+)?${COUNTER}$`, 'i');
/** 3000x600, H300 */
const IS_CODE = /^[^가-힣]*\d[^가-힣]*$/;

const readWord = (text: string): Word => ({
  text,
  isFigure: FIGURE.test(text),
  isGoods: isGoods(text) && !isTrait(text),
  isTrait: isTrait(text),
  isSomebody: isSomebody(text) && !isTrait(text),
});

/**
 * Joins what belongs to one cell before the line is split: "5만 원" becomes "5만원", and "3000 x 600"
 * becomes "3000x600". Left apart, 원 or x would be a word that needs a place of its own.
 */
const wordsOf = (line: string) =>
  line
    .replace(/(\d[십백천만억]*)\s+원/g, '$1원')
    .replace(/(\d)\s*([x×*])\s*(?=\d)/gi, '$1$2')
    .split(/\s+/)
    .filter(Boolean)
    .map(readWord);

/** How unlikely it is that these words stand in a cell of a column. */
type Column = (words: readonly Word[]) => number;

/**
 * Rules a cell out. Added to any oddity it stays infinite, and `place` keeps nothing that is not
 * below it.
 */
const NEVER = Number.POSITIVE_INFINITY;
const each = (odd: (word: Word) => number) => (words: readonly Word[]) =>
  words.reduce((sum, word) => sum + odd(word), 0);
/**
 * A cell of one word at most. Unless told otherwise, an empty cell and a word that doesn't fit are
 * both ruled out.
 */
const alone =
  (isFit: (word: Word) => boolean, empty = NEVER, otherwise = NEVER): Column =>
  ([word, another]) =>
    word ? (another ? NEVER : isFit(word) ? 0 : otherwise) : empty;

/**
 * `alignWithoutHead` finds its columns of figures by comparing with this very function and with
 * `measured`, so a wrapped copy of either would not be found.
 */
const figure = alone(({ isFigure }) => isFigure);
const measured = alone(({ text, isFigure }) => isFigure || COUNTED.test(text));
/**
 * A figure with its unit costs 0.2. Beside a unit column the two are parted, since apart they cost
 * 0, and together 0.2 plus 0.7 for the empty unit.
 */
const counted: Column = (words) => {
  const [word, unit, another] = words;
  const hasUnit = word?.isFigure && unit && !another && IS_UNIT.test(unit.text);
  return hasUnit ? 0.2 : measured(words);
};
const number = alone(({ text }) => text.length < 5 && isRowNumber(text), 0.5);
const code = alone(({ text }) => IS_CODE.test(text), 1, 2);
/** Also "3 2", under "월 일". */
const day: Column = (words) => {
  const isPair = words.length === 2 && words.every(({ text }) => /^\d{1,2}$/.test(text));
  return isPair ? 0 : alone(({ text }) => isDay(text, 0), 1)(words);
};
/** Also "2 일", which is a day elsewhere. */
const ANY_UNIT = new RegExp(`^${UNIT}$`, 'i');
const unit = alone(({ text }) => ANY_UNIT.test(text), 0.7);
const IS_MONEY = /,\d{3}|원/;
/**
 * A sum of money can't be part of a name, but a bare number can, at 1.5. Goods are asked before
 * firms, so a word that is both costs nothing.
 */
const oddInName = each(({ text, isFigure, isGoods: isKnown, isSomebody: isFirm }) =>
  isFigure ? (IS_MONEY.test(text) ? NEVER : 1.5) : isKnown ? 0 : isFirm ? 1.8 : 0.2,
);
/** "3000x600" and whoever makes it stand beside a name that spans several rows. */
const name: Column = (words) =>
  words.length
    ? oddInName(words) +
      (words.every(({ text, isTrait: isOwn }) => isOwn || IS_CODE.test(text) || IS_UNIT.test(text)) ? 2 : 0)
    : 1.7;
const spec = each(({ text, isFigure, isTrait: isOwn, isSomebody: isFirm }) =>
  isFigure ? 0.8 : isOwn || /\d/.test(text) ? 0 : isFirm ? 1 : 0.25,
);
const oddInGroup = each(({ text, isFigure, isGoods: isKnown }) =>
  isFigure ? 2 : isKnown && !/\d/.test(text) ? 0.3 : 0.1,
);
const group: Column = (words) => (words.length ? oddInGroup(words) + (words.length - 1) * 0.4 : 0.5);
const note = each(({ isFigure, isSomebody: isFirm }) => (isFigure ? 2 : isFirm ? 1 : 0.3));
const oddInOther = each((word) => (word.isSomebody || word.isFigure ? 0 : word.isGoods ? 0.6 : 0.3));
/** A supplier, or what is earned. */
const other: Column = (words) => (words.length ? oddInOther(words) + (words.length - 1) * 0.8 : 1.2);
/**
 * For columns that a row may leave empty: an empty cell, which `figure` and `measured` rule out,
 * costs 3 here.
 */
const perhaps =
  (column: Column): Column =>
  (words) =>
    words.length ? column(words) : 3;

/**
 * Price, amount and VAT have to be filled, so a line that lacks one of those in its head can't be
 * placed whole, and goes to `placeSum` if it is priced.
 */
const COLUMNS: Record<Role, Column> = {
  ...{ number, code, day, name, group, spec, unit, note, internal: other, unknown: other },
  ...{ count: counted, base: measured, size: measured, measure: measured, rate: perhaps(measured) },
  ...{ price: figure, money: figure, fee: figure, amount: figure, vat: figure },
  ...{ discount: perhaps(figure), charge: perhaps(figure), balance: perhaps(figure) },
};
const columnOf = ({ role }: Heading) => COLUMNS[role];

interface Placed {
  cells: string[];
  oddity: number;
}

/** The likeliest places of a line's words, in their order. */
function place(words: readonly Word[], columns: readonly Column[]): Placed | undefined {
  // `best[n]` is the cheapest way to spread the first n words over the columns so far, with a hole
  // where none is possible. With "2 5,000" under count and price, count can take neither nothing
  // nor both words, so `best[1]` alone is left, and price takes the rest: "2" and "5,000" at
  // oddity 0.
  let best: (Placed | undefined)[] = [{ cells: [], oddity: 0 }];
  for (const column of columns) {
    const next: (Placed | undefined)[] = [];
    for (const [start, before] of best.entries())
      for (let end = start; before && end <= words.length; end++) {
        const cell = words.slice(start, end);
        const oddity = before.oddity + column(cell);
        // At a tie the smaller start stays, which gives this column the longer cell.
        if (oddity < (next[end]?.oddity ?? NEVER))
          next[end] = { cells: [...before.cells, cell.map(({ text }) => text).join(' ')], oddity };
      }
    best = next;
  }
  return best[words.length];
}

/** The same for a line that fills only some of them. */
function placeIn(filled: readonly number[], words: readonly Word[], columns: readonly Column[]) {
  const placed = place(
    words,
    filled.map((at) => columns[at]!),
  );
  // A column left out has index -1 and gets ''. `filled` has to ascend, because the words are
  // dealt out in their order.
  return placed && { ...placed, cells: columns.map((_, at) => placed.cells[filled.indexOf(at)] ?? '') };
}

/** The lines that fill all columns. */
const wholeLines = (lines: readonly Line[], columns: readonly Column[]): Placed[] =>
  lines.flatMap(({ words }) => (words.length ? (place(words, columns) ?? []) : []));

const withValues = (heading: Heading, at: number, lines: readonly Placed[]) => ({
  ...{ ...heading, at, sums: [] },
  values: lines.map(({ cells }) => countedIn(cells[at])),
});

/** Where the amount stands, by the sums of the lines that fill all columns. */
function amountIn(lines: readonly Line[], headings: readonly Heading[]): number {
  const whole = wholeLines(lines, headings.map(columnOf));
  const columns = headings.map((heading, at) => withValues(heading, at, whole));
  // -1 where the sums don't tell; `placeSum` then goes by the headings.
  return solveTable(columns, []).reading.amount?.at ?? -1;
}

/** "운반비 50,000 5,000" has an amount and its VAT alone. The amount stands behind quantity and price. */
function placeSum(
  words: readonly Word[],
  headings: readonly Heading[],
  amountAt: number,
): Placed | undefined {
  const isAsked = ({ role, rank }: Heading) => PRICE_ROLES.includes(role) && rank !== COST_RANK;
  const isAmount = (heading: Heading) => heading.role === 'amount' && isAsked(heading);
  const priced = headings.findLastIndex(({ role }) => role === 'price' || role === 'count');
  // In falling order of trust: what the sums tell, the first price column behind quantity and
  // price, one headed as an amount, any price column.
  const nets = [
    amountAt,
    headings.findIndex((heading, at) => at > priced && isAsked(heading)),
    headings.findIndex(isAmount),
    headings.findIndex(isAsked),
  ];
  const net = nets.find((at) => at >= 0) ?? headings.length;
  // Under name, count, price, amount and VAT these are 3 and 4. "50,000 5,000" fills both, a
  // single figure just the amount, and a third one has no place.
  const sums = headings.flatMap(({ role }, at) =>
    at === net || (at > net && (role === 'vat' || role === 'amount')) ? at : [],
  );
  const figures = words.filter(({ isFigure }) => isFigure).length;
  if (sums.length < figures) return undefined;
  // What the goods are called may stand under a heading that no list knows.
  const nameAt = headings.some(({ role }) => role === 'name')
    ? -1
    : headings.findIndex(({ role }, at) => role === 'unknown' && at < net);
  const isFilled = ({ role }: Heading, at: number) =>
    ['number', 'day', 'name', 'note'].includes(role) || at === nameAt || sums.slice(0, figures).includes(at);
  const filled = headings.flatMap((heading, at) => (isFilled(heading, at) ? at : []));
  const columns = headings.map((heading, at) => (sums.includes(at) ? figure : columnOf(heading)));
  return placeIn(filled, words, columns);
}

/** Forms spread short words: "품 명", "단 가(원)". */
export const wordsOfHead = (line: string) =>
  line
    .trim()
    .replace(/(?<!\S)([가-힣])\s+([가-힣])(?=[\s(]|$)/g, '$1$2')
    .replace(/\s+(?=[([])|(?<=\s및|\/)\s+(?=\S)|(?<=unit)\s+(?=price)|\s+(?=및|\/)/gi, '')
    .split(/\s+/);

/** "남는 금액" may be one heading or two: the rows tell. */
function headingsOf(line: string): { headings: Heading[]; joints: number }[] {
  const words = wordsOfHead(line);
  const isUnknown = (word: string) => readHeading(word).role === 'unknown';
  // Gaps beside a word that is no known heading. Five of them give 32 readings at most, each of
  // which has to be tried on the rows.
  const open = words
    .flatMap((word, at) => (at && [words[at - 1]!, word].some(isUnknown) ? at : []))
    .slice(0, 5);
  return Array.from({ length: 2 ** open.length }, (_, subset) => {
    // The bits of `subset` say which gaps are closed: 5, binary 101, joins at the first and the
    // third.
    const joints = open.filter((__, at) => (subset >> at) & 1);
    const texts: string[] = [];
    for (const [at, word] of words.entries())
      texts.push(joints.includes(at) ? `${texts.pop()} ${word}` : word);
    return { headings: texts.map(readHeading), joints: joints.length };
  });
}

const REMARK = /^\s*[※☞*]/;
const labelOf = (line: string) => /^[^\d₩]*/.exec(line)![0].trim();

interface Line {
  words: readonly Word[];
  /** Unlike "유효기간 30 일", which may have no place. */
  isPriced: boolean;
}

function rowsIn(lines: readonly string[]): Line[] {
  // Once a line names a unit for the money, even "50" may be a price, so any figure marks its line
  // as priced.
  const inThousands = lines.some((line) => new RegExp(MONEY_UNIT).test(line));
  const isSum = (text: string) => IS_MONEY.test(text) || /^\d{4,}$/.test(text);
  return lines.map((line) => {
    // Remarks, sums and lines without a digit get no words, but keep their index, by which rows
    // and lines are matched up later.
    const words = /\d/.test(line) && !REMARK.test(line) && !isSumRow(labelOf(line)) ? wordsOf(line) : [];
    return { words, isPriced: words.some(({ text, isFigure }) => isFigure && (inThousands || isSum(text))) };
  });
}

interface Aligned {
  rows: (string[] | undefined)[];
  oddity: number;
}

/** Nothing where a price has no place, or no row has all of them. */
function align(
  lines: readonly Line[],
  columns: readonly Column[],
  placeRest: (words: readonly Word[]) => Placed | undefined,
): Aligned | undefined {
  let oddity = 0;
  let isFound = false;
  const rows: Aligned['rows'] = [];
  for (const { words, isPriced } of lines) {
    const whole = words.length ? place(words, columns) : undefined;
    const placed = whole ?? (isPriced ? placeRest(words) : undefined);
    // One price without a place is enough to drop these columns, whereas an unpriced line that
    // finds none stays as it was.
    if (isPriced && !placed) return undefined;
    isFound ||= whole !== undefined;
    oddity += placed?.oddity ?? 0;
    rows.push(placed?.cells);
  }
  return isFound ? { rows, oddity } : undefined;
}

const leastOdd = <T extends Aligned>(found: readonly T[]): T | undefined =>
  found.toSorted((a, b) => a.oddity - b.oddity)[0];
const inTabs = (lines: readonly string[], { rows }: Aligned) =>
  lines.map((line, at) => rows[at]?.join('\t') ?? line);

/** Whoever supplies one row is no goods in another, nor is the floor on which others hang. */
function asInOthers(lines: readonly Line[], headings: readonly Heading[], { rows }: Aligned): Line[] {
  const textsUnder = (role: Role) =>
    new Set(rows.flatMap((cells) => cells?.filter((_, at) => headings[at]!.role === role) ?? []));
  const [suppliers, groups] = [textsUnder('internal'), textsUnder('group')];
  const asInOther = (word: Word): Word => {
    if (word.isFigure) return word;
    if (suppliers.has(word.text)) return { ...word, isGoods: false, isSomebody: true };
    return groups.has(word.text) ? { ...word, isTrait: true } : word;
  };
  return lines.map((line) => ({ ...line, words: line.words.map(asInOther) }));
}

/**
 * Finds the head, tries its readings on the lines below, and gives back as many lines as it got,
 * the placed ones in tabs. Undefined without a head, or when no reading of it fits.
 */
export function underHead(lines: readonly string[]): string[] | undefined {
  const isKnown = (word: string) => readHeading(word).role !== 'unknown';
  // Two digits in a row rule a line out, so a full date or a price doesn't pass for a head.
  const isHead = (line: string) =>
    !/\d{2}/.test(line) &&
    wordsOfHead(line).filter(isKnown).length > 1 &&
    headingsOf(line).some(({ headings }) => findHeads([headings.map(({ text }) => text)]).length > 0);
  const head = lines.findIndex(isHead);
  if (head < 0) return undefined;
  // "수성페인트" is no firm where no column is for one.
  const hasOwn = wordsOfHead(lines[head]!).some((word) => readHeading(word).role === 'internal');
  const asNamed = (word: Word) => (hasOwn ? word : { ...word, isSomebody: false });
  // The head and what stands above it stay as empty lines, so the indexes still match `lines`.
  const rows = rowsIn(lines).map(({ words, isPriced }, at) =>
    at > head ? { words: words.map(asNamed), isPriced } : { words: [], isPriced: false },
  );
  const under = (headings: readonly Heading[], own: readonly Line[]) => {
    let amountAt: number | undefined;
    return align(own, headings.map(columnOf), (words) => {
      amountAt ??= amountIn(own, headings);
      return placeSum(words, headings, amountAt);
    });
  };
  // Row numbers may stand without a heading, so a reading is also tried with one put in front. A
  // joint costs 0.3 for each line: two joints in 10 lines add 6, in step with the oddity, which
  // adds up over the lines too.
  const best = leastOdd(
    headingsOf(lines[head]!).flatMap(({ headings: named, joints }) =>
      [named, ...(named[0]!.role === 'number' ? [] : [[readHeading('No'), ...named]])].flatMap((headings) => {
        const found = under(headings, rows);
        return found ? { ...found, headings, oddity: found.oddity + joints * rows.length * 0.3 } : [];
      }),
    ),
  );
  if (!best) return undefined;
  const { headings } = best;
  // A second pass, now that the first has shown who supplies and what the groups are. Where it
  // fails, the first one stands.
  const found = under(headings, asInOthers(rows, headings, best)) ?? best;
  // Where a supplier may be taken for goods, the cells are told.
  const isUnsure = ({ role }: Heading, column: number) =>
    role === 'internal' &&
    found.rows.some((cells) => {
      const words = wordsOf(cells?.[column] ?? '');
      return words.some((word) => !word.isFigure && !word.isSomebody);
    });
  const texts = headings.map((heading, at) => (isUnsure(heading, at) ? '?' : heading.text));
  // The sums below tell which column is the amount.
  const withSums = found.rows.map((cells, at) => {
    // `rowsIn` gave sum rows no words, so they are still without cells and are placed now, read
    // anew from their text. One that finds no place keeps its text.
    const isSum = !cells && at > head && /\d/.test(lines[at]!) && isSumRow(labelOf(lines[at]!));
    return isSum ? placeSum(wordsOf(lines[at]!), headings, amountIn(rows, headings))?.cells : cells;
  });
  return inTabs(lines, { ...found, rows: withSums }).with(head, texts.join('\t'));
}

/**
 * Unlike with `perhaps`, an empty cell costs nothing.
 */
const maybe =
  (column: Column): Column =>
  (words) =>
    words.length ? column(words) : 0;
const maker = alone(({ isSomebody: isFirm }) => isFirm, 0);
const CODE = /^[A-Z]+(?:-\d+|\d{3,})$/i;
const closed: Column = ({ length }) => (length ? NEVER : 0);
/**
 * What may stand before the figures: number, day and code, then the name with up to two firms on
 * either side, then its traits. `alignWithoutHead` relies on the order of the first three and on
 * `NAME_AT`.
 */
const IN_FRONT = [
  ...[
    alone(({ text }) => /^\P{L}{1,4}$/u.test(text), 0),
    maybe(day),
    alone(({ text }) => CODE.test(text), 0),
  ],
  ...[maker, maker, name, maker, maker, spec],
];
const NAME_AT = IN_FRONT.indexOf(name);

/** Of rows whose figures say which of them is the amount. */
function alignWithoutHead(lines: readonly Line[], columns: readonly Column[]): Aligned | undefined {
  const figuresAt = columns.flatMap((column, at) => (column === figure || column === measured ? at : []));
  const whole = wholeLines(lines, columns);
  const figures = figuresAt.map((at) => withValues(readHeading(''), at, whole));
  const amount = findProduct(figures).product?.amount ?? findNet(figures);
  if (!amount) return undefined;
  const sumsAt = figuresAt.filter((at) => at >= amount.at);
  // A line that can't be placed whole may fill number, day, name, note and as many sums as it has
  // figures, from the amount on.
  const found = align(lines, columns, (words) => {
    const { length } = words.filter(({ isFigure }) => isFigure);
    return placeIn([0, 1, NAME_AT, ...sumsAt.slice(0, length), columns.length - 1], words, columns);
  });
  // Who makes most of the goods has a column, in which the others stand too.
  const isFilled = (at: number) => whole.filter(({ cells }) => cells[at]).length * 2 >= whole.length;
  // A front column that less than half of the rows fill is closed, and its words have to find a
  // place further on.
  const others = columns.map((column, at) =>
    column === maker && isFilled(at) ? other : at < 3 && !isFilled(at) ? closed : column,
  );
  // Changed columns are tried afresh until they stay the same. This ends, because an opened or
  // closed column is never changed back.
  const isSame = others.every((column, at) => column === columns[at]);
  return isSame ? found : alignWithoutHead(lines, others);
}

export function withoutTheirHead(lines: readonly string[]): string[] | undefined {
  // Quantity, price and amount make three figures; where no line has as many, there is no product
  // to check.
  if (!lines.some((line) => (line.match(/(?<!\S)[\d,.]+/g)?.length ?? 0) > 2)) return undefined;
  const rows = rowsIn(lines);
  // The first may be the row's number.
  const lengths = rows.flatMap(({ words }) => {
    const { length } = words.filter(({ isFigure }) => isFigure);
    return [length, length - 1].filter((figures) => figures > 2);
  });
  const best = leastOdd(
    [...new Set(lengths)].flatMap((length) => {
      const [first, ...figures] = Array.from({ length }, () => figure);
      // The unit stands before the quantity in the first layout and behind it in the second, where
      // the quantity may have its counter attached.
      return [
        [...IN_FRONT, maybe(unit), first!, ...figures, maybe(note)],
        [...IN_FRONT, measured, maybe(unit), ...figures, maybe(note)],
      ].flatMap((columns) => alignWithoutHead(rows, columns) ?? []);
    }),
  );
  return best && inTabs(lines, best);
}
