/** The words that Tesseract found, joined into the cells of a table. */
import type { OcrTextBox } from '../reading/table-text';

export interface Box {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

export interface Word {
  text: string;
  /** Whether a space stands before it. The engine takes most Korean syllables for words of their own. */
  isApart: boolean;
  confidence: number;
  box: Box;
}

export interface TextLine {
  height: number;
  words: Word[];
}

const LINE = '4';
const WORD = '5';

/** Tesseract's table of all that it found: a row for each line, followed by rows for its words. */
export function readTsv(tsv: string, plainText: string): TextLine[] {
  const lines: TextLine[] = [];
  let end = 0;
  for (const row of tsv.split('\n')) {
    const [level, , , , , , left, top, width, height, confidence, text = ''] = row.split('\t');
    if (level === LINE) lines.push({ height: Number(height), words: [] });
    if (level !== WORD) continue;
    const [x0, y0] = [Number(left), Number(top)];
    const box = { x0, y0, x1: x0 + Number(width), y1: y0 + Number(height) };
    // Only the plain text has the spaces.
    const start = Math.max(end, plainText.indexOf(text, end));
    const isApart = /\s/.test(plainText.slice(end, start));
    end = start + text.length;
    // The first syllable of a word may have the box of the whole word.
    const before = lines.at(-1)?.words.at(-1);
    if (before && x0 > before.box.x0) before.box.x1 = Math.min(before.box.x1, x0);
    lines.at(-1)?.words.push({ text, isApart, confidence: Number(confidence), box });
  }
  return lines;
}

/** The mean over all words, 0 to 100. */
export function confidenceOf(lines: readonly TextLine[]): number {
  const words = lines.flatMap((line) => line.words).filter(({ text }) => text.trim());
  return words.reduce((sum, { confidence }) => sum + confidence, 0) / Math.max(1, words.length);
}

const LEAST_CONFIDENCE = 25;
/** What remains of a table's lines. */
const STROKES = /^[|_ㅣ~\-—.,:;'"`ㆍ·。、[\]()]+$/;
/** The line between two cells. */
const RULE = /^[|_ㅣ]+$/;
/** 대:4 명:93 아크릴:97 is 대명아크릴: a syllable that stands close to the others isn't dropped from the middle of a name. */
const isInWord = ({ text, box }: Word, beside: readonly (Word | undefined)[]) =>
  /^[가-힣]+$/.test(text) &&
  beside.some(
    (next) =>
      next &&
      /^[가-힣]/.test(next.text) &&
      next.confidence >= LEAST_CONFIDENCE &&
      Math.max(next.box.x0 - box.x1, box.x0 - next.box.x1) < (box.x1 - box.x0) / 2,
  );
/** A gap to the next cell, as a part of the line's height. */
const NEXT_CELL = 1.4;

/** The Korean model has no won sign. It takes it for a backslash, and is as unsure of the whole amount as of that. */
const WON_SIGN = /^[\\₩](?=\d{1,3}(?:,\d{3})*$)/;
const READABLE = 60;
const withoutWonSign = (word: Word): Word =>
  WON_SIGN.test(word.text)
    ? { ...word, text: word.text.replace(WON_SIGN, ''), confidence: Math.max(READABLE, word.confidence) }
    : word;

export function cellsOf(lines: readonly TextLine[]): OcrTextBox[] {
  return lines.flatMap(({ height, words: found }) => {
    const words = found.map(withoutWonSign);
    const cells: { text: string; confidences: number[]; box: Box }[] = [];
    let isNextCell = true;
    for (const [at, word] of words.entries()) {
      const { text, isApart, confidence, box } = word;
      const cell = cells.at(-1);
      const isRule = RULE.test(text);
      isNextCell ||= isRule;
      const isNoise = STROKES.test(text) && (!cell || confidence < READABLE);
      const isDoubtful = confidence < LEAST_CONFIDENCE && !isInWord(word, [words[at - 1], words[at + 1]]);
      if (isRule || isNoise || isDoubtful) continue;
      if (!cell || isNextCell || (box.x0 - cell.box.x1) / height >= NEXT_CELL) {
        cells.push({ text, confidences: [confidence], box });
        isNextCell = false;
        continue;
      }
      cell.text += (isApart ? ' ' : '') + text;
      cell.confidences.push(confidence);
      cell.box = {
        x0: cell.box.x0,
        y0: Math.min(cell.box.y0, box.y0),
        x1: box.x1,
        y1: Math.max(cell.box.y1, box.y1),
      };
    }
    return cells.map(({ text, confidences, box: { x0, y0, x1, y1 } }) => ({
      text,
      mean: confidences.reduce((sum, confidence) => sum + confidence, 0) / confidences.length / 100,
      box: [
        [x0, y0],
        [x1, y0],
        [x1, y1],
        [x0, y1],
      ] as const,
    }));
  });
}
