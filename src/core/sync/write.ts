/** What features call after they have changed `state`. None of these rejects. */
import { callSupplied, command } from '../command';
import { now } from '../dates';
import { isValidUuidStr, uuid } from '../ids';
import { bumpCalDataRev } from '../redraw';
import { getCurrentUser, state } from '../state';
import type { AuditLog, CalendarEvent, Memo, Row } from '../types';
import { cloud, openStay } from './client';
import { noteCloudVersion, pendingIds, rowsOf, trimLog } from './marks';
import { NO_MARKS } from './merge';
import { deleteForGood, messageOf, type Outcome, pushAll, pushRows, saveRows } from './push';
import { readRows } from './read';
import { syncedTable } from './tables';

function eventsChanged() {
  bumpCalDataRev();
  callSupplied('invalidatePsmStatementsCache');
}

function warn(what: string, { isUnreachable, refused, error }: Outcome) {
  if (cloud.scoped && (isUnreachable || refused.size)) console.warn(`${what}:`, error || 'not connected');
}

/** Saves and sends an event of `state`; false while it still has to reach the cloud. */
export const upsertEventToCloud = command(
  'upsertEventToCloud',
  async (event: CalendarEvent | null | undefined): Promise<boolean> => {
    if (!event?.id) return false;
    eventsChanged();
    const outcome = await saveRows('cal_events', [event]);
    warn('Cloud event upsert retry queued', outcome);
    return outcome.taken.has(event.id);
  },
);

/** Saves and sends many rows of one table: events, clients, users, post-its, mails. */
export const batchUpsertToCloud = command(
  'batchUpsertToCloud',
  async (name: string, rows: readonly Row[] | null | undefined) => {
    if (name === 'cal_events') eventsChanged();
    const table = syncedTable(name);
    const valid = (rows ?? []).filter((row) => row?.id);
    if (!table || !valid.length) return { okCount: 0, failCount: 0 };
    const { taken } = await saveRows(table, valid);
    return { okCount: taken.size, failCount: cloud.scoped ? valid.length - taken.size : 0 };
  },
);

/** Saves a post-it or message and lets it travel while the user goes on. */
export const syncMemoInBackground = command(
  'syncMemoInBackground',
  async (memo: Memo | null | undefined): Promise<void> => {
    if (memo?.id) void saveRows('cal_memos', [memo]).then((outcome) => warn('Memo upsert warning', outcome));
  },
);

/** Deletes rows for good: here at once, in the cloud as soon as it can be reached. */
export const deleteRowsForGood = command(
  'deleteRowsForGood',
  async (name: string, ids: readonly string[]): Promise<boolean> => {
    const table = syncedTable(name);
    if (!table || !ids.length) return false;
    if (table === 'cal_events') eventsChanged();
    return deleteForGood(table, ids);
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
    const entry: AuditLog = {
      id: uuid(),
      actor_id: isValidUuidStr(user?.id) ? user!.id : null,
      actor_name: user?.name || '시스템',
      action_type: action,
      target_type: targetType,
      target_id: String(targetId ?? ''),
      target_title: title || '',
      before_data: remember(before),
      after_data: remember(after),
      created_at: now(),
    };
    state.auditLogs.unshift(entry);
    trimLog('cal_audit_logs');
    void saveRows('cal_audit_logs', [entry]);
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
 * that another one has it, or that nobody can tell now.
 */
export const claimEmailLog = command('claimEmailLog', async (id: string): Promise<boolean> => {
  if (!cloud.scoped) return true;
  const stay = openStay();
  if (!stay) return false;
  await pushRows('cal_email_logs', [id]);
  if (stay !== openStay() || pendingIds('cal_email_logs').includes(id)) return false;
  const { data, error } = await cloud.raw!.rpc('claim_email_log', { log_id: id });
  if (error) {
    console.warn('Mail claim warning:', messageOf(error));
    return false;
  }
  if (!data || stay !== openStay()) return false;
  // The cloud has changed the row: what this device writes next stands on that version.
  const [claimed] = await readRows(stay, 'cal_email_logs', [id]);
  const row = rowsOf('cal_email_logs').find((entry) => entry.id === id);
  if (!claimed || !row || stay !== openStay()) return false;
  noteCloudVersion('cal_email_logs', claimed);
  Object.assign(row, claimed);
  return true;
});
