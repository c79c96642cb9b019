/** The firm's money and work in a few numbers. */

import { _getCachedGiroBills } from '../books/documents/giro-bill';
import { isRecurring } from '../books/recurrence';
import { sumOf } from '../books/rules/amounts';
import { claimOfLedger, openAfterCredit } from '../books/rules/claims';
import { getPartyLedgers, type Ledger } from '../books/rules/ledgers';
import { canViewEvent, isDaysWork, isWork, viewerKey } from '../books/visibility';
import { eventsFallingOn } from '../calendar/date-index';
import { monthStats } from '../calendar/toolbar/month-stats';
import { eventsWhere } from '../core/event-views';
import { hasFinancePermission } from '../core/rights';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { today } from '../core/values/dates';

interface Tally {
  count: number;
  sum: number;
}

export interface StudioFigures {
  /** 1 to 12 */
  month: number;
  /** Without it every amount, and every count of unpaid things, is 0. */
  isFinancePermitted: boolean;
  todayCount: number;
  /** The month's events and their revenue. */
  revenue: Tally;
  donePercent: number;
  /** What clients owe and what suppliers are owed today, from whichever month. */
  receivables: Tally;
  payables: Tally;
  unpaidBills: Tally;
  overdue: CalendarEvent[];
  suppliers: [name: string, unpaid: number][];
}

const OVERDUE_ROWS = 3;
const SUPPLIER_ROWS = 5;

function tally(amounts: number[]): Tally {
  const positive = amounts.filter((amount) => amount > 0);
  return { count: positive.length, sum: positive.reduce((sum, amount) => sum + amount, 0) };
}

const isJob = (event: CalendarEvent) => canViewEvent(event) && isWork(event);

/** Set once a day, not for every event. */
let day = '';

const pastOpenJobs = eventsWhere(
  (event) =>
    !event.is_done && (event.end_date || event.start_date || '') < day && !isRecurring(event) && isJob(event),
  {
    key() {
      day = today();
      return day + viewerKey();
    },
  },
);

const openIn = (ledgers: ReadonlyMap<string, Ledger>): Tally => {
  const claims = Array.from(ledgers.values(), (ledger) => claimOfLedger(ledger));
  return {
    count: sumOf(claims, (claim) => openAfterCredit(claim).length),
    sum: sumOf(claims, ({ total }) => total),
  };
};

const NO_LEDGERS: ReadonlyMap<string, Ledger> = new Map();

export function computeStudioFigures(): StudioFigures {
  const stats = monthStats();
  const isFinancePermitted = hasFinancePermission();
  const purchases = isFinancePermitted ? getPartyLedgers(false) : NO_LEDGERS;
  const bills = isFinancePermitted ? _getCachedGiroBills() : [];

  const suppliers = new Map<string, number>();
  for (const [name, ledger] of purchases) suppliers.set(name, claimOfLedger(ledger).total);
  for (const client of state.clients) {
    if (client.grade !== 'partner' || client.is_deleted) continue;
    const name = (client.client_name || client.name || '').trim();
    if (name && !suppliers.has(name)) suppliers.set(name, 0);
  }

  return {
    month: state.currentMonth + 1,
    isFinancePermitted,
    todayCount: eventsFallingOn(today()).filter((event) => isJob(event) && isDaysWork(event)).length,
    revenue: { count: stats.total, sum: isFinancePermitted ? stats.sales : 0 },
    donePercent: stats.percent,
    receivables: openIn(isFinancePermitted ? getPartyLedgers(true) : NO_LEDGERS),
    payables: openIn(purchases),
    unpaidBills: tally(bills.map(({ isPaid, totalAmount }) => (isPaid ? 0 : totalAmount))),
    overdue: pastOpenJobs().slice(0, OVERDUE_ROWS),
    suppliers: [...suppliers].slice(0, SUPPLIER_ROWS),
  };
}
