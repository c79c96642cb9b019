/*
 * Checks the cleaning of a page on drawn pictures of 400 by 300 pixels, whose ink is given by a
 * function of the position. The small steps (`contrastOf`, `eraseRules`, `findTilt`) are tried
 * alone, and `cleanPage` on whole photos: askew, on their side, on a desk, creased or faded. Text
 * is imitated by blocks that repeat every 16 pixels along a line, with a line every 40, so a test
 * can tell from a position whether ink belongs there.
 */
import { expect, test } from 'vitest';
import { cleanPage, contrastOf, eraseRules, findTilt, type GreyImage, rotate } from './page-cleaning';

// 165 falls in the lighter branch and gives 235. One step darker, -1 * 1.35 + 145 rounds to 144.
// 57 would give -0.8 and is held at 0.
test.each([
  ['the darkest paper', 165, 235],
  ['the lightest ink', 164, 144],
  ['black ink', 57, 0],
])('contrast: %s', (_, grey, expected) => {
  expect(contrastOf(grey)).toBe(expected);
});

/** Ink where `isInk` says so. */
const draw = (isInk: (x: number, y: number) => boolean): GreyImage => ({
  width: 400,
  height: 300,
  data: Uint8Array.from({ length: 400 * 300 }, (_, at) => (isInk(at % 400, Math.floor(at / 400)) ? 0 : 255)),
});
const inkAt = ({ width, data }: GreyImage, x: number, y: number) => data[y * width + x]! < 128;

test('the rules of a table go, and the letters that touch them stay', () => {
  // The level rule is 3 pixels thick and the upright one a single pixel. The letter is 40 high
  // where it crosses the rule, far above `THICKEST_RULE`, and this saves it.
  const isRule = (x: number, y: number) => (y >= 100 && y < 103 && x > 20 && x < 380) || x === 200;
  const isLetter = (x: number, y: number) => x >= 50 && x < 60 && y >= 80 && y < 120;
  const page = draw((x, y) => isRule(x, y) || isLetter(x, y));
  eraseRules(page);
  expect([inkAt(page, 300, 101), inkAt(page, 200, 250)]).toEqual([false, false]);
  expect([inkAt(page, 55, 85), inkAt(page, 55, 101), inkAt(page, 55, 115)]).toEqual([true, true, true]);
});

const asPhoto = ({ width, height, data }: GreyImage) => ({
  width,
  height,
  data: Uint8ClampedArray.from({ length: 4 * data.length }, (_, at) => data[at >> 2]!),
});

// The dashes have gaps of 6 pixels, too wide for `GAP` but within `DASH_GAP`. The cell's border is
// only 39 high, shorter than `LEAST_RULE`, and goes only because it ends at rules already found
// above and below.
test.each([
  ['the dashes across a receipt', (x: number, y: number) => y >= 92 && y < 94 && x % 14 < 8],
  ['a cell', (x: number, y: number) => y === 92 || y === 132 || (y > 92 && y < 132 && x === 204)],
])('%s leaves nothing on a page that lies askew', (_, isLine) => {
  const isText = (x: number, y: number) => x > 40 && x < 360 && y % 40 > 28 && x % 16 < 10;
  const photo = rotate(
    draw((x, y) => isText(x, y) || (isLine(x, y) && x > 40 && x < 360)),
    1.3,
  );
  const page = cleanPage(asPhoto(photo));
  // Between two lines of text.
  const left = page.data.subarray(84 * page.width, 105 * page.width).filter((value) => value < 200);
  expect(left.length).toBeLessThan(4);
});

test.each([-3, 0, 2])('lines of text that fall by %i degrees are levelled', (degrees) => {
  const lines = draw((x, y) => x > 40 && x < 360 && y % 40 > 28 && x % 16 < 10);
  const photo = rotate(lines, degrees);
  // A turn by a positive angle makes lines fall to the right, the same sign that `findTilt`
  // returns. Turning back by the negative must therefore leave the page nearly level.
  expect(Math.abs(findTilt(photo) - degrees)).toBeLessThanOrEqual(0.4);
  expect(Math.abs(findTilt(rotate(photo, -findTilt(photo))))).toBeLessThanOrEqual(0.4);
});

test.each([
  ['level', (x: number, y: number) => y % 40 > 28 && x % 16 < 10, 0],
  ['on their side', (x: number, y: number) => x % 40 > 28 && y % 16 < 10, 90],
])('lines of text that are %s', (_, isText, turn) => {
  // A receipt may fill a corner of the picture.
  for (const right of [360, 130]) {
    const { width, height, data } = draw((x, y) => x > 40 && x < right && y > 40 && y < 260 && isText(x, y));
    const rgba = Uint8ClampedArray.from({ length: 4 * data.length }, (_, at) => data[at >> 2]!);
    expect(cleanPage({ width, height, data: rgba }).turn).toBe(turn);
  }
});

test('a page that lies on a dark desk is read as if it were scanned', () => {
  // The margin of 48 pixels leaves whole tiles of desk at each edge. They take over the paper's
  // light of 230, so the desk's 80 becomes about 86, still dark enough to be painted over as one
  // thick area.
  const isPaper = (x: number, y: number) => x >= 48 && x < 352 && y >= 48 && y < 252;
  const isText = (x: number, y: number) =>
    x > 70 && x < 330 && y > 70 && y < 230 && y % 40 > 28 && x % 16 < 10;
  const { width, height, data } = draw(isText);
  const rgba = Uint8ClampedArray.from({ length: 4 * data.length }, (_, at) => {
    const [x, y] = [(at >> 2) % width, Math.floor((at >> 2) / width)];
    return isPaper(x, y) ? (isText(x, y) ? 30 : 230) : 80;
  });
  const page = cleanPage({ width, height, data: rgba });
  const inkBeside = page.data.filter(
    (value, at) => value < 128 && !isText(at % width, Math.floor(at / width)),
  );
  expect([page.turn, inkBeside.length, inkAt(page, 96, 110)]).toEqual([0, 0, true]);
});

test('the names between the messages of a chat stay', () => {
  // The grey of 203 is below 0.85 * 255, so it counts as a sheet of its own that reaches the edge.
  // Only the ink of the name, about 0.3 percent of it, keeps it from being taken for the desk. Lit
  // like the messages it would come to 197, below `INK`, and be erased together with the name.
  const isMessage = (x: number, y: number) => x >= 40 && x < 300 && y >= 120 && y < 220;
  const isText = (x: number, y: number) =>
    (y > 130 && y < 210 && x > 60 && x < 280 && y % 40 > 30 && x % 16 < 8) ||
    (y > 30 && y < 40 && x > 60 && x < 122 && x % 16 < 8);
  const { width, height, data } = draw(isText);
  const rgba = Uint8ClampedArray.from({ length: 4 * data.length }, (_, at) => {
    const [x, y] = [(at >> 2) % width, Math.floor((at >> 2) / width)];
    return isText(x, y) ? 30 : isMessage(x, y) ? 255 : 203;
  });
  expect(inkAt(cleanPage({ width, height, data: rgba }), 96, 35)).toBe(true);
});

test('a crease that leads from the desk across a line of text takes nothing of it', () => {
  const isPaper = (x: number, y: number) => x >= 48 && x < 352 && y >= 48 && y < 252;
  const isText = (x: number, y: number) =>
    x > 70 && x < 330 && y > 70 && y < 230 && y % 40 > 20 && x % 16 < 6;
  // Four pixels are too thin for `findThick`, so the desk's area doesn't spread along the crease.
  // It is long enough to go as a rule instead, while the letters it crosses are 19 high and stay.
  const isCrease = (y: number) => y >= 148 && y < 152;
  const { width, height, data } = draw(isText);
  const rgba = Uint8ClampedArray.from({ length: 4 * data.length }, (_, at) => {
    const [x, y] = [(at >> 2) % width, Math.floor((at >> 2) / width)];
    return isPaper(x, y) ? (isText(x, y) ? 30 : isCrease(y) ? 120 : 230) : 80;
  });
  const page = cleanPage({ width, height, data: rgba });
  expect([inkAt(page, 98, 143), inkAt(page, 98, 156), inkAt(page, 105, 150)]).toEqual([true, true, false]);
});

test('print that has faded is as dark as the rest, and what shines through is left pale', () => {
  const isText = (x: number, y: number) =>
    x > 40 && x < 360 && y > 40 && y < 260 && y % 40 > 28 && x % 16 < 10;
  const { width, height, data } = draw(isText);
  // Under even light 185 becomes 183, which `contrastOf` alone would turn almost white.
  // `refreshPrint` brings it to about 60 first. 232 becomes 230, lighter than `PALEST`, and gets
  // no gain.
  const inkOf = (x: number) => (x < 120 ? 40 : x < 240 ? 185 : 232);
  const rgba = Uint8ClampedArray.from({ length: 4 * data.length }, (_, at) => {
    const [x, y] = [(at >> 2) % width, Math.floor((at >> 2) / width)];
    return isText(x, y) ? inkOf(x) : 250;
  });
  const page = cleanPage({ width, height, data: rgba });
  expect([inkAt(page, 84, 110), inkAt(page, 196, 110), inkAt(page, 340, 110)]).toEqual([true, true, false]);
});
