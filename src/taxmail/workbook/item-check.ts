/** What an upload will call the goods, shown before it is saved: buyers and the tax office read it as it stands. */
import { formatWon } from '../../core/values/money';
import { confirmAction } from '../../ui';
import { type HometaxExportRow, itemNamesOf } from './invoice-rows';

const lineOf = (invoice: HometaxExportRow) =>
  `• ${itemNamesOf(invoice).join(', ')} — ${invoice.vendorName} ${formatWon(invoice.supply + invoice.vat)}`;

export const checkItems = (invoices: readonly HometaxExportRow[]): Promise<boolean> =>
  confirmAction({
    title: `계산서에 적힐 품목 (${invoices.length}건)`,
    text: `${invoices.map(lineOf).join('\n')}\n\n고칠 품목이 있으면 취소한 뒤 그 일정이나 전표에서 고쳐 주세요.`,
    confirmLabel: '이대로 내보내기',
  });
