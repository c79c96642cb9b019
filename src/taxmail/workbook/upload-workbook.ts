/*
 * Builds the workbook for the bulk upload of tax invoices and offers it as a download. The form
 * sheet is a fixed head followed by the rows that the invoice matrix yields, and a guide sheet
 * comes after it. Header texts and column widths are both taken from one column list, so they stay
 * aligned. The bytes are complete before the download is offered, so a workbook that is too large
 * ends in a message and no file.
 */
import { refuse } from '../../core/refuse';
import { offerDownload } from '../../ui/files/download';
import { buildBiff8XlsBytes, WorkbookTooLargeError, type XlsCell, type XlsSheetSpec } from './biff8';
import { COLUMNS } from './columns';
import { buildRowsMatrix, type HometaxExportRow, type InvoiceSupplier } from './invoice-rows';
import { XF } from './styles';

const TITLE_HEIGHT = 360;
const HEADER_HEIGHT = 620;

/**
 * The length of this array decides where the data starts: six rows put the first invoice in row 7,
 * as the texts promise. The empty array holds row 5 blank. The column headers must stay last,
 * because the header height goes to index FORM_HEAD.length - 1, here 5.
 */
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

/** Offers the upload workbook as a file, and says what it holds. False when the format can't hold it, which the user is told. */
export function downloadBiff8Xls(
  exportRows: readonly HometaxExportRow[],
  supplier: InvoiceSupplier,
  fileName: string,
) {
  // Outside the try, so an error from building the rows reaches the caller unchanged.
  const { dataRows, missingBizCount, missingSupBiz } = buildRowsMatrix(exportRows, supplier);
  try {
    offerDownload(fileName, buildBiff8XlsBytes(uploadSheets(dataRows)), 'application/vnd.ms-excel');
    return { count: dataRows.length, missingBizCount, missingSupBiz };
  } catch (error) {
    // Only the size limit has a message meant for the user; other errors go on to the caller.
    if (!(error instanceof WorkbookTooLargeError)) throw error;
    return refuse(error.message, 'error');
  }
}
