/*
 * Decodes the PNG into pixels and reads the ICO as raw bytes, then looks up the same named points
 * in both, so the two pictures can't drift apart. A last test compares the ICO's length and
 * leading bytes.
 */
import fs from 'node:fs';
import path from 'node:path';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';

const read = (name: string) => fs.readFileSync(path.join(import.meta.dirname, name));
const [png, ico] = [PNG.sync.read(read('icon.png')), read('icon.ico')];

test.each([
  ['outside the rounded corner', 2, 2, [0, 0, 0, 0]],
  ['base', 16, 2, [30, 41, 59, 255]],
  ['calendar header', 10, 15, [56, 189, 248, 255]],
  ['calendar body', 10, 30, [37, 99, 235, 255]],
  ['day dot', 16, 27, [255, 255, 255, 255]],
  ['post-it border', 30, 40, [250, 204, 21, 255]],
  ['post-it', 40, 40, [254, 240, 138, 255]],
  ['pin', 44, 34, [239, 68, 68, 255]],
  ['text line', 40, 42, [133, 77, 14, 255]],
])('the icon shows its %s in both files', (_part, x, y, [red, green, blue, alpha]) => {
  // Four bytes for a pixel and 64 pixels to a row: (16, 2) begins at byte (2 * 64 + 16) * 4 = 576.
  const inPng = png.data.subarray((y * 64 + x) * 4);
  expect([...inPng.subarray(0, 4)]).toEqual([red, green, blue, alpha]);
  // The ICO's pixels begin at byte 62, run from the bottom row up and put blue first, so y = 2 is
  // found in row 61.
  const inIco = ico.subarray(62 + ((63 - y) * 64 + x) * 4);
  expect([...inIco.subarray(0, 4)]).toEqual([blue, green, red, alpha]);
});

test('the icon file announces one picture of 16,936 bytes behind its 22 bytes', () => {
  expect(ico.length).toBe(16_958);
  expect(ico.subarray(0, 22).toString('hex')).toBe('00000100010040400000010020002842000016000000');
});
