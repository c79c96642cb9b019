import { expect, test } from 'vitest';
import { cellsOf } from './tesseract-cells';

const cellsWith = (confidences: readonly [string, number][]) => {
  const words = confidences.map(([text, confidence], at) => ({
    text,
    isApart: false,
    confidence,
    box: { x0: at * 20, y0: 0, x1: at * 20 + 18, y1: 20 },
  }));
  return cellsOf([{ height: 20, words }]).map(({ text }) => text);
};

test('no name loses the syllable of which the engine is least sure', () => {
  expect(cellsWith([['대', 4], ['명', 93], ['아크릴', 97], ['~', 9]])).toEqual(['대명아크릴']); // biome-ignore format: words
});

test('a ruled line stands between two cells, however close they are', () => {
  const words = ['대명아크릴', '_', 'ㅣ', '성명', 'ㅣ', '정미란'].map((text): [string, number] => [text, 90]);
  expect(cellsWith(words)).toEqual(['대명아크릴', '성명', '정미란']);
});

test('an amount behind a won sign is read, however unsure the engine is of the sign', () => {
  expect(cellsWith([['\\6,364', 4]])).toEqual(['6,364']);
  expect(cellsWith([['\\/,000', 0]])).toEqual([]);
});
