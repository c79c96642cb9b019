/*
 * Runs tables of typed sizes, file names and picture shapes through the three functions that deal
 * with a sign's size. The rows cover units, thousands separators, depths and text that holds no
 * usable size. A new way of writing a size needs just a new row.
 */
import { expect, test } from 'vitest';
import { extractAutoSpecFromFilename, isFilledBy, parseDpsSpecDimensions } from './dimensions';

test.each([
  ['600*1800', '600 mm', '1,800 mm', '', '600 × 1,800 mm'],
  ['4,200 × 950mm', '4,200 mm', '950 mm', '', '4,200 × 950 mm'],
  ['W600 x H1800 x D50', '600 mm', '1,800 mm', '50 mm', '600 × 1,800 × 50 mm'],
  ['가로 600 세로 1800', '600 mm', '1,800 mm', '', '600 × 1,800 mm'],
  ['정면 60cm x 180cm 내외', '60 cm', '180 cm', '', '60 × 180 cm'],
  ['규격 3000 × 600', '3,000 mm', '600 mm', '', '3,000 × 600 mm'],
  ['2400x1200x5T', '2,400 mm', '1,200 mm', '5 mm', '2,400 × 1,200 × 5 mm'],
  ['1.5m x 2m', '1.5 m', '2 m', '', '1.5 × 2 m'],
  ['1.5m x 950mm x 120mm', '1.5 m', '950 mm', '120 mm', '1.5 m × 950 mm × 120 mm'],
  ['600,1800', '600 mm', '1,800 mm', '', '600 × 1,800 mm'],
  ['4,345×1,570mm', '4,345 mm', '1,570 mm', '', '4,345 × 1,570 mm'],
  ['4,200mm', '4,200mm', '', '', '4,200mm'],
  ['LED 12V 350W 채널 5,000 x 900', '5,000 mm', '900 mm', '', '5,000 × 900 mm'],
  ['전면간판 ', '전면간판', '', '', '전면간판'],
  ['0x100', '0x100', '', '', '0x100'],
])('the size %s is read', (typed, wText, hText, dText, cleanSpec) => {
  // The numbers are worked out from the expected texts: '1,800 mm' gives 1800, and an empty depth
  // gives NaN and so 0. An empty height marks a row without a size, where all three must be 0.
  const numberIn = (text: string) => (hText ? Number.parseFloat(text.replaceAll(',', '')) || 0 : 0);
  const [rawW, rawH, rawD] = [wText, hText, dText].map(numberIn);
  const texts = { wText, hText, dText, cleanSpec };
  expect(parseDpsSpecDimensions(typed)).toEqual({ hasWH: hText !== '', rawW, rawH, rawD, ...texts });
});

// 90x240 is multiplied by ten because the name speaks of a banner, while 50x70 on a poster is too
// small for millimetres and gives nothing.
test.each([
  ['A안_600x1800', '600*1800'],
  ['현수막 90x240', '900*2400'],
  ['포스터 50x70', ''],
  ['90x240cm', '900*2400'],
  ['IMG 20261216 1830', ''],
  ['시안_1234567x900', ''],
])('the file name %s tells the size %s', (name, size) => {
  expect(extractAutoSpecFromFilename(name)).toBe(size);
});

// 2,400 by 480 has a ratio of 5. A picture of 3000 × 2200 has 1.36, far off; 2000 × 420 has 4.76,
// which is near enough.
test.each([
  ['2,400×480mm', 3000, 2200, false],
  ['2,400×480mm', 2000, 420, true],
  ['가로 60cm 세로 1.8m', 600, 1800, true],
  ['1식', 3000, 2200, true],
])('a sign of %s fills a picture of %i × %i: %s', (spec, width, height, isFilled) => {
  expect(isFilledBy({ width, height }, spec)).toBe(isFilled);
});
