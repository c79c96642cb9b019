/** The jobs that the sign tools' pickers offer. */
import { customerViewOf } from '../books/customer-view';
import {
  isBookEntry,
  isGiroBillEvent,
  isOpeningBalance,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
} from '../books/rules/classify';
import { matchEventSearchQuery } from '../books/search';
import { canViewEvent } from '../books/visibility';
import { datedMonths, eventsDatedIn } from '../calendar/date-index';
import { type EventList, perList } from '../core/data/event-views';
import { getEventQuoteData } from '../core/data/quote-data';
import { findRow } from '../core/data/rows';
import { getEventImages } from '../core/device/images';
import { pictureKey } from '../core/sync/merge/image-sources';
import type { CalendarEvent } from '../core/types';
import { newestFirst } from '../core/values/best';
import { today } from '../core/values/dates';

/** What a job's work is called on papers for its customer: the 간판 of the visit "간판 실측". */
export const workOf = (event: CalendarEvent) =>
  customerViewOf(event).title.replace(/(?<=\S)\s+(?:실측|답사)$/, '');

/** Without reading the pictures' text, which may be long. */
export const hasImages = ({ image_data, images }: CalendarEvent & { images?: unknown }) =>
  Boolean(image_data) || (Array.isArray(images) && images.length > 0);

/** The photos of the site: the proofs that the customer has seen lie among a job's pictures too. */
export function sitePhotosOf(event: CalendarEvent): readonly string[] {
  const { proofCards } = getEventQuoteData(event);
  const images = getEventImages(event);
  return proofCards?.length ? images.filter((source) => !proofCards.includes(pictureKey(source))) : images;
}

export const imageCountLabel = (event: CalendarEvent, label: (count: number) => string) => {
  const { length } = sitePhotosOf(event);
  return length > 0 ? label(length) : '';
};

const latestFirst = perList((events) => events.toSorted((a, b) => newestFirst(a.start_date, b.start_date)));

/**
 * Today's jobs, then back in time, then those that are planned. By the calendar's own index: sorting all jobs
 * would take longer than opening the rest of the window.
 */
function* jobsFromToday(): Generator<CalendarEvent> {
  const day = today();
  const thisMonth = day.slice(0, 7);
  const startingIn = (month: string): EventList =>
    latestFirst(eventsDatedIn(month)).filter(({ start_date }) => start_date.startsWith(month));
  const months = datedMonths();
  for (const month of months) {
    if (month <= thisMonth) yield* startingIn(month).filter(({ start_date }) => start_date <= day);
  }
  for (const month of months.reverse()) {
    if (month >= thisMonth)
      yield* startingIn(month)
        .toReversed()
        .filter(({ start_date }) => start_date > day);
  }
}

/** Money that moved, or has to, is no work to make a paper about; nor is what the firm bought, as long as it has no photos. */
const isMoneyAlone = (event: CalendarEvent) =>
  isSettlementVoucher(event) ||
  isOpeningBalance(event) ||
  isGiroBillEvent(event) ||
  (isPurchaseStatementEvent(event) && (isBookEntry(event) || !hasImages(event)));

/** The saved quote of a job that is on the calendar: what is kept with it, nobody finds at the job. */
function isQuoteOfJob(event: CalendarEvent): boolean {
  const { linkedEventId } = getEventQuoteData(event);
  const job = isSavedQuoteVaultEvent(event) && findRow('cal_events', String(linkedEventId ?? ''));
  return Boolean(job && !job.is_deleted);
}

/** The first jobs in which every word of a text stands, or the day; all of them can be found. */
export function findJobs(
  text: string,
  most: number,
  isWanted: (event: CalendarEvent) => boolean = () => true,
): CalendarEvent[] {
  const words = text.toLowerCase().split(/\s+/).filter(Boolean);
  const matches = (event: CalendarEvent) =>
    words.every((word) => event.start_date.includes(word) || matchEventSearchQuery(event, word));
  const found: CalendarEvent[] = [];
  for (const event of jobsFromToday()) {
    if (
      event.is_deleted ||
      isMoneyAlone(event) ||
      isQuoteOfJob(event) ||
      !isWanted(event) ||
      !canViewEvent(event) ||
      !matches(event)
    )
      continue;
    found.push(event);
    if (found.length === most) break;
  }
  return found;
}
