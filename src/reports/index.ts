import { userChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { onWorkspaceSwitch } from '../core/workspace-switch';
import { DragCardLayer } from '../output/drag-card';
import { closeMobileKakaoShareSheet, dragCard } from '../output/handover';
import { downloadCurrentInAppViewerPdf } from '../output/pdf';
import { shareCurrentInAppViewerImage } from '../output/share-image';
import { shareCurrentInAppViewerPdf } from '../output/share-pdf';
import { ShareSheetLayer } from '../output/share-sheet';
import { supplierFormSaved } from '../profile/supplier-form';
import type { Feature } from '../shell/feature';
import { closeInAppPrintableViewer, closeModal, shownDocument, viewerActions } from '../ui';
import { shareMonthlyCalendarKakaoPdf } from './calendar/sheet';
import { rebuildShownReport } from './dispatch';
import { PRINT_MODAL_ID } from './modal/commands';
import { PrintModal } from './modal/print-modal';
import { printForm } from './options';

/** The viewer and the drag card float, so they would outlast the user or the firm whose figures they hold. */
function closeReports(): void {
  closeModal(PRINT_MODAL_ID);
  if (shownDocument.get()?.showsMoney) closeInAppPrintableViewer();
  dragCard.set(null);
  closeMobileKakaoShareSheet();
}

function forgetWorkspace(): void {
  closeReports();
  printForm.reset();
}

export const reports: Feature = {
  name: 'reports',
  layers: [PrintModal, DragCardLayer, ShareSheetLayer],
  menu: { calendar_pdf: () => shareMonthlyCalendarKakaoPdf() },
  wrap() {
    viewerActions.sharePdf.fill(shareCurrentInAppViewerPdf);
    viewerActions.shareImage.fill(shareCurrentInAppViewerImage);
    viewerActions.downloadPdf.fill(downloadCurrentInAppViewerPdf);
    supplierFormSaved.on(rebuildShownReport);
    userChanged.on(() => void (hasFinancePermission() || closeReports()));
  },
  start: [() => onWorkspaceSwitch(forgetWorkspace)],
};
