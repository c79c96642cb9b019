/** The VAT mode by the words in the title, the client and how he pays. */

import { readVatMode } from '../../books/rules/amounts';
import { getLedgerData } from '../../books/rules/classify';
import type { VatMode } from '../../core/types';
import { resolvePreferredQuoteVatModeForClient } from '../../smartinput/history/preferred-vat';
import type { EventForm } from '../event-modal/form';
import { type Given, isReceivedSet, pricedIn, quotedTotal, takenFor } from './given';
import type { Reading } from './title-reading';

/** The figures in the books are settled: no preference may add to them, on screen or on paper. */
function isSettled({ opened, source }: Given): boolean {
  if (!source) return false;
  const isGross = readVatMode(getLedgerData(source).taxMode) === 'inclusive';
  return isGross || quotedTotal(opened) > 0;
}

/** The rows would come to another total than an amount that was typed, stored or paid in full. */
function isSumFixed(form: EventForm, vatMode: VatMode, given: Given): boolean {
  const total = quotedTotal({ ...form, vatMode });
  const isPaid = isReceivedSet(given) && form.paidAmount === total;
  return total > 0 && (isPaid || (form.amount > 0 && ['user', 'initial'].includes(given.originOf('amount'))));
}

type VatFields = Pick<EventForm, 'vatMode' | 'vatModeBeforeTick' | 'userManualVat'>;

/** What a customer is used to says nothing of what the firm buys. */
const usualMode = ({ client, bizNumber, paymentStatus }: EventForm, typed: EventForm) =>
  paymentStatus === 'expense'
    ? ''
    : resolvePreferredQuoteVatModeForClient(client, {
        // The price was typed together with the title's words about its invoice, and says itself whether the VAT is inside.
        taxInvoiceStatus: typed.taxInvoiceStatus,
        paymentMethod: typed.paymentMethod,
        clientBizNo: bizNumber,
      });

/** `form` has its client and its rows already. */
export function vatOf(form: EventForm, given: Given, { title }: Reading): VatFields {
  const { at, opened, source } = given;
  const { userManualVat, vatMode, vatModeBeforeTick } = given.form;
  // A mode named in the title is the user's own choice, until he makes another or deletes the words.
  const hint = title?.vatHint;
  const before = userManualVat ? at.vatMode : source && opened.amount ? opened : undefined;
  if (hint && hint !== (before && pricedIn(before, given).vatHint))
    return { vatMode: hint, vatModeBeforeTick: undefined, userManualVat: true };
  if (userManualVat || isSettled(given))
    return { vatMode: at.vatMode?.vatMode ?? vatMode, vatModeBeforeTick, userManualVat: true };
  const typedIn = (at.paidAmount ?? at.amount ?? at.quoteItems)?.vatMode;
  const usual =
    takenFor(form, given)?.vatMode ??
    (isSumFixed(form, typedIn ?? form.vatMode, given) ? typedIn : undefined) ??
    (source && vatMode === 'none' ? vatMode : usualMode(form, given.form));
  const mode = usual || vatMode;
  return {
    vatMode: mode,
    vatModeBeforeTick: mode === vatMode ? vatModeBeforeTick : vatMode,
    userManualVat: false,
  };
}
