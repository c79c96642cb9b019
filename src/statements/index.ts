/*
 * Plugs the statement manager, the list of unpaid parties and the reminder into the shell as one
 * feature. The menu and the modal route both lead to the manager's open command, while wrap
 * subscribes to day, profile and row changes to keep open screens current.
 */
import { dayChanged, rowsChanged } from '../core/app-events';
import { profileChanged } from '../profile/sync';
import type { Feature } from '../shell/feature';
import { isModalOpen, routeModal } from '../ui';
import '../books/party/register-vendor';
import { openPurchaseStatementManagerModal } from './manager';
import { followToday } from './period';
import { restoreQuickDocType } from './quick-share';
import { StatementManagerModal } from './screen/manager-modal';
import { MANAGER_ID, UNPAID_MODAL_ID } from './state';
import { untickMovedRows } from './ticks';
import { REMINDER_MODAL, ReminderModal, refreshReminderText } from './unpaid/reminder-modal';
import { UnpaidPartiesModal } from './unpaid/unpaid-modal';

export const statements: Feature = {
  name: 'statements',
  layers: [StatementManagerModal, UnpaidPartiesModal, ReminderModal],
  moneyModals: [REMINDER_MODAL, UNPAID_MODAL_ID, MANAGER_ID],
  menu: {
    settlement: (party) => openPurchaseStatementManagerModal(party, 'sales'),
    purchase: (party) => openPurchaseStatementManagerModal(party, 'purchase'),
  },
  wrap() {
    routeModal(MANAGER_ID, () => openPurchaseStatementManagerModal('', 'sales'));
    dayChanged.on(followToday);
    // Does nothing while the reminder is closed; void drops the result, as the listeners return
    // nothing.
    const refreshReminder = () => void (isModalOpen(REMINDER_MODAL) && refreshReminderText());
    profileChanged.on(refreshReminder);
    // A colleague may have collected the money that it asks for.
    rowsChanged.on(refreshReminder);
    // Ticks are reconsidered just for calendar rows that changed elsewhere; a change from another
    // source leaves them alone.
    rowsChanged.on(({ table, source }) => {
      if (table === 'cal_events' && source === 'remote') untickMovedRows();
    });
  },
  start: [restoreQuickDocType],
};
