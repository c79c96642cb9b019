import { cloudReloaded, userChanged, workspaceChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/user/rights';
import type { Feature } from '../shell/feature';
import { closeModal } from '../ui';
import { PARTY_MODAL } from './party/editor-commands';
import { PartyModal } from './party/party-modal';
import './party/removal';
import { shownSide } from '../books/party/master';
import { moveSettingsToCards } from '../books/party/vendor-meta';
import './row-actions';
import './view-rows';
import { ledgerView } from './view-state';
import { VOUCHER_MODAL } from './voucher/draft';
import { ItemPopup } from './voucher/item-popup';
import { keepNumbersApart } from './voucher/own-number';
import { VoucherModal } from './voucher/voucher-modal';

function closeForms(): void {
  closeModal(PARTY_MODAL);
  closeModal(VOUCHER_MODAL);
}

export const ledger: Feature = {
  name: 'ledger',
  layers: [VoucherModal, ItemPopup, PartyModal],
  wrap() {
    shownSide.fill(() => ledgerView.get().psmActiveLedgerMode);
    keepNumbersApart();
    userChanged.on(() => void (hasFinancePermission() || closeForms()));
    for (const event of [workspaceChanged, cloudReloaded]) event.on(() => void moveSettingsToCards());
  },
  start: [() => void moveSettingsToCards()],
};
