/** What today's briefing shows, from the rows in memory. */

import { byStartTime } from '../../books/recurrence';
import { sumOf } from '../../books/rules/amounts';
import { claimOfLedger, openAfterCredit } from '../../books/rules/claims/claims';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { getPartyLedgers } from '../../books/rules/ledger/ledgers';
import { canViewEvent, isDaysWork, isOwnedByMe } from '../../books/visibility';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { monthOf } from '../../core/values/dates';
import { eventsDatedIn, eventsFallingOn } from '../date-index';

/** Messages and settings lie in the same table, and nobody ticks them off. */
const isOpenPostit = (memo: Memo) =>
  !memo.is_deleted &&
  !memo.is_done &&
  (memo.scope === 'work' || (memo.scope === 'personal' && isOwnedByMe(memo)));

/**
 * `day` is a date such as '2026-03-10'. Revenue covers its whole month, later days included, while
 * the claims are taken as of the day itself.
 */
export function briefingFigures(day: string) {
  const month = monthOf(day);
  const events = eventsFallingOn(day).filter((event) => isDaysWork(event) && canViewEvent(event));
  // The start date decides the month: a job from 28 February to 2 March is revenue of February
  // alone.
  const booked = eventsDatedIn(month).filter(
    (event) => event.start_date.startsWith(month) && canViewEvent(event),
  );
  // Visibility is checked after the credit has been set off, so a job hidden from the user still
  // takes part in that and only then drops out.
  const open = [...getPartyLedgers(true).values()]
    .flatMap((ledger) => openAfterCredit(claimOfLedger(ledger, day)))
    .filter(({ row }) => canViewEvent(row.rawEvent))
    .map(({ row, amount }) => ({ event: row.rawEvent, unpaid: amount }));
  // Both sorts work in place, but on arrays newly made by the steps above. The total covers all
  // open claims, not just the three largest.
  return {
    events: events.sort((a, b) => byStartTime(a, b, '99:99')),
    openMemos: state.memos.filter(isOpenPostit).length,
    monthRevenue: sumOf(booked, (event) => getEventLedgerNums(event).revenue),
    unpaidTotal: sumOf(open, ({ unpaid }) => unpaid),
    largestUnpaid: open.sort((a, b) => b.unpaid - a.unpaid).slice(0, 3),
  };
}
