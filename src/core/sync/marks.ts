/**
 * What still has to reach the cloud. The marks lie on the rows themselves, so they are saved with them and
 * survive a restart. Each names the version that it stands for: the moment of its change.
 */
import { getLocalImageCache } from '../local-images';
import { assignRows, insertRows, positionOf, rowById, rowsOf } from '../row-index';
import { forEachInSlices } from '../slices';
import { state } from '../state';
import { currentStay, markDirty, markListReplaced } from '../store';
import type { Row, SyncedTable } from '../types';
import { isPending, NO_MARKS, sameContent, settleRow } from './merge';
import { momentOf, momentText, versionAfter } from './moments';
import { hasChangeTime, SYNCED_TABLES } from './tables';
import { copyOf } from './values';

export function setRows(table: SyncedTable, rows: readonly Row[]): void {
  assignRows(table, rows);
  markListReplaced(table);
}

export function dropRows(table: SyncedTable, dropped: readonly { id: string }[]): void {
  if (!dropped.length) return;
  const ids = new Set(dropped.map(({ id }) => id));
  assignRows(
    table,
    rowsOf(table).filter((row) => !ids.has(row.id)),
  );
  for (const id of ids) markDirty(table, id);
}

export const pendingIds = (table: SyncedTable) =>
  rowsOf(table).flatMap((row) => (row.id && isPending(row) ? [row.id] : []));

/**
 * The cloud's version of each row, as this device last heard of it. Features change rows in place: only this
 * copy tells what a user has changed.
 */
let cloudVersions = new Map<string, Row>();
let learned: ReturnType<typeof currentStay>;

/**
 * At the start of a session the rows without a mark are what the cloud has. They are copied in the background;
 * a record that is edited in place before its turn counts as changed in every field.
 */
export function learnCloudVersions(): void {
  const session = currentStay();
  if (learned === session) return;
  learned = session;
  cloudVersions = new Map();
  setTimeout(async () => {
    for (const table of SYNCED_TABLES) {
      await forEachInSlices([...rowsOf(table)], (row) => {
        if (session !== currentStay()) return false;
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

/**
 * Marks a row that a user has made or changed. Its version becomes later than the one that it replaces,
 * however wrong this device's clock is: other devices go by it. Gives the version that it replaces.
 */
export function markPending(table: SyncedTable, row: Row): number {
  const before = cloudVersions.get(row.id);
  const isCopyOfAnother = row._base !== undefined && row._base.id !== row.id;
  if (!isPending(row) || isCopyOfAnother) {
    row._base = before;
    const arrived = told.get(row.id)?.arrived;
    row._sent = arrived && [arrived];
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

/**
 * Rows that the cloud has deleted since the running read began: its answer may still hold them. The read
 * empties this at its start.
 */
export const justGone = new Set<string>();
/** And those that it has got since then: its answer may lack them. */
export const justCame = new Set<string>();

export function noteGone(id: string): void {
  justGone.add(id);
  cloudVersions.delete(id);
  told.delete(id);
}

/**
 * Rows of which a colleague's message has brought a version before the cloud did, each with the last one that
 * came from the cloud. The colleague's device may die before the cloud has its change.
 */
const told = new Map<string, { version: number; arrived: Row | undefined }>();

/**
 * A message tells of a change to those who have the version that it was made from (`from`, 0 for a new row).
 * False for the others: only the cloud can combine it with what they have.
 */
export function mayBeTold(table: SyncedTable, { id, updated_at }: Row, from: unknown): boolean {
  const known = rowById(table, id);
  if (known ? isPending(known) || momentOf(known.updated_at) !== from : from) return false;
  const arrived = told.has(id) ? told.get(id)!.arrived : cloudVersions.get(id);
  told.set(id, { version: momentOf(updated_at), arrived });
  return true;
}

/** The cloud has the row, in this version. */
export function noteArrived({ id, updated_at }: Pick<Row, 'id' | 'updated_at'>): void {
  const waiting = told.get(id);
  if (waiting && momentOf(updated_at) >= waiting.version) told.delete(id);
}

/** A read has shown what the cloud has: what it still lacks goes there from here. */
export function takeOverWhatWasTold(table: SyncedTable, heads: readonly Pick<Row, 'id' | 'updated_at'>[]) {
  if (!told.size) return;
  heads.forEach(noteArrived);
  for (const row of rowsOf(table)) {
    const { arrived } = told.get(row.id) ?? {};
    if (!told.delete(row.id) || isPending(row)) continue;
    row._pendingSync = momentOf(row.updated_at);
    row._base = arrived;
    markDirty(table, row.id);
  }
}

/** One version of a row, as it went to the cloud. */
export interface Sent {
  id: string;
  version: number | undefined;
  row: Row;
  /** The version that it was made from. */
  base: Row | undefined;
  /** False when a picture or file had to stay here. */
  isWhole: boolean;
}

const MOST_SENT = 50;

/** A version leaves this device: whatever becomes of it, others may go on from there. */
export function noteSent(table: SyncedTable, row: Row, sent: Row): void {
  markDirty(table, row.id);
  const before = (row._sent ?? []).filter((other) => other.updated_at !== sent.updated_at);
  row._sent = [...before, sent].slice(-MOST_SENT);
}

/** The cloud has taken these versions. A row that was changed meanwhile stays pending. */
export function noteTaken(table: SyncedTable, sent: readonly Sent[]): void {
  for (const { row } of sent) {
    noteCloudVersion(table, row);
    justCame.add(row.id);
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
    if (!taken.isWhole) markPending(table, row);
  }
}

/** Lays a row from the cloud over the device's, in its place; a new one comes first. */
export function receiveRow(table: SyncedTable, cloud: Row, isPresent = false) {
  const rows = rowsOf(table);
  const place = positionOf(table, cloud.id);
  const before = rows[place];
  const settled = settleRow(table, before, cloud, getLocalImageCache(cloud.id), isPresent);
  const isEcho =
    before && momentOf(before.updated_at) === momentOf(cloud.updated_at) && sameContent(before, settled);
  const row = isEcho && !isPending(before) ? before : settled;
  noteCloudVersion(table, cloud);
  justCame.add(cloud.id);
  if (place < 0) insertRows(table, [row]);
  else rows[place] = row;
  if (row !== before) markDirty(table, row.id);
  return { row, before };
}

const LOG_LIMIT = 500;

/** Drops the oldest entries that the cloud has, so that the list stays short. Returns their ids. */
export function trimLog(table: SyncedTable): string[] {
  const oldest = rowsOf(table)
    .slice(LOG_LIMIT)
    .filter((row) => !isPending(row));
  dropRows(table, oldest);
  return oldest.map(({ id }) => id);
}
