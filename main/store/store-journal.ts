/** The journal beside the store file: one line of JSON for each save, with the rows that it changed. */
import type { StoredRow, StoredSnapshot } from '../channels';

export interface JournalEntry {
  /** The rows are all that have changed since this save. */
  previous: number;
  /** The store's fields other than its lists. */
  head: { workspaceId: string; saveCount: number };
  /** A removal has no rank and no row. */
  rows: [list: string, id: string, rank?: number, row?: StoredRow][];
}

/** A store file's content, with the journal applied. */
export interface Store {
  snapshot: StoredSnapshot;
  /** Lists that have changed since `snapshot` was brought up to date. A row's rank gives its place. */
  changedLists: Map<string, Map<unknown, { rank: number; row: StoredRow }>>;
}

export const storeOf = (snapshot: StoredSnapshot): Store => ({
  snapshot: { ...snapshot },
  changedLists: new Map(),
});

export function follows({ snapshot }: Store, { previous, head }: JournalEntry): boolean {
  const { workspaceId, saveCount = 0 } = snapshot;
  return workspaceId === head.workspaceId && previous <= saveCount && saveCount < head.saveCount;
}

function rankedRows({ snapshot, changedLists }: Store, name: string) {
  let list = changedLists.get(name);
  if (!list) {
    const rows = (snapshot as Record<string, StoredRow[] | undefined>)[name] ?? [];
    const ranks = snapshot.ranks?.[name];
    list = new Map(rows.map((row, i) => [row.id, { rank: ranks?.[i] ?? i, row }]));
    changedLists.set(name, list);
  }
  return list;
}

export function applyEntry(store: Store, { head, rows }: JournalEntry): void {
  Object.assign(store.snapshot, head);
  for (const [name, id, rank = 0, row] of rows) {
    if (row) rankedRows(store, name).set(id, { rank, row });
    else rankedRows(store, name).delete(id);
  }
}

export function snapshotOf({ snapshot, changedLists }: Store): StoredSnapshot {
  for (const [name, list] of changedLists) {
    const sorted = [...list.values()].sort((a, b) => a.rank - b.rank);
    const ranks = { ...snapshot.ranks, [name]: sorted.map(({ rank }) => rank) };
    Object.assign(snapshot, { [name]: sorted.map(({ row }) => row), ranks });
  }
  changedLists.clear();
  return snapshot;
}

function readEntry(line: string): JournalEntry | undefined {
  try {
    const entry = JSON.parse(line);
    return typeof entry?.head?.workspaceId === 'string' && Array.isArray(entry.rows) ? entry : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Applies a journal. Its `length` ends with the last whole line: a power cut may have torn the next one. Entries
 * that the store file has already, because the cut came before the journal was removed, are skipped. A garbled
 * line costs its own rows and no others.
 */
export function replayJournal(store: Store, journal: Buffer): { length: number; isDamaged: boolean } {
  let start = 0;
  let isDamaged = false;
  for (let end = journal.indexOf('\n'); end >= 0; end = journal.indexOf('\n', start)) {
    const entry = readEntry(journal.toString('utf8', start, end));
    if (!entry) isDamaged = true;
    // What follows a garbled line builds on a save that the store has missed.
    else if (follows(store, isDamaged ? { ...entry, previous: 0 } : entry)) applyEntry(store, entry);
    start = end + 1;
  }
  return { length: start, isDamaged };
}
