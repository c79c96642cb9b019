/*
 * Checks that unusable stored weights give way to equal ones, and that a dragged border keeps its
 * pair's sum.
 */
import { expect, test } from 'vitest';
import { moveBorder, readWeights } from './column-widths';

test('a dragged weekday border takes from its neighbour and leaves it a rest', () => {
  const equal = readWeights([1, 1, 1, 1, 1, 1, 0.1]);
  expect(equal).toEqual(Array(7).fill(1));
  expect(moveBorder(equal, 2, 0.25)).toEqual([1, 1, 1.5, 0.5, 1, 1, 1]);
  // 1 − 0.9 × 2 would be −0.8, so the column stops at 0.45.
  expect(moveBorder(equal, 0, -0.9).slice(0, 2)).toEqual([0.45, 1.55]);
});
