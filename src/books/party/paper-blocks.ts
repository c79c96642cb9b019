/**
 * Supplier and buyer stand side by side on most forms, and a page that is read line by line mixes them. Where a block
 * begins, and whose it is, its own labels say: the field that comes again in one line, "○○ 귀하", and 공급자 or
 * 공급받는자, which forms write from top to bottom, one syllable below the other.
 */
import { withoutSpaces } from '../../core/values/text';
import { isHeadCell } from '../tables/headings';
import { sideLabelIn, titleIn, titleOnTop, withHonorific } from './printed-words';

/** A text and where it stands: in pixels, or in the columns and rows of a workbook, each some 100 wide and 20 high. */
export interface PlacedText {
  text: string;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

interface Row {
  middle: number;
  height: number;
  texts: PlacedText[];
}

interface Block {
  texts: PlacedText[];
  /** The syllables of its label that stand by themselves, or that an engine has joined to a field. */
  label: { syllable: string; middle: number }[];
}
type Blocks = [Block, Block];
type Side = 'supplier' | 'buyer';

const TITLE = /(?:거래명세[표서]|계산서|견적서|발주서|주문서|납품서|청구서|영수증)(?:\(.*)?$/;
/** Who is addressed has to sell. Its title may not have been read. */
const ORDER = /(?:발주서|주문서)(?:\(.*)?$/;
const FIELD_OF_ORDER = /^(?:발주|주문)(?:일|번호)/;
const ADDRESSEE = /귀[하중]$|^수신/;
/** "급 상호", "받는 상호": an engine joins the part of a label that stands before a field to it. */
const FIELD =
  /^[^\w가-힣]?([가-힣]?|공급|받는)(등록번호|사업자번호|상호|성명|주소|업태|전화|공급받는자|공급자)/;
const SYLLABLE = /^[가-힣]$/;
/** Narrow cells break a label into 공급, 받는 and 자. */
const LABEL_PART = /^(?:[가-힣]|공급|받는)$/;
const LABEL = /^(?:공급(?:받는)?자|[발수]주[처자])$/;
/** "공급받는자 하늘카페", but not "공급받는자 보관용" */
const BEGINS_WITH_LABEL = /^(?:공급(?:받는)?자|[발수]주[처자])(?!(?:보관)?용)/;
/** "상", and far behind it "호 : 유림전기공사" or "호유림전기공사" */
const SPREAD_FIELD =
  /^(?:상호|성명|대표|주소|전화|업태|종목|수신|발신|참조|건명|일자|날짜|품명|규격|수량|단가|금액|합계|비고|적요)/;

const wordOf = ({ text }: PlacedText) => withoutSpaces(text);
const middleOf = ({ top, bottom }: PlacedText) => (top + bottom) / 2;

/** A row's height and middle are the means of its texts, so that a slanted row holds together. */
function rowsOf(texts: readonly PlacedText[]): Row[] {
  const rows: Row[] = [];
  for (const text of texts.toSorted((a, b) => middleOf(a) - middleOf(b))) {
    const [middle, height] = [middleOf(text), text.bottom - text.top];
    const row = rows.at(-1);
    const tolerance = row ? Math.max(10, 0.62 * Math.min(row.height, height)) : 0;
    if (!row || Math.abs(middle - row.middle) > tolerance) {
      rows.push({ middle, height, texts: [text] });
      continue;
    }
    row.texts.push(text);
    row.middle += (middle - row.middle) / row.texts.length;
    row.height += (height - row.height) / row.texts.length;
  }
  for (const row of rows) row.texts.sort((a, b) => a.left - b.left);
  return rows;
}

const IS_FIGURE = /^[\d.,₩\\원%-]+$/;
/** No more than a word's space lies between them, and columns of figures may stand that close. */
const isSameCell = (before: PlacedText, next: PlacedText) =>
  next.left - before.right < 0.5 * Math.min(before.bottom - before.top, next.bottom - next.top) &&
  ![before, next].some((text) => IS_FIGURE.test(wordOf(text)));

/** "등록 번호" and "온누리 약국" may be found as two texts each. A field's label stays apart from what it names. */
const wholeWords = (texts: readonly PlacedText[]): PlacedText[] =>
  rowsOf(texts).flatMap((row) => {
    const words: PlacedText[] = [];
    for (const text of row.texts) {
      const last = words.at(-1);
      if (last && SYLLABLE.test(wordOf(last)) && SPREAD_FIELD.test(wordOf(last) + wordOf(text))) {
        const whole = `${wordOf(last)}${text.text}`.replace(/^(..)(?=[가-힣])/, '$1 ');
        words[words.length - 1] = { ...text, text: whole, left: last.left };
        continue;
      }
      const isOne =
        last &&
        isSameCell(last, text) &&
        ![last, text].some((word) => fieldOf(word) || SYLLABLE.test(wordOf(word)));
      if (isOne) words[words.length - 1] = { ...last, text: `${last.text} ${text.text}`, right: text.right };
      else words.push({ ...text, text: sideLabelIn(text.text) ?? withHonorific(text.text) });
    }
    return words;
  });

const linesOf = (texts: readonly PlacedText[]) =>
  rowsOf(texts).map(({ texts: [first, ...others] }) =>
    others.reduce(
      (line, text, at) => line + (isSameCell([first!, ...others][at]!, text) ? ' ' : '\t') + text.text,
      first!.text,
    ),
  );

/** A title's letters often stand so far apart that each is a text of its own. */
function findTitle(texts: readonly PlacedText[]): { name: string; bottom: number } | undefined {
  for (const [at, { texts: parts }] of rowsOf(texts).entries()) {
    const whole = parts.map(({ text }) => text).join('');
    const name = [whole, ...parts.map(({ text }) => text)]
      .map((text) => (at ? titleIn(text) : titleOnTop(text)) ?? withoutSpaces(text))
      .find((text) => TITLE.test(text));
    if (name) return { name, bottom: Math.max(...parts.map(({ bottom }) => bottom)) };
  }
  return undefined;
}

const fieldOf = (text: PlacedText) =>
  FIELD.exec(wordOf(text))?.[2]?.replace('공급받는자', '공급자').replace('사업자번호', '등록번호');

/** The widest band of the page in which nothing stands ends where the right block begins, if there are two in one line. */
function endOfGap(texts: readonly PlacedText[]): number | undefined {
  let [widest, edge, end] = [0, undefined as number | undefined, Infinity];
  for (const { left, right } of texts.toSorted((a, b) => a.left - b.left)) {
    if (left - end > widest) [widest, edge] = [left - end, left];
    end = end === Infinity ? right : Math.max(end, right);
  }
  const isBeside = ({ texts: [first, ...others] }: Row) =>
    others.some(({ left }) => edge !== undefined && first!.left < edge && left >= edge);
  return rowsOf(texts).some(isBeside) ? edge : undefined;
}

const isLabel = (text: PlacedText) => LABEL_PART.test(wordOf(text)) || LABEL.test(wordOf(text));

/** Where a block begins whose label is written from top to bottom, beside texts without one. */
function edgeOfLabel(texts: readonly PlacedText[]): number | undefined {
  const parts = texts.filter((text) => LABEL_PART.test(wordOf(text)));
  const label = parts.filter(({ left, top, bottom }) => Math.abs(left - parts[0]!.left) < bottom - top);
  const edge = Math.min(...label.map(({ left }) => left));
  return label.length > 2 && texts.some(({ right }) => right < edge) ? edge : undefined;
}

/** Where the right one of two blocks begins. */
function edgeOf(texts: readonly PlacedText[]): number | undefined {
  const beginnings = rowsOf(texts).flatMap((row) => {
    const fields = row.texts.map(fieldOf);
    const begins = (text: PlacedText, at: number) =>
      (fields[at] && fields.indexOf(fields[at]) < at) ||
      (BEGINS_WITH_LABEL.test(wordOf(text)) && row.texts.slice(0, at).some((before) => !isLabel(before)));
    return row.texts.find(begins)?.left ?? [];
  });
  // The field that comes again may be the second one of its line.
  if (beginnings.length) return Math.min(...beginnings, edgeOfLabel(texts) ?? Infinity);
  const fields = texts.filter(fieldOf);
  const addressee = texts.find((text) => ADDRESSEE.test(wordOf(text)));
  if (!addressee) return edgeOfLabel(texts);
  if (!fields.length) return /^수신/.test(wordOf(addressee)) ? undefined : endOfGap(texts);
  // "수신 | 하늘카페" above "공급자 | 누브라": a line for each side.
  const isBelow = ({ left }: PlacedText) =>
    Math.abs(left - addressee.left) < addressee.bottom - addressee.top;
  if (texts.some((text) => LABEL.test(wordOf(text)) && isBelow(text))) return undefined;
  const named = fields.filter((field) => !isLabel(field));
  const behind = named.filter(({ left }) => left > addressee.right);
  if (behind.length > named.length / 2) return Math.min(...behind.map(({ left }) => left));
  const edge = addressee.left;
  const isFree =
    fields.every(({ right }) => right < edge) && !texts.some((text) => text.left < edge && text.right > edge);
  return isFree ? edge : undefined;
}

/** Where the lower one of two blocks begins: its first line has a field that stands above, too. */
function lowerTopOf(texts: readonly PlacedText[]): number | undefined {
  const seen = new Set<string>();
  const rows = rowsOf(texts);
  const [, second] = rows.flatMap((row) => row.texts.find((text) => LABEL.test(wordOf(text))) ?? []);
  if (second) return second.top;
  for (const row of rows) {
    const fields = row.texts.flatMap((text) => fieldOf(text) ?? []);
    if (fields.some((field) => field !== '공급자' && seen.has(field)))
      return Math.min(...row.texts.filter((text) => fieldOf(text)).map(({ top }) => top));
    for (const field of fields) seen.add(field);
  }
  return undefined;
}

function blocksOf(texts: readonly PlacedText[], isSecond: (text: PlacedText) => boolean): Blocks {
  const blocks: Blocks = [
    { texts: [], label: [] },
    { texts: [], label: [] },
  ];
  for (const text of texts.toSorted((a, b) => middleOf(a) - middleOf(b))) {
    const word = wordOf(text);
    const block = blocks[isSecond(text) ? 1 : 0];
    const joined = FIELD.exec(word)?.[1];
    if (LABEL_PART.test(word) || joined) block.label.push({ syllable: word[0]!, middle: middleOf(text) });
    if (joined)
      block.texts.push({
        ...text,
        text: text.text.replace(joined[1] ? /^(?:\s*\S){2}\s*/ : /^\s*\S\s*/, ''),
      });
    else if (!LABEL_PART.test(word)) block.texts.push(text);
  }
  return blocks;
}

/** The two blocks of a page, the left or upper one first. A label stands before the fields of its block, or above them. */
function findBlocks(texts: readonly PlacedText[]): Blocks | undefined {
  const edge = edgeOf(texts);
  if (edge === undefined) {
    const lowerTop = lowerTopOf(texts);
    return lowerTop === undefined ? undefined : blocksOf(texts, (text) => middleOf(text) > lowerTop);
  }
  // A label may be read from where the first field stands; what stands above that is the head of its own block.
  const top = Math.min(
    ...texts.filter((text) => !isLabel(text) && (text.left >= edge || fieldOf(text))).map((text) => text.top),
  );
  // "공급받는자 | 공급자": each stands above its own block.
  const heads = rowsOf(texts).flatMap((row) => {
    const labels = row.texts.filter((text) => LABEL.test(wordOf(text)));
    return labels.length > 1 ? labels : [];
  });
  // Only what it labels stands behind it: a field, or the name alone.
  const isBeforeLeft = (label: PlacedText) =>
    heads.includes(label) ||
    texts.some((text) => !isLabel(text) && text.left < edge && label.left <= text.left);
  return blocksOf(
    texts,
    (text) => text.left >= edge || (isLabel(text) && middleOf(text) > top && !isBeforeLeft(text)),
  );
}

/** 공급자, and not what is left of 공급받는자. */
const isWhole = ([first, second, third, more]: Block['label']) =>
  first !== undefined &&
  third !== undefined &&
  !more &&
  Math.abs((first.middle + third.middle) / 2 - second!.middle) < 0.2 * (third.middle - first.middle);

function sideOf({ texts, label }: Block, isOrder: boolean): Side | undefined {
  const words = texts.map(wordOf);
  const hasSyllable = (syllables: RegExp) => label.some(({ syllable }) => syllables.test(syllable));
  const hasWord = (pattern: RegExp) => words.some((word) => pattern.test(word));
  if (hasSyllable(/[받는발]/) || hasWord(/공급받는자|^발주[처자]/)) return 'buyer';
  if (hasSyllable(/수/) || hasWord(/공급자|^수주[처자]/)) return 'supplier';
  // An order has a 발주자, and is addressed to the one who is to sell.
  if (hasWord(ADDRESSEE)) return isOrder ? 'supplier' : 'buyer';
  return isWhole(label) ? (isOrder ? 'buyer' : 'supplier') : undefined;
}

const OTHER = { supplier: 'buyer', buyer: 'supplier' } as const;
const MARKS = { supplier: '[공급자] ', buyer: '[공급받는자] ' };

function linesOfBlocks(blocks: Blocks, isOrder: boolean, isInvoice: boolean): string[] {
  const [left, right] = blocks.map((block) => sideOf(block, isOrder));
  // The law prescribes the form of an invoice.
  const first = left ?? (right ? OTHER[right] : isInvoice ? 'supplier' : undefined);
  const lines = blocks.map(({ texts }) => linesOf(texts));
  if (!first || first === right) return lines.flat();
  const marked = lines.map((each, at) => each.map((line) => MARKS[at ? OTHER[first] : first] + line));
  return (first === 'supplier' ? marked : marked.toReversed()).flat();
}

/** The page's lines: each block whole, marked "[공급자] " or "[공급받는자] " where the page says which is which. */
export function linesByParty(found: readonly PlacedText[]): string[] {
  const texts = wholeWords(found);
  const head = rowsOf(texts).find((row) => row.texts.filter((text) => isHeadCell(wordOf(text))).length > 1);
  if (!head) return linesOf(texts);
  const tableTop = Math.min(...head.texts.map(({ top }) => top));
  const title = findTitle(texts.filter((text) => middleOf(text) < tableTop));
  const titleEnd = title ? title.bottom : -Infinity;
  const between = texts.filter((text) => middleOf(text) > titleEnd && middleOf(text) < tableTop);
  const blocks = findBlocks(between);
  if (!blocks) return linesOf(texts);
  const isInvoice = texts.some(
    (text) => /(?:세금|전자|^)계산서/.test(wordOf(text)) && middleOf(text) < tableTop,
  );
  const isOrder = title ? ORDER.test(title.name) : between.some((text) => FIELD_OF_ORDER.test(wordOf(text)));
  return [
    ...linesOf(texts.filter((text) => middleOf(text) <= titleEnd)),
    ...linesOfBlocks(blocks, isOrder, isInvoice),
    ...linesOf(texts.filter((text) => middleOf(text) >= tableTop)),
  ];
}
