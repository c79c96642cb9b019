/** A slanted photo of a shop front with a known door and signs, and hands that measure on it. */
import type { FrameLocator, Page } from 'playwright-core';
import { computeHomography, mapPt, type Point } from '../src/signtools/measuring/model/geometry';

export const p = (x: number, y: number): Point => ({ x, y });
/**
 * Corners run from the top left by way of the top right and bottom right to the bottom left. The
 * photo corners below are listed in the same order, since they are paired by position.
 */
const box = (x: number, y: number, width: number, height: number) => [
  p(x, y),
  p(x + width, y),
  p(x + width, y + height),
  p(x, y + height),
];

/** A wall of 8 × 5 m, photographed from the left. */
const PHOTO = { width: 1600, height: 1000 };
/**
 * Turns millimetres on the wall into pixels of the photo: (0, 0) lands on (60, 60) and (8000,
 * 5000) on (1500, 820). The left edge becomes 890 pixels high and the right one 560, which makes
 * the slant.
 */
const toPhoto = computeHomography(box(0, 0, 8000, 5000), [
  p(60, 60),
  p(1540, 260),
  p(1500, 820),
  p(90, 950),
])!;
const onPhoto = (points: Point[]) => points.map((point) => mapPt(toPhoto, point));

/**
 * The box gives the true place and size in millimetres, here a door of 1000 × 2100; the constant
 * holds its corners in photo pixels.
 */
export const DOOR = onPhoto(box(1000, 2600, 1000, 2100));
export const SIGN = onPhoto(box(800, 900, 4000, 900));
export const PLATE = onPhoto(box(5500, 2600, 600, 1200));
export const TRIANGLE = onPhoto([p(3000, 2500), p(5000, 2500), p(3000, 4500)]);

const polygon = (points: Point[], fill: string) =>
  `<polygon points="${points.map(({ x, y }) => `${x},${y}`).join(' ')}" fill="${fill}"/>`;
/**
 * Later shapes cover earlier ones, so the wall has to come before the door and the signs.
 */
export const SHOP_FRONT = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="${PHOTO.width}" height="${PHOTO.height}">
    <rect width="100%" height="100%" fill="#334155"/>${polygon(onPhoto(box(0, 0, 8000, 5000)), '#cbd5e1')}
    ${polygon(DOOR, '#fff')}${polygon(SIGN, '#1e3a8a')}${polygon(PLATE, '#b45309')}${polygon(TRIANGLE, '#15803d')}</svg>`,
)}`;

/** Where points of the photo lie on the screen, when all of it is in view. */
export async function onScreen(editor: FrameLocator, points: Point[]): Promise<Point[]> {
  const stage = (await editor.locator('.mesuro-canvas').boundingBox())!;
  // The photo is fitted into the stage less 72 pixels and centred. On a stage of 872 × 572 the
  // zoom is min(800 / 1600, 500 / 1000) = 0.5 and both margins are 36. This must match how the
  // editor fits it, or the hands miss their points.
  const zoom = Math.min((stage.width - 72) / PHOTO.width, (stage.height - 72) / PHOTO.height);
  const [left, top] = [(stage.width - PHOTO.width * zoom) / 2, (stage.height - PHOTO.height * zoom) / 2];
  return points.map(({ x, y }) => p(stage.x + left + x * zoom, stage.y + top + y * zoom));
}

export async function dragMouse(page: Page, [from, to]: Point[]) {
  await page.mouse.move(from!.x, from!.y);
  await page.mouse.down();
  await page.mouse.move(to!.x, to!.y, { steps: 3 });
  await page.mouse.up();
}

/**
 * Sends touches through the DevTools protocol, so it needs a Chromium page. The move halfway makes
 * it a drag and not a jump, and touchEnd takes an empty list because no finger is left.
 */
export async function dragFinger(page: Page, [from, to]: Point[]) {
  const finger = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Point[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', [from!]);
  await touch('touchMove', [p((from!.x + to!.x) / 2, (from!.y + to!.y) / 2)]);
  await touch('touchMove', [to!]);
  await touch('touchEnd', []);
}
