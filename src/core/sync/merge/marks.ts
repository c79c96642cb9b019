/**
 * Pending marks: which rows still have to reach the cloud. The marks are fields of the rows, so they are
 * saved with them and survive a restart. Each holds the version that it stands for, the time of the change.
 */

import { rowsAccepted } from '../../app-events';
import { announceRows } from '../../data/derived';
import { assignRows, insertRows, positionOf, rowById, rowsOf } from '../../data/row-index';
import { withSoundFields } from '../../data/row-shapes';
import { getLocalImageCache } from '../../device/local-images';
import { state } from '../../state';
import { currentSession, markDirty, markListReplaced } from '../../store';
import { type AuditLog, LIST_OF_TABLE, type Row, SYNCED_TABLES, type SyncedTable } from '../../types';
import { forEachInSlices } from '../../values/slices';
import { connectionStatus } from '../transfer/status';
import { combineVersions } from './combine';
import { withoutKeptMedia } from './history-media';
import { isPending, mergeRow, NO_MARKS, sameContent } from './merge';
import { momentOf, momentText, versionAfter } from './moments';
import { hasChangeTime } from './tables';
import { copyOf } from './values';

export function setRows(table: SyncedTable, rows: readonly Row[]): void {
  assignRows(table, rows);
  markListReplaced(table);
}

export function dropRows(table: SyncedTable, dropped: readonly { id: string }[]): void {
  if (!dropped.length) return;
  const ids = new Set(dropped.map(({ id }) => id));
  const left = rowsOf(table).filter(({ id }) => !ids.has(id));
  assignRows(table, left);
  for (const id of ids) markDirty(table, id);
}

export const pendingIds = (table: SyncedTable) =>
  rowsOf(table).flatMap((row) => (row.id && isPending(row) ? [row.id] : []));

/**
 * A copy of the last known cloud version of each row: the base of a three-way merge. A record may be edited
 * in place, so the row itself can't serve.
 */
let cloudVersions = new Map<string, Row>();
let learned: ReturnType<typeof currentSession>;

/**
 * At the start of a session the rows without a mark are what the cloud has. They are copied in the background;
 * a record that is edited in place before its turn counts as changed in every field.
 */
export function learnCloudVersions(): void {
  const session = currentSession();
  if (learned === session) return;
  learned = session;
  cloudVersions = new Map();
  setTimeout(async () => {
    for (const table of SYNCED_TABLES) {
      await forEachInSlices([...rowsOf(table)], (row) => {
        if (session !== currentSession()) return false;
        learnCloudVersion(table, row);
      });
    }
  }, 100);
}

export function learnCloudVersion(table: SyncedTable, row: Row): void {
  if (!isPending(row) && !row._isSeed && !cloudVersions.has(row.id)) noteCloudVersion(table, row);
}

export function noteCloudVersion(table: SyncedTable, row: Row): void {
  if (!hasChangeTime(table)) return;
  const known = cloudVersions.get(row.id);
  if (known && momentOf(known.updated_at) > momentOf(row.updated_at)) return;
  cloudVersions.set(row.id, copyOf(isPending(row) ? { ...row, ...NO_MARKS } : row));
}

/** What this device has merely heard doesn't go to the cloud in its name, when its user changes something else there. */
function takeBack(table: SyncedTable, row: Row, heard: Row, arrived: Row): void {
  const empty = Object.fromEntries(Object.keys(heard).map((key) => [key, null]));
  const own = { ...row, _base: heard };
  Object.assign(row, combineVersions(table, own, { ...empty, ...arrived }, true), { _base: arrived });
}

/**
 * Marks a row that a user has created or changed. Its version becomes later than the one that it replaces,
 * however wrong this device's clock is. Returns the replaced version.
 */
export function markPending(table: SyncedTable, row: Row): number {
  const before = cloudVersions.get(row.id);
  const isCopyOfAnother = row._base !== undefined && row._base.id !== row.id;
  if (!isPending(row) || isCopyOfAnother) {
    const heard = unconfirmedBroadcasts.get(row.id);
    row._base = heard ? heard.arrived : before;
    row._sent = undefined;
    if (heard?.arrived && before) takeBack(table, row, before, heard.arrived);
    unconfirmedBroadcasts.delete(row.id);
  }
  row._isSeed = undefined;
  if (state.pendingDeletes.some((entry) => entry.id === row.id)) {
    state.pendingDeletes = state.pendingDeletes.filter((entry) => entry.id !== row.id);
  }
  const last = Math.max(Number(row._pendingSync ?? 0), momentOf(before?.updated_at));
  const given = Date.parse(row.updated_at ?? '') || 0;
  // A feature that forgot the time of its change left the last one there.
  const version = versionAfter(last, given * 1000 > last ? given : Date.now());
  if (hasChangeTime(table)) row.updated_at = momentText(version);
  row.created_at ??= momentText(version);
  row._pendingSync = version;
  markDirty(table, row.id);
  return last;
}

/** Rows deleted in the cloud since the running read began, whose response may still list them. */
export const deletedDuringRead = new Set<string>();
/** Rows added in the cloud since the running read began, whose response may lack them. */
export const addedDuringRead = new Set<string>();

export function noteDeleted(id: string): void {
  deletedDuringRead.add(id);
  cloudVersions.delete(id);
  unconfirmedBroadcasts.delete(id);
}

/**
 * Rows whose version came by broadcast and isn't confirmed by the cloud yet, each with the last confirmed
 * version. The sender may go offline before its push arrives, or the cloud refuse it.
 */
const unconfirmedBroadcasts = new Map<
  string,
  { version: number; arrived: Row | undefined; heardAt: number }
>();
/** So long a push may take. */
export const CONFIRMATION = 15_000;

/**
 * A broadcast change is applied only on top of the version that it was made from (`from`, 0 for a new row).
 * Otherwise the device waits for the cloud's version.
 */
export function acceptBroadcast(table: SyncedTable, { id, updated_at }: Row, from: unknown): boolean {
  const known = rowById(table, id);
  if (known ? isPending(known) || momentOf(known.updated_at) !== from : from) return false;
  const arrived = unconfirmedBroadcasts.has(id)
    ? unconfirmedBroadcasts.get(id)!.arrived
    : cloudVersions.get(id);
  unconfirmedBroadcasts.set(id, { version: momentOf(updated_at), arrived, heardAt: Date.now() });
  return true;
}

/** The cloud has the row, in this version. */
export function confirmBroadcast({ id, updated_at }: Pick<Row, 'id' | 'updated_at'>): void {
  const waiting = unconfirmedBroadcasts.get(id);
  if (waiting && momentOf(updated_at) >= waiting.version) unconfirmedBroadcasts.delete(id);
}

export const hasUnconfirmedBroadcasts = () => unconfirmedBroadcasts.size > 0;

/**
 * After a read, before it is merged: what the cloud still lacks gives way to the cloud's version. The sender has it as a
 * pending change, and sends it when he can.
 */
export function dropUnconfirmedBroadcasts(
  table: SyncedTable,
  heads: readonly Pick<Row, 'id' | 'updated_at'>[],
) {
  if (!unconfirmedBroadcasts.size) return;
  heads.forEach(confirmBroadcast);
  for (const [id, { arrived, heardAt }] of unconfirmedBroadcasts) {
    const row = rowById(table, id);
    if (!row || Date.now() - heardAt < CONFIRMATION) continue;
    unconfirmedBroadcasts.delete(id);
    cloudVersions.delete(id);
    // Older than whatever the cloud has, and than what it may have got since.
    row.updated_at = arrived?.updated_at ?? momentText(0);
    markDirty(table, id);
  }
}

/** One version of a row, as it went to the cloud. */
export interface Sent {
  id: string;
  version: number | undefined;
  row: Row;
  /** The version that it was made from. */
  base: Row | undefined;
  /** False when a picture or file could not be uploaded. */
  isComplete: boolean;
}

const MAX_SENT_VERSIONS = 50;

/** Records a version that was sent or broadcast: even if the push fails, others may build on it. */
export function noteSent(table: SyncedTable, row: Row, sent: Row): void {
  markDirty(table, row.id);
  const before = (row._sent ?? []).filter((other) => other.updated_at !== sent.updated_at);
  row._sent = [...before, sent].slice(-MAX_SENT_VERSIONS);
}

/** The cloud has accepted these versions. A row that was changed meanwhile stays pending. */
export function noteAccepted(table: SyncedTable, sent: readonly Sent[]): void {
  for (const { row } of sent) {
    noteCloudVersion(table, row);
    addedDuringRead.add(row.id);
  }
  for (const taken of sent) {
    const row = rowById(table, taken.id);
    if (!row || !isPending(row)) continue;
    markDirty(table, row.id);
    if (row._pendingSync === taken.version) Object.assign(row, NO_MARKS);
    else {
      row._base = taken.row;
      row._sent = row._sent?.filter((sent) => momentOf(sent.updated_at) > momentOf(taken.row.updated_at));
    }
    if (!taken.isComplete) markPending(table, row);
  }
  if (!sent.length) return;
  const added = sent.filter(({ base }) => !base);
  rowsAccepted.emit({ table, ids: sent.map(({ id }) => id), added: added.map(({ id }) => id) });
}

/** Merges a row from the cloud into the list; a new one goes to the front. */
export function receiveRow(table: SyncedTable, received: Row, isPresent = false) {
  const cloud = withSoundFields(LIST_OF_TABLE[table], received);
  const rows = rowsOf(table);
  const place = positionOf(table, cloud.id);
  const before = rows[place];
  const settled = mergeRow(table, before, cloud, getLocalImageCache(cloud.id), isPresent);
  const isEcho =
    before && momentOf(before.updated_at) === momentOf(cloud.updated_at) && sameContent(before, settled);
  const row = isEcho && !isPending(before) ? before : settled;
  noteCloudVersion(table, cloud);
  addedDuringRead.add(cloud.id);
  if (place < 0) insertRows(table, [row]);
  else rows[place] = row;
  if (row !== before) markDirty(table, row.id);
  return { row, before };
}

const LOG_LIMIT = 500;

/**
 * Drops the oldest entries that the cloud has, so that the list stays short; without a cloud, the oldest of all. The newest of
 * each setting stays: nobody else may have it. Returns their ids.
 */
export function trimLog(table: SyncedTable): string[] {
  const isAlone = connectionStatus().connection === 'none';
  const settings = new Map(
    rowsOf(table)
      .filter((row) => (row as Partial<AuditLog>).target_type === 'system_setting')
      .map((row) => [(row as AuditLog).action_type, row])
      .toReversed() as [string, Row][],
  );
  const newestSettings = new Set(settings.values());
  const oldest = rowsOf(table)
    .slice(LOG_LIMIT)
    .filter((row) => (isAlone || !isPending(row)) && !newestSettings.has(row));
  dropRows(table, oldest);
  return oldest.map(({ id }) => id);
}

/** Earlier versions kept the whole history where there is no cloud, and in each entry the photos of its job twice. */
export function shortenHistory(): void {
  const table = 'cal_audit_logs';
  const changed = trimLog(table);
  const rows = rowsOf(table) as AuditLog[];
  for (const [place, entry] of rows.entries()) {
    const short = withoutKeptMedia(entry);
    if (short === entry) continue;
    rows[place] = short;
    markDirty(table, entry.id);
    changed.push(entry.id);
  }
  if (changed.length) announceRows(table, 'remote', changed);
}
