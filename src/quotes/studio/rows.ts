/** The commands of the studio's item rows. */

import { getQuotePresets, presetItemName } from '../../books/quotes/presets';
import { type ItemField, newQuoteItem, rowsInVatMode, withItemField } from '../../books/quotes/rows';
import { saysUnread } from '../../books/quotes/talk';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { QuoteItem, VatMode } from '../../core/types';
import { focusItemRow, mayClearRows } from '../../smartinput/lists/item-rows';
import { takePastedTable } from '../../smartinput/lists/pasted-table';
import { mayEnterMemo } from '../../smartinput/lists/printed-memo';
import { copiedText } from '../../ui';
import { getQsmValidItems, studioDraft } from './draft';

const items = () => studioDraft.get().items;

/** The studio always shows a row to type into. */
export const setStudioItems = (rows: QuoteItem[]) =>
  studioDraft.set({ items: rows.length ? rows : [newQuoteItem()] });

/** For a caller that has changed `qsmItems` in place, which the form can't notice. */
const renderQsmItemsUI = command('renderQsmItemsUI', (): void =>
  setStudioItems(items().map((item) => ({ ...item }))),
);
command('updateQsmTotalSummaryUI', () => renderQsmItemsUI());

export const addQsmItemRow = command(
  'addQsmItemRow',
  (...[name, qty, ...rest]: Parameters<typeof newQuoteItem>): void => {
    setStudioItems([...items(), newQuoteItem(name, Number(qty) || 1, ...rest)]);
    focusItemRow('qsm', items().length - 1, !!name);
  },
);

export const updateQsmItemField = command(
  'updateQsmItemField',
  (index: number, field: ItemField, value: string | number): void => {
    const item = items()[index];
    if (item) setStudioItems(items().with(index, withItemField(item, field, value)));
  },
);

export const removeQsmItemRow = command('removeQsmItemRow', (index: number): void =>
  setStudioItems(items().filter((_, at) => at !== index)),
);

export const clearQsmItems = command('clearQsmItems', async (): Promise<void> => {
  if (!(await mayClearRows(items()))) return;
  studioDraft.set({ items: [newQuoteItem()], leftOut: [] });
  showToast('🗑️ 품목 입력란을 초기화했습니다.', 'info');
});

/** The user's own choice: prices that were typed stay as they are, and are read under the new mode. */
export function chooseStudioVatMode(vatMode: VatMode): void {
  studioDraft.set({ vatMode, userManualVat: true, items: rowsInVatMode(items(), vatMode) });
}

const getActiveQsmPresets = command('getActiveQsmPresets', () => getQuotePresets());

export const triggerQsmPreset = command('triggerQsmPreset', (index: number) => {
  const preset = getActiveQsmPresets()[index];
  if (!preset) return;
  const [name, unitPrice] = [presetItemName(preset), Number(preset.price) || ('' as const)];
  const [only, ...others] = items();
  if (!only || others.length || only.name || only.unitPrice) return addQsmItemRow(name, 1, unitPrice);
  setStudioItems([{ ...only, name, unitPrice }]);
  focusItemRow('qsm', 0, true);
});

const VAT_ADDED = ' 부가세가 따로 적힌 표라 단가에 부가세를 넣었습니다.';

/** Returns the number of item rows in the text. */
export const appendPastedCells = (text: string): number =>
  takePastedTable(text, studioDraft.get().vatMode, ({ rows, leftOut, takesVat }) => {
    studioDraft.set({
      items: [...getQsmValidItems(), ...rows],
      leftOut: [...studioDraft.get().leftOut, ...leftOut],
    });
    showToast(
      `📊 엑셀 복사 품목 ${rows.length}건이 스튜디오 산출표에 자동 입력되었습니다!${takesVat ? VAT_ADDED : ''}`,
      'success',
    );
  });

async function addToMemo(text: string, separator: string): Promise<void> {
  if (!(await mayEnterMemo(text))) return;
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
  if (appendPastedCells(studioDraft.get().memo)) studioDraft.set({ memo: notes });
}

export const pasteExcelIntoQsmStudio = command('pasteExcelIntoQsmStudio', async (): Promise<void> => {
  const text = await copiedText();
  if (text === undefined) return showToast('클립보드 읽기 권한을 확인해 주세요.', 'warn');
  if (!text.trim()) return showToast('엑셀에서 표 영역을 복사(Ctrl+C)한 뒤 다시 눌러주세요.', 'warn');
  if (appendPastedCells(text) || tookUnreadTable(text)) return;
  await addToMemo(text, ' / ');
});
