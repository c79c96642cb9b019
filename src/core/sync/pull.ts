/** Brings the whole workspace from the cloud and lays it over what this device has. */
import { cloudReloaded } from '../app-events';
import { command } from '../command';
import { announceRows } from '../derived';
import { pause } from '../pause';
import { rowById, rowsOf } from '../row-index';
import { state } from '../state';
import { saveChangesNow } from '../store';
import type { Row, SyncedTable, WorkspaceUser } from '../types';
import type { Head } from './checksums';
import { cloud, openStay } from './client';
import { justCame, justGone, noteCloudVersion, noteGone, setRows, takeOverWhatWasTold } from './marks';
import { hasMet, meet, rememberMeeting, visitCloud } from './meeting';
import { isPending, settleList } from './merge';
import { momentOf } from './moments';
import { finishLogout, rememberOwnership } from './owner';
import { messageOf, pushAll } from './push';
import { type Answer, readChecksums, readHeads, readRows, type Stay } from './read';
import { showConnection } from './status';
import { cloudTable, isLog, SYNCED_TABLES } from './tables';

const byId = (rows: readonly Row[]) => new Map(rows.map((row) => [row.id, row]));

async function readTable(stay: Stay, table: SyncedTable, checksum: number | undefined): Promise<Answer> {
  const heads = await readHeads(stay, table, checksum);
  const isKnown = (head: Head) => {
    const row = rowById(table, head.id);
    const version = row && isPending(row) ? row._base : row;
    return version !== undefined && momentOf(version.updated_at) === momentOf(head.updated_at);
  };
  const wanted = heads.filter((head) => !isKnown(head)).map((head) => head.id);
  return { heads, changed: byId(await readRows(stay, table, wanted)) };
}

/** The cloud's list, in its order: users from the oldest on, the rest from the newest. */
function listOf(table: SyncedTable, { heads, changed }: Answer): Row[] {
  const deletedHere = new Set(state.pendingDeletes.map((entry) => entry.id));
  const listed = new Set(justCame.size ? heads.map((head) => head.id) : []);
  const later = [...justCame].flatMap((id) => (listed.has(id) ? [] : [{ id }]));
  const rows = [...later, ...heads].flatMap(({ id }) => {
    const row = justGone.has(id) || deletedHere.has(id) ? undefined : (changed.get(id) ?? rowById(table, id));
    return row ? [row] : [];
  });
  if (isLog(table) || table === 'cal_clients') return rows;
  const direction = table === 'cal_users' ? 1 : -1;
  const made = (row: Row) => row.created_at ?? '';
  return rows.sort((a, b) => (made(a) === made(b) ? 0 : made(a) < made(b) ? -direction : direction));
}

/** Returns the ids of the rows that it added, changed or removed; none when not even their order changed. */
function layOver(table: SyncedTable, answer: Answer): string[] | undefined {
  // Nobody could log in any more.
  if (table === 'cal_users' && !answer.heads.length) return undefined;
  const before = rowsOf(table);
  takeOverWhatWasTold(table, answer.heads);
  for (const row of answer.changed.values()) noteCloudVersion(table, row);
  let rows = settleList(table, listOf(table, answer), before);
  if (table === 'cal_users') {
    rows = (rows as WorkspaceUser[]).filter((user) => user.is_active !== false || isPending(user));
  }
  if (rows.length === before.length && rows.every((row, i) => row === before[i])) return undefined;
  const changed = rows.filter((row) => row !== rowById(table, row.id));
  setRows(table, rows);
  const gone = before.filter(({ id }) => !rowById(table, id));
  for (const { id } of gone) noteGone(id);
  return [...changed, ...gone].map(({ id }) => id);
}

/** One whole read. A table whose read fails stays as it is. */
async function pull(stay: Stay): Promise<boolean> {
  justGone.clear();
  justCame.clear();
  const checksums = await readChecksums(stay);
  const reads = await Promise.allSettled(
    SYNCED_TABLES.map((table) => readTable(stay, table, checksums[cloudTable(table)])),
  );
  const meeting = await visitCloud(stay);
  if (stay !== openStay()) return false;
  if (!meeting) {
    cloud.admitted = undefined;
    return false;
  }
  rememberOwnership(stay.id, meeting.isOwner);
  const answers = new Map<SyncedTable, Answer>();
  reads.forEach((read, i) => {
    if (read.status === 'fulfilled') answers.set(SYNCED_TABLES[i]!, read.value);
    else console.warn('Cloud refresh error:', SYNCED_TABLES[i], messageOf(read.reason));
  });
  const isWhole = answers.size === SYNCED_TABLES.length;
  // What such a cloud lacks isn't deleted, and only the whole answer tells what has to go up.
  if (!isWhole && (meeting.isFirst || meeting.isElsewhere)) return false;
  const droppedSeeds = isWhole ? meet(answers, meeting) : new Map<SyncedTable, string[]>();
  const changes = [...answers].map(([table, answer]) => ({ table, ids: layOver(table, answer) }));
  for (const { table, ids } of changes) {
    const seeds = droppedSeeds.get(table);
    if (ids || seeds) announceRows(table, 'remote', [...(ids ?? []), ...(seeds ?? [])]);
  }
  // The marks first: after a power cut in between, the rows would look deleted.
  if (meeting.isElsewhere) await saveChangesNow();
  rememberMeeting(stay, meeting);
  if (isWhole && stay === openStay()) cloudReloaded.emit();
  return isWhole;
}

async function bringInStep(): Promise<boolean> {
  const stay = openStay();
  if (!stay) return false;
  try {
    // The first read has to find the workspace as it was without this device.
    const sent = hasMet(stay) ? await pushAll() : undefined;
    await finishLogout(stay.id);
    const isWhole = await pull(stay);
    // Reading can bring up what still has to be sent.
    const rest = isWhole ? await pushAll() : undefined;
    const isInStep = isWhole && !sent?.isUnreachable && !rest?.isUnreachable;
    if (stay === openStay()) showConnection(isInStep ? 'online' : 'failed');
    return isInStep;
  } catch (error) {
    console.warn('Cloud refresh error:', messageOf(error));
    if (stay === openStay()) showConnection('failed');
    return false;
  }
}

/** A reload on its way, and the one that follows it. One of a workspace that was left delays nobody. */
interface Run {
  stay: Stay | undefined;
  done: Promise<boolean>;
  next?: Promise<boolean>;
}
let last: Run | undefined;
const running = () => (last?.stay === openStay() ? last : undefined);
const AFTER_RUNNING = 450;

function run(): Promise<boolean> {
  const own: Run = { stay: openStay(), done: bringInStep() };
  last = own;
  void own.done.then(() => {
    if (last === own) last = undefined;
  });
  return own.done;
}

/** The first load of a connection. */
export async function loadWorkspace(stay: Stay): Promise<boolean> {
  for (let other = running(); other; other = running()) await other.done;
  return stay === openStay() && run();
}

/**
 * Sends what is pending and reads everything anew; false when that didn't work. However often it is asked
 * for while it runs, it runs once more.
 */
export const refreshFromCloud = command('refreshFromCloud', (): Promise<boolean> => {
  const other = running();
  if (!other) return run();
  other.next ??= other.done.then(() => pause(AFTER_RUNNING)).then(() => refreshFromCloud());
  return other.next;
});

let timer: ReturnType<typeof setTimeout> | undefined;

/** One reload, some time after the last call. */
export const scheduleRefreshFromCloud = command('scheduleRefreshFromCloud', (delayMs = 650) => {
  clearTimeout(timer);
  timer = setTimeout(() => void refreshFromCloud(), delayMs);
});
