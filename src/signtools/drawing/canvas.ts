/** What all pictures of the sign tools are drawn with. */
import { perRecord } from '../../core/data/event-views';

export function newCanvas({ width, height }: { width: number; height: number }) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  // The default filter aliases small lettering when a phone photo shrinks to a third.
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}

export const blobOf = (canvas: HTMLCanvasElement, type: 'image/png' | 'image/jpeg', quality?: number) =>
  new Promise<Blob>((resolve, reject) => {
    canvas.toBlob(
      (blob) => (blob ? resolve(blob) : reject(new Error('이미지를 만들 수 없습니다.'))),
      type,
      quality,
    );
  });

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Shadow {
  color: string;
  blur: number;
  /** How far it falls. */
  y: number;
}

export interface BoxStyle {
  radius?: number;
  fill?: string | CanvasGradient;
  stroke?: string;
  /** Of the outline. */
  width?: number;
  dash?: readonly number[];
  shadow?: Shadow;
}

/** Starts a new path. */
export function roundRectPath(context: CanvasRenderingContext2D, { x, y, w, h }: Box, radius = 0): void {
  context.beginPath();
  context.roundRect(x, y, w, h, Math.max(0, Math.min(radius, w / 2, h / 2)));
}

export function castShadow(context: CanvasRenderingContext2D, shadow?: Shadow): void {
  context.shadowColor = shadow?.color ?? 'transparent';
  context.shadowBlur = shadow?.blur ?? 0;
  context.shadowOffsetY = shadow?.y ?? 0;
}

export function drawBox(context: CanvasRenderingContext2D, box: Box, style: BoxStyle): void {
  roundRectPath(context, box, style.radius);
  if (style.fill) {
    castShadow(context, style.shadow);
    context.fillStyle = style.fill;
    context.fill();
    castShadow(context);
  }
  if (style.stroke) {
    context.strokeStyle = style.stroke;
    context.lineWidth = style.width ?? 1;
    context.setLineDash([...(style.dash ?? [])]);
    context.stroke();
    context.setLineDash([]);
  }
}

/** From one colour to the next, at equal distances. */
export function withColors(gradient: CanvasGradient, ...colors: string[]): CanvasGradient {
  for (const [at, color] of colors.entries()) gradient.addColorStop(at / (colors.length - 1), color);
  return gradient;
}

export function drawLine(
  context: CanvasRenderingContext2D,
  [fromX, fromY, toX, toY]: readonly [number, number, number, number],
  color: string,
  width: number,
): void {
  context.beginPath();
  context.moveTo(fromX, fromY);
  context.lineTo(toX, toY);
  context.strokeStyle = color;
  context.lineWidth = width;
  context.stroke();
}

// --- Text ---

export interface TextStyle {
  /** As in CSS: `800 20px …`. */
  font: string;
  color: string;
  align?: CanvasTextAlign;
  baseline?: CanvasTextBaseline;
  /** A longer text ends in an ellipsis. */
  maxWidth?: number;
  /** Before that its letters may shrink to this part of their size. With 0 nothing is ever cut, as for numbers. */
  shrinkTo?: number;
}

/** The text, or as much of its beginning as fits before an ellipsis: one character at least. */
export function fitText(context: CanvasRenderingContext2D, text: string, maxWidth: number): string {
  if (context.measureText(text).width <= maxWidth) return text;
  const characters = [...text];
  const shortened = (count: number) => `${characters.slice(0, count).join('').trimEnd()}…`;
  let [fitting, tooLong] = [1, characters.length];
  while (tooLong - fitting > 1) {
    const middle = (fitting + tooLong) >> 1;
    if (context.measureText(shortened(middle)).width <= maxWidth) fitting = middle;
    else tooLong = middle;
  }
  return shortened(fitting);
}

export function drawText(
  context: CanvasRenderingContext2D,
  text: string,
  x: number,
  y: number,
  { font, color, align = 'left', baseline = 'alphabetic', maxWidth, shrinkTo = 1 }: TextStyle,
): void {
  context.font = font;
  if (maxWidth !== undefined && shrinkTo < 1) {
    const scale = Math.min(1, Math.max(shrinkTo, maxWidth / (context.measureText(text).width + 1)));
    context.font = font.replace(/[\d.]+(?=px)/, (size) => String(Number(size) * scale));
  }
  context.fillStyle = color;
  context.textAlign = align;
  context.textBaseline = baseline;
  context.fillText(maxWidth === undefined ? text : fitText(context, text, maxWidth), x, y);
}

/** Writes texts that stand on one kind of baseline, each in its font and colour. */
export const writerOn =
  (context: CanvasRenderingContext2D, baseline: CanvasTextBaseline = 'alphabetic') =>
  (text: string, x: number, y: number, font: string, color: string, style: Partial<TextStyle> = {}): void =>
    drawText(context, text, x, y, { font, color, baseline, ...style });

export function widthOf(context: CanvasRenderingContext2D, text: string, font: string): number {
  context.font = font;
  return context.measureText(text).width;
}

/** Lines in the present font. They break between any two characters, as Korean may. */
function wrapCanvasText(context: CanvasRenderingContext2D, text: string, maxWidth: number): string[] {
  const lines: string[] = [];
  let line = '';
  for (const character of text) {
    if (character === '\n') {
      lines.push(line);
      line = '';
    } else if (line && context.measureText(line + character).width > maxWidth) {
      lines.push(line);
      line = character;
    } else line += character;
  }
  return line ? [...lines, line] : lines;
}

/** At most that many lines; what is left over is shortened in the last one. */
export function wrapInto(
  context: CanvasRenderingContext2D,
  text: string,
  maxWidth: number,
  most: number,
): string[] {
  const lines = wrapCanvasText(context, text, maxWidth);
  const rest = lines.slice(most - 1).join('');
  const last = lines.length > most ? [fitText(context, `${rest} `, maxWidth)] : lines.slice(most - 1);
  // A line that breaks before a space would stand out of the column.
  return [...lines.slice(0, most - 1), ...last].map((line) => line.trim());
}

// --- Pictures ---

/** Decoded, and no larger than a card can show. */
export type Picture = HTMLCanvasElement;

export const aspectOf = ({ width, height }: Picture) => width / Math.max(1, height);

const SAMPLE = 48;

/** Whether a picture without a background of its own, such as a logo, is too dark to be seen on a dark ground. */
export const hasDarkInk = perRecord((picture: Picture): boolean => {
  const { context } = newCanvas({ width: SAMPLE, height: SAMPLE });
  context.drawImage(picture, 0, 0, SAMPLE, SAMPLE);
  const { data } = context.getImageData(0, 0, SAMPLE, SAMPLE);
  let [ink, dark] = [0, 0];
  for (let at = 0; at < data.length; at += 4) {
    if (data[at + 3]! < 128) continue;
    ink++;
    if (0.3 * data[at]! + 0.59 * data[at + 1]! + 0.11 * data[at + 2]! < 128) dark++;
  }
  return ink < 0.95 * SAMPLE * SAMPLE && dark > ink / 4;
});

function centredIn({ x, y, w, h }: Box, { width, height }: Picture, scale: number): Box {
  const [wide, high] = [width * scale, height * scale];
  return { x: x + (w - wide) / 2, y: y + (h - high) / 2, w: wide, h: high };
}

/** Where the whole picture stands when it is as large as fits. */
export const containedIn = (picture: Picture, box: Box): Box =>
  centredIn(box, picture, Math.min(box.w / picture.width, box.h / picture.height));

/** Where the picture stands when it fills the box, which cuts it off. */
export const covering = (picture: Picture, box: Box, zoom = 1): Box =>
  centredIn(box, picture, Math.max(box.w / picture.width, box.h / picture.height) * zoom);

export const drawPicture = (
  context: CanvasRenderingContext2D,
  picture: CanvasImageSource,
  { x, y, w, h }: Box,
) => context.drawImage(picture, x, y, w, h);

/** Blurring a small copy looks the same and takes a fraction of the time. */
const BLUR_SCALE = 1 / 6;

/** Fills the box with the picture, blurred and darkened, as a ground for the whole picture. */
export function drawBlurred(
  context: CanvasRenderingContext2D,
  picture: Picture,
  box: Box,
  { blur, brightness }: { blur: number; brightness: number },
): void {
  const small = newCanvas({ width: Math.ceil(box.w * BLUR_SCALE), height: Math.ceil(box.h * BLUR_SCALE) });
  const whole = { x: 0, y: 0, w: small.canvas.width, h: small.canvas.height };
  small.context.filter = `blur(${blur * BLUR_SCALE}px) brightness(${brightness})`;
  drawPicture(small.context, picture, covering(picture, whole, 1.12));
  drawPicture(context, small.canvas, box);
}

export function clipped(context: CanvasRenderingContext2D, path: () => void, draw: () => void): void {
  context.save();
  path();
  context.clip();
  draw();
  context.restore();
}
