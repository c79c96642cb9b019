/*
 * Checks who may see and change an event, and which events count as work. The rights depend on the
 * user in the shared `state`, which each row of the table sets before it asks both questions about
 * one event of 박서연.
 */
import { afterEach, expect, test } from 'vitest';
import { getDefaultSeedData } from '../core/seed';
import { state } from '../core/state';
import type { Role, WorkspaceUser } from '../core/types';
import { canEditEvent, canViewEvent, isWork } from './visibility';

const user = (role: Role, name = '김도현'): WorkspaceUser => ({ id: name, name, role });

// The state outlives a test, so a user left there would lend his rights to the next one.
afterEach(() => {
  state.currentUser = null;
});

test.each([
  { of: 'nobody logged in, shared', scope: 'shared', view: true, edit: false },
  { of: 'nobody logged in, personal', scope: 'personal', view: false, edit: false },
  { of: 'staff, shared', who: user('staff'), scope: 'shared', view: true, edit: true },
  { of: 'manager, shared', who: user('manager'), scope: 'shared', view: true, edit: true },
  { of: 'viewer, own shared', who: user('viewer', '박서연'), scope: 'shared', view: true, edit: false },
  { of: 'viewer, own personal', who: user('viewer', '박서연'), scope: 'personal', view: true, edit: true },
  { of: 'staff, personal of others', who: user('staff'), scope: 'personal', view: false, edit: false },
  { of: 'manager, personal of others', who: user('manager'), scope: undefined, view: false, edit: false },
  { of: 'admin, personal of others', who: user('admin'), scope: 'personal', view: true, edit: true },
])('rights: $of', ({ who, scope, view, edit }) => {
  state.currentUser = who ?? null;
  // Without an `owner_id` the name decides who owns it, and without `quote_data` finance rights
  // play no part. An undefined scope counts as personal.
  const event = { id: 'e', title: '간판 시공', start_date: '2026-12-07', scope, owner_name: '박서연' };
  expect([canViewEvent(event), canEditEvent(event)]).toEqual([view, edit]);
});

test('a new firm’s welcome is no work until somebody makes a job of it', () => {
  const [welcome] = getDefaultSeedData().events;
  expect(isWork(welcome!)).toBe(false);
  // Only the title differs, which is enough to make it work.
  expect(isWork({ ...welcome!, title: '하늘카페 실측' })).toBe(true);
});
