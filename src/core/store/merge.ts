/** Two copies of one device's store: the page's, another window's, the host's. */

import { LIST_OF_TABLE, type Row, type StoreLists, SYNCED_TABLES, type SyncedTable } from '../types';
import { instant } from '../values/dates';

export const LISTS = Object.values(LIST_OF_TABLE);
type ListName = keyof StoreLists;
export type KnownIds = Record<ListName, ReadonlySet<string>>;

export const perTable = <T>(make: () => T) =>
  Object.fromEntries(SYNCED_TABLES.map((table) => [table, make()])) as Record<SyncedTable, T>;

const rowsIn = <T>(list: T[] | undefined): T[] => (Array.isArray(list) ? list.filter(Boolean) : []);

const perList = (rowsOf: (name: ListName) => Row[]) =>
  Object.fromEntries(LISTS.map((name) => [name, rowsOf(name)])) as unknown as StoreLists;

export const listsOf = (source: Partial<StoreLists>) => perList((name) => rowsIn<Row>(source[name]));

const changedAt = (row: Row) => instant(row.updated_at ?? row.created_at);
export const isLater = (row: Row, than: Row) =>
  row.updated_at !== than.updated_at && changedAt(row) > changedAt(than);

export function idsOf(lists: StoreLists): KnownIds {
  const ids = {} as Record<ListName, Set<string>>;
  for (const name of LISTS) ids[name] = new Set((lists[name] as Row[]).map((row) => row.id));
  return ids;
}

/**
 * Merges row by row: the later version wins, mine on a tie. `known` are the ids that both copies once had: a
 * known row that one of them lacks was deleted there, an unknown one was added. Without `known` nothing
 * counts as deleted.
 */
export function combineStores(mine: StoreLists, other: StoreLists, known?: KnownIds): StoreLists {
  return perList((name) => {
    const byId = new Map((other[name] as Row[]).map((row) => [row.id, row]));
    const kept: Row[] = [];
    for (const row of mine[name]) {
      const twin = byId.get(row.id);
      byId.delete(row.id);
      if (twin) kept.push(isLater(twin, row) ? twin : row);
      else if (!known?.[name].has(row.id)) kept.push(row);
    }
    const added = [...byId.values()].filter((row) => !known?.[name].has(row.id));
    return added.length ? [...added, ...kept] : kept;
  });
}
