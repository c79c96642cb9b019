/** The firm's money and work in a few numbers. */

import { _getCachedGiroBills } from '../books/documents/giro-bill';
import { canViewEvent, doesEventOccurOnDate, isKeptOffCalendar, isRecurring } from '../books/event-rules';
import { getEventLedgerNums } from '../books/rules/event-figures';
import { buildAllEnrichedPsmStatements } from '../books/rules/ledgers';
import { eventsDatedIn } from '../calendar/date-index';
import { shownMonth } from '../calendar/views';
import { hasFinancePermission } from '../core/rights';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { today } from '../core/values/dates';

export interface Tally {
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

const isJob = (event: CalendarEvent) => canViewEvent(event) && !isKeptOffCalendar(event);

function scanEvents(day: string) {
  const overdue: CalendarEvent[] = [];
  let todayCount = 0;
  // The dates come first: they rule out most events, and cost nothing to compare.
  for (const event of state.events) {
    const { start_date: start = '' } = event;
    const end = event.end_date || start;
    if (start > day) continue;
    if (end >= day || isRecurring(event)) {
      if (doesEventOccurOnDate(event, day) && isJob(event)) todayCount++;
    } else if (overdue.length < OVERDUE_ROWS && !event.is_done && isJob(event)) overdue.push(event);
  }
  return { overdue, todayCount };
}

export function computeStudioFigures(day = today()): StudioFigures {
  const { overdue, todayCount } = scanEvents(day);
  const ofMonth = eventsDatedIn(shownMonth()).filter((event) => canViewEvent(event));
  const isFinancePermitted = hasFinancePermission();
  const money = isFinancePermitted ? ofMonth.map(getEventLedgerNums) : [];
  const purchases = isFinancePermitted ? buildAllEnrichedPsmStatements(false) : [];
  const bills = isFinancePermitted ? _getCachedGiroBills() : [];

  const suppliers = new Map<string, number>();
  for (const { vendorName, unpaidAmount } of purchases) {
    suppliers.set(vendorName, (suppliers.get(vendorName) ?? 0) + unpaidAmount);
  }
  for (const client of state.clients) {
    if (client.grade !== 'partner' || client.is_deleted) continue;
    const name = (client.client_name || client.name || '').trim();
    if (name && !suppliers.has(name)) suppliers.set(name, 0);
  }

  const done = ofMonth.filter((event) => event.is_done).length;
  return {
    month: state.currentMonth + 1,
    isFinancePermitted,
    todayCount,
    revenue: { count: ofMonth.length, sum: tally(money.map(({ revenue }) => revenue)).sum },
    donePercent: ofMonth.length ? Math.round((done / ofMonth.length) * 100) : 0,
    receivables: tally(money.map(({ unpaid }) => unpaid)),
    payables: tally(purchases.map(({ isPaid, unpaidAmount }) => (isPaid ? 0 : unpaidAmount))),
    unpaidBills: tally(bills.map(({ isPaid, totalAmount }) => (isPaid ? 0 : totalAmount))),
    overdue,
    suppliers: [...suppliers].slice(0, SUPPLIER_ROWS),
  };
}
