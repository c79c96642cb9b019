/** The forms that have an item list: what each asks for, and what a choice writes into it. */

import { BLANK_ROW } from '../../books/documents/item-rows';
import { taxModeOf } from '../../books/documents/quick-entry';
import { asRecorded, newQuoteItem, withItemField } from '../../books/quotes/rows';
import { VAT_MODE_OF } from '../../books/rules/amounts';
import {
  canAutoManageQuoteItems,
  PAST_PRICE,
  PICKED,
  quoteGrandTotal,
  TITLE,
} from '../../calendar/automatics/event-form';
import { eventDraft } from '../../calendar/event-modal/draft';
import { applyClientAutoFill } from '../../calendar/event-modal/open';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { QuoteItem, VatMode } from '../../core/types';
import { formatAmount } from '../../core/values/money';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import { addErpVoucherRow, recalcErpVoucherRow, voucherDraft } from '../../ledger/voucher/draft';
import { studioDraft } from '../../quotes/studio/draft';
import { quickDraft } from '../../statements/quick-entry/form';
import { focusAfterRedraw } from '../../ui/focus-after-redraw';
import {
  type PriceBasis,
  type PriceSample,
  priceIn,
  type QuoteItemCandidate,
  rankItems,
  rankOwnItems,
} from '../history/item-candidates';

export type ItemMode = 'evt' | 'evt_title' | 'qsm' | 'erp_voucher' | 'erp_item' | 'psm_quick';

const BASIS_OF: Record<VatMode, PriceBasis> = { inclusive: 'gross', exclusive: 'supply', none: 'raw' };

export function itemContextOf(mode: ItemMode): { party: string; basis: PriceBasis; isPurchase: boolean } {
  if (mode === 'erp_voucher' || mode === 'erp_item') {
    const { party, vatMode, direction } = voucherDraft.get();
    return {
      party: party.trim(),
      basis: BASIS_OF[VAT_MODE_OF[vatMode]],
      isPurchase: direction === 'purchase',
    };
  }
  if (mode === 'psm_quick') {
    const party = quickDraft.get().party.trim() || ledgerView.get().psmSelectedVendor;
    return { party, basis: 'gross', isPurchase: !isSalesSideShown() };
  }
  const { client, vatMode } = mode === 'qsm' ? studioDraft.get() : eventDraft.get();
  return {
    party: client.trim(),
    basis: mode === 'evt_title' ? 'gross' : BASIS_OF[vatMode],
    isPurchase: false,
  };
}

interface CandidateOptions {
  mode?: ItemMode;
  priceBasis?: PriceBasis;
  preferPurchase?: boolean;
  /** Only what the party has had before. */
  ownOnly?: boolean;
}

export const buildQuoteItemAutocompleteCandidates = command(
  'buildQuoteItemAutocompleteCandidates',
  (query: string, party: string = '', options: CandidateOptions = {}): QuoteItemCandidate[] => {
    const context = itemContextOf(options.mode ?? 'evt');
    const basis = options.priceBasis ?? context.basis;
    const isPurchase = options.preferPurchase || context.isPurchase;
    return options.ownOnly
      ? rankOwnItems(party.trim(), basis, isPurchase)
      : rankItems(query, party.trim(), basis, isPurchase);
  },
);

/** A candidate, and the one of its past prices that was pressed, if any. */
export interface ItemChoice {
  item: QuoteItemCandidate;
  sample?: PriceSample;
}

const supplyOf = ({ item, sample }: ItemChoice) => sample?.supply || item.supplyPrice || item.unitPrice;

/** For a form whose basis may differ from the list's, as when the choice also brings the client. */
const convertedPrice = ({ item, sample }: ItemChoice, basis: PriceBasis) =>
  priceIn(basis, sample ?? { supply: item.supplyPrice, gross: item.grossPrice }) || item.unitPrice;

export const splitTitleTag = (title: string) => {
  const tag = /^\[[^\]]+\]\s*/.exec(title)?.[0] ?? '';
  return { tag, text: title.slice(tag.length).trim() };
};

function nameEmptyTitle(name: string): void {
  const { tag, text } = splitTitleTag(eventDraft.get().title);
  if (!text) eventDraft.set({ title: tag + name });
}

/** The prices in the rows mean what the present VAT mode says, so neither title nor client may change it now. */
function setEventRows(quoteItems: QuoteItem[], origin: string, fallbackAmount = 0): void {
  const { vatMode, client } = eventDraft.get();
  if (eventDraft.originOf('amount') === PAST_PRICE) eventDraft.set({ userManualVat: true }, PICKED);
  eventDraft.set({ vatMode, client }, PICKED);
  eventDraft.set({ quoteItems }, origin);
  const amount = quoteGrandTotal() || fallbackAmount;
  if (amount) eventDraft.set({ amount }, PICKED);
}

/** Fills a row's name, size and price, and goes on to what is typed next. */
export function fillRow(
  { item, sample }: ItemChoice,
  write: (fields: { name: string; spec: string; unitPrice?: number }) => void,
  next: { qty: string; price: string },
): void {
  const { name } = item;
  const { spec } = sample ?? item;
  const unitPrice = sample?.price ?? item.unitPrice;
  write({ name, spec, ...(unitPrice > 0 && { unitPrice }) });
  focusAfterRedraw(unitPrice > 0 ? next.qty : next.price);
  if (unitPrice > 0)
    showToast(
      `⚡ [${name}] 규격(${spec}) · 단가 ₩${formatAmount(unitPrice)}원이 자동 반영되었습니다!`,
      'info',
    );
}

const inRow = (list: string, index: number, prefix: string) => ({
  qty: `${list} > :nth-child(${index + 1}) .${prefix}-inp-qty`,
  price: `${list} > :nth-child(${index + 1}) .${prefix}-inp-price`,
});

export function pickForQuoteRow(editor: 'evt' | 'qsm', index: number, choice: ItemChoice): void {
  const rows = editor === 'evt' ? eventDraft.get().quoteItems : studioDraft.get().items;
  const row = rows[index];
  if (!row) return;
  fillRow(
    choice,
    ({ unitPrice, ...texts }) => {
      const filled = { ...(unitPrice ? withItemField(row, 'unitPrice', unitPrice) : row), ...texts };
      const items = rows.with(index, unitPrice ? asRecorded(filled, supplyOf(choice)) : filled);
      if (editor === 'qsm')
        return studioDraft.set({ items, title: studioDraft.get().title.trim() || texts.name });
      if (unitPrice) setEventRows(items, 'user');
      else eventDraft.set({ quoteItems: items });
      nameEmptyTitle(texts.name);
    },
    editor === 'evt' ? inRow('#evt-quote-items-list', index, 'q') : inRow('#qsm-items-list', index, 'qsm'),
  );
}

export const pickForVoucherRow = (index: number, choice: ItemChoice) =>
  fillRow(
    choice,
    (fields) => recalcErpVoucherRow(index, fields.unitPrice ? 'unitPrice' : 'qty', fields),
    inRow('#erp-v-items-tbody', index, 'erp-v'),
  );

function newRow(choice: ItemChoice, mode: ItemMode): QuoteItem {
  const { spec } = choice.sample ?? choice.item;
  const price = convertedPrice(choice, itemContextOf(mode).basis) || '';
  const row = newQuoteItem(choice.item.name, 1, price, '', spec);
  return price ? asRecorded(row, supplyOf(choice)) : row;
}

const firstBlank = (rows: readonly QuoteItem[]) => rows.findIndex((row) => !row.name?.trim());

function withRow(rows: QuoteItem[], row: QuoteItem): QuoteItem[] {
  const at = firstBlank(rows);
  return at < 0 ? [...rows, row] : rows.with(at, row);
}

function applyQuickHistoryCandToEventModal(choice: ItemChoice, origin = 'user'): void {
  const { name } = choice.item;
  const rows = eventDraft.get().quoteItems;
  const isListed = rows.some((row) => row.name === name);
  setEventRows(
    isListed ? rows : withRow(rows, newRow(choice, 'evt')),
    origin,
    convertedPrice(choice, 'gross'),
  );
  nameEmptyTitle(name);
  showToast(`⚡ [${name}] 거래내역 단가·청구액(미수금)이 원클릭 자동 입력되었습니다!`, 'success');
}

export function pickForTitle(choice: ItemChoice): void {
  const { name, lastClient } = choice.item;
  if (!eventDraft.get().client.trim() && lastClient) {
    eventDraft.set({ client: lastClient });
    applyClientAutoFill(lastClient);
  }
  eventDraft.set({ title: splitTitleTag(eventDraft.get().title).tag + name });
  // Naming a job doesn't change a price that was typed or stored.
  if (eventDraft.get().amount && ['user', 'initial'].includes(eventDraft.originOf('amount'))) return;
  // The row stands for the title, so a price that is typed after it replaces the row.
  applyQuickHistoryCandToEventModal(choice, canAutoManageQuoteItems() ? TITLE : 'user');
}

export function pickForQuickEntry(choice: ItemChoice): void {
  const party = quickDraft.get().party.trim() || choice.item.lastClient;
  // For a party whose VAT goes on top, the form's amount is the supply.
  const amount = convertedPrice(choice, BASIS_OF[VAT_MODE_OF[taxModeOf(party)]]);
  quickDraft.set({ items: choice.item.name, party });
  quickDraft.autofill(PICKED, { amount });
}

export function applyClientQuickChip(mode: 'evt' | 'qsm' | 'erp_voucher', item: QuoteItemCandidate) {
  if (mode === 'evt') return applyQuickHistoryCandToEventModal({ item });
  const row = newRow({ item }, mode);
  if (mode === 'qsm') {
    const { items, title } = studioDraft.get();
    studioDraft.set({ items: withRow(items, row), title: title.trim() || item.name });
    return showToast(`⚡ [${item.name}] 내역이 견적 품목에 추가되었습니다!`, 'success');
  }
  if (firstBlank(voucherDraft.get().items) < 0) addErpVoucherRow(BLANK_ROW);
  const fields = { ...BLANK_ROW, name: item.name, spec: item.spec, unitPrice: row.unitPrice ?? '' };
  recalcErpVoucherRow(firstBlank(voucherDraft.get().items), row.unitPrice ? 'unitPrice' : 'qty', fields);
  showToast(`⚡ [${item.name}] 내역이 전표 품목에 추가되었습니다!`, 'success');
}
