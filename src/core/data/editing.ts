/** What a viewer, and whoever isn't logged in, can't change: it is the firm's, and the cloud refuses it as well. */
import { refuse } from '../refuse';
import { state } from '../state';
import { sameValue } from '../sync/merge/values';
import type { CalendarEvent, Memo, Row, SyncedTable } from '../types';
import { rowById } from './row-index';

const isLoggedOut = () => state.currentUser?.id === '';

/** What a viewer may have of his own. In messages of others he leaves his read mark, which stands in their title. */
const OWN: Partial<Record<SyncedTable, readonly string[]>> = {
  cal_events: ['personal'],
  cal_memos: ['work', 'personal', 'chat', 'dm', 'put_away'],
};
const MARKED = ['chat', 'dm'];

export function mayChangeRow(table: SyncedTable, row: Row): boolean {
  const { currentUser } = state;
  if (currentUser?.role !== 'viewer') return true;
  const scopes = OWN[table];
  if (!scopes) return table !== 'cal_clients';
  const isOwn = ({ scope, owner_id }: CalendarEvent | Memo) =>
    scopes.includes(scope ?? '') && owner_id === currentUser.id;
  const versions = [row, rowById(table, row.id) ?? row] as [CalendarEvent | Memo, CalendarEvent | Memo];
  if (isLoggedOut()) return false;
  return versions.every(isOwn) || (table === 'cal_memos' && isReadMark(...(versions as [Memo, Memo])));
}

const isReadMark = (changed: Memo, stored: Memo) =>
  MARKED.includes(stored.scope!) &&
  sameValue({ ...changed, title: stored.title, updated_at: stored.updated_at }, stored);

const NOT_LOGGED_IN = '로그인한 직원이 없어 바꿀 수 없습니다. 위쪽의 [로그인 필요]를 눌러 로그인해 주세요.';
const REFUSALS: Partial<Record<SyncedTable, string>> = {
  cal_events: '뷰어(Viewer) 권한은 공용 일정을 등록하거나 수정할 수 없습니다. 개인 일정으로 등록해 주세요.',
  cal_clients: '뷰어(Viewer) 권한은 거래처 정보를 바꾸거나 삭제할 수 없습니다.',
  cal_memos: '뷰어(Viewer) 권한은 다른 분이 쓴 메모나 메시지를 바꾸거나 삭제할 수 없습니다.',
};

const refuseFor = (table: SyncedTable) =>
  refuse((!isLoggedOut() && REFUSALS[table]) || NOT_LOGGED_IN, 'error');

/** The guard of every change; it tells the user why not. */
export const mayChangeRows = (table: SyncedTable, rows: readonly Row[]): boolean =>
  rows.every((row) => mayChangeRow(table, row)) || refuseFor(table);

/** The same for a command that asks or closes a form before it changes a client's card. */
export const mayChangeClients = (): boolean =>
  state.currentUser?.role !== 'viewer' || refuseFor('cal_clients');
