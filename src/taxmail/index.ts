import './taxmail.css';
import './workbook/settlement-export';
import { userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import type { Feature } from '../shell/feature';
import { closeModal } from '../ui';
import { HOMETAX_MODAL } from './hometax/commands';
import { HometaxExportModal } from './hometax/modal';

export const taxMail: Feature = {
  name: 'taxmail',
  layers: [HometaxExportModal],
  wrap() {
    userChanged.on(() => hasFinancePermission() || closeModal(HOMETAX_MODAL));
  },
};
