/** The reference and the shapes with their sizes, over the photo on the stage and in exports. */

import { safeColor } from '../../../core/values/colors';
import { today } from '../../../core/values/dates';
import { formatNumber } from '../../../core/values/numbers';
import { edgesOf, middle, type Point } from '../model/geometry';
import { type Handle, interaction, isSameHandle } from '../model/interaction';
import { type MesuroShape, type MesuroShapeMetrics, outlineOf, roundByUnit } from '../model/metrics';
import { metricsOf, settings, workspace } from '../model/workspace';
import {
  type Box,
  type Brush,
  boldFont,
  doOverlap,
  drawHandle,
  drawPath,
  drawPill,
  insidePicture,
  pillBox,
} from './canvas';

const MINT = '#46e5a3';
const HOT = '#fde047';
const CORNER_NAMES = ['좌측위', '우측위', '우측아래', '좌측아래'];

/**
 * For the lengths of the reference, rounded by the setting of the moment. The sizes of shapes
 * don't pass through here: `drawSizes` prints their metrics as they come.
 */
export const formatMm = (mm: number) => `${formatNumber(roundByUnit(mm, settings.get().rounding))} mm`;

/**
 * The mean of the corners, not the centre of the area: (0,0), (4,0), (4,2) and (0,2) give (2,1).
 * It needs at least one point, or it divides by zero.
 */
const centreOf = (points: readonly Point[]): Point => ({
  x: points.reduce((sum, { x }) => sum + x, 0) / points.length,
  y: points.reduce((sum, { y }) => sum + y, 0) / points.length,
});

/**
 * On a canvas y grows downwards, so a negative distance gives a point below.
 */
const above = ({ x, y }: Point, distance: number): Point => ({ x, y: y - distance });

/** In an export nothing can be dragged. */
function isHot(handle: Handle, isExport: boolean): boolean {
  // A drag goes before hovering: a handle that the pointer passes while it drags another one
  // doesn't light up.
  const { dragState, hoverHandle } = interaction.get();
  return !isExport && isSameHandle(handle, dragState ?? hoverHandle);
}

export function drawReference({ context, place, scale }: Brush, isExport: boolean): void {
  const { mode, refPts, cal, refW, refH, perspLen1, perspLen2 } = workspace.get();
  const { referenceColor: color, lineWidth } = settings.get();
  const points = refPts.map(place);
  const width = lineWidth * scale;
  const size = Math.round(13 * scale);
  // In an export a label is moved until it stands whole on the picture; on the stage it stays at
  // its point.
  const label = (text: string, at: Point, labelSize = size) =>
    drawPill(context, text, isExport ? insidePicture(context, text, at, labelSize) : at, {
      size: labelSize,
      border: color,
    });
  const drawHandles = (handleSize: number) => {
    for (const [index, point] of points.entries())
      drawHandle(context, point, {
        size: handleSize,
        color,
        isHot: isHot({ kind: 'ref_corner', index }, isExport),
      });
  };

  if (mode === 'four' && points.length === 4) {
    drawPath(context, points, { color, width, dash: [7 * scale, 5 * scale], isClosed: true });
    if (cal?.type === 'four') {
      // The corners run from the upper left clockwise, so the even edges, top and bottom, carry
      // the width and the odd ones the height.
      for (const [i, [a, b]] of edgesOf(points).entries()) label(formatMm(i % 2 ? refH : refW), middle(a, b));
    }
    drawHandles(12 * scale);
    // The names of the corners help with dragging, so an export ends here.
    if (isExport) return;
    for (const [index, point] of points.entries()) {
      const border = isHot({ kind: 'ref_corner', index }, isExport) ? HOT : color;
      // The first two corners are the upper ones and get their names above; the negative distance
      // puts the others below, clear of the frame.
      drawPill(context, CORNER_NAMES[index]!, above(point, index < 2 ? 20 * scale : -20 * scale), {
        size: 11.5 * scale,
        background: border === HOT ? HOT : '#ffffff',
        ink: '#0f172a',
        border,
      });
    }
  } else if (mode === 'persp') {
    // The near and the far line stand for the same real length, `perspLen1`; only the line across
    // has its own.
    const texts = [
      `근거리 ${formatMm(perspLen1)}`,
      `원거리 ${formatMm(perspLen1)}`,
      `교차 ${formatMm(perspLen2)}`,
    ];
    // Points 0 and 1 make the first line, 2 and 3 the second, 4 and 5 the third. While a line has
    // only its first point it is left out here, but that point still gets its handle.
    const lines = texts.flatMap((text, i) => {
      const [a, b] = points.slice(2 * i, 2 * i + 2);
      return a && b ? [{ text, a, b }] : [];
    });
    for (const { a, b } of lines) drawPath(context, [a, b], { color, width, dash: [6 * scale, 4 * scale] });
    drawHandles(12 * 0.9 * scale);
    // In a pass of its own after all lines and handles, so that none of them covers a text.
    for (const { text, a, b } of lines) label(text, middle(a, b), 11.5 * scale);
  } else if (mode !== 'four' && points.length === 2) {
    drawPath(context, points, { color, width, dash: [7 * scale, 5 * scale] });
    drawHandles(12 * scale);
    if (cal) label(`기준 ${formatMm(refW)}`, above(middle(points[0]!, points[1]!), 14 * scale));
  }
}

/** How strongly a shape is filled, selected and not, and how large its handles are. */
const LOOKS = {
  line: { fill: [0, 0], handle: 0.95 },
  rect: { fill: [0.16, 0.08], handle: 1.02 },
  circle: { fill: [0.15, 0.07], handle: 0.95 },
  poly: { fill: [0.15, 0.08], handle: 0.92 },
} as const;

function drawSizes(
  { context, scale }: Brush,
  { type }: MesuroShape,
  outline: readonly Point[],
  centre: Point,
  metrics: MesuroShapeMetrics,
  isExport: boolean,
): void {
  const size = Math.round(13 * scale);
  const drawn: Box[] = [];
  /** The most important come first: on a small shape the others would cover them. */
  function label(text: string, point: Point, share = 1) {
    // Moved first and compared afterwards: two labels that are apart at their points can meet once
    // they are pushed in from the border.
    const at = isExport ? insidePicture(context, text, point, size * share) : point;
    const box = pillBox(context, text, at, size * share);
    // A label that would cover an earlier one is dropped, not moved, so the order of the calls
    // below decides which sizes survive on a small shape.
    if (drawn.some((other) => doOverlap(box, other))) return;
    drawn.push(box);
    drawPill(context, text, at, { size: size * share });
  }
  const { widthMm, heightMm, areaSqm, perimeterMm, edgeLens = [] } = metrics;
  const mm = (value: number) => `${formatNumber(value)} mm`;
  const edges = edgesOf(outline).map(([a, b]) => middle(a, b));
  if (type === 'line') label(mm(widthMm), edges[0]!);
  if (type === 'circle') label(`Ø ${mm(widthMm)} · ${areaSqm.toFixed(3)} m²`, centre);
  if (type === 'rect') {
    label(mm(widthMm), edges[0]!);
    label(mm(heightMm), edges[1]!);
    // With this setting a rectangle shows only its width and height.
    if (settings.get().rectLabels === 'wh') return;
    label(`면적 ${areaSqm.toFixed(4)} m²`, centre);
    label(`둘레 ${mm(perimeterMm)}`, edges[2]!, 0.94);
  }
  if (type === 'poly') {
    // A length belongs to the edge of the same index; one that is 0 gets no label. The area comes
    // after all edges, so it gives way to them.
    for (const [i, length] of edgeLens.entries()) if (length) label(mm(length), edges[i]!, 0.88);
    label(`면적 ${areaSqm.toFixed(4)} m²`, centre);
  }
}

export function drawShape(brush: Brush, index: number, isExport: boolean): void {
  const { context, place, scale } = brush;
  const { cal, selectedIdx, shapes } = workspace.get();
  const shape = shapes[index]!;
  const { type, pts } = shape;
  const color = safeColor(shape.color || settings.get().shapeColor, MINT);
  // An export shows no selection, so the picture doesn't depend on what was clicked last.
  const isSelected = index === selectedIdx && !isExport;
  const { fill, handle } = LOOKS[type];
  // The outline is what gets drawn and labelled, while the handles below stand on the shape's own
  // points: the two lists needn't have the same length.
  const outline = outlineOf(shape, cal).map(place);
  drawPath(context, outline, {
    color,
    width: settings.get().lineWidth * scale * (isSelected ? 1.35 : 1),
    isClosed: type !== 'line',
    fill: fill[isSelected ? 0 : 1],
  });
  const metrics = metricsOf(shape);
  // Without valid metrics the shape is still drawn, only without sizes.
  if (metrics.ok) {
    // A circle keeps its centre as its first point; the other shapes take the mean of their
    // corners.
    const centre = type === 'circle' ? place(pts[0]!) : centreOf(outline);
    drawSizes(brush, shape, outline, centre, metrics, isExport);
  }
  if (isExport) return;
  const size = 12 * scale * handle;
  for (const [at, point] of pts.map(place).entries()) {
    // Made only to be compared with the handle that is dragged or hovered over; here `opposite` is
    // just the point itself, as placed on the drawing.
    const own: Handle =
      type === 'rect'
        ? { kind: 'rect_vertex', shape: index, index: at, opposite: point }
        : { kind: 'shape_pt', shape: index, index: at };
    const hot = isHot(own, isExport);
    // Handles of other shapes are a fifth smaller but never under 8: at scale 1 a rectangle's are
    // 12.24 when it is selected and about 9.8 otherwise.
    drawHandle(context, point, {
      size: isSelected ? size : Math.max(8, 0.8 * size),
      color,
      hasDot: isSelected,
      isHot: hot,
    });
    // Only while hovering: during the drag the hint would be in the way.
    if (hot && type === 'rect' && !interaction.get().dragState) {
      const hint = { size: 11.5 * scale, background: HOT, ink: '#0f172a' };
      drawPill(context, '꼭짓점 드래그 조절', above(point, 22 * scale), hint);
    }
  }
}

/** A table of all sizes in the corner of an exported picture. */
function drawStamp({ context, scale }: Brush): void {
  const { shapes } = workspace.get();
  const lines = [`MESURO 실측 규격 (${today()})`, ...shapes.map((shape) => metricsOf(shape).summaryLine)];
  const margin = Math.round(14 * scale);
  const edge = Math.round(18 * scale);
  const widthAt = (size: number) => {
    context.font = boldFont(size);
    return Math.max(...lines.map((line) => context.measureText(line).width));
  };
  // A narrow photo takes smaller letters: a size that is cut off is a wrong one.
  const room = context.canvas.width - 2 * (edge + margin);
  const usual = Math.round(12.5 * scale);
  // Letters only shrink: with a room of 546 and a widest line of 728 pixels, a usual size of 11
  // becomes 8.25.
  const size = usual * Math.min(1, room / widthAt(usual));
  const lineHeight = Math.round(size * 1.55);
  // This call also leaves the context with the font of the final size, which the texts below are
  // drawn in. Another `widthAt` or a pill in between would change their letters.
  const width = Math.round(widthAt(size) + 2 * margin);
  const height = Math.round(lines.length * lineHeight + 1.4 * margin);
  const left = context.canvas.width - edge - width;
  const top = context.canvas.height - edge - height;
  context.beginPath();
  context.roundRect(left, top, width, height, Math.round(10 * scale));
  context.fillStyle = 'rgb(11 18 32 / 0.86)';
  context.fill();
  context.lineWidth = 1.5 * scale;
  context.strokeStyle = MINT;
  context.stroke();
  context.textAlign = 'left';
  context.textBaseline = 'middle';
  // The baseline is the middle of a letter, so half a line height centres each text in its row.
  // The margins above and below, 0.7 each, make up the 1.4 in the height.
  for (const [i, line] of lines.entries()) {
    context.fillStyle = i ? '#ffffff' : MINT;
    context.fillText(line, left + margin, top + 0.7 * margin + (i + 0.5) * lineHeight);
  }
}

/** Everything that belongs on an exported photo. */
export function drawAllOverlays(brush: Brush): void {
  // The order is the stacking: the reference lies under the shapes, and the table covers both. It
  // needs a scale and at least one shape, or it would have no sizes to list.
  const { shapes, cal } = workspace.get();
  drawReference(brush, true);
  for (const index of shapes.keys()) drawShape(brush, index, true);
  if (settings.get().hasStamp && shapes.length && cal) drawStamp(brush);
}
