/*
 * Draws the voucher's items as an editable table over voucherDraft, which holds the rows; the
 * table keeps none itself. Cells write back by row index: texts as they are, amounts through
 * recalcErpVoucherRow, which is told the edited field so that the others can follow. Items from
 * the lists have two ways in, a pick into a given row or addItem into the first blank one, and the
 * declared forms supply party, price basis and ledger side. Pasted tables go to pasteRows, and
 * RowsLeftOut stands below the table.
 */
import type { RowAmountField, VoucherItemRow } from '../../books/documents/item-rows';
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
import { ClientChips, ItemInput } from '../../smartinput/lists/item-list';
import {
  EmptyState,
  goToNextCell,
  MoneyInput,
  NumberInput,
  Section,
  SmallButton,
  TextInput,
  useObservable,
} from '../../ui';
import {
  addErpVoucherBlankRow,
  addErpVoucherRow,
  recalcErpVoucherRow,
  removeErpVoucherRow,
  setErpVoucherRowText,
  voucherDraft,
} from './draft';
import { openErpItemPopup } from './item-popup';
import { pasteRows, RowsLeftOut } from './pasted-rows';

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
    // With three filled rows firstBlank is below 0, a blank row is added, and the second lookup
    // finds it.
    if (firstBlank(voucherDraft.get().items) < 0) addErpVoucherRow(BLANK_ROW);
    // BLANK_ROW goes first so that nothing from the row's earlier state remains beside the new
    // item.
    const fields = { ...BLANK_ROW, name: item.name, spec: item.spec, unitPrice, supplyPrice };
    recalcErpVoucherRow(firstBlank(voucherDraft.get().items), unitPrice ? 'unitPrice' : 'qty', fields);
    sayAdded(`⚡ [${item.name}] 내역이 전표 품목에 추가되었습니다!`);
  },
});

/**
 * The selector is the id that ItemTable gives its tbody; the two have to match.
 */
const pickForVoucherRow = (index: number, choice: ItemChoice) =>
  fillRow(
    choice,
    (fields) => recalcErpVoucherRow(index, fields.unitPrice ? 'unitPrice' : 'qty', fields),
    inRow('#erp-v-items-tbody', index, 'erp-v'),
  );

/**
 * The key order is the column order, and the cells in ItemRow must follow it. With number and
 * remove these make the ten columns that the empty row spans.
 */
const HEADINGS = {
  name: '품목명 *',
  spec: '규격',
  qty: '수량',
  unitPrice: '단가',
  supply: '금액(공급가)',
  tax: '세액',
  total: '합계 (역산입력)',
  note: '참고사항',
};

function ItemRow({ row, index }: { row: VoucherItemRow; index: number }) {
  const cell = (field: keyof typeof HEADINGS) => ({ 'data-field': field, 'data-label': HEADINGS[field] });
  const text = (field: 'name' | 'spec' | 'note') => ({
    'aria-label': HEADINGS[field],
    value: row[field],
    onChange: (value: string) => setErpVoucherRowText(index, { [field]: value }),
  });
  // Price, supply and total may go below zero in any row, tax only in a deduction row, and the
  // quantity in none. Where the condition fails, false is spread, which adds no prop.
  const amount = (field: RowAmountField) => ({
    'aria-label': HEADINGS[field],
    // A discount is a line of its own, below zero.
    ...(field !== 'qty' && (field !== 'tax' || row.isDeduction) && { allowNegative: true }),
    value: row[field],
    onChange: (value: number | '') => recalcErpVoucherRow(index, field, { [field]: value }),
  });
  return (
    <tr>
      <td data-field="number">{index + 1}</td>
      <td {...cell('name')}>
        <ItemInput
          mode="erp_voucher"
          onPick={(choice) => pickForVoucherRow(index, choice)}
          class="erp-v-inp-name"
          placeholder="품목명 (초성검색 지원)"
          {...text('name')}
        />
      </td>
      <td {...cell('spec')}>
        <TextInput placeholder="1식" {...text('spec')} />
      </td>
      <td {...cell('qty')}>
        <NumberInput class="erp-v-inp-qty" placeholder="1" {...amount('qty')} />
      </td>
      <td {...cell('unitPrice')}>
        <MoneyInput keepEmpty class="erp-v-inp-price" placeholder="공란가능" {...amount('unitPrice')} />
      </td>
      {(['supply', 'tax', 'total'] as const).map((field) => (
        <td key={field} {...cell(field)}>
          <MoneyInput {...amount(field)} />
        </td>
      ))}
      <td {...cell('note')}>
        <TextInput placeholder="참고사항" {...text('note')} />
      </td>
      <td data-field="remove">
        <SmallButton icon="✕" title="이 줄 삭제" onClick={() => removeErpVoucherRow(index)} />
      </td>
    </tr>
  );
}

/**
 * join() without an argument sets commas, so this is one selector list that matches the input of
 * any of the three cells.
 */
const LAST_CELLS = ['unitPrice', 'total', 'note'].map((field) => `[data-field="${field}"] input`).join();

function goOn(event: KeyboardEvent) {
  const isAtEnd = goToNextCell(event, 'tr', LAST_CELLS);
  // A new row comes only when the last one has a name, so going on from an unnamed row does not
  // pile up blanks. An empty table has no last row and adds nothing.
  if (isAtEnd && voucherDraft.get().items.at(-1)?.name.trim()) addErpVoucherBlankRow();
}

export function ItemTable() {
  // Rows are keyed by position, so after a removal the cells rely on the values from the draft to
  // show the right row.
  const items = useObservable(voucherDraft, (form) => form.items);
  return (
    <Section
      class="voucher-items"
      title="📦 세부 품목 내역"
      actions={
        <>
          <SmallButton onClick={() => openErpItemPopup()}>＋ 품목 및 세부항목 추가</SmallButton>
          <SmallButton onClick={() => addErpVoucherBlankRow()}>+ 빈 줄 추가</SmallButton>
        </>
      }
    >
      <ClientChips mode="erp_voucher" />
      <div class="voucher-item-rows" onPaste={pasteRows}>
        <table class="table">
          <thead>
            <tr>
              {Object.entries({ number: 'No', ...HEADINGS, remove: '삭제' }).map(([field, heading]) => (
                <th key={field} data-field={field}>
                  {heading}
                </th>
              ))}
            </tr>
          </thead>
          <tbody id="erp-v-items-tbody" onKeyDown={goOn}>
            {items.map((row, index) => (
              <ItemRow key={index} row={row} index={index} />
            ))}
            {items.length === 0 && (
              <tr class="voucher-no-items">
                <td colSpan={10}>
                  <EmptyState>
                    품목이 없습니다. 상단 [➕ 품목 및 세부항목 추가] 또는 [+ 빈 줄 추가]를 눌러 입력하세요.
                  </EmptyState>
                </td>
              </tr>
            )}
          </tbody>
        </table>
      </div>
      <RowsLeftOut />
    </Section>
  );
}
