/** Keeps the studio's VAT mode in line with its client, and its payment state with the quote's stage. */

import { noteOnNewTotal } from '../../books/documents/totals';
import type { VatSignals } from '../../books/quotes/document';
import { quoteNumberOf } from '../../books/quotes/numbers';
import { rowsInVatMode } from '../../books/quotes/rows';
import { readVatMode } from '../../books/rules/amounts';
import { getLedgerData } from '../../books/rules/classify';
import { rowsChanged } from '../../core/app-events';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import {
  PREFERRED_VAT,
  resolvePreferredQuoteVatModeForClient,
  vatSignalsOf,
} from '../../smartinput/history/preferred-vat';
import { onQsmClientInput } from './client';
import { untickMovedDocuments } from './documents';
import { readStudio, studioDraft } from './draft';
import { findLiveEvent, paymentFieldsOf, studioLoaded } from './form-of';
import { isUnbilled } from './job';

/**
 * Looked up at each call, so a change to the row counts at once. It is undefined for a form that
 * belongs to no stored job.
 */
const loadedJob = () => findRow('cal_events', studioDraft.get().eventId);

/** VAT on top of a job that is in the books would raise its bill without a word. */
function isBilled(): boolean {
  const job = loadedJob();
  // The tax mode is asked for as well because a job whose amount is empty or 0 may still be in the
  // ledger as inclusive.
  return Boolean(job && (job.amount || readVatMode(getLedgerData(job).taxMode) === 'inclusive'));
}

/**
 * Client and business number come from the form, not from the stored row, so what was typed counts
 * before it is saved.
 */
function preferredVatMode(signals?: VatSignals) {
  const { client, bizNumber } = studioDraft.get();
  return resolvePreferredQuoteVatModeForClient(client, { ...signals, clientBizNo: bizNumber });
}

/**
 * The total has to be read on both sides of the change, since the note compares the two. The
 * origin is PREFERRED_VAT and not 'user', so the draft listener below doesn't answer to it.
 */
function setVatMode(vatMode: ReturnType<typeof preferredVatMode>): void {
  const form = studioDraft.get();
  if (!vatMode || vatMode === form.vatMode) return;
  const before = readStudio().priced.grandTotal;
  studioDraft.set({ vatMode, items: rowsInVatMode(form.items, vatMode) }, PREFERRED_VAT);
  const note = noteOnNewTotal(vatMode, before, readStudio().priced.grandTotal);
  if (note) showToast(note, 'warn');
}

/**
 * A quote number isn't asked for here: loading a numbered quote has already set userManualVat,
 * which stops this too.
 */
export function followVatOfClient(): void {
  if (!studioDraft.get().userManualVat && !isBilled()) setVatMode(preferredVatMode());
}

/**
 * Loading moves the mode in one direction only, to exclusive, and never away from 'none'. A
 * preference for another mode changes nothing here.
 */
function applyPreferenceOnLoading(): void {
  // What was offered keeps its VAT mode.
  if (studioDraft.get().userManualVat) return;
  const job = loadedJob();
  const wasOffered = job !== undefined && quoteNumberOf(job) !== '';
  if (isBilled() || wasOffered) studioDraft.set({ userManualVat: true }, PREFERRED_VAT);
  else if (studioDraft.get().vatMode !== 'none' && preferredVatMode(job && vatSignalsOf(job)) === 'exclusive')
    setVatMode('exclusive');
}

/**
 * Marks an 'unpaid' that followStage has set, so that it takes back its own and nobody else's.
 */
const CONTRACT = 'contract';

/** A contract is owed once it is on the calendar, whichever button puts it there. */
export function followStage(): void {
  // At 계약확정, 'none' becomes 'unpaid' for an unbilled job. When the stage moves on or back, that
  // 'unpaid' returns to 'none', but one that the user chose stays.
  const { stage, paymentStatus, eventId } = studioDraft.get();
  const origin = studioDraft.originOf('paymentStatus');
  if (stage !== '계약확정') {
    if (origin === CONTRACT) studioDraft.set({ paymentStatus: 'none' }, 'initial');
  } else if (paymentStatus === 'none' && origin !== 'user' && isUnbilled(findLiveEvent(eventId)))
    studioDraft.set({ paymentStatus: 'unpaid' }, CONTRACT);
}

/** A payment that a colleague books is shown, unless another state was chosen here. */
function followPayment(): void {
  // If 'unpaid' was loaded and the row now says 'paid', a form still at 'unpaid' follows. A form
  // that was set to something else no longer equals its loaded state and is left alone.
  const { eventId, paymentStatus, loadedPaymentStatus } = studioDraft.get();
  const job = findLiveEvent(eventId);
  const present = paymentFieldsOf(job);
  if (job && paymentStatus === loadedPaymentStatus && paymentStatus !== present.paymentStatus)
    studioDraft.set(present, 'initial');
}

export function bindStudioAutomatics(): void {
  rowsChanged.on(({ table, source, ids }) => {
    if (table !== 'cal_events') return;
    followPayment();
    if (source === 'remote') untickMovedDocuments(ids);
  });
  studioLoaded.on(applyPreferenceOnLoading);
  // A stored job keeps the payment state it was saved with; only a form without a row takes the
  // one that fits its stage.
  studioLoaded.on(() => {
    if (!loadedJob()) followStage();
  });
  studioDraft.on(({ keys, origin }) => {
    const isTyped = origin === 'user' && keys.includes('bizNumber');
    if (isTyped) followVatOfClient();
    if (origin === 'user' && keys.includes('stage')) followStage();
  });
  // The client is filled in first, because the VAT preference is read from the name and business
  // number that are then in the draft.
  onQsmClientInput.wrap('auto-vat', (fill, client) => {
    fill(client);
    followVatOfClient();
  });
}
