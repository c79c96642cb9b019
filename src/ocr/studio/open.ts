/** Opening, clearing and leaving the studio. */
import { ensureWorkspaceOcrGeminiKeyLoaded } from '../../ai-engine/api';
import { ocrAiGuideManualState } from '../../ai-engine/keys/guide';
import { isImageAttachment } from '../../books/attachment';
import type { CaptureRequest } from '../../books/capture';
import { toGiroCategory } from '../../books/documents/giro-categories';
import { eventDraft } from '../../calendar/event-modal/draft';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { requireFinance } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { closeModal, followToday, isModalOpen, showModal } from '../../ui';
import { engines } from '../engines';
import { readStoredPicture } from '../read';
import { endScan } from '../scan';
import { onOcrVendorInput, setOcrDocMode } from './fill';
import { isEmptyResult } from './form';
import { forgetDocument, MODE_OF, OCR_MODAL, ocrDraft, readForm, servesOpenEvent, studio } from './state';

export const OCR_PURPOSE = '거래명세서·영수증 사진 OCR 매입 자동정리';

/** An empty form still shows the day on which it was emptied. */
function needsDate(): boolean {
  // The rows can't block this by merely existing: the blank row has quantity 1 but neither name
  // nor price, so readForm drops it. A vendor, a total or one real row does block it, and so does
  // a date that the user set.
  return ocrDraft.originOf('date') !== 'user' && !studio.get().image && isEmptyResult(readForm());
}

followToday(ocrDraft, 'date', needsDate);

/** The picture that the request names; else, for an open event, the first one that is attached to its quote. */
function pictureFor(request: CaptureRequest) {
  if (request.picture) return request.picture;
  // A picture already in the studio wins over the event's attachment, so reopening doesn't replace
  // a document in progress.
  return servesOpenEvent(request) && !studio.get().image
    ? eventDraft.get().quoteFiles.find(isImageAttachment)
    : undefined;
}

export const openOcrReceiptModal = command(
  'openOcrReceiptModal',
  (request: CaptureRequest = { source: 'purchase_ledger' }): void => {
    // Nothing in the studio changes until this passes; the callback repeats the opening with the
    // same request.
    if (!requireFinance(OCR_PURPOSE, () => openOcrReceiptModal(request))) return;
    const { source, party, giroCategory } = request;
    // Clearing a document later falls back to the mode that this source implies: 'psm_sales' gives
    // 'sales', a source that names no side gives 'purchase' unless it serves the open event.
    studio.patch({ source });
    if (!ocrDraft.get().date || needsDate()) {
      const eventDay = isModalOpen('event-modal') ? eventDraft.get().startDate : '';
      ocrDraft.set({ date: eventDay || today() }, 'opening');
    }
    const named = MODE_OF[source];
    // For 'event' with its modal open this is 'sales'; a source that implies nothing keeps the
    // current mode.
    const present = servesOpenEvent(request) ? 'sales' : studio.get().mode;
    // A button that names the side is the user's choice of it.
    setOcrDocMode(named ?? present, named ? 'user' : 'opener');
    if (giroCategory) ocrDraft.set({ giroCategory: toGiroCategory(giroCategory) }, 'opening');
    if (party) {
      ocrDraft.set({ vendorName: party });
      onOcrVendorInput(party);
    }
    ocrAiGuideManualState.set('');
    showModal(OCR_MODAL);
    void ensureWorkspaceOcrGeminiKeyLoaded();
    engines.warmUp();
    const picture = pictureFor(request);
    if (!picture?.dataUrl) return;
    if (request.picture) forgetDocument();
    // This has to follow forgetDocument, which empties attachmentId.
    studio.patch({ attachmentId: picture.id });
    void readStoredPicture(picture.dataUrl);
  },
);

/**
 * Choices that outlast a document, such as giroCategory and savesClient, survive the reset.
 */
export const resetOcrStudioForm = command('resetOcrStudioForm', (silent = false): void => {
  endScan();
  forgetDocument();
  if (!silent)
    showToast(
      '🗑️ 판독된 거래명세표 사진과 입력 칸을 모두 비웠습니다. 새 명세표를 촬영하거나 선택해 주세요.',
      'info',
    );
});

/** After the document has been saved or taken over. */
export function closeStudio(): void {
  // The studio's state outlives the modal, so closing alone would show the finished document again
  // at the next opening.
  resetOcrStudioForm(true);
  closeModal(OCR_MODAL);
}
