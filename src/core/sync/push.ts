/** The way to the cloud, the same for every table: mark, send, and unmark what was taken. */
import { announceRows } from '../derived';
import { rowById, rowsById } from '../row-index';
import { state } from '../state';
import { currentStay, scheduleSave } from '../store';
import type { Row, SyncedTable } from '../types';
import { cloud, isLive, openStay, tellOthers } from './client';
import {
  dropRows,
  markPending,
  noteGone,
  noteSent,
  noteTaken,
  pendingIds,
  receiveRow,
  type Sent,
} from './marks';
import { isPending, NO_MARKS } from './merge';
import { isMember, readRows, type Stay } from './read';
import { isMessage } from './readers';
import { cloudTable, hasChangeTime, SYNCED_TABLES, sanitizeCloudPayload } from './tables';
import { leavesMediaBehind, offloadRowImagesToStorage } from './uploads';
import { copyOf } from './values';

const CHUNK = 25;

const newOutcome = () => ({
  taken: new Set<string>(),
  refused: new Set<string>(),
  /** The line broke, or there was none: nothing is wrong with the rows. */
  isUnreachable: false,
  error: '',
});
export type Outcome = ReturnType<typeof newOutcome>;

/** The writes of one stay, and how often its line has broken. */
let queue = { stay: undefined as Stay | undefined, last: Promise.resolve() as Promise<unknown>, breaks: 0 };

/**
 * One write after the other, so that two versions of a row, or its last version and its end, never cross.
 * When the line breaks, whatever had waited for its turn gives up at once: the next flush sends it all.
 */
function inTurn<T>(stay: Stay, write: () => Promise<T>): Promise<T> {
  if (queue.stay !== stay) queue = { stay, last: Promise.resolve(), breaks: 0 };
  const own = queue;
  const { breaks } = own;
  const run = own.last.then(async () => {
    if (own.breaks !== breaks) throw new Error('the line broke');
    try {
      return await write();
    } catch (error) {
      own.breaks++;
      throw error;
    }
  });
  own.last = run.catch(() => {});
  return run;
}

/** A row as it goes out now. */
function takeVersion(stay: Stay, table: SyncedTable, row: Row): Sent {
  const payload = sanitizeCloudPayload(copyOf({ ...row, ...NO_MARKS }), cloudTable(table), stay.id);
  if (isPending(row)) noteSent(table, row, payload);
  const isWhole = !leavesMediaBehind(row, payload);
  return { id: row.id, version: row._pendingSync, row: payload, base: row._base, isWhole };
}

/** Who has read a message brings back none that was deleted. */
const staysDeleted = ({ row, base }: Sent) => base !== undefined && isMessage(row);

/** The cloud's present version of rows, where it isn't the one that the change was made from. */
type Found = Map<string, string | undefined>;

/** Sends these versions. Gives the ids of those that were made from another version than the cloud has now. */
async function send(
  stay: Stay,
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
  const { data, error, status } = await cloud.raw!.rpc('push_rows', { target: cloudTable(table), changes });
  if (!error) {
    // An entry of the history never changes: one that is there already is this one.
    const ids = new Set(hasChangeTime(table) ? (data as string[]) : versions.map(({ id }) => id));
    // Ids are unique within a workspace only.
    if (stay === currentStay())
      noteTaken(
        table,
        versions.filter(({ id }) => ids.has(id)),
      );
    for (const id of ids) outcome.taken.add(id);
    return versions.flatMap(({ id }) => (ids.has(id) ? [] : [id]));
  }
  // No answer: when the line is broken, this throws. Otherwise it is these rows that it can't carry.
  if (status === 0) await isMember(stay);
  if (versions.length > 1) {
    const missed = [];
    for (const version of versions) missed.push(...(await send(stay, table, [version], found, outcome)));
    return missed;
  }
  outcome.refused.add(versions[0]!.id);
  outcome.error = error.message;
  return [];
}

const pendingAmong = (table: SyncedTable, ids: ReadonlySet<string>) => rowsById(table, ids).filter(isPending);

const MOST_TRIES = 5;

/** Others may change these rows in the same moment: then both changes are combined, and sent once more. */
async function sendOverNewest(stay: Stay, table: SyncedTable, ids: ReadonlySet<string>, outcome: Outcome) {
  const found: Found = new Map();
  let waiting = ids;
  for (let tries = 0; tries < MOST_TRIES && stay === openStay(); tries++) {
    const versions = pendingAmong(table, waiting).map((row) => takeVersion(stay, table, row));
    const missed = versions.length ? await send(stay, table, versions, found, outcome) : [];
    if (!missed.length) return;
    const newer = await readRows(stay, table, missed);
    if (stay !== openStay()) return;
    for (const id of missed) found.set(id, undefined);
    for (const row of newer) {
      found.set(row.id, row.updated_at);
      if (rowById(table, row.id)) receiveRow(table, row, true);
    }
    const deleted = versions.filter((version) => missed.includes(version.id) && staysDeleted(version));
    const gone = deleted.filter(({ id }) => found.get(id) === undefined);
    for (const { id } of gone) noteGone(id);
    dropRows(table, gone);
    announceRows(table, 'remote', missed);
    waiting = new Set(missed);
  }
  for (const id of waiting) outcome.refused.add(id);
  outcome.error ||= 'the cloud keeps another version';
}

async function pushChunk(stay: Stay, table: SyncedTable, ids: ReadonlySet<string>, outcome: Outcome) {
  for (const row of pendingAmong(table, ids)) await offloadRowImagesToStorage(row, stay.id);
  await inTurn(stay, () => sendOverNewest(stay, table, ids, outcome));
}

/** Sends the pending ones among these rows. Whatever the cloud doesn't take stays pending. */
export async function pushRows(table: SyncedTable, ids: readonly string[]): Promise<Outcome> {
  const outcome = newOutcome();
  const stay = openStay();
  if (!stay) return { ...outcome, isUnreachable: true };
  try {
    for (let from = 0; from < ids.length; from += CHUNK) {
      await pushChunk(stay, table, new Set(ids.slice(from, from + CHUNK)), outcome);
    }
  } catch (error) {
    outcome.isUnreachable = true;
    outcome.error = messageOf(error);
  }
  // Some were sent by an earlier turn, or combined into what the cloud had already.
  for (const row of stay === openStay() ? rowsById(table, ids) : [])
    if (!isPending(row)) outcome.taken.add(row.id);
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
  const stay = openStay();
  if (!message || !stay) return;
  await offloadRowImagesToStorage(row, stay.id);
  if (stay !== openStay() || !isLive()) return;
  tellOthers(message.event, { [message.field]: takeVersion(stay, table, row).row, from });
}

/**
 * Marks rows of `state` that a user has made or changed, saves them here and sends them. A row that isn't in
 * `state` any more belongs to another workspace, or to none.
 */
export async function saveRows(table: SyncedTable, rows: readonly Row[]): Promise<Outcome> {
  const present = rowsById(
    table,
    rows.map((row) => row.id),
  );
  const replaced = present.map((row) => markPending(table, row));
  if (present.length === 1) await announce(table, present[0]!, replaced[0]!);
  return pushRows(
    table,
    present.map((row) => row.id),
  );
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
  return all;
}

const DELETES_AT_ONCE = 100;

/** False when some are still waiting. */
async function pushDeletes(): Promise<boolean> {
  const stay = openStay();
  if (!stay) return state.pendingDeletes.length === 0;
  try {
    for (const table of SYNCED_TABLES) {
      const waiting = state.pendingDeletes.filter((entry) => entry.table === table).map((entry) => entry.id);
      for (let from = 0; from < waiting.length; from += DELETES_AT_ONCE) {
        await inTurn(stay, () => sendDeletes(stay, table, waiting.slice(from, from + DELETES_AT_ONCE)));
      }
    }
    return true;
  } catch (error) {
    console.warn('Cloud delete retry queued:', messageOf(error));
    return false;
  }
}

async function sendDeletes(stay: Stay, table: SyncedTable, ids: readonly string[]): Promise<void> {
  if (stay !== openStay()) return;
  const rows = cloud.raw!.from(cloudTable(table)).delete().eq('workspace_id', stay.id);
  const { error } = await rows.in('id', ids);
  if (error) throw error;
  // For a device that was shut out the cloud deletes nothing, and reports no error.
  if (!(await isMember(stay))) throw new Error('this device is no member any more');
  if (stay !== openStay()) return;
  for (const id of ids) noteGone(id);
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
