/*
 * Holds formatNumber to the browser's toLocaleString.
 */
import { expect, test } from 'vitest';
import { formatNumber } from './numbers';

test.each([0, 7, -1234, 999, 1000, 51_450_000, -12.5, 1234.567, 1234.5678, 0.1 + 0.2, 1e21, 1e-7])(
  '%d is written as the browser writes it',
  (value) => {
    // 0.1 + 0.2 has 17 decimals, so these limits all send it to the Intl formatter.
    for (const decimals of [0, 2, 3, 6])
      expect(formatNumber(value, decimals)).toBe(
        value.toLocaleString('ko-KR', { maximumFractionDigits: decimals }),
      );
  },
);
