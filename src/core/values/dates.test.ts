/*
 * Checks how `formatDateTimeKR` answers input that holds no readable date.
 */
import { expect, test } from 'vitest';
import { formatDateTimeKR } from './dates';

test('a time that is none is shown as it stands', () => {
  expect(formatDateTimeKR('')).toBe('-');
  expect(formatDateTimeKR('어제')).toBe('어제');
});
