/**
 * The two forms in which a quote is written, the event modal's (`evt`) and the studio's (`qsm`), behind one
 * interface, and the places where other features add to them.
 */

import { newQuoteItem } from '../books/quotes/rows';
import { eventDraft } from '../calendar/event-modal/draft';
import type { QuoteItem, VatMode } from '../core/types';
import type { Draft } from '../ui/forms/draft';
import type { Observable } from '../ui/observable';
import { studioDraft } from './studio/draft';

export type ItemEditor = 'evt' | 'qsm';

export interface WrittenQuote {
  client: string;
  title: string;
  vatMode: VatMode;
  /** Replace a row that changes (`withItemField`): one that is changed in place isn't redrawn. */
  items: QuoteItem[];
}

/** Follow it with `useObservable(editor)`; `patch` counts as the user's own entry. */
export interface QuoteEditor extends Pick<Observable<WrittenQuote>, 'get' | 'on' | 'patch'> {
  key: ItemEditor;
}

const FIELDS = ['client', 'title', 'vatMode', 'items'] as const;

function editorOf<T extends object>(
  key: ItemEditor,
  draft: Draft<T>,
  read: (form: T) => WrittenQuote,
  patch: QuoteEditor['patch'],
): QuoteEditor {
  let latest = read(draft.get());
  return {
    key,
    get() {
      const quote = read(draft.get());
      // The same record as long as nothing in it has changed, so that its followers aren't redrawn.
      if (FIELDS.some((field) => quote[field] !== latest[field])) latest = quote;
      return latest;
    },
    on: (listener) => draft.on(() => listener(quoteEditors[key].get())),
    patch,
  };
}

export const quoteEditors: Record<ItemEditor, QuoteEditor> = {
  evt: editorOf(
    'evt',
    eventDraft,
    ({ client, title, vatMode, quoteItems }) => ({ client, title, vatMode, items: quoteItems }),
    ({ items, ...fields }) => eventDraft.set({ ...fields, ...(items && { quoteItems: items }) }),
  ),
  qsm: editorOf(
    'qsm',
    studioDraft,
    ({ client, title, vatMode, items }) => ({ client, title, vatMode, items }),
    // The studio always shows a row to type into.
    (fields) => studioDraft.set(fields.items?.length === 0 ? { ...fields, items: [newQuoteItem()] } : fields),
  ),
};

declare module '../shell/feature' {
  interface Regions {
    /** Under each item row. Redrawn when its item changes. */
    'quote-item': { editor: QuoteEditor; index: number; item: QuoteItem };
    /** Right under the item rows. */
    'quote-items': { editor: QuoteEditor };
    /** After the whole quote: what helps to write it. */
    'quote-help': { editor: QuoteEditor };
    /** At the top of the studio's form. */
    'studio-form': object;
    /** Above the studio, and in the header of its modal. */
    'quote-centre': object;
    'quote-centre-header': object;
  }
}
