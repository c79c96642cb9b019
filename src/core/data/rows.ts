/**
 * The one way in which features change rows. `state` changes and `rowsChanged` fires before a call returns
 * its promise; the promise then says how far the change got. None of them rejects.
 */

import { slot } from '../slot';
import { saveChangesNow } from '../store';
import { deleteRowsForGood, putRows, recordAudit } from '../sync/transfer/write';
import type { CalendarEvent, Row, RowOf, SyncedTable } from '../types';
import { finishBeforeLeaving } from '../user/work-under-way';
import { now } from '../values/dates';
import { mayChangeRows } from './editing';
import { rowById, rowsById } from './row-index';

/**
 * `synced`: the cloud has it. `on-device`: saved here, and sent when the cloud can be reached. `failed`:
 * there was no such row, the user may not change it and was told so, or it is in memory only and the store has shown
 * its error.
 */
export type SaveOutcome = 'synced' | 'on-device' | 'failed';

export interface AuditOptions {
  title: string;
  /** By default CREATE, UPDATE, DELETE or RESTORE, from what happened to the change's first row. */
  action?: string;
  targetType?: string;
}

export interface ChangeOptions {
  /**
   * Writes one audit entry with the first row before and after; a text is its title. A function writes one for each of
   * the first table's rows that it gives a title.
   */
  audit?: string | AuditOptions | ((row: Row) => string | undefined);
  /** Puts new rows at the end of their list instead of the front. */
  append?: boolean;
}

/**
 * The books note on which day what was received for an event, whoever changes it, and keep a quote that is ticked off from
 * being billed by that.
 */
export const recordPaymentDays =
  slot<(event: CalendarEvent, before: CalendarEvent | undefined) => CalendarEvent>('recordPaymentDays');
/** And for which sum a sale was invoiced, once its price is another. */
export const recordInvoicedSum =
  slot<(event: CalendarEvent, before: CalendarEvent | undefined) => CalendarEvent>('recordInvoicedSum');

export type RowSets = { [T in SyncedTable]?: readonly RowOf<T>[] };

/** A slow network must not keep a form open: after this time the change counts as saved on the device. */
const CLOUD_WAIT_MS = 1500;

const TARGET_TYPES: Record<SyncedTable, string> = {
  cal_users: 'user',
  cal_events: 'event',
  cal_memos: 'memo',
  cal_clients: 'client',
  cal_email_logs: 'email',
  cal_audit_logs: 'system',
};

export const findRow = <T extends SyncedTable>(table: T, id: string | null | undefined) =>
  (id ? rowById(table, id) : undefined) as RowOf<T> | undefined;

function actionOf(before: Row | undefined, after: Row): string {
  if (!before) return 'CREATE';
  if (Boolean(before.is_deleted) === Boolean(after.is_deleted)) return 'UPDATE';
  return after.is_deleted ? 'DELETE' : 'RESTORE';
}

function writeAudit(table: SyncedTable, before: Row | undefined, after: Row, audit: string | AuditOptions) {
  const { title, action, targetType } =
    typeof audit === 'string' ? ({ title: audit } as AuditOptions) : audit;
  const type = targetType ?? TARGET_TYPES[table];
  void recordAudit(action ?? actionOf(before, after), type, after.id, title, before, after);
}

async function reachedBy(isInCloud: Promise<boolean>): Promise<SaveOutcome> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<boolean>((resolve) => {
    timer = setTimeout(resolve, CLOUD_WAIT_MS, false);
  });
  const isSynced = await Promise.race([isInCloud, timeout]);
  clearTimeout(timer);
  if (isSynced) return 'synced';
  return saveChangesNow().then(
    () => 'on-device',
    () => 'failed',
  );
}

/** Most features go on with something when they know it, which belongs to the same firm. */
const outcomeOf = (isInCloud: Promise<boolean>) => finishBeforeLeaving(reachedBy(isInCloud));

/**
 * Stores whole rows, new ones and new versions, as one change: on disk all of them or none.
 * Pass copies (`{ ...row, title }`), not records of `state` that were changed in place.
 */
export function commitRows(sets: RowSets, { audit, append }: ChangeOptions = {}): Promise<SaveOutcome> {
  const complete = (table: SyncedTable, row: Row): Row => {
    if (table !== 'cal_events') return row;
    const before = findRow(table, row.id);
    const event = recordPaymentDays(row as CalendarEvent, before) ?? (row as CalendarEvent);
    return recordInvoicedSum(event, before) ?? event;
  };
  const updated_at = now();
  const changes = (Object.entries(sets) as [SyncedTable, readonly Row[] | undefined][]).flatMap(
    ([table, rows]) =>
      rows?.length ? [{ table, rows: rows.map((row) => ({ ...complete(table, row), updated_at })) }] : [],
  );
  const [first] = changes;
  if (!first) return Promise.resolve('synced');
  if (!changes.every(({ table, rows }) => mayChangeRows(table, rows))) return Promise.resolve('failed');
  const audited = (typeof audit === 'function' ? first.rows : first.rows.slice(0, audit ? 1 : 0)).flatMap(
    (row) => {
      const entry = typeof audit === 'function' ? audit(row) : audit;
      return entry ? [{ entry, before: findRow(first.table, row.id), row }] : [];
    },
  );
  const { isComplete, sent } = putRows(changes, append);
  if (!isComplete) return Promise.resolve('failed');
  for (const { entry, before, row } of audited) writeAudit(first.table, before, row, entry);
  return outcomeOf(sent.then((taken) => changes.every(({ rows }) => rows.every(({ id }) => taken.has(id)))));
}

export const addRow = <T extends SyncedTable>(table: T, row: RowOf<T>, options?: ChangeOptions) =>
  commitRows({ [table]: [row] }, options);

type Patch<T extends SyncedTable> = Partial<RowOf<T>> | ((row: RowOf<T>) => Partial<RowOf<T>>);

/** Changes some fields of the rows as they are now. Ids that no longer exist are skipped. */
export function changeRows<T extends SyncedTable>(
  table: T,
  ids: string | readonly string[],
  patch: Patch<T>,
  options?: ChangeOptions,
): Promise<SaveOutcome> {
  const wanted = new Set(typeof ids === 'string' ? [ids] : ids);
  const rows = (rowsById(table, wanted) as RowOf<T>[]).map((row) => ({
    ...row,
    ...(typeof patch === 'function' ? patch(row) : patch),
  }));
  return wanted.size && !rows.length ? Promise.resolve('failed') : commitRows({ [table]: rows }, options);
}

/** Deletes rows for good. Moving a row to the trash is a change of `is_deleted`. */
export function removeRows(table: SyncedTable, ids: readonly string[]): Promise<SaveOutcome> {
  if (!ids.length) return Promise.resolve('synced');
  if (!mayChangeRows(table, rowsById(table, new Set(ids)))) return Promise.resolve('failed');
  return outcomeOf(deleteRowsForGood(table, ids));
}
