/**
 * The document that is being written in the studio. The form is bound to this draft, and other features change
 * it with `set` or `autofill` and follow it with `on`. It imports no screen, so anybody may import it.
 */

import { workInMemo } from '../../books/customer-view';
import { type DocumentSource, getQuoteVatBreakdown, priceDocument } from '../../books/documents/totals';
import { PARTY_DETAILS, type PartyDetails } from '../../books/party/client-record';
import { storedDetails } from '../../books/party/party-details';
import { followRenames } from '../../books/party/rename';
import { resolveParty } from '../../books/party/vendors';
import { rawQuoteTotal } from '../../books/quotes/event-quote';
import { isFilledItem } from '../../books/quotes/rows';
import { WORK_KINDS } from '../../books/work-kinds';
import { command } from '../../core/command';
import { pageValues } from '../../core/observable';
import { state } from '../../core/state';
import type { QuoteItem, VatMode } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatAmount, formatWon, type VatBreakdown } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import type { Tone } from '../../ui/classes';
import { createDraft } from '../../ui/forms/draft';
import { followToday, isProposed } from '../../ui/forms/proposed-day';

export const STUDIO_MODAL = 'quote-statement-manager-modal';
export const DEFAULT_CATEGORY = WORK_KINDS.measure.name;

export type StudioPayment = 'none' | 'unpaid' | 'billed' | 'paid';

export interface Recipient extends PartyDetails {
  client: string;
}

export const BLANK_FORM = {
  /** The job that a save to the calendar updates; empty for a new one. */
  eventId: '',
  /** The saved quote that a save to the vault gives a new version; empty for a new one. */
  vaultId: '',
  badge: {
    mode: 'new',
    text: '🆕 신규 단독 작성 모드 (달력에 바로 저장하거나 인쇄만 할 수도 있습니다)',
    tone: 'info' as Tone,
  },
  isCollapsed: false,
  client: '',
  bizNumber: '',
  manager: '',
  email: '',
  bizType: '',
  phone: '',
  location: '',
  title: '',
  date: '',
  category: DEFAULT_CATEGORY as string,
  memo: '',
  /** Replace a row that changes: one that is changed in place isn't redrawn. */
  items: [] as QuoteItem[],
  /** Lines of a pasted table that no row was made of. */
  leftOut: [] as readonly QuoteItem[],
  vatMode: 'inclusive' as VatMode,
  /** The VAT mode was chosen by hand: the client's preference doesn't apply. */
  userManualVat: false,
  theme: 'orange',
  stage: '상담중',
  paymentStatus: 'none' as StudioPayment,
  /** The job's status when it was loaded or saved. Only a choice that differs overrules the books. */
  loadedPaymentStatus: 'none' as StudioPayment,
  /** The loaded job's figures in the books, which hold as long as sum and VAT mode are these. */
  booked: undefined as { rawSum: number; vatMode: VatMode; totals: VatBreakdown } | undefined,
};

export type StudioForm = typeof BLANK_FORM;

export const studioDraft = createDraft(BLANK_FORM);
followRenames(studioDraft, 'client', 'title');
followToday(studioDraft, 'date', () => {
  const { eventId, vaultId } = studioDraft.get();
  return !eventId && !vaultId && isProposed(studioDraft, 'date');
});
pageValues(studioDraft, { qsmItems: 'items', qsmStudioCollapsed: 'isCollapsed' });

/** Puts in what the user hasn't chosen by hand. */
export function propose(fields: Partial<StudioForm>): void {
  const open = Object.entries(fields).filter(
    ([key]) => studioDraft.originOf(key as keyof StudioForm) !== 'user',
  );
  studioDraft.set(Object.fromEntries(open), 'initial');
}

const getQsmValidItems = command('getQsmValidItems', () => studioDraft.get().items.filter(isFilledItem));

/** The total before VAT handling. */
const getQsmCalculatedTotal = command('getQsmCalculatedTotal', (): number => {
  const { memo, vatMode } = studioDraft.get();
  return rawQuoteTotal(getQsmValidItems(), memo, vatMode);
});

function studioSource() {
  const { vatMode, booked } = studioDraft.get();
  const total = getQsmCalculatedTotal();
  const isAsBooked = booked?.rawSum === total && booked.vatMode === vatMode;
  return { items: getQsmValidItems(), total, vatMode, booked: isAsBooked ? booked.totals : undefined };
}

/**
 * The total that was agreed on, whatever the rows came to, once these have been changed: from then on they are the
 * price, without what the client was let off.
 */
export function formerAgreedTotal(): number | undefined {
  const { booked, items } = studioDraft.get();
  if (!booked || studioSource().booked || studioDraft.originOf('items') === 'initial') return undefined;
  const { total } = booked.totals;
  const ofRows = getQuoteVatBreakdown(booked.rawSum, booked.vatMode).grandTotal;
  // The ledger rounds the VAT of each row.
  return Math.abs(ofRows - total) > items.length ? total : undefined;
}

/** Discounts that exceed the prices come to nothing. */
const totalsOf = (source: DocumentSource) =>
  priceDocument(source.total ? source : { vatMode: source.vatMode });

export const TEXTS = ['title', 'memo', ...PARTY_DETAILS] as const;
const textsOf = (form: StudioForm) =>
  Object.fromEntries(TEXTS.map((key) => [key, form[key].trim()])) as Pick<StudioForm, (typeof TEXTS)[number]>;

/** The studio as every output and every save reads it: trimmed, with only its filled rows, and priced. */
export function readStudio() {
  const form = studioDraft.get();
  const source = studioSource();
  return {
    ...form,
    ...source,
    ...textsOf(form),
    client: resolveParty(form.client).name,
    date: form.date || state.selectedDate || today(),
    category: form.category || DEFAULT_CATEGORY,
    priced: totalsOf(source),
  };
}

export type StudioDocument = ReturnType<typeof readStudio>;

export const isEmptyDocument = ({ client, title, items }: StudioDocument) =>
  !client && !title && !items.length;

/** "현수막 외 2건" */
export const summarizeItems = (items: readonly QuoteItem[], fallback: string) =>
  withOthers(items[0]?.name.trim() || fallback, items.length);

/** What stands in a title in the place of rows. */
export const QUOTE_TITLE = '견적서';
export const JOB_TITLE = '견적/거래명세';

/** "한빛상사 현수막 외 2건" */
export function titleOfItems(
  { client, items, memo }: Pick<StudioForm, 'client' | 'items' | 'memo'>,
  fallback: string,
): string {
  const work = items.length ? summarizeItems(items, fallback) : workInMemo(memo) || fallback;
  return `${client} ${work}`.trim();
}

/** The fields of the quote data that a job and a saved quote have in common. */
export const quoteFieldsOf = (doc: StudioDocument) => ({
  items: doc.items.map((item) => ({ ...item })),
  memo: doc.memo,
  vatMode: doc.vatMode,
  theme: doc.theme,
  ...storedDetails(doc),
});

/** What the paper will ask for, and in brackets or before it how it is made up. */
export function studioTotalLabel(): { before?: string; total: string; after?: string } {
  const { supply, vat, grandTotal, vatMode } = totalsOf(studioSource());
  if (grandTotal <= 0) return { total: '합계: 0원' };
  const total = `합계 ${formatWon(grandTotal)}`;
  if (vatMode === 'exclusive')
    return {
      before: `공급가 ${formatWon(supply)} + VAT ${formatWon(vat)} = `,
      total: `총 ${formatWon(grandTotal)}`,
    };
  if (vatMode === 'none') return { total, after: ' (부가세 미적용)' };
  return { total, after: ` (공급가 ${formatAmount(supply)} + VAT ${formatAmount(vat)})` };
}
