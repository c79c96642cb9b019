/*
 * Connects the output code to the shell: two floating layers, and handlers for the viewer's three
 * actions. Once wrapped, it also listens for a change of user and closes what is open if the new
 * user has no finance permission.
 */
import { userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/user/rights';
import type { Feature } from '../shell/feature';
import { closeInAppPrintableViewer, shownDocument, viewerActions } from '../ui';
import { DragCardLayer } from './drag-card';
import { closeMobileKakaoShareSheet, dragCard } from './handover';
import { downloadCurrentInAppViewerPdf } from './pdf';
import { shareCurrentInAppViewerImage } from './share-image';
import { shareCurrentInAppViewerPdf } from './share-pdf';
import { ShareSheetLayer } from './share-sheet';

/** The viewer and the drag card float, so they would outlast the right to see what they hold. */
function closeOutputs(): void {
  // A viewer whose document shows no money may stay; the card and the sheet close whatever they
  // hold.
  if (shownDocument.get()?.showsMoney) closeInAppPrintableViewer();
  dragCard.set(null);
  closeMobileKakaoShareSheet();
}

export const output: Feature = {
  name: 'output',
  layers: [DragCardLayer, ShareSheetLayer],
  wrap() {
    viewerActions.sharePdf.fill(shareCurrentInAppViewerPdf);
    viewerActions.shareImage.fill(shareCurrentInAppViewerImage);
    viewerActions.downloadPdf.fill(downloadCurrentInAppViewerPdf);
    userChanged.on(() => void (hasFinancePermission() || closeOutputs()));
  },
};
