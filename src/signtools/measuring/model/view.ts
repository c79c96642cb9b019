/** Which part of the photo the stage shows, and how large. */

import { observable } from '../../../core/observable';
import { clamp } from '../../../core/values/numbers';
import type { Point } from './geometry';
import { sizeOf, workspace } from './workspace';

/** In CSS pixels. */
export const stageSize = observable({ width: 0, height: 0 });

/**
 * Left free in total along each axis, so 36 on either side of a centred photo.
 */
const MARGIN = 72;
const STEP_LIMITS = [0.06, 28] as const;

export function toStage({ x, y }: Point): Point {
  const { zoom, panX, panY } = workspace.get();
  return { x: panX + x * zoom, y: panY + y * zoom };
}

/**
 * The inverse of `toStage`, so zoom must never be 0; both ways of setting it by `clamp` keep it
 * above.
 */
export function toPhoto({ x, y }: Point): Point {
  const { zoom, panX, panY } = workspace.get();
  return { x: (x - panX) / zoom, y: (y - panY) / zoom };
}

function centrePhoto(zoomFor: (photo: { width: number; height: number }) => number): void {
  const { img } = workspace.get();
  if (!img) return;
  const photo = sizeOf(img);
  const { width, height } = stageSize.get();
  const zoom = zoomFor(photo);
  workspace.patch({
    zoom,
    panX: (width - photo.width * zoom) / 2,
    panY: (height - photo.height * zoom) / 2,
  });
}

export const fitView = () =>
  centrePhoto((photo) => {
    const { width, height } = stageSize.get();
    // The tighter side decides: a photo of 4000×3000 on a stage of 1072×872 gets the smaller of
    // 0.25 and 0.267. The lower limit also catches a stage without a size yet, where the result
    // would be negative.
    return clamp(Math.min((width - MARGIN) / photo.width, (height - MARGIN) / photo.height), 0.05, 8);
  });

export const setZoomActual = () => centrePhoto(() => 1);

/** What lies under `centre` stays there. */
export function stepZoom(factor: number, centre?: Point): void {
  const { width, height } = stageSize.get();
  const { x, y } = centre ?? { x: width / 2, y: height / 2 };
  const before = workspace.get();
  const zoom = clamp(before.zoom * factor, ...STEP_LIMITS);
  // Taken from the clamped zoom, so at a limit it is 1 and the photo doesn't drift. Doubling
  // around x 300 with `panX` 100 gives 300 − 200 × 2 = −100.
  const growth = zoom / before.zoom;
  workspace.patch({ zoom, panX: x - (x - before.panX) * growth, panY: y - (y - before.panY) * growth });
}
