/** The figures of the displayed month. */

import { _getCachedGiroBills, isUrgent } from '../../books/documents/giro-bill';
import { sumOf } from '../../books/rules/amounts';
import { partyOf } from '../../books/rules/classify';
import { getEventLedgerNums, openAfterCredit } from '../../books/rules/event-figures';
import { getPartyLedger } from '../../books/rules/ledgers';
import { canViewEvent, viewerKey } from '../../books/visibility';
import { getWorkItems, type WorkItem } from '../../books/work-items';
import { derived } from '../../core/derived';
import { perEvent, perInputs } from '../../core/event-views';
import { sameValue } from '../../core/sync/merge/values';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { eventsDatedIn } from '../date-index';
import { shownMonth } from '../views';

/** By category, title tag, or any part of the item's name that is longer than one letter. */
function testFor({ name }: WorkItem) {
  const keywords = name.split(/[/·\s]+/).filter((part) => part.length >= 2);
  return ({ title, category }: CalendarEvent) =>
    category === name ||
    title?.includes(`[${name}]`) ||
    keywords.some((keyword) => title?.includes(keyword) || category?.includes(keyword));
}

const keyOfItem = ({ id, icon, name, color }: WorkItem) => `${id}\t${icon}\t${name}\t${color}`;
const keyOfItems = () => getWorkItems().map(keyOfItem).join();

/** Which of the work items an event names, by their places. */
const matcher = derived([keyOfItems], () => {
  const tests = getWorkItems().map(testFor);
  return perEvent((event) => tests.flatMap((names, at) => (names(event) ? at : [])));
});

function countWorkItems(events: readonly CalendarEvent[]) {
  const [items, matches] = [getWorkItems(), matcher()];
  const counts = items.map(() => 0);
  for (const event of events) for (const at of matches(event)) counts[at]!++;
  return items.map((item, at) => ({ ...item, count: counts[at]! }));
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
    const rows = events.map((event) => ({ ...getEventLedgerNums(event), event }));
    const open = openAfterCredit(rows);
    return {
      sales: sumOf(rows, ({ revenue }) => revenue),
      unpaidCount: open.length,
      unpaidSum: sumOf(open, ({ unpaid }) => unpaid),
    };
  });

function addUpMoney(events: readonly CalendarEvent[]): Money {
  const clients = new Map<string, CalendarEvent[]>();
  for (const event of events) {
    const name = partyOf(event, true);
    if (!clients.get(name)?.push(event)) clients.set(name, [event]);
  }
  const sums = Array.from(clients, ([name, ofClient]) => moneyOfClient(name, ofClient));
  return {
    sales: sumOf(sums, ({ sales }) => sales),
    unpaidCount: sumOf(sums, ({ unpaidCount }) => unpaidCount),
    unpaidSum: sumOf(sums, ({ unpaidSum }) => unpaidSum),
  };
}

function buildMonthStats() {
  const events = eventsDatedIn(shownMonth()).filter((event) => canViewEvent(event));
  const done = events.filter((event) => event.is_done).length;
  return {
    total: events.length,
    done,
    percent: events.length ? Math.round((done * 100) / events.length) : 0,
    urgentBills: _getCachedGiroBills().filter(isUrgent).length,
    workItems: countWorkItems(events),
    ...addUpMoney(events.filter((event) => event.start_date.startsWith(shownMonth()))),
  };
}

let latest: ReturnType<typeof buildMonthStats> | undefined;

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
  () => shownMonth() + today() + viewerKey() + keyOfItems(),
);
