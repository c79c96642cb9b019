/** The 59 columns (A to BG) of Hometax's form for issuing tax invoices in bulk. */

interface Column {
  header: string;
  /** In characters. */
  width: number;
  /**
   * Marks the header only. The upload tests expect required headers in orange and the rest in
   * blue, while an invoice row is written even if such a cell is empty.
   */
  required: boolean;
}

const required = (header: string, width: number): Column => ({ header, width, required: true });
const optional = (header: string, width: number): Column => ({ header, width, required: false });

export const MAX_ITEMS = 4;

/** The first item is required and a little wider than the others. */
function itemColumns(n: number): Column[] {
  // Item 1 requires its day, name, supply and tax (W, X, AB, AC); items 2 to 4 require nothing.
  const isFirst = n === 1;
  const essential = isFirst ? required : optional;
  return [
    essential(`일자${n}\n(2자리, 작성년월 제외)`, 10),
    essential(`품목${n}`, isFirst ? 24 : 18),
    optional(`규격${n}`, 10),
    optional(`수량${n}`, 8),
    optional(`단가${n}`, isFirst ? 13 : 12),
    essential(`공급가액${n}`, isFirst ? 14 : 13),
    essential(`세액${n}`, isFirst ? 13 : 12),
    optional(`품목비고${n}`, isFirst ? 14 : 12),
  ];
}

/**
 * Cells meet these headers by position alone, so a column moved here has to move in `invoiceCells`
 * too.
 */
export const COLUMNS: readonly Column[] = [
  required('전자(세금)계산서 종류\n(01:일반, 02:영세율)', 18),
  required('작성일자', 12),
  required('공급자 등록번호\n("-" 없이 입력)', 16),
  optional('공급자\n종사업장번호', 12),
  required('공급자 상호', 20),
  required('공급자 성명', 12),
  optional('공급자 사업장주소', 28),
  optional('공급자 업태', 14),
  optional('공급자 종목', 16),
  optional('공급자 이메일', 22),
  required('공급받는자 등록번호\n("-" 없이 입력)', 16),
  optional('공급받는자\n종사업장번호', 12),
  required('공급받는자 상호', 22),
  required('공급받는자 성명', 12),
  optional('공급받는자 사업장주소', 28),
  optional('공급받는자 업태', 14),
  optional('공급받는자 종목', 16),
  optional('공급받는자 이메일1', 22),
  optional('공급받는자 이메일2', 20),
  required('공급가액', 14),
  required('세액', 13),
  optional('비고', 22),
  ...Array.from({ length: MAX_ITEMS }, (_, index) => itemColumns(index + 1)).flat(),
  optional('현금', 12),
  optional('수표', 12),
  optional('어음', 12),
  optional('외상미수금', 12),
  required('영수(01),\n청구(02)', 13),
];
