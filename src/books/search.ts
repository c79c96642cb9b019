/** What the filter and a search text leave of the events. */
import { perEvent } from '../core/data/event-views';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { hasFinancePermission } from '../core/user/rights';
import { holdsWords, hyphenatedPhone } from '../core/values/text';
import { ownQuoteNumber } from './quotes/numbers';
import { readable } from './readable';
import { fallsOn } from './recurrence';
import { isKeptOffCalendar, isVisible } from './visibility';
import { getWorkItems, kindOfWork } from './work-items';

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
    ownQuoteNumber(event),
    event.payment_status === 'giro' && BILL_WORDS,
  ]
    .join(' ')
    .toLowerCase(),
);

/** `query` is already trimmed and in lower case; an empty one matches everything. */
export const matchEventSearchQuery = (event: CalendarEvent, query: string) =>
  !query ||
  (holdsWords(searchTextOf(event), query) && holdsWords(searchTextOf(readable(event)), query)) ||
  (Boolean(PAYMENT_WORDS[event.payment_status ?? '']?.includes(query)) && hasFinancePermission());

/** What the calendar shows for a search text. The name of a kind of work finds its jobs; chosen above the calendar, no others. */
export function searchTest(text: string): (event: CalendarEvent) => boolean {
  const query = text.trim().toLowerCase();
  const items = getWorkItems();
  const kind = query && items.find(({ name }) => name.toLowerCase() === query)?.name;
  const isOfKind = (event: CalendarEvent) => Boolean(kind) && kindOfWork(event, items) === kind;
  if (kind && kind === state.chosenKind) return isOfKind;
  const phone = hyphenatedPhone(query);
  return (event) =>
    matchEventSearchQuery(event, query) ||
    isOfKind(event) ||
    (phone !== '' && matchEventSearchQuery(event, phone));
}

const isInView = (event: CalendarEvent) =>
  isVisible(event) &&
  (state.scopeFilter === 'all' || event.scope === state.scopeFilter) &&
  !isKeptOffCalendar(event);

/** What takes place on a day under the present filter: of the events known to lie on it, and of those that may. */
export const shownOn = (
  date: string,
  ofThisDay: readonly CalendarEvent[],
  others: readonly CalendarEvent[],
): CalendarEvent[] => [
  ...ofThisDay.filter((event) => !event.excluded_dates?.includes(date) && isInView(event)),
  ...others.filter((event) => fallsOn(event, date) && isInView(event)),
];
