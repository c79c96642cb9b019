/*
 * Compares signs only, because cmpOtaSemver returns the difference between the first unequal
 * parts, whatever its size.
 */
import { expect, test } from 'vitest';
import { cmpOtaSemver } from './version';

test.each([
  ['1.2', '1.2.0', 0],
  ['V2.0', '1.9.9', 1],
  ['1.10.0', '1.9.9', 1],
  ['1.2.3-beta', '1.2.3', 0],
  ['1.2.x', '1.2.1', -1],
  ['1.0.0.1', '1.0.0', 1],
  ['', '0.0.1', -1],
])('%s against %s', (a, b, sign) => {
  expect(Math.sign(cmpOtaSemver(a, b))).toBe(sign);
});
