/** The figures of the displayed month. */

import { canViewEvent, viewerKey } from '../../books/event-rules';
import { sumOf } from '../../books/rules/amounts';
import { getEventLedgerNums, openBalance } from '../../books/rules/event-figures';
import { derived } from '../../core/derived';
import type { CalendarEvent } from '../../core/types';
import { eventsDatedIn } from '../date-index';
import { shownMonth } from '../views';
import { getWorkItems, type WorkItem } from '../work-items/work-items';

/** By category, title tag, or any part of the item's name that is longer than one letter. */
function countForWorkItem(events: readonly CalendarEvent[], name: string): number {
  const keywords = name.split(/[/·\s]+/).filter((part) => part.length >= 2);
  return events.filter(
    ({ title, category }) =>
      category === name ||
      title?.includes(`[${name}]`) ||
      keywords.some((keyword) => title?.includes(keyword) || category?.includes(keyword)),
  ).length;
}

function buildMonthStats() {
  const events = eventsDatedIn(shownMonth()).filter((event) => canViewEvent(event));
  const done = events.filter((event) => event.is_done).length;
  const ofMonth = events.filter((event) => event.start_date.startsWith(shownMonth()));
  const money = ofMonth.map(getEventLedgerNums);
  return {
    total: events.length,
    done,
    percent: events.length ? Math.round((done * 100) / events.length) : 0,
    workItems: getWorkItems().map((item) => ({ ...item, count: countForWorkItem(events, item.name) })),
    sales: sumOf(money, ({ revenue }) => revenue),
    unpaidCount: money.filter(({ unpaid }) => unpaid > 0).length,
    unpaidSum: openBalance(ofMonth),
  };
}

const keyOfItem = ({ id, icon, name, color }: WorkItem) => `${id}\t${icon}\t${name}\t${color}`;

/** What a job has open depends on its client's events of other months too. */
export const monthStats = derived(
  ['cal_events'],
  buildMonthStats,
  () => shownMonth() + viewerKey() + getWorkItems().map(keyOfItem).join(),
);
