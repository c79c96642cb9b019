/*
 * Feeds lists of old ranks to `repairRanks` and expects exact results: usable ranks stay, new ones
 * fit around them, and a full renumbering comes last.
 */
import { expect, test } from 'vitest';
import { repairRanks } from './ranks';

const NEW = undefined;

test.each([
  ['a new list', [NEW, NEW], [0, 1]],
  ['new rows at both ends and between', [NEW, 0, NEW, 1, NEW], [-1, 0, 0.5, 1, 2]],
  ['two rows moved to the front', [3, 4, 0, 1, 2], [-2, -1, 0, 1, 2]],
  ['equal ranks from two windows', [0, 0, 1], [-1, 0, 1]],
  ['no number left in between', [1, NEW, 1 + Number.EPSILON], [0, 1, 2]],
])('%s', (_, before, after) => {
  expect(repairRanks(before)).toEqual(after);
});
