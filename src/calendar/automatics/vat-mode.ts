/** The VAT mode follows the words in the title, the client and how he pays. */

import { rowsInVatMode } from '../../books/quotes/rows';
import { readVatMode } from '../../books/rules/amounts';
import { getLedgerData } from '../../books/rules/classify';
import type { VatMode } from '../../core/types';
import { PREFERRED_VAT, resolvePreferredQuoteVatModeForClient } from '../../smartinput/history/preferred-vat';
import { eventDraft } from '../event-modal/draft';
import { openedForm, sourceOfForm } from '../event-modal/open';
import {
  isFromTitle,
  PAST_PRICE,
  priceIn,
  quoteGrandTotal,
  recognized,
  TITLE,
  takenPrice,
  withVat,
  workIn,
} from './title-reading';

export const VAT_SIGNALS = ['taxInvoiceStatus', 'paymentMethod', 'bizNumber'] as const;

/** Whether the amount is the quote's total, and was neither typed nor stored. */
function amountFollowsQuote(): boolean {
  const { amount } = eventDraft.get();
  return amount === quoteGrandTotal() && !['user', 'initial'].includes(eventDraft.originOf('amount'));
}

function setVatMode(vatMode: VatMode, origin: string): void {
  const { vatMode: before, quoteItems, amount } = eventDraft.get();
  if (vatMode === before) return;
  const follows = amount > 0 && amountFollowsQuote();
  eventDraft.set({ vatMode, lastVatMode: vatMode, vatIncluded: vatMode === 'exclusive' }, origin);
  if (origin === PREFERRED_VAT) eventDraft.set({ vatModeBeforeTick: before }, origin);
  const rows = rowsInVatMode(quoteItems, vatMode);
  if (rows !== quoteItems) eventDraft.set({ quoteItems: rows }, eventDraft.originOf('quoteItems'));
  const { title } = recognized.get();
  if (follows) eventDraft.set({ amount: quoteGrandTotal() }, eventDraft.originOf('amount'));
  else if (title && amount) eventDraft.autofill(TITLE, { amount: withVat(title.rawSupplySum) });
}

function preferredVatMode() {
  const { client, taxInvoiceStatus, paymentMethod, bizNumber } = eventDraft.get();
  // The price was typed together with the words about its invoice, and says itself whether the VAT is inside.
  const isOfTitle = isFromTitle('taxInvoiceStatus');
  const signals = {
    ...(!isOfTitle && { taxInvoiceStatus }),
    paymentMethod,
    clientBizNo: bizNumber,
  };
  return resolvePreferredQuoteVatModeForClient(client, signals);
}

export function syncEvtModalAutoVatForCurrentInputs() {
  const { userManualVat, vatMode, amount, paidAmount } = eventDraft.get();
  if (userManualVat) return;
  const taken = takenPrice.get();
  if (taken && eventDraft.originOf('amount') === PAST_PRICE)
    return setVatMode(taken.past.vatMode, PAST_PRICE);
  const wanted = preferredVatMode() || (isFromTitle('vatMode') ? openedForm.get().vatMode : vatMode);
  // The rows would come to another total than an amount that was typed, stored or paid in full.
  // "현수막 6만원 완납" is no such sum when the VAT on top was only that of a client who has been corrected.
  const isPaidWithVat = vatMode === 'exclusive' && isFromTitle('paidAmount');
  const isPaid = paidAmount === amount && !isPaidWithVat;
  const isAgreed = isPaid || (!amountFollowsQuote() && !isFromTitle('amount'));
  const isAmountFixed = amount > 0 && quoteGrandTotal() > 0 && isAgreed;
  if (isAmountFixed && (wanted === 'exclusive' || vatMode === 'exclusive')) return;
  setVatMode(wanted, isFromTitle('client') ? TITLE : PREFERRED_VAT);
}

/** A VAT mode named in the title is the user's own choice, until he makes another or deletes the words. */
export function followVatHint(hint: VatMode | '', earlier: VatMode | ''): void {
  if (hint === earlier) return;
  if (hint || isFromTitle('userManualVat')) eventDraft.set({ userManualVat: Boolean(hint) }, TITLE);
  if (hint) setVatMode(hint, TITLE);
  const { amount, paidAmount, title } = eventDraft.get();
  const isTypedWithoutVat = eventDraft.originOf('amount') === 'user' && amount === priceIn(workIn(title));
  if (hint === 'exclusive' && isTypedWithoutVat && !paidAmount)
    eventDraft.set({ amount: withVat(amount) }, TITLE);
}

export function applyPreferenceOnOpening() {
  const { amount, vatMode } = eventDraft.get();
  const stored = sourceOfForm();
  if (!stored) return syncEvtModalAutoVatForCurrentInputs();
  const isGross = readVatMode(getLedgerData(stored).taxMode) === 'inclusive';
  // The figures in the books are settled: no preference may add to them, on screen or on paper.
  if (isGross || (amount !== 0 && quoteGrandTotal() > 0))
    eventDraft.set({ userManualVat: true }, PREFERRED_VAT);
  else if (vatMode !== 'none' && preferredVatMode() === 'exclusive') setVatMode('exclusive', PREFERRED_VAT);
}
