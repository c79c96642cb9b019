/**
 * What the item lists and the forms that have one share. A form declares itself beside its draft, and says there
 * what a choice writes into it.
 */

import { newQuoteItem } from '../../books/quotes/rows';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { QuoteItem, VatMode } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { pickedToast } from '../../core/values/picked-toast';
import { compactName } from '../../core/values/text';
import type { Subscribable } from '../../ui';
import { focusAfterRedraw } from '../../ui/dom/focus-after-redraw';
import {
  type PriceBasis,
  type PriceSample,
  priceIn,
  type QuoteItemCandidate,
  rankItems,
  rankOwnItems,
} from '../history/item-candidates';

export type ItemMode = 'evt' | 'evt_title' | 'qsm' | 'erp_voucher' | 'erp_item' | 'psm_quick';

export const BASIS_OF: Record<VatMode, PriceBasis> = { inclusive: 'gross', exclusive: 'supply', none: 'raw' };

interface ItemContext {
  party: string;
  basis: PriceBasis;
  isPurchase: boolean;
}

/** What the item lists ask of the form they stand in. Each form declares its own beside its draft. */
export interface ItemForm {
  draft: Subscribable & { get(): unknown };
  context(): ItemContext;
  /** The part of the field's text that names the item; without it, all of it. */
  queryOf?(text: string): string;
  /** Needs no suggestions for this text. */
  isSettled?(query: string): boolean;
  /** Adds one of the party's past items, for the chips above the rows. */
  addItem?(item: QuoteItemCandidate): void;
  /** For a quote: its rows, once an item of this name was chosen in one of them. */
  takeRows?(rows: QuoteItem[], name: string, isPriced: boolean): void;
}

const forms = new Map<ItemMode, ItemForm>();

export const declareItemForm = (mode: ItemMode, form: ItemForm) => forms.set(mode, form);
export const itemFormOf = (mode: ItemMode): ItemForm => forms.get(mode)!;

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
    const context = itemFormOf(options.mode ?? 'evt').context();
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
export const convertedPrice = ({ item, sample }: ItemChoice, basis: PriceBasis) =>
  priceIn(basis, sample ?? { supply: item.supplyPrice, gross: item.grossPrice }) || item.unitPrice;

const sayPriced = pickedToast(
  showToast,
  (count) => `⚡ 품목 ${count}건의 규격·단가가 자동 반영되었습니다!`,
  'info',
);

interface ChosenFields {
  name: string;
  spec: string;
  unitPrice?: number;
  supplyPrice?: number;
}

/** Fills a row's name, size and price, and goes on to what is typed next. */
export function fillRow(
  choice: ItemChoice,
  write: (fields: ChosenFields) => void,
  next: { qty: string; price: string },
): void {
  const { item, sample } = choice;
  const { name } = item;
  const { spec } = sample ?? item;
  const unitPrice = sample?.price ?? item.unitPrice;
  write({ name, spec, ...(unitPrice > 0 && { unitPrice, supplyPrice: supplyOf(choice) }) });
  focusAfterRedraw(unitPrice > 0 ? next.qty : next.price);
  if (unitPrice > 0)
    sayPriced(`⚡ [${name}] 규격(${spec}) · 단가 ${formatWon(unitPrice)}이 자동 반영되었습니다!`);
}

/** Only initials: nobody is called ㅍㄹㅎㅌ, so Enter means the suggestion. */
export const isByInitials = (typed: string) => /^[ㄱ-ㅎ\s]*[ㄱ-ㅎ][ㄱ-ㅎ\s]*$/.test(typed);

/**
 * Whether Enter takes the first suggestion: only one that was asked for by its whole name or by initials. "별빛학원" is
 * a new client, and not the one who once bought a 별빛학원 간판.
 */
export const isAskedFor = (name: string, typed: string) =>
  compactName(name) === compactName(typed) || isByInitials(typed);

export const inRow = (list: string, index: number, prefix: string) => ({
  qty: `${list} > :nth-child(${index + 1}) .${prefix}-inp-qty`,
  price: `${list} > :nth-child(${index + 1}) .${prefix}-inp-price`,
});

export function newRow(choice: ItemChoice, basis: PriceBasis): QuoteItem {
  const { spec } = choice.sample ?? choice.item;
  const price = convertedPrice(choice, basis) || '';
  const row = newQuoteItem(choice.item.name, 1, price, '', spec);
  return price ? { ...row, supplyPrice: supplyOf(choice) } : row;
}

export const firstBlank = (rows: readonly QuoteItem[]) => rows.findIndex((row) => !row.name?.trim());

export function withRow(rows: QuoteItem[], row: QuoteItem): QuoteItem[] {
  const at = firstBlank(rows);
  return at < 0 ? [...rows, row] : rows.with(at, row);
}
