/** Where the photo comes from, and going back to it. */
import { loadImage, readFileAsDataUrl } from '../../../core/device/images';
import { renderExportCanvas } from '../drawing/export';
import { fitView } from './view';
import {
  applySnapshot,
  hasPhoto,
  NO_DRAFT,
  notify,
  pushUndo,
  startReference,
  takeSnapshot,
  update,
  workChanged,
  workspace,
} from './workspace';

/** Every photo comes in here. False when it can't be read; the work then stays as it is. */
export async function loadPhotoFromDataUrl(dataUrl: string): Promise<boolean> {
  const img = await loadImage(dataUrl).catch(() => null);
  // An SVG picture may come without a size.
  if (!img?.naturalWidth || !img.naturalHeight) return false;
  // Photo, shapes, history and reference change in one update, and with both stacks empty, undo
  // can't bring back points that belong to another photo.
  update({
    img,
    origImg: img,
    shapes: [],
    selectedIdx: -1,
    shapeSeq: 0,
    undoStack: [],
    redoStack: [],
    ...NO_DRAFT,
    ...startReference(img),
  });
  fitView();
  workChanged.emit();
  return true;
}

const UNREADABLE = '사진을 읽을 수 없습니다. JPG 또는 PNG 파일인지 확인해 주세요.';

/**
 * A file that can't be read and one that is no picture end in the same message. Without a
 * `success` text, a loaded photo is not announced.
 */
export async function onFilePicked(file: Blob, success = ''): Promise<void> {
  const dataUrl = await readFileAsDataUrl(file).catch(() => '');
  const isLoaded = dataUrl !== '' && (await loadPhotoFromDataUrl(dataUrl));
  if (!isLoaded) notify(UNREADABLE);
  else if (success) notify(success);
}

export const pastePhoto = (picture: Blob) => onFilePicked(picture, '📋 클립보드 사진을 불러왔습니다!');

/** The same for the same photo, however often it is loaded. */
export function photoSource(): string {
  // Reads the photo as it was loaded, not `img`, which turning or cropping replaces by a canvas.
  // Empty without a photo, or when the original has no `src`.
  const { origImg } = workspace.get();
  return origImg && 'src' in origImg ? origImg.src : '';
}

/**
 * Unlike loading, this takes an undo step first and leaves the history in place, so the edits and
 * shapes it drops can be brought back.
 */
export function restoreInitialPhoto(): void {
  const { origImg } = workspace.get();
  if (!origImg) return;
  pushUndo();
  update({ img: origImg, shapes: [], selectedIdx: -1, ...NO_DRAFT, ...startReference(origImg) });
  fitView();
  notify('초기 원본 사진 상태로 복원되었습니다.');
}

/**
 * Takes no undo step and empties the history and the checkpoints as well, so neither leads back to
 * the old work.
 */
export function clearWorkspaceCompletely(): void {
  update({
    img: null,
    origImg: null,
    refPts: [],
    cal: null,
    shapes: [],
    selectedIdx: -1,
    ...NO_DRAFT,
    undoStack: [],
    redoStack: [],
    checkpoints: [],
  });
  workChanged.emit();
}

// --- Work points that the user keeps ---

const THUMBNAIL_SIDE = 360;

export function saveCheckpoint(): void {
  if (!hasPhoto()) return;
  const { checkpoints, zoom, panX, panY } = workspace.get();
  // Numbers start at 1 while the list starts at 0: checkpoint #1 is the one that
  // `restoreCheckpoint(0)` brings back.
  const id = checkpoints.length + 1;
  // The zoom and pan are kept beside the snapshot, so restoring also shows the same part of the
  // photo. The thumbnail relies on the check for a photo above.
  const checkpoint = {
    id,
    time: new Date().toLocaleTimeString('ko-KR'),
    thumb: renderExportCanvas(THUMBNAIL_SIDE)!.toDataURL('image/jpeg', 0.82),
    snap: takeSnapshot(),
    view: { zoom, panX, panY },
  };
  workspace.patch({ checkpoints: [...checkpoints, checkpoint] });
  notify(`▣ 작업 지점 #${id} 저장 완료 (초기화 메뉴에서 언제든 복원 가능)`);
}

export function restoreCheckpoint(index: number): void {
  const checkpoint = workspace.get().checkpoints[index];
  // An index without a checkpoint changes nothing and shows no message.
  if (!checkpoint) return;
  applySnapshot(checkpoint.snap, checkpoint.view);
  notify(`저장 지점 #${checkpoint.id} 상태로 복원되었습니다.`);
}
