/** The studio's rows as a form of the item lists: what a chosen item writes into them. */

import { newQuoteItem, withItemField } from '../../books/quotes/rows';
import { showToast } from '../../core/toast';
import { pickedToast } from '../../core/values/picked-toast';
import {
  BASIS_OF,
  declareItemForm,
  fillRow,
  type ItemChoice,
  inRow,
  newRow,
  withRow,
} from '../../smartinput/lists/item-forms';
import { editorOf } from '../../smartinput/lists/quote-editor';
import { studioDraft } from './draft';

/**
 * A write without `items` passes unchanged: only an empty list, not a missing one, gets the blank
 * row.
 */
export const studioQuote = editorOf(
  'qsm',
  studioDraft,
  ({ client, title, vatMode, items, leftOut }) => ({ client, title, vatMode, items, leftOut }),
  // The studio always shows a row to type into.
  (fields) => studioDraft.set(fields.items?.length === 0 ? { ...fields, items: [newQuoteItem()] } : fields),
);

const sayAdded = pickedToast(showToast, (count) => `⚡ 품목 ${count}건이 견적에 추가되었습니다!`);

declareItemForm('qsm', {
  draft: studioDraft,
  context() {
    const { client, vatMode } = studioDraft.get();
    return { party: client.trim(), basis: BASIS_OF[vatMode], isPurchase: false };
  },
  addItem(item) {
    const { items, title, vatMode } = studioDraft.get();
    const row = newRow({ item }, BASIS_OF[vatMode]);
    // The added item names an untitled quote; a title of nothing but spaces counts as none.
    studioDraft.set({ items: withRow(items, row), title: title.trim() || item.name });
    sayAdded(`⚡ [${item.name}] 내역이 견적 품목에 추가되었습니다!`);
  },
});

export function pickForStudioRow(index: number, choice: ItemChoice): void {
  const { items, title } = studioDraft.get();
  const row = items[index];
  // `with` would throw a RangeError for an index past the end.
  if (!row) return;
  fillRow(
    choice,
    ({ unitPrice, ...fields }) => {
      // The price is kept out of `fields`, so the spread can't undo what `withItemField` made of
      // it. A choice priced 0 or without a price leaves the row's own: 1000 stays 1000.
      const priced = unitPrice ? withItemField(row, 'unitPrice', unitPrice) : row;
      const filled = { ...priced, ...fields };
      // Puts a new row into a new array, because a row that is changed in place isn't redrawn.
      studioDraft.set({ items: items.with(index, filled), title: title.trim() || fields.name });
    },
    inRow('#qsm-items-list', index, 'qsm'),
  );
}
