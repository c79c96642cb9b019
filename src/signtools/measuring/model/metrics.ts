/** What a drawn shape measures on the wall. */
import { formatNumber } from '../../../core/values/numbers';
import {
  distance,
  edgesOf,
  getCircleRingInImage,
  type MesuroCalibration,
  mapPt,
  type Point,
} from './geometry';

export type ShapeKind = 'line' | 'rect' | 'circle' | 'poly';

export interface MesuroShape {
  id: string;
  type: ShapeKind;
  name: string;
  color: string;
  /** On the photo: two ends; four corners from the top left on, clockwise; centre and rim; three or more vertices. */
  pts: readonly Point[];
}

export interface MesuroShapeMetrics {
  /** False until the photo is calibrated. */
  ok: boolean;
  widthMm: number;
  heightMm: number;
  areaSqm: number;
  perimeterMm: number;
  specText: string;
  summaryLine: string;
  /** Of a polygon, from the first vertex on. */
  edgeLens?: number[];
}

/** From this area on, a sign may need a permit. */
export const PERMIT_AREA = 5;

/** To the nearest multiple of the display step, halves upwards. */
export const roundByUnit = (mm: number, step: number) =>
  Number.isFinite(mm) ? Math.round(mm / step) * step : 0;

/** What a shape looks like on the photo: a line's ends, or the corners of a closed outline. */
export const outlineOf = ({ type, pts }: MesuroShape, cal: MesuroCalibration | null) =>
  type === 'circle' ? getCircleRingInImage(pts[0]!, pts[1]!, cal) : pts;

/** The shoelace formula. */
const areaOf = (points: readonly Point[]) =>
  Math.abs(edgesOf(points).reduce((sum, [a, b]) => sum + a.x * b.y - b.x * a.y, 0)) / 2;

const extentOf = (values: number[]) => Math.max(...values) - Math.min(...values);
const sumOf = (values: number[]) => values.reduce((sum, value) => sum + value, 0);

interface Size {
  width: number;
  height: number;
  /** In mm². */
  area: number;
  perimeter: number;
  edges?: number[];
}

function sizeOnWall(type: ShapeKind, points: readonly Point[]): Size | undefined {
  const [first, second] = points;
  if (!first || !second) return undefined;
  if (type === 'line') {
    const length = distance(first, second);
    return { width: length, height: 0, area: 0, perimeter: length };
  }
  if (type === 'circle') {
    const diameter = 2 * distance(first, second);
    return {
      width: diameter,
      height: diameter,
      area: Math.PI * (diameter / 2) ** 2,
      perimeter: Math.PI * diameter,
    };
  }
  const edges = edgesOf(points).map(([a, b]) => distance(a, b));
  const [area, perimeter] = [areaOf(points), sumOf(edges)];
  if (type === 'rect' && points.length === 4) {
    // Its corners may have been dragged apart, so opposite edges can differ.
    const [top, right, bottom, left] = edges as [number, number, number, number];
    const [width, height] = [(top + bottom) / 2, (left + right) / 2];
    return { width, height, area: area > 1 ? area : width * height, perimeter };
  }
  if (type !== 'poly' || points.length < 3) return undefined;
  const [width, height] = [extentOf(points.map(({ x }) => x)), extentOf(points.map(({ y }) => y))];
  return { width, height, area, perimeter, edges };
}

/** `step` is the rounding of every millimetre value. Areas are not rounded. */
export function computeShapeMetrics(
  shape: MesuroShape,
  cal: MesuroCalibration | null,
  step: number,
): MesuroShapeMetrics {
  const { name, type } = shape;
  const nothing = { widthMm: 0, heightMm: 0, areaSqm: 0, perimeterMm: 0, summaryLine: name };
  if (!cal) return { ok: false, ...nothing, specText: '기준 미설정' };
  const size = sizeOnWall(
    type,
    shape.pts.map((point) => mapPt(cal.H, point)),
  );
  if (!size) return { ok: false, ...nothing, specText: '' };

  const round = (mm: number) => roundByUnit(mm, step);
  const [widthMm, heightMm, perimeterMm] = [round(size.width), round(size.height), round(size.perimeter)];
  const areaSqm = size.area / 1e6;
  const [width, height] = [formatNumber(widthMm), formatNumber(heightMm)];
  const area = `(면적 ${areaSqm.toFixed(4)} ㎡)`;
  const [specText, description] = {
    line: [`${width}mm`, `길이 ${width} mm`],
    rect: [`${width}×${height}mm`, `${width} × ${height} mm ${area}`],
    circle: [`Ø${width}mm`, `지름 ${width} mm ${area}`],
    poly: [`${width}×${height}mm (${areaSqm.toFixed(2)}㎡)`, `외곽 ${width}×${height} mm ${area}`],
  }[type] as [string, string];
  return {
    ok: true,
    widthMm,
    heightMm,
    areaSqm,
    perimeterMm,
    specText,
    summaryLine: `${name}: ${description}`,
    edgeLens: size.edges?.map(round),
  };
}
