/** Takes in what other windows of this device have saved, beside what was changed here. */
import { announceRows } from '../data/derived';
import { assignRows, rowById, rowsOf } from '../data/row-index';
import { withSoundLists } from '../data/row-shapes';
import { readLocal } from '../device/local-storage';
import { state } from '../state';
import {
  LIST_OF_TABLE,
  type PendingDelete,
  type Row,
  type StoreHead,
  type StoreSnapshot,
  SYNCED_TABLES,
  type SyncedTable,
} from '../types';
import { parseJson } from '../values/json';
import { createTracker, type Entry, hashOf, writeKey } from './changes';
import { readUnloadRecords } from './local-copy';
import { isLater, listsOf } from './merge';
import { loadMedia, readRecordsSince, type StoredRows } from './records';
import { type Backlog, type Session, stageChanges } from './session';
import { fillIn, keyOf, saveCountOf } from './text';

/** The other window's version of each row; none for one that it has deleted. */
type Theirs = Map<string, Row | undefined>;

/** Returns the ids of the rows that were taken. A row that is `unsaved` here keeps the later version. */
function takeRows(session: Session, table: SyncedTable, theirs: Theirs, unsaved: Backlog): Set<string> {
  // The unsaved edit is known either by a write that still waits in the backlog or by a hash that
  // differs from the tracked one.
  const taken = new Set<string>();
  const added: Row[] = [];
  for (const [id, row] of theirs) {
    const [own, entry] = [rowById(table, id), session.tracker.entries[table].get(id)];
    const isChangedHere =
      unsaved.has(writeKey(table, id)) || (own && entry?.hash !== hashOf(session.tracker, own));
    // With a row on both sides, equal times keep a row that was changed here and otherwise let the
    // other one in. With a row on one side, an unsaved edit here outlives the deletion there, and
    // an unsaved deletion here outlives the row there.
    const isKept = own && row ? (isChangedHere ? !isLater(row, own) : isLater(own, row)) : isChangedHere;
    // Also skips an id that neither side has, so `row!` below is sound.
    if (isKept || own === row) continue;
    taken.add(id);
    if (!own) added.push(row!);
  }
  if (!taken.size) return taken;
  // A taken row is replaced where it stands, and a deleted one becomes an empty array, which
  // `flatMap` drops.
  const kept = rowsOf(table).flatMap((row) => (taken.has(row.id) ? (theirs.get(row.id) ?? []) : row));
  assignRows(table, table === 'cal_users' ? [...kept, ...added] : [...added, ...kept]);
  return taken;
}

function takeHead(session: Session, head: StoreHead): void {
  const idsOf = (deletes: PendingDelete[] = []) => new Set(deletes.map(({ id }) => id));
  const [before, own, theirs] = [
    session.savedHead?.pendingDeletes,
    state.pendingDeletes,
    head.pendingDeletes,
  ].map(idsOf);
  // The last saved head is the common base. With a and b there, a, b and c here, and b and d in
  // the other head, the result is b, c and d: a has been dealt with elsewhere.
  state.pendingDeletes = [
    ...state.pendingDeletes.filter(({ id }) => theirs!.has(id) || !before!.has(id)),
    ...(head.pendingDeletes ?? []).filter(({ id }) => !own!.has(id) && !before!.has(id)),
  ];
  if (head.lastAutoBackupDate > state.lastAutoBackupDate) state.lastAutoBackupDate = head.lastAutoBackupDate;
  session.saveCount = Math.max(session.saveCount, head.saveCount ?? 0);
}

/** Rows from IndexedDB need no writing back, unless this window's version wins. */
function takeRecords(session: Session, { head, entries, names }: StoredRows): void {
  // Edits in `state` must be in the backlog before the tracker's entries are replaced below, or
  // `takeRows` would miss them.
  stageChanges(session);
  const changed = SYNCED_TABLES.map((table) => {
    const [known, stored] = [session.tracker.entries[table], entries[table]];
    const ids = names?.flatMap(([name, id]) => (name === table ? [id] : [])) ?? [
      ...known.keys(),
      ...stored.keys(),
    ];
    // Equal hashes, or none on either side, mean that nothing is new.
    const differing = ids.filter((id) => known.get(id)?.hash !== stored.get(id)?.hash);
    const taken = takeRows(
      session,
      table,
      new Map(differing.map((id) => [id, stored.get(id)?.row])),
      session.indexedDb.backlog,
    );
    for (const id of differing) {
      const entry: Entry | undefined = stored.get(id);
      if (entry) known.set(id, entry);
      else known.delete(id);
      // These writes were measured against the old entry. Where this window's version won, the
      // dirty mark has it compared with the new one.
      for (const backlog of [session.unsaved, session.indexedDb.backlog]) backlog.delete(writeKey(table, id));
      if (!taken.has(id)) session.tracker.dirty[table].add(id);
    }
    return [table, [...taken]] as const;
  });
  takeHead(session, head);
  session.savedHead = head;
  session.indexedDb.saveCount = head.saveCount ?? 0;
  // Announced after all tables and the head are in place, so a listener finds no half-taken state.
  for (const [table, ids] of changed) if (ids.length) announceRows(table, 'remote', ids);
}

function takeText(session: Session, store: StoreHead, removedFrom: (table: SyncedTable) => Iterable<string>) {
  stageChanges(session);
  takeHead(session, store);
  const lists = withSoundLists(listsOf(store as never));
  for (const table of SYNCED_TABLES) {
    // Removed ids go in first, so one that the store does contain counts as present again.
    const theirs: Theirs = new Map([...removedFrom(table)].map((id) => [id, undefined]));
    for (const row of lists[LIST_OF_TABLE[table]]) theirs.set(row.id, row);
    const taken = [...takeRows(session, table, theirs, session.unsaved)];
    for (const id of taken) session.tracker.dirty[table].add(id);
    if (taken.length) announceRows(table, 'remote', taken);
  }
}

/** Whether localStorage holds something of another window's. IndexedDB is checked by the write itself. */
export const hasNewsInLocalStorage = (session: Session) =>
  saveCountOf(readLocal(keyOf(session.id))) > session.saveCount ||
  readUnloadRecords(session.id, session.unloadRecords).length > 0;

/** Throws when IndexedDB can't be read. `isCurrent` is asked after every wait. */
export async function takeInIndexedDb(session: Session, isCurrent: () => boolean): Promise<void> {
  const stored = await readRecordsSince(session.id, session.indexedDb.saveCount);
  if (stored) await loadMedia(stored);
  if (!isCurrent() || (stored?.head.saveCount ?? 0) === session.indexedDb.saveCount) return;
  // Without a save number, `stageChanges` queues nothing more for the host, so this comes before
  // `takeRecords` calls it.
  session.host = { saveCount: undefined, backlog: new Map() };
  if (stored) return takeRecords(session, stored);
  // The browser has cleared IndexedDB under the running page: everything is written again.
  session.tracker = createTracker(session.id);
  // `media` has to be emptied too: `writeRecords` skips the pictures named in it.
  session.indexedDb = { saveCount: 0, backlog: new Map(), media: new Set() };
}

export async function takeInLocalStorage(session: Session, isCurrent: () => boolean): Promise<void> {
  const text = readLocal(keyOf(session.id));
  const whole = saveCountOf(text) > session.saveCount ? parseJson<StoreSnapshot>(text) : undefined;
  const unloaded = readUnloadRecords(session.id, session.unloadRecords);
  // All waiting ends before `isCurrent` is asked, so the session can't change between the check
  // and the rows being taken.
  await Promise.all([whole, ...unloaded.map(({ record }) => record)].map((store) => fillIn(store)));
  if (!isCurrent()) return;
  // The whole store lacks a tracked row when it was deleted there. An unload record holds just
  // some rows, so it names its removed ids itself.
  if (whole) takeText(session, whole, (table) => session.tracker.entries[table].keys());
  for (const { key, text, record } of unloaded) {
    takeText(session, record, () => record.removedIds ?? []);
    session.unloadRecords.set(key, text);
  }
}
