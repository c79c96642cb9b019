/** What the tools do once their points are set, and the ways to tell the photo's scale. */
import { clamp, formatNumber } from '../../../core/values/numbers';
import { distance, getRectQuadInImage, type Method, orderQuadTLTRBRBL, type Point } from './geometry';
import { interaction } from './interaction';
import type { MesuroShape, ShapeKind } from './metrics';
import { applyCropRect, levelPhoto, rotateImageByDegrees } from './photo-edits';
import { fitView, stageSize } from './view';
import {
  hasPhoto,
  isReferencePlaced,
  type LengthPrompt,
  measuringTool,
  NEW_REFERENCE,
  NO_DRAFT,
  notify,
  pushUndo,
  rebuildCalibration,
  settings,
  spawnDefaultFourQuad,
  startReference,
  type Tool,
  typedSize,
  update,
  workChanged,
  workspace,
} from './workspace';

/**
 * Panning is the one tool that needs no photo; for the others `hasPhoto` tells the user what is
 * missing. A change of tool drops the points drawn so far.
 */
export function selectTool(tool: Tool): void {
  if (tool === 'pan' || hasPhoto()) update({ tool, draftPts: [] });
}

/** Parallels and cross lines whose length wasn't told are drawn anew. */
export function cancelActiveDraft(): void {
  const { mode, refPts, pendingPopStage } = workspace.get();
  const isCross = pendingPopStage?.stage === 'persp_2';
  // Under `persp` with an open prompt, only the line last drawn is taken back. At `persp_2` there
  // are six points and the two parallels stay as four; at `persp_1` there are four and the first
  // parallel stays as two. The status then asks for the removed line again.
  if (mode !== 'persp' || !pendingPopStage) update(NO_DRAFT);
  else update({ ...NO_DRAFT, refPts: refPts.slice(0, isCross ? 4 : 2) }, PARALLELS_STEPS[isCross ? 1 : 0]);
}

// --- Drawing shapes ---

const KIND_NAMES: Record<ShapeKind, string> = {
  line: '선분치수',
  rect: '사각간판',
  circle: '원형간판',
  poly: '다각형',
};

/**
 * The undo step is taken before anything changes, so that it holds the list without the new shape.
 */
function addShape(type: ShapeKind, pts: readonly Point[]): void {
  pushUndo();
  const { shapes, shapeSeq } = workspace.get();
  // Deleting a shape doesn't lower the count, so numbers aren't given twice: after 1, 2 and 3,
  // with 2 deleted, the next is 4.
  const number = shapeSeq + 1;
  const shape: MesuroShape = {
    id: `sh_${Date.now()}_${number}`,
    type,
    name: `${KIND_NAMES[type]} ${number}`,
    color: settings.get().shapeColor,
    pts,
  };
  // The old length is the index of the new shape, which is thereby selected.
  update({
    shapes: [...shapes, shape],
    selectedIdx: shapes.length,
    shapeSeq: number,
    draftPts: [],
    isReferenceSet: isReferencePlaced(),
  });
  workChanged.emit();
}

/**
 * With fewer than three points nothing happens, and the draft stays open for more.
 */
export function finishPolygon(): void {
  const { draftPts } = workspace.get();
  if (draftPts.length >= 3) addShape('poly', draftPts);
}

/**
 * The first is shown after the first parallel, the second once the parallels' length is known.
 * `cancelActiveDraft` shows them again when it goes back to these steps.
 */
const PARALLELS_STEPS = [
  '원근 1/3 완료: 이제 같은 실제 길이를 가진 먼 쪽 평행 기준선을 드래그하세요.',
  '원근 2/3 완료: 이제 가로(교차) 방향 기준선 하나를 드래그하세요.',
];

/**
 * Opens the prompt beside the line's end but within the stage: at x 700 on a stage 800 wide, 714
 * is held back to 520, which leaves 280 for the prompt. On a very narrow stage the left limit of
 * 10 wins.
 */
function askForLength(stage: LengthPrompt['stage'], at: Point): void {
  const { refW, perspLen1, perspLen2 } = workspace.get();
  const { width } = stageSize.get();
  workspace.patch({
    pendingPopStage: {
      stage,
      value: { two: refW, persp_1: perspLen1, persp_2: perspLen2 }[stage],
      at: {
        x: clamp(at.x + 14, 10, Math.max(10, width - 280)),
        y: Math.max(10, at.y - 40),
      },
    },
  });
}

function addReferenceLine(line: readonly Point[], at: Point): void {
  const { mode, refPts } = workspace.get();
  if (mode === 'persp') {
    // The points grow from 2 to 4 to 6, and a further line starts over. The first parallel opens
    // no prompt, because both share one length: 4 points ask for `persp_1`, 6 for `persp_2`.
    const lines = [...(refPts.length >= 6 ? [] : refPts), ...line];
    update({ refPts: lines }, lines.length === 2 ? PARALLELS_STEPS[0] : '');
    if (lines.length > 2) askForLength(lines.length === 4 ? 'persp_1' : 'persp_2', at);
  } else if (mode !== 'four') {
    pushUndo();
    // An earlier scale holds until the length of this line is known.
    update({ refPts: line });
    askForLength('two', at);
  }
}

/** `at` is where the second point lies on the stage. */
export function completeTwoPointTool(start: Point, end: Point, at: Point): void {
  const { tool, cal } = workspace.get();
  update({ draftPts: [] });
  // Points are in the photo's pixels; a pull shorter than two of them counts as a slip and leaves
  // nothing behind.
  if (distance(start, end) < 2) return;
  if (tool === 'ref') addReferenceLine([start, end], at);
  else if (tool === 'crop') applyCropRect(start, end);
  else if (tool === 'level_h') levelPhoto(start, end, 'horizontal');
  else if (tool === 'level_v') levelPhoto(start, end, 'vertical');
  else if (tool === 'line' || tool === 'rect' || tool === 'circle') {
    if (!cal) notify('먼저 01번 기준점을 설정하면 정확한 mm 치수가 계산됩니다!');
    // Rectangles are stored with four corners, lines and circles with the two points drawn.
    // Without a calibration the shape is added all the same, and gets its sizes once there is one.
    addShape(tool, tool === 'rect' ? getRectQuadInImage(start, end, cal) : [start, end]);
  }
}

// --- The length of a reference line ---

export function applyRefPopover() {
  const { pendingPopStage } = workspace.get();
  if (!pendingPopStage) return;
  const { stage } = pendingPopStage;
  const value = Number(pendingPopStage.value);
  // Written as a negation so that NaN is refused as well as 0 and an empty field. The prompt stays
  // open for another try.
  if (!(value > 0)) return notify('올바른 길이(mm)를 입력해 주세요.');
  workspace.patch({ pendingPopStage: null });
  // The parallels alone don't complete the reference, so calibration waits for the cross line and
  // its length.
  if (stage === 'persp_1') update({ perspLen1: value }, PARALLELS_STEPS[1]);
  else {
    update(stage === 'two' ? { refW: value } : { perspLen2: value });
    // The length must be in the workspace by now, as `rebuildCalibration` reads it from there. If
    // it fails, the tool stays as it is, so that the line can be drawn again.
    if (rebuildCalibration()) {
      update({ tool: 'rect' });
      notify(
        stage === 'two'
          ? `✅ 기준 길이 ${formatNumber(value)} mm 설정 완료! 이제 [▭ 사각형] 등으로 간판을 드래그하세요.`
          : '✅ 원근 비례 보정 완료! 이제 [▭ 사각형]을 그리면 원근 각도에 맞춰 자동 측정됩니다.',
      );
    }
  }
  workChanged.emit();
}

export function typeLength(value: number | ''): void {
  const { pendingPopStage } = workspace.get();
  if (pendingPopStage) workspace.patch({ pendingPopStage: { ...pendingPopStage, value } });
}

/**
 * The length goes through the prompt, since `applyRefPopover` takes it from there; with no prompt
 * open, both calls do nothing.
 */
export function pickPopPreset(length: number): void {
  typeLength(length);
  applyRefPopover();
}

// --- The methods ---

/** The default box, unless the reference has four corners already. */
function ensureFourCorners(): void {
  const { img, refPts } = workspace.get();
  if (img && refPts.length !== 4) update({ refPts: spawnDefaultFourQuad(img) });
}

export function switchMode(mode: Method): void {
  update(NO_DRAFT);
  // Has to be read before the mode is overwritten below. Choosing `four` again keeps its corners
  // and calibration; the other methods start empty even when chosen again.
  const isSame = mode === 'four' && workspace.get().mode === 'four';
  update({ mode, ...(!isSame && { cal: null, isReferenceSet: false }) });
  if (mode === 'four') {
    ensureFourCorners();
    const { width, height } = typedSize.get();
    update({ refW: width || NEW_REFERENCE.refW, refH: height || NEW_REFERENCE.refH });
  } else update({ refPts: [] });
  // Comes last because it depends on the mode and calibration just set: `rect` for `four`, `ref`
  // for the others.
  update({ tool: measuringTool() });
  workChanged.emit();
}

/** Takes over the typed size of the reference rectangle; false while a side is missing. */
function takeTypedSize(): boolean {
  const { width, height } = typedSize.get();
  if (!width || !height) return false;
  update({ refW: width, refH: height });
  return true;
}

/** All sizes follow while the reference's is being typed. */
export function onFourDimInput(side: Partial<ReturnType<typeof typedSize.get>>): void {
  typedSize.patch(side);
  // The size is taken over even without a calibration, so that a later one uses it. The rebuild is
  // silent, as it runs while the user types.
  if (!takeTypedSize() || !workspace.get().cal) return;
  rebuildCalibration(true);
  workChanged.emit();
}

export function confirmFourCalibration() {
  if (!takeTypedSize()) return notify('가로·세로 실제 치수(mm)를 입력해 주세요.');
  if (!hasPhoto()) return;
  ensureFourCorners();
  if (!rebuildCalibration()) return;
  // A default box that nobody has moved gives a calibration too, but `isReferencePlaced` stays
  // false while a corner is still marked as default.
  update({ tool: 'rect', isReferenceSet: isReferencePlaced() });
  workChanged.emit();
  const { refW, refH } = workspace.get();
  notify(
    `✅ 4점 원근 보정 완료 (${formatNumber(refW)}×${formatNumber(refH)}mm)! 사각형을 그리면 원근 각도에 맞춰 자동 측정됩니다.`,
  );
}

export function setFourPreset(width: number, height: number): void {
  typedSize.set({ width, height });
  confirmFourCalibration();
}

export function startFourPointClickCapture(): void {
  if (!hasPhoto()) return;
  update(
    { draftPts: [], refPts: [], cal: null, isReferenceSet: false, tool: 'four_click' },
    '기준 물체의 네 모서리를 클릭하세요 (순서 무관하게 자동으로 좌측위·우측위·우측아래·좌측아래 정렬)',
  );
}

/**
 * The first three corners are only a draft. The fourth replaces the reference, sorted so that the
 * clicks may come in any order, and calibrates with the width and height already in the workspace.
 */
export function addCorner(point: Point): void {
  const corners = [...workspace.get().draftPts, point];
  if (corners.length < 4) {
    update(
      { draftPts: corners },
      `4점 모서리 클릭 중 (${corners.length}/4점 완료) — 나머지 모서리를 클릭하세요.`,
    );
    return;
  }
  pushUndo();
  update({ draftPts: [], refPts: orderQuadTLTRBRBL(corners), tool: 'rect' });
  if (rebuildCalibration())
    notify('4개 모서리가 지정되었습니다! 실제 가로·세로(mm)를 확인하고 사각형을 드래그해 측정하세요.');
}

export function restartReference(): void {
  const { img, mode } = workspace.get();
  if (!hasPhoto() || !img) return;
  // Taken before the draft is cancelled, so that undo brings back the reference with all its
  // lines.
  pushUndo();
  cancelActiveDraft();
  update(startReference(img));
  notify(
    mode === 'four'
      ? '4점 기준 박스가 화면 중앙에 재배치되었습니다. 네 모서리를 끌어 맞추세요!'
      : '기준선을 다시 드래그해 지정하세요.',
  );
}

// --- The list of shapes ---

/** By a click on the shape or its row, which is what lets its corners move. */
export function selectShapeRow(selectedIdx: number, status = ''): void {
  interaction.patch({ clickedShape: workspace.get().shapes[selectedIdx]?.id ?? '' });
  update({ selectedIdx }, status);
}

export function renameShape(index: number, name: string): void {
  const { shapes } = workspace.get();
  // `with` throws for an index beyond the list, so `index` must belong to a shape.
  update({ shapes: shapes.with(index, { ...shapes[index]!, name }) });
  workChanged.emit();
}

export function deleteShape(index: number): void {
  const { shapes, selectedIdx } = workspace.get();
  if (!shapes[index]) return;
  pushUndo();
  const remaining = shapes.toSpliced(index, 1);
  // The same shape stays selected; after the selected one itself, the next.
  const next = index < selectedIdx ? selectedIdx - 1 : selectedIdx;
  // With four shapes and index 3 selected, deleting 1 selects 2, and deleting 3 is held back to 2,
  // the new last one. An emptied list gives -1, which stands for none.
  update({ shapes: remaining, selectedIdx: Math.min(next, remaining.length - 1) });
  workChanged.emit();
}

/**
 * Sets the colour of shapes yet to be drawn, and recolours the selected one if there is one.
 */
export function onShapeColorSettingChange(shapeColor: string): void {
  settings.patch({ shapeColor });
  const { shapes, selectedIdx } = workspace.get();
  const selected = shapes[selectedIdx];
  if (selected) update({ shapes: shapes.with(selectedIdx, { ...selected, color: shapeColor }) });
}

// --- Free rotation ---

export function startFreeRotate(): void {
  if (!hasPhoto()) return;
  update({ draftPts: [], tool: 'rotate' });
  interaction.patch({ freeRotDeg: 0 });
}

/**
 * Input that isn't a number counts as 0, and 200 becomes 180.
 */
export const syncFreeRotate = (degrees: number) =>
  interaction.patch({ freeRotDeg: clamp(Number(degrees) || 0, -180, 180) });

export function cancelFreeRotate(): void {
  interaction.patch({ freeRotDeg: 0 });
  update({ tool: measuringTool() });
}

export function commitFreeRotate(): void {
  // The angle is read before `cancelFreeRotate` sets it back to 0. Only a photo that was turned is
  // fitted anew; otherwise zoom and position stay.
  const isTurned = rotateImageByDegrees(interaction.get().freeRotDeg);
  cancelFreeRotate();
  if (isTurned) fitView();
}
