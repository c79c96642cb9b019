import { userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import type { Feature } from '../shell/feature';
import { closeModal, routeModal } from '../ui';
import { ClientHistoryModal } from './history/history-modal';
import { HISTORY_MODAL, historyView, INITIAL_HISTORY_VIEW, openClientHistoryModal } from './history/view';
import { SettlementModal } from './settlement/dashboard-modal';
import { openSettlementModal } from './settlement/open';
import { INITIAL_FILTERS, SETTLEMENT_MODAL, settlementFilters } from './settlement/query';
import { entryDraft } from './settlement/quick-entry';

function forgetViews(): void {
  historyView.set(INITIAL_HISTORY_VIEW);
  settlementFilters.set(INITIAL_FILTERS);
  entryDraft.reset();
}

export const clients: Feature = {
  name: 'clients',
  layers: [ClientHistoryModal, SettlementModal],
  menu: { clients: (client) => openClientHistoryModal(client) },
  wrap() {
    routeModal(HISTORY_MODAL, () => openClientHistoryModal());
    routeModal(SETTLEMENT_MODAL, () => openSettlementModal());
    userChanged.on(() => void (hasFinancePermission() || closeModal(SETTLEMENT_MODAL)));
  },
  start: [() => onWorkspaceSwitch(forgetViews)],
};
