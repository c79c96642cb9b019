/*
 * Checks the placement rules of both pop-outs as plain arithmetic, with made-up desks in place of
 * real displays. Each table row names a case and gives the saved or current bounds, the desk and
 * the bounds expected. The first table takes a window that is already open, the other two the
 * opening of the assistant and of the chat. Expected values are exact, so a change to a gap, a
 * margin or a default size in the placement code shows up here as changed numbers.
 */
import { expect, test } from 'vitest';
import type { Bounds } from '../config-types';
import { clampAiPopoutBounds, type Desk, placeAiPopout, placeChatPopout } from './placement';

/**
 * The size comes first and the position second, so `area(465, 680, 1700, 100)` is a window of 465
 * by 680 at x 1700, y 100.
 */
const area = (width: number, height: number, x = 0, y = 0): Bounds => ({ x, y, width, height });
const fullHd = area(1920, 1040);
/**
 * Joins the right edge of `fullHd` but lies lower: it spans x 1920 to 3286 and y 200 to 928, so
 * there is no screen beside the top 200 pixels of the first display.
 */
const small = area(1366, 728, 1920, 200);
const one: Desk = { workAreas: [fullHd], reference: fullHd, calendar: null };
const two: Desk = { ...one, workAreas: [fullHd, small] };
const at = (calendar: Bounds): Desk => ({ ...one, calendar });

// In the first row the window would end at 2165 on a screen 1920 wide, so x becomes 1920 - 465 =
// 1455. In the seam row its middle, 1932.5, lies on the second display, so it may stay across
// both.
test.each<[string, Bounds, Desk, Bounds]>([
  ['half beyond the right edge', area(465, 680, 1700, 100), one, area(465, 680, 1455, 100)],
  ['wider than the screen', area(3000, 680, -200, 100), one, area(1904, 680, 0, 100)],
  ['too small', area(200, 300, 50, 60), one, area(340, 420, 50, 60)],
  ['across the seam of two displays', area(465, 680, 1700, 220), two, area(465, 680, 1700, 220)],
  ['below the foot of its display', area(465, 680, 1700, 600), two, area(465, 680, 1700, 360)],
  // The second display begins 200 pixels lower: there is no screen behind this title bar.
  ['title bar above the lower display', area(465, 680, 2100, -300), two, area(465, 680, 1455, 0)],
  ['on a display that is gone', area(465, 680, 3400, 500), two, area(465, 680, 2821, 360)],
  ['on a display that is gone, one left', area(465, 680, 3400, 500), one, area(465, 680, 1455, 360)],
  ['on a display left of the main one', area(465, 680, -1500, 40), one, area(465, 680, 0, 40)],
])("brings the assistant's window back on the screen: %s", (_case, bounds, desk, expected) => {
  expect(clampAiPopoutBounds(bounds, desk)).toEqual(expected);
});

// Beside the calendar there must be 465 + 16 = 481 free pixels, while the gap left is 12: a
// calendar ending at 1100 puts the window at 1112. The middle is (1920 - 465) / 2 = 727.5, rounded
// to 728. A saved width without a position is ignored altogether.
test.each<[string, Partial<Bounds> | null, boolean, Desk, Bounds]>([
  ['where it was', area(500, 600, 30, 40), false, one, area(500, 600, 30, 40)],
  ['right of the calendar', null, false, at(area(1000, 800, 100, 50)), area(465, 680, 1112, 50)],
  ['left of a calendar at the edge', null, false, at(area(1000, 800, 920, 900)), area(465, 680, 443, 350)],
  ['in the middle for want of room', null, false, at(area(1400, 800, 250, 50)), area(465, 680, 728, 180)],
  ['in the middle when asked', area(500, 600, 30, 40), true, at(area(600, 800)), area(465, 680, 728, 180)],
  ['without a place', { width: 900 }, false, one, area(465, 680, 728, 180)],
])('the assistant opens %s', (_case, saved, forceCenter, desk, expected) => {
  expect(placeAiPopout(saved, desk, forceCenter)).toEqual(expected);
});

// The chat tries the left side first: 500 - 420 - 12 = 68. A saved place partly off the screen is
// kept, as long as the window can be reached; otherwise x is 1920 - 420 - 24 = 1476 and y is 40.
test.each<[string, Partial<Bounds> | null, Desk, Bounds]>([
  ['left of the calendar', null, at(area(1000, 800, 500, 50)), area(420, 650, 68, 50)],
  ['right of a calendar at the edge', null, at(area(1000, 800, 0, 3)), area(420, 650, 1012, 10)],
  ['at the right for want of room', null, at(area(1400, 800, 250, 50)), area(420, 650, 1472, 195)],
  ['where it was, also partly off the screen', area(500, 600, -200, 900), one, area(500, 600, -200, 900)],
  ['as wide as the screen at most', area(3000, 300, 0, 0), one, area(1920, 650, 0, 0)],
  ['at the top when its title bar was out of reach', area(420, 650, 60, 981), one, area(420, 650, 1476, 40)],
  ['at the top when its display is gone', area(420, 650, 2500, 300), one, area(420, 650, 1476, 40)],
])('the chat opens %s', (_case, saved, desk, expected) => {
  expect(placeChatPopout(saved, desk)).toEqual(expected);
});
