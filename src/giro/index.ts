import { userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import type { Feature } from '../shell/feature';
import { closeModal, routeModal } from '../ui';
import { openGiroBillManagerModal } from './centre';
import { GIRO_MODAL, giroView, INITIAL_GIRO_VIEW } from './listing';
import { giroDraft, isGiroFormShown } from './quick-entry';
import { GiroCentreModal } from './screen/centre-modal';

function forgetView(): void {
  giroView.set(INITIAL_GIRO_VIEW);
  giroDraft.reset();
  isGiroFormShown.set(false);
}

export const giro: Feature = {
  name: 'giro',
  layers: [GiroCentreModal],
  menu: { giro: (issuer) => openGiroBillManagerModal(issuer) },
  wrap() {
    routeModal(GIRO_MODAL, () => openGiroBillManagerModal());
    userChanged.on(() => void (hasFinancePermission() || closeModal(GIRO_MODAL)));
  },
  start: [() => onWorkspaceSwitch(forgetView)],
};
