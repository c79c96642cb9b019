/** The write path under `core/rows.ts`, and the commands that store a row as it is given. None of these rejects. */

import { command } from '../../command';
import { announceRows } from '../../data/derived';
import { insertRows, positionOf, rowById, rowsOf } from '../../data/row-index';
import { getCurrentUser, state } from '../../state';
import { markDirty, saveChangesNow } from '../../store';
import type { AuditLog, CalendarEvent, Memo, Row, SyncedTable } from '../../types';
import { now } from '../../values/dates';
import { isValidUuidStr, uuid } from '../../values/ids';
import { withoutKeptMedia } from '../merge/history-media';
import { learnCloudVersion, noteCloudVersion, pendingIds, trimLog } from '../merge/marks';
import { NO_MARKS } from '../merge/merge';
import { syncedTable } from '../merge/tables';
import { cloud, connectedSession } from './client';
import { deleteForGood, messageOf, type Outcome, pushAll, pushRows, saveRows } from './push';
import { readRows } from './read';
import { connectionStatus } from './status';

function warn(what: string, { isUnreachable, refused, error }: Outcome) {
  if (cloud.scoped && (isUnreachable || refused.size)) console.warn(`${what}:`, error || 'not connected');
}

/** Puts rows into `state` in place of those with the same id. Rows of another workspace are refused. */
function placeRows(table: SyncedTable, given: readonly Row[], append: boolean): Row[] {
  const { workspaceId } = state;
  const list = rowsOf(table);
  const placed: Row[] = [];
  const added: Row[] = [];
  for (const row of new Map(given.map((row) => [row.id, row])).values()) {
    const position = positionOf(table, row.id);
    const present = list[position];
    if (!present) {
      if ((row.workspace_id ?? workspaceId) === workspaceId) added.push(row);
      continue;
    }
    if (present !== row) learnCloudVersion(table, present);
    // The sync marks belong to the stored row: those of a caller's copy may be stale.
    const { _pendingSync, _base, _sent } = present;
    list[position] = Object.assign(row, { _pendingSync, _base, _sent, workspace_id: workspaceId });
    placed.push(row);
  }
  for (const row of added) Object.assign(row, NO_MARKS, { workspace_id: workspaceId });
  if (added.length) insertRows(table, added, append);
  return [...placed, ...added];
}

/**
 * Stores rows, marks them pending and announces them, all before it returns: no save can come in between.
 * `sent` resolves to the ids that the cloud has taken.
 */
export function putRows(changes: readonly { table: SyncedTable; rows: readonly Row[] }[], append = false) {
  const placed = changes.map(({ table, rows }) => ({ table, rows: placeRows(table, rows, append) }));
  const stored = placed.reduce((count, { rows }) => count + rows.length, 0);
  // The cloud takes several rows in several requests. Saved first, the rest survives a power cut between two.
  // A save that fails tells the user itself, and the cloud is then the only place left for them.
  const saved = stored > 1 && cloud.scoped ? saveChangesNow().catch(() => {}) : undefined;
  const pushes = placed.map(({ table, rows }) => saveRows(table, rows, saved));
  for (const { table, rows } of placed) {
    const ids = rows.map(({ id }) => id);
    announceRows(table, 'local', ids);
  }
  const sent = Promise.all(pushes).then((outcomes) => {
    for (const outcome of outcomes) warn('Cloud upsert retry queued', outcome);
    return new Set(outcomes.flatMap(({ taken }) => [...taken]));
  });
  const given = changes.reduce((count, { rows }) => count + new Set(rows.map(({ id }) => id)).size, 0);
  return { isComplete: stored === given, sent };
}

/** Stores and sends an event; false while it still has to reach the cloud. */
export const upsertEventToCloud = command(
  'upsertEventToCloud',
  async (event: CalendarEvent | null | undefined): Promise<boolean> =>
    event?.id ? (await putRows([{ table: 'cal_events', rows: [event] }]).sent).has(event.id) : false,
);

/** Stores and sends many rows of one table: events, clients, users, post-its, mails. */
export const batchUpsertToCloud = command(
  'batchUpsertToCloud',
  async (name: SyncedTable, rows: readonly Row[] | null | undefined) => {
    const table = syncedTable(name);
    const valid = (rows ?? []).filter((row) => row?.id);
    if (!table || !valid.length) return { okCount: 0, failCount: valid.length };
    const taken = await putRows([{ table, rows: valid }]).sent;
    return { okCount: taken.size, failCount: cloud.scoped ? valid.length - taken.size : 0 };
  },
);

/** Stores a post-it or message, and sends it in the background. */
export const syncMemoInBackground = command('syncMemoInBackground', async (memo: Memo | null | undefined) => {
  if (memo?.id) putRows([{ table: 'cal_memos', rows: [memo] }]);
});

/** Deletes rows for good: here at once, in the cloud as soon as it can be reached. */
export const deleteRowsForGood = command(
  'deleteRowsForGood',
  async (name: SyncedTable, ids: readonly string[]): Promise<boolean> => {
    const table = syncedTable(name);
    if (!table || !ids.length) return false;
    const deleting = deleteForGood(table, ids);
    announceRows(table, 'local', ids);
    return deleting;
  },
);

/** A copy for the history, without the marks that concern this device alone. */
const remember = (value: unknown) => {
  if (value === null || value === undefined) return null;
  const isRow = typeof value === 'object' && !Array.isArray(value);
  return JSON.parse(JSON.stringify(isRow ? { ...value, ...NO_MARKS } : value));
};

/** Writes an entry into the firm's change history. */
export const recordAudit = command(
  'recordAudit',
  async (
    action: string,
    targetType: string,
    targetId: unknown,
    title?: string,
    before?: unknown,
    after?: unknown,
  ): Promise<void> => {
    const user = getCurrentUser();
    const whole: AuditLog = {
      id: uuid(),
      actor_id: isValidUuidStr(user?.id) ? user!.id : null,
      actor_name: user?.name || '시스템',
      action_type: action,
      target_type: targetType,
      target_id: String(targetId ?? ''),
      target_title: title || '',
      before_data: before,
      after_data: after,
      created_at: now(),
    };
    const { before_data, after_data } =
      connectionStatus().connection === 'none' ? withoutKeptMedia(whole) : whole;
    const entry = { ...whole, before_data: remember(before_data), after_data: remember(after_data) };
    insertRows('cal_audit_logs', [entry]);
    void saveRows('cal_audit_logs', [entry]);
    announceRows('cal_audit_logs', 'local', [entry.id, ...trimLog('cal_audit_logs')]);
  },
);

let flushing = false;

/** Sends everything that is pending and gives the number of rows that the cloud took. */
export const flushPendingCloudSync = command('flushPendingCloudSync', async (): Promise<number> => {
  if (!cloud.scoped || flushing) return 0;
  flushing = true;
  try {
    return (await pushAll()).taken.size;
  } finally {
    flushing = false;
  }
});

/**
 * Takes a queued mail for sending, so that no other PC sends it too. Ask before every attempt; false means
 * that another one has it or has changed it, or that nobody can tell now.
 */
export const claimEmailLog = command('claimEmailLog', async (id: string): Promise<boolean> => {
  if (!cloud.scoped) return true;
  const session = connectedSession();
  if (!session) return false;
  const seen = rowById('cal_email_logs', id)?.updated_at;
  await pushRows('cal_email_logs', [id]);
  if (session !== connectedSession() || pendingIds('cal_email_logs').includes(id)) return false;
  const { data, error } = await cloud.raw!.rpc('claim_email_log', { log_id: id, code: session.id, seen });
  if (error) {
    console.warn('Mail claim warning:', messageOf(error));
    return false;
  }
  if (!data || session !== connectedSession()) return false;
  // The cloud has changed the row, so this device's next change is based on that version.
  const [claimed] = await readRows(session, 'cal_email_logs', [id]);
  const row = rowById('cal_email_logs', id);
  if (!claimed || !row || session !== connectedSession()) return false;
  noteCloudVersion('cal_email_logs', claimed);
  Object.assign(row, claimed);
  markDirty('cal_email_logs', id);
  announceRows('cal_email_logs', 'remote', [id]);
  return true;
});
