/** Recognised boxes of a page back into the text of a statement: rows in reading order, cells joined by tabs. */
import { linesByParty, type PlacedText } from '../../books/party/paper-blocks';

export interface OcrTextBox {
  text: string;
  /** Mean confidence of its characters, 0 to 1. */
  mean: number;
  /** The corners in pixels of the page that was read. */
  box: readonly (readonly [x: number, y: number])[];
}

const LEAST_CONFIDENCE = 0.32;
const LEAST_HEIGHT = 8;
const UNKNOWN_CORNERS = [
  [0, 0],
  [10, 10],
] as const;

const finite = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0);

function place({ text, box }: OcrTextBox): PlacedText {
  const corners = box?.length ? box : UNKNOWN_CORNERS;
  const xs = corners.map(([x]) => finite(x));
  const ys = corners.map(([, y]) => finite(y));
  const top = Math.min(...ys);
  const [left, right, bottom] = [Math.min(...xs), Math.max(...xs), Math.max(top + LEAST_HEIGHT, ...ys)];
  return { text: text.normalize('NFC').trim(), left, right, top, bottom };
}

export const reconstructTableTextFromPaddleBoxes = (found: readonly OcrTextBox[]): string =>
  linesByParty(found.filter(({ text, mean }) => text.trim() && mean >= LEAST_CONFIDENCE).map(place))
    .join('\n')
    .trim();
