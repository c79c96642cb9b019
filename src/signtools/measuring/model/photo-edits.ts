/** Turning, cropping and straightening the photo. Every point moves along, so what was measured stays right. */
import { encodeAhead } from '../../../core/device/stored-pictures';
import { clamp } from '../../../core/values/numbers';
import { newCanvas } from '../../drawing/canvas';
import { cornersOf, type Matrix, type MesuroCalibration, mapPt, type Point } from './geometry';
import { keepDoubt, movePlaced } from './precision';
import { fitView } from './view';
import {
  hasPhoto,
  measuringTool,
  notify,
  pushUndo,
  rebuildCalibration,
  sizeOf,
  update,
  type Workspace,
  workspace,
} from './workspace';

interface Size {
  width: number;
  height: number;
}

/**
 * Only builds the patch and changes nothing itself, so callers can put the moved shapes and the
 * new photo into the same update.
 */
function moveShapes(move: (point: Point) => Point): Pick<Workspace, 'shapes'> {
  return { shapes: workspace.get().shapes.map((shape) => ({ ...shape, pts: shape.pts.map(move) })) };
}

/** Replaces the photo by an edited one of which `move` tells where its points went. */
function replacePhoto(img: HTMLCanvasElement, move: (point: Point) => Point): void {
  encodeAhead(img);
  const { refPts, cal } = workspace.get();
  update({ img, ...moveShapes(move), refPts: movePlaced(refPts, move) });
  // The old matrices belong to the pixels of the previous photo, so a photo that had a scale gets
  // it again from the moved reference points. One without a scale stays without.
  if (cal) rebuildCalibration(true);
}

// --- Turning ---

/** Clockwise for a positive angle. False when there is nothing to turn. */
export function rotateImageByDegrees(degrees: number): boolean {
  const { img } = workspace.get();
  // Returns before the undo step is taken, so a turn of nothing leaves no empty step behind.
  if (!img || Math.abs(degrees) < 1e-4) return false;
  pushUndo();
  const { width, height } = sizeOf(img);
  const angle = (degrees * Math.PI) / 180;
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
  // The upright box that holds the whole turned photo: 400×300 turned by 30° needs 496×460.
  const turned = {
    width: Math.round(width * Math.abs(cos) + height * Math.abs(sin)),
    height: Math.round(width * Math.abs(sin) + height * Math.abs(cos)),
  };
  const { canvas, context } = newCanvas(turned);
  // With the origin in the middle of the canvas, the photo turns about its own centre and no
  // corner is cut off.
  context.translate(turned.width / 2, turned.height / 2);
  context.rotate(angle);
  context.drawImage(img, -width / 2, -height / 2, width, height);
  // The same turn as the canvas makes, in numbers; the two must stay in step or the shapes slip
  // off the picture. For 400×300 turned by 90°, the top left corner (0, 0) goes to (300, 0), the
  // top right.
  replacePhoto(canvas, ({ x, y }) => {
    const [dx, dy] = [x - width / 2, y - height / 2];
    return { x: turned.width / 2 + dx * cos - dy * sin, y: turned.height / 2 + dx * sin + dy * cos };
  });
  return true;
}

/** By how much the photo must turn for this line on it to become level or upright. */
function levellingAngle(start: Point, end: Point, direction: 'horizontal' | 'vertical'): number {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const degrees = (Math.atan2(dy, dx) * 180) / Math.PI;
  // Takes the nearer of down and up: a line at 80° turns the photo by 10°, one at -80° by -10°.
  if (direction === 'vertical') return (dy >= 0 ? 90 : -90) - degrees;
  // A line drawn from right to left must not turn the photo upside down: at 170° it needs 10°, not
  // -170°.
  if (degrees > 90) return 180 - degrees;
  return degrees < -90 ? -180 - degrees : -degrees;
}

export function levelPhoto(start: Point, end: Point, direction: 'horizontal' | 'vertical'): void {
  const degrees = levellingAngle(start, end, direction);
  rotateImageByDegrees(degrees);
  fitView();
  update({ tool: measuringTool() });
  const angle = `(${degrees.toFixed(2)}°)`;
  notify(direction === 'horizontal' ? `수평 각도 보정 완료 ${angle}` : `자동 각도 보정 완료 ${angle}`);
}

// --- Cropping ---

const SMALLEST_CROP = 20;

/** The part of a photo between two points; nothing when it would be too small to work on. */
function cropBox(a: Point, b: Point, photo: Size): (Size & Point) | null {
  const [ax, ay, bx, by] = [a.x, a.y, b.x, b.y].map(Math.round) as [number, number, number, number];
  // The points may come in either order and lie outside the photo. On 800×600, a drag from (-30,
  // 50) to (400, 700) gives x 0, y 50, width 400 and height 550. A drag wholly outside shrinks to
  // a single pixel, which the size check then refuses.
  const x = clamp(Math.min(ax, bx), 0, photo.width - 1);
  const y = clamp(Math.min(ay, by), 0, photo.height - 1);
  const width = clamp(Math.max(ax, bx), x + 1, photo.width) - x;
  const height = clamp(Math.max(ay, by), y + 1, photo.height) - y;
  return width < SMALLEST_CROP || height < SMALLEST_CROP ? null : { x, y, width, height };
}

export function applyCropRect(a: Point, b: Point) {
  const { img } = workspace.get();
  if (!img) return;
  const box = cropBox(a, b, sizeOf(img));
  if (!box) return notify('자르기 영역이 너무 작습니다.');
  pushUndo();
  const { canvas, context } = newCanvas(box);
  context.drawImage(img, -box.x, -box.y);
  // Points outside the box are kept, with coordinates beyond the edges of the new photo.
  replacePhoto(canvas, ({ x, y }) => ({ x: x - box.x, y: y - box.y }));
  update({ tool: measuringTool() });
  fitView();
  notify('✂️ 사진 자르기가 적용되었습니다.');
}

// --- Straightening ---

const LONGEST_SIDE = 1800;

interface FrontalView extends Size {
  /** The wall's millimetres at the left and the upper edge. */
  left: number;
  top: number;
  /** Pixels per millimetre. */
  scale: number;
}

/** As much of the wall as the photo shows, unless it reaches far beyond the reference. */
function frontalView({ H }: MesuroCalibration, refW: number, refH: number, photo: Size): FrontalView {
  const corners = cornersOf(0, 0, photo.width, photo.height).map((corner) => mapPt(H, corner));
  // A corner close to the horizon lands immensely far away on the wall. One such corner makes both
  // axes fall back to a fixed frame around the reference.
  const isNear = corners.every(({ x, y }) => Math.abs(x) < 6 * refW && Math.abs(y) < 6 * refH);
  // The reference itself, from 0 to `length`, is always inside. With a length of 1000, corners
  // from -800 to 4200 give -800 to 3500, and the fixed frame is -600 to 1600.
  const span = (values: number[], length: number) =>
    isNear
      ? [Math.max(-2.5 * length, Math.min(0, ...values)), Math.min(3.5 * length, Math.max(length, ...values))]
      : [-0.6 * length, 1.6 * length];
  const [left, right] = span(
    corners.map(({ x }) => x),
    refW,
  ) as [number, number];
  const [top, bottom] = span(
    corners.map(({ y }) => y),
    refH,
  ) as [number, number];
  const [spanX, spanY] = [Math.max(100, right - left), Math.max(100, bottom - top)];
  const scale = LONGEST_SIDE / Math.max(spanX, spanY);
  // The longer span gets 1800 pixels: 4300×2150 mm becomes 1800×900. A side raised to 60 pixels
  // keeps the scale and shows more wall instead of being stretched.
  const side = (length: number) => Math.max(60, Math.round(length * scale));
  return { left, top, scale, width: side(spanX), height: side(spanY) };
}

/** Takes each pixel of the frontal view from the photo, blended from the four around it. */
function straighten(
  source: ImageData,
  target: ImageData,
  { left, top, scale }: FrontalView,
  Hinv: Matrix,
): void {
  const [a, b, c, d, e, f, g, h, i] = Hinv;
  const { data: from, width, height } = source;
  const { data: to } = target;
  let at = 0;
  // Goes from each target pixel back to the photo, so the view gets no gaps where the photo is
  // stretched. `at` advances in the loop head, so a skipped pixel keeps its place and stays
  // transparent.
  for (let row = 0; row < target.height; row++) {
    const v = top + row / scale;
    for (let column = 0; column < target.width; column++, at += 4) {
      const u = left + column / scale;
      const w = g * u + h * v + i;
      if (Math.abs(w) < 1e-9) continue;
      const x = (a * u + b * v + c) / w;
      const y = (d * u + e * v + f) / w;
      // Stops one pixel short of the right and lower edges because the neighbours there are read
      // too. Written as a negation, it also turns away NaN.
      if (!(x >= 0 && y >= 0 && x < width - 1 && y < height - 1)) continue;
      const [x0, y0] = [x | 0, y | 0];
      const [fx, fy] = [x - x0, y - y0];
      const first = (y0 * width + x0) * 4;
      const below = first + width * 4;
      for (let channel = 0; channel < 3; channel++) {
        const upper = from[first + channel]! * (1 - fx) + from[first + channel + 4]! * fx;
        const lower = from[below + channel]! * (1 - fx) + from[below + channel + 4]! * fx;
        to[at + channel] = upper * (1 - fy) + lower * fy;
      }
      to[at + 3] = 255;
    }
  }
}

/** Turns the photo into a view from the front, on which two points are enough for the scale. */
export function rectifyPerspectiveToFront() {
  const { img, cal, refW, refH } = workspace.get();
  if (!hasPhoto() || !img) return;
  // Only a rectangle gives `refW` and `refH` their meaning as the wall frame that the view is
  // built around.
  if (cal?.type !== 'four') return notify('먼저 4점 기준점을 설정해 주세요.');
  pushUndo();
  const photo = sizeOf(img);
  const view = frontalView(cal, refW, refH, photo);
  const { context: reader } = newCanvas(photo);
  reader.drawImage(img, 0, 0, photo.width, photo.height);
  const { canvas, context } = newCanvas(view);
  const target = context.createImageData(view.width, view.height);
  straighten(reader.getImageData(0, 0, photo.width, photo.height), target, view, cal.Hinv);
  context.putImageData(target, 0, 0);

  // The inverse of the step from pixel to millimetre in `straighten`. With `left` at -500 and a
  // scale of 0.5, the wall's x of 0 is drawn at 250.
  const place = ({ x, y }: Point): Point => ({
    x: (x - view.left) * view.scale,
    y: (y - view.top) * view.scale,
  });
  // The rectangle's upper edge becomes the line of known length. It is still `refW` millimetres
  // long, so that value needs no change.
  const refPts = [place({ x: 0, y: 0 }), place({ x: refW, y: 0 })] as const;
  encodeAhead(canvas);
  // Has to come before the update: it is handed the shapes and the calibration as they stand on
  // the old photo.
  keepDoubt(refPts, workspace.get().shapes, { ...workspace.get(), cal });
  update({
    img: canvas,
    mode: 'two',
    refPts,
    ...moveShapes((point) => place(mapPt(cal.H, point))),
  });
  rebuildCalibration(true);
  update({ tool: 'rect' });
  fitView();
  notify('✨ 4점 원근 투시가 반듯한 정면 비례 이미지로 변환되었습니다!');
}
