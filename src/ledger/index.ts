/*
 * Registers the ledger with the shell: its layers, its money modals and the hooks that run at wrap
 * and start. The bare imports are needed for their side effects, since nothing from them is named
 * here.
 */
import { cloudReloaded, workspaceChanged } from '../core/app-events';
import type { Feature } from '../shell/feature';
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

export const ledger: Feature = {
  name: 'ledger',
  layers: [VoucherModal, ItemPopup, PartyModal],
  moneyModals: [PARTY_MODAL, VOUCHER_MODAL],
  wrap() {
    // Passed as a function, so the mode is read when asked for, not frozen at wiring time.
    shownSide.fill(() => ledgerView.get().psmActiveLedgerMode);
    keepNumbersApart();
    for (const event of [workspaceChanged, cloudReloaded]) event.on(() => void moveSettingsToCards());
  },
  start: [() => void moveSettingsToCards()],
};
