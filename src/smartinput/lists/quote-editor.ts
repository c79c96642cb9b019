/**
 * The two forms in which a quote is written, the event modal's (`evt`) and the studio's (`qsm`), look the same to
 * what other features add to them.
 */

import type { Observable } from '../../core/observable';
import type { QuoteItem, VatMode } from '../../core/types';
import type { Draft } from '../../ui/forms/draft';

export type ItemEditor = 'evt' | 'qsm';

export interface WrittenQuote {
  client: string;
  title: string;
  vatMode: VatMode;
  /** Replace a row that changes (`withItemField`): one that is changed in place isn't redrawn. */
  items: QuoteItem[];
  /** Lines of a pasted table that no row was made of. */
  leftOut: readonly QuoteItem[];
}

/** Follow it with `useObservable(editor)`; `patch` counts as the user's own entry. */
export interface QuoteEditor extends Pick<Observable<WrittenQuote>, 'get' | 'on' | 'patch'> {
  key: ItemEditor;
}

const FIELDS = ['client', 'title', 'vatMode', 'items', 'leftOut'] as const;

export function editorOf<T extends object>(
  key: ItemEditor,
  draft: Draft<T>,
  read: (form: T) => WrittenQuote,
  patch: QuoteEditor['patch'],
): QuoteEditor {
  let latest = read(draft.get());
  function get() {
    const quote = read(draft.get());
    // The same record as long as nothing in it has changed, so that its followers aren't redrawn.
    if (FIELDS.some((field) => quote[field] !== latest[field])) latest = quote;
    return latest;
  }
  return { key, get, on: (listener) => draft.on(() => listener(get())), patch };
}

declare module '../../shell/feature' {
  interface Regions {
    /** Beside each item row, or under it where there is no room. Redrawn when its item changes. */
    'quote-item': { editor: QuoteEditor; index: number; item: QuoteItem };
    /** Right under the item rows. */
    'quote-items': { editor: QuoteEditor };
    /** After the whole quote: what helps to write it. */
    'quote-help': { editor: QuoteEditor };
  }
}
