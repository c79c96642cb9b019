/*
 * Checks short won amounts: 123,456,789 rounds to 123,457 thousand, hence 12,345.7만원.
 */
import { expect, test } from 'vitest';
import { formatKRWShort } from './money';

test.each([
  [0, ''],
  ['abc', ''],
  [9_999, '9,999원'],
  [15_000, '1.5만원'],
  [123_456_789, '12,345.7만원'],
])('short amount of %s', (amount, text) => expect(formatKRWShort(amount)).toBe(text));
