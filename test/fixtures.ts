/** Rows for tests, each complete in one line. */

import { newEvent } from '../src/core/data/new-event';
import type { CalendarEvent, ClientRecord, Role, WorkspaceUser } from '../src/core/types';
import { uuid } from '../src/core/values/ids';

/** The day on which a test's page starts, a Tuesday, unless the test sets another. */
export const TODAY = '2026-03-10';
export const WORKSPACE = 'nv-test';

const stamps = { created_at: '2026-01-02T00:00:00.000Z', updated_at: '2026-01-02T00:00:00.000Z' };

export const aUser = (fields: Partial<WorkspaceUser> = {}): WorkspaceUser => ({
  id: uuid(),
  name: '이직원',
  role: 'staff',
  email: '',
  pin_code: '',
  department: '시공팀',
  color: '#38bdf8',
  is_active: true,
  ...stamps,
  ...fields,
});

/** The members of the test firm, one of each role. */
export const USERS: Record<Role, WorkspaceUser> = {
  admin: aUser({ id: '00000000-0000-4000-8000-000000000001', name: '김대표', role: 'admin' }),
  manager: aUser({ id: '00000000-0000-4000-8000-000000000002', name: '박실장', role: 'manager' }),
  staff: aUser({ id: '00000000-0000-4000-8000-000000000003', name: '이직원', role: 'staff' }),
  viewer: aUser({ id: '00000000-0000-4000-8000-000000000004', name: '최손님', role: 'viewer' }),
};

export const anEvent = (fields: Partial<CalendarEvent> = {}): CalendarEvent =>
  newEvent({
    workspace_id: undefined,
    title: '하늘카페 간판 시공',
    category: '시공/설치',
    color: '#10b981',
    start_date: TODAY,
    owner_id: USERS.admin.id,
    owner_name: USERS.admin.name,
    ...stamps,
    ...fields,
  });

export const aClient = (fields: Partial<ClientRecord> = {}): ClientRecord => ({
  id: uuid(),
  client_name: '하늘카페',
  ...stamps,
  ...fields,
});
