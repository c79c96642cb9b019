/*
 * Korean order lines are checked for what they count, with prices and look-alike words left out.
 */
import { expect, test } from 'vitest';
import { findQuantities } from './quantities';

test.each([
  ['수량: 1,000장', [1000, '장']],
  ['전단지 1만 2천장 15만원', [12_000, '장']],
  ['현수막2개 개당 3만원', [2, '개']],
  ['2EA × 850,000', [2, 'EA']],
  ['썬팅 12.5헤베', [12.5, '헤베']],
  ['배너 두 개랑', [2, '개']],
  ['수량 20', [20, '']],
  ['배너 45,000x3', [3, '']],
  ['현수막 600x900 x 3장', [3, '장']],
  ['유리 두쪽 한쪽 4만원', [2, '개', 1, '개']],
  ['벽 한쪽 도색 20만원', []],
  ['천장 공사 50만원', []],
  ['장당 3만원', []],
  ['세종 현수막', []],
  ['10부터 3개월', []],
])('"%s" counts %j', (text, expected) => {
  // Flattened, so 두쪽 and 한쪽 give four entries in a row, and no find gives an empty list.
  expect(findQuantities(text).flatMap(({ value, unit }) => [value, unit])).toEqual(expected);
});
