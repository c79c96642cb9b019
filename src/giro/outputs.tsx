/** The centre's list on paper and as a CSV file. */

import { type GiroBillDetails, totalOf } from '../books/documents/giro-bill';
import { showToast } from '../core/toast';
import { today } from '../core/values/dates';
import { formatAmount, formatWon } from '../core/values/money';
import { openInAppPrintableViewer } from '../output/viewer';
import {
  A4Sheet,
  Button,
  type CsvCell,
  closeInAppPrintableViewer,
  documentHtml,
  downloadCsv,
  HeadRow,
  printShownDocument,
  renderDocumentControls,
  toCsv,
} from '../ui';
import { getFilteredGbmBills, giroView, unpaidOf } from './listing';
import { giroCommand } from './quick-entry';
import css from './report.css?inline';

/**
 * Shared by the printed table and the CSV file, so both word the payment state alike.
 */
const payStateOf = (bill: GiroBillDetails) => (bill.isPaid ? '납부완료' : '미납');

/**
 * The order has to match the cells that Report writes for each bill; a new column needs a change
 * in both places.
 */
const REPORT_HEADERS = [
  'No',
  '납부기한',
  '청구기관(상호)',
  '분류',
  '차량번호 · 고지내용 · 가상계좌/납부번호',
  '고지금액',
  '납부상태',
];

function Report({ bills, issuer }: { bills: readonly GiroBillDetails[]; issuer: string }) {
  // The paid sum is not added up separately but is the total less the unpaid part: 104,000 in all
  // with 14,000 unpaid prints 90,000 as paid. The three sums therefore agree with each other.
  const [total, unpaid] = [totalOf(bills), totalOf(unpaidOf(bills))];
  return (
    <A4Sheet class="sheet">
      <h1>
        🏛️ {issuer ? `[${issuer}]` : '전체 청구기관'} 지로 · 통행료 · 범칙금 · 세금 · 건강보험 관리 내역서
      </h1>
      <p>
        출력일자: {today()} · 총 {bills.length}건 (매입 거래명세표와 100% 분리 집계)
      </p>
      <div class="sums">
        <div>
          총 고지금액 합계<b>{formatWon(total)}</b>
        </div>
        <div class="paid">
          납부완료 합계<b>{formatWon(total - unpaid)}</b>
        </div>
        <div class="unpaid">
          미납 잔액 (납부 대기)<b>{formatWon(unpaid)}</b>
        </div>
      </div>
      <table>
        <HeadRow heads={REPORT_HEADERS} />
        <tbody>
          {bills.map((bill, index) => (
            <tr key={bill.id}>
              <td class="center">{index + 1}</td>
              <td class="center">{bill.dueDate || '-'}</td>
              <td>
                <b>{bill.issuerName}</b>
              </td>
              <td class="center">{bill.catMeta.shortLabel}</td>
              <td>
                {bill.vehicleNo && `[${bill.vehicleNo}] `}
                {bill.projectMemo || '-'}
                {bill.virtualAccount && <small>🏦 {bill.virtualAccount}</small>}
                {bill.electronicPayNo && <small>🔢 {bill.electronicPayNo}</small>}
              </td>
              <td class="number">
                <b>{formatAmount(bill.totalAmount)}</b>
              </td>
              <td class={`center ${bill.isPaid ? 'paid' : 'unpaid'}`}>{payStateOf(bill)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </A4Sheet>
  );
}

/**
 * Kept out of Report, so the buttons are no part of the sheet; printGiroBillReport renders the bar
 * into the viewer's page.
 */
const ReportBar = () => (
  <div class="viewer-topbar">
    <span class="viewer-topbar-title">🖨️ 상호별 지로·공과금(통행료·범칙금·세금·건강보험) 내역서 미리보기</span>
    <div class="viewer-controls">
      <Button variant="primary" onClick={() => printShownDocument()}>
        🖨️ A4 인쇄 / PDF 저장
      </Button>
      <Button onClick={() => closeInAppPrintableViewer()}>✕ 닫기</Button>
    </div>
  </div>
);

export const printGiroBillReport = giroCommand('printGiroBillReport', (name: string = '') => {
  // A name handed in wins over the issuer chosen in the centre. With neither, the report covers
  // all issuers in the list.
  const issuer = (name || giroView.get().gbmSelectedIssuer).trim();
  // Starts from the filtered list, so period, category, payment state, plate and search narrow the
  // printed rows and their sums as well.
  const bills = getFilteredGbmBills().filter(({ issuerName }) => !issuer || issuerName === issuer);
  if (!bills.length) return showToast('인쇄할 지로·공과금 고지서 내역이 없습니다.', 'warn');
  const title = '상호별 지로·통행료·범칙금·세금·건강보험 내역서';
  // The stylesheet is passed as text, which the `?inline` import provides, so it travels with the
  // document. The bar is rendered after loading, when the page exists to receive it.
  openInAppPrintableViewer(
    documentHtml(<Report bills={bills} issuer={issuer} />, { title, css }),
    `${issuer || '전체기관'}_지로공과금_내역서`,
    { showsMoney: true, onLoad: (page) => renderDocumentControls(page, <ReportBar />) },
  );
});

/**
 * The keys are the file's headings and their order is the column order. Object keys keep their
 * insertion order unless they look like whole numbers, so a heading such as '2026' would jump to
 * the front.
 */
const CSV_COLUMNS: Record<string, (bill: GiroBillDetails) => CsvCell> = {
  납부기한: (bill) => bill.dueDate,
  고지일자: (bill) => bill.issueDate,
  '청구기관(상호)': (bill) => bill.issuerName,
  지로분류: (bill) => bill.catMeta.shortLabel,
  차량번호: (bill) => bill.vehicleNo,
  '고지내용/메모': (bill) => bill.projectMemo,
  전자납부번호: (bill) => bill.electronicPayNo,
  가상계좌번호: (bill) => bill.virtualAccount,
  // Written as a bare number without won formatting, so a spreadsheet can calculate with it.
  납기내금액: (bill) => bill.totalAmount,
  // Zero stands for no separate late amount, as on bills entered by hand, and becomes an empty
  // cell instead of a 0.
  납기후금액: (bill) => bill.afterDueAmount || '',
  납부상태: payStateOf,
  납부완료일: (bill) => bill.paidAt,
};

export const exportGiroBillsCsv = giroCommand('exportGiroBillsCsv', () => {
  // Takes the whole filtered list; ticks play no part here.
  const bills = getFilteredGbmBills();
  if (!bills.length) return showToast('내보낼 지로·공과금 내역이 없습니다.', 'warn');
  // Object.values runs in the same order as Object.keys in the heading row, which keeps each cell
  // under its heading.
  const rows = bills.map((bill) => Object.values(CSV_COLUMNS).map((cell) => cell(bill)));
  downloadCsv(
    `상호별_지로공과금_통행료범칙금세금_${today()}.csv`,
    toCsv([Object.keys(CSV_COLUMNS), ...rows]),
  );
  showToast(`📊 지로·공과금 내역 ${bills.length}건이 엑셀(CSV) 파일로 저장되었습니다!`, 'success');
});
