/*
 * Checks the briefing's figures against books that the tests set up in memory. The first test
 * recomputes them by a plain walk over the events after several changes to one row, so a figure
 * left over from before a change shows up as a difference. The others are worked cases with fixed
 * results: an advance set off against a claim, the days of a weekly series, and the memos that
 * count as open.
 */
import { expect, test } from 'vitest';
import { anEvent, USERS } from '../../../test/fixtures';
import { aBill } from '../../../test/giro';
import { aDocument, booksOf } from '../../../test/ledger';
import { sumOf } from '../../books/rules/amounts';
import { getEventLedgerNums, openEvents } from '../../books/rules/ledger/event-figures';
import { canViewEvent } from '../../books/visibility';
import { announceRows } from '../../core/data/derived';
import { changeRows, commitRows } from '../../core/data/rows';
import { state } from '../../core/state';
import type { Memo } from '../../core/types';
import { briefingFigures } from './figures';

/**
 * A Tuesday in the month that `freshFigures` has written out as '2026-03'; a day in another month
 * would need that text changed, too.
 */
const DAY = '2026-03-10';

/** Reads every event. */
function freshFigures() {
  // The briefing leaves out what the user may not view, so the walk has to start from the same
  // choice of events.
  const visible = state.events.filter((event) => canViewEvent(event));
  const numsOf = (event: (typeof visible)[number]) => getEventLedgerNums(event);
  return {
    monthRevenue: visible
      .filter(({ start_date }) => start_date.startsWith('2026-03'))
      .reduce((sum, event) => sum + numsOf(event).revenue, 0),
    unpaidTotal: sumOf(openEvents(visible), ({ unpaid }) => unpaid),
    unpaid: visible.map((event) => numsOf(event).remaining).filter((amount) => amount > 0),
  };
}

test('the briefing adds up the ledgers to what a walk through all events gives', async () => {
  // Shared by the jobs below. `long` replaces the start date with 8 March and runs to the 12th, so
  // it covers `DAY` without starting on it.
  const job = { start_date: DAY, payment_status: 'unpaid' } as const;
  booksOf(
    aDocument('sales', 110_000, { date: DAY }),
    aDocument('collection', 150_000, { date: DAY }),
    aDocument('sales', 90_000, { date: '2026-02-01', party: '바다식당' }),
    aDocument('purchase', 55_000, { date: DAY }),
  );
  const others = [
    aBill({ dueDate: DAY, issuerName: '한국전력' }),
    anEvent({ ...job, id: 'long', start_date: '2026-03-08', end_date: '2026-03-12', amount: 330_000 }),
    anEvent({ ...job, client_name: '', amount: 20_000 }),
    anEvent({ ...job, amount: 70_000, scope: 'personal', owner_id: 'someone' }),
    anEvent({ ...job, amount: 60_000, is_deleted: true }),
  ];
  void commitRows({ cal_events: others });
  // The changes hit the same job one after another. The empty one checks the figures before
  // anything has changed, and the deletion comes last because the job is gone after it.
  for (const change of [{}, { amount: 10_000 }, { client_name: '바다식당' }, { is_deleted: true }]) {
    void changeRows('cal_events', 'long', change);
    // `unpaid` is taken out because the briefing has no field of that name. The month's revenue
    // and the unpaid total stay in `fresh` and must match exactly.
    const { unpaid, ...fresh } = freshFigures();
    const figures = briefingFigures(DAY);
    expect(figures).toMatchObject(fresh);
    // Only the amounts are compared, so two jobs that owe the same may come in either order.
    expect(figures.largestUnpaid.map((row) => row.unpaid)).toEqual(unpaid.sort((a, b) => b - a).slice(0, 3));
    expect(figures.events.some(({ id }) => id === 'long')).toBe(!('is_deleted' in change));
  }
});

test('an advance that a job has not used yet is taken off what its client is asked for', () => {
  // 120,000 less the advance of 30,000 leaves 90,000, which ranks before the other client's
  // 50,000. The 990,000 of 28 March lies after `DAY` and doesn't appear.
  booksOf(
    aDocument('sales', 120_000, { date: DAY }),
    aDocument('prepaid_in', 30_000, { date: DAY }),
    aDocument('sales', 50_000, { date: DAY, party: '바다식당' }),
    // Planned work is no debt yet.
    aDocument('sales', 990_000, { date: '2026-03-28', party: '푸른약국' }),
  );
  expect(briefingFigures(DAY).largestUnpaid.map(({ unpaid }) => unpaid)).toEqual([90_000, 50_000]);
  // The rows so far are handed in again together with the collection. Its 90,000 is just what was
  // left after the advance, so this client drops out of the list.
  booksOf(...state.events, aDocument('collection', 90_000, { date: DAY }));
  expect(briefingFigures(DAY).largestUnpaid.map(({ event }) => event.client_name)).toEqual(['바다식당']);
});

test('a series is in the briefing on its days alone', () => {
  state.events = [
    anEvent({ start_date: '2026-03-03', recurrence_type: 'weekly', excluded_dates: ['2026-03-17'] }),
  ];
  announceRows('cal_events', 'remote');
  // Weekly from 3 March gives the 3rd, 10th, 17th and 24th. The 4th lies between two visits, and
  // the 17th is excluded.
  const days = ['2026-03-04', DAY, '2026-03-17', '2026-03-24'];
  expect(days.map((day) => briefingFigures(day).events.length)).toEqual([0, 1, 0, 1]);
});

test('open memos are the post-its on the board, not messages, settings or what others keep for themselves', () => {
  const me = USERS.staff;
  state.currentUser = me;
  const mine = { owner_id: me.id, owner_name: me.name };
  const others = { owner_id: USERS.admin.id, owner_name: USERS.admin.name };
  // `shared` and `own` make the two. `shared` counts though a colleague owns it, while `private`,
  // of the same owner, does not. The messages and settings belong to the user, so only their scope
  // can keep them out.
  state.memos = [
    { id: 'shared', scope: 'work', ...others },
    { id: 'own', scope: 'personal', ...mine },
    { id: 'done', scope: 'work', is_done: true },
    { id: 'deleted', scope: 'work', is_deleted: true },
    { id: 'private', scope: 'personal', ...others },
    ...['chat', 'dm', 'supplier_cfg', 'ai_memory'].map((scope) => ({ id: scope, scope, ...mine })),
  ] as Memo[];
  expect(briefingFigures(DAY).openMemos).toBe(2);
});
