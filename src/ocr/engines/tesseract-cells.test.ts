import { expect, test } from 'vitest';
import { cellsOf } from './tesseract-cells';

test('a ruled line stands between two cells, however close they are', () => {
  const words = ['대명아크릴', '_', 'ㅣ', '성명', 'ㅣ', '정미란'].map((text, at) => ({
    text,
    isApart: false,
    confidence: 90,
    box: { x0: at * 20, y0: 0, x1: at * 20 + 18, y1: 20 },
  }));
  expect(cellsOf([{ height: 20, words }]).map(({ text }) => text)).toEqual(['대명아크릴', '성명', '정미란']);
});
