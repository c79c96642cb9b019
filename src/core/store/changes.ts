/** Which rows of `state` differ from what was last handed to storage. */

import { positionOf, rowsOf } from '../data/row-index';
import { contentHash, LONG, takeMediaOut } from '../device/media';
import { type Row, SYNCED_TABLES, type SyncedTable } from '../types';
import { uuid } from '../values/ids';
import { perTable } from './merge';
import { repairRanks } from './ranks';

/** What is remembered of a stored row in place of its text. */
export interface Entry {
  row: Row;
  rank: number;
  hash: string;
  /** Length of its JSON without pictures and files. */
  size: number;
  mediaKeys: string[];
}

export interface RowWrite {
  table: SyncedTable;
  id: string;
  /** None for a removal. */
  content?: Entry & { json: string; jsonWithoutMedia: string; media: ReadonlyMap<string, string> };
}

export const writeKey = (table: SyncedTable, id: string) => `${table} ${id}`;

export interface Tracker {
  workspaceId: string;
  entries: Record<SyncedTable, Map<string, Entry>>;
  /** Rows that were changed, added or removed. */
  dirty: Record<SyncedTable, Set<string>>;
  /** Lists that were replaced as a whole: their records and order are compared, but nothing is serialised. */
  replaced: Set<SyncedTable>;
}

export const createTracker = (workspaceId: string, entries = perTable(() => new Map())): Tracker => ({
  workspaceId,
  entries,
  dirty: perTable(() => new Set()),
  replaced: new Set(SYNCED_TABLES),
});

export const hasChanges = ({ dirty, replaced }: Tracker) =>
  replaced.size > 0 || SYNCED_TABLES.some((table) => dirty[table].size > 0);

const NO_MEDIA: ReadonlyMap<string, string> = new Map();

function encode(row: Row, workspaceId: string) {
  const json = JSON.stringify(row);
  const { light, media } =
    json.length < LONG ? { light: row, media: NO_MEDIA } : takeMediaOut(row, `${workspaceId}/`);
  const jsonWithoutMedia = media.size ? JSON.stringify(light) : json;
  return { json, jsonWithoutMedia, media, hash: contentHash(jsonWithoutMedia) };
}

export const hashOf = (tracker: Tracker, row: Row) => encode(row, tracker.workspaceId).hash;

/** Finds a change that was made in place and that nobody has reported. */
export function checkRow(tracker: Tracker, table: SyncedTable, row: Row): void {
  const entry = tracker.entries[table].get(row.id);
  if (entry?.row === row && entry.hash !== hashOf(tracker, row)) tracker.dirty[table].add(row.id);
}

/** Ranks for the new rows at both ends of a list; none when a new row stands elsewhere. */
function rankEnds({ entries, dirty }: Tracker, table: SyncedTable): Map<string, number> | undefined {
  const [rows, known] = [rowsOf(table), entries[table]];
  const first = rows.findIndex(({ id }) => known.has(id));
  const last = rows.findLastIndex(({ id }) => known.has(id));
  if (first < 0) return undefined;
  const ranks = new Map<string, number>();
  for (const id of dirty[table]) {
    const position = known.has(id) ? -1 : positionOf(table, id);
    if (position < 0) continue;
    if (position > first && position < last) return undefined;
    const anchor = position < first ? first : last;
    ranks.set(id, known.get(rows[anchor]!.id)!.rank + position - anchor);
  }
  return ranks;
}

/** Whether the list holds the stored records in their order. Ranks that increase tell that none is there twice. */
function isAsStored({ entries }: Tracker, table: SyncedTable): boolean {
  const [rows, known] = [rowsOf(table), entries[table]];
  let last = Number.NEGATIVE_INFINITY;
  const isNext = (row: Row) => {
    const entry = known.get(row.id);
    if (entry?.row !== row || entry.rank <= last) return false;
    last = entry.rank;
    return true;
  };
  return rows.length === known.size && rows.every(isNext);
}

/** Marks as dirty the rows that are other records, new, gone or moved, and returns the ranks that change. */
function compareList(tracker: Tracker, table: SyncedTable): Map<string, number> {
  // As at each start, when the user may be typing already.
  if (isAsStored(tracker, table)) return new Map();
  const { entries, dirty } = tracker;
  const present = new Map<string, Row>();
  for (const row of rowsOf(table)) {
    row.id ||= uuid();
    if (!present.has(row.id)) present.set(row.id, row);
  }
  for (const id of entries[table].keys()) if (!present.has(id)) dirty[table].add(id);
  const rows = [...present.values()];
  const before = rows.map(({ id }) => entries[table].get(id));
  const changedRanks = new Map<string, number>();
  repairRanks(before.map((entry) => entry?.rank)).forEach((rank, i) => {
    const [row, entry] = [rows[i]!, before[i]];
    if (entry?.rank !== rank) changedRanks.set(row.id, rank);
    if (entry?.rank !== rank || entry.row !== row) dirty[table].add(row.id);
  });
  return changedRanks;
}

/** Serialises everything that has changed, in one go: rows that were committed together stay together. */
export function collectWrites(tracker: Tracker): RowWrite[] {
  const writes: RowWrite[] = [];
  for (const table of SYNCED_TABLES) {
    const [entries, dirty] = [tracker.entries[table], tracker.dirty[table]];
    const isReplaced = tracker.replaced.delete(table);
    if (!isReplaced && !dirty.size) continue;
    const ranks = (!isReplaced && rankEnds(tracker, table)) || compareList(tracker, table);
    for (const id of dirty) {
      const [row, before] = [rowsOf(table)[positionOf(table, id)], entries.get(id)];
      if (!row) {
        if (entries.delete(id)) writes.push({ table, id });
        continue;
      }
      const { hash, ...texts } = encode(row, tracker.workspaceId);
      const rank = ranks.get(id) ?? before!.rank;
      const entry = {
        row,
        rank,
        hash,
        size: texts.jsonWithoutMedia.length,
        mediaKeys: [...texts.media.keys()],
      };
      entries.set(id, entry);
      if (before?.hash !== hash || before.rank !== rank)
        writes.push({ table, id, content: { ...entry, ...texts } });
    }
    dirty.clear();
  }
  return writes;
}

/** Whether the JSON of all rows, without pictures and files, is at most this long. It stops counting at the limit. */
export function fitsInto({ entries }: Tracker, limit: number): boolean {
  let size = 0;
  for (const table of SYNCED_TABLES) {
    for (const entry of entries[table].values()) {
      size += entry.size;
      if (size > limit) return false;
    }
  }
  return true;
}
