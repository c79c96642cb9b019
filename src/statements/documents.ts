/** The manager's ways into the forms that write a document. */
import { command } from '../core/command';
import { isSalesSideShown, ledgerView } from '../ledger/view-state';
import { openErpVoucherModal } from '../ledger/voucher/commands';
import { openOcrForLedger } from './outside-slots';

export const onErpRowClick = command('onErpRowClick', (id: string) => {
  ledgerView.patch({ psmFocusedStatementId: id });
  openErpVoucherModal(id);
});

export const openOcrReceiptForSelectedVendor = command('openOcrReceiptForSelectedVendor', () =>
  openOcrForLedger(isSalesSideShown() ? 'psm_sales' : 'psm', ledgerView.get().psmSelectedVendor),
);
