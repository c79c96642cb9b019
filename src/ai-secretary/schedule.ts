/** The events that the assistant may tell of. */

import { isSameParty } from '../books/party/vendors';
import { readable } from '../books/readable';
import { byStartTime } from '../books/recurrence';
import { isGiroBillEvent, isLedgerDocument, isSavedQuoteVaultEvent } from '../books/rules/classify';
import { matchEventSearchQuery } from '../books/search';
import { canUserViewEvent, isOpenTo } from '../books/visibility';
import { eventsFallingOn } from '../calendar/date-index';
import { inStoredOrder } from '../core/data/row-index';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { getKnownVendorList } from './money/parties';
import { canAccessFinanceForAi } from './money/rights';

export interface Hit {
  /** The day asked for; the event's first day when none was. */
  date: string;
  event: CalendarEvent;
}

/** 하늘카페 2호점 is another client than 하늘카페, whose name its jobs hold as well. */
export function isOfAnother(party: string | undefined): (event: CalendarEvent) => boolean {
  const isKnown = party !== undefined && getKnownVendorList().includes(party);
  return ({ client_name: client }) => isKnown && Boolean(client) && !isSameParty(client!, party);
}

export const isMoneyDocument = (event: CalendarEvent) =>
  isLedgerDocument(event) || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event);

/** Without the finance right, whatever carries amounts in its title or memo doesn't exist. */
export function tellableEvents(): (event: CalendarEvent) => boolean {
  const user = state.currentUser;
  if (canAccessFinanceForAi()) return (event) => !event.is_deleted && isOpenTo(event, user);
  return (event) => canUserViewEvent(event, user, () => false) && !isMoneyDocument(event);
}

/** An event as the assistant may tell of it. Whoever changes one looks it up by its id. */
export const toldEvent = (event: CalendarEvent) => readable(event, canAccessFinanceForAi);

/** Each day's events by their time. Without days: every event that holds the keyword, the newest first. */
export function collectEventsForDateRange(dates: readonly string[], said = ''): Hit[] {
  const keyword = said.trim().toLowerCase();
  const isTellable = tellableEvents();
  const fits = (event: CalendarEvent) =>
    !event.is_deleted && matchEventSearchQuery(event, keyword) && isTellable(event);
  if (dates.length) {
    return dates.flatMap((date) =>
      eventsFallingOn(date)
        .filter(fits)
        .sort((a, b) => byStartTime(a, b, '') || inStoredOrder(a, b))
        .map((event) => ({ date, event: toldEvent(event) })),
    );
  }
  if (!keyword) return [];
  return state.events
    .filter(fits)
    .map((event) => ({ date: event.start_date ?? '', event: toldEvent(event) }))
    .sort((a, b) => (a.date === b.date ? 0 : a.date < b.date ? 1 : -1));
}
