/** Brings the whole workspace from the cloud and lays it over what this device has. */
import { callSupplied, command } from '../command';
import { scheduleBackgroundRenderAll } from '../redraw';
import { state } from '../state';
import { saveStoreLocally } from '../store';
import type { Row, SyncedTable, WorkspaceUser } from '../types';
import { cloud, openStay } from './client';
import {
  justGone,
  markPending,
  noteCloudVersion,
  noteGone,
  rowsOf,
  setRows,
  takeOverWhatWasTold,
} from './marks';
import { isPending, settleList } from './merge';
import { momentOf } from './moments';
import { messageOf, pushAll } from './push';
import { type Head, isMember, readHeads, readRows, type Stay } from './read';
import { showConnection } from './status';
import { isLog, SYNCED_TABLES } from './tables';

interface Answer {
  heads: Head[];
  /** The rows of which this device has another version, or none. */
  changed: Map<string, Row>;
}
type Answers = Map<SyncedTable, Answer>;

const byId = (rows: readonly Row[]) => new Map(rows.map((row) => [row.id, row]));

async function readTable(stay: Stay, table: SyncedTable): Promise<Answer> {
  const heads = await readHeads(stay, table);
  const here = byId(rowsOf(table));
  const isKnown = (head: Head) => {
    const row = here.get(head.id);
    const version = row && isPending(row) ? row._base : row;
    return version !== undefined && momentOf(version.updated_at) === momentOf(head.updated_at);
  };
  const wanted = heads.filter((head) => !isKnown(head)).map((head) => head.id);
  return { heads, changed: byId(await readRows(stay, table, wanted)) };
}

/** The cloud's list, in its order: users from the oldest on, the rest from the newest. */
function listOf(table: SyncedTable, { heads, changed }: Answer): Row[] {
  const here = byId(rowsOf(table));
  const deletedHere = new Set(state.pendingDeletes.map((entry) => entry.id));
  const rows = heads.flatMap(({ id }) => {
    const row = justGone.has(id) || deletedHere.has(id) ? undefined : (changed.get(id) ?? here.get(id));
    return row ? [row] : [];
  });
  if (isLog(table) || table === 'cal_clients') return rows;
  const direction = table === 'cal_users' ? 1 : -1;
  const made = (row: Row) => row.created_at ?? '';
  return rows.sort((a, b) => (made(a) === made(b) ? 0 : made(a) < made(b) ? -direction : direction));
}

/** False when the device had everything already. */
function layOver(table: SyncedTable, answer: Answer): boolean {
  // Nobody could log in any more.
  if (table === 'cal_users' && !answer.heads.length) return false;
  const before = rowsOf(table);
  takeOverWhatWasTold(table, answer.heads);
  for (const row of answer.changed.values()) noteCloudVersion(table, row);
  let rows = settleList(table, listOf(table, answer), before);
  if (table === 'cal_users') {
    rows = (rows as WorkspaceUser[]).filter((user) => user.is_active !== false || isPending(user));
  }
  if (rows.length === before.length && rows.every((row, i) => row === before[i])) return false;
  setRows(table, rows);
  const kept = new Set(rows.map((row) => row.id));
  for (const { id } of before) if (!kept.has(id)) noteGone(id);
  return true;
}

/** What this device knows of the cloud that it meets. */
export interface Meeting {
  /** This device has never been in step with this workspace. */
  isFirst: boolean;
  /** It has, but in another cloud: this one may lack what the other had. */
  isElsewhere: boolean;
}

/**
 * The first meeting: what was made here before goes up where the cloud has nothing yet, and what the program
 * had put into an empty workspace goes when the workspace isn't empty after all.
 */
function meet(answers: Answers, { isFirst, isElsewhere }: Meeting): void {
  const isEmpty = [...answers.values()].every(({ heads }) => !heads.length);
  for (const [table, { heads }] of answers) {
    // Somebody must be able to log in.
    const hasNobody = table === 'cal_users' && !heads.length;
    if (!isEmpty && !hasNobody) {
      setRows(
        table,
        rowsOf(table).filter((row) => !row._isSeed),
      );
    }
    if (!isElsewhere && !hasNobody && !(isFirst && !heads.length)) continue;
    const there = new Set(heads.map((head) => head.id));
    for (const row of rowsOf(table)) {
      if (there.has(row.id) || (!isElsewhere && (isPending(row) || row.is_deleted))) continue;
      // What another cloud had of it is no version of this one's.
      noteGone(row.id);
      row._base = undefined;
      markPending(table, row);
    }
  }
}

/** One whole read. A table whose read fails stays as it is. */
async function pull(stay: Stay, meeting?: Meeting): Promise<boolean> {
  justGone.clear();
  const reads = await Promise.allSettled(SYNCED_TABLES.map((table) => readTable(stay, table)));
  const isAdmitted = await isMember(stay);
  if (stay !== openStay()) return false;
  if (!isAdmitted) {
    cloud.admitted = undefined;
    return false;
  }
  const answers: Answers = new Map();
  reads.forEach((read, i) => {
    if (read.status === 'fulfilled') answers.set(SYNCED_TABLES[i]!, read.value);
    else console.warn('Cloud refresh error:', SYNCED_TABLES[i], messageOf(read.reason));
  });
  const isWhole = answers.size === SYNCED_TABLES.length;
  if (meeting && isWhole) meet(answers, meeting);
  const changed = [...answers].filter(([table, answer]) => layOver(table, answer)).map(([table]) => table);
  if (changed.length) {
    void saveStoreLocally();
    scheduleBackgroundRenderAll();
  }
  if (answers.has('cal_memos')) {
    callSupplied('syncQuoteSupplierConfigWithCloud');
    callSupplied('syncAiSecretaryMemoriesWithCloud');
    callSupplied('scanRecentUnreadChatAndDmAlerts');
    callSupplied('renderOfficeChatPanel', false);
  }
  return isWhole;
}

async function bringInStep(meeting?: Meeting): Promise<boolean> {
  const stay = openStay();
  if (!stay) return false;
  try {
    const sent = meeting ? undefined : await pushAll();
    const isWhole = await pull(stay, meeting);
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

function run(meeting?: Meeting): Promise<boolean> {
  const own: Run = { stay: openStay(), done: bringInStep(meeting) };
  last = own;
  void own.done.then(() => {
    if (last === own) last = undefined;
  });
  return own.done;
}

/** The first load of a connection. */
export async function loadWorkspace(stay: Stay, meeting: Meeting): Promise<boolean> {
  for (let other = running(); other; other = running()) await other.done;
  return stay === openStay() && run(meeting);
}

/**
 * Sends what is pending and reads everything anew; false when that didn't work. However often it is asked
 * for while it runs, it runs once more.
 */
export const refreshFromCloud = command('refreshFromCloud', (): Promise<boolean> => {
  const other = running();
  if (!other) return run();
  other.next ??= other.done
    .then(() => new Promise((resolve) => setTimeout(resolve, AFTER_RUNNING)))
    .then(() => refreshFromCloud());
  return other.next;
});

let timer: ReturnType<typeof setTimeout> | undefined;

/** One reload, some time after the last call. */
export const scheduleRefreshFromCloud = command('scheduleRefreshFromCloud', (delayMs = 650) => {
  clearTimeout(timer);
  timer = setTimeout(() => void refreshFromCloud(), delayMs);
});
