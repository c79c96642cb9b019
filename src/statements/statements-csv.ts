/** The rows that the statement manager lists, for a spreadsheet. */

import { getClientDirectoryMap } from '../books/party/directory';
import { getVendorExtraMeta } from '../books/party/master';
import { closingsOf, closingsSince, moneyIn, settledAs, tellClosings } from '../books/rules/ledger/details';
import type { EnrichedStatement } from '../books/rules/types';
import { command } from '../core/command';
import { showToast } from '../core/toast';
import type { QuoteItem } from '../core/types';
import { requireFinance } from '../core/user/rights';
import { today } from '../core/values/dates';
import { getFilteredPsmStatements } from '../ledger/view-rows';
import { isSalesSideShown } from '../ledger/view-state';
import { type CsvCell, downloadCsv, toCsv } from '../ui';

/**
 * A heading together with the function that reads its cell from a row, so that the two can't get
 * out of step when columns are added, removed or moved.
 */
type CsvColumn = [header: string, value: (row: EnrichedStatement) => CsvCell];

/**
 * A missing or zero quantity counts as 1, and the brackets go when there is no spec: name A, spec
 * 3T and no quantity give `A[3T]x1`.
 */
const itemText = ({ name, spec, qty }: QuoteItem) => `${name ?? ''}${spec ? `[${spec}]` : ''}x${qty || 1}`;

/**
 * Builds the columns for one side of the books. The side changes headings and wording, while the
 * number and order of the columns stay the same. The directory and the accounts are looked up for
 * this one export and not kept for the next.
 */
function columnsOf(isSales: boolean): CsvColumn[] {
  const side = (sales: string, purchase: string) => (isSales ? sales : purchase);
  const directory = getClientDirectoryMap();
  // Remembers the account of each party, as many rows can belong to one. It asks `has` rather than
  // looking at the value, so a party whose account is empty isn't looked up again either.
  const accounts = new Map<string, string>();
  function accountOf(party: string) {
    if (!accounts.has(party)) accounts.set(party, getVendorExtraMeta(party).bankAccount);
    return accounts.get(party);
  }
  const evidence = new Map([
    ['issued', side('세금계산서발행', '세금계산서수취')],
    ['card', '카드전표'],
    ['cash_receipt', '현금영수증'],
  ]);
  return [
    [side('출고/거래일자', '거래일자'), (row) => row.date],
    [side('매출거래처명', '매입거래처명'), (row) => row.vendorName],
    ['사업자번호', (row) => directory.get(row.vendorName)?.bizNumber],
    [side('계좌/결제메모', '입금계좌'), (row) => row.bankAccount || accountOf(row.vendorName)],
    [side('출고품목내역', '품목내역'), (row) => row.items.map(itemText).join(' / ')],
    [side('현장/적요메모', '현장/건명메모'), (row) => row.projectMemo],
    ['공급가액', (row) => row.supplyAmount],
    ['부가세', (row) => row.vatAmount],
    ['총합계금액', (row) => row.totalAmount],
    [
      side('수금상태', '결제상태'),
      (row) => {
        // The order of the cases matters: closings are told first, even if the row is also marked
        // as paid, and only an unpaid row without them is compared with today. A row dated today
        // is already open, one dated tomorrow is still planned.
        const closed = closingsSince([row]);
        if (closed.length) return tellClosings(closed).join(' · ');
        if (row.isPaid) return settledAs(closingsOf(row), side('수금완료', '지급완료'));
        // Nobody owes anything yet for work that is planned.
        return row.date > today() ? '예정' : side('미수금(외상매출)', '미지급(외상매입)');
      },
    ],
    // Money counts where it came in: what a voucher paid of a statement stands on the voucher's own row.
    [side('수금완료액', '지급완료액'), moneyIn],
    [side('미수금잔액', '미지급잔액'), (row) => row.unpaidAmount - row.unallocatedCredit],
    ['증빙상태', (row) => evidence.get(row.taxStatus) ?? '계산서미처리'],
  ];
}

/**
 * Exports the rows that pass the present filters, whether or not they are ticked. With none, a
 * warning takes the place of an empty file.
 */
export const exportVendorPurchaseStatementsCsv = command('exportVendorPurchaseStatementsCsv', () => {
  if (!requireFinance('전표 엑셀 내보내기', exportVendorPurchaseStatementsCsv)) return;
  const rows = getFilteredPsmStatements();
  if (!rows.length) return showToast('내보낼 전표 내역이 없습니다.', 'warn');
  const isSales = isSalesSideShown();
  // The columns are built once and serve both the heading line and the rows, which keeps each cell
  // under its heading.
  const columns = columnsOf(isSales);
  const lines = [
    columns.map(([header]) => header),
    ...rows.map((row) => columns.map(([, value]) => value(row))),
  ];
  const name = isSales ? '매출거래처별_출고매출전표_미수내역' : '매입거래처별_거래명세표_정산내역';
  downloadCsv(`${name}_${today()}.csv`, toCsv(lines, { quote: 'all' }));
  showToast(`📊 전표 ${rows.length}건이 엑셀(CSV) 파일로 저장되었습니다!`, 'success');
});
