/** What the store knows of the workspace whose lists are in `state`. */
import type { StoredKey } from '../device/stored';
import { state } from '../state';
import type { StoreHead } from '../types';
import { collectWrites, type RowWrite, type Tracker, writeKey } from './changes';

/** Rows that a place of storage hasn't confirmed yet, by `writeKey`. */
export type Backlog = Map<string, RowWrite>;

export interface Session {
  readonly id: string;
  /** As it was at the last `stageChanges`. */
  name: string;
  tracker: Tracker;
  /** The highest save number that this window has used or read. */
  saveCount: number;
  /** The last head that a place in the browser took, and the rows that none has. */
  savedHead?: StoreHead;
  unsaved: Backlog;
  /** `saveCount` is that of the save that the place holds: 0 or none when it holds nothing to build on. */
  indexedDb: { saveCount: number; backlog: Backlog; media: Set<string> };
  host: { saveCount: number | undefined; backlog: Backlog };
  /** Unload records whose rows are in `state`, by key: the next save removes them. */
  unloadRecords: Map<StoredKey, string>;
}

/** Moves what has changed in `state` into the backlogs. */
export function stageChanges(session: Session): void {
  const { tracker, unsaved, indexedDb, host } = session;
  session.name = state.workspaceName;
  for (const write of collectWrites(tracker)) {
    const key = writeKey(write.table, write.id);
    for (const backlog of [unsaved, indexedDb.backlog]) backlog.set(key, write);
    if (host.saveCount !== undefined) host.backlog.set(key, write);
  }
}

/** A row that was changed again meanwhile stays in the backlog. */
export function confirmWrites(backlog: Backlog, writes: readonly RowWrite[]): void {
  for (const write of writes) {
    const key = writeKey(write.table, write.id);
    if (backlog.get(key) === write) backlog.delete(key);
  }
}

/** Call `stageChanges` first. The number stands first, where a reader finds it without parsing the rest. */
export const headOf = (session: Session, saveCount: number | undefined): StoreHead => ({
  saveCount,
  workspaceId: session.id,
  workspaceName: session.name,
  lastAutoBackupDate: state.lastAutoBackupDate,
  pendingDeletes: [...state.pendingDeletes],
});

/** Call `stageChanges` first. */
export const isSaved = (session: Session) =>
  !session.unsaved.size &&
  JSON.stringify(session.savedHead) === JSON.stringify(headOf(session, session.savedHead?.saveCount));
