/** The figures of the displayed month. */

import { _getCachedGiroBills, isUrgent } from '../../books/documents/giro-bill';
import { beginsOn, isRecurring } from '../../books/recurrence';
import { sumOf } from '../../books/rules/amounts';
import { partyOf } from '../../books/rules/classify';
import { getEventLedgerNums, openEvents } from '../../books/rules/ledger/event-figures';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { canViewEvent, isDaysWork, isWork, viewerKey } from '../../books/visibility';
import { getWorkItems, kindOfWork } from '../../books/work-items';
import { derived } from '../../core/data/derived';
import { perEvent, perInputs } from '../../core/data/event-views';
import { state } from '../../core/state';
import { sameValue } from '../../core/sync/merge/values';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import type { Steps } from '../../core/values/slices';
import { daysIn, eventsDatedIn, eventsShownIn } from '../date-index';
import { shownMonth } from '../views';

/** A series counts as often as it takes place, and work over several days once. */
function countVisits(events: readonly CalendarEvent[], month: string): number {
  const days = daysIn(month);
  return sumOf(events, (event) =>
    isRecurring(event) ? Math.max(1, days.filter((day) => beginsOn(event, day)).length) : 1,
  );
}

const keyOfItems = () =>
  getWorkItems()
    .map(({ id, icon, name, color }) => `${id}\t${icon}\t${name}\t${color}`)
    .join();

const kindsOf = perInputs<string, (event: CalendarEvent) => string | undefined>();

/** As many as a click on the item's pill shows. */
function countWorkItems(events: readonly CalendarEvent[], month: string) {
  const items = getWorkItems();
  const kindOf = kindsOf('', [keyOfItems()], () => perEvent((event) => kindOfWork(event, items)));
  const kinds = events.map(kindOf);
  return items.map((item) => {
    const ofItem = events.filter((_, at) => kinds[at] === item.name);
    return { ...item, count: countVisits(ofItem, month) };
  });
}

interface Money {
  sales: number;
  unpaidCount: number;
  unpaidSum: number;
}

/** What a client's jobs come to, for as long as neither they nor the client's ledger change. */
const known = perInputs<string, Money>();

const moneyOfClient = (name: string, events: readonly CalendarEvent[]): Money =>
  known(name, [today(), getPartyLedger(name, true), ...events], () => {
    const open = openEvents(events);
    return {
      sales: sumOf(events, (event) => getEventLedgerNums(event).revenue),
      unpaidCount: open.length,
      unpaidSum: sumOf(open, ({ unpaid }) => unpaid),
    };
  });

function bookedByClient(month: string): ReadonlyMap<string, readonly CalendarEvent[]> {
  const clients = new Map<string, CalendarEvent[]>();
  for (const event of eventsDatedIn(month)) {
    if (!event.start_date.startsWith(month) || !canViewEvent(event)) continue;
    const name = partyOf(event, true);
    if (!clients.get(name)?.push(event)) clients.set(name, [event]);
  }
  return clients;
}

function addUpMoney(month: string): Money {
  const sums = Array.from(bookedByClient(month), ([name, events]) => moneyOfClient(name, events));
  return {
    sales: sumOf(sums, ({ sales }) => sales),
    unpaidCount: sumOf(sums, ({ unpaidCount }) => unpaidCount),
    unpaidSum: sumOf(sums, ({ unpaidSum }) => unpaidSum),
  };
}

function buildMonthStats() {
  const month = shownMonth();
  const events = eventsShownIn(month).filter(isWork);
  const jobs = events.filter(isDaysWork);
  const total = countVisits(jobs, month);
  const done = countVisits(
    jobs.filter((event) => event.is_done),
    month,
  );
  return {
    total,
    done,
    percent: total ? Math.round((done * 100) / total) : 0,
    urgentBills: _getCachedGiroBills().filter(isUrgent).length,
    workItems: countWorkItems(events, month),
    ...addUpMoney(month),
  };
}

let latest: ReturnType<typeof buildMonthStats> | undefined;

/** The first figures after a start need the ledgers of all the month's clients, while the calendar already takes input. */
export function* prepareMonthStats(): Steps<void> {
  if (latest?.total) return;
  for (const [name, events] of bookedByClient(shownMonth())) {
    moneyOfClient(name, events);
    yield;
  }
}

/**
 * The same record while the figures are the same. What a job has open depends on its client's events of other
 * months too.
 */
export const monthStats = derived(
  ['cal_events'],
  () => {
    const stats = buildMonthStats();
    if (!latest || !sameValue(stats, latest)) latest = stats;
    return latest;
  },
  () => shownMonth() + today() + viewerKey() + state.scopeFilter + keyOfItems(),
);
