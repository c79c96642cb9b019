/** From the pixels of a photo to the millimetres of the wall that it shows, and back. */

export interface Point {
  x: number;
  y: number;
}

/** Three rows of three. */
export type Matrix = readonly [number, number, number, number, number, number, number, number, number];

/** `two` and `front`: one line of known length; `four`: a rectangle; `persp`: two parallel lines and a cross line. */
export type Method = 'two' | 'four' | 'front' | 'persp';

/** Wall coordinates are millimetres, to the right and downwards. */
export interface MesuroCalibration {
  type: Method;
  /** From the photo to the wall. */
  H: Matrix;
  /** From the wall to the photo. */
  Hinv: Matrix;
}

/** `isDefault` while it stands where the program has put it. */
export type ReferencePoint = Point & { isDefault?: boolean };

export interface Reference {
  mode: Method;
  refPts: readonly ReferencePoint[];
  refW: number;
  refH: number;
  perspLen1: number;
  perspLen2: number;
}

/** Where a point on the horizon is drawn. */
const FAR_AWAY: Point = { x: 1e9, y: 1e9 };

export const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y);
export const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

/** The corners of an upright rectangle, from the top left on, clockwise. */
export const cornersOf = (left: number, top: number, right: number, bottom: number): Point[] => [
  { x: left, y: top },
  { x: right, y: top },
  { x: right, y: bottom },
  { x: left, y: bottom },
];

/** Every edge of a closed outline, as its two ends. */
export const edgesOf = (points: readonly Point[]) =>
  points.map((point, i) => [point, points[(i + 1) % points.length]!] as const);

/** Solves eight linear equations (Gauss-Jordan elimination); nothing when they depend on each other. */
function solveLinear8(
  coefficients: readonly (readonly number[])[],
  values: readonly number[],
): number[] | null {
  const rows = coefficients.map((row, i) => [...row, values[i]!]);
  for (let column = 0; column < 8; column++) {
    let pivot = column;
    for (let i = column + 1; i < 8; i++) {
      if (Math.abs(rows[i]![column]!) > Math.abs(rows[pivot]![column]!)) pivot = i;
    }
    const divisor = rows[pivot]![column]!;
    if (!(Math.abs(divisor) >= 1e-12)) return null;
    [rows[column], rows[pivot]] = [rows[pivot]!, rows[column]!];
    const solved = rows[column]!.map((value) => value / divisor);
    for (const [i, row] of rows.entries()) {
      const factor = row[column]!;
      rows[i] = i === column ? solved : row.map((value, at) => value - factor * solved[at]!);
    }
  }
  return rows.map((row) => row[8]!);
}

/** The perspective map that takes each of four points to its counterpart. */
export function computeHomography(from: readonly Point[], to: readonly Point[]): Matrix | null {
  const coefficients: number[][] = [];
  const values: number[] = [];
  for (const [i, { x, y }] of from.entries()) {
    const { x: u, y: v } = to[i]!;
    coefficients.push([x, y, 1, 0, 0, 0, -u * x, -u * y], [0, 0, 0, x, y, 1, -v * x, -v * y]);
    values.push(u, v);
  }
  const solution = solveLinear8(coefficients, values);
  return solution && ([...solution, 1] as unknown as Matrix);
}

function matInv3(matrix: Matrix): Matrix | null {
  const [a, b, c, d, e, f, g, h, i] = matrix;
  const determinant = a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g);
  if (!Number.isFinite(determinant) || Math.abs(determinant) < 1e-14) return null;
  const cofactors = [
    ...[e * i - f * h, c * h - b * i, b * f - c * e],
    ...[f * g - d * i, a * i - c * g, c * d - a * f],
    ...[d * h - e * g, b * g - a * h, a * e - b * d],
  ];
  return cofactors.map((cofactor) => cofactor / determinant) as unknown as Matrix;
}

export function mapPt(matrix: Matrix, { x, y }: Point): Point {
  const [a, b, c, d, e, f, g, h, i] = matrix;
  const w = g * x + h * y + i;
  return Math.abs(w) < 1e-11 ? FAR_AWAY : { x: (a * x + b * y + c) / w, y: (d * x + e * y + f) / w };
}

/** The same for a photo that may have no scale yet: its own pixels then stand for the wall. */
const onWall = (cal: MesuroCalibration | null, point: Point) => (cal ? mapPt(cal.H, point) : point);
const onPhoto = (cal: MesuroCalibration | null, point: Point) => (cal ? mapPt(cal.Hinv, point) : point);

/** Where the four corners of an upright rectangle lie, seen from its centre. */
const CORNER_DIRECTIONS = [
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
] as const;

/**
 * Four points as top-left, top-right, bottom-right, bottom-left. Sorting them by height would take the near
 * edge of a long sign on a slanted wall for its top.
 */
export function orderQuadTLTRBRBL(points: readonly Point[]): readonly Point[] {
  if (points.length !== 4) return points;
  const centre = {
    x: points.reduce((sum, { x }) => sum + x, 0) / 4,
    y: points.reduce((sum, { y }) => sum + y, 0) / 4,
  };
  const angle = ({ x, y }: Point) => Math.atan2(y - centre.y, x - centre.x);
  const clockwise = points.toSorted((a, b) => angle(a) - angle(b));
  const orders = clockwise.map((_, first) => [...clockwise.slice(first), ...clockwise.slice(0, first)]);
  const uprightness = (quad: Point[]) =>
    quad.reduce((sum, { x, y }, i) => sum + x * CORNER_DIRECTIONS[i]![0] + y * CORNER_DIRECTIONS[i]![1], 0);
  return orders.reduce((best, order) => (uprightness(order) > uprightness(best) ? order : best));
}

export function isConvexQuad(quad: readonly Point[]): boolean {
  const turns = quad.map((a, i) => {
    const [b, c] = [quad[(i + 1) % 4]!, quad[(i + 2) % 4]!];
    return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x);
  });
  return turns.length === 4 && (turns.every((turn) => turn > 1e-4) || turns.every((turn) => turn < -1e-4));
}

const calibrationOf = (type: Method, H: Matrix | null): MesuroCalibration | null => {
  const Hinv = H && matInv3(H);
  return H && Hinv && { type, H, Hinv };
};

function calibrateByLine({ mode, refPts: [start, end], refW }: Reference): MesuroCalibration | null {
  const length = start && end ? distance(start, end) : 0;
  if (!(length > 1 && refW > 0)) return null;
  const scale = refW / length;
  return {
    type: mode,
    H: [scale, 0, 0, 0, scale, 0, 0, 0, 1],
    Hinv: [1 / scale, 0, 0, 0, 1 / scale, 0, 0, 0, 1],
  };
}

/** A quadrilateral with a corner on or inside the line of the others is no picture of a rectangle. */
function calibrateByRectangle({ refPts, refW, refH }: Reference): MesuroCalibration | null {
  if (!(refW > 0 && refH > 0) || !isConvexQuad(refPts)) return null;
  return calibrationOf('four', computeHomography(refPts, cornersOf(0, 0, refW, refH)));
}

/** The near and the far line are equally long and parallel on the wall; the cross line tells how far apart. */
function calibrateByParallels({ refPts, perspLen1, perspLen2 }: Reference): MesuroCalibration | null {
  if (refPts.length !== 6 || !(perspLen1 > 0 && perspLen2 > 0)) return null;
  let [a0, a1, b0, b1, c0, c1] = refPts as [Point, Point, Point, Point, Point, Point];
  // They may have been drawn in opposite directions.
  if ((a1.x - a0.x) * (b1.x - b0.x) + (a1.y - a0.y) * (b1.y - b0.y) < 0) [b0, b1] = [b1, b0];
  const lines = [a0, b0, b1, a1];
  if (!isConvexQuad(lines)) return null;
  const H0 = computeHomography(lines, cornersOf(0, 0, 1, perspLen1));
  if (!H0) return null;
  const [start, end] = [mapPt(H0, c0), mapPt(H0, c1)];
  const [across, along] = [end.x - start.x, end.y - start.y];
  const rest = perspLen2 ** 2 - along ** 2;
  const width =
    Math.abs(across) > 1e-5
      ? Math.sqrt(Math.max(1e-4, rest > 0 ? rest : perspLen2 ** 2)) / Math.abs(across)
      : perspLen1 / Math.max(1, distance(a0, a1));
  const [a, b, c, ...rows] = H0;
  return calibrationOf('persp', [width * a, width * b, width * c, ...rows]);
}

/** Nothing when the reference is incomplete or can't be what it is said to be. */
export function calibrate(reference: Reference): MesuroCalibration | null {
  if (reference.mode === 'four') return calibrateByRectangle(reference);
  if (reference.mode === 'persp') return calibrateByParallels(reference);
  return calibrateByLine(reference);
}

/** The rectangle that two points span, with its edges along the wall's, as corners on the photo. */
export function getRectQuadInImage(a: Point, b: Point, cal: MesuroCalibration | null): Point[] {
  const [from, to] = [onWall(cal, a), onWall(cal, b)];
  const [left, right] = [Math.min(from.x, to.x), Math.max(from.x, to.x)];
  const [top, bottom] = [Math.min(from.y, to.y), Math.max(from.y, to.y)];
  return cornersOf(left, top, right, bottom).map((corner) => onPhoto(cal, corner));
}

const RING_POINTS = 64;

/** A circle on the wall as the ring that the photo shows. */
export function getCircleRingInImage(centre: Point, rim: Point, cal: MesuroCalibration | null): Point[] {
  const middle = onWall(cal, centre);
  const radius = distance(middle, onWall(cal, rim));
  return Array.from({ length: RING_POINTS }, (_, i) => {
    const angle = (2 * Math.PI * i) / RING_POINTS;
    return onPhoto(cal, { x: middle.x + radius * Math.cos(angle), y: middle.y + radius * Math.sin(angle) });
  });
}

/** `auto` takes the direction that the pointer has moved in most. */
export type AxisLock = 'free' | 'h' | 'v' | 'auto';

/** Keeps a line that is being drawn on the wall's horizontal or vertical through its start. */
export function applyAxisConstraint(
  start: Point | undefined,
  point: Point,
  lock: AxisLock,
  cal: MesuroCalibration | null,
): Point {
  if (lock === 'free' || !start) return point;
  const [from, to] = [onWall(cal, start), onWall(cal, point)];
  const isHorizontal =
    lock === 'h' || (lock === 'auto' && Math.abs(to.x - from.x) >= Math.abs(to.y - from.y));
  return onPhoto(cal, isHorizontal ? { x: to.x, y: from.y } : { x: from.x, y: to.y });
}
