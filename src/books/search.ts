/** What a search text and the filter leave of the events. */
import { perEvent } from '../core/event-views';
import { hasFinancePermission } from '../core/rights';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { fallsOn } from './recurrence';
import { isKeptOffCalendar, isVisible } from './visibility';

/** By these an event is found although its title doesn't hold them. They tell who owes money. */
const PAYMENT_WORDS: Record<string, string> = {
  unpaid: '미수금 입금대기',
  billed: '미수금 입금대기',
  partial: '미수금 입금대기 선금 잔금',
  paid: '수금완료',
};
const BILL_WORDS = '지로 공과금 세금 통행료 범칙금';

const searchTextOf = perEvent((event) =>
  [
    event.title,
    event.description,
    event.owner_name,
    event.category,
    event.client_name,
    event.location,
    event.contact_phone,
    event.payment_status === 'giro' && BILL_WORDS,
  ]
    .join(' ')
    .toLowerCase(),
);

/** `query` is already trimmed and in lower case; an empty one matches everything. */
export const matchEventSearchQuery = (event: CalendarEvent, query: string) =>
  !query ||
  searchTextOf(event).includes(query) ||
  (Boolean(PAYMENT_WORDS[event.payment_status ?? '']?.includes(query)) && hasFinancePermission());

/**
 * The events shown on a day under the present filter and search text: of those known to lie on it, and of
 * those that may.
 */
export function shownOn(
  date: string,
  ofThisDay: readonly CalendarEvent[],
  others: readonly CalendarEvent[],
): CalendarEvent[] {
  const query = state.searchQuery.trim().toLowerCase();
  const scope = state.scopeFilter;
  const passes = (event: CalendarEvent) =>
    (scope === 'all' || event.scope === scope) &&
    !isKeptOffCalendar(event) &&
    matchEventSearchQuery(event, query);
  return [
    ...ofThisDay.filter(
      (event) => isVisible(event) && !event.excluded_dates?.includes(date) && passes(event),
    ),
    ...others.filter((event) => fallsOn(event, date) && isVisible(event) && passes(event)),
  ];
}
