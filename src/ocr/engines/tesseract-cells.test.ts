/*
 * Lays words side by side for cellsOf and hands readTsv a small table, then compares the cell
 * texts and box edges that come out.
 */
import { expect, test } from 'vitest';
import { cellsOf, readTsv } from './tesseract-cells';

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
  // 대 stays because 명 begins 2 further on, less than half of 대's width.
  expect(cellsWith([['대', 4], ['명', 93], ['아크릴', 97], ['~', 9]])).toEqual(['대명아크릴']); // biome-ignore format: words
});

test('a ruled line stands between two cells, however close they are', () => {
  const words = ['대명아크릴', '_', 'ㅣ', '성명', 'ㅣ', '정미란'].map((text): [string, number] => [text, 90]);
  expect(cellsWith(words)).toEqual(['대명아크릴', '성명', '정미란']);
});

test('an amount behind a won sign is read, however unsure the engine is of the sign', () => {
  // Without its sign the amount counts as 60 instead of 4, which passes the least of 25.
  expect(cellsWith([['\\6,364', 4]])).toEqual(['6,364']);
  expect(cellsWith([['\\/,000', 0]])).toEqual([]);
});

test("a word's first syllable ends where the next one begins, whatever box the engine gives it", () => {
  const word = (text: string, left: number, width: number) =>
    `5\t1\t1\t1\t1\t1\t${left}\t0\t${width}\t20\t93\t${text}`;
  const [line] = readTsv(
    ['4\t1\t1\t1\t1\t0\t0\t0\t90\t20\t-1', word('대', 0, 90), word('한', 30, 28)].join('\n'),
    '대한',
  );
  expect(line!.words.map(({ box }) => [box.x0, box.x1])).toEqual([
    [0, 30],
    [30, 58],
  ]);
});
