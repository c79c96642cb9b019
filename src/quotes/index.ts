import { eventDraft } from '../calendar/event-modal/draft';
import { cloudReloaded, rowsChanged, userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { findRow } from '../core/rows';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import type { Feature } from '../shell/feature';
import { closeInAppPrintableViewer, drawStampPreview, viewerActions } from '../ui';
import '../papers/event-outputs';
import { SUPPLIER_MEMO_SCOPE, supplierMemos } from '../books/profile';
import { isQuoteShown, rebuildShownQuote } from '../papers/print';
import { generateAutoStampDataUrl } from '../profile/seal';
import { SupplierCard } from '../profile/settings-card';
import { openQuoteSupplierModal, supplierFormSaved } from '../profile/supplier-form';
import { SupplierModal } from '../profile/supplier-modal';
import { syncQuoteSupplierConfigWithCloud } from '../profile/sync';

/** The viewer floats, so the user or the workspace can change while it shows a document's prices. */
function closeShownQuote(): void {
  if (isQuoteShown()) closeInAppPrintableViewer();
}

export const quotes: Feature = {
  name: 'quotes',
  layers: [SupplierModal],
  settings: [{ order: 30, Card: SupplierCard }],
  wrap() {
    drawStampPreview.fill(generateAutoStampDataUrl);
    viewerActions.editSupplier.fill(openQuoteSupplierModal);

    // Only a full reload tells that the workspace has no profile yet, so that this device may give it one.
    cloudReloaded.on(() => syncQuoteSupplierConfigWithCloud());
    // A profile holds pictures, so it isn't read again with every chat message.
    const mayBeProfile = (id: string) =>
      (findRow('cal_memos', id)?.scope ?? SUPPLIER_MEMO_SCOPE) === SUPPLIER_MEMO_SCOPE;
    rowsChanged.on(({ table, ids, source }) => {
      if (table !== 'cal_memos' || source !== 'remote' || !supplierMemos().length) return;
      if (!ids || ids.some(mayBeProfile)) syncQuoteSupplierConfigWithCloud();
    });

    supplierFormSaved.on(({ before, after }) => {
      // The open event follows a new default, but keeps its own terms when only, say, the logo was changed.
      if (after.defaultTheme !== before.defaultTheme) eventDraft.set({ theme: after.defaultTheme });
      if (after.defaultVatMode !== before.defaultVatMode) eventDraft.set({ vatMode: after.defaultVatMode });
      return rebuildShownQuote();
    });
    userChanged.on(() => void (hasFinancePermission() || closeShownQuote()));
  },
  start: [() => onWorkspaceSwitch(closeShownQuote)],
};
