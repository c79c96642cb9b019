/** All that the program around the editor may ask of it. The editor tells it nothing but the summary. */
import { renderExportCanvas } from './drawing/export';
import type { MesuroShapeMetrics } from './model/metrics';
import { loadPhotoFromDataUrl } from './model/photo';
import { doubtAbout } from './model/precision';
import { fitView } from './model/view';
import { metricsOf, workspace } from './model/workspace';

export interface MesuroSummaryItem
  extends Pick<MesuroShapeMetrics, 'widthMm' | 'heightMm' | 'areaSqm' | 'specText' | 'summaryLine'> {
  name: string;
  perimeterM: number;
}

export interface MesuroSummary {
  hasImage: boolean;
  calibrated: boolean;
  items: MesuroSummaryItem[];
  /** What to do next, or what has been measured. */
  advisorBadge: string;
  advisorTone: 'info' | 'warn' | 'ok';
}

/** Without a scale the shapes have no sizes yet, and "no scale" is nothing to put on a customer's paper. */
export const sizesIn = ({ calibrated, items }: MesuroSummary) => (calibrated ? items : []);

type MesuroExportPayload =
  { ok: false } | { ok: true; jpgDataUrl: string; pngDataUrl: string; summary: MesuroSummary };

export const FIRST_HINT =
  '💡 현장 사진을 붙여넣거나(Ctrl+V) 일정 사진을 불러와 가로·세로(mm)를 바로 재보세요!';

function advice(
  hasImage: boolean,
  calibrated: boolean,
  items: MesuroSummaryItem[],
  doubt: string,
): Pick<MesuroSummary, 'advisorBadge' | 'advisorTone'> {
  if (hasImage && !calibrated)
    return {
      advisorBadge: '🎯 1단계: 기준선 또는 4점 기준 모서리를 맞춰 스케일을 먼저 지정하세요!',
      advisorTone: 'warn',
    };
  if (items.length) {
    const total = items.reduce((sum, { areaSqm }) => sum + areaSqm, 0).toFixed(2);
    return {
      advisorBadge: `📐 실측 ${items.length}건 완료 (총 ${total}㎡) — ${doubt || '우측 상단 버튼으로 견적서·일정·시안카드에 1클릭 전송하세요!'}`,
      advisorTone: doubt ? 'warn' : 'ok',
    };
  }
  if (hasImage)
    return {
      advisorBadge:
        '✅ 기준 보정 완료! [▭ 사각형]으로 간판 영역을 드래그하면 원근 각도·가로×세로·면적이 즉시 계산됩니다.',
      advisorTone: 'ok',
    };
  return { advisorBadge: FIRST_HINT, advisorTone: 'info' };
}

function getSummary(): MesuroSummary {
  const { img, cal, shapes } = workspace.get();
  const items = shapes.map((shape) => {
    const { widthMm, heightMm, areaSqm, perimeterMm, specText, summaryLine } = metricsOf(shape);
    return {
      name: shape.name,
      widthMm,
      heightMm,
      areaSqm,
      perimeterM: perimeterMm / 1000,
      specText,
      summaryLine,
    };
  });
  const [hasImage, calibrated] = [img !== null, cal !== null];
  const doubt = calibrated ? doubtAbout(shapes, workspace.get()) : '';
  return { hasImage, calibrated, items, ...advice(hasImage, calibrated, items, doubt) };
}

function exportPayload(maxDim = 1650): MesuroExportPayload {
  const canvas = renderExportCanvas(maxDim);
  if (!canvas) return { ok: false };
  return {
    ok: true,
    jpgDataUrl: canvas.toDataURL('image/jpeg', 0.92),
    // Only the clipboard wants it, and it takes longest.
    get pngDataUrl() {
      return canvas.toDataURL('image/png');
    },
    summary: getSummary(),
  };
}

export const mesuroBridge = {
  /** The editor has become visible, perhaps in another size than before. */
  onShowWorkspace: () => fitView(),
  loadPhotoDataUrl: (dataUrl: string, _label?: string) => loadPhotoFromDataUrl(dataUrl),
  getSummary,
  exportPayload,
};

export type MesuroBridge = typeof mesuroBridge;
