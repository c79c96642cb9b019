/*
 * One whole order line is read, and both the spans and the words left over are checked.
 */
import { expect, test } from 'vitest';
import { readText } from './read';
import { wordsLeft } from './text';

test('every word has one meaning, or is left over', () => {
  const text = '하늘카페 010-1234-5678 현수막 600x900 2장 개당 3만원 부가세 별도';
  const spans = readText(text);
  // Sorted by place: the tax is looked for before the amount, yet stands behind it here.
  expect(spans.map(({ kind, start, end }) => [kind, text.slice(start, end)])).toEqual([
    ['code', '010-1234-5678'],
    ['size', '600x900'],
    ['quantity', '2장'],
    ['amount', '개당 3만원'],
    ['vat', '부가세 별도'],
  ]);
  expect(wordsLeft(text, spans).trim().split(/\s+/)).toEqual(['하늘카페', '현수막']);
});
