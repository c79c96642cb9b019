/** Draws the stage in layers, so that a moving pointer redraws neither the photo nor the shapes. */

import {
  applyAxisConstraint,
  cornersOf,
  distance,
  getCircleRingInImage,
  getRectQuadInImage,
  mapPt,
  middle,
  type Point,
} from '../model/geometry';
import { axisLock, interaction } from '../model/interaction';
import { stageSize, toPhoto, toStage } from '../model/view';
import { settings, sizeOf, type Tool, workspace } from '../model/workspace';
import { type Brush, drawPath, drawPill } from './canvas';
import { drawReference, drawShape, formatMm } from './overlays';

const LIGHT_BLUE = '#38bdf8';

/**
 * The origin moves to the centre of the photo before it is turned, so that the photo spins in
 * place and not around its corner. A 4000 × 3000 photo at zoom 0.25 and pan (10, 20) has its
 * centre at (510, 395) and is drawn from (-500, -375) with a size of 1000 × 750.
 */
function drawPhoto(context: CanvasRenderingContext2D): void {
  const { img, zoom, panX, panY, tool } = workspace.get();
  if (!img) return;
  const { width, height } = sizeOf(img);
  // As sharp as needed on the way to a size that a screen holds.
  context.imageSmoothingQuality = 'medium';
  context.save();
  context.translate(panX + (width * zoom) / 2, panY + (height * zoom) / 2);
  // The angle counts only while the rotate tool is chosen. The inputs of the photo layer make the
  // same test, and the two have to agree, or the photo would be drawn again for nothing or not at
  // all.
  if (tool === 'rotate') context.rotate((interaction.get().freeRotDeg * Math.PI) / 180);
  context.drawImage(img, (-width * zoom) / 2, (-height * zoom) / 2, width * zoom, height * zoom);
  context.restore();
}

// --- The drawing in progress ---

function drawRectangle(context: CanvasRenderingContext2D, start: Point, end: Point, color: string): void {
  // Without a calibration the outline is still drawn, but there is no scale to label it with.
  const { cal } = workspace.get();
  const quad = getRectQuadInImage(start, end, cal);
  const [a, b, c] = quad.map(toStage) as [Point, Point, Point];
  drawPath(context, quad.map(toStage), { color, width: 2.4, isClosed: true, fill: 0.14 });
  if (!cal) return;
  // The sizes come from the two dragged points on the wall and not from the length of the edges on
  // the screen, which perspective distorts. Points that map to (200, 50) and (1100, 2150) give 900
  // and 2100; Math.abs makes the direction of the drag irrelevant. The width goes on edge a–b and
  // the height on b–c, so the labels rely on the order of the corners in the quad.
  const [from, to] = [mapPt(cal.H, start), mapPt(cal.H, end)];
  drawPill(context, formatMm(Math.abs(to.x - from.x)), middle(a, b), { size: 12.5 });
  drawPill(context, formatMm(Math.abs(to.y - from.y)), middle(b, c), { size: 12.5 });
}

function drawLine(context: CanvasRenderingContext2D, start: Point, end: Point, tool: Tool): void {
  const { referenceColor, shapeColor } = settings.get();
  const { cal } = workspace.get();
  // The measured line is solid and takes the colour of the shapes. The reference is dashed in its
  // own colour, and whatever other tool ends up here is dashed in light blue. Only the measured
  // line gets a length, and only once there is a scale.
  const color = tool === 'line' ? shapeColor : tool === 'ref' ? referenceColor : LIGHT_BLUE;
  const ends = [toStage(start), toStage(end)] as const;
  drawPath(context, ends, { color, width: 2.4, dash: tool === 'line' ? [] : [6, 4] });
  if (tool === 'line' && cal)
    drawPill(context, formatMm(distance(mapPt(cal.H, start), mapPt(cal.H, end))), middle(...ends), {
      size: 12.5,
    });
}

/**
 * Draws from the last point that was set to where the pointer is now; with no point set there is
 * nothing to preview.
 */
function drawPreview(context: CanvasRenderingContext2D): void {
  const { draftPts, tool, cal } = workspace.get();
  const { hoverImgPt } = interaction.get();
  const { referenceColor, shapeColor } = settings.get();
  const last = draftPts.at(-1);
  if (!last) return;
  const isCapture = tool === 'four_click';
  // With no pointer position the draft collapses onto its last point instead of vanishing.
  const pointer = hoverImgPt ?? last;
  // Corners and crops are placed freely; everything else may follow the wall.
  const end = isCapture || tool === 'crop' ? pointer : applyAxisConstraint(last, pointer, axisLock(), cal);
  if (tool === 'rect') drawRectangle(context, last, end, shapeColor);
  else if (tool === 'crop') {
    // The crop box is built from stage coordinates and takes no account of the calibration, unlike
    // the measured rectangle, which follows the wall.
    const [a, b] = [toStage(last), toStage(end)];
    drawPath(context, cornersOf(a.x, a.y, b.x, b.y), {
      color: LIGHT_BLUE,
      width: 2,
      dash: [6, 4],
      isClosed: true,
    });
  } else if (tool === 'circle') {
    const ring = getCircleRingInImage(last, end, cal).map(toStage);
    drawPath(context, ring, { color: shapeColor, width: 2.4, isClosed: true, fill: 0.14 });
  } else if (tool === 'poly' || isCapture) {
    const color = isCapture ? referenceColor : shapeColor;
    // The path is left open and ends at the pointer, which is not part of the draft yet. The
    // squares below mark only the points already set; each is 9 pixels wide and centred on its
    // point.
    drawPath(context, [...draftPts, end].map(toStage), { color, width: 2.4 });
    context.fillStyle = color;
    for (const { x, y } of draftPts.map(toStage)) context.fillRect(x - 4.5, y - 4.5, 9, 9);
  } else drawLine(context, last, end, tool);
}

function drawCrosshair(context: CanvasRenderingContext2D): void {
  const { hoverScreenPt } = interaction.get();
  const { crosshair } = settings.get();
  if (!hoverScreenPt || crosshair === 'off' || !workspace.get().img || workspace.get().tool === 'pan') return;
  const { x, y } = hoverScreenPt;
  const { width, height } = stageSize.get();
  const isFull = crosshair === 'full';
  // The short cross reaches 18 pixels each way: with the pointer at (100, 60) it spans 82 to 118
  // across and 42 to 78 down. The full one spans the stage, whatever the pointer's place.
  const [left, top, right, bottom] = isFull ? [0, 0, width, height] : [x - 18, y - 18, x + 18, y + 18];
  const across = [left, right].map((x): Point => ({ x, y }));
  const down = [top, bottom].map((y): Point => ({ x, y }));
  for (const line of [across, down]) {
    // A dark rim, because the photo may be as bright as the cross.
    drawPath(context, line, { color: 'rgb(11 18 32 / 0.55)', width: 3 });
    drawPath(context, line, { color: '#ffffff', width: 1, dash: isFull ? [6, 5] : [] });
  }
}

// --- The magnifier ---

export const MAGNIFIER_SIDE = 160;

export const isMagnifierShown = () => {
  const { img, tool, pendingPopStage } = workspace.get();
  const { hoverScreenPt, dragState } = interaction.get();
  // The length prompt opens at the pointer.
  if (!img || !hoverScreenPt || (pendingPopStage && !dragState)) return false;
  return settings.get().magnifier > 0 && tool !== 'pan';
};

/**
 * Coordinates run from 0 to MAGNIFIER_SIDE and no transform is set here, so the canvas has to come
 * with that coordinate space.
 */
export function renderLoupe(canvas: HTMLCanvasElement): void {
  const { img, zoom } = workspace.get();
  const { hoverScreenPt } = interaction.get();
  if (!img || !hoverScreenPt || !isMagnifierShown()) return;
  const context = canvas.getContext('2d')!;
  const centre = toPhoto(hoverScreenPt);
  // The side of the square cut from the photo, in photo pixels. At 3.2 times and zoom 1 it is 160
  // / 3.2 = 50. The floor of 0.4 keeps a photo that is zoomed far out readable: at zoom 0.25 the
  // cut is 125 pixels wide instead of 200. A magnifier setting of 0 never gets this far, since
  // isMagnifierShown refuses it.
  const side = MAGNIFIER_SIDE / (settings.get().magnifier * Math.max(0.4, zoom));
  // Single photo pixels should stay visible as blocks, because the point is to hit an exact one.
  context.imageSmoothingEnabled = false;
  context.fillStyle = '#0b1220';
  // Wipes the last picture, and shows as a dark ground where the cut reaches past the edge of the
  // photo.
  context.fillRect(0, 0, MAGNIFIER_SIDE, MAGNIFIER_SIDE);
  const part = [centre.x - side / 2, centre.y - side / 2, side, side] as const;
  context.drawImage(img, ...part, 0, 0, MAGNIFIER_SIDE, MAGNIFIER_SIDE);
  const half = MAGNIFIER_SIDE / 2;
  context.strokeStyle = '#fde047';
  context.lineWidth = 1;
  context.beginPath();
  context.moveTo(half, 0);
  context.lineTo(half, MAGNIFIER_SIDE);
  context.moveTo(0, half);
  context.lineTo(MAGNIFIER_SIDE, half);
  context.stroke();
  context.strokeRect(half - 4, half - 4, 8, 8);
}

/** Beside the pointer, on the side where there is room. */
export function magnifierPlace(side: number): Point {
  // By default it sits 26 pixels to the right of the pointer and 22 above. With a side of 160 on a
  // stage 1000 wide, a pointer at x = 850 would need 1036, so it flips to 850 - 26 - 160 = 664. A
  // pointer at y = 100 leaves no room above, so it drops to 126.
  const { x, y } = interaction.get().hoverScreenPt ?? { x: 0, y: 0 };
  const right = x + 26;
  const top = y - 22 - side;
  return {
    x: right + side > stageSize.get().width - 8 ? x - 26 - side : right,
    y: top < 8 ? y + 26 : top,
  };
}

// --- Layers ---

interface Layer {
  paint: (context: CanvasRenderingContext2D) => void;
  /** It is drawn again when one of these is another than the last time. */
  inputs: () => readonly unknown[];
  /** The least time between two drawings, in milliseconds. */
  interval?: () => number;
}

/** What is being dragged lies on the upper layer, so that the rest needs no redraw. */
function draggedShape(): number {
  // -1 equals no index, so the shapes layer then skips nothing and the upper layer draws no shape.
  const { dragState } = interaction.get();
  return dragState && 'shape' in dragState ? dragState.shape : -1;
}

const isReferenceDragged = () => interaction.get().dragState?.kind === 'ref_corner';

const brushFor = (context: CanvasRenderingContext2D): Brush => ({
  context,
  place: toStage,
  scale: 1,
});

/**
 * Whatever paint reads has to show up in inputs too; otherwise the canvas keeps an old picture
 * when that value changes.
 */
export const LAYERS: readonly Layer[] = [
  {
    paint: drawPhoto,
    inputs() {
      const { img, zoom, panX, panY, tool } = workspace.get();
      return [img, zoom, panX, panY, tool === 'rotate' && interaction.get().freeRotDeg];
    },
  },
  {
    paint(context) {
      const { img, shapes } = workspace.get();
      if (!img) return;
      if (!isReferenceDragged()) drawReference(brushFor(context), false);
      for (const index of shapes.keys())
        if (index !== draggedShape()) drawShape(brushFor(context), index, false);
    },
    inputs() {
      const { img, shapes, selectedIdx, refPts, cal, mode, refW, perspLen1, zoom, panX, panY } =
        workspace.get();
      const { hoverHandle, dragState } = interaction.get();
      const dragged = draggedShape();
      const view = [img, zoom, panX, panY, settings.get(), dragged, isReferenceDragged()];
      const hot = !dragState && hoverHandle;
      const reference = [!isReferenceDragged() && refPts, cal, mode, refW, perspLen1];
      // The dragged shape counts as false here, so that its new positions don't touch this layer:
      // dragging the second of three compares as first, false, third. Its index is among the view
      // values, which redraws the layer once at the start of the drag to leave the shape out and
      // once at the end to take it back.
      const others = shapes.map((shape, index) => index !== dragged && shape);
      // The shapes are spread out to be compared one by one. An added or deleted shape changes the
      // length of the list, which layerPainter checks as well.
      return [...view, hot, ...reference, selectedIdx, ...others];
    },
    // All sizes follow the reference, which is more than a frame has time for when there are many.
    interval: () => (isReferenceDragged() ? 100 : 0),
  },
  {
    paint(context) {
      if (isReferenceDragged()) drawReference(brushFor(context), false);
      if (draggedShape() >= 0) drawShape(brushFor(context), draggedShape(), false);
      drawPreview(context);
      drawCrosshair(context);
    },
    inputs() {
      const { hoverScreenPt, ctrlOrShift, dragState } = interaction.get();
      return [workspace.get(), settings.get(), hoverScreenPt, ctrlOrShift, dragState];
    },
  },
];

/** Returns the function that brings a layer's canvas up to date; false when it is too early for that. */
export function layerPainter(canvas: HTMLCanvasElement, { paint, inputs, interval }: Layer): () => boolean {
  // Both variables belong to this one canvas, so the returned function has to be kept and called
  // again, not made anew for each frame. The empty list differs in length from any wanted one,
  // which forces the first drawing.
  let drawn: readonly unknown[] = [];
  let drawnAt = 0;
  return () => {
    const ratio = canvas.ownerDocument.defaultView?.devicePixelRatio ?? 1;
    const size = stageSize.get();
    // Compared by identity, so an object changed in place would go unnoticed; state has to be
    // replaced. Size and pixel ratio count for every layer, as both change the bitmap.
    const wanted = [size, ratio, ...inputs()];
    if (wanted.length === drawn.length && wanted.every((each, i) => each === drawn[i])) return true;
    // Nothing is recorded here, so the change stays due. The caller has to ask again after a
    // false, or the last state of a drag would not appear.
    if (performance.now() - drawnAt < (interval?.() ?? 0)) return false;
    [drawn, drawnAt] = [wanted, performance.now()];
    const [width, height] = [Math.round(size.width * ratio), Math.round(size.height * ratio)];
    // Setting the size of a canvas, even to the same value, throws its bitmap away and resets the
    // context, so it is done only on a real change.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    const context = canvas.getContext('2d')!;
    // Clearing happens in bitmap pixels, without the scale of the last drawing. After that one
    // unit is one CSS pixel again: at a ratio of 2, an 800 pixel wide stage has a bitmap of 1600,
    // and paint still counts to 800.
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, width, height);
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
    paint(context);
    return true;
  };
}
