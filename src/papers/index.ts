/*
 * Ties the open quote to three signals: a saved supplier form builds it again, a row change from a
 * remote source has its price checked, and a user change closes it once the finance right is gone.
 */
import { rowsChanged, userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/user/rights';
import { supplierFormSaved } from '../profile/supplier-form';
import type { Feature } from '../shell/feature';
import { closeInAppPrintableViewer } from '../ui';
import './event-outputs';
import { quoteInViewer, rebuildShownQuote, tellOfChangedPrice } from './print';

/** The viewer floats, so the right can end while it shows a document's prices. */
function closeShownQuote(): void {
  if (quoteInViewer()) closeInAppPrintableViewer();
}

export const papers: Feature = {
  name: 'papers',
  wrap() {
    supplierFormSaved.on(rebuildShownQuote);
    rowsChanged.on(({ source }) => void (source === 'remote' && tellOfChangedPrice()));
    userChanged.on(() => void (hasFinancePermission() || closeShownQuote()));
  },
};
