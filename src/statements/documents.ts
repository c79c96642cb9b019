/** The manager's ways into the forms that write a document. */

import { captureDocument } from '../books/capture';
import { command } from '../core/command';
import { isSalesSideShown, ledgerView } from '../ledger/view-state';
import { openErpVoucherModal } from '../ledger/voucher/commands';

/**
 * The focused id is patched in before the form opens, so whatever runs during the opening already
 * finds this row.
 */
export const onErpRowClick = command('onErpRowClick', (id: string) => {
  ledgerView.patch({ psmFocusedStatementId: id });
  openErpVoucherModal(id);
});

/**
 * Side and party are read at the time of the call, not when the command is defined.
 */
export const openOcrReceiptForSelectedVendor = command('openOcrReceiptForSelectedVendor', () =>
  captureDocument({
    source: isSalesSideShown() ? 'psm_sales' : 'psm',
    party: ledgerView.get().psmSelectedVendor,
  }),
);
