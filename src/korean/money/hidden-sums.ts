/** Texts for people who may not see money, and what they make of them. */

import { wordsFor } from '../vocabulary';
import { findFigures } from './amounts';
import { PRICE_PART } from './breakdowns';

const HIDDEN = '***원';

const hasNumbers = (text: string) => /\d{2}|[십백천만억]|[원₩%]/.test(text);

export function hideSums(text: string): string {
  if (!hasNumbers(text)) return text;
  return findFigures(text).reduceRight(
    (rest, { start, end }) => rest.slice(0, start) + HIDDEN + rest.slice(end),
    text,
  );
}

/** 계약금 ***원 중도금 ***원 잔금 ***원, 선급금 30% 잔금 70% */
const PARTS = new RegExp(
  String.raw`(?:[^\S\n]*[,/(·]?[^\S\n]*${PRICE_PART}[^\S\n]*:?[^\S\n]*(?:\*{3}원|\d+[^\S\n]?%)\)?){2,}`,
  'g',
);

/** , 계약금 ***원 */
const LAST_SUM = new RegExp(
  String.raw`(?:[,·/][^\S\n]*)?(?:(?:합계|총액|금액|${wordsFor('deposit', 'advanceIn')})[^\S\n]*:?[^\S\n]*)?\*{3}원(?=[^\S\n]*(?:\n|$))`,
  'g',
);

/** For a paper that names the work and not its price. */
export const withoutSums = (text: string) =>
  hideSums(text)
    .replace(PARTS, ' ')
    // The comma before a line's last sum goes with it, and so does what names it.
    .replace(LAST_SUM, ' ')
    .replaceAll(HIDDEN, ' ')
    .replace(/[^\S\n]+/g, ' ')
    .trim();

export interface Restored {
  text: string;
  /** What the editor has deleted unseen: each sum, and the line that it stood in. */
  lost: { sum: string; line: string }[];
}

/** Puts the sums back into an edited text that `hideSums` has made of `original`. */
export function restoreSums(original: string, edited: string): Restored {
  const shown = hideSums(original);
  if (edited === shown) return { text: original, lost: [] };
  const sums = findFigures(original).map(({ start, end }) => ({
    sum: original.slice(start, end),
    line: original.slice(original.lastIndexOf('\n', start - 1) + 1).split('\n', 1)[0]!,
  }));
  const pieces = edited.split(HIDDEN);
  const kept = Math.min(pieces.length - 1, sums.length);
  // What was deleted lies between the unchanged beginning and the unchanged end.
  let same = 0;
  while (same < edited.length && edited[same] === shown[same]) same++;
  const first = Math.min(kept, edited.slice(0, same).split(HIDDEN).length - 1);
  const from = sums.length - (kept - first);
  const inPlace = [...sums.slice(0, first), ...sums.slice(from)];
  return {
    text: pieces.reduce((text, piece, i) => text + (inPlace[i - 1]?.sum ?? '') + piece),
    lost: sums.slice(first, from),
  };
}
