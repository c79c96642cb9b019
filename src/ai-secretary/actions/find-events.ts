/** Finds the event that a sentence means. */
import { getLedgerData, isSavedQuoteVaultEvent } from '../../books/rules/classify';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import type { IntentParams } from '../intent';
import { tellableEvents } from '../schedule';

const MOST = 5;
/** A shorter piece of an id would match by chance. */
const SHORTEST_ID = 8;

let lastCreatedId = '';
export const noteCreatedEvent = (id: string) => {
  lastCreatedId = id;
};

/**
 * Hangul syllables, Latin letters and digits stay, other signs part the words, and pieces of one
 * character drop out: "A동 간판!" gives "a동" and "간판".
 */
const tokensOf = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^가-힣a-z0-9\s]/g, ' ')
    .split(/\s+/)
    .filter((token) => token.length >= 2);

const textOf = ({ title, client_name, description }: CalendarEvent) =>
  `${title} ${client_name ?? ''} ${description ?? ''}`.toLowerCase();

const changedAt = (event: CalendarEvent) => event.updated_at || event.start_date;

/** At most five, the best first. */
export function findCalendarEventsForAiAction(params: IntentParams): CalendarEvent[] {
  const isTellable = tellableEvents();
  const mayMean = (event: CalendarEvent) =>
    !event.is_deleted && isTellable(event) && !isSavedQuoteVaultEvent(event);

  // The event created last answers first. If it isn't found or may not be meant, the search goes
  // on by id and then by words.
  const created = params.isLastCreated && state.events.find(({ id }) => id === lastCreatedId);
  if (created && mayMean(created)) return [created];
  const id = params.eventId?.trim() ?? '';
  const named =
    id.length >= SHORTEST_ID && state.events.find((event) => event.id.startsWith(id) && mayMean(event));
  if (named) return [named];

  const date = params.date?.trim() ?? '';
  // The first of the three that isn't blank gives the words; the others are not searched for.
  const keyword = [params.keyword, params.title, params.vendorName].map((text) => text?.trim()).find(Boolean);
  const tokens = tokensOf(keyword ?? '');
  const rate = (event: CalendarEvent) => {
    const text = tokens.length ? textOf(event) : '';
    const hits = tokens.filter((token) => text.includes(token)).length;
    const isThatDay = date !== '' && event.start_date === date;
    const isFound = hits > 0 || (!tokens.length && isThatDay);
    // A word that is found counts 40, the named day adds 50 and another day takes 20: one word on
    // the day makes 90, two words on another day 60. Without words, the day alone makes 50.
    return { event, hits, score: isFound ? hits * 40 + (isThatDay ? 50 : date ? -20 : 0) : 0 };
  };
  const found = state.events
    .map(rate)
    .filter(
      ({ event, score }) => score > 0 && mayMean(event) && getLedgerData(event).showOnCalendar !== false,
    )
    .sort((a, b) => b.score - a.score || (changedAt(a.event) < changedAt(b.event) ? 1 : -1));
  // Where some hold every word that was said, those that share a single word with it aren't meant.
  const complete = found.filter(({ hits }) => hits === tokens.length);
  // Without words, hits and tokens.length are both zero, so `complete` then holds everything that
  // was found.
  return (complete.length ? complete : found).slice(0, MOST).map(({ event }) => event);
}
