/** What the last firm or the last user had open and half-typed in this window is none of the next one's business. */
import { emitter } from '../core/emitter';
import { closeModal, openModals } from '../ui';

/** For what isn't in a modal: a draft in a panel or on the calendar's page. */
export const deskCleared = emitter();

export function clearDesk(): void {
  for (const id of openModals.get()) closeModal(id);
  // It belongs to a script of its own, which the page's list of modals doesn't know.
  closeModal('zodaz-boq-modal');
  deskCleared.emit();
}
