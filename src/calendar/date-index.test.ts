/*
 * Checks which events a day lists, in what order, and that the answers keep up when events change.
 * The tests write straight into the shared `state` and read a day through `on`, which reduces it
 * to ids, so an expected array proves order as well as membership. Days are looked up in an index,
 * so a test that alters an event after a first look announces the changed ids before it looks
 * again.
 */
import { beforeEach, expect, test } from 'vitest';
import { announceRows } from '../core/data/derived';
import { state } from '../core/state';
import type { CalendarEvent, QuoteData } from '../core/types';
import { getEventsForDate } from './date-index';

const job = (id: string, fields: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id,
  title: id,
  scope: 'shared',
  start_date: '2026-12-07',
  ...fields,
});
const on = (date: string) => getEventsForDate(date).map(({ id }) => id);

// `state` is one object for all tests, so a search text or filter left by one would narrow the
// days of the next. No ids are announced here, since the whole list is replaced.
beforeEach(() => {
  Object.assign(state, { events: [], searchQuery: '', scopeFilter: 'all', currentUser: null });
  announceRows('cal_events', 'remote');
});

test('a day lists starred jobs first, then by time; equal ones as they were entered, long ones last', () => {
  // `long` also starts at 09:00 but began a week earlier, so its time doesn't lift it above the
  // day's own jobs.
  state.events = [
    job('long', { start_date: '2026-11-30', end_date: '2026-12-31', start_time: '09:00' }),
    job('nine', { start_time: '09:00' }),
    job('nine too', { start_time: '09:00' }),
    job('no time'),
    job('starred', { start_time: '15:00', is_starred: true }),
  ];
  expect(on('2026-12-07')).toEqual(['starred', 'no time', 'nine', 'nine too', 'long']);
});

test('a changed event is found where it lies now', () => {
  const [a, b, c] = [job('a'), job('b'), job('c')];
  state.events = [a, b, c];
  // Announces the changed ids, then reads three Mondays, 14 and 28 days after the first, so a
  // weekly event from 7 December falls on all of them.
  const seen = (...changed: CalendarEvent[]) => {
    announceRows(
      'cal_events',
      'local',
      changed.map(({ id }) => id),
    );
    return ['2026-12-07', '2026-12-21', '2027-01-04'].map((date) => on(date).join(''));
  };
  expect(seen()).toEqual(['abc', '', '']);
  a.start_date = a.end_date = '2027-01-04';
  expect(seen(a)).toEqual(['bc', '', 'a']);
  // A recurring event moves behind the day's own ones: `abc` without `a` was `bc`, and now reads
  // `cb`.
  b.recurrence_type = 'weekly';
  expect(seen(b)).toEqual(['cb', 'b', 'ab']);
  b.recurrence_until = '2026-12-21';
  expect(seen(b)).toEqual(['cb', 'b', 'a']);
  c.end_date = '2026-12-21';
  expect(seen(c)).toEqual(['cb', 'cb', 'a']);
  const d = job('d');
  state.events.unshift(d);
  expect(seen(d)).toEqual(['dcb', 'cb', 'a']);
  // Each remaining event becomes a new object and `b` is gone. Its id is announced all the same,
  // or the index could go on finding it. The new title shows that the copy is served, not the old
  // object.
  state.events = state.events.filter((event) => event !== b).map((event) => ({ ...event }));
  state.events[0]!.title = 'changed copy';
  expect(seen(...state.events, b)).toEqual(['dc', 'c', 'a']);
  expect(getEventsForDate('2026-12-07')[0]!.title).toBe('changed copy');
});

test('saved quotes and hidden statements keep off the calendar', () => {
  const quote = (data: Partial<QuoteData>) => JSON.stringify(data);
  state.events = [
    job('plain quote', { quote_data: quote({ memo: '견적' }) }),
    job('draft', { payment_status: 'quote_draft' }),
    job('vault', { quote_data: quote({ isSavedQuoteVault: true, showOnCalendar: true }) }),
    job('shown bill', { payment_status: 'giro', quote_data: quote({ showOnCalendar: true }) }),
    job('hidden bill', { payment_status: 'giro', quote_data: quote({ showOnCalendar: false }) }),
    job('hidden statement', { quote_data: quote({ isSalesStatement: true, showOnCalendar: false }) }),
    job('hidden nothing', { quote_data: quote({ showOnCalendar: false }) }),
  ];
  expect(on('2026-12-07')).toEqual(['plain quote', 'shown bill', 'hidden nothing']);
});

test('the search and the filter narrow the days', () => {
  state.events = [
    job('paid', { payment_status: 'paid', client_name: 'GS25 상암점' }),
    job('open', { payment_status: 'billed' }),
    job('mine', { scope: 'personal', owner_name: '김도현' }),
  ];
  // `mine` is personal and has no owner id, so the user's name must equal its `owner_name` for it
  // to be seen.
  state.currentUser = { id: 'k', name: '김도현', role: 'manager' };
  const found = (query: string) => {
    state.searchQuery = query;
    return on('2026-12-07');
  };
  expect(found(' gs25 ')).toEqual(['paid']);
  expect(found('수금완료')).toEqual(['paid']);
  expect(found('미수금')).toEqual(['open']);
  state.scopeFilter = 'personal';
  expect(found('')).toEqual(['mine']);
});

test('during a search, a changed, deleted or restored event comes and goes', () => {
  state.events = [job('banner'), job('sign')];
  state.searchQuery = 'banner';
  let version = 0;
  // Swaps the second event for a copy with a later `updated_at` while the search text stays, so a
  // different result can come only from the event itself.
  const after = (fields: Partial<CalendarEvent>) => {
    const [first, second] = state.events;
    state.events[1] = { ...second!, ...fields, updated_at: `2026-12-07T00:00:0${++version}Z` };
    announceRows('cal_events', 'local', [first!.id, second!.id]);
    return on('2026-12-07');
  };
  expect(on('2026-12-07')).toEqual(['banner']);
  expect(after({ title: 'banner stand' })).toEqual(['banner', 'sign']);
  expect(after({ is_deleted: true })).toEqual(['banner']);
  expect(after({ is_deleted: false })).toEqual(['banner', 'sign']);
  expect(after({ start_date: '2026-12-08' })).toEqual(['banner']);
});
