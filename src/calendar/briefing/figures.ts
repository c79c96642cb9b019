/** What today's briefing shows, from the rows in memory. */

import { byStartTime } from '../../books/recurrence';
import { sumOf } from '../../books/rules/amounts';
import { claimOfLedger } from '../../books/rules/claims';
import { getEventLedgerNums, openAfterCredit } from '../../books/rules/event-figures';
import { getPartyLedgers, type Ledger } from '../../books/rules/ledgers';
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

/** What a client owes on that day, and what came in for it already. Planned work is no debt yet. */
function openRowsOf(ledger: Ledger, day: string) {
  const { open, credits } = claimOfLedger(ledger, day);
  return [
    ...open.map(({ row, amount }) => ({ event: row.rawEvent, unpaid: amount, credit: 0 })),
    ...credits.map(({ row, amount }) => ({ event: row.rawEvent, unpaid: 0, credit: amount })),
  ];
}

export function briefingFigures(day: string) {
  const month = monthOf(day);
  const events = eventsFallingOn(day).filter((event) => isDaysWork(event) && canViewEvent(event));
  const booked = eventsDatedIn(month).filter(
    (event) => event.start_date.startsWith(month) && canViewEvent(event),
  );
  const open = openAfterCredit(
    [...getPartyLedgers(true).values()]
      .flatMap((ledger) => openRowsOf(ledger, day))
      .filter(({ event }) => canViewEvent(event)),
  );
  return {
    events: events.sort((a, b) => byStartTime(a, b, '99:99')),
    openMemos: state.memos.filter(isOpenPostit).length,
    monthRevenue: sumOf(booked, (event) => getEventLedgerNums(event).revenue),
    unpaidTotal: sumOf(open, ({ unpaid }) => unpaid),
    largestUnpaid: open.sort((a, b) => b.unpaid - a.unpaid).slice(0, 3),
  };
}
