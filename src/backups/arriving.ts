/** The rows of a backup as they come into this calendar. */

import { readSettings, withAllSettings } from '../books/party/vendor-meta';
import { getQuoteSupplierConfig, profileIn, SUPPLIER_MEMO_SCOPE } from '../books/profile';
import { mapTexts } from '../core/device/media';
import { isSetting } from '../core/device/stored';
import { isGreeting } from '../core/seed';
import { state } from '../core/state';
import type { Memo, Row, StoreLists, SyncedTable, WorkspaceUser } from '../core/types';
import { instant, now } from '../core/values/dates';
import { parseJson } from '../core/values/json';
import { unionOf } from '../core/values/union';
import { accountsHere, restoreMembers } from './members';
import { moveToWorkspace, UUID } from './restore-rules';
import { type BackupSnapshot, workspaceOfBackup, workspaceOfLists } from './snapshot';
import { type Whose, whoseBackup } from './whose';

/** The lists that a restore sends to the cloud, in this order. */
export const TABLES = {
  users: 'cal_users',
  events: 'cal_events',
  memos: 'cal_memos',
  clients: 'cal_clients',
} as const satisfies Partial<Record<keyof StoreLists, SyncedTable>>;
export type Lists = Partial<Pick<StoreLists, keyof typeof TABLES | 'emailLogs'>>;

/** A merge takes from a backup only what is missing here or was changed later there. */
export type Way = 'restore' | 'merge';

const isRow = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && typeof (value as Row).id === 'string';

/** The lists that a file holds, of whatever origin it is. */
export function listsIn(snapshot: Partial<BackupSnapshot>): Lists {
  const lists: Record<string, Row[]> = {};
  for (const name of [...Object.keys(TABLES), 'emailLogs'] as (keyof Lists)[]) {
    const list: unknown = snapshot[name];
    if (!Array.isArray(list)) continue;
    const rows = list.filter(isRow);
    if (rows.length || !list.length) lists[name] = rows;
  }
  return lists as Lists;
}
export const isBackup = (snapshot: unknown) => Object.keys(listsIn(Object(snapshot))).length > 0;

const sourceOf = (snapshot: Partial<BackupSnapshot>) => workspaceOfBackup(snapshot) ?? workspaceOfLists();

export function findWhose(snapshot: Partial<BackupSnapshot>): Whose {
  const lists = listsIn(snapshot);
  const bizNo = profileIn(lists.memos ?? [])?.cfg.bizNo ?? '';
  const { events, memos, clients } = state;
  return whoseBackup(
    { ...lists, workspaceId: sourceOf(snapshot), bizNo },
    { events, memos, clients, workspaceId: workspaceOfLists(), bizNo: getQuoteSupplierConfig().bizNo },
  );
}

/** Notes, and signs whose permits run out. */
const BROUGHT = ['work', 'permit_site'];

/** Whoever works in another firm has no account here, and their words were for nobody here. */
function withoutPeople({ events, memos, clients }: Lists): Lists {
  return {
    ...(events && {
      events: events
        .filter((event) => event.scope !== 'personal' && !isGreeting(event))
        .map((event) => ({ ...event, attendees: [] })),
    }),
    ...(memos && { memos: memos.filter((memo) => BROUGHT.includes(memo.scope) && !isGreeting(memo)) }),
    ...(clients && { clients }),
  };
}

const newest = (memos: readonly Memo[]) =>
  memos.toSorted((a, b) => instant(b.updated_at) - instant(a.updated_at))[0];

/** Each setting is one row, whose id comes from the calendar's code: that of the backup, and the one here. */
function settingsHere(copies: readonly Memo[]): [copy: Memo, own: Memo][] {
  const scopes = new Set(copies.filter(isSetting).map(({ scope }) => scope));
  // It has a copy on the device, which counts: `restoreProfile` brings it.
  scopes.delete(SUPPLIER_MEMO_SCOPE);
  return [...scopes].flatMap((scope) => {
    const [copy, own] = [copies, state.memos].map((memos) =>
      newest(memos.filter((memo) => memo.scope === scope && !memo.is_deleted)),
    );
    return copy && own ? [[copy, own] as [Memo, Memo]] : [];
  });
}

function withEntriesOfBoth(copy: Memo, own: Memo, way: Way): Memo {
  const isCopyFirst = way === 'restore' || instant(copy.updated_at) > instant(own.updated_at);
  const [first, second] = isCopyFirst ? [copy, own] : [own, copy];
  const union = unionOf(parseJson(first.content), parseJson(second.content), way === 'merge');
  if (union === undefined) return copy;
  const content = JSON.stringify(union);
  return { ...copy, content, ...(content !== first.content && { updated_at: now() }) };
}

const wasDeleted = ({ id }: WorkspaceUser) =>
  state.auditLogs.some(
    ({ action_type, target_type, target_id }) =>
      action_type === 'DELETE' && target_type === 'user' && target_id === id,
  );

interface Arriving {
  lists: Lists;
  /** Members who stay out, because they were removed here. */
  removed: WorkspaceUser[];
}

function oursForHere(lists: Lists, from: string, way: Way): Arriving {
  const here = workspaceOfLists();
  const moved =
    from === here ? lists : (moveToWorkspace(lists as Record<string, Row[]>, from, here) as Lists);
  const { users: copies = [], memos = [] } = moved;
  const settings = settingsHere(memos);
  const contents = new Map(settings.map(([copy, own]) => [copy, withEntriesOfBoth(copy, own, way)]));
  const ids = accountsHere(copies, state.users, state.currentUser);
  for (const [copy, own] of settings) ids.set(copy.id, own.id);
  const isKnown = ({ id }: Row) => [...state.events, ...state.memos].some((row) => row.id === id);
  const isWanted = (row: Row) => !isGreeting(row) || isKnown(row);
  const known = mapTexts(
    {
      ...moved,
      ...(moved.events && { events: moved.events.filter(isWanted) }),
      ...(moved.memos && { memos: memos.filter(isWanted).map((memo) => contents.get(memo) ?? memo) }),
    },
    (text) =>
      !ids.size || text.startsWith('data:')
        ? text
        : text.replace(UUID, (id) => ids.get(id.toLowerCase()) ?? id),
  );
  if (!known.users) return { lists: known, removed: [] };
  // Where the list is the same one, whoever is missing was removed from it.
  const isSameList = from === here && copies.some(({ id }) => state.users.some((user) => user.id === id));
  const { members, removed } = restoreMembers(
    known.users,
    state.users,
    (user) => isSameList || wasDeleted(user),
  );
  return { lists: { ...known, users: members }, removed };
}

export function rowsForHere(snapshot: Partial<BackupSnapshot>, isOurs: boolean, way: Way): Arriving {
  const lists = listsIn(snapshot);
  // Earlier versions kept a part of the clients' cards beside the rows.
  const settings = readSettings(snapshot.vendorMeta);
  const clients = lists.clients && withAllSettings(lists.clients, settings);
  const complete = clients ? { ...lists, clients } : lists;
  const from = sourceOf(snapshot);
  if (isOurs) return oursForHere(complete, from, way);
  const rows = withoutPeople(complete) as Record<string, Row[]>;
  return { lists: moveToWorkspace(rows, from, workspaceOfLists(), true) as Lists, removed: [] };
}
