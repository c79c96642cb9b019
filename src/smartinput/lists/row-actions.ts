/** What is done to the item rows of a quote, in whichever of its two forms it is written. */

import { lacksPrice, toLine } from '../../books/documents/totals';
import { type ItemField, isFilledItem, newQuoteItem, withItemField } from '../../books/quotes/rows';
import type { QuoteItem } from '../../core/types';
import { confirmAction } from '../../ui';
import { goToField } from '../../ui/dom/go-to-field';
import { fillRow, type ItemChoice, inRow, itemFormOf } from './item-forms';
import { takePastedTable } from './pasted-table';
import type { ItemEditor, QuoteEditor } from './quote-editor';

/** Where the rows lie on the page, and what the classes of their fields begin with. */
export const ROWS_OF = {
  evt: { listId: 'evt-quote-items-list', prefix: 'q' },
  qsm: { listId: 'qsm-items-list', prefix: 'qsm' },
};

/** Puts the cursor into a row that was just added or filled, once it is drawn: at its price if it has a name. */
export function focusItemRow(editor: ItemEditor, index: number, hasName: boolean): void {
  setTimeout(() => {
    const row = document.getElementById(ROWS_OF[editor].listId)?.children[index] as HTMLElement | undefined;
    if (!row) return;
    // A list that nobody has asked for would cover the buttons below the row.
    row.dataset['opening'] = '';
    goToField(row.querySelector<HTMLElement>(hasName ? '.item-price' : '.item-name'));
    delete row.dataset['opening'];
  });
}

/** The next price is entered in the first row without one. */
export function focusUnpricedRow({ key, get }: QuoteEditor): void {
  const { items, vatMode } = get();
  const at = Math.max(
    0,
    items.findIndex((item) => lacksPrice(toLine(item, vatMode))),
  );
  focusItemRow(key, at, Boolean(items[at]?.name));
}

/** A single row is deleted by its own button, which asks nothing either. */
export async function mayClearRows(rows: readonly QuoteItem[]): Promise<boolean> {
  const { length } = rows.filter(isFilledItem);
  const text = `입력한 품목 ${length}줄을 모두 지울까요?`;
  return length < 2 || confirmAction({ text, danger: true, confirmLabel: '모두 지우기' });
}

export function rowActions({ key, get, patch }: QuoteEditor) {
  const setItems = (items: QuoteItem[]) => patch({ items });
  return {
    add(...fields: Parameters<typeof newQuoteItem>): void {
      const item = newQuoteItem(...fields);
      setItems([...get().items, item]);
      focusItemRow(key, get().items.length - 1, !!item.name);
    },
    change(index: number, field: ItemField, value: string | number): void {
      const { items } = get();
      if (items[index]) setItems(items.with(index, withItemField(items[index], field, value)));
    },
    remove: (index: number): void => setItems(get().items.filter((_, at) => at !== index)),
    /** Takes an item of the list into a row that has its name already. */
    pick(index: number, choice: ItemChoice): void {
      const row = get().items[index];
      if (!row) return;
      const { listId, prefix } = ROWS_OF[key];
      fillRow(
        choice,
        ({ unitPrice, ...fields }) => {
          const priced = unitPrice ? withItemField(row, 'unitPrice', unitPrice) : row;
          const rows = get().items.with(index, { ...priced, ...fields });
          itemFormOf(key).takeRows!(rows, fields.name, Boolean(unitPrice));
        },
        inRow(`#${listId}`, index, prefix),
      );
    },
    /** For a caller that has changed the rows in place, which the form can't notice. */
    renew: (): void => setItems(get().items.map((item) => ({ ...item }))),
    /** Appends the rows of cells that were copied in a spreadsheet, and returns their number. */
    paste: (text: string, say?: (rows: number, takesVat: boolean) => void): number =>
      takePastedTable(text, get().vatMode, ({ rows, leftOut, takesVat }) => {
        const { items, leftOut: before } = get();
        patch({ items: [...items.filter(isFilledItem), ...rows], leftOut: [...before, ...leftOut] });
        say?.(rows.length, takesVat);
      }),
  };
}
