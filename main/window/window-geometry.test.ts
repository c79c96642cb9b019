/*
 * Checks where the window is placed, grown and restored as arithmetic on plain rectangles, without
 * Electron or a real screen. The tables share a few made-up work areas and one helper that builds
 * a rectangle. Expected places are written out in full, so a changed share, margin or limit shows
 * up as a different number.
 */
import { expect, test } from 'vitest';
import type { Bounds } from '../config-types';
import {
  defaultBounds,
  fillsWorkArea,
  grownBounds,
  miniWidgetBounds,
  opacityFrom,
  placeAtStart,
  restoredBounds,
} from './window-geometry';

/**
 * Size comes first and place last: area(540, 700, 50, 60) is 540 wide and stands at x = 50.
 */
const area = (width: number, height: number, x = 0, y = 0): Bounds => ({ x, y, width, height });
const fullHd = area(1920, 1040);
const left = area(1920, 1080, -1920);

// The mini widget's 430 pixels become 540, so x moves from 1474 to 1920 - 540 = 1380. The lowest
// title bar allowed is at 1040 - 60 = 980; one pixel further down, the window is centred anew at
// 1240 by 850.
test.each<[string, Partial<Bounds>, Bounds, Bounds]>([
  ['first start on a small screen', { width: 1180, height: 820 }, area(1366, 728), area(1180, 728, 93, 0)],
  ['no saved size', {}, fullHd, area(1220, 840, 350, 100)],
  ['too narrow', { ...area(400, 700), x: 50, y: 60 }, fullHd, area(540, 700, 50, 60)],
  ['the mini widget', area(430, 700, 1474, 60), fullHd, area(540, 700, 1380, 60)],
  ['title bar just above the foot', area(1000, 700, 100, 980), fullHd, area(1000, 700, 100, 980)],
  ['title bar below the foot', area(1000, 700, 100, 981), fullHd, area(1240, 850, 340, 95)],
  ['on a screen left of the main one', area(900, 700, -1500, 40), left, area(900, 700, -1500, 40)],
  ['on a screen that is gone', area(900, 700, 5000, 40), fullHd, area(1240, 850, 340, 95)],
])('opens in a place that can be reached: %s', (_case, saved, target, expected) => {
  expect(placeAtStart(saved, target, [target])).toEqual(expected);
});

test('a window within 40 pixels of the work area counts as filling it', () => {
  // The height differs by exactly 40, which still counts; 999 makes it 41.
  expect(fillsWorkArea(area(1900, 1000), fullHd)).toBe(true);
  expect(fillsWorkArea(area(1900, 999), fullHd)).toBe(false);
});

// A width of 1900 isn't below 1920 - 40, and x = -1500 lies left of -40, so both remembered places
// are dropped.
test.each<[string, Bounds | null, Bounds]>([
  ['the remembered place', area(1000, 700, 30, 40), area(1000, 700, 30, 40)],
  ['nothing remembered', null, area(1220, 840, 350, 100)],
  ['as wide as the screen', area(1900, 800), area(1220, 840, 350, 100)],
  ['on the screen to the left', area(1000, 700, -1500, 0), area(1220, 840, 350, 100)],
])('a filled screen is left for a smaller window: %s', (_case, remembered, expected) => {
  expect(restoredBounds(remembered, fullHd)).toEqual(expected);
});

// At the corner, 1200 + 900 would pass the right edge at 1920, so x becomes 1020, and y becomes
// 1040 - 800 = 240 likewise.
test.each<[string, Bounds, { width?: number; height?: number }, Bounds | null]>([
  ['wider than the screen', area(1000, 700, 300, 50), { width: 2000 }, area(1920, 700, 0, 50)],
  ['smaller than it is', area(1000, 700), { width: 300, height: 200 }, null],
  [
    'moves in from the corner',
    area(600, 600, 1200, 400),
    { width: 900, height: 800 },
    area(900, 800, 1020, 240),
  ],
  ['never shrinks', area(2200, 700, 0, 0), { height: 900 }, area(2200, 900, 0, 0)],
  ['not a number', area(1000, 700), { width: Number.NaN }, null],
])('grows for a large dialog: %s', (_case, window, wanted, expected) => {
  expect(grownBounds(window, wanted, fullHd)).toEqual(expected);
});

test('the mini widget stands at the right edge, as high as the screen allows', () => {
  expect(miniWidgetBounds(area(1180, 600, 100, 80), area(1920, 1080))).toEqual(area(430, 700, 1474, 80));
  // On the low screen the height is 700 - 20 = 680, which leaves y no more than 20.
  expect(miniWidgetBounds(area(1180, 600, 100, 80), area(1366, 700))).toEqual(area(430, 680, 920, 20));
  expect(defaultBounds(fullHd)).toEqual(area(1220, 840, 350, 100));
});

// Zero and text that is no number give the default 0.92, not the lower limit of 0.2.
test.each([
  [0, 0.92],
  [0.1, 0.2],
  [1.5, 1],
  ['흐리게', 0.92],
  [0.5, 0.5],
])('opacity %s becomes %s', (asked, applied) => {
  expect(opacityFrom(asked)).toBe(applied);
});
