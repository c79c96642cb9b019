/*
 * Runs period commands and tree nodes in sequence on the shared ledger view and compares the date
 * window that comes out of it. The clock and the calendar day are set apart on purpose, so a
 * result shows which of the two a command went by. Each case also tells whether the selected party
 * and the ticks outlive the steps.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { state } from '../core/state';
import { getPsmDateWindow } from '../ledger/view-rows';
import { INITIAL_LEDGER_VIEW, ledgerView } from '../ledger/view-state';
import { onPsmPeriodChange, selectPsmTreeNode, setRange, stepPsmYearMonth } from './period';
import { offeredYears } from './state';

afterEach(() => void vi.useRealTimers());

/**
 * Wrapped in a function because the table is built before the clock and the view are set; a direct
 * call would run too early.
 */
const period = (value: Parameters<typeof onPsmPeriodChange>[0]) => () => onPsmPeriodChange(value);
const node = (key: string) => () => selectPsmTreeNode(key);

/** On 15 January 2028, with the calendar on 9 June 2027, a party selected and a row ticked. */
test.each<[string, (() => void)[], string, { party: boolean; tick: boolean }]>([
  ['last month, by the clock', [period('last_month')], '2027-12-01 2027-12-31', { party: true, tick: true }],
  [
    'a step back from no month',
    [() => stepPsmYearMonth(-1)],
    '2027-12-01 2027-12-31',
    { party: true, tick: false },
  ],
  [
    'a range, from the calendar',
    [period('custom_range')],
    '2027-06-01 2027-06-09',
    { party: true, tick: true },
  ],
  ['a date node', [node('daily')], '2027-06-09 2027-06-09', { party: true, tick: false }],
  [
    'a period after a date node',
    [node('today'), period('this_year')],
    '2028-01-01 2028-12-31',
    { party: true, tick: false },
  ],
  [
    'a range typed over today',
    [node('today'), () => setRange({ rangeStart: '2028-01-03' })],
    '2028-01-03 2028-01-15',
    { party: true, tick: false },
  ],
  [
    '"all" after this month',
    [period('this_month'), node('all')],
    '2028-01-01 2028-01-31',
    { party: false, tick: false },
  ],
  ['"all" after a range', [node('period'), node('all')], ' ', { party: false, tick: false }],
  ['a book', [node('book:기업은행')], ' ', { party: false, tick: false }],
])('%s', (_, steps, dates, kept) => {
  vi.useFakeTimers({ now: new Date(2028, 0, 15) });
  Object.assign(state, { selectedDate: '2027-06-09', currentYear: 2027, currentMonth: 5 });
  // The view is shared between the cases, so each starts from the initial one, with a party and a
  // tick that a step can clear.
  ledgerView.set({
    ...INITIAL_LEDGER_VIEW,
    psmSelectedVendor: '하늘카페',
    psmSelectedStatementIds: new Set(['a']),
  });
  for (const step of steps) step();
  const { startDate, endDate } = getPsmDateWindow();
  const view = ledgerView.get();
  // A window without bounds gives two empty strings, hence the single space expected in the table.
  expect(`${startDate} ${endDate}`).toBe(dates);
  expect({ party: view.psmSelectedVendor !== '', tick: view.psmSelectedStatementIds.size > 0 }).toEqual(kept);
  // The year selection must hold the year that a step led to.
  expect(['all', ...offeredYears()]).toContain(view.year);
});

test('a new year is on offer from its first day', () => {
  vi.useFakeTimers({ now: new Date(2027, 0, 1) });
  expect(offeredYears().slice(0, 5)).toEqual(['2027', '2026', '2025', '2024', '2023']);
});
