/** Both forms in which a quote is written, by their keys, and the places where other features add to the studio. */

import { eventQuote } from '../calendar/quote-panel/quote-draft';
import type { ItemEditor, QuoteEditor } from '../smartinput/lists/quote-editor';
import { studioQuote } from './studio/rows';

export const quoteEditors: Record<ItemEditor, QuoteEditor> = { evt: eventQuote, qsm: studioQuote };

declare module '../shell/feature' {
  interface Regions {
    /** Below the studio's rows, among what fills them. */
    'studio-form': object;
    /** Above the studio, and in the header of its modal. */
    'quote-centre': object;
    'quote-centre-header': object;
  }
}
