const IMPORT_MARKERS = /엑셀\s*원본\s*적요|단일\s*품목이\s*아닌\s*요약|원장\s*통합\s*전표/;

/** The kind of a row, and how it came into the firm's document. */
const OWN_REMARKS = new Set([
  ...['매입', '출고매출', '매출', '거래명세표', '출고', '입고', '외상매출', '외상매입'],
  ...['매입(AI)', '출고매출(AI)', '부대비용 자동추가', '펠모 참고단가'],
]);

/** An item's note as the other party reads it: without what the program has written for the firm itself. */
export function noteForCustomer(text: unknown): string {
  const note = String(text ?? '').trim();
  return IMPORT_MARKERS.test(note) || OWN_REMARKS.has(note) ? '' : note;
}
