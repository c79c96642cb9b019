/**
 * The upload path, the same for every table: mark as pending, send, and clear the mark of what was accepted.
 */
import { announceRows } from '../../data/derived';
import { rowById, rowsById } from '../../data/row-index';
import { state } from '../../state';
import { currentSession, scheduleSave } from '../../store';
import { type AuditLog, type Row, SYNCED_TABLES, type SyncedTable } from '../../types';
import {
  dropRows,
  markPending,
  noteAccepted,
  noteDeleted,
  noteSent,
  pendingIds,
  receiveRow,
  type Sent,
} from '../merge/marks';
import { isPending, NO_MARKS } from '../merge/merge';
import { isMessage } from '../merge/readers';
import { cloudTable, comesByDatabaseAlone, hasChangeTime, sanitizeCloudPayload } from '../merge/tables';
import { copyOf } from '../merge/values';
import { broadcastToWorkspace, cloud, connectedSession, isLive } from './client';
import { isMember, readRows, type WorkspaceSession } from './read';
import { hasSyncedBefore } from './reconcile';
import { showRefusedRows, showSentRows } from './status';
import { holdsInlineMedia, leavesMediaBehind, offloadHistory, offloadRowImagesToStorage } from './uploads';

const CHUNK = 25;

/**
 * The first read has to find the workspace as it was without this device: one row of its own there, and all others would
 * look deleted. What is changed until then waits for it.
 */
function sessionForWrites(): WorkspaceSession | undefined {
  const session = connectedSession();
  return session && hasSyncedBefore(session) ? session : undefined;
}

const newOutcome = () => ({
  taken: new Set<string>(),
  refused: new Set<string>(),
  /** A network failure, or no connection: nothing is wrong with the rows. */
  isUnreachable: false,
  error: '',
});
export type Outcome = ReturnType<typeof newOutcome>;

/** The write queue of one workspace session, and its count of network failures. */
let queue = {
  session: undefined as WorkspaceSession | undefined,
  last: Promise.resolve() as Promise<unknown>,
  failures: 0,
};

/**
 * Writes run one at a time, so that two versions of a row, or an update and a delete, never overtake each
 * other. After a network failure the queued writes fail at once, and the next flush sends them all.
 */
function enqueueWrite<T>(session: WorkspaceSession, write: () => Promise<T>): Promise<T> {
  if (queue.session !== session) queue = { session, last: Promise.resolve(), failures: 0 };
  const own = queue;
  const { failures } = own;
  const run = own.last.then(async () => {
    if (own.failures !== failures) throw new Error('an earlier write failed on the network');
    try {
      return await write();
    } catch (error) {
      own.failures++;
      throw error;
    }
  });
  own.last = run.catch(() => {});
  return run;
}

/** The row's present version, as it is uploaded. */
function prepareUpload(session: WorkspaceSession, table: SyncedTable, row: Row): Sent {
  const payload = sanitizeCloudPayload(copyOf({ ...row, ...NO_MARKS }), cloudTable(table), session.id);
  if (isPending(row)) noteSent(table, row, payload);
  const isComplete = !leavesMediaBehind(row, payload);
  return { id: row.id, version: row._pendingSync, row: payload, base: row._base, isComplete };
}

/** A read receipt must not recreate a deleted message. */
const staysDeleted = ({ row, base }: Sent) => base !== undefined && isMessage(row);

/** The cloud's present version of rows, where it isn't the one that the change was made from. */
type Found = Map<string, string | undefined>;

/** Sends these versions. Returns the ids of those whose base is no longer the cloud's version. */
async function send(
  session: WorkspaceSession,
  table: SyncedTable,
  versions: readonly Sent[],
  found: Found,
  outcome: Outcome,
): Promise<string[]> {
  const changes = versions.map((version) => ({
    row: version.row,
    stands_on: (found.has(version.id) ? found.get(version.id) : version.base?.updated_at) ?? null,
    stays_deleted: staysDeleted(version),
  }));
  const { raw } = cloud;
  const { data, error, status } = await raw!.rpc('push_rows', { target: cloudTable(table), changes });
  if (!error) {
    // Audit entries never change, so one that exists already counts as accepted.
    const ids = new Set(hasChangeTime(table) ? (data as string[]) : versions.map(({ id }) => id));
    // The cloud of now still lacks the rows.
    if (raw !== cloud.raw) throw new Error('the cloud has changed meanwhile');
    const accepted = versions.filter(({ id }) => ids.has(id));
    // Ids are unique within a workspace only.
    if (session === currentSession()) noteAccepted(table, accepted);
    for (const id of ids) outcome.taken.add(id);
    return versions.flatMap(({ id }) => (ids.has(id) ? [] : [id]));
  }
  // No response: if the network is down, this throws. Otherwise these particular rows are the cause.
  if (status === 0) await isMember(session);
  if (versions.length > 1) {
    const missed = [];
    for (const version of versions) missed.push(...(await send(session, table, [version], found, outcome)));
    return missed;
  }
  outcome.refused.add(versions[0]!.id);
  outcome.error = error.message;
  return [];
}

const pendingAmong = (table: SyncedTable, ids: ReadonlySet<string>) => rowsById(table, ids).filter(isPending);

const MAX_ATTEMPTS = 5;

/** Others may change these rows in the same moment: then both changes are combined, and sent once more. */
async function sendOverNewest(
  session: WorkspaceSession,
  table: SyncedTable,
  ids: ReadonlySet<string>,
  outcome: Outcome,
) {
  const found: Found = new Map();
  let waiting = ids;
  for (let tries = 0; tries < MAX_ATTEMPTS && session === connectedSession(); tries++) {
    const versions = pendingAmong(table, waiting).map((row) => prepareUpload(session, table, row));
    const missed = versions.length ? await send(session, table, versions, found, outcome) : [];
    if (!missed.length) return;
    const newer = await readRows(session, table, missed);
    if (session !== connectedSession()) return;
    for (const id of missed) found.set(id, undefined);
    for (const row of newer) {
      found.set(row.id, row.updated_at);
      if (rowById(table, row.id)) receiveRow(table, row, true);
    }
    const deleted = versions.filter((version) => missed.includes(version.id) && staysDeleted(version));
    const gone = deleted.filter(({ id }) => found.get(id) === undefined);
    for (const { id } of gone) noteDeleted(id);
    dropRows(table, gone);
    announceRows(table, 'remote', missed);
    waiting = new Set(missed);
  }
  for (const id of waiting) outcome.refused.add(id);
  outcome.error ||= 'the cloud keeps another version';
}

async function pushChunk(
  session: WorkspaceSession,
  table: SyncedTable,
  ids: ReadonlySet<string>,
  outcome: Outcome,
) {
  for (const row of pendingAmong(table, ids)) {
    if (table === 'cal_audit_logs') await offloadHistory(row as AuditLog, session.id);
    else await offloadRowImagesToStorage(row, session.id);
  }
  await enqueueWrite(session, () => sendOverNewest(session, table, ids, outcome));
}

/** Sends the pending ones among these rows. Whatever the cloud doesn't take stays pending. */
export async function pushRows(table: SyncedTable, ids: readonly string[]): Promise<Outcome> {
  const outcome = newOutcome();
  const session = sessionForWrites();
  if (!session) return { ...outcome, isUnreachable: true };
  try {
    for (let from = 0; from < ids.length; from += CHUNK) {
      await pushChunk(session, table, new Set(ids.slice(from, from + CHUNK)), outcome);
    }
  } catch (error) {
    outcome.isUnreachable = true;
    outcome.error = messageOf(error);
  }
  // Some were sent by an earlier write, or merged into what the cloud had already.
  for (const row of session === connectedSession() ? rowsById(table, ids) : [])
    if (!isPending(row)) outcome.taken.add(row.id);
  if (session === connectedSession()) showSentRows(outcome);
  return outcome;
}

export const messageOf = (error: unknown) =>
  String((error as { message?: unknown } | null)?.message ?? error ?? '');

/** A change of one event or message is on the other screens before the cloud has stored it. */
const MESSAGE_OF: Partial<Record<SyncedTable, { event: string; field: string }>> = {
  cal_events: { event: 'event-sync', field: 'event' },
  cal_memos: { event: 'memo-sync', field: 'memo' },
};

async function announce(table: SyncedTable, row: Row, from: number): Promise<void> {
  const message = MESSAGE_OF[table];
  const session = sessionForWrites();
  if (!message || !session || comesByDatabaseAlone(row)) return;
  // Without an `await` the broadcast leaves before this screen redraws.
  if (holdsInlineMedia(row)) await offloadRowImagesToStorage(row, session.id);
  if (session !== connectedSession() || !isLive()) return;
  broadcastToWorkspace(message.event, { [message.field]: prepareUpload(session, table, row).row, from });
}

/**
 * Marks rows of `state` that a user has made or changed, saves them here and sends them. A row that isn't in
 * `state` any more belongs to another workspace, or to none. Nothing is sent before `saved`.
 */
export async function saveRows(
  table: SyncedTable,
  rows: readonly Row[],
  saved?: Promise<void>,
): Promise<Outcome> {
  const ids = rows.map(({ id }) => id);
  const present = rowsById(table, ids);
  const replaced = present.map((row) => markPending(table, row));
  if (saved) await saved;
  else if (present.length === 1) await announce(table, present[0]!, replaced[0]!);
  const presentIds = present.map(({ id }) => id);
  return pushRows(table, presentIds);
}

/** Sends all that is pending, deletions first: a row that was put back must not be deleted after it. */
export async function pushAll(): Promise<Outcome> {
  const all = newOutcome();
  all.isUnreachable = !(await pushDeletes());
  for (const table of SYNCED_TABLES) {
    const ids = pendingIds(table);
    if (!ids.length || all.isUnreachable) continue;
    const { taken, refused, isUnreachable, error } = await pushRows(table, ids);
    for (const id of taken) all.taken.add(id);
    for (const id of refused) all.refused.add(id);
    all.isUnreachable = isUnreachable;
    all.error ||= error;
  }
  if (!all.isUnreachable) showRefusedRows(all.refused);
  return all;
}

const DELETES_PER_REQUEST = 100;

/** False when some are still waiting. */
async function pushDeletes(): Promise<boolean> {
  const session = sessionForWrites();
  if (!session) return state.pendingDeletes.length === 0;
  try {
    for (const table of SYNCED_TABLES) {
      const waiting = state.pendingDeletes.filter((entry) => entry.table === table).map((entry) => entry.id);
      for (let from = 0; from < waiting.length; from += DELETES_PER_REQUEST) {
        await enqueueWrite(session, () =>
          sendDeletes(session, table, waiting.slice(from, from + DELETES_PER_REQUEST)),
        );
      }
    }
    return true;
  } catch (error) {
    console.warn('Cloud delete retry queued:', messageOf(error));
    return false;
  }
}

async function sendDeletes(
  session: WorkspaceSession,
  table: SyncedTable,
  ids: readonly string[],
): Promise<void> {
  if (session !== connectedSession()) return;
  const { raw } = cloud;
  const rows = raw!.from(cloudTable(table)).delete().eq('workspace_id', session.id);
  const { error } = await rows.in('id', ids);
  if (error) throw error;
  // For a device whose membership has ended the cloud deletes nothing, and reports no error.
  if (!(await isMember(session))) throw new Error('this device is no member any more');
  if (session !== connectedSession() || raw !== cloud.raw) return;
  for (const id of ids) noteDeleted(id);
  state.pendingDeletes = state.pendingDeletes.filter((entry) => !ids.includes(entry.id));
  scheduleSave();
}

/** Deletes rows for good, here at once and in the cloud as soon as it can be reached. */
export async function deleteForGood(table: SyncedTable, ids: readonly string[]): Promise<boolean> {
  const entries = ids.map((id) => ({ table, id }));
  dropRows(table, entries);
  state.pendingDeletes = [...state.pendingDeletes, ...entries];
  scheduleSave();
  return pushDeletes();
}
