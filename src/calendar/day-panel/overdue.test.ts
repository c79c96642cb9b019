import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { applyRows, booksOf } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import { fallsOn } from '../../books/recurrence';
import { changesOfMonths } from '../../books/rules/ledger/booked-months';
import { changeRows, findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { addDays } from '../../core/values/dates';
import { moveEventToDate } from '../actions/move-event';
import {
  carryOverAllOverdueToToday,
  carryOverEventToToday,
  finishSettledEvents,
  getOverdueIncompleteEvents,
  getSettledOpenEvents,
  undoCarryOver,
} from './overdue';

vi.mock('../../core/store', async (original) => ({
  ...(await original<typeof import('../../core/store')>()),
  saveChangesNow: async () => undefined,
}));

vi.mock('../../ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../../ui/modal/dialogs')>()),
  askWhichWay: async () => 'extend',
}));

const LAST_YEAR = '2026-12-29';
const TODAY = '2027-01-04';

beforeEach(() => openFirm([], `${TODAY}T09:00:00+09:00`));
afterAll(() => void vi.useRealTimers());

const aJob = (id: string, fields: Partial<CalendarEvent> = {}) =>
  anEvent({ id, start_date: LAST_YEAR, end_date: LAST_YEAR, client_name: '하늘카페', ...fields });
const daysOf = (id: string) => {
  const { start_date, end_date } = findRow('cal_events', id)!;
  return `${start_date}~${end_date}`;
};
const ids = (events: readonly CalendarEvent[]) => events.map(({ id }) => id).sort();

const shownDays = (id: string) =>
  Array.from({ length: 20 }, (_, at) => addDays('2026-12-20', at)).filter((day) =>
    fallsOn(findRow('cal_events', id)!, day),
  );

const MOVED = `${TODAY}~${TODAY}`;
const EXTENDED = `${LAST_YEAR}~${TODAY}`;
const WORK: [name: string, fields: Partial<CalendarEvent>, days: string][] = [
  ['visit', {}, MOVED],
  ['sale', { amount: 330_000, payment_status: 'unpaid' }, EXTENDED],
  [
    'deposit',
    { paid_amount: 100_000, quote_data: { items: [], files: [], memo: '', isSalesStatement: true } },
    EXTENDED,
  ],
  ['cost', { expense_amount: 150_000 }, EXTENDED],
  ['costs of work', { title: '하늘카페 간판 시공 크레인 25만', expense_amount: 250_000 }, EXTENDED],
  ['long', { start_date: '2026-12-20' }, `2026-12-20~${TODAY}`],
  ['bill', { payment_status: 'giro', expense_amount: 70_000 }, `${LAST_YEAR}~${LAST_YEAR}`],
];
const paid = { amount: 330_000, paid_amount: 330_000, paid_at: LAST_YEAR, payment_status: 'paid' };
const SETTLED: [name: string, fields: Partial<CalendarEvent>][] = [
  ['paid', paid],
  ['invoiced', { amount: 330_000, payment_status: 'unpaid', tax_invoice_status: 'issued' }],
  ['holiday', { category: '휴가' }],
];

test('what is carried over is work; what was billed, paid or spent stays on its day', async () => {
  const jobs = [...WORK, ...SETTLED].map(([id, fields]) => aJob(id, fields));
  const spent = [
    aJob('purchase', { expense_amount: 90_000, payment_status: 'expense' }),
    aJob('crane', { title: '하늘카페 크레인 25만 지출', expense_amount: 250_000 }),
    aJob('wages', { title: '하늘카페 용접 일당 20만', expense_amount: 200_000 }),
  ];
  applyRows([...jobs, ...spent]);
  expect(ids(getOverdueIncompleteEvents())).toEqual(WORK.map(([id]) => id).sort());
  await carryOverAllOverdueToToday();
  expect(WORK.map(([id]) => [id, daysOf(id)])).toEqual(WORK.map(([id, , days]) => [id, days]));
  // Nobody worked on it on the days between, nor when it is carried over once more.
  expect(shownDays('sale')).toEqual([LAST_YEAR, TODAY]);
  vi.setSystemTime(new Date('2027-01-07T09:00:00+09:00'));
  await carryOverEventToToday('sale');
  expect(shownDays('sale')).toEqual([LAST_YEAR, '2027-01-07']);
  await undoCarryOver();
  const changes = jobs.map((before) => ({ before, after: findRow('cal_events', before.id) }));
  expect(changesOfMonths(changes)).toEqual([]);
  await undoCarryOver();
  expect(jobs.map(({ id }) => daysOf(id))).toEqual(
    jobs.map(({ start_date, end_date }) => `${start_date}~${end_date}`),
  );
});

test('work of a week or longer that is put off takes place on no day between', async () => {
  const sale = { amount: 5_000_000, payment_status: 'unpaid' };
  applyRows([
    aJob('late', { ...sale, start_date: '2026-12-20', end_date: '2026-12-29' }),
    aJob('planned', { ...sale, start_date: '2027-01-04', end_date: '2027-01-13' }),
  ]);
  const shown = (id: string) => {
    const days = Array.from({ length: 60 }, (_, at) => addDays('2026-12-20', at));
    return days.filter((day) => fallsOn(findRow('cal_events', id)!, day)).map((day) => day.slice(5));
  };
  const own = shown('late');
  await carryOverEventToToday('late');
  expect(shown('late')).toEqual([...own, '01-04']);
  // It was worked on, and goes on.
  vi.setSystemTime(new Date('2027-01-05T09:00:00+09:00'));
  await carryOverEventToToday('late');
  expect(shown('late')).toEqual([...own, '01-04', '01-05']);
  await moveEventToDate('late', '2027-01-08', '2027-01-05');
  expect(shown('late')).toEqual([...own, '01-04', '01-08']);

  await moveEventToDate('planned', '2027-02-01');
  // Its money stays in January, and what it was to be done on from tomorrow on is free again.
  expect(shown('planned')).toEqual([
    '01-04',
    '01-05',
    ...Array.from({ length: 10 }, (_, at) => `02-${String(at + 1).padStart(2, '0')}`),
  ]);
  const changes = ['late', 'planned'].map((id) => findRow('cal_events', id)!.start_date);
  expect(changes).toEqual(['2026-12-20', '2027-01-04']);
});

test('what only lacks its tick gets it at once, and loses it again', async () => {
  applyRows(SETTLED.map(([id, fields]) => aJob(id, fields)));
  const isDone = () => SETTLED.map(([id]) => findRow('cal_events', id)?.is_done);
  await finishSettledEvents();
  expect([isDone(), getSettledOpenEvents()]).toEqual([[true, true, true], []]);
  await undoCarryOver();
  expect(isDone()).toEqual([false, false, false]);
});

test('each step is taken back by itself, and what has changed since stays', async () => {
  booksOf(...['first', 'moved since', 'priced since', 'last'].map((id) => aJob(id)));
  await carryOverAllOverdueToToday();
  await changeRows('cal_events', 'moved since', { start_date: '2027-01-06', end_date: '2027-01-06' });
  // Back in December, its sale would be one of that month.
  await changeRows('cal_events', 'priced since', { amount: 330_000, payment_status: 'unpaid' });
  await changeRows('cal_events', 'last', { start_date: '2027-01-03', end_date: '2027-01-03' });
  await carryOverEventToToday('last');
  await undoCarryOver();
  expect(daysOf('last')).toBe('2027-01-03~2027-01-03');
  await undoCarryOver();
  expect(['first', 'moved since', 'priced since', 'last'].map(daysOf)).toEqual([
    `${LAST_YEAR}~${LAST_YEAR}`,
    '2027-01-06~2027-01-06',
    MOVED,
    '2027-01-03~2027-01-03',
  ]);
});
