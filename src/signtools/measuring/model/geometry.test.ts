/*
 * Checks the arithmetic behind the measuring: reference points and their known lengths go through
 * `calibrate`, and the result turns a shape's pixels into millimetres in `computeShapeMetrics`.
 * The expected sizes come either from a wall that a simulated camera projects into a photo, or
 * from small layouts that can be worked out by hand. References that can't give a scale must yield
 * null. The random rounds start from fixed seeds, so a failure comes back in the next run.
 */
import { expect, test } from 'vitest';
import {
  applyAxisConstraint,
  calibrate,
  getRectQuadInImage,
  type Method,
  orderQuadTLTRBRBL,
  type Point,
  type Reference,
} from './geometry';
import { computeShapeMetrics, type MesuroShape, roundByUnit, type ShapeKind } from './metrics';
import { doubtAbout, errorOf, notePlacing } from './precision';
import { withFourCorners } from './project-file';

const p = (x: number, y: number): Point => ({ x, y });

const reference = (mode: Method, refPts: Point[], lengths: Partial<Reference> = {}): Reference => ({
  mode,
  refPts,
  refW: 1000,
  refH: 2100,
  perspLen1: 2100,
  perspLen2: 1000,
  ...lengths,
});
const shape = (type: ShapeKind, pts: Point[]): MesuroShape => ({
  id: '1',
  name: '간판',
  color: '#fff',
  type,
  pts,
});

/**
 * In the order top left, top right, bottom right, bottom left. With the default 1000 by 2100 mm
 * its 200 by 400 pixels give 5 mm per pixel across and 5.25 down.
 */
const DOOR = [p(100, 100), p(300, 100), p(300, 500), p(100, 500)];

/** Random numbers that are the same in every run. */
function randomNumbers(seed: number) {
  let state = seed;
  return (least: number, most: number) => {
    // The product can exceed what a double holds exactly, but it is rounded the same way in each
    // run. The state stays below 2^31, so the value returned lies from `least` up to, but not
    // including, `most`. An added call shifts the numbers of the later ones.
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return least + (state / 2_147_483_648) * (most - least);
  };
}

/** A phone's camera that looks at a wall from the side, from below and a little askew. */
function randomCamera(random: (least: number, most: number) => number) {
  // Angles are in radians, so the camera is turned sideways by up to about 57 degrees.
  const [yaw, pitch, roll] = [random(-1, 1), random(-0.4, 0.4), random(-0.15, 0.15)];
  const [focus, away] = [3000, random(6000, 15_000)];
  return ({ x, y }: Point): Point => {
    const [right, deep] = [x * Math.cos(yaw), x * Math.sin(yaw)];
    // Depth must stay positive, or the projection would flip. For the walls used here x is at most
    // 4000 and y at most 3000 in size, which takes away no more than about 3366 + 1168 from the
    // least distance of 6000.
    const [down, depth] = [
      y * Math.cos(pitch) - deep * Math.sin(pitch),
      away + y * Math.sin(pitch) + deep * Math.cos(pitch),
    ];
    const [u, v] = [(focus * right) / depth, (focus * down) / depth];
    // Rolls the picture about the projection of the wall's origin, which lands on (2000, 1500).
    return p(2000 + u * Math.cos(roll) - v * Math.sin(roll), 1500 + u * Math.sin(roll) + v * Math.cos(roll));
  };
}

const corners = (left: number, top: number, width: number, height: number) => [
  p(left, top),
  p(left + width, top),
  p(left + width, top + height),
  p(left, top + height),
];

test('rectangles of known size are measured within 0.5 % under any perspective', () => {
  const random = randomNumbers(27);
  for (let round = 0; round < 300; round++) {
    const photograph = randomCamera(random);
    const [refW, refH] = [random(800, 2000), random(800, 2500)];
    const quad = corners(random(-1500, 500), random(-500, 500), refW, refH).map(photograph);
    const [a, b, c, d] = quad as [Point, Point, Point, Point];
    const [width, height] = [random(500, 4000), random(300, 1500)];
    const sign = corners(random(-2000, 0), random(-1500, 0), width, height).map(photograph);
    // Both methods get the same four photographed corners. For 'four' they are shuffled first, so
    // the sorting is tested as well; for 'persp' the left and right edges are the parallels and
    // the top edge is the cross line.
    for (const setup of [
      reference('four', [...orderQuadTLTRBRBL([c, a, d, b])], { refW, refH }),
      // The far line is drawn the other way round.
      reference('persp', [a, d, c, b, a, b], { perspLen1: refH, perspLen2: refW }),
    ]) {
      const measured = computeShapeMetrics(shape('rect', sign), calibrate(setup), 1);
      const context = `${setup.mode}, round ${round}`;
      expect(Math.abs(measured.widthMm / width - 1), context).toBeLessThan(0.005);
      expect(Math.abs(measured.heightMm / height - 1), context).toBeLessThan(0.005);
      // Square metres are brought to square millimetres before they are compared.
      expect(Math.abs((measured.areaSqm * 1e6) / (width * height) - 1), context).toBeLessThan(0.005);
    }
  }
});

test('a size is as unsure as the reference is small in the photo, and surer once that was set enlarged', () => {
  const random = randomNumbers(11);
  for (let round = 0; round < 100; round++) {
    const photograph = randomCamera(random);
    // Seen from far away, a door covers few pixels.
    const small = (point: Point) => p(photograph(point).x / 8, photograph(point).y / 8);
    const door = corners(0, 0, 900, 2100).map(small);
    const sign = shape('rect', corners(-1500, -1200, 4000, 800).map(small));
    const setup = reference('four', door, { refW: 900 });
    const told = errorOf(sign, setup);
    const slip = () => random(-1, 1);
    // Moves each corner by up to one pixel each way, as an imprecise hand would. The height
    // measured from these corners has to stay within three times the error that was told, plus 1
    // mm.
    const set = door.map(({ x, y }) => p(x + slip(), y + slip()));
    const measured = computeShapeMetrics(sign, calibrate({ ...setup, refPts: set }), 1);
    expect(Math.abs(measured.heightMm - 800), `round ${round}`).toBeLessThan(3 * told.height + 1);
    expect(doubtAbout([sign], setup)).toContain('확대해');
    // Fresh point objects, so that the zoom is noted for these and not for the corners in `setup`.
    // Set at double size, they must bring the error below 0.6 of the earlier one.
    const enlarged = door.map((point) => ({ ...point }));
    notePlacing(enlarged, 2);
    expect(errorOf(sign, { ...setup, refPts: enlarged }).height).toBeLessThan(0.6 * told.height);
  }
  const large = corners(0, 0, 2000, 2000);
  expect(doubtAbout([shape('rect', large)], reference('four', large, { refW: 2000, refH: 2000 }))).toBe('');
});

test('the near edge of a long sign on a slanted wall is not taken for its top', () => {
  const sign = [p(0, 0), p(1000, 300), p(1000, 500), p(0, 200)];
  // The top right corner, at y = 300, is lower in the photo than the bottom left one, at y = 200.
  // Sorting by height alone would take the left edge for the top.
  expect(orderQuadTLTRBRBL([sign[2]!, sign[3]!, sign[0]!, sign[1]!])).toEqual(sign);
});

test.each([
  ['line', [p(100, 300), p(300, 300)], '1,000mm', '간판: 길이 1,000 mm'],
  ['rect', DOOR, '1,000×2,100mm', '간판: 1,000 × 2,100 mm (면적 2.1000 ㎡)'],
  ['circle', [p(200, 300), p(300, 300)], 'Ø1,000mm', '간판: 지름 1,000 mm (면적 0.7854 ㎡)'],
  [
    'poly',
    [p(100, 100), p(300, 100), p(300, 500)],
    '1,000×2,100mm (1.05㎡)',
    '간판: 외곽 1,000×2,100 mm (면적 1.0500 ㎡)',
  ],
  ['poly', [p(100, 100), p(300, 100)], '', '간판'],
] as const)('a %s is described by its size', (type, pts, specText, summaryLine) => {
  // The door's scale makes the sizes easy to follow: the line's 200 pixels are 1,000 mm, and the
  // triangle has half the door's 2.1 ㎡. A circle is given by its centre and a point on its rim, so
  // 100 pixels of radius make a diameter of 1,000 mm.
  const cal = calibrate(reference('four', DOOR));
  expect(computeShapeMetrics(shape(type, [...pts]), cal, 1)).toMatchObject({ specText, summaryLine });
  expect(computeShapeMetrics(shape(type, [...pts]), null, 1)).toMatchObject({
    ok: false,
    widthMm: 0,
    specText: '기준 미설정',
    summaryLine: '간판',
  });
});

test('a rectangle of an earlier file gets its four corners', () => {
  // Only two opposite corners are stored, the bottom right one first. The result still begins at
  // the top left.
  const stored = shape('rect', [p(300, 500), p(100, 100)]);
  const { pts } = withFourCorners(stored, calibrate(reference('four', DOOR)));
  expect(pts.map(({ x, y }) => [Math.round(x), Math.round(y)])).toEqual(DOOR.map(({ x, y }) => [x, y]));
});

test.each([
  ['three corners on one line', 'four', [p(0, 0), p(100, 0.3), p(200, 0.6), p(0, 300)]],
  ['four corners on one line', 'four', [p(0, 0), p(10, 10), p(20, 20), p(30, 30)]],
  ['two corners on one spot', 'four', [p(0, 0), p(100, 0), p(100, 0), p(0, 300)]],
  ['a corner inside the others', 'four', [p(0, 0), p(100, 0), p(30, 30), p(0, 100)]],
  ['parallels on one line', 'persp', [p(0, 0), p(0, 50), p(0, 60), p(0, 90), p(0, 0), p(10, 0)]],
  ['a line without length', 'two', [p(5, 5), p(5, 5)]],
] as const)('%s calibrate nothing', (_, mode, refPts) => {
  // Without this refusal, sizes would be worked out from a reference that spans no area or has no
  // length.
  expect(calibrate(reference(mode, [...refPts]))).toBeNull();
});

test('a cross line along the parallels still gives a scale', () => {
  const lines = [p(0, 0), p(0, 210), p(100, 0), p(100, 210), p(50, 0), p(50, 100)];
  const cal = calibrate(reference('persp', lines));
  expect(computeShapeMetrics(shape('line', [p(0, 0), p(100, 0)]), cal, 1).widthMm).toBe(10);
});

test.each([
  [1232.4, 5, 1230],
  [1232.5, 5, 1235],
  [1250, 100, 1300],
  [Number.NaN, 1, 0],
])('%f mm in steps of %i mm are %i mm', (mm, step, rounded) => {
  // Halves go up: 1232.5 / 5 is 246.5, which becomes 247 steps or 1235 mm. What isn't a number
  // counts as 0.
  expect(roundByUnit(mm, step)).toBe(rounded);
});

test('a locked line follows the wall, not the photo', () => {
  const wall = [p(100, 100), p(300, 200), p(300, 400), p(100, 500)];
  const cal = calibrate(reference('four', wall));
  // The wall's top edge falls 100 pixels over 200, a slope of 0.5. The pointer is at 110 over 190,
  // close to it, and is put on that slope and not on the photo's horizontal.
  const end = applyAxisConstraint(wall[0], p(290, 210), 'auto', cal);
  expect((end.y - 100) / (end.x - 100)).toBeCloseTo(0.5);
  expect(applyAxisConstraint(p(0, 0), p(50, 50), 'auto', null)).toEqual(p(50, 0));
  // The corners are given from bottom right to top left, yet index 1 is the top right one, on the
  // wall's right edge at x = 300.
  expect(getRectQuadInImage(wall[2]!, wall[0]!, cal)[1]!.x).toBeCloseTo(300);
});
