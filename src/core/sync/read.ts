/** Reads from the cloud. Each gives the whole answer or throws. */
import type { Row, SyncedTable } from '../types';
import { cloud, type openStay } from './client';
import { cloudTable, hasChangeTime, isLog } from './tables';

export type Stay = NonNullable<ReturnType<typeof openStay>>;

/** A row's id and the time of its last change: enough to see whether this device has that version. */
export type Head = Pick<Row, 'id' | 'updated_at'>;

export interface Answer {
  heads: Head[];
  /** The rows of which this device has another version, or none. */
  changed: Map<string, Row>;
}

const PAGE = 1000;
const IDS_AT_ONCE = 100;
const SIDE_BY_SIDE = 4;
const NEWEST_LOGS = 200;

function select(stay: Stay, table: SyncedTable, columns: string) {
  if (!cloud.raw) throw new Error('no cloud');
  return cloud.raw.from(cloudTable(table)).select(columns).eq('workspace_id', stay.id);
}

async function rowsFrom<T>(query: PromiseLike<{ data: unknown; error: unknown }>): Promise<T[]> {
  const { data, error } = await query;
  if (error) throw error;
  return data as T[];
}

const headColumns = (table: SyncedTable) => (hasChangeTime(table) ? 'id, updated_at' : 'id');

/**
 * The heads of all rows, or of a log's newest. A server cuts every answer at some length: only an empty page
 * is the last one. Going on from an id, no row slips through when others come and go meanwhile.
 */
export async function readHeads(stay: Stay, table: SyncedTable): Promise<Head[]> {
  if (isLog(table)) {
    const newest = select(stay, table, headColumns(table)).order('created_at', { ascending: false });
    return rowsFrom(newest.limit(NEWEST_LOGS));
  }
  const heads: Head[] = [];
  for (;;) {
    let page = select(stay, table, headColumns(table)).order('id').limit(PAGE);
    const last = heads.at(-1);
    if (last) page = page.gt('id', last.id);
    const next = await rowsFrom<Head>(page);
    if (!next.length) return heads;
    heads.push(...next);
  }
}

/** Whole rows by their ids; those that are gone are missing. */
export async function readRows(stay: Stay, table: SyncedTable, ids: readonly string[]): Promise<Row[]> {
  const rows: Row[] = [];
  const step = IDS_AT_ONCE * SIDE_BY_SIDE;
  for (let from = 0; from < ids.length; from += step) {
    const requests = [];
    for (let i = from; i < Math.min(from + step, ids.length); i += IDS_AT_ONCE) {
      requests.push(rowsFrom<Row>(select(stay, table, '*').in('id', ids.slice(i, i + IDS_AT_ONCE))));
    }
    for (const answer of await Promise.all(requests)) rows.push(...answer);
  }
  return rows;
}

/**
 * Whether this device is still a member. To a stranger the cloud answers every question with an empty list:
 * without this, such an answer would look like a firm that has deleted everything.
 */
export async function isMember(stay: Stay): Promise<boolean> {
  const own = cloud.raw?.from('tq_workspaces').select('workspace_id').eq('workspace_id', stay.id);
  return own !== undefined && (await rowsFrom(own)).length > 0;
}
