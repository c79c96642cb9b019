/*
 * Checks which part of an order line is taken as a size, and how many millimetres its sides have.
 */
import { expect, test } from 'vitest';
import { findSizes } from './sizes';

test.each([
  ['현수막 600 * 900 2장', '600 * 900'],
  ['1200x300x5mm 현판 3T', '1200x300x5mm, 3T'],
  ['채널 4,200mm', '4,200mm'],
  ['가로 1.2m 세로 0.9m', '가로 1.2m 세로 0.9m'],
  ['5,000 x 900 5만원', '5,000 x 900'],
  ['규격은 4,000 입니다', '규격은 4,000'],
  ['가로 3000*600 2장', '가로 3000*600'],
  ['2400x1200x5T', '2400x1200, 5T'],
  ['아크릴 500에 700 5티', '500에 700, 5티'],
  ['3만원 x 2개', ''],
  ['2EA × 850,000', ''],
])('"%s" has the sizes "%s"', (text, expected) => {
  // Two sizes in one line are joined by a comma; none gives an empty string.
  expect(
    findSizes(text)
      .map(({ start, end }) => text.slice(start, end))
      .join(', '),
  ).toBe(expected);
});

test.each([
  ['600x900', [600, 900]],
  ['1.2x0.9m', [1200, 900]],
  ['4,200mm', [4200]],
  ['A4', [210, 297]],
  ['12V', []],
])('%s is %j mm', (text, sides) => {
  // 12V must still be found as a size, with no sides: finding nothing would give undefined and
  // fail.
  expect(findSizes(text)[0]?.sides).toEqual(sides);
});
