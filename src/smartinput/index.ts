import { bindEventAutomatics } from '../calendar/automatics/event-form';
import { userChanged, workspaceChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { profileChanged } from '../profile/sync';
import { bindStudioAutomatics } from '../quotes/studio/automatics';
import type { Feature } from '../shell/feature';
import { closeModal, isModalOpen } from '../ui';
import '../books/party/register-vendor';
import { REMINDER_MODAL, ReminderModal, refreshReminderText } from '../statements/unpaid/reminder-modal';
import { keepSuggestionsReady } from './history/prepare';

export const smartInput: Feature = {
  name: 'smartinput',
  layers: [ReminderModal],
  wrap() {
    bindEventAutomatics();
    bindStudioAutomatics();
    profileChanged.on(() => void (isModalOpen(REMINDER_MODAL) && refreshReminderText()));
    userChanged.on(() => void (hasFinancePermission() || closeModal(REMINDER_MODAL)));
    workspaceChanged.on(() => closeModal(REMINDER_MODAL));
  },
  start: [keepSuggestionsReady],
};
