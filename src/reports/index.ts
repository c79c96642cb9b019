import { supplierFormSaved } from '../quotes/profile/supplier-form';
import type { Feature } from '../shell/feature';
import { viewerActions } from '../ui';
import { rebuildShownReport } from './dispatch';
import { DragCardLayer } from './output/drag-card';
import { downloadCurrentInAppViewerPdf } from './output/pdf';
import { shareCurrentInAppViewerImage } from './output/share-image';
import { shareCurrentInAppViewerPdf } from './output/share-pdf';
import { ShareSheetLayer } from './output/share-sheet';

export const reports: Feature = {
  name: 'reports',
  layers: [DragCardLayer, ShareSheetLayer],
  wrap() {
    viewerActions.sharePdf.fill(shareCurrentInAppViewerPdf);
    viewerActions.shareImage.fill(shareCurrentInAppViewerImage);
    viewerActions.downloadPdf.fill(downloadCurrentInAppViewerPdf);
    supplierFormSaved.on(rebuildShownReport);
  },
};
