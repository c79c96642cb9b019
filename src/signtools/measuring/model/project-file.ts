/** A measuring job as a file: the photo and whatever it takes to measure it again. */
import { safeColor } from '../../../core/values/colors';
import { today } from '../../../core/values/dates';
import { parseRecord } from '../../../core/values/json';
import { offerDownload } from '../../../ui/files/download';
import { newCanvas } from '../../drawing/canvas';
import { getRectQuadInImage, type MesuroCalibration, type Method, type ReferencePoint } from './geometry';
import type { MesuroShape, ShapeKind } from './metrics';
import { loadPhotoFromDataUrl } from './photo';
import {
  isReferencePlaced,
  measuringTool,
  NEW_REFERENCE,
  notify,
  rebuildCalibration,
  sizeOf,
  typedSize,
  update,
  workChanged,
  workspace,
} from './workspace';

type Fields = Record<string, unknown>;

/**
 * The modes that a file may name; `readProject` takes `two` for anything else.
 */
const METHODS: readonly Method[] = ['two', 'four', 'front', 'persp'];
/**
 * The fewest points that each kind can be measured from. A kind that isn't listed gives
 * `undefined`, which no length reaches, so `readShape` drops it too.
 */
const LEAST_POINTS: Record<ShapeKind, number> = { line: 2, rect: 2, circle: 2, poly: 3 };

/**
 * Stores the reference and whether it was calibrated, but not the calibration itself:
 * `onProjectFilePicked` works it out again from the points and lengths.
 */
export function saveProjectFile() {
  const { img, mode, refPts, refW, refH, perspLen1, perspLen2, cal, shapes, shapeSeq } = workspace.get();
  if (!img) return notify('저장할 작업이 없습니다.');
  const size = sizeOf(img);
  // The photo is drawn at its full size, because all points are in its pixels and would miss their
  // places on a smaller copy.
  const { canvas, context } = newCanvas(size);
  context.drawImage(img, 0, 0, size.width, size.height);
  const project = {
    app: 'MESURO_PRO',
    version: '2.1',
    imageDataUrl: canvas.toDataURL('image/jpeg', 0.92),
    mode,
    refPts,
    refW,
    refH,
    perspLen1,
    perspLen2,
    isCalibrated: cal !== null,
    shapes: shapes.map(({ id, type, name, color, pts }) => ({ id, type, name, color, pts })),
    shapeSeq,
  };
  offerDownload(`MESURO_프로젝트_${today()}.zrproj`, JSON.stringify(project), 'application/json');
}

/** Nothing when one of them isn't a point. */
function readPoints(value: unknown): ReferencePoint[] | null {
  if (!Array.isArray(value)) return null;
  // A missing or null coordinate has to become NaN: `Number(null)` is 0, and would pass as a point
  // on the photo's edge.
  const points = value.map((each: Fields | null) => ({
    x: Number(each?.['x'] ?? NaN),
    y: Number(each?.['y'] ?? NaN),
    ...(each?.['isDefault'] === true && { isDefault: true }),
  }));
  // One bad point discards the whole list, but an empty list passes; `readShape` therefore counts
  // the points as well.
  return points.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y)) ? points : null;
}

/**
 * Missing, zero, negative and non-numeric values give the fallback, while a number held as text,
 * such as "900", counts as 900.
 */
const lengthOf = (value: unknown, fallback: number) => (Number(value) > 0 ? Number(value) : fallback);

/**
 * Returns a list of one shape or none, so that `flatMap` leaves out the unreadable ones. `index`
 * counts these too: an unnamed third entry is called 측정 3 even when the second was dropped.
 */
function readShape(stored: Fields | null, index: number): MesuroShape[] {
  const type = String(stored?.['type'] || 'rect') as ShapeKind;
  const pts = readPoints(stored?.['pts'] ?? stored?.['points']);
  // A shape that was damaged, or drawn by another program, can't be measured.
  if (!pts || !(pts.length >= LEAST_POINTS[type])) return [];
  // `stored` can't be null here, since null has no points and has returned above.
  return [
    {
      id: String(stored!['id'] || `sh_${index}`),
      type,
      name: String(stored!['name'] || `측정 ${index + 1}`),
      color: safeColor(String(stored!['color'] ?? ''), '#46e5a3'),
      pts,
    },
  ];
}

/** The reference and the shapes of a file; its photo is loaded first. */
export function readProject(file: Fields) {
  const mode = METHODS.find((each) => each === file['mode']) ?? 'two';
  const shapes = Array.isArray(file['shapes']) ? file['shapes'].flatMap(readShape) : [];
  return {
    mode,
    refPts: readPoints(file['refPts'] ?? file['ref']) ?? [],
    refW: lengthOf(file['refW'], NEW_REFERENCE.refW),
    refH: lengthOf(file['refH'], NEW_REFERENCE.refH),
    perspLen1: lengthOf(file['perspLen1'], NEW_REFERENCE.perspLen1),
    perspLen2: lengthOf(file['perspLen2'], NEW_REFERENCE.perspLen2),
    shapes,
    shapeSeq: shapes.length,
  };
}

/** Files of earlier versions hold a rectangle as two opposite corners. */
export const withFourCorners = (shape: MesuroShape, cal: MesuroCalibration | null): MesuroShape =>
  shape.type === 'rect' && shape.pts.length !== 4
    ? { ...shape, pts: getRectQuadInImage(shape.pts[0]!, shape.pts[1]!, cal) }
    : shape;

/**
 * The order matters: the photo comes first, then the reference, then the calibration made from
 * both, and last the shapes, whose missing corners are worked out with that calibration.
 */
export async function onProjectFilePicked(file: Blob): Promise<void> {
  const stored = parseRecord(await file.text().catch(() => ''));
  const picture = stored['imageDataUrl'] || stored['image'];
  // Only a picture that the file holds: another address would be fetched from the network.
  const isEmbedded = typeof picture === 'string' && picture.startsWith('data:image/');
  if (!isEmbedded || !(await loadPhotoFromDataUrl(picture))) {
    return notify('프로젝트 파일 형식을 읽을 수 없습니다.');
  }
  // The shapes are held back until the calibration stands.
  const { shapes, ...project } = readProject(stored);
  update(project);
  typedSize.set({ width: project.refW, height: project.refH });
  // Earlier versions didn't say it.
  if (stored['isCalibrated'] !== false) rebuildCalibration(true);
  const { cal } = workspace.get();
  // `measuringTool` and `isReferencePlaced` read the workspace while this argument is built, so
  // mode, points and calibration must be in it already.
  update({
    shapes: shapes.map((shape) => withFourCorners(shape, cal)),
    tool: measuringTool(),
    isReferenceSet: isReferencePlaced(),
  });
  workChanged.emit();
  notify('📂 프로젝트 파일을 불러왔습니다!');
}
