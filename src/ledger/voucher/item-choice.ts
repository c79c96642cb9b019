/** The voucher's rows as a form of the item lists: what a chosen item writes into them. */

import { BLANK_ROW } from '../../books/documents/item-rows';
import { showToast } from '../../core/toast';
import { pickedToast } from '../../core/values/picked-toast';
import {
  BASIS_OF,
  declareItemForm,
  fillRow,
  firstBlank,
  type ItemChoice,
  type ItemForm,
  inRow,
  newRow,
} from '../../smartinput/lists/item-forms';
import { addErpVoucherRow, recalcErpVoucherRow, voucherDraft } from './draft';

/**
 * Read afresh from the draft on each call, so a list gets the party and VAT mode of the moment.
 */
function context(): ReturnType<ItemForm['context']> {
  const { party, vatMode, direction } = voucherDraft.get();
  return {
    party: party.trim(),
    basis: BASIS_OF[vatMode],
    isPurchase: direction === 'purchase',
  };
}

const sayAdded = pickedToast(showToast, (count) => `⚡ 품목 ${count}건이 전표에 추가되었습니다!`);

declareItemForm('erp_item', { draft: voucherDraft, context });

declareItemForm('erp_voucher', {
  draft: voucherDraft,
  context,
  addItem(item) {
    const { unitPrice = '', supplyPrice } = newRow({ item }, context().basis);
    // Makes sure there is a blank row to fill; firstBlank is below 0 when none is left.
    if (firstBlank(voucherDraft.get().items) < 0) addErpVoucherRow(BLANK_ROW);
    const fields = { ...BLANK_ROW, name: item.name, spec: item.spec, unitPrice, supplyPrice };
    // The row is looked up again because it may have just been added. With a price the amounts
    // follow from unitPrice, without one from qty.
    recalcErpVoucherRow(firstBlank(voucherDraft.get().items), unitPrice ? 'unitPrice' : 'qty', fields);
    sayAdded(`⚡ [${item.name}] 내역이 전표 품목에 추가되었습니다!`);
  },
});

/**
 * Writes a list's choice into one given row, where addItem looks for a blank one.
 */
export const pickForVoucherRow = (index: number, choice: ItemChoice) =>
  fillRow(
    choice,
    (fields) => recalcErpVoucherRow(index, fields.unitPrice ? 'unitPrice' : 'qty', fields),
    inRow('#erp-v-items-tbody', index, 'erp-v'),
  );
