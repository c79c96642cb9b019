/** Mouse, pen and touch on the stage. */
import { formatNumber } from '../../../core/values/numbers';
import { applyAxisConstraint, distance, edgesOf, getRectQuadInImage, mapPt, type Point } from './geometry';
import { axisLock, type DragState, type Handle, interaction, isSameHandle } from './interaction';
import { type MesuroShape, outlineOf } from './metrics';
import { addCorner, cancelActiveDraft, completeTwoPointTool, finishPolygon, selectShapeRow } from './tools';
import { toPhoto, toStage } from './view';
import { pushUndo, rebuildCalibration, type Tool, update, workChanged, workspace } from './workspace';

const REACH = 20;
const TOUCH_REACH = 28;
/** A press within this distance of the first vertex closes a polygon. */
const CLOSING_REACH = 16;
/** A press that moves less is a click. */
const CLICK_REACH = 6;
/** How far a corner that is in its place is pulled to correct it: less is a click, more draws from there. */
const CORRECTION = { mouse: [2, 40], touch: [CLICK_REACH, 20] } as const;

const TWO_POINT_TOOLS: readonly Tool[] = ['ref', 'line', 'rect', 'circle', 'crop', 'level_h', 'level_v'];
const SHAPE_TOOLS: readonly Tool[] = ['line', 'rect', 'circle'];
/** These place points one by one, also on top of a handle. */
const POINT_TOOLS: readonly Tool[] = ['poly', 'four_click'];
const SELECTED =
  '✅ 도형 선택됨 — 네 모서리 꼭짓점(□)을 드래그해 개별 위치를 자유롭게 조절하세요! (Shift+드래그: 원근각 유지 조절, Alt+드래그: 전체 이동)';

interface Modifiers {
  ctrlKey: boolean;
  shiftKey: boolean;
  altKey: boolean;
}

export interface Press extends Modifiers {
  button: number;
  pointerType: string;
}

// --- What lies under the pointer ---

interface Corner {
  handle: Handle;
  point: Point;
}

const cornersOfShape = ({ type, pts }: MesuroShape, at: number): Corner[] =>
  pts.map((point, index) => ({
    point,
    handle:
      type === 'rect'
        ? { kind: 'rect_vertex', shape: at, index, opposite: pts[(index + 2) % 4]! }
        : { kind: 'shape_pt', shape: at, index },
  }));

const referenceCorners = (): Corner[] =>
  workspace.get().refPts.map((point, index) => ({ point, handle: { kind: 'ref_corner', index } }));

/** Four corners until they are in their places, and the ends of a line while its length is asked for. */
function looseReference(): Corner[] {
  const { mode, isReferenceSet, pendingPopStage } = workspace.get();
  if (mode === 'four') return isReferenceSet ? [] : referenceCorners();
  if (!pendingPopStage) return [];
  return referenceCorners().slice(pendingPopStage.stage === 'persp_2' ? 4 : 0);
}

function nearest(corners: readonly Corner[], at: Point, reach: number): Handle | undefined {
  const awayFrom = ({ point }: Corner) => distance(toStage(point), at);
  const [first] = corners.filter((each) => awayFrom(each) <= reach).sort((a, b) => awayFrom(a) - awayFrom(b));
  return first?.handle;
}

/** The point that follows any pull: of the shape that was clicked, or of a reference that isn't set yet. */
function findHitHandle(at: Point, reach: number): Handle | undefined {
  const { shapes, selectedIdx } = workspace.get();
  const selected = shapes[selectedIdx];
  const isClicked = selected?.id === interaction.get().clickedShape;
  return nearest(
    [...(selected && isClicked ? cornersOfShape(selected, selectedIdx) : []), ...looseReference()],
    at,
    reach,
  );
}

/**
 * The point that only a short pull with the same tool corrects, since signs are often drawn from the very corner of the reference or of
 * their neighbour. Where both meet, the reference stays: all sizes would change with it.
 */
function findPlacedCorner(at: Point, reach: number): Handle | undefined {
  const { mode, shapes, tool, draftPts } = workspace.get();
  // Alt moves the whole shape.
  if (!SHAPE_TOOLS.includes(tool) || draftPts.length || interaction.get().altPressed) return undefined;
  const last = shapes.length - 1;
  return (
    (shapes[last]?.type === tool ? nearest(cornersOfShape(shapes[last], last), at, reach) : undefined) ??
    (mode === 'four' && tool === 'rect' ? nearest(referenceCorners(), at, reach) : undefined)
  );
}

function distanceToSegment(point: Point, [a, b]: readonly [Point, Point]): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const along = ((point.x - a.x) * dx + (point.y - a.y) * dy) / (dx * dx + dy * dy || 1);
  const share = Math.min(1, Math.max(0, along));
  return distance(point, { x: a.x + share * dx, y: a.y + share * dy });
}

/** The even-odd rule. */
const isInside = ({ x, y }: Point, outline: readonly Point[]) =>
  edgesOf(outline).filter(
    ([a, b]) => a.y > y !== b.y > y && x < a.x + ((y - a.y) / (b.y - a.y)) * (b.x - a.x),
  ).length %
    2 ===
  1;

function isOnShape(shape: MesuroShape, at: Point): boolean {
  const outline = outlineOf(shape, workspace.get().cal).map(toStage);
  if (shape.type === 'line') return distanceToSegment(at, [outline[0]!, outline[1]!]) <= 12;
  return isInside(at, outline) || edgesOf(outline).some((edge) => distanceToSegment(at, edge) <= 10);
}

/** The index of the uppermost shape there, or -1. */
const findHitShapeBody = (at: Point) => workspace.get().shapes.findLastIndex((shape) => isOnShape(shape, at));

// --- Pressing ---

function startDrag(dragState: DragState) {
  interaction.patch({ dragState });
}

function startDrawing(from: Point) {
  update({ draftPts: [toPhoto(from)] });
  startDrag({ kind: 'draw_drag', from });
}

function grabHandle(handle: Handle) {
  update({ draftPts: [] });
  pushUndo();
  if (handle.kind !== 'ref_corner') update({ selectedIdx: handle.shape });
  startDrag(handle);
}

const lockedTo = (start: Point | undefined, point: Point) =>
  applyAxisConstraint(start, point, axisLock(), workspace.get().cal);

function addVertex(at: Point) {
  const { draftPts } = workspace.get();
  const [first] = draftPts;
  if (first && draftPts.length >= 3 && distance(toStage(first), at) <= CLOSING_REACH) return finishPolygon();
  update({ draftPts: [...draftPts, lockedTo(draftPts.at(-1), toPhoto(at))] });
}

function note(at: Point, { ctrlKey, shiftKey, altKey }: Modifiers) {
  interaction.patch({
    hoverScreenPt: at,
    hoverImgPt: toPhoto(at),
    ctrlOrShift: ctrlKey || shiftKey,
    altPressed: altKey,
  });
}

const reachOf = (pointerType: string) => (pointerType === 'touch' ? TOUCH_REACH : REACH);

export function press(at: Point, event: Press) {
  const { img, tool, draftPts, panX, panY } = workspace.get();
  if (!img) return;
  if (event.button === 2) {
    if (tool === 'poly' && draftPts.length >= 3) finishPolygon();
    else cancelActiveDraft();
    return;
  }
  note(at, event);
  interaction.patch({ pull: null });
  const reach = reachOf(event.pointerType);
  const handle = POINT_TOOLS.includes(tool) ? undefined : findHitHandle(at, reach);
  if (event.button === 1 || interaction.get().spacePressed || tool === 'pan')
    return startDrag({ kind: 'pan', from: at, pan: { x: panX, y: panY } });
  if (handle) return grabHandle(handle);
  if (tool === 'poly') return addVertex(at);
  if (tool === 'four_click') return addCorner(toPhoto(at));
  if (!TWO_POINT_TOOLS.includes(tool)) return;
  const [first] = draftPts;
  if (first) return completeTwoPointTool(first, lockedTo(first, toPhoto(at)), at);
  const body = event.altKey && SHAPE_TOOLS.includes(tool) ? findHitShapeBody(at) : -1;
  if (body >= 0) {
    pushUndo();
    selectShapeRow(body);
    return startDrag({ kind: 'shape_move', shape: body, last: toPhoto(at) });
  }
  const corner = findPlacedCorner(at, reach);
  if (corner) interaction.patch({ pull: { corner, from: at } });
  startDrawing(at);
}

// --- Moving ---

function changePoints(at: number, change: (pts: readonly Point[]) => readonly Point[]): void {
  const { shapes } = workspace.get();
  const shape = shapes[at];
  if (shape) update({ shapes: shapes.with(at, { ...shape, pts: change(shape.pts) }) });
}

function dragCorner(drag: Extract<Handle, { kind: 'ref_corner' }>, to: Point): void {
  update({ refPts: workspace.get().refPts.with(drag.index, to) });
  // Until the length of a line is known, an earlier scale holds.
  if (workspace.get().pendingPopStage) return;
  rebuildCalibration(true);
  // Corners that were dragged past each other have been put in order again.
  startDrag({ kind: 'ref_corner', index: workspace.get().refPts.indexOf(to) });
}

/** Makes the rectangle follow the wall again. */
function dragAlongWall(drag: Extract<Handle, { kind: 'rect_vertex' }>, to: Point): void {
  const quad = getRectQuadInImage(to, drag.opposite, workspace.get().cal);
  changePoints(drag.shape, () => quad);
  // Beyond the opposite corner, the pointer holds another corner than before.
  const away = quad.map((corner) => distance(corner, to));
  startDrag({ ...drag, index: away.indexOf(Math.min(...away)) });
}

function drag(state: DragState, at: Point, { shiftKey }: Modifiers): void {
  const to = toPhoto(at);
  if (state.kind === 'pan') {
    const { from, pan } = state;
    workspace.patch({ panX: pan.x + at.x - from.x, panY: pan.y + at.y - from.y });
  } else if (state.kind === 'ref_corner') dragCorner(state, to);
  else if (state.kind === 'shape_pt') changePoints(state.shape, (pts) => pts.with(state.index, to));
  else if (state.kind === 'rect_vertex') {
    if (shiftKey) dragAlongWall(state, to);
    else changePoints(state.shape, (pts) => pts.with(state.index, to));
  } else if (state.kind === 'shape_move') {
    const { last } = state;
    changePoints(state.shape, (pts) =>
      pts.map(({ x, y }) => ({ x: x + to.x - last.x, y: y + to.y - last.y })),
    );
    startDrag({ ...state, last: to });
  }
}

/** Changes between the two as often as the pointer does. */
function correctOrDraw(at: Point, pointerType: string): void {
  const { pull, dragState } = interaction.get();
  if (!pull) return;
  const [shortest, most] = CORRECTION[pointerType === 'touch' ? 'touch' : 'mouse'];
  // A click on a shape selects it.
  const least = pull.corner.kind === 'ref_corner' ? shortest : CLICK_REACH;
  const pulled = distance(pull.from, at);
  const isDrawing = dragState?.kind === 'draw_drag';
  if (isDrawing && pulled > least && pulled <= most) grabHandle(pull.corner);
  else if (!isDrawing && pulled > most) {
    const { undoStack } = workspace.get();
    update({ ...undoStack.at(-1), undoStack: undoStack.slice(0, -1) });
    startDrawing(pull.from);
  }
}

function lookForHandle(at: Point, pointerType: string): void {
  const isPlacing = POINT_TOOLS.includes(workspace.get().tool);
  const reach = reachOf(pointerType);
  const found = isPlacing ? null : (findHitHandle(at, reach) ?? findPlacedCorner(at, reach) ?? null);
  const { hoverHandle } = interaction.get();
  // The same record for the same handle spares the stage a redraw.
  if (!found || !isSameHandle(found, hoverHandle)) interaction.patch({ hoverHandle: found });
}

export function move(at: Point, event: Modifiers & { pointerType: string }): void {
  note(at, event);
  if (!workspace.get().img) return;
  correctOrDraw(at, event.pointerType);
  const { dragState } = interaction.get();
  if (dragState) drag(dragState, at, event);
  else lookForHandle(at, event.pointerType);
}

// --- Letting go ---

function endDrawing(from: Point, at: Point) {
  const [first] = workspace.get().draftPts;
  if (!first) return;
  if (distance(from, at) > CLICK_REACH) return completeTwoPointTool(first, lockedTo(first, toPhoto(at)), at);
  const body = findHitShapeBody(at);
  // A click on no shape leaves the first point; the next press sets the second.
  if (body < 0) return;
  update({ draftPts: [] });
  selectShapeRow(body, SELECTED);
}

export function release(at: Point, event: Modifiers & { pointerType: string }) {
  const { dragState } = interaction.get();
  if (!dragState) return;
  interaction.patch({ dragState: null, pull: null });
  if (dragState.kind === 'draw_drag') endDrawing(dragState.from, at);
  else if (dragState.kind !== 'pan') {
    // Pressed and let go where it was, a corner hasn't been put anywhere.
    const { refPts, undoStack, pendingPopStage } = workspace.get();
    const isMoved = refPts !== undoStack.at(-1)?.refPts;
    if (dragState.kind === 'ref_corner' && isMoved && !pendingPopStage) rebuildCalibration();
    workChanged.emit();
  }
  lookForHandle(at, event.pointerType);
}

export const leave = () => interaction.patch({ hoverScreenPt: null, hoverImgPt: null, hoverHandle: null });

/** The right end of the status bar. */
export function positionText(): string {
  const { img, cal } = workspace.get();
  const { hoverImgPt } = interaction.get();
  if (!img || !hoverImgPt) return '';
  const { x, y } = cal ? mapPt(cal.H, hoverImgPt) : hoverImgPt;
  const [across, down] = [formatNumber(Math.round(x)), formatNumber(Math.round(y))];
  return cal ? `벽면좌표 X: ${across} mm, Y: ${down} mm` : `픽셀 X: ${Math.round(x)}, Y: ${Math.round(y)}`;
}

export function cursor(): string {
  const { img, tool } = workspace.get();
  const { dragState, spacePressed, hoverHandle, altPressed, hoverScreenPt } = interaction.get();
  if (!img) return 'default';
  if (dragState) return dragState.kind === 'draw_drag' ? 'crosshair' : 'grabbing';
  if (spacePressed || tool === 'pan' || hoverHandle) return 'grab';
  return altPressed && hoverScreenPt && findHitShapeBody(hoverScreenPt) >= 0 ? 'move' : 'crosshair';
}
