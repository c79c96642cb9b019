/*
 * Flattens the synonym groups and lists entries whose exact text came earlier.
 */
import { expect, test } from 'vitest';
import { SYNONYMS } from './vocabulary';

test('each word stands in the table once', () => {
  const words = SYNONYMS.flat();
  expect(words.filter((word, at) => words.indexOf(word) !== at)).toEqual([]);
});
