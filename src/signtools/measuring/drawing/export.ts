/** What the user takes along: the annotated photo, the bare photo and the list of sizes. */
import { clamp } from '../../../core/values/numbers';
import { copyPng } from '../../../output/share-image';
import { csvLine, downloadCsv } from '../../../ui/files/csv';
import { offerDownload } from '../../../ui/files/download';
import { blobOf, newCanvas } from '../../drawing/canvas';
import { metricsOf, notify, sizeOf, workspace } from '../model/workspace';
import { drawAllOverlays } from './overlays';

/** The photo at most this large and never enlarged, with its sizes unless they aren't wanted. */
export function renderExportCanvas(maxDim = 1800, isAnnotated = true): HTMLCanvasElement | null {
  const { img } = workspace.get();
  if (!img) return null;
  const photo = sizeOf(img);
  // The longer side decides, and the 1 forbids enlarging: for 1800, a photo of 4000×3000 gets the
  // share 0.45 and becomes 1800×1350, while one of 800×600 keeps its size.
  const share = Math.min(1, maxDim / Math.max(photo.width, photo.height));
  // At least one pixel, because the short side of a very narrow photo could round to 0.
  const side = (length: number) => Math.max(1, Math.round(length * share));
  const { canvas, context } = newCanvas({ width: side(photo.width), height: side(photo.height) });
  context.drawImage(img, 0, 0, canvas.width, canvas.height);
  if (isAnnotated) {
    const place = ({ x, y }: { x: number; y: number }) => ({ x: x * share, y: y * share });
    // Lines and letters follow the size of the export, not that of the photo: 1800 pixels give
    // about 1.57, and from 2185 pixels on it stays at 1.9.
    const scale = clamp(Math.max(canvas.width, canvas.height) / 1150, 0.85, 1.9);
    drawAllOverlays({ context, place, scale });
  }
  return canvas;
}

const FILE_SIDE = 2200;
const CLIPBOARD_SIDE = 1900;

export async function downloadImageFile(extension: 'png' | 'jpg', isAnnotated = true): Promise<void> {
  const canvas = renderExportCanvas(FILE_SIDE, isAnnotated);
  if (!canvas) return;
  const type = extension === 'png' ? 'image/png' : 'image/jpeg';
  const name = `MESURO_${isAnnotated ? '실측치수' : '보정원본'}_${Date.now()}.${extension}`;
  offerDownload(name, await blobOf(canvas, type, 0.93), type);
}

export async function copyAnnotatedToClipboard(): Promise<void> {
  const canvas = renderExportCanvas(CLIPBOARD_SIDE);
  if (!canvas) return;
  // When the picture can't be copied, the user gets it as a file instead, drawn anew at
  // `FILE_SIDE`, and the message about the clipboard is left out.
  if (!(await copyPng(await blobOf(canvas, 'image/png')))) return downloadImageFile('png');
  notify('📋 치수 표시 이미지가 복사되었습니다! 카톡·일러스트·포토샵에 Ctrl+V로 바로 붙여넣으세요.');
}

function measurementsCsv(): string {
  const rows = workspace.get().shapes.map((shape, i) => {
    const { widthMm, heightMm, areaSqm, perimeterMm } = metricsOf(shape);
    // The name is free text and may hold commas, so it alone goes through `csvLine`; the other
    // columns are plain numbers and the shape's type, which can be joined as they are.
    const name = csvLine([shape.name], 'all');
    return [i + 1, name, shape.type, widthMm, heightMm, areaSqm.toFixed(4), perimeterMm].join(',');
  });
  // The mark at the start lets Excel read the Korean as UTF-8. Without shapes the heading stands
  // alone.
  return `\uFEFF${['번호,명칭,도형,가로(mm),세로(mm),면적(m2),둘레(mm)', ...rows].join('\r\n')}`;
}

export const downloadCsvFile = () => downloadCsv(`MESURO_실측내역_${Date.now()}.csv`, measurementsCsv());
