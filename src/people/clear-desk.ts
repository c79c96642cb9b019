/** What the last firm or the last user had open and half-typed in this window is none of the next one's business. */
import { userChanged } from '../core/app-events';
import { emitter } from '../core/emitter';
import { hasFinancePermission } from '../core/rights';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import { closeModal, openModals } from '../ui';

/** For what isn't in a modal: a draft in a panel or on the calendar's page. */
export const deskCleared = emitter();

/** It belongs to a script of its own, which the page's list of modals doesn't know. */
const closeBillStudio = () => closeModal('zodaz-boq-modal');

/** Its prices are the firm's, and follow the finance right. */
export function guardBillStudio(): void {
  userChanged.on(() => void (hasFinancePermission() || closeBillStudio()));
  onWorkspaceSwitch(closeBillStudio);
}

export function clearDesk(): void {
  for (const id of openModals.get()) closeModal(id);
  closeBillStudio();
  deskCleared.emit();
}
