import { savedQuotesOf } from '../../books/quotes/numbers';
import { isOffer } from '../../books/rules/classify';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import type { CalendarEvent } from '../../core/types';
import {
  clientOf,
  findSavedQuote,
  isSameOffer,
  nextOrSameVersion,
  vaultDataOf,
  withVaultData,
} from '../vault/saved-quote';
import { QUOTE_TITLE, type StudioDocument, studioDraft, titleOfItems } from './draft';
import { hasUnsavedText, titleThatHolds } from './form-of';
import { keepsItsMoney } from './job';

/** The saved quote of a job that was opened by itself. Where there are several, none is known to be the agreed one. */
function quoteBehind(job: CalendarEvent | undefined): CalendarEvent | undefined {
  const [quote, ...others] = job && !keepsItsMoney(job) ? savedQuotesOf(job.id) : [];
  return quote && !others.length ? findSavedQuote(quote.id) : undefined;
}

/**
 * The saved quote of a job that is booked with this form. What was agreed on is the offer from now on: opened again, the
 * refused one would be billed and printed. Nothing where the quote stays as it is.
 */
export function agreedQuote(
  form: StudioDocument,
  job: CalendarEvent,
  stored: CalendarEvent | undefined,
  quote: CalendarEvent | undefined,
) {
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
