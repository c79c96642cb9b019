import { userChanged, workspaceChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { profileChanged } from '../quotes/profile/sync';
import type { Feature } from '../shell/feature';
import { closeModal, isModalOpen } from '../ui';
import { bindEventAutomatics } from './automatics/event-form';
import { bindStudioAutomatics } from './automatics/studio-form';
import '../books/party/register-vendor';
import { keepSuggestionsReady } from './history/prepare';
import { REMINDER_MODAL, ReminderModal, refreshReminderText } from './unpaid/reminder-modal';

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
