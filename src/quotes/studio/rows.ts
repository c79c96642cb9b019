/** The studio's item rows: their commands, and what an item that is chosen in the lists writes into them. */

import { getQuotePresets, presetItemName } from '../../books/quotes/presets';
import { newQuoteItem, rowsInVatMode } from '../../books/quotes/rows';
import { saysUnread } from '../../books/quotes/talk';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { QuoteItem, VatMode } from '../../core/types';
import { pickedToast } from '../../core/values/picked-toast';
import { BASIS_OF, declareItemForm, newRow, withRow } from '../../smartinput/lists/item-forms';
import { mayEnterMemo } from '../../smartinput/lists/printed-memo';
import { editorOf } from '../../smartinput/lists/quote-editor';
import { focusItemRow, mayClearRows, rowActions } from '../../smartinput/lists/row-actions';
import { copiedText } from '../../ui';
import { studioDraft } from './draft';

/**
 * Ties the studio's draft to the shared row editor. Adding, changing, removing, renewing and
 * pasting rows come from rowActions and are wrapped as commands, while presets and items chosen in
 * the lists write to the same studioDraft. Clipboard text is tried as a table first and goes to
 * the memo when no rows come out of it. Rows are read from the draft at each use through items(),
 * so no second copy has to be kept in step.
 */
export const studioQuote = editorOf(
  'qsm',
  studioDraft,
  ({ client, title, vatMode, items, leftOut }) => ({ client, title, vatMode, items, leftOut }),
  // The studio always shows a row to type into.
  (fields) => studioDraft.set(fields.items?.length === 0 ? { ...fields, items: [newQuoteItem()] } : fields),
);
const rows = rowActions(studioQuote);
const items = () => studioDraft.get().items;
export const setStudioItems = (items: QuoteItem[]) => studioQuote.patch({ items });

const sayAdded = pickedToast(showToast, (count) => `⚡ 품목 ${count}건이 견적에 추가되었습니다!`);

declareItemForm('qsm', {
  draft: studioDraft,
  context() {
    const { client, vatMode } = studioDraft.get();
    return { party: client.trim(), basis: BASIS_OF[vatMode], isPurchase: false };
  },
  // The title is filled only while it is blank, so the first item names the document and later
  // ones leave it alone.
  addItem(item) {
    const { title, vatMode } = studioDraft.get();
    const row = newRow({ item }, BASIS_OF[vatMode]);
    studioDraft.set({ items: withRow(items(), row), title: title.trim() || item.name });
    sayAdded(`⚡ [${item.name}] 내역이 견적 품목에 추가되었습니다!`);
  },
  takeRows: (items, name) => studioDraft.set({ items, title: studioDraft.get().title.trim() || name }),
});

/**
 * A quantity that is empty, zero or no number becomes 1, while "2.5" is taken as 2.5.
 */
export const addQsmItemRow = command('addQsmItemRow', (name?: string, qty?: number | string, ...rest) =>
  rows.add(name, Number(qty) || 1, ...rest),
);
export const updateQsmItemField = command('updateQsmItemField', rows.change);
export const removeQsmItemRow = command('removeQsmItemRow', rows.remove);
command('renderQsmItemsUI', rows.renew);
command('updateQsmTotalSummaryUI', rows.renew);

export const clearQsmItems = command('clearQsmItems', async (): Promise<void> => {
  if (!(await mayClearRows(items()))) return;
  // Clearing leaves one blank row, and empties leftOut too, so nothing of the old rows stays
  // behind.
  studioDraft.set({ items: [newQuoteItem()], leftOut: [] });
  showToast('🗑️ 품목 입력란을 초기화했습니다.', 'info');
});

/** The user's own choice: prices that were typed stay as they are, and are read under the new mode. */
export function chooseStudioVatMode(vatMode: VatMode): void {
  // Mode and converted rows are set in one step, so the draft never holds the new mode with rows
  // still meant for the old one.
  studioDraft.set({ vatMode, userManualVat: true, items: rowsInVatMode(items(), vatMode) });
}

const getActiveQsmPresets = command('getActiveQsmPresets', () => getQuotePresets());

export const triggerQsmPreset = command('triggerQsmPreset', (index: number) => {
  const preset = getActiveQsmPresets()[index];
  if (!preset) return;
  // A preset without a usable price leaves the field empty instead of writing 0.
  const [name, unitPrice] = [presetItemName(preset), Number(preset.price) || ('' as const)];
  const [only, ...others] = items();
  // The preset fills the existing row only if it is the sole one and has neither name nor price.
  // Otherwise it is added as a new row with quantity 1.
  if (!only || others.length || only.name || only.unitPrice) return addQsmItemRow(name, 1, unitPrice);
  setStudioItems([{ ...only, name, unitPrice }]);
  focusItemRow('qsm', 0, true);
});

const VAT_ADDED = ' 부가세가 따로 적힌 표라 단가에 부가세를 넣었습니다.';

/** Returns the number of item rows in the text. */
export const appendPastedCells = (text: string): number =>
  rows.paste(text, (count, takesVat) =>
    showToast(
      `📊 엑셀 복사 품목 ${count}건이 스튜디오 산출표에 자동 입력되었습니다!${takesVat ? VAT_ADDED : ''}`,
      'success',
    ),
  );

async function addToMemo(text: string, separator: string): Promise<void> {
  if (!(await mayEnterMemo(text))) return;
  // The memo is read after the wait, so what was typed meanwhile is kept. Blank parts drop out:
  // "A" and "B" give "A / B", but an empty memo gives just "B".
  studioDraft.set({ memo: [studioDraft.get().memo.trim(), text.trim()].filter(Boolean).join(separator) });
  showToast('📋 클립보드 텍스트가 특이사항 메모에 입력되었습니다.', 'info');
}

/** In the field of a row, its lines would run into one. */
export function tookUnreadTable(text: string): boolean {
  if (!saysUnread(text)) return false;
  void addToMemo(text, '\n');
  return true;
}

export function moveTableOfMemo(notes: string): void {
  // The memo is replaced only when rows were found in it; with a count of 0 it stays whole.
  if (appendPastedCells(studioDraft.get().memo)) studioDraft.set({ memo: notes });
}

export const pasteExcelIntoQsmStudio = command('pasteExcelIntoQsmStudio', async (): Promise<void> => {
  const text = await copiedText();
  // undefined means the clipboard couldn't be read, which calls for another hint than empty text.
  if (text === undefined) return showToast('클립보드 읽기 권한을 확인해 주세요.', 'warn');
  if (!text.trim()) return showToast('엑셀에서 표 영역을 복사(Ctrl+C)한 뒤 다시 눌러주세요.', 'warn');
  // The order matters: rows first, then a table that couldn't be read, which keeps its line breaks
  // in the memo. Only other text is joined with " / ".
  if (appendPastedCells(text) || tookUnreadTable(text)) return;
  await addToMemo(text, ' / ');
});
