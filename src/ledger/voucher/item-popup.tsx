/** A small calculator that adds one item to the voucher form. */

import {
  BLANK_ROW,
  computeErpRowValues,
  type RowAmountField,
  type VoucherItemRow,
} from '../../books/documents/item-rows';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { VatMode } from '../../core/types';
import { holds } from '../../core/user/desk';
import { fillRow, type ItemChoice } from '../../smartinput/lists/item-forms';
import { ItemInput } from '../../smartinput/lists/item-list';
import {
  Button,
  closeModal,
  createDraft,
  cx,
  Field,
  FormGrid,
  Modal,
  MoneyInput,
  Notice,
  NumberInput,
  showModal,
  TextInput,
  useObservable,
} from '../../ui';
import { focusAfterRedraw } from '../../ui/dom/focus-after-redraw';
import { addErpVoucherRow, voucherDraft } from './draft';
import { VAT_MODES } from './vat-modes';

/**
 * One id for Modal, showModal and closeModal; they have to agree on it.
 */
export const ITEM_POPUP = 'erp-item-popup';

/**
 * search holds what stands in the search field. It is no part of a voucher row and is dropped on
 * confirming.
 */
type PopupValues = VoucherItemRow & { search: string };

const BLANK: PopupValues = { ...BLANK_ROW, search: '' };
/**
 * Kept apart from voucherDraft, so nothing typed here reaches the voucher until it is confirmed.
 */
const draft = createDraft(BLANK);
holds([draft.keep], { storedAs: 'voucher-item' });

export const openErpItemPopup = command('openErpItemPopup', () => {
  // The cancel button only closes the modal, so leftovers are cleared here, before it shows.
  draft.reset();
  showModal(ITEM_POPUP);
});

/** Writes the fields, then computes the amounts from the edited one. */
const recalcErpItemPopup = command(
  'recalcErpItemPopup',
  (edited: RowAmountField = 'qty', fields: Partial<PopupValues> = {}) => {
    // The edited value is laid over the draft first, since the amounts must be computed from it
    // and not from what was stored before.
    const typed = { ...draft.get(), ...fields };
    const { supply, tax, total } = computeErpRowValues(typed, edited, voucherDraft.get().vatMode);
    // Computed amounts come last, so they win over amounts in fields. In inclusive mode a typed
    // total of 100,000 brings supply 90,909 and tax 9,091 with it.
    draft.set({ ...fields, supply, tax, total });
  },
);

/**
 * Adds the item to the voucher, then either clears the popup for another or closes it. With
 * neither a name nor a total it warns and keeps everything as typed.
 */
const confirmErpItemPopup = command('confirmErpItemPopup', (keepOpen: boolean = false) => {
  const { search: _search, ...row } = draft.get();
  const name = row.name.trim();
  // A total of 0 falls back to supply plus tax: 50,000 and 5,000 count as 55,000.
  const total = row.total || row.supply + row.tax;
  if (!name && !total) return showToast('📦 품목명 또는 합계 금액을 입력해 주세요!', 'warn');
  const spec = row.spec.trim() || '1식';
  // Blanks get defaults: a total of 50,000 alone becomes a row named 품목 with spec 1식 and quantity
  // 1. A quantity of 0 also turns into 1.
  addErpVoucherRow({ ...row, name: name || '품목', spec, qty: row.qty || 1, total, note: row.note.trim() });
  // The spec stays for the next item; the rest starts blank.
  draft.reset({ ...BLANK, spec });
  // Resetting the draft redraws the fields, so the focus waits for that.
  if (keepOpen) focusAfterRedraw('#erp-item-name');
  else closeModal(ITEM_POPUP);
});

/**
 * The picked name is copied into the search field too. A pick with a price computes from it, one
 * without from the quantity.
 */
const pickItem = (choice: ItemChoice) =>
  fillRow(
    choice,
    (fields) =>
      recalcErpItemPopup(fields.unitPrice ? 'unitPrice' : 'qty', { ...fields, search: fields.name }),
    { qty: '#erp-item-qty', price: '#erp-item-price' },
  );

/**
 * These describe the arithmetic of computeErpRowValues and have to be kept in step with it.
 */
const TEXTS: Record<VatMode, { hint: string; supply: string; total: string }> = {
  inclusive: {
    hint: '🧾 부가세 포함(10% 자동역산) 모드: 단가 또는 [합계]에 부가세 포함 금액을 넣으면 공급가·세액이 자동 역산됩니다. (예: 100,000 → 공급가 90,909 + 세액 9,091)',
    supply: '금 액 (공급가)',
    total: '합 계 (부가세 포함 금액 입력 → 자동 역산)',
  },
  exclusive: {
    hint: '➕ 세액 별도(+10% 별도가산) 모드: 단가 또는 [금액(공급가)]에 금액을 넣으면 부가세 10%가 별도로 추가 합산됩니다. (예: 100,000 → 공급가 100,000 + 세액 10,000 = 합계 110,000)',
    supply: '금 액 (공급가 · 입력 시 +10% 세액 자동가산)',
    total: '합 계 (공급가 + 부가세 10% 합산금액)',
  },
  none: {
    hint: '🚫 세금 미적용(0원) 모드: 세금계산서 미처리 설정으로 세액(부가세) 0원으로 기장됩니다.',
    supply: '금 액 (공급가)',
    total: '합 계 (세액 0원 단순합계)',
  },
};

function ItemFields() {
  const values = useObservable(draft);
  const mode = useObservable(voucherDraft, (form) => form.vatMode);
  // The field typed in becomes the one the others are computed from, so each amount field names
  // itself. Text fields change no amounts and use bind.
  const amount = (field: RowAmountField) => ({
    value: values[field],
    onChange: (value: number | '') => recalcErpItemPopup(field, { [field]: value }),
  });
  return (
    <>
      <Notice id="erp-item-mode-hint" tone={VAT_MODES[mode].tone}>
        {TEXTS[mode].hint}
      </Notice>
      <FormGrid>
        <Field id="erp-item-search" label="🔍 품목선택 (과거 단가 자동추천 검색)" span="full">
          <ItemInput
            mode="erp_item"
            onPick={pickItem}
            {...draft.bind('search')}
            placeholder="초성(ㅍㅁ) 또는 품목명 검색..."
          />
        </Field>
        <Field id="erp-item-name" label="품 목 명" required>
          <TextInput {...draft.bind('name')} autofocus />
        </Field>
        <Field id="erp-item-spec" label="규 격">
          <TextInput {...draft.bind('spec')} placeholder="1식" />
        </Field>
        <Field id="erp-item-qty" label="수 량">
          <NumberInput {...amount('qty')} placeholder="1" />
        </Field>
        <Field id="erp-item-price" label="단 가 (미입력 시 합계로 역산)">
          <MoneyInput keepEmpty {...amount('unitPrice')} placeholder="비우고 합계 입력 가능" />
        </Field>
        <Field
          id="erp-item-supply"
          label={
            <span id="lbl-erp-item-supply" class={cx(mode === 'exclusive' && 'tone-info')}>
              {TEXTS[mode].supply}
            </span>
          }
        >
          <MoneyInput {...amount('supply')} />
        </Field>
        <Field id="erp-item-tax" label="세 액 (부가세)">
          <MoneyInput {...amount('tax')} />
        </Field>
        <Field
          id="erp-item-total"
          label={<span id="lbl-erp-item-total">{TEXTS[mode].total}</span>}
          span="full"
        >
          <MoneyInput
            {...amount('total')}
            placeholder="예: 100000 입력 시 공급가 90,909 + 세액 9,091 자동계산"
          />
        </Field>
        <Field id="erp-item-note" label="참 고 사 항" span="full">
          <TextInput
            {...draft.bind('note')}
            placeholder="비고 / 현장 메모"
            onEnter={() => confirmErpItemPopup(true)}
          />
        </Field>
      </FormGrid>
    </>
  );
}

/**
 * The arrow functions keep the click event from arriving as keepOpen, which would hold the popup
 * open after 확인.
 */
export const ItemPopup = () => (
  <Modal
    id={ITEM_POPUP}
    class="voucher-item-popup"
    title="📦 품목 및 세부항목 추가"
    footer={
      <>
        <Button onClick={() => closeModal(ITEM_POPUP)}>취소</Button>
        <Button onClick={() => confirmErpItemPopup(true)}>🔄 연속</Button>
        <Button variant="primary" onClick={() => confirmErpItemPopup()}>
          ✅ 확인
        </Button>
      </>
    }
  >
    <ItemFields />
  </Modal>
);
