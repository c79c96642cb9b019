/*
 * Paints black blocks on a white page, sets them in rows with setInRows and checks which blocks
 * share a row, then follows one box back to the page with onPage.
 */
import { expect, test } from 'vitest';
import type { GreyImage } from './page-cleaning';
import { onPage, setInRows } from './text-rows';

/** Black blocks in place of words. */
const draw = (...words: [x: number, y: number, width: number][]): GreyImage => {
  const data = new Uint8Array(400 * 200).fill(255);
  for (const [x, y, width] of words)
    for (let row = y; row < y + 20; row++) data.fill(0, row * 400 + x, row * 400 + x + width);
  return { width: 400, height: 200, data };
};
const isInk = ({ width, data }: GreyImage, x: number, y: number) => data[y * width + x] === 0;

test('a title whose letters have gaps inside stays whole', () => {
  // Four blocks 20 high keep the median letter height at 20, although the title is 45 high.
  const small = [0, 1, 2, 3].map((at): [number, number, number] => [20 + at * 90, 120, 60]);
  // The title's two parts lie 5 apart. That is under 0.15 of its 45, so they join, while the usual
  // row gap of 4.4 would split them.
  const page = setInRows(draw([100, 20, 40], [100, 45, 40], [200, 32, 40], ...small));
  expect(page.rows.map(({ from }) => from)).toEqual([20, 120]);
});

test('a name beside a label of two lines gets a row of its own, and is found again where it stands', () => {
  const [label, below, name, owner] = [
    [20, 20, 60],
    [20, 50, 60],
    [120, 35, 90],
    [300, 36, 50],
  ] as const;
  const page = setInRows(draw([...label], [...below], [...name], [...owner]));
  // The middles are 30 and 60 for the label, 45 and 46 for the others. Only those two lie within 5
  // of each other.
  expect(page.rows.map(({ from }) => from)).toEqual([20, 35, 50]);
  for (const [{ top, bottom }, at] of page.rows.map((row, at) => [row, at] as const)) {
    expect([isInk(page, 30, top + 10), isInk(page, 130, top + 10), isInk(page, 310, top + 10)]).toEqual([
      at !== 1,
      at === 1,
      at === 1,
    ]);
    expect(page.data.subarray(bottom * 400, (bottom + 8) * 400).every((value) => value === 255)).toBe(true);
  }
  const [, { top }] = page.rows as [unknown, { top: number }];
  // The row begins at 48 but was taken from 35, so the box moves up by 13.
  expect(onPage({ x0: 120, x1: 210, y0: top, y1: top + 20 }, page.rows)).toEqual({
    x0: 120,
    x1: 210,
    y0: 35,
    y1: 55,
  });
});
