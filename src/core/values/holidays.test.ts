/*
 * Pins holiday names by day: 2025-05-05 joins two, and 07-17 has one in 2026 but not in 2025.
 */
import { expect, test } from 'vitest';
import { getKoreanHolidayName } from './holidays';

test.each([
  ['2025-05-05', '어린이날·석탄일'],
  ['2029-05-05', '어린이날'],
  ['2026-06-03', '지방선거일'],
  ['2026-04-01', undefined],
  ['2025-07-17', undefined],
  ['2026-07-17', '제헌절'],
  ['', undefined],
])('holiday of %s', (day, name) => expect(getKoreanHolidayName(day)).toBe(name));
