/** The one voucher form's values, and the commands by which its controls and other features change them. */

import { usualVatMode } from '../../books/documents/carry-over';
import { isAdvance, isSettlement, type VoucherDirection } from '../../books/documents/directions';
import {
  BLANK_FORM,
  type PayMethod,
  type SummaryField,
  termsOf,
  type VoucherForm,
  withDirection,
  withItems,
  withPaidAmount,
  withParty,
  withPayMethod,
  withPayStatus,
  withRestPaid,
  withRow,
  withTypedAmount,
  withVatMode,
} from '../../books/documents/form-rules';
import { BLANK_ROW, type RowEdit, type VoucherItemRow } from '../../books/documents/item-rows';
import { generateNextErpVoucherNo, isNumberTaken } from '../../books/documents/numbers';
import { noteOnNewTotal } from '../../books/documents/totals';
import { followRenames } from '../../books/party/rename';
import type { PayStatus } from '../../books/rules/types';
import { rowsChanged } from '../../core/app-events';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { VatMode } from '../../core/types';
import { holds, together } from '../../core/user/desk';
import { createDraft, followToday, isModalOpen, isProposed, observable, pageValue } from '../../ui';
import { focusAfterRedraw } from '../../ui/dom/focus-after-redraw';

export const VOUCHER_MODAL = 'erp-voucher-modal';

export const voucherDraft = createDraft(BLANK_FORM);
followRenames(voucherDraft, 'party');
followToday(voucherDraft, 'date', () => !voucherDraft.get().id && isProposed(voucherDraft, 'date'));

const setItems = (items: VoucherForm['items']) => voucherDraft.set(withItems(voucherDraft.get(), items));
pageValue('erpVoucherItems', () => voucherDraft.get().items, setItems);

/** Writes what a rule has changed. Only the field that the user touched counts as chosen by hand. */
function apply(next: VoucherForm, chosen?: keyof VoucherForm): void {
  const form = voucherDraft.get();
  const changed = Object.entries(next).filter(([key, value]) => value !== form[key as keyof VoucherForm]);
  voucherDraft.set(Object.fromEntries(changed), 'rule');
  if (chosen) voucherDraft.set({ [chosen]: next[chosen] });
}

/** Makes a command of a form rule, for the control of that field. */
const formCommand = <A extends unknown[]>(
  name: string,
  rule: (form: VoucherForm, ...args: A) => VoucherForm,
  chosen?: keyof VoucherForm,
) => command(name, (...args: A) => apply(rule(voucherDraft.get(), ...args), chosen));

export const focusPaidAmount = () => focusAfterRedraw('#erp-v-paid-amount');

const openedAs = observable(voucherDraft.get().direction);
/** The party whose terms the form has. */
const followed = observable('');
/** It was opened for a sum that is more than what was open: an advance, which is no proposal. */
const isPaidAhead = observable(false);
holds([voucherDraft.keep, together(openedAs.keep, followed.keep, isPaidAhead.keep)], { storedAs: 'voucher' });
voucherDraft.on(({ origin, keys }) => {
  if (origin !== 'initial' || !keys.includes('direction')) return;
  const { id, paid, direction, party } = voucherDraft.get();
  openedAs.set(direction);
  followed.set(party);
  isPaidAhead.set(!id && isSettlement(direction) && paid > (termsOf(party, direction).paid ?? 0));
});

const isChosen = (field: keyof VoucherForm) => voucherDraft.originOf(field) === 'user';

/** Nobody invoices wages or penalties: without VAT, as wherever else they are booked, once the form says what the money is for. */
voucherDraft.on(({ origin, keys }) => {
  const form = voucherDraft.get();
  const isNewStatement = !form.id && !isSettlement(form.direction) && origin !== 'initial';
  // What a new party changes is told once its name is complete.
  const isFollowed = form.party === followed.get();
  if (!isNewStatement || !isFollowed) return;
  if (!keys.some((key) => ['memo', 'items', 'party', 'vatMode', 'direction'].includes(key))) return;
  const named = form.items.flatMap(({ name }) => name.trim() || []);
  const names = named.length ? named : [form.memo.trim()].filter(Boolean);
  const vatMode = usualVatMode(form.party, form.direction === 'sales', names);
  if (names.length && vatMode !== form.vatMode && !isChosen('vatMode') && !isChosen('vat'))
    apply(withVatMode(form, vatMode));
});

/**
 * A new payment proposes no more than is open now: a colleague may have booked the same money in the meantime. It
 * doesn't grow by what they bill: the sum that was read there may be on its way from the bank.
 */
rowsChanged.on(({ table }) => {
  const { id, party, direction, paid } = voucherDraft.get();
  // A form that was turned into a payment proposes nothing: the amount was typed for something else.
  const isProposal =
    !id &&
    party &&
    isSettlement(openedAs.get()) &&
    !isPaidAhead.get() &&
    !isChosen('direction') &&
    !isChosen('paid');
  if (table !== 'cal_events' || !isProposal || !isModalOpen(VOUCHER_MODAL)) return;
  const open = termsOf(party, direction).paid ?? 0;
  voucherDraft.set({ paid: paid > 0 ? Math.min(paid, open) : open }, 'rule');
});

/** A form proposes the number that is free when it opens. Another document may be booked with it before the form is. */
rowsChanged.on(({ table }) => {
  const { id, voucherNo, date } = voucherDraft.get();
  if (table !== 'cal_events' || id || isChosen('voucherNo') || !isModalOpen(VOUCHER_MODAL)) return;
  if (isNumberTaken(voucherNo)) voucherDraft.set({ voucherNo: generateNextErpVoucherNo(date) }, 'rule');
});

/** The party was chosen, or its name is complete. */
export const onErpVoucherPartyChanged = command('onErpVoucherPartyChanged', (party: string): void => {
  followed.set(party);
  const before = voucherDraft.get();
  apply(withParty(before, party, isChosen, openedAs.get()));
  const { vatMode, total, direction } = voucherDraft.get();
  const isOther = vatMode !== before.vatMode && !isSettlement(direction);
  const note = isOther && noteOnNewTotal(vatMode, before.total, total);
  if (note) showToast(note, 'warn');
});

/** A name that is saved straight from its field hasn't been followed yet. Any other is booked as the form shows it. */
export function settleParty(): void {
  if (isChosen('party') && voucherDraft.get().party !== followed.get())
    onErpVoucherPartyChanged(voucherDraft.get().party);
}

export const onErpVoucherDirectionChange = formCommand(
  'onErpVoucherDirectionChange',
  (form, direction: VoucherDirection = form.direction) => {
    if (isAdvance(direction)) focusPaidAmount();
    // Payments and statements are laid out differently, and each brings its own field for this.
    else if (isSettlement(direction) !== isSettlement(form.direction)) focusAfterRedraw('#erp-v-direction');
    return withDirection(form, direction);
  },
  'direction',
);

export const onErpVoucherPayMethodChange = formCommand(
  'onErpVoucherPayMethodChange',
  (form, method: PayMethod) =>
    withPayMethod(form, method, (field) => field === 'payMethod' || isChosen(field)),
  'payMethod',
);

export const onErpVoucherPayStatusChange = formCommand(
  'onErpVoucherPayStatusChange',
  (form, status: PayStatus) => {
    if (!isSettlement(form.direction) && (status === 'prepaid' || status === 'partial')) focusPaidAmount();
    return withPayStatus(form, status);
  },
  'payStatus',
);

export const onErpVoucherPaidAmountInput = formCommand('onErpVoucherPaidAmountInput', withPaidAmount, 'paid');

export const onErpVoucherManualTotalInput = command(
  'onErpVoucherManualTotalInput',
  (field: SummaryField, amount: number) =>
    apply(
      withTypedAmount(voucherDraft.get(), field, amount),
      isSettlement(voucherDraft.get().direction) ? 'paid' : field,
    ),
);

export const recalcAllErpVoucherRows = command(
  'recalcAllErpVoucherRows',
  (mode: VatMode = voucherDraft.get().vatMode) => {
    const next = withVatMode(voucherDraft.get(), mode);
    // Chosen before the rows follow: their change would else bring the purchase's usual mode back.
    voucherDraft.set({ vatMode: mode });
    apply(next);
  },
);

export const fillErpVoucherFullUnpaid = formCommand('fillErpVoucherFullUnpaid', withRestPaid, 'paid');

/** Writes the fields into a row, then computes its amounts from the edited one. */
export const recalcErpVoucherRow = formCommand(
  'recalcErpVoucherRow',
  (form, index: number, edited: RowEdit = 'qty', fields: Partial<VoucherItemRow> = {}) =>
    withRow(form, index, fields, edited),
);

export const setErpVoucherRowText = formCommand(
  'setErpVoucherRowText',
  (form, index: number, fields: Partial<Pick<VoucherItemRow, 'name' | 'spec' | 'note'>>) =>
    withRow(form, index, fields),
);

export const addErpVoucherRow = formCommand('addErpVoucherRow', (form, row: VoucherItemRow) =>
  withItems(form, [...form.items, row]),
);

export const setErpVoucherRows = (rows: readonly VoucherItemRow[]) =>
  apply(withItems(voucherDraft.get(), [...rows]));

/** Leaves the summary alone: a total that was typed there isn't lost to an empty row. */
export const addErpVoucherBlankRow = formCommand('addErpVoucherBlankRow', (form) => {
  focusAfterRedraw('#erp-v-items-tbody tr:last-child .erp-v-inp-name');
  return { ...form, items: [...form.items, BLANK_ROW] };
});

export const removeErpVoucherRow = formCommand('removeErpVoucherRow', (form, index: number) =>
  withItems(form, form.items.toSpliced(index, 1)),
);
