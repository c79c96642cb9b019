/** The period controls and the tree's nodes. `getPsmDateWindow` turns what they set into dates. */

import type { Period } from '../books/rules/ledger/filters';
import { command } from '../core/command';
import { state } from '../core/state';
import { formatDateYMD, monthOf, today } from '../core/values/dates';
import { type LedgerView, ledgerView, NO_TICKS } from '../ledger/view-state';
import { addedYears, offeredYears } from './state';

const DATE_NODES = ['today', 'daily', 'period'];
const BOOK_PREFIX = 'book:';

/**
 * The prefix keeps a book's name apart from the fixed keys: a book called "today" becomes
 * "book:today".
 */
export const bookNode = (book: string) => BOOK_PREFIX + book;
const calendarDay = () => state.selectedDate || today();

const firstOfMonth = (day: string) => `${monthOf(day)}-01`;

/** From a month that counts from 1 and may lie outside its year. */
function yearAndMonth(year: number, month: number) {
  // Date carries a month outside 1 to 12 into the neighbouring year: 2028 with month 0 gives
  // December 2027, and month 13 gives January 2029.
  const day = formatDateYMD(new Date(year, month - 1));
  return { year: day.slice(0, 4), month: day.slice(5, 7) };
}

/** Keeps what was typed; an empty bound becomes the first of the month, or the day itself. */
function rangeUpTo(day: string) {
  const { rangeStart, rangeEnd } = ledgerView.get();
  return { rangeStart: rangeStart || firstOfMonth(day), rangeEnd: rangeEnd || day };
}

/** A date node goes with the custom range: any other period leaves it. */
function setPeriod(period: Period, fields: Partial<LedgerView>): void {
  const { year = 'all' } = fields;
  // Fields without a year count as "all" and add nothing. A new year is put on offer before the
  // view changes to it.
  if (year !== 'all' && !offeredYears().includes(year)) addedYears.set([...addedYears.get(), year]);
  const leavesNode = period !== 'custom_range' && DATE_NODES.includes(ledgerView.get().psmTreeNode);
  ledgerView.patch({ period, ...fields, ...(leavesNode && { psmTreeNode: 'all' }) });
}

/**
 * Without an argument the current period is worked out again by the clock, which followToday
 * relies on. The ticks stay, unlike in onPsmYearMonthSelectChange. The whole table is computed
 * though one entry is used, so its entries must only read.
 */
export const onPsmPeriodChange = command('onPsmPeriodChange', (period: Period = ledgerView.get().period) => {
  const now = new Date();
  const thisMonth = yearAndMonth(now.getFullYear(), now.getMonth() + 1);
  const fields: Record<Period, Partial<LedgerView>> = {
    all: { year: 'all', month: 'all' },
    this_month: thisMonth,
    last_month: yearAndMonth(now.getFullYear(), now.getMonth()),
    this_year: { year: thisMonth.year, month: 'all' },
    year_month: ledgerView.get().year === 'all' ? { year: thisMonth.year } : {},
    custom_range: rangeUpTo(calendarDay()),
  };
  setPeriod(period, fields[period]);
});

export const onPsmYearMonthSelectChange = command(
  'onPsmYearMonthSelectChange',
  (choice: { year?: string; month?: string } = {}) => {
    // The choice may name just one of the two; the other stays as it is in the view. Only when
    // both are "all" does the period become "all".
    const { year, month } = { ...ledgerView.get(), ...choice };
    const period = year === 'all' && month === 'all' ? 'all' : 'year_month';
    setPeriod(period, { year, month, psmSelectedStatementIds: NO_TICKS });
  },
);

export const stepPsmYearMonth = command('stepPsmYearMonth', (months: number = 1) => {
  const { year, month } = ledgerView.get();
  const now = new Date();
  // Number("all") is NaN, so a missing month or year is taken from the clock. On 15 January 2028,
  // a step of -1 from "all" gives month 0 of 2028, which is December 2027.
  const from = Number(month) || now.getMonth() + 1;
  onPsmYearMonthSelectChange(yearAndMonth(Number(year) || now.getFullYear(), from + months));
});

export const resetPsmYearMonthAll = command('resetPsmYearMonthAll', () =>
  onPsmYearMonthSelectChange({ year: 'all', month: 'all' }),
);

/** "오늘거래" and "일일거래" show one day whatever the range says, so a typed range leaves them. */
export function setRange(range: Partial<Pick<LedgerView, 'rangeStart' | 'rangeEnd'>>): void {
  const node = ledgerView.get().psmTreeNode;
  // On the daily node a typed start moves the single day, so both bounds follow it. A typed end
  // goes to the other branch and turns the node into a range.
  if (node === 'daily' && range.rangeStart) ledgerView.patch({ ...range, rangeEnd: range.rangeStart });
  else ledgerView.patch({ ...range, ...(DATE_NODES.includes(node) && { psmTreeNode: 'period' }) });
}

function fieldsOfNode(node: string): Partial<LedgerView> {
  if (node.startsWith(BOOK_PREFIX))
    return { psmSelectedBook: node.slice(BOOK_PREFIX.length), psmSelectedVendor: '' };
  if (node === 'period') return { period: 'custom_range', ...rangeUpTo(today()) };
  if (node === 'today' || node === 'daily') {
    const day = node === 'today' ? today() : calendarDay();
    return { period: 'custom_range', rangeStart: day, rangeEnd: day };
  }
  const { period } = ledgerView.get();
  // A custom range came from a date node or was typed, and would go on cutting the list, so it is
  // dropped; other periods stay.
  return { psmSelectedVendor: '', period: period === 'custom_range' ? 'all' : period };
}

/** "이번 달" left open overnight is the new month's on its first day. */
export function followToday(): void {
  const { psmTreeNode, period } = ledgerView.get();
  // Patches the dates directly instead of selecting the node again, which would clear the book and
  // the ticks.
  if (psmTreeNode === 'today') ledgerView.patch(fieldsOfNode('today'));
  else if (['this_month', 'last_month', 'this_year'].includes(period)) onPsmPeriodChange(period);
}

export const selectPsmTreeNode = command('selectPsmTreeNode', (key: string = 'all') => {
  const node = key.trim() || 'all';
  // The node's own fields come last, as a book node has to overwrite the empty book above them.
  ledgerView.patch({
    psmTreeNode: node,
    psmSelectedBook: '',
    psmSelectedStatementIds: NO_TICKS,
    ...fieldsOfNode(node),
  });
});
