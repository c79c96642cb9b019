/*
 * Two pure functions are checked here with plain numbers, so no window has to be opened.
 */
import { expect, test } from 'vitest';
import { fitsPortrait, type LayoutMode, nextLayoutMode } from './layout';

// 1200 × 1110 is upright by its ratio alone, as 0.92 × 1200 = 1104; 1024 × 700 is flat, which
// lowers the width limit to 700.
test.each([
  [1000, 800, true],
  [1600, 900, false],
  [1024, 700, false],
  [1200, 1110, true],
])('a window of %i × %i is upright: %s', (width, height, upright) => {
  expect(fitsPortrait(width, height)).toBe(upright);
});

test('the layout button goes to the other layout first, and comes back to automatic', () => {
  const press = (portrait: boolean) => {
    let mode: LayoutMode = 'auto';
    return Array.from({ length: 3 }, () => (mode = nextLayoutMode(mode, portrait)));
  };
  expect(press(false)).toEqual(['portrait', 'landscape', 'auto']);
  expect(press(true).slice(0, 2)).toEqual(['landscape', 'auto']);
});
