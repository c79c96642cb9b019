/*
 * Joins the client screens to the shell: two modal layers, a menu entry that opens the history of
 * the client it is given, and two routes that open the history or the settlement with no client
 * chosen.
 */
import type { Feature } from '../shell/feature';
import { routeModal } from '../ui';
import { ClientHistoryModal } from './history/history-modal';
import { HISTORY_MODAL, openClientHistoryModal } from './history/view';
import { SettlementModal } from './settlement/dashboard-modal';
import { openSettlementModal } from './settlement/open';
import { SETTLEMENT_MODAL } from './settlement/query';

export const clients: Feature = {
  name: 'clients',
  layers: [ClientHistoryModal, SettlementModal],
  moneyModals: [SETTLEMENT_MODAL],
  menu: { clients: (client) => openClientHistoryModal(client) },
  wrap() {
    routeModal(HISTORY_MODAL, () => openClientHistoryModal());
    routeModal(SETTLEMENT_MODAL, () => openSettlementModal());
  },
};
