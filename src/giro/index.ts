/*
 * Registers the giro centre with the shell: the menu entry passes an issuer on, while the modal's
 * own route opens it without one.
 */
import type { Feature } from '../shell/feature';
import { routeModal } from '../ui';
import { openGiroBillManagerModal } from './centre';
import { GIRO_MODAL } from './listing';
import { GiroCentreModal } from './screen/centre-modal';

export const giro: Feature = {
  name: 'giro',
  layers: [GiroCentreModal],
  moneyModals: [GIRO_MODAL],
  menu: { giro: (issuer) => openGiroBillManagerModal(issuer) },
  wrap: () => routeModal(GIRO_MODAL, () => openGiroBillManagerModal()),
};
