import { userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/user/rights';
import type { Feature } from '../shell/feature';
import { closeModal, routeModal } from '../ui';
import { openGiroBillManagerModal } from './centre';
import { GIRO_MODAL } from './listing';
import { GiroCentreModal } from './screen/centre-modal';

export const giro: Feature = {
  name: 'giro',
  layers: [GiroCentreModal],
  menu: { giro: (issuer) => openGiroBillManagerModal(issuer) },
  wrap() {
    routeModal(GIRO_MODAL, () => openGiroBillManagerModal());
    userChanged.on(() => void (hasFinancePermission() || closeModal(GIRO_MODAL)));
  },
};
