/** What quotes ask of the features that build on them. */
import { slot } from '../core/slot';
import type { QuoteAttachment } from '../core/types';

/** Opens the OCR studio for the event modal's quote; given a picture, it reads that one at once. */
export const openOcrReceiptModal =
  slot<(mode: 'event_quote' | 'qsm', picture?: QuoteAttachment) => unknown>('openOcrReceiptModal');
