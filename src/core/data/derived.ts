/** Values computed from the rows, and the revisions that tell when they are stale. */
import { type RowsChange, rowsChanged } from '../app-events';
import { state } from '../state';
import { LIST_OF_TABLE, SYNCED_TABLES, type SyncedTable } from '../types';
import { markEventsStale } from './event-views';
import { bumpCalDataRev } from './redraw';

const revisions = new Map<SyncedTable, number>();

export const tableRevision = (table: SyncedTable) => revisions.get(table) ?? 0;

function noteChange(table: SyncedTable, ids?: readonly string[]): void {
  revisions.set(table, tableRevision(table) + 1);
  bumpCalDataRev();
  if (table === 'cal_events') markEventsStale(ids);
}

/**
 * For the store and the sync, after they have changed `state`. Features go through `rows.ts`. With `ids` the other
 * rows are as they were, and in the same order.
 */
export function announceRows(table: SyncedTable, source: RowsChange['source'], ids?: readonly string[]) {
  noteChange(table, ids);
  rowsChanged.emit({ table, ids, source });
}

/** All tables are marked as changed before the first listener runs: none reads a stale derived value. */
export function announceAllRows(): void {
  for (const table of SYNCED_TABLES) noteChange(table);
  for (const table of SYNCED_TABLES) rowsChanged.emit({ table, source: 'remote' });
}

/** A table, or a view of events (event-views.ts) or other function whose result changes with its content. */
type Source = SyncedTable | (() => unknown);

/**
 * Caches `build()` until one of its sources changes. `key` names whatever else the value depends on, such as
 * today's date or the user. Callers must not change the result.
 */
export function derived<T>(sources: readonly Source[], build: () => T, key?: () => unknown): () => T {
  let cache: { inputs: unknown[]; value: T } | undefined;
  return () => {
    const inputs: unknown[] = [key?.()];
    for (const source of sources) {
      if (typeof source === 'function') {
        inputs.push(source());
        continue;
      }
      const rows = state[LIST_OF_TABLE[source]];
      inputs.push(tableRevision(source), rows, rows.length);
    }
    if (!cache?.inputs.every((input, i) => input === inputs[i])) cache = { inputs, value: build() };
    return cache.value;
  };
}
