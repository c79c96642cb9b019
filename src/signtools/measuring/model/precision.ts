/** How sure a size is: a reference is set by hand, and each of its points may lie a pixel of the screen beside its place. */
import {
  calibrate,
  cornersOf,
  distance,
  type MesuroCalibration,
  mapPt,
  type Point,
  type Reference,
} from './geometry';
import { computeShapeMetrics, type MesuroShape } from './metrics';

/** How many pixels of the photo one of the screen's covered when a point was set. */
const reachOf = new WeakMap<Point, number>();
/** No photo is sharper, however much it is enlarged. */
const LEAST_REACH = 0.5;

export function notePlacing(points: readonly Point[], zoom: number): void {
  for (const point of points) if (!reachOf.has(point)) reachOf.set(point, Math.max(LEAST_REACH, 1 / zoom));
}

/** Points that move with the photo keep whether and how closely they were set. */
export function movePlaced<P extends Point>(points: readonly P[], move: (point: Point) => Point): P[] {
  return points.map((point) => {
    const moved = { ...point, ...move(point) };
    const reach = reachOf.get(point);
    if (reach) reachOf.set(moved, reach);
    return moved;
  });
}

/** By how many millimetres width and height may be off. */
export function errorOf(shape: MesuroShape, reference: Reference): { width: number; height: number } {
  const { refPts } = reference;
  const sizeUnder = (points: readonly Point[]) =>
    computeShapeMetrics(shape, calibrate({ ...reference, refPts: points }), 0.01);
  const present = sizeUnder(refPts);
  const others = refPts.flatMap((point, i) => {
    const reach = reachOf.get(point) ?? 1;
    const { x, y } = point;
    return [
      { x: x + reach, y },
      { x, y: y + reach },
    ].map((moved) => sizeUnder(refPts.with(i, moved)));
  });
  const off = (side: 'widthMm' | 'heightMm') =>
    Math.hypot(...others.map((size) => size[side] - present[side]));
  return { width: off('widthMm'), height: off('heightMm') };
}

/** The largest share of a size by which it may be off. */
function worstShare(shapes: readonly MesuroShape[], reference: Reference): number {
  const cal = calibrate(reference);
  const shares = shapes.flatMap((shape) => {
    const { widthMm, heightMm } = computeShapeMetrics(shape, cal, 1);
    const { width, height } = errorOf(shape, reference);
    return [widthMm && width / widthMm, heightMm && height / heightMm];
  });
  return Math.max(0, ...shares);
}

/**
 * A straightened photo knows its sizes no better than the one that it was made from: its reference line is as vague as
 * they were, or as a sign above the former reference would have been.
 */
export function keepDoubt(
  line: readonly [Point, Point],
  shapes: readonly MesuroShape[],
  reference: Reference & { cal: MesuroCalibration },
): void {
  const { refW, refH, cal } = reference;
  const above = cornersOf(0, -refH, refW, 0).map((corner) => mapPt(cal.Hinv, corner));
  const sign: MesuroShape = { id: '', name: '', color: '', type: 'rect', pts: above };
  const share = worstShare(shapes.length ? shapes : [sign], reference);
  // Both ends of the line are off.
  for (const end of line) reachOf.set(end, (share * distance(...line)) / Math.SQRT2);
}

/** From this share of a size on, its sign may not fit. */
const TOO_VAGUE = 0.03;

/** What to tell of sizes that the reference is too small for; empty when they are sure enough. */
export function doubtAbout(shapes: readonly MesuroShape[], reference: Reference): string {
  const worst = worstShare(shapes, reference);
  return worst < TOO_VAGUE
    ? ''
    : `기준이 사진에서 작아 치수가 ${Math.round(worst * 100)}%까지 다를 수 있습니다. 사진을 확대해 기준점을 다시 맞추거나 더 큰 기준을 쓰세요.`;
}
