import { savedQuotesOf } from '../../books/quotes/numbers';
import { isOffer } from '../../books/rules/classify';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { replacedDeposit } from '../../books/rules/settlement/replaced-payment';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import {
  clientOf,
  findSavedQuote,
  isSameOffer,
  nextOrSameVersion,
  vaultDataOf,
  withVaultData,
} from '../vault/saved-quote';
import { recipientOf } from './client';
import { QUOTE_TITLE, readStudio, studioDraft, titleOfItems } from './draft';
import { findLiveEvent, hasUnsavedText, titleThatHolds, withTextsOfJob } from './form-of';
import { firstJobIdOf, inventJobTitle, isUnbilled, jobRows, keepsItsMoney } from './job';
import { isPaidByAnother } from './which-job';

export interface Answers {
  /** The total that the user has read. */
  read: number;
  /** The user was asked which job this is. */
  isJobChosen?: boolean;
  /** What came in for a new job besides a deposit that is in the books already. */
  received?: number;
}

/**
 * "Paid" and "unpaid", chosen for a job that keeps the price that was read, are marked as on its badge: a deposit that
 * the one replaces comes back with the other.
 */
function markOf(job: CalendarEvent, read: number): 'paid' | 'unpaid' | undefined {
  const { paymentStatus: status, loadedPaymentStatus: before, priced } = readStudio();
  const isRepriced = [Number(job.amount), read].some((total) => total !== priced.grandTotal);
  if (status === before || isRepriced || isUnbilled(job) || keepsItsMoney(job)) return undefined;
  const mark = status === 'billed' && replacedDeposit(job) ? 'unpaid' : status;
  return mark === 'paid' || mark === 'unpaid' ? mark : undefined;
}

/** The job and all rows that change with it, and what they were made of. Changes nothing. */
export function changeOfJob({ read, received }: Answers) {
  const form = readStudio();
  const [stored, quote] = [findLiveEvent(form.eventId), findSavedQuote(form.vaultId)];
  const mark = stored && markOf(stored, read);
  if (mark) form.paymentStatus = form.loadedPaymentStatus;
  form.title = titleThatHolds() || inventJobTitle(form);
  const own = stored && quote ? withTextsOfJob(form, stored) : form;
  const doc = stored && quote && isPaidByAnother(stored, quote) ? { ...own, ...recipientOf(stored) } : own;
  const isRaised = stored && doc.priced.grandTotal > read;
  const firstId = quote && !vaultDataOf(quote).linkedEventId ? firstJobIdOf(quote) : undefined;
  const newId = findRow('cal_events', firstId) ? undefined : firstId;
  const rows = jobRows(doc, stored, newId, isRaised ? read : received);
  return { form, stored, quote, doc, mark, rows, job: rows[0]! };
}
export type JobChange = ReturnType<typeof changeOfJob>;

/** The saved quote of a job that was opened by itself. Where there are several, none is known to be the agreed one. */
function quoteBehind(job: CalendarEvent | undefined): CalendarEvent | undefined {
  const [quote, ...others] = job && !keepsItsMoney(job) ? savedQuotesOf(job.id) : [];
  return quote && !others.length ? findSavedQuote(quote.id) : undefined;
}

/**
 * The saved quote of the job. What was agreed on is the offer from now on: opened again, the refused one would be billed and
 * printed. Nothing where the quote stays as it is.
 */
export function agreedQuote({ form, stored, quote, job }: JobChange) {
  const offer = quote ?? quoteBehind(stored);
  // The open quote takes a new title or phone number too: nothing that was typed is left unsaved.
  const isChanged = offer && (!isSameOffer(offer, form) || (quote && hasUnsavedText()));
  const isRevised = isChanged && clientOf(offer) === form.client;
  // The job's title begins with its work stage.
  const title = quote ? titleThatHolds() : titleWithoutTag(form.title);
  const agreed = isRevised
    ? nextOrSameVersion(offer, {
        ...form,
        title: title || titleOfItems(form, QUOTE_TITLE),
        date: offer.start_date,
        stage: vaultDataOf(offer).quoteStage,
      })
    : quote;
  if (!agreed) return undefined;
  const { linkedEventId, quoteStage } = vaultDataOf(agreed);
  const isStageChosen = studioDraft.originOf('stage') === 'user';
  const isAccepted = !isOffer(job) && (!stored || isOffer(stored));
  if (!isRevised && !isStageChosen && !isAccepted && linkedEventId === job.id) return undefined;
  const stage = isStageChosen ? form.stage : isAccepted ? '계약확정' : quoteStage;
  // Without the link, promoting the saved quote later would book the same sale a second time.
  return { row: withVaultData(agreed, { linkedEventId: job.id, quoteStage: stage }), stage, isRevised };
}
