import { expect, test } from 'vitest';
import { newQuoteItem } from '../../books/quotes/rows';
import { BLANK_FORM, type StudioForm, studioDraft } from './draft';
import { takeColleaguesChanges } from './form-of';

const form = (...rows: [name: string, price: number][]): StudioForm => ({
  ...BLANK_FORM,
  items: rows.map(([name, price]) => newQuoteItem(name, 1, price)),
});

test('a price that a colleague lowered while the studio was open stays lowered, and both new rows are kept', () => {
  studioDraft.reset(form(['간판', 1000]));
  studioDraft.set({ items: form(['간판', 1000], ['고소차', 300]).items });
  takeColleaguesChanges(form(['간판', 900], ['철거', 200]));
  expect(studioDraft.get().items.map(({ name, unitPrice }) => [name, unitPrice])).toEqual([
    ['간판', 900],
    ['고소차', 300],
    ['철거', 200],
  ]);
});
