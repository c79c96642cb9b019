import { withoutSpaces } from '../../core/values/text';
/** Recognised boxes of a page back into the text of a statement: rows in reading order, cells joined by tabs. */

export interface OcrTextBox {
  text: string;
  /** Mean confidence of its characters, 0 to 1. */
  mean: number;
  /** The corners in pixels of the page that was read. */
  box: readonly (readonly [x: number, y: number])[];
}

interface PlacedBox {
  text: string;
  /** The text without spaces, to find printed words whose letters stand apart. */
  word: string;
  left: number;
  middle: number;
  height: number;
}

interface Row {
  middle: number;
  height: number;
  boxes: PlacedBox[];
}

const LEAST_CONFIDENCE = 0.32;
const HEADER_WORD = /^(?:번호|품목|품목명|품명|규격|수량|단가|공급가액|세액|비고)$/;
const TITLE = /거래명세표|거래명세서|세금계산서/;
const BUYER = /공급받는자|귀하/;
const UNKNOWN_CORNERS = [
  [0, 0],
  [10, 10],
] as const;

const finite = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0);

function place({ text, box }: OcrTextBox): PlacedBox {
  const corners = box?.length ? box : UNKNOWN_CORNERS;
  const xs = corners.map(([x]) => finite(x));
  const ys = corners.map(([, y]) => finite(y));
  const [top, bottom] = [Math.min(...ys), Math.max(...ys)];
  const printed = text.normalize('NFC').trim();
  return {
    text: printed,
    word: withoutSpaces(printed),
    left: Math.min(...xs),
    middle: (top + bottom) / 2,
    height: Math.max(8, bottom - top),
  };
}

/** One text per row. A row's height and middle are the means of its boxes, so that a slanted row holds together. */
function toRows(boxes: readonly PlacedBox[]): string[] {
  const rows: Row[] = [];
  for (const box of boxes.toSorted((a, b) => a.middle - b.middle)) {
    const row = rows.at(-1);
    const tolerance = row ? Math.max(10, 0.62 * Math.min(row.height, box.height)) : 0;
    if (!row || Math.abs(box.middle - row.middle) > tolerance) {
      rows.push({ middle: box.middle, height: box.height, boxes: [box] });
      continue;
    }
    row.boxes.push(box);
    row.middle += (box.middle - row.middle) / row.boxes.length;
    row.height += (box.height - row.height) / row.boxes.length;
  }
  return rows.map((row) =>
    row.boxes
      .toSorted((a, b) => a.left - b.left)
      .map(({ text }) => text)
      .join('\t'),
  );
}

/**
 * Supplier and buyer stand side by side above the item table. Read line by line they would mix, so each block
 * comes out whole, marked "[공급자] " or "[공급받는자] " where the page says which is which.
 */
export function reconstructTableTextFromPaddleBoxes(
  found: readonly OcrTextBox[],
  imageWidth: number,
): string {
  const boxes = found.filter(({ text, mean }) => text.trim() && mean >= LEAST_CONFIDENCE).map(place);
  const plain = () => toRows(boxes).join('\n').trim();
  const header = boxes.filter(({ word }) => HEADER_WORD.test(word));
  if (header.length < 2) return plain();

  const tableTop = Math.min(...header.map(({ middle }) => middle)) - 14;
  const title = boxes.find(({ word }) => TITLE.test(word));
  const titleEnd = title ? title.middle + 0.85 * title.height : 0.08 * imageWidth;
  const above = boxes.filter(({ middle }) => middle <= titleEnd);
  const between = boxes.filter(({ middle }) => middle > titleEnd && middle < tableTop);
  const body = boxes.filter(({ middle }) => middle > titleEnd && middle >= tableTop);
  const left = between.filter((box) => box.left < 0.46 * imageWidth);
  const right = between.filter((box) => box.left >= 0.46 * imageWidth);
  if (!left.length || !right.length) return plain();

  const wordsOf = (side: readonly PlacedBox[]) => side.map(({ word }) => word).join(' ');
  const namesBuyer = (side: readonly PlacedBox[]) => BUYER.test(wordsOf(side));
  const namesSupplier = (side: readonly PlacedBox[]) =>
    wordsOf(side).replaceAll('공급받는자', '').includes('공급자');
  const marked = (supplier: readonly PlacedBox[], buyer: readonly PlacedBox[]) => [
    ...toRows(supplier).map((row) => `[공급자] ${row}`),
    ...toRows(buyer).map((row) => `[공급받는자] ${row}`),
  ];

  let parties = [...toRows(left), ...toRows(right)];
  if (namesBuyer(left) || namesSupplier(right)) parties = marked(right, left);
  else if (namesBuyer(right) || namesSupplier(left)) parties = marked(left, right);
  return [...toRows(above), ...parties, ...toRows(body)].join('\n').trim();
}
