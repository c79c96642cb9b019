/** What the stage and the exports are drawn with. */
import { clamp } from '../../../core/values/numbers';
import type { Point } from '../model/geometry';

/** Where the drawing goes, and how its measures scale with it. */
export interface Brush {
  context: CanvasRenderingContext2D;
  /** From the photo to the drawing. */
  place: (point: Point) => Point;
  scale: number;
}

export const boldFont = (size: number) =>
  `800 ${size}px Pretendard, "Malgun Gothic", "Noto Sans KR", "Noto Sans CJK KR", sans-serif`;

export interface LineStyle {
  color: string;
  width: number;
  dash?: readonly number[];
  isClosed?: boolean;
  /** The opacity of the inside. */
  fill?: number;
}

export function drawPath(
  context: CanvasRenderingContext2D,
  points: readonly Point[],
  style: LineStyle,
): void {
  const [first, ...rest] = points;
  if (!first) return;
  context.beginPath();
  context.moveTo(first.x, first.y);
  for (const { x, y } of rest) context.lineTo(x, y);
  if (style.isClosed) context.closePath();
  if (style.fill) {
    context.globalAlpha = style.fill;
    context.fillStyle = style.color;
    context.fill();
    context.globalAlpha = 1;
  }
  context.setLineDash([...(style.dash ?? [])]);
  context.lineWidth = style.width;
  context.strokeStyle = style.color;
  context.stroke();
  context.setLineDash([]);
}

export interface PillStyle {
  size: number;
  background?: string;
  ink?: string;
  border?: string;
}

export interface Box extends Point {
  width: number;
  height: number;
}

/** Measuring a text costs as much as drawing it, and the same sizes come again with every frame. */
const widths = new Map<string, number>();

function widthOf(context: CanvasRenderingContext2D, text: string): number {
  const key = `${context.font} ${text}`;
  let width = widths.get(key);
  if (width === undefined) {
    width = context.measureText(text).width;
    if (widths.size > 2000) widths.clear();
    widths.set(key, width);
  }
  return width;
}

/** The box of a text that is centred on this point. */
export function pillBox(context: CanvasRenderingContext2D, text: string, { x, y }: Point, size: number): Box {
  context.font = boldFont(size);
  const [width, height] = [widthOf(context, text) + size * 1.1, size * 1.6];
  return { x: x - width / 2, y: y - height / 2, width, height };
}

/** Where a text stands whole, if its point is on the picture: half a number would be read as another one. */
export function insidePicture(
  context: CanvasRenderingContext2D,
  text: string,
  at: Point,
  size: number,
): Point {
  const { width, height } = context.canvas;
  if (at.x < 0 || at.y < 0 || at.x > width || at.y > height) return at;
  const box = pillBox(context, text, at, size);
  const within = (value: number, half: number, length: number) =>
    clamp(value, half, Math.max(half, length - half));
  return { x: within(at.x, box.width / 2, width), y: within(at.y, box.height / 2, height) };
}

/** Ignores a narrow margin, so that neighbours may touch. */
export const doOverlap = (a: Box, b: Box, margin = 3) =>
  a.x + margin < b.x + b.width &&
  b.x + margin < a.x + a.width &&
  a.y + margin < b.y + b.height &&
  b.y + margin < a.y + a.height;

/** A text in a rounded box around a point. */
export function drawPill(context: CanvasRenderingContext2D, text: string, at: Point, style: PillStyle): void {
  const { size, background = 'rgb(11 18 32 / 0.84)', ink = '#ffffff', border } = style;
  const box = pillBox(context, text, at, size);
  context.beginPath();
  context.roundRect(box.x, box.y, box.width, box.height, size * 0.45);
  context.fillStyle = background;
  context.fill();
  if (border) {
    context.lineWidth = size * 0.12;
    context.strokeStyle = border;
    context.stroke();
  }
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillStyle = ink;
  context.fillText(text, at.x, at.y + size * 0.05);
}

interface HandleStyle {
  size: number;
  color: string;
  /** Marks the handles of the selected shape. */
  hasDot?: boolean;
  /** Under the pointer, or being dragged. */
  isHot?: boolean;
}

export function drawHandle(context: CanvasRenderingContext2D, { x, y }: Point, style: HandleStyle): void {
  const { color, hasDot, isHot } = style;
  const size = isHot ? style.size * 1.28 : style.size;
  const square = (side: number, fill: string) => {
    context.fillStyle = fill;
    context.fillRect(x - side / 2, y - side / 2, side, side);
  };
  if (isHot) {
    context.beginPath();
    context.arc(x, y, size * 1.15, 0, 2 * Math.PI);
    context.fillStyle = 'rgb(253 224 71 / 0.35)';
    context.fill();
  }
  square(size + size / 6, 'rgb(11 18 32 / 0.8)');
  square(size, color);
  square(size * 0.66, isHot ? '#fef9c3' : '#ffffff');
  if (hasDot) square(size * 0.28, color);
}
