/** Reads from the cloud. Each returns a complete result or throws. */

import { rowsOf } from '../../data/row-index';
import { withSoundFields } from '../../data/row-shapes';
import { LIST_OF_TABLE, type Row, type SyncedTable } from '../../types';
import { bucketChecksums, bucketOf, type Head, tableChecksum } from '../merge/checksums';
import { isPending } from '../merge/merge';
import { cloudTable, hasChangeTime, isLog, NO_HISTORY_LIST } from '../merge/tables';
import { callCloud, cloud, type connectedSession } from './client';

export type WorkspaceSession = NonNullable<ReturnType<typeof connectedSession>>;

export interface Answer {
  heads: Head[];
  /** The rows of which this device has another version, or none. */
  changed: Map<string, Row>;
}

const IDS_PER_REQUEST = 100;
const PARALLEL_REQUESTS = 4;
const NEWEST_LOGS = 200;

function select(session: WorkspaceSession, table: SyncedTable, columns: string) {
  if (!cloud.raw) throw new Error('no cloud');
  return cloud.raw.from(cloudTable(table)).select(columns).eq('workspace_id', session.id);
}

async function rowsFrom<T>(query: PromiseLike<{ data: unknown; error: unknown }>): Promise<T[]> {
  const { data, error } = await query;
  if (error) throw error;
  return data as T[];
}

/** One checksum for each table, by its name in the cloud. */
export const readChecksums = (session: WorkspaceSession) =>
  callCloud<Record<string, number>>('table_checksums', { code: session.id });

/** The versions that this device believes the cloud to have. */
const expectedHeads = (table: SyncedTable): Head[] =>
  rowsOf(table).flatMap((row) => {
    const version = isPending(row) ? row._base : row;
    return version ? [{ id: row.id, updated_at: version.updated_at }] : [];
  });

/** A device holds more or fewer entries of a log than the cloud lists, so it compares with the last list. */
const lastLogHeads = new Map<SyncedTable, Head[]>();

async function readLogHeads(
  session: WorkspaceSession,
  table: SyncedTable,
  checksum: number | undefined,
): Promise<Head[]> {
  const last = lastLogHeads.get(table) ?? [];
  if (tableChecksum(last) === checksum) return last;
  const all = select(session, table, hasChangeTime(table) ? 'id, updated_at' : 'id');
  const listed = table === 'cal_audit_logs' ? all.not('target_type', 'in', NO_HISTORY_LIST) : all;
  const newestFirst = listed.order('created_at', { ascending: false }).order('id');
  const heads = await rowsFrom<Head>(newestFirst.limit(NEWEST_LOGS));
  lastLogHeads.set(table, heads);
  return heads;
}

interface Differences {
  buckets: number[];
  versions: [id: string, updatedAt: string][];
}

/**
 * The heads of all of the cloud's rows, or of a log's newest. Only the buckets whose checksum differs are
 * downloaded; for the others this device's own rows are the answer.
 */
export async function readHeads(
  session: WorkspaceSession,
  table: SyncedTable,
  checksum: number | undefined,
): Promise<Head[]> {
  if (isLog(table)) return readLogHeads(session, table, checksum);
  const expected = expectedHeads(table);
  if (tableChecksum(expected) === checksum) return expected;
  const { buckets, versions } = await callCloud<Differences>('differing_versions', {
    code: session.id,
    target: cloudTable(table),
    checksums: bucketChecksums(expected),
  });
  const differing = new Set(buckets);
  const heads = expected.filter(({ id }) => !differing.has(bucketOf(id)));
  for (const [id, updated_at] of versions) heads.push({ id, updated_at });
  // Rows that were created at the same moment get the same order on every device.
  return heads.sort((a, b) => (a.id < b.id ? -1 : 1));
}

/** Whole rows by their ids; those that are gone are missing. */
export async function readRows(
  session: WorkspaceSession,
  table: SyncedTable,
  ids: readonly string[],
): Promise<Row[]> {
  const rows: Row[] = [];
  const step = IDS_PER_REQUEST * PARALLEL_REQUESTS;
  for (let from = 0; from < ids.length; from += step) {
    const requests = [];
    for (let i = from; i < Math.min(from + step, ids.length); i += IDS_PER_REQUEST) {
      requests.push(rowsFrom<Row>(select(session, table, '*').in('id', ids.slice(i, i + IDS_PER_REQUEST))));
    }
    for (const answer of await Promise.all(requests))
      rows.push(...answer.map((row) => withSoundFields(LIST_OF_TABLE[table], row)));
  }
  return rows;
}

/**
 * Whether this device is still a member. Row-level security shows a non-member empty tables, which would
 * otherwise look like a firm that has deleted everything.
 */
export async function isMember(session: WorkspaceSession): Promise<boolean> {
  const own = cloud.raw?.from('tq_workspaces').select('workspace_id').eq('workspace_id', session.id);
  return own !== undefined && (await rowsFrom(own)).length > 0;
}
