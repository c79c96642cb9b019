/*
 * Gives `putLetters` hand-made findings of both models for one line and compares the words that
 * remain, in their order.
 */
import { expect, test } from 'vitest';
import { type Letter, putLetters } from './latin';
import { cellsOf, type TextLine } from './tesseract-cells';

/**
 * A word put in stands apart when the gap before it exceeds a quarter of this, 5 units.
 */
const HEIGHT = 20;
const box = (x0: number, x1: number) => ({ x0, x1, y0: 0, y1: HEIGHT });
/** Each word with where it begins and ends, as the Korean model found it. */
const lineOf = (...words: [text: string, x0: number, x1: number, confidence?: number][]): TextLine[] => [
  {
    height: HEIGHT,
    words: words.map(([text, x0, x1, confidence = 92]) => ({
      text,
      isApart: false,
      confidence,
      box: box(x0, x1),
    })),
  },
];
/** Ten units for each letter. */
const wordAt = (x0: number, text: string, ...confidences: number[]): Letter[] =>
  [...text].map((letter, at) => ({
    text: letter,
    confidence: confidences[at] ?? confidences.at(-1)!,
    box: box(x0 + 10 * at, x0 + 10 * at + 9),
  }));

// In 'LEDEE' the 70 is below 88 and ends the run, so LED replaces the 1000 whose centre it covers.
// '12v' passes with 89 because it begins with a figure; AM has 96, but where nothing was read 98
// is needed. Sums are replaced only if the Korean reading is below 60: 82 stays, 31 goes.
test.each<[string, TextLine[], Letter[][], string]>([
  [
    'LED모듈',
    lineOf(['1000', 0, 29, 62], ['모', 30, 48], ['듈', 50, 68]),
    [wordAt(0, 'LEDEE', 98, 98, 98, 70)],
    'LED모듈',
  ],
  [
    'SMPS 300W',
    lineOf(['51108', 0, 39, 69], ['300', 50, 89, 30]),
    [wordAt(0, 'SMPS', 98), wordAt(50, '300W', 99)],
    'SMPS 300W',
  ],
  ['12V', lineOf(['12', 0, 29, 43]), [wordAt(0, '12v', 89)], '12V'],
  ['Korean that looks like letters', lineOf(['등', 0, 18], ['록', 20, 38]), [wordAt(0, 'SEH', 98)], '등록'],
  ['an amount', lineOf(['86,000', 0, 59]), [wordAt(0, '86,000', 99)], '86,000'],
  [
    'a day that was lost',
    lineOf(['견적일', 0, 58]),
    [wordAt(80, '2026.', 99), wordAt(140, '12.', 98)],
    '견적일 2026. 12.',
  ],
  ['a sum of which it is sure', lineOf(['25,000', 0, 59, 82]), [wordAt(0, '26,000', 99)], '25,000'],
  ['a sum of which it is not', lineOf(['25,C00', 0, 59, 31]), [wordAt(0, '25,000', 99)], '25,000'],
  ['a crease', lineOf(['신광', 0, 38]), [wordAt(45, 'AM', 96)], '신광'],
])('%s', (_, lines, english, expected) => {
  // It returns nothing but changes the lines in place, so the same array is read afterwards.
  putLetters(lines, english);
  expect(
    cellsOf(lines)
      .map(({ text }) => text)
      .join(' '),
  ).toBe(expected);
});
