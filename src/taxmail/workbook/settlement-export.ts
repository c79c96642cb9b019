/** The settlement dashboard's one-click export: one invoice per listed sale. */

import { getClientDirectoryMap } from '../../books/party/directory';
import { getQuoteSupplierConfig } from '../../books/profile';
import { getLedgerData, isSettlementVoucher } from '../../books/rules/classify';
import { getEventMoney } from '../../books/rules/details';
import { getEventLedgerNums } from '../../books/rules/event-figures';
import { getFilteredSettlementEvents } from '../../clients/settlement/query';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { WorkbookTooLargeError } from './biff8';
import type { HometaxExportRow } from './invoice-rows';
import { downloadBiff8Xls, exportWarnings } from './upload-workbook';

/** Payments and carried-over balances can have an amount too, but they are no supply to invoice. */
const isInvoiceable = (event: CalendarEvent) =>
  getEventLedgerNums(event).revenue > 0 &&
  !isSettlementVoucher(event) &&
  getLedgerData(event).voucherType !== 'opening_balance';

function invoiceOf(event: CalendarEvent): HometaxExportRow {
  const vendorName = event.client_name?.trim() ?? '';
  const client = getClientDirectoryMap().get(vendorName);
  const data = getLedgerData(event);
  const { supply, vat } = getEventMoney(event);
  return {
    vendorName,
    cBizNo: data.clientBizNo || client?.biz_number,
    cManager: data.clientManager || client?.manager_name,
    cAddr: event.location || client?.location,
    cEmail: data.clientEmail || client?.email,
    cBizType: data.clientBizType || client?.biz_type,
    ymd: event.start_date,
    supply,
    vat,
    itemLabel: event.title?.trim() || data.items[0]?.name,
    receiptOrClaim: getEventLedgerNums(event).status === 'paid' ? '01' : '02',
  };
}

export const exportHometaxBulkExcel = command('exportHometaxBulkExcel', (): void => {
  const sales = getFilteredSettlementEvents().filteredRows.filter(isInvoiceable);
  if (sales.length === 0) {
    showToast('홈택스 엑셀로 내보낼 매출(청구) 내역이 없습니다. 정산 기간/필터를 확인해 주세요.', 'warn');
    return;
  }
  try {
    const fileName = `홈택스_전자세금계산서_일괄발급_${today()}.xls`;
    const outcome = downloadBiff8Xls(sales.map(invoiceOf), getQuoteSupplierConfig(), fileName);
    const remark = exportWarnings(outcome).join(' · ') || '사업자번호 완벽 매칭!';
    showToast(
      `🏛️ 정식 BIFF8 홈택스 엑셀(${outcome.count}건 · 59열) 저장 완료! (${remark})`,
      outcome.missingSupBiz ? 'warn' : 'success',
    );
  } catch (error) {
    if (!(error instanceof WorkbookTooLargeError)) throw error;
    showToast(error.message, 'error');
  }
});

declare module '../../core/command' {
  interface NamedCommands {
    exportHometaxBulkExcel: typeof exportHometaxBulkExcel;
  }
}
