/** A quote has one number: on its paper, on its job and in the vault. */

import { command } from '../../core/command';
import { eventsBy, eventsWhere } from '../../core/data/event-views';
import { getEventQuoteData } from '../../core/data/quote-data';
import { connectionStatus } from '../../core/sync/transfer/status';
import type { CalendarEvent } from '../../core/types';
import { instant } from '../../core/values/dates';
import { getQuoteSupplierConfig } from '../profile';
import { isSavedQuoteVaultEvent } from '../rules/classify';
import { quoteNumberPrefix } from './document';

const text = (value: unknown) => (typeof value === 'string' ? value : '');

export const ownQuoteNumber = (event: CalendarEvent) => text(getEventQuoteData(event)['quoteNo']);

const holdersOf = eventsBy((event) => ownQuoteNumber(event) || undefined);
/** By the job that was made of them. */
export const savedQuotesOf = eventsBy((event) =>
  isSavedQuoteVaultEvent(event) ? text(getEventQuoteData(event)['linkedEventId']) || undefined : undefined,
);

/** The number under which the event's quote went out or was saved; empty when it did neither. */
export function quoteNumberOf(event: CalendarEvent): string {
  const [saved] = savedQuotesOf(event.id);
  return ownQuoteNumber(event) || (saved ? ownQuoteNumber(saved) : '');
}

/** This number, or the next one that no other quote has. */
export function freeQuoteNumber(number: string): string {
  const [, prefix = '', digits = ''] = /^(.*?)(\d*)$/.exec(number) ?? [];
  let free = number;
  for (let next = Number(digits) + 1; holdersOf(free).length; next++)
    free = prefix + String(next).padStart(digits.length, '0');
  return free;
}

/**
 * Whether another saved quote had this one's number first. What went out from a job or was saved offline keeps its
 * number: a customer holds it.
 */
export function isNumberTaken(quote: CalendarEvent): boolean {
  const isEarlier = (other: CalendarEvent) => {
    const later = instant(quote.created_at) - instant(other.created_at);
    return later > 0 || (later === 0 && other.id < quote.id);
  };
  return (
    !getEventQuoteData(quote)['hasJobsNumber'] &&
    holdersOf(ownQuoteNumber(quote)).some(
      (other) => other.id !== quote.id && isSavedQuoteVaultEvent(other) && isEarlier(other),
    )
  );
}

/** A quote that went out from its job, or was saved offline, has a number that isn't of the vault's own sequence. */
const countedQuotes = eventsWhere((event) => {
  const { isSavedQuoteVault, hasJobsNumber } = getEventQuoteData(event);
  return Boolean(isSavedQuoteVault && !hasJobsNumber && ownQuoteNumber(event));
});

/** For a quote that is saved for the first time: the number under which its job has sent it, else a new one. */
export function numberToSave(job: CalendarEvent | undefined): { quoteNo: string; hasJobsNumber?: boolean } {
  const sent = job && ownQuoteNumber(job);
  const isSaved = (event: CalendarEvent) => Boolean(getEventQuoteData(event).isSavedQuoteVault);
  if (sent && !holdersOf(sent).some(isSaved)) return { quoteNo: sent, hasJobsNumber: true };
  if (connectionStatus().connection !== 'failed') return { quoteNo: nextQuoteNumber() };
  // The other devices count on meanwhile, and what a customer holds can't be numbered anew.
  const digits = 1000 + Math.floor(Math.random() * 9000);
  return { quoteNo: freeQuoteNumber(numberPrefix() + digits), hasJobsNumber: true };
}

const numberPrefix = () => `${quoteNumberPrefix(getQuoteSupplierConfig(), new Date().getFullYear())}-`;

/** The counter restarts with each prefix. Numbers of quotes in the trash are not given again. */
export const nextQuoteNumber = command('generateNextQuoteVaultNo', (): string => {
  const prefix = numberPrefix();
  const highest = countedQuotes()
    .map(ownQuoteNumber)
    .filter((number) => number.startsWith(prefix))
    .reduce((most, number) => Math.max(most, Number.parseInt(number.slice(prefix.length), 10) || 0), 0);
  return freeQuoteNumber(prefix + String(highest + 1).padStart(4, '0'));
});
