import { userChanged, workspaceChanged } from '../core/app-events';
import { hasFinancePermission } from '../core/rights';
import { state } from '../core/state';
import { supplierFormSaved } from '../quotes/profile/supplier-form';
import type { Feature } from '../shell/feature';
import { closeInAppPrintableViewer, closeModal, viewerActions } from '../ui';
import { shareMonthlyCalendarKakaoPdf } from './calendar/sheet';
import { isReportShown, rebuildShownReport } from './dispatch';
import { PRINT_MODAL_ID } from './modal/commands';
import { PrintModal } from './modal/print-modal';
import { printForm } from './options';
import { DragCardLayer } from './output/drag-card';
import { downloadCurrentInAppViewerPdf } from './output/pdf';
import { shareCurrentInAppViewerImage } from './output/share-image';
import { shareCurrentInAppViewerPdf } from './output/share-pdf';
import { ShareSheetLayer } from './output/share-sheet';
import { restoreQuickDocType } from './quick-share';

function closeReports(): void {
  closeModal(PRINT_MODAL_ID);
  if (isReportShown()) closeInAppPrintableViewer();
}

let shownWorkspace = state.workspaceId;

function forgetOtherWorkspace(): void {
  if (shownWorkspace === state.workspaceId) return;
  shownWorkspace = state.workspaceId;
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
    workspaceChanged.on(forgetOtherWorkspace);
  },
  start: [forgetOtherWorkspace, restoreQuickDocType],
};
