/** The photo report of one job: what it consists of, and how its photos are laid out on paper. */
import { followRenames } from '../../books/party/rename';
import { firmName, getQuoteSupplierConfig } from '../../books/profile';
import { command } from '../../core/command';
import { createDraft } from '../../ui/forms/draft';

export const PHOTO_REPORT_MODAL = 'photo-report-modal';

/** Says nothing about when the photo was taken. */
export const UNSORTED = '현장 사진';

export const STAGE_PRESETS = [
  '시공 전',
  '시공 완료',
  '철거 · 기초작업',
  '배선 · 프레임설치',
  '시공 중',
  '세부 마감확인',
  UNSORTED,
] as const;

export interface PhotoReportItem {
  /** A data URL, or the address of a stored picture. */
  src: string;
  stage: string;
  /** Its place in the row gave it the stage: nobody has looked at what it shows. */
  isStageGuessed?: boolean;
  caption: string;
}

/** The spaces inside a title are part of it: it is printed like that. */
export const DOCUMENT_TITLES = [
  { value: '시 공 사 진 대 지', label: '시 공 사 진 대 지 (관공서 · 학교 제출용)' },
  { value: '준 공 사 진 보 고 서', label: '준 공 사 진 보 고 서 (준공 증빙용)' },
  { value: '시공 전 · 후 완료 보고서', label: '시공 전 · 후 완료 보고서 (프랜차이즈 본사용)' },
  { value: '현 장 작 업 확 인 서', label: '현 장 작 업 확 인 서 (일반 거래처용)' },
];

export const LAYOUTS = {
  pair2: { label: '표준 2단 비교 (좌: 시공 전 ↔ 우: 시공 완료 · 1장당 4컷)', perPage: 4, columns: 2 },
  grid4: { label: '공정별 2×2 4단 사진대지 (전·철거·중·완료 · 1장당 4컷)', perPage: 4, columns: 2 },
  large2: { label: '대형 1단 상·하 대지 (가로 간판 크게 보기 · 1장당 2컷)', perPage: 2, columns: 1 },
} as const;
export type ReportLayout = keyof typeof LAYOUTS;

export const PHOTO_FITS = [
  { value: 'cover', label: '칸에 꽉 채우기 (깔끔한 정돈 · 권장)' },
  { value: 'contain', label: '원본 전체 다 보이게 (잘림 없음)' },
] as const;

export interface PhotoReport {
  eventId: string;
  docTitle: string;
  layout: ReportLayout;
  fit: 'cover' | 'contain';
  client: string;
  project: string;
  date: string;
  location: string;
  note: string;
  prPhotos: PhotoReportItem[];
}

/** It lives as long as the page, also while its window is closed, and is never stored. */
export const reportDraft = createDraft<PhotoReport>({
  eventId: '',
  docTitle: DOCUMENT_TITLES[0]!.value,
  layout: 'pair2',
  fit: 'cover',
  client: '',
  project: '',
  date: '',
  location: '',
  note: '',
  prPhotos: [],
});
followRenames(reportDraft, 'client', 'project');

const STEPS_OF_GRID = ['시공 전', '철거 · 기초작업', '시공 중', '시공 완료'] as const;

export function nextDefaultStage(position: number): string {
  if (reportDraft.get().layout === 'grid4') return STEPS_OF_GRID[position % 4]!;
  return position % 2 ? '시공 완료' : '시공 전';
}

/** New photos, to stand behind that many others. */
export const photosOf = (sources: readonly string[], others = 0): PhotoReportItem[] =>
  sources.map((src, i) => ({
    src,
    stage: nextDefaultStage(others + i),
    isStageGuessed: true,
    caption: '',
  }));

export const pageCount = (photos: number, layout: ReportLayout) =>
  Math.max(1, Math.ceil(photos / LAYOUTS[layout].perPage));

export const getSupplierInfoForReport = command('getSupplierInfoForReport', () => {
  const { ceoName, bizNo, telFax, stampDataUrl, logoDataUrl } = getQuoteSupplierConfig();
  return {
    company: firmName(),
    ceo: ceoName.trim(),
    bizNo: bizNo.trim(),
    phone: telFax.trim(),
    stampData: stampDataUrl,
    logo: logoDataUrl,
  };
});
export type SupplierReportInfo = ReturnType<typeof getSupplierInfoForReport>;
