/** The way from a screen to the capture of a paper document. A button whose slot is empty is not shown. */
import { slot } from '../core/slot';
import type { QuoteAttachment } from '../core/types';

export interface CaptureRequest {
  /** The screen that asks. It decides on the kind of document and on where a result can go. */
  source: 'purchase_ledger' | 'event' | 'event_quote' | 'settlement' | 'qsm' | 'psm' | 'psm_sales' | 'giro';
  /** What the screen knows already. */
  party?: string;
  giroCategory?: string;
  /** A picture to read at once. */
  picture?: QuoteAttachment;
}

export const captureDocument = slot<(request: CaptureRequest) => unknown>('openOcrReceiptModal');
