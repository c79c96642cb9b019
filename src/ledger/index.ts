import { vendorMetaReader, vendorMetaWriter } from '../backups/snapshot';
import { userChanged, workspaceChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { state } from '../core/state';
import type { Feature } from '../shell/feature';
import { closeModal } from '../ui';
import { PARTY_MODAL } from './party/editor-commands';
import { PartyModal } from './party/party-modal';
import './party/removal';
import { shownSide } from '../books/party/master';
import { getVendorMetaMap, saveVendorMetaMap } from '../books/party/vendor-meta';
import './row-actions';
import './view-rows';
import { INITIAL_LEDGER_VIEW, ledgerView } from './view-state';
import { VOUCHER_MODAL } from './voucher/draft';
import { ItemPopup } from './voucher/item-popup';
import { VoucherModal } from './voucher/voucher-modal';

function closeForms(): void {
  closeModal(PARTY_MODAL);
  closeModal(VOUCHER_MODAL);
}

/** A form that was opened in one firm's books must not be saved into another's. */
function followWorkspace(): void {
  let { workspaceId } = state;
  workspaceChanged.on(() => {
    if (workspaceId === state.workspaceId) return;
    workspaceId = state.workspaceId;
    closeForms();
    ledgerView.set(INITIAL_LEDGER_VIEW);
  });
}

export const ledger: Feature = {
  name: 'ledger',
  layers: [VoucherModal, ItemPopup, PartyModal],
  wrap() {
    shownSide.fill(() => ledgerView.get().psmActiveLedgerMode);
    vendorMetaReader.fill(getVendorMetaMap);
    vendorMetaWriter.fill(saveVendorMetaMap);
    userChanged.on(() => void (hasFinancePermission() || closeForms()));
  },
  start: [followWorkspace],
};
