/*
 * Plugs the capture studio into the app: its modal, its menu entry and its hooks into other
 * features. The menu, the document capture and the modal route all lead to the same opener. Later
 * events act on whatever picture the studio holds at that moment.
 */
import { saveOcrGeminiKeyForWorkspace } from '../ai-engine/keys/guide';
import { captureDocument } from '../books/capture';
import { pictureTurned } from '../images/lightbox';
import type { Feature } from '../shell/feature';
import { routeModal } from '../ui';
import { runOcrOnImageDataUrl } from './read';
import { keepPricedJobsSales } from './save/apply';
import { OcrStudioModal } from './screen/studio-modal';
import { openOcrReceiptModal } from './studio/open';
import { OCR_MODAL, studio } from './studio/state';

export const ocr: Feature = {
  name: 'ocr',
  layers: [OcrStudioModal],
  moneyModals: [OCR_MODAL],
  menu: { ocr: () => openOcrReceiptModal() },
  wrap() {
    captureDocument.fill(openOcrReceiptModal);
    routeModal(OCR_MODAL, () => openOcrReceiptModal());
    keepPricedJobsSales();
    pictureTurned.on(({ source, turned }) => {
      if (studio.get().image === source) studio.patch({ image: turned });
    });
    saveOcrGeminiKeyForWorkspace.wrap('read-again', async (inner) => {
      // Saving comes first, so that the reading finds the new key.
      const isSaved = await inner();
      const { image } = studio.get();
      if (isSaved && image) await runOcrOnImageDataUrl(image);
      return isSaved;
    });
  },
};
