/** The settlement dashboard's one-click export: one invoice per listed sale. */

import { getQuoteSupplierConfig } from '../../books/profile';
import { getLedgerData } from '../../books/rules/classify';
import type { EnrichedStatement } from '../../books/rules/types';
import { getFilteredSettlementEvents } from '../../clients/settlement/query';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { requireFinance } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { confirmAction, withPresentAnswers } from '../../ui';
import { invoiceOf } from '../hometax/invoices';
import { allSales } from '../hometax/selection';
import { isBillable, isInvoiced, paidByCard } from '../months';
import { exportWarnings, type HometaxExportRow } from './invoice-rows';
import { checkItems } from './item-check';
import { downloadBiff8Xls } from './upload-workbook';

/** What is stored on the sale holds over the buyer's card, but not its contact and its place: those are of the site. */
function invoiceOfSale(row: EnrichedStatement): HometaxExportRow {
  // Without a stored type the default is an empty string, which every text starts with, so the
  // card's type is kept.
  const { clientBizNo, clientEmail, clientBizType = '' } = getLedgerData(row.rawEvent);
  const invoice = invoiceOf(row);
  // A stored "음식점" gives way to the card's "음식점 / 카페", which begins with it and says more; a
  // stored "제조" would replace it.
  const ownType = invoice.cBizType ?? '';
  return {
    ...invoice,
    cBizNo: clientBizNo || invoice.cBizNo,
    cEmail: clientEmail || invoice.cEmail,
    // The card's may name the business items too.
    cBizType: ownType.startsWith(clientBizType) ? ownType : clientBizType,
  };
}

/**
 * An empty result means stop, whether everything was already invoiced or the user declined; the
 * caller needn't tell these apart.
 */
async function withoutInvoiced(sales: readonly EnrichedStatement[]): Promise<readonly EnrichedStatement[]> {
  const open = sales.filter((row) => !isInvoiced(row));
  // With nothing to leave out, no question is asked.
  if (open.length === sales.length) return sales;
  const done = `계산서·카드·현금영수증 처리가 끝난 ${sales.length - open.length}건`;
  if (!open.length) {
    showToast(`목록의 매출은 모두 ${done}입니다. 중복 발행을 막기 위해 내보내지 않았습니다.`, 'warn');
    return [];
  }
  const text = `${done}이 목록에 있습니다. 이를 빼고 ${open.length}건만 내보낼까요?`;
  return (await confirmAction({ text, confirmLabel: '빼고 내보내기' })) ? open : [];
}

async function chooseSales(): Promise<readonly EnrichedStatement[]> {
  // The dashboard's filter decides which sales are listed and in what order, but the records come
  // from `allSales`. A listed id without a match there is dropped by the `flatMap`.
  const sales = new Map(allSales().map((row) => [row.id, row]));
  const billable = getFilteredSettlementEvents()
    .filteredRows.flatMap(({ id }) => sales.get(id) ?? [])
    .filter(isBillable);
  if (!billable.length) {
    showToast('홈택스 엑셀로 내보낼 매출(청구) 내역이 없습니다. 정산 기간/필터를 확인해 주세요.', 'warn');
    return [];
  }
  const open = await withoutInvoiced(billable);
  // The dialog gets the invoices from the same `invoiceOfSale` as the workbook, so the item names
  // confirmed are those written. With no open sales left, it isn't shown.
  return open.length && (await checkItems(open.map(invoiceOfSale))) ? open : [];
}

export const exportHometaxBulkExcel = command('exportHometaxBulkExcel', async (): Promise<void> => {
  // The callback starts the command from the beginning, so the sales are chosen afresh.
  if (!requireFinance('홈택스 세금계산서 엑셀 생성', () => exportHometaxBulkExcel())) return;
  // The result may be undefined as well as empty; the next line ends the export in both cases,
  // before a file is made.
  const sales = await withPresentAnswers(chooseSales);
  if (!sales?.length) return;
  const [invoices, supplier] = [sales.map(invoiceOfSale), getQuoteSupplierConfig()];
  const written = downloadBiff8Xls(invoices, supplier, `홈택스_전자세금계산서_일괄발급_${today()}.xls`);
  // Without a written file there is no toast from here, so success is never reported for it.
  if (!written) return;
  const cardSlips = paidByCard(allSales());
  // Counts only the exported sales, though the card slips are looked up among all of them.
  const byCard = sales.filter(({ id }) => cardSlips.has(id)).length;
  const warnings = exportWarnings(invoices, supplier, true);
  if (byCard) warnings.push(`카드로 받은 ${byCard}건 포함, 카드전표와 이중신고 주의`);
  // The praise appears only when there isn't a single warning; one is enough to turn the toast
  // into a warning.
  const remark = warnings.join(' · ') || '사업자번호 완벽 매칭!';
  showToast(
    `🏛️ 정식 BIFF8 홈택스 엑셀(${written.count}건 · 59열) 저장 완료! (${remark})`,
    warnings.length ? 'warn' : 'success',
  );
});
