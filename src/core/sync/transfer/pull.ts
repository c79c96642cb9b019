/** Reads what differs in the cloud and merges it into this device's rows. */
import { cloudReloaded } from '../../app-events';
import { command } from '../../command';
import { announceRows } from '../../data/derived';
import { rowById, rowsOf } from '../../data/row-index';
import { state } from '../../state';
import { saveChangesNow } from '../../store';
import { type Row, SYNCED_TABLES, type SyncedTable, type WorkspaceUser } from '../../types';
import { pause } from '../../values/pause';
import type { Head } from '../merge/checksums';
import {
  addedDuringRead,
  deletedDuringRead,
  dropUnconfirmedBroadcasts,
  noteCloudVersion,
  noteDeleted,
  setRows,
} from '../merge/marks';
import { FRESH, isPending, mergeList } from '../merge/merge';
import { momentOf } from '../merge/moments';
import { cloudTable, isLog } from '../merge/tables';
import { cloud, connectedSession, isLive } from './client';
import { rememberStanding } from './owner';
import { messageOf, pushAll } from './push';
import { type Answer, readChecksums, readHeads, readRows, type WorkspaceSession } from './read';
import { hasSyncedBefore, reconcileWithCloud, rememberVisit, visitCloud } from './reconcile';
import { showConnection } from './status';

const byId = (rows: readonly Row[]) => new Map(rows.map((row) => [row.id, row]));

async function readTable(
  session: WorkspaceSession,
  table: SyncedTable,
  checksum: number | undefined,
): Promise<Answer> {
  const heads = await readHeads(session, table, checksum);
  const isKnown = (head: Head) => {
    const row = rowById(table, head.id);
    const version = row && isPending(row) ? row._base : row;
    return version !== undefined && momentOf(version.updated_at) === momentOf(head.updated_at);
  };
  const wanted = heads.filter((head) => !isKnown(head)).map((head) => head.id);
  return { heads, changed: byId(await readRows(session, table, wanted)) };
}

/** The cloud's list, in its order: users from the oldest on, the rest from the newest. */
function listOf(table: SyncedTable, { heads, changed }: Answer): Row[] {
  const deletedHere = new Set(state.pendingDeletes.map((entry) => entry.id));
  const listed = new Set(addedDuringRead.size ? heads.map((head) => head.id) : []);
  const later = [...addedDuringRead].flatMap((id) => (listed.has(id) ? [] : [{ id }]));
  const rows = [...later, ...heads].flatMap(({ id }) => {
    const row =
      deletedDuringRead.has(id) || deletedHere.has(id) ? undefined : (changed.get(id) ?? rowById(table, id));
    return row ? [row] : [];
  });
  if (isLog(table) || table === 'cal_clients') return rows;
  const direction = table === 'cal_users' ? 1 : -1;
  // Rows that were stored together have one time of creation, and the answers list them in changing order.
  const made = (row: Row) => row.created_at ?? '';
  const isFirst = (a: Row, b: Row) => (made(a) === made(b) ? a.id < b.id : made(a) < made(b));
  return rows.sort((a, b) => (isFirst(a, b) ? -direction : direction));
}

let laterReload: ReturnType<typeof setTimeout> | undefined;

/** A row that the cloud doesn't list was just made elsewhere, or was deleted while this device was away. */
function askAgainLater(): void {
  clearTimeout(laterReload);
  laterReload = setTimeout(() => void refreshFromCloud(), FRESH + 1000);
}

/**
 * Returns the ids of the rows that it added, changed or removed: without `ids` the other rows have another order
 * now. Nothing when the table is as it was.
 */
export function mergeTable(table: SyncedTable, answer: Answer): { ids?: string[] } | undefined {
  // With an empty list of users nobody could log in.
  if (table === 'cal_users' && !answer.heads.length) return undefined;
  const before = rowsOf(table);
  dropUnconfirmedBroadcasts(table, answer.heads);
  for (const row of answer.changed.values()) noteCloudVersion(table, row);
  let rows = mergeList(table, listOf(table, answer), before);
  if (table === 'cal_users') {
    rows = (rows as WorkspaceUser[]).filter((user) => user.is_active !== false || isPending(user));
  }
  const listed = new Set(answer.heads.map(({ id }) => id));
  const isUnsure = (row: Row) => !isPending(row) && !listed.has(row.id) && !addedDuringRead.has(row.id);
  if (!isLog(table) && rows.some(isUnsure)) askAgainLater();
  if (rows.length === before.length && rows.every((row, i) => row === before[i])) return undefined;
  const changed = rows.filter((row) => row !== rowById(table, row.id));
  setRows(table, rows);
  const gone = before.filter(({ id }) => !rowById(table, id));
  for (const { id } of gone) noteDeleted(id);
  const ids = new Set([...changed, ...gone].map(({ id }) => id));
  const others = before.filter(({ id }) => !ids.has(id));
  let next = 0;
  for (const row of rows) if (row === others[next]) next++;
  return next === others.length ? { ids: [...ids] } : {};
}

/** How often the change feeds have started, now and when the last complete reload began. */
let feedStarts = 0;
let feedStartsRead = -1;
export const noteFeedStart = () => void feedStarts++;

async function readTables(session: WorkspaceSession) {
  const checksums = await readChecksums(session);
  return Promise.allSettled(
    SYNCED_TABLES.map((table) => readTable(session, table, checksums[cloudTable(table)])),
  );
}

/** One read of all tables. A table whose read fails stays as it is. */
async function pull(session: WorkspaceSession): Promise<boolean> {
  const startsBefore = feedStarts;
  const { raw } = cloud;
  deletedDuringRead.clear();
  addedDuringRead.clear();
  let reads = await readTables(session);
  const visit = await visitCloud(session);
  // The backup may have taken the database's place since the reading, which then doesn't show what it lacks.
  const isRead = reads.every(({ status }) => status === 'fulfilled');
  if (visit?.cloudWasReset && isRead) reads = await readTables(session);
  // What another cloud has answered says nothing about this one.
  if (session !== connectedSession() || raw !== cloud.raw) return false;
  if (!visit) {
    cloud.admitted = undefined;
    return false;
  }
  rememberStanding(session.id, visit.standing);
  const answers = new Map<SyncedTable, Answer>();
  reads.forEach((read, i) => {
    if (read.status === 'fulfilled') answers.set(SYNCED_TABLES[i]!, read.value);
    else console.warn('Cloud refresh error:', SYNCED_TABLES[i], messageOf(read.reason));
  });
  const isComplete = answers.size === SYNCED_TABLES.length;
  // Rows that such a cloud lacks aren't deleted, and only a complete read shows which have to be uploaded.
  if (!isComplete && (visit.isFirst || visit.cloudWasReset)) return false;
  const droppedSeeds = isComplete ? reconcileWithCloud(answers, visit) : new Map<SyncedTable, string[]>();
  const changes = [...answers].map(([table, answer]) => ({ table, change: mergeTable(table, answer) }));
  for (const { table, change } of changes) {
    const seeds = droppedSeeds.get(table) ?? [];
    if (!change && !seeds.length) continue;
    const ids = change ? change.ids : [];
    announceRows(table, 'remote', ids && [...ids, ...seeds]);
  }
  // Save the pending marks before the visit: after a power cut in between, the rows would look deleted.
  if (visit.cloudWasReset) await saveChangesNow();
  rememberVisit(session, visit);
  if (isComplete && session === connectedSession()) {
    const mayHaveMissed = !isLive() || startsBefore !== feedStartsRead;
    feedStartsRead = startsBefore;
    cloudReloaded.emit({ mayHaveMissed });
  }
  return isComplete;
}

async function syncNow(): Promise<boolean> {
  const session = connectedSession();
  if (!session) return false;
  try {
    const sent = hasSyncedBefore(session) ? await pushAll() : undefined;
    const isComplete = await pull(session);
    // Merging can make rows pending.
    const rest = isComplete ? await pushAll() : undefined;
    const isInSync = isComplete && !sent?.isUnreachable && !rest?.isUnreachable;
    if (session === connectedSession()) showConnection(isInSync ? 'online' : 'failed');
    return isInSync;
  } catch (error) {
    console.warn('Cloud refresh error:', messageOf(error));
    if (session === connectedSession()) showConnection('failed');
    return false;
  }
}

/** A running reload and the one queued behind it. One of a previous workspace session blocks nothing. */
interface Run {
  session: WorkspaceSession | undefined;
  done: Promise<boolean>;
  next?: Promise<boolean>;
}
let last: Run | undefined;
let scheduled: ReturnType<typeof setTimeout> | undefined;
const running = () => (last?.session === connectedSession() ? last : undefined);
const AFTER_RUNNING = 450;

function run(): Promise<boolean> {
  // This reload brings what the scheduled one was for.
  clearTimeout(scheduled);
  const own: Run = { session: connectedSession(), done: syncNow() };
  last = own;
  void own.done.then(() => {
    if (last === own) last = undefined;
  });
  return own.done;
}

/** The first load of a connection. */
export async function loadWorkspace(session: WorkspaceSession): Promise<boolean> {
  for (let other = running(); other; other = running()) await other.done;
  return session === connectedSession() && run();
}

/**
 * Sends what is pending and reads what has changed; false when that failed. Calls during a run are coalesced
 * into one more run.
 */
export const refreshFromCloud = command('refreshFromCloud', (): Promise<boolean> => {
  const other = running();
  if (!other) return run();
  other.next ??= other.done.then(() => pause(AFTER_RUNNING)).then(() => refreshFromCloud());
  return other.next;
});

/** One reload, some time after the last call. */
export const scheduleRefreshFromCloud = command('scheduleRefreshFromCloud', (delayMs = 650) => {
  clearTimeout(scheduled);
  scheduled = setTimeout(() => void refreshFromCloud(), delayMs);
});
