import { SUPPLIER_MEMO_SCOPE, supplierMemos } from '../books/profile';
import { cloudReloaded, rowsChanged } from '../core/app-events';
import { findRow } from '../core/data/rows';
import type { Feature } from '../shell/feature';
import { drawStampPreview, viewerActions } from '../ui';
import { generateAutoStampDataUrl } from './seal';
import { keepTypedProfile, SupplierCard } from './settings-card';
import { openQuoteSupplierModal } from './supplier-form';
import { SupplierModal } from './supplier-modal';
import { syncQuoteSupplierConfigWithCloud } from './sync';

/** A profile holds pictures, so it isn't read again with every chat message. */
const mayBeProfile = (id: string) =>
  (findRow('cal_memos', id)?.scope ?? SUPPLIER_MEMO_SCOPE) === SUPPLIER_MEMO_SCOPE;

export const profile: Feature = {
  name: 'profile',
  layers: [SupplierModal],
  settings: [{ order: 30, Card: SupplierCard }],
  wrap() {
    drawStampPreview.fill(generateAutoStampDataUrl);
    viewerActions.editSupplier.fill(openQuoteSupplierModal);
    keepTypedProfile();

    // Only a full reload tells that the workspace has no profile yet, so that this device may give it one.
    cloudReloaded.on(() => syncQuoteSupplierConfigWithCloud());
    rowsChanged.on(({ table, ids, source }) => {
      if (table !== 'cal_memos' || source !== 'remote' || !supplierMemos().length) return;
      if (!ids || ids.some(mayBeProfile)) syncQuoteSupplierConfigWithCloud();
    });
  },
};
