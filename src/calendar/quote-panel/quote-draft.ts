/** The commands of the event modal's quote: its rows, its VAT mode, and their way into the billed amount. */

import { getQuoteVatBreakdown, priceDocument } from '../../books/documents/totals';
import { getQuoteSupplierConfig } from '../../books/profile';
import { QUOTE_TOTAL, rawQuoteTotal, vatModeOrDefault } from '../../books/quotes/event-quote';
import { rowsInVatMode } from '../../books/quotes/rows';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { VatMode } from '../../core/types';
import { formatAmount, formatWon } from '../../core/values/money';
import { saveQuoteSupplierConfig } from '../../profile/sync';
import { editorOf } from '../../smartinput/lists/quote-editor';
import { mayClearRows, rowActions } from '../../smartinput/lists/row-actions';
import { FILLED, quotedTotal } from '../automatics/given';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';

export const eventQuote = editorOf(
  'evt',
  eventDraft,
  ({ client, title, vatMode, quoteItems, leftOut }) => ({
    ...{ client, title, vatMode, items: quoteItems, leftOut },
  }),
  ({ items, ...fields }) => eventDraft.set({ ...fields, ...(items && { quoteItems: items }) }),
);
const rows = rowActions(eventQuote);
const items = () => eventDraft.get().quoteItems;

export const getActiveQuoteVatMode = command(
  'getActiveQuoteVatMode',
  (): VatMode => vatModeOrDefault(eventDraft.get().vatMode),
);

/** The quote's total before VAT handling. */
export const getQuoteCalculatedTotal = command('getQuoteCalculatedTotal', (): number =>
  rawQuoteTotal(items(), eventDraft.get().quoteMemo, getActiveQuoteVatMode()),
);

export const priceDraftQuote = () =>
  priceDocument({ items: items(), total: getQuoteCalculatedTotal(), vatMode: getActiveQuoteVatMode() });

export function quoteTotalLabel(): string {
  const { supply, vat, grandTotal, vatMode } = priceDraftQuote();
  if (grandTotal <= 0) return '견적 합계: 0원';
  return {
    exclusive: `공급가 ${formatWon(supply)} + 부가세 ${formatWon(vat)} = 총 ${formatWon(grandTotal)}`,
    inclusive: `합계 ${formatWon(grandTotal)} (공급가 ${formatAmount(supply)} + VAT ${formatAmount(vat)})`,
    none: `견적 합계: ${formatWon(grandTotal)} (부가세 미적용)`,
  }[vatMode];
}

/** A billed amount without a quote follows the VAT mode: the 10 % come on top, or off again. */
export function convertAmount(amount: number, from: string | undefined, to: VatMode): number {
  if (!from || from === to) return amount;
  if (to === 'exclusive') return getQuoteVatBreakdown(amount, 'exclusive').grandTotal;
  return from === 'exclusive' ? getQuoteVatBreakdown(amount, 'inclusive').supply : amount;
}

/** The client's usual VAT mode is chosen beside an amount that was typed, and changes nothing in it. */
const isAmountAsTyped = () =>
  eventDraft.originOf('vatMode') === FILLED && ['user', 'initial'].includes(eventDraft.originOf('amount'));

/** An amount that was agreed on whatever the rows come to. */
const isAgreedAmount = (form: EventForm) => form.amount > 0 && quotedTotal(form) !== form.amount;

/** An amount that was agreed on before stays when the rows are changed. Empty unless these come to another one now. */
export function noteOnAgreedAmount(opened: EventForm): string {
  const form = eventDraft.get();
  if (!(form.amount > 0) || form.amount !== opened.amount || form.paymentStatus === 'expense') return '';
  const [before, now] = [opened, form].map((each) => quotedTotal({ ...each, vatMode: form.vatMode }));
  if (!now || now === before || now === form.amount) return '';
  return `견적 합계는 ${formatWon(now)}이지만 청구액은 ${formatWon(form.amount)} 그대로입니다.`;
}

export const onQuoteVatModeChange = command('onQuoteVatModeChange', (vatMode: VatMode): void => {
  const before = eventDraft.get();
  const isAgreed = isAgreedAmount(before);
  const amountMode = isAmountAsTyped() ? before.vatModeBeforeTick : before.vatMode;
  eventDraft.set({ vatMode });
  // A single booked row gets the agreed amount when the job is saved, as long as its own figures stay.
  const followsAmount = isAgreed && before.quoteItems.length === 1;
  const rows = followsAmount ? before.quoteItems : rowsInVatMode(before.quoteItems, vatMode);
  if (before.vatMode !== vatMode && rows !== before.quoteItems)
    eventDraft.set({ quoteItems: rows }, eventDraft.originOf('quoteItems'));
  const previous = Math.max(0, Number(before.amount) || 0);
  const { grandTotal } = priceDraftQuote();
  // The rows of a purchase, or of work that is free of charge, bill nothing.
  const followsRows = previous > 0 && grandTotal > 0 && !isAgreed;
  const amount = followsRows ? grandTotal : convertAmount(previous, amountMode, vatMode);
  eventDraft.set({ untaxedAmount: vatMode === 'exclusive' && !amount ? 0 : undefined });
  if (amount === previous) return;
  // "Paid" that is being typed means the price. What is stored, or a voucher has paid, is money that came in.
  const isStored = before.id !== '' && eventDraft.originOf('paidAmount') === 'initial';
  const wasPaidInFull =
    before.paymentStatus === 'paid' &&
    Number(before.paidAmount) === previous &&
    !isStored &&
    !findLedgerRow(before.id)?._allocatedByVoucher;
  // An amount that came from the title or from a row is still theirs to change, what was typed as received isn't.
  const receivedBy = eventDraft.originOf('paidAmount');
  eventDraft.set(wasPaidInFull ? { amount, paidAmount: amount } : { amount }, eventDraft.originOf('amount'));
  if (wasPaidInFull) eventDraft.set({ paidAmount: amount }, receivedBy);
});

/** The user's own choice: neither title nor client change it any more. */
export function chooseVatMode(vatMode: VatMode): void {
  eventDraft.set({ userManualVat: true });
  onQuoteVatModeChange(vatMode);
}

/** Whether the amount is what was typed after VAT on top was chosen. A title, a row or a chip brings a total instead. */
export const lacksVat = ({ amount, untaxedAmount, vatMode }: EventForm): boolean =>
  vatMode === 'exclusive' && amount === untaxedAmount;

export const onAmountTyped = (amount: number): void =>
  eventDraft.set({ amount, untaxedAmount: lacksVat(eventDraft.get()) ? amount : undefined });

/** What the customer owes, also while the amount is being typed. */
export const billedAmount = (form: EventForm): number =>
  form.amount > 0 && lacksVat(form) ? getQuoteVatBreakdown(form.amount, 'exclusive').grandTotal : form.amount;

/** Ticking the VAT and then typing the price bills the same as typing it first. */
export function addVatToTypedAmount(): void {
  const form = eventDraft.get();
  if (form.untaxedAmount) eventDraft.set({ amount: billedAmount(form), untaxedAmount: undefined });
}

/** Unticking takes a tick back. A price that was agreed on with VAT on top is left without VAT. */
export const onLedgerVatCheckboxChange = command('onLedgerVatCheckboxChange', (isTicked: boolean): void => {
  const { vatMode, vatModeBeforeTick } = eventDraft.get();
  eventDraft.set({ userManualVat: true, vatModeBeforeTick: isTicked ? vatMode : undefined });
  const unticked = vatMode === 'exclusive' ? vatModeBeforeTick : vatMode;
  onQuoteVatModeChange(isTicked ? 'exclusive' : (unticked ?? 'none'));
});

export const applyQuoteTotalToLedger = command('applyQuoteTotalToLedger', (showFeedback: boolean = false) => {
  const { grandTotal, label } = priceDraftQuote();
  if (grandTotal > 0) eventDraft.set({ amount: grandTotal }, QUOTE_TOTAL);
  if (!showFeedback) return;
  if (grandTotal > 0) {
    if (eventDraft.get().paymentStatus === 'offer') eventDraft.set({ paymentStatus: 'unpaid' });
    showToast(
      `💰 견적 총 합계(${formatWon(grandTotal)} · ${label})가 장부 총 청구금액에 반영되었습니다!`,
      'success',
    );
  } else {
    showToast(
      '반영할 견적 금액이 없습니다. 품목 단가를 입력하거나 견적 메모에 금액(예: 150만원)을 적어주세요.',
      'warn',
    );
  }
});

/** The theme that was chosen last is the firm's default from then on. */
export const onQuoteThemeSelectChange = command('onQuoteThemeSelectChange', (theme: string): void => {
  eventDraft.set({ theme });
  saveQuoteSupplierConfig({ ...getQuoteSupplierConfig(), defaultTheme: theme });
});

export const addQuoteItemRow = command('addQuoteItemRow', rows.add);
export const updateQuoteItemField = command('updateQuoteItemField', rows.change);
export const removeQuoteItemRow = command('removeQuoteItemRow', rows.remove);

export const clearAllQuoteItems = command('clearAllQuoteItems', async (): Promise<void> => {
  if (!items().length) return showToast('비울 견적 품목이 없습니다.', 'info');
  if (!(await mayClearRows(items()))) return;
  eventDraft.set({ quoteItems: [], leftOut: [] });
  showToast('🗑️ 추가된 견적 품목 줄을 모두 비웠습니다.', 'info');
});

export const tryParseExcelTextToQuoteItems = command('tryParseExcelTextToQuoteItems', (text: string) =>
  rows.paste(text),
);

export function moveTableOfMemo(notes: string): void {
  if (tryParseExcelTextToQuoteItems(eventDraft.get().quoteMemo)) eventDraft.set({ quoteMemo: notes });
}

command('renderQuoteItemsUI', rows.renew);
command('updateQuoteTotalSummaryUI', rows.renew);
