/*
 * Checks the toolbar's figures on small sets of events whose results can be worked out by hand.
 * The month tests fill the shared state first and read monthStats afterwards, while the countdown
 * and kind tests pass their events straight to the function.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { occurrenceOn } from '../../books/recurrence';
import { computePartyCurrentUnpaid } from '../../books/rules/ledger/ledgers';
import { kindOfWork } from '../../books/work-items';
import { DEFAULT_WORK_ITEMS } from '../../books/work-kinds';
import { bumpCalDataRev } from '../../core/data/redraw';
import { state } from '../../core/state';
import { getEventsForDate } from '../date-index';
import { daysOf } from '../views';
import { monthStats } from './month-stats';
import { findNextEvent } from './next-event';

test('the month counts the work that its grid shows, and for every work item what a click on it leaves', () => {
  // The done job from January counts once, the job of the 10th once and the weekly series four
  // times, on 2, 9, 16 and 23 February, which makes 6. The personal, deleted and purchase entries
  // add nothing.
  state.events = [
    anEvent({
      title: '전광판 점검',
      category: '시공/설치',
      start_date: '2026-01-28',
      end_date: '2026-02-03',
      is_done: true,
    }),
    anEvent({
      title: 'A동 S자 곡면',
      category: '기타',
      start_date: '2026-02-10',
      amount: 300_000,
      paid_amount: 100_000,
    }),
    anEvent({ start_date: '2026-01-05', recurrence_type: 'weekly' }),
    anEvent({ start_date: '2026-02-11', scope: 'personal' }),
    anEvent({ start_date: '2026-02-12', is_deleted: true }),
    // Stands on the calendar as done, but is no work.
    aDocument('purchase', 33_000, { date: '2026-02-13' }),
  ];
  // Months count from 0, so 1 is February.
  Object.assign(state, { currentYear: 2026, currentMonth: 1 });
  bumpCalDataRev();
  const { workItems, ...figures } = monthStats();
  // 1 of 6 is 16.7 %, rounded to 17; 300,000 less the 100,000 paid leaves 200,000.
  expect(figures).toEqual({
    total: 6,
    done: 1,
    percent: 17,
    sales: 300_000,
    unpaidCount: 1,
    unpaidSum: 200_000,
    urgentBills: 0,
  });
  // One job and four visits of the series. The job under 기타 has no pill, so the pills need not add
  // up to the total.
  expect(workItems.filter(({ count }) => count).map(({ name, count }) => [name, count])).toEqual([
    ['시공/설치', 5],
  ]);
  for (const { name, count } of workItems) {
    Object.assign(state, { searchQuery: name, chosenKind: name });
    const days = daysOf('month', '2026-02', '2026-02-01').filter((day) => day.startsWith('2026-02'));
    // Work over several days appears on each of them with the same id and start, so the Set below
    // folds it into one visit.
    const visits = days.flatMap((day) =>
      getEventsForDate(day).map((event) => `${event.id} ${occurrenceOn(event, day).start_date}`),
    );
    expect(new Set(visits).size, name).toBe(count);
  }
  Object.assign(state, { searchQuery: '', chosenKind: '' });
});

test("the month's open money is what its clients owe today, whatever their credit has paid before", () => {
  vi.useFakeTimers({ now: new Date('2026-03-12T09:00:00') });
  // Runs after a failed expectation too, so the fixed clock can't leak into the next test.
  onTestFinished(() => void vi.useRealTimers());
  booksOf(
    aDocument('prepaid_in', 250_000, { date: '2026-01-20' }),
    // The advance pays this job, which nobody owes yet.
    aDocument('sales', 250_000, { date: '2026-03-28' }),
    aDocument('sales', 500_000, { date: '2026-03-10' }),
  );
  Object.assign(state, { currentYear: 2026, currentMonth: 2 });
  expect(computePartyCurrentUnpaid(PARTY, true)).toBe(250_000);
  expect(monthStats()).toMatchObject({ sales: 750_000, unpaidCount: 1, unpaidSum: 250_000 });
});

test.each([
  ['09:00', '10:00', 60],
  ['10:15', '10:00', -15],
  ['10:16', '10:10', -6],
  ['10:26', '10:30', 4],
  ['10:46', undefined, undefined],
])('at %s the countdown shows the event of %s', (time, start, minutes) => {
  // '곧' parses to NaN, which fails the comparison with the 15 minutes, so that event is passed
  // over.
  const events = [
    ...['10:30', '10:10', '10:00', '곧'].map((start_time) => anEvent({ start_time, all_day: false })),
    anEvent({ start_time: '11:00', all_day: true }),
    anEvent({ start_time: '11:00', all_day: false, is_done: true }),
  ];
  // The 40 seconds don't count: at 10:15:40 the event of 10:00 is still at -15 and stays.
  const next = findNextEvent(events, new Date(`2026-03-10T${time}:40`));
  expect([next?.start, next?.minutes]).toEqual([start, minutes]);
});

// A category other than the first kind stands against the title; under the first kind, a tag or
// word in the title decides.
test.each([
  ['[실측/견적] 현수막 시공', '시공/설치', '시공/설치'],
  ['[출력/제작] 현수막 시공', '실측/견적', '출력/제작'],
  ['전광판 점검', '시공/설치', '시공/설치'],
  ['배너', '출력/제작', '출력/제작'],
  // Nobody has chosen the form's first kind.
  ['전광판 점검', '실측/견적', 'A/S·점검'],
  ['하늘카페', '실측/견적', '실측/견적'],
  ['하늘카페', '업무', undefined],
])('"%s" in %s is of one kind: %s', (title, category, kind) => {
  expect(kindOfWork(anEvent({ title, category }), DEFAULT_WORK_ITEMS)).toBe(kind);
});
