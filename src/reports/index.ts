import { userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import { supplierFormSaved } from '../profile/supplier-form';
import type { Feature } from '../shell/feature';
import { closeModal } from '../ui';
import { shareMonthlyCalendarKakaoPdf } from './calendar/sheet';
import { rebuildShownReport } from './dispatch';
import { PRINT_MODAL_ID } from './modal/commands';
import { PrintModal } from './modal/print-modal';
import { printForm } from './options';

function forgetWorkspace(): void {
  closeModal(PRINT_MODAL_ID);
  printForm.reset();
}

export const reports: Feature = {
  name: 'reports',
  layers: [PrintModal],
  menu: { calendar_pdf: () => shareMonthlyCalendarKakaoPdf() },
  wrap() {
    supplierFormSaved.on(rebuildShownReport);
    userChanged.on(() => void (hasFinancePermission() || closeModal(PRINT_MODAL_ID)));
  },
  start: [() => onWorkspaceSwitch(forgetWorkspace)],
};
