/**
 * The photo that is being measured, its reference and its shapes. Nothing in this record is changed in place,
 * so an undo step is the record as it was, and shares the photo.
 */
import { emitter } from '../../../core/emitter';
import { observable } from '../../../core/observable';
import {
  calibrate,
  cornersOf,
  isConvexQuad,
  type MesuroCalibration,
  type Method,
  orderQuadTLTRBRBL,
  type Point,
  type Reference,
  type ReferencePoint,
} from './geometry';
import { computeShapeMetrics, type MesuroShape } from './metrics';
import { notePlacing } from './precision';

export type Picture = HTMLImageElement | HTMLCanvasElement;

export type Tool =
  | 'ref'
  | 'four_click'
  | 'pan'
  | 'crop'
  | 'rotate'
  | 'level_h'
  | 'level_v'
  | 'line'
  | 'rect'
  | 'circle'
  | 'poly';

export interface MesuroSnapshot extends Reference {
  /** All points are in its pixels. */
  img: Picture | null;
  tool: Tool;
  cal: MesuroCalibration | null;
  /** Its four corners are in their places: from then on, only a short pull corrects one. */
  isReferenceSet: boolean;
  /** In the order of their creation. */
  shapes: readonly MesuroShape[];
  /** -1 for none. */
  selectedIdx: number;
  /** The running number in the name of the shape made last. */
  shapeSeq: number;
}

interface MesuroView {
  zoom: number;
  panX: number;
  panY: number;
}

interface MesuroCheckpoint {
  id: number;
  time: string;
  thumb: string;
  snap: MesuroSnapshot;
  view: MesuroView;
}

/** The open length prompt. */
export interface LengthPrompt {
  /** The line or lines that the length belongs to. */
  stage: 'two' | 'persp_1' | 'persp_2';
  value: number | '';
  /** On the stage. */
  at: Point;
}

export interface Workspace extends MesuroSnapshot, MesuroView {
  /** The photo as it was loaded. */
  origImg: Picture | null;
  /** The points of the shape or reference that is being drawn. */
  draftPts: readonly Point[];
  pendingPopStage: LengthPrompt | null;
  undoStack: readonly MesuroSnapshot[];
  redoStack: readonly MesuroSnapshot[];
  checkpoints: readonly MesuroCheckpoint[];
  /** What a step tells the user, until the next one. By default the status line follows from the rest. */
  status: string;
}

export const NEW_REFERENCE = {
  refPts: [],
  refW: 1000,
  refH: 2100,
  perspLen1: 2100,
  perspLen2: 1000,
} satisfies Omit<Reference, 'mode'>;

/** Ends whatever is being drawn or asked. */
export const NO_DRAFT = { draftPts: [], pendingPopStage: null } satisfies Partial<Workspace>;

export const workspace = observable<Workspace>({
  ...NEW_REFERENCE,
  mode: 'two',
  img: null,
  origImg: null,
  tool: 'ref',
  cal: null,
  isReferenceSet: false,
  shapes: [],
  selectedIdx: -1,
  shapeSeq: 0,
  zoom: 1,
  panX: 0,
  panY: 0,
  ...NO_DRAFT,
  undoStack: [],
  redoStack: [],
  checkpoints: [],
  status: '',
});

/** The display settings, and what else the editor shows that undo leaves alone. */
export const settings = observable({
  /** The magnifier's strength; 0 for none. */
  magnifier: 3.2,
  crosshair: 'normal' as 'normal' | 'full' | 'off',
  referenceColor: '#ff3b3b',
  shapeColor: '#46e5a3',
  lineWidth: 2.5,
  /** Millimetres are shown as multiples of it. */
  rounding: 1,
  rectLabels: 'full' as 'full' | 'wh',
  hasStamp: true,
  axis: 'free' as 'free' | 'h' | 'v',
});

/** The size of the reference rectangle as it is typed; it counts once both are above 0. */
export const typedSize = observable<{ width: number | ''; height: number | '' }>({
  width: NEW_REFERENCE.refW,
  height: NEW_REFERENCE.refH,
});

/** The editor's own toast. Each message replaces the one before. */
export const notice = observable<{ text: string } | null>(null);
export const notify = (text: string) => notice.set({ text });

/** Whoever takes along what was drawn without a scale wants its sizes, of which there are none yet. */
export const lacksReference = () => !workspace.get().cal && workspace.get().shapes.length > 0;
export const ASK_FOR_REFERENCE =
  '🎯 기준을 정하지 않아 그린 도형의 치수를 알 수 없습니다. 기준선이나 4점 기준을 먼저 맞춰 주세요.';

/** The work has changed in a way that the program around the editor follows. */
export const workChanged = emitter();

/** One step: the status line speaks for it, or for the state that it leads to. */
export const update = (fields: Partial<Workspace>, status = '') => workspace.patch({ ...fields, status });

const NO_PHOTO = '먼저 사진을 불러와 주세요.';

/** Says so when there is no photo yet. */
export function hasPhoto(): boolean {
  if (!workspace.get().img) notify(NO_PHOTO);
  return workspace.get().img !== null;
}

export const sizeOf = (picture: Picture) =>
  'naturalWidth' in picture
    ? { width: picture.naturalWidth, height: picture.naturalHeight }
    : { width: picture.width, height: picture.height };

export const metricsOf = (shape: MesuroShape) =>
  computeShapeMetrics(shape, workspace.get().cal, settings.get().rounding);

// --- Calibration ---

const REFUSALS: Partial<Record<Method, string>> = {
  four: '4개 기준점 모서리가 서로 겹치지 않게 배치해 주세요.',
  persp: '기준선들이 서로 겹치지 않게 다시 그어 주세요.',
};

/** True when the reference, as it is now, tells the photo's scale. Not while a corner is being dragged. */
export function rebuildCalibration(isSilent = false): boolean {
  const { img, mode, refPts, zoom, ...rest } = workspace.get();
  // Only crossed edges are put in order: a rectangle that lies on its side in the photo is one, too.
  const ordered = mode === 'four' && !isConvexQuad(refPts) ? orderQuadTLTRBRBL(refPts) : refPts;
  const cal = img && calibrate({ ...rest, mode, refPts: ordered });
  notePlacing(ordered, zoom);
  update({ refPts: ordered, cal });
  if (!cal && !isSilent && REFUSALS[mode]) notify(REFUSALS[mode]);
  return cal !== null;
}

/** For `isReferenceSet`, once its size is confirmed or a shape drawn. */
export function isReferencePlaced(): boolean {
  const { cal, refPts } = workspace.get();
  return cal !== null && refPts.every(({ isDefault }) => !isDefault);
}

/** In the middle of the photo, a little below its centre, where doors are. */
export function spawnDefaultFourQuad(picture: Picture): ReferencePoint[] {
  const { width, height } = sizeOf(picture);
  const [left, right] = [width * 0.3, width * 0.7];
  const [top, bottom] = [height * 0.32, height * 0.76];
  return cornersOf(left, top, right, bottom).map((corner) => ({ ...corner, isDefault: true }));
}

/**
 * The reference and tool that a photo starts with under the chosen method. Four corners tell no scale before
 * the user has put one in its place, or has confirmed them.
 */
export const startReference = (
  img: Picture,
): Pick<Workspace, 'refPts' | 'cal' | 'isReferenceSet' | 'tool'> => ({
  cal: null,
  isReferenceSet: false,
  ...(workspace.get().mode === 'four'
    ? { refPts: spawnDefaultFourQuad(img), tool: 'rect' }
    : { refPts: [], tool: 'ref' }),
});

export function measuringTool(): Tool {
  const { cal, mode } = workspace.get();
  return cal || mode === 'four' ? 'rect' : 'ref';
}

// --- History ---

const HISTORY_LENGTH = 40;

export function takeSnapshot(): MesuroSnapshot {
  const { img, mode, tool, refPts, refW, refH, perspLen1, perspLen2, cal, isReferenceSet } = workspace.get();
  const { shapes, selectedIdx, shapeSeq } = workspace.get();
  // An undone rotation must not open its bar again.
  const next = tool === 'rotate' ? measuringTool() : tool;
  return {
    img,
    mode,
    tool: next,
    refPts,
    refW,
    refH,
    perspLen1,
    perspLen2,
    cal,
    isReferenceSet,
    shapes,
    selectedIdx,
    shapeSeq,
  };
}

export function pushUndo(): void {
  const undoStack = [...workspace.get().undoStack, takeSnapshot()].slice(-HISTORY_LENGTH);
  workspace.patch({ undoStack, redoStack: [] });
}

export function applySnapshot(snapshot: MesuroSnapshot, fields: Partial<Workspace> = {}): void {
  typedSize.set({ width: snapshot.refW, height: snapshot.refH });
  update({ ...snapshot, ...NO_DRAFT, ...fields });
}

type Stack = 'undoStack' | 'redoStack';

/** Takes the last step of one stack, and leaves the present one on the other. */
function goBack(from: Stack, to: Stack): void {
  const { [from]: steps, [to]: others } = workspace.get();
  const last = steps.at(-1);
  if (last) applySnapshot(last, { [from]: steps.slice(0, -1), [to]: [...others, takeSnapshot()] });
}
export const undoAction = () => goBack('undoStack', 'redoStack');
export const redoAction = () => goBack('redoStack', 'undoStack');
