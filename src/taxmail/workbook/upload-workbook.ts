import { offerDownload } from '../../ui/files/download';
import { buildBiff8XlsBytes, type XlsCell, type XlsSheetSpec } from './biff8';
import { COLUMNS } from './columns';
import { buildRowsMatrix, type HometaxExportRow, type InvoiceSupplier } from './invoice-rows';
import { XF } from './styles';

/** The portal takes this many invoices per upload. The user is warned; every row is written. */
export const PORTAL_ROW_LIMIT = 100;
const TITLE_HEIGHT = 360;
const HEADER_HEIGHT = 620;

const FORM_HEAD: XlsCell[][] = [
  [{ v: '전자세금계산서 등록 양식(일반)', xf: XF.title }],
  ['★ 주황색 헤더는 필수입력 항목입니다. 7행(A7)부터 실제 데이터가 입력됩니다. (최대 100건)'],
  ['※ 사업자등록번호는 "-" 없이 숫자 10자리, 작성일자는 YYYYMMDD 8자리로 자동 포맷됩니다.'],
  ['※ 1~6행은 임의로 삭제/수정하지 마세요. 노란색 셀은 사업자등록번호 10자리 보완이 필요합니다.'],
  [],
  COLUMNS.map(({ header, required }) => ({
    v: header,
    xf: required ? XF.requiredHeader : XF.optionalHeader,
  })),
];

const GUIDE_SHEET: XlsSheetSpec = {
  name: '항목설명',
  colWidths: [95],
  rowHeights: { 0: TITLE_HEIGHT },
  rows: [
    [{ v: '국세청 홈택스 전자세금계산서 일괄발급(일반·영세율) 엑셀 업로드 안내', xf: XF.title }],
    ['1. 파일 형식: 정식 Excel 97-2003 바이너리(.xls · BIFF8) / 시트명: 엑셀업로드양식 / 총 59열(A~BG)'],
    [
      '2. 홈택스 [조회/발급 > 전자(세금)계산서 > 발급 > 일괄발급]에서 [파일등록(엑셀)] 선택 후 본 파일을 업로드하세요.',
    ],
    [
      '3. 혹시 홈택스 공식 양식 원본에 직접 넣고 싶다면 [A7~BG 데이터만 복사] 버튼 후 공식 양식 A7셀에 Ctrl+V 하세요.',
    ],
  ],
};

/** The form with its invoices from row 7, and a sheet of instructions. */
export const uploadSheets = (dataRows: XlsCell[][]): XlsSheetSpec[] => [
  {
    name: '엑셀업로드양식',
    colWidths: COLUMNS.map(({ width }) => width),
    rowHeights: { 0: TITLE_HEIGHT, [FORM_HEAD.length - 1]: HEADER_HEIGHT },
    rows: [...FORM_HEAD, ...dataRows],
  },
  GUIDE_SHEET,
];

export interface ExportOutcome {
  count: number;
  missingBizCount: number;
  missingOwnerCount: number;
  missingAddressCount: number;
  missingSupBiz: boolean;
}

/** Offers the upload workbook as a file. Throws a `WorkbookTooLargeError` when the format can't hold it. */
export function downloadBiff8Xls(
  exportRows: readonly HometaxExportRow[],
  supplier: InvoiceSupplier,
  fileName: string,
): ExportOutcome {
  const { dataRows, missingBizCount, missingOwnerCount, missingAddressCount, missingSupBiz } =
    buildRowsMatrix(exportRows, supplier);
  offerDownload(fileName, buildBiff8XlsBytes(uploadSheets(dataRows)), 'application/vnd.ms-excel');
  const missing = { missingBizCount, missingOwnerCount, missingAddressCount, missingSupBiz };
  return { count: dataRows.length, ...missing };
}

/** What the user has to see to before uploading the file. */
export function exportWarnings(outcome: ExportOutcome): string[] {
  const { count, missingBizCount, missingOwnerCount, missingAddressCount, missingSupBiz } = outcome;
  const warnings: string[] = [];
  if (missingSupBiz) warnings.push('공급자 사업자번호 미등록');
  if (missingBizCount > 0) warnings.push(`거래처 사업자번호 미등록 ${missingBizCount}건 노란색 표시`);
  if (missingOwnerCount > 0) warnings.push(`거래처 대표자명 미등록 ${missingOwnerCount}건, 채워서 올리세요`);
  if (missingAddressCount > 0) warnings.push(`거래처 사업장 주소 미등록 ${missingAddressCount}건`);
  if (count > PORTAL_ROW_LIMIT) warnings.push('홈택스 1회 최대 100건 제한 주의');
  return warnings;
}
