/** The figures of the displayed month. */

import { canViewEvent, viewerKey } from '../../books/event-rules';
import { sumOf } from '../../books/rules/amounts';
import { getEventLedgerNums, sumOfOpenRows } from '../../books/rules/event-figures';
import { derived } from '../../core/derived';
import { perEvent } from '../../core/event-views';
import type { CalendarEvent } from '../../core/types';
import { eventsDatedIn } from '../date-index';
import { shownMonth } from '../views';
import { getWorkItems, type WorkItem } from '../work-items/work-items';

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

function buildMonthStats() {
  const events = eventsDatedIn(shownMonth()).filter((event) => canViewEvent(event));
  const done = events.filter((event) => event.is_done).length;
  const ofMonth = events.filter((event) => event.start_date.startsWith(shownMonth()));
  const money = ofMonth.map((event) => ({ ...getEventLedgerNums(event), event }));
  return {
    total: events.length,
    done,
    percent: events.length ? Math.round((done * 100) / events.length) : 0,
    workItems: countWorkItems(events),
    sales: sumOf(money, ({ revenue }) => revenue),
    unpaidCount: money.filter(({ unpaid }) => unpaid > 0).length,
    unpaidSum: sumOfOpenRows(money),
  };
}

/** What a job has open depends on its client's events of other months too. */
export const monthStats = derived(
  ['cal_events'],
  buildMonthStats,
  () => shownMonth() + viewerKey() + keyOfItems(),
);
