/** Finds rows in the lists of `state` by id without scanning them. */
import { state } from '../state';
import { LIST_OF_TABLE, type Row, type SyncedTable } from '../types';

export const rowsOf = (table: SyncedTable): Row[] => state[LIST_OF_TABLE[table]] as Row[];

export function assignRows(table: SyncedTable, rows: readonly Row[]): void {
  (state as unknown as Record<string, readonly Row[]>)[LIST_OF_TABLE[table]] = rows;
}

interface Index {
  /** What the list looked like. Anybody may replace or change it, and the index is then built again. */
  rows: readonly Row[];
  length: number;
  firstId: string | undefined;
  /** Position minus `shift`, so that adding rows in front moves no entry. */
  positions: Map<string, number>;
  shift: number;
}

const indexes = new Map<SyncedTable, Index>();
const shapeOf = (rows: readonly Row[]) => ({ rows, length: rows.length, firstId: rows[0]?.id });

function buildIndex(table: SyncedTable): Index {
  const rows = rowsOf(table);
  const index = { ...shapeOf(rows), positions: new Map<string, number>(), shift: 0 };
  for (let i = rows.length - 1; i >= 0; i--) index.positions.set(rows[i]!.id, i);
  indexes.set(table, index);
  return index;
}

function indexOf(table: SyncedTable): Index {
  const [rows, index] = [rowsOf(table), indexes.get(table)];
  const isCurrent = index?.rows === rows && index.length === rows.length && index.firstId === rows[0]?.id;
  return isCurrent ? index : buildIndex(table);
}

/** After the lists may have been edited in place. */
export const dropRowIndexes = () => indexes.clear();

/** -1 when there is no such row. */
export function positionOf(table: SyncedTable, id: string): number {
  const { rows, positions, shift } = indexOf(table);
  const position = positions.get(id);
  if (position === undefined) return -1;
  return rows[position + shift]?.id === id ? position + shift : (buildIndex(table).positions.get(id) ?? -1);
}

/** Sorts events as the store holds them. */
export const inStoredOrder = (a: { id: string }, b: { id: string }) =>
  positionOf('cal_events', a.id) - positionOf('cal_events', b.id);

export const rowById = (table: SyncedTable, id: string): Row | undefined =>
  rowsOf(table)[positionOf(table, id)];

/** Those that exist, once each and in the order of the ids. */
export const rowsById = (table: SyncedTable, ids: Iterable<string>): Row[] =>
  [...new Set(ids)].flatMap((id) => rowById(table, id) ?? []);

export function insertRows(table: SyncedTable, added: readonly Row[], atEnd = false): void {
  const index = indexOf(table);
  const rows = atEnd ? index.rows.concat(added) : added.concat(index.rows);
  if (!atEnd) index.shift += added.length;
  const start = (atEnd ? index.length : 0) - index.shift;
  for (const [i, { id }] of added.entries()) index.positions.set(id, start + i);
  Object.assign(index, shapeOf(rows));
  assignRows(table, rows);
}
