/*
 * Runs the merge and title rules on the shared studio draft: `reset` puts in the document as
 * loaded, a later `set` stands for what was changed here, and the function under test compares the
 * two.
 */
import { expect, test } from 'vitest';
import { newQuoteItem } from '../../books/quotes/rows';
import { BLANK_FORM, type StudioForm, studioDraft } from './draft';
import { takeColleaguesChanges, titleThatHolds } from './form-of';

const form = (...rows: [name: string, price: number][]): StudioForm => ({
  ...BLANK_FORM,
  items: rows.map(([name, price]) => newQuoteItem(name, 1, price)),
});

test('a price that a colleague lowered while the studio was open stays lowered, and both new rows are kept', () => {
  studioDraft.reset(form(['간판', 1000]));
  // Once set here, the rows no longer count as loaded, so the colleague's are merged in instead of
  // replacing them whole.
  studioDraft.set({ items: form(['간판', 1000], ['고소차', 300]).items });
  takeColleaguesChanges(form(['간판', 900], ['철거', 200]));
  expect(studioDraft.get().items.map(({ name, unitPrice }) => [name, unitPrice])).toEqual([
    ['간판', 900],
    ['고소차', 300],
    ['철거', 200],
  ]);
});

// Client and rows alone would make '하늘카페 간판', which none of these titles is, so none comes back
// empty.
test.each([
  ['하늘카페', '하늘카페 전면간판 180만+부가세', '하늘카페 전면간판 180만+부가세'],
  ['금강건설', '[시공] 하늘카페 전면간판 180만+부가세', '[시공] 금강건설 전면간판 180만+부가세'],
  ['금강건설', '전면간판 교체', '전면간판 교체'],
])("taken over for %s, the former client's title '%s' becomes '%s'", (client, title, kept) => {
  studioDraft.reset({ ...form(['간판', 1000]), client: '하늘카페', title });
  studioDraft.set({ client });
  expect(titleThatHolds()).toBe(kept);
});
