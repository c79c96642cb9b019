/**
 * Takes a restore back. Its safety copy holds what was here before, and notes what the restore has made of it: only that goes,
 * on every device, and what was typed since stays.
 */

import { getQuoteSupplierConfig, SUPPLIER_MEMO_SCOPE, type SupplierConfig } from '../books/profile';
import { deleteWithSettlement, settleVouchersAgain } from '../books/rules/settlement/booking';
import { commitRows, findRow, removeRows } from '../core/data/rows';
import { removeLocal } from '../core/device/local-storage';
import {
  readWorkRecords,
  saveWorkRecord,
  type WorkRecords,
  workRecordsRestored,
} from '../core/device/work-records';
import { state } from '../core/state';
import { batchUpsertToCloud } from '../core/sync';
import { sameValue } from '../core/sync/merge/values';
import type { CalendarEvent, Memo, Row } from '../core/types';
import { instant, now } from '../core/values/dates';
import { setCurrentUser } from '../people/device-user';
import { clearSupplierProfile, saveQuoteSupplierConfig } from '../profile/sync';
import { TABLES } from './arriving';
import { putParts, readParts } from './parts';
import { profileOf } from './profile';
import { isSame, withoutStep } from './restore-rules';
import { type BackupSnapshot, type RowChanges, type Undoes, workspaceOfLists } from './snapshot';
import { takeBack } from './take-back';

const LISTS = { ...TABLES, emailLogs: 'cal_email_logs' } as const;
type Fields = Record<string, unknown>;
type ListName = keyof typeof LISTS;
const NAMES = Object.keys(LISTS) as ListName[];

/**
 * A list that is missing gives an empty map, so its rows count as having had no former version.
 */
const byId = (rows: readonly Row[] = []) => new Map(rows.map((row) => [row.id, row]));

/** What was written over `before`. The profile has a copy on the device, and goes back apart. */
export function changesOf(before: readonly Row[], written: readonly Row[]): Record<string, Fields> {
  // Each written row is noted by id with the fields that differ: {name: A, price: 1} overwritten
  // by {name: A, price: 2} leaves the price 2 and the time of writing. The values before aren't
  // noted, since the safety copy has them.
  const former = byId(before);
  const rows = written.filter((row) => (row as Partial<Memo>).scope !== SUPPLIER_MEMO_SCOPE);
  const changes = rows.map((row) => {
    const own = former.get(row.id) as (Row & Fields) | undefined;
    // A row that wasn't there before gets no fields here, and names with a leading underscore are
    // left out.
    const fields = Object.entries(row).filter(
      ([key, value]) => own && !key.startsWith('_') && !sameValue(own[key], value),
    );
    // The time is kept even when nothing else differs: `sortRows` compares it to see whether a row
    // that came by the restore was touched since.
    return [row.id, { ...Object.fromEntries(fields), updated_at: row.updated_at }];
  });
  return Object.fromEntries(changes);
}

/**
 * Goes by the names in `after`; one that `before` alone has is not noted.
 */
const differing = <T extends object>(before: T | undefined, after: T | undefined) =>
  Object.fromEntries(
    Object.entries(after ?? {}).filter(
      ([name, value]) => !sameValue((before as Fields | undefined)?.[name], value),
    ),
  );

export function noteChanges(
  before: BackupSnapshot,
  after: BackupSnapshot,
  title: string,
  rows: RowChanges,
): Undoes {
  // The profile is noted just when it differs, and without a note `undoRestore` leaves it alone.
  const [former, profile] = [before, after].map(({ memos }) => profileOf(memos));
  return {
    title,
    rows,
    ...(!sameValue(former, profile) && { profile }),
    workRecords: differing(before.workRecords, after.workRecords),
    parts: differing(before.parts, after.parts),
  };
}

/** What is to become of the rows that the restore has touched. */
function sortRows(name: ListName, changes: Record<string, Fields | null>, copies: readonly Row[]) {
  const [former, table] = [byId(copies), LISTS[name]];
  // `gone` are ids to remove, `changed` are rows to write, and `workedOn` are rows that came by
  // the restore but bear another time by now.
  const [gone, changed, workedOn]: [string[], Row[], Row[]] = [[], [], []];
  for (const [id, fields] of Object.entries(changes)) {
    const [before, present] = [former.get(id), findRow(table, id) as Row | undefined];
    // Null in place of fields brings back the copy's row, but not over a row that is present
    // again.
    if (!fields) {
      if (before && !present) changed.push({ ...before, updated_at: now() });
    } else if (!present) continue;
    else if (before) {
      // The noted fields laid over the copy's row give the row as the restore had left it, the
      // middle one of the three versions that `withoutStep` is given.
      const after = { ...before, ...fields } as Row;
      changed.push({ ...withoutStep(table, { before, after, present }, false), updated_at: now() });
    } else if (instant(present.updated_at) === instant(fields['updated_at'] as string)) gone.push(id);
    else workedOn.push(present);
  }
  return { gone, changed, workedOn };
}

/** The vouchers among these events pay anew, because what they had paid is gone or another version. Gives what that changes. */
export async function payAnew(events: readonly CalendarEvent[]): Promise<CalendarEvent[]> {
  const settled = settleVouchersAgain(events.flatMap(({ id, is_deleted }) => (is_deleted ? [] : id)));
  if (settled.length) await commitRows({ cal_events: settled });
  // Read again after the commit, so that the caller gets the rows as they are stored; an id that
  // isn't found is dropped.
  return settled.flatMap(({ id }) => findRow('cal_events', id) ?? []);
}

async function takeProfileBack(copy: BackupSnapshot, after: SupplierConfig): Promise<void> {
  const profile = takeBack(getQuoteSupplierConfig(), after, profileOf(copy.memos));
  // If there was no profile before the restore and nobody has changed the restored one, nothing
  // comes out, and the device's profile is cleared.
  if (profile) saveQuoteSupplierConfig(profile as SupplierConfig);
  else await clearSupplierProfile();
}

/** Gives the jobs that came by the restore and that somebody has worked on since: they are in the trash. */
export async function undoRestore(copy: BackupSnapshot, undoes: Undoes): Promise<CalendarEvent[]> {
  const trash: CalendarEvent[] = [];
  for (const name of NAMES) {
    const changes = undoes.rows[name] ?? {};
    const { gone, changed, workedOn } = sortRows(name, changes, copy[name]);
    // Worked-on events are handed over for deletion below; in the other lists such rows stay as
    // they are.
    if (name === 'events') trash.push(...(workedOn as CalendarEvent[]));
    void batchUpsertToCloud(LISTS[name], changed);
    // The signed-in user's row is kept even if the restore brought it, so that the session doesn't
    // lose its user.
    const unused = gone.filter((id) => name !== 'users' || id !== state.currentUser?.id);
    await removeRows(LISTS[name], unused);
  }
  const former = byId(copy.events);
  const wasSame = (event: CalendarEvent) => former.has(event.id) && isSame(former.get(event.id)!, event);
  // Has to follow the loop: it compares the events as they are now with the copy, and passes on
  // those that are new or differ.
  await payAnew(state.events.filter((event) => !wasSame(event)));
  const deleted = deleteWithSettlement(trash.map(({ id }) => id));
  if (deleted.length) await commitRows({ cal_events: deleted });
  if (undoes.profile) await takeProfileBack(copy, undoes.profile);
  // The assistant's copy on the device would hold over its row.
  removeLocal(`ai_sec_memories_v1_${workspaceOfLists()}`);

  const here = workspaceOfLists();
  const records = await readWorkRecords(here);
  for (const [name, after] of Object.entries(undoes.workRecords) as [keyof WorkRecords, unknown][]) {
    const value = takeBack(records[name], after, copy.workRecords?.[name]);
    // A record that wasn't there before comes out as undefined and is saved as null.
    await saveWorkRecord(here, name, value ?? null);
  }
  workRecordsRestored.emit();
  // The user's row may have gone back in the loop, so the session takes it up again.
  const user = findRow('cal_users', state.currentUser?.id);
  if (user) setCurrentUser(user);
  const parts = await readParts();
  const taken = Object.entries(undoes.parts).map(([name, after]) => [
    name,
    takeBack(parts[name], after, copy.parts?.[name]),
  ]);
  await putParts(Object.fromEntries(taken));
  return trash;
}
