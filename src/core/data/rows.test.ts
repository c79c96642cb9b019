/*
 * Checks row commands in an opened page, through a save and a reload, and then, without a page,
 * when `derived` values are rebuilt and that command names stay unique.
 */
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { reload } from '../../../test/loading';
import { openPage, rowsOn, run } from '../../../test/page';
import { command } from '../command';
import { state } from '../state';
import { announceRows, derived } from './derived';

test('a command stores the row that it is given, and reports what it could not store', async () => {
  const event = anEvent();
  const page = await openPage({ events: [event] });
  await run(page, 'upsertEventToCloud', { ...event, title: '고친 제목' });
  // This row belongs to another workspace, so it must be absent from the list read after the
  // reload.
  await run(page, 'upsertEventToCloud', anEvent({ title: '남의 일정', workspace_id: 'another-firm' }));
  // 'cal_client' is not a table name, `cal_clients` is, so its one row is counted as failed and
  // nothing is thrown.
  expect(await run(page, 'batchUpsertToCloud', 'cal_client', [aClient()])).toEqual({
    okCount: 0,
    failCount: 1,
  });
  await run(page, 'saveStoreLocally', true);
  await reload(page);
  const events = await rowsOn(page, 'events');
  expect(events.map(({ title, _pendingSync }) => [title, Boolean(_pendingSync)])).toEqual([
    ['고친 제목', true],
  ]);
});

test('a derived value is built again only when one of its tables or its key changes', () => {
  let day = 'monday';
  const titles = derived(
    ['cal_events'],
    () => state.events.map(({ title }) => title),
    () => day,
  );
  state.events = [anEvent({ title: 'a' })];
  const first = titles();
  announceRows('cal_clients', 'local');
  expect(titles()).toBe(first);
  // The array and its length stay the same, so it is the announcement that must cause the rebuild.
  state.events[0] = anEvent({ title: 'b' });
  announceRows('cal_events', 'remote');
  const second = titles();
  expect(second).toEqual(['b']);
  // The titles are still ['b'], so only comparing identity shows that the new key caused a
  // rebuild.
  day = 'tuesday';
  expect(titles()).not.toBe(second);
});

test('a command name can be declared once', () => {
  command('declaredOnce', () => 1);
  expect(() => command('declaredOnce', () => 2)).toThrow('twice');
});
