/** The firm's money and work in a few numbers. */

import { _getCachedGiroBills } from '../books/documents/giro-bill';
import { claimOfLedger, openAfterCredit } from '../books/rules/claims/claims';
import { getPartyLedgers, type Ledger } from '../books/rules/ledger/ledgers';
import { canViewEvent, isDaysWork, isWork } from '../books/visibility';
import { eventsFallingOn } from '../calendar/date-index';
import { getOverdueIncompleteEvents } from '../calendar/day-panel/overdue';
import { monthStats } from '../calendar/toolbar/month-stats';
import { perInputs } from '../core/data/event-views';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { hasFinancePermission } from '../core/user/rights';
import { today } from '../core/values/dates';

interface Tally {
  count: number;
  sum: number;
}

const OVERDUE_ROWS = 3;
const SUPPLIER_ROWS = 5;

function tally(amounts: number[]): Tally {
  const positive = amounts.filter((amount) => amount > 0);
  return { count: positive.length, sum: positive.reduce((sum, amount) => sum + amount, 0) };
}

const isJob = (event: CalendarEvent) => canViewEvent(event) && isWork(event);

type Ledgers = ReadonlyMap<string, Ledger>;

const known = perInputs<'receivables' | 'payables', Tally>();

/** What is open on one side of the books, which most changes leave as it is. */
const openIn = (side: 'receivables' | 'payables', ledgers: Ledgers): Tally =>
  known(side, [ledgers, today()], () => {
    const open = { count: 0, sum: 0 };
    for (const ledger of ledgers.values()) {
      const claim = claimOfLedger(ledger);
      if (!claim.total) continue;
      open.count += openAfterCredit(claim).length;
      open.sum += claim.total;
    }
    return open;
  });

const NO_LEDGERS: Ledgers = new Map();

/** The first suppliers with what each is owed: those of the books, then partners without a purchase. */
function firstSuppliers(purchases: Ledgers): [name: string, unpaid: number][] {
  const suppliers = new Map<string, number>();
  for (const [name, ledger] of purchases) {
    if (suppliers.size === SUPPLIER_ROWS) break;
    suppliers.set(name, claimOfLedger(ledger).total);
  }
  for (const client of state.clients) {
    if (suppliers.size === SUPPLIER_ROWS) break;
    if (client.grade !== 'partner' || client.is_deleted) continue;
    const name = (client.client_name || client.name || '').trim();
    if (name && !suppliers.has(name)) suppliers.set(name, 0);
  }
  return [...suppliers];
}

export type StudioFigures = ReturnType<typeof computeStudioFigures>;

export function computeStudioFigures() {
  const stats = monthStats();
  const isFinancePermitted = hasFinancePermission();
  const purchases = isFinancePermitted ? getPartyLedgers(false) : NO_LEDGERS;
  const bills = isFinancePermitted ? _getCachedGiroBills() : [];

  return {
    month: state.currentMonth + 1,
    /** Without it every amount, and every count of unpaid things, is 0. */
    isFinancePermitted,
    todayCount: eventsFallingOn(today()).filter((event) => isJob(event) && isDaysWork(event)).length,
    /** The month's events and their revenue. */
    revenue: { count: stats.total, sum: isFinancePermitted ? stats.sales : 0 },
    donePercent: stats.percent,
    /** What clients owe and what suppliers are owed today, from whichever month. */
    receivables: openIn('receivables', isFinancePermitted ? getPartyLedgers(true) : NO_LEDGERS),
    payables: openIn('payables', purchases),
    unpaidBills: tally(bills.map(({ isPaid, totalAmount }) => (isPaid ? 0 : totalAmount))),
    overdue: getOverdueIncompleteEvents().slice(0, OVERDUE_ROWS),
    suppliers: firstSuppliers(purchases),
  };
}
