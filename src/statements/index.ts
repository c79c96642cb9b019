import { dayChanged, rowsChanged, userChanged, workspaceChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { state } from '../core/state';
import { profileChanged } from '../profile/sync';
import type { Feature } from '../shell/feature';
import { closeModal, isModalOpen, routeModal } from '../ui';
import '../books/party/register-vendor';
import { openPurchaseStatementManagerModal, resetPsmSearchAndFilters } from './manager';
import { followToday } from './period';
import { isQuickFormShown, quickDraft } from './quick-entry/form';
import { restoreQuickDocType } from './quick-share';
import { StatementManagerModal } from './screen/manager-modal';
import { MANAGER_ID, UNPAID_MODAL_ID } from './state';
import { untickMovedRows } from './ticks';
import { REMINDER_MODAL, ReminderModal, refreshReminderText } from './unpaid/reminder-modal';
import { UnpaidPartiesModal } from './unpaid/unpaid-modal';

function closeWithoutRight(): void {
  if (hasFinancePermission()) return;
  closeModal(REMINDER_MODAL);
  closeModal(UNPAID_MODAL_ID);
  closeModal(MANAGER_ID);
}

let shownWorkspace = state.workspaceId;

/** Neither a selection nor a half-typed line belongs in another firm's books. */
function forgetOtherWorkspace(): void {
  if (shownWorkspace === state.workspaceId) return;
  shownWorkspace = state.workspaceId;
  resetPsmSearchAndFilters();
  quickDraft.reset();
  isQuickFormShown.set(false);
}

export const statements: Feature = {
  name: 'statements',
  layers: [StatementManagerModal, UnpaidPartiesModal, ReminderModal],
  menu: {
    settlement: (party) => openPurchaseStatementManagerModal(party, 'sales'),
    purchase: (party) => openPurchaseStatementManagerModal(party, 'purchase'),
  },
  wrap() {
    routeModal(MANAGER_ID, () => openPurchaseStatementManagerModal('', 'sales'));
    dayChanged.on(followToday);
    userChanged.on(closeWithoutRight);
    workspaceChanged.on(forgetOtherWorkspace);
    workspaceChanged.on(() => closeModal(REMINDER_MODAL));
    const refreshReminder = () => void (isModalOpen(REMINDER_MODAL) && refreshReminderText());
    profileChanged.on(refreshReminder);
    // A colleague may have collected the money that it asks for.
    rowsChanged.on(refreshReminder);
    rowsChanged.on(({ table, source }) => {
      if (table === 'cal_events' && source === 'remote') untickMovedRows();
    });
  },
  start: [forgetOtherWorkspace, restoreQuickDocType],
};
