/** What today's briefing shows, from the rows in memory. */

import { byStartTime, canViewEvent, isKeptOffCalendar } from '../../books/event-rules';
import { getEventLedgerNums, openBalance } from '../../books/rules/event-figures';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { monthOf } from '../../core/values/dates';

/** Rows of the memo table that hold settings. */
const SETTINGS_SCOPES = ['supplier_cfg', 'ai_memory'];

const spans = ({ start_date: start, end_date: end }: CalendarEvent, day: string) =>
  Boolean(start) && start.slice(0, 10) <= day && (end || start).slice(0, 10) >= day;

export function briefingFigures(day: string) {
  const month = monthOf(day);
  const visible = state.events.filter((event) => canViewEvent(event));
  const events: CalendarEvent[] = [];
  const unpaid: { event: CalendarEvent; remaining: number }[] = [];
  let monthRevenue = 0;
  for (const event of visible) {
    if (spans(event, day) && !isKeptOffCalendar(event)) events.push(event);
    const { revenue, remaining } = getEventLedgerNums(event);
    if (event.start_date?.startsWith(month)) monthRevenue += revenue;
    if (remaining > 0) unpaid.push({ event, remaining });
  }
  return {
    events: events.sort((a, b) => byStartTime(a, b, '99:99')),
    openMemos: state.memos.filter(
      (memo) => !memo.is_deleted && !memo.is_done && !SETTINGS_SCOPES.includes(memo.scope),
    ).length,
    monthRevenue,
    unpaidTotal: openBalance(visible),
    largestUnpaid: unpaid.sort((a, b) => b.remaining - a.remaining).slice(0, 3),
  };
}
