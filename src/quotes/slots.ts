/** What quotes ask of the features that build on them. */
import { slot } from '../core/slot';
import type { QuoteAttachment } from '../core/types';

/** The editor that item rows stand in: the event modal or the studio. */
export type ItemEditor = 'evt' | 'qsm';

/** Draws the price guide of one row, or of all. */
export const refreshQuoteIntelligenceUI = slot<(editor: ItemEditor, index?: number) => void>(
  'refreshQuoteIntelligenceUI',
);

/** Opens the OCR studio for the event modal's quote; given a picture, it reads that one at once. */
export const openOcrReceiptModal =
  slot<(mode: 'event_quote' | 'qsm', picture?: QuoteAttachment) => unknown>('openOcrReceiptModal');
