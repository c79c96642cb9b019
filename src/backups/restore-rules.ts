/** Rules for rows that come out of a backup or the change history. */

import { getEventQuoteData } from '../core/data/quote-data';
import { mapTexts } from '../core/device/media';
import { IMAGE_LEFT_OUT } from '../core/sync';
import { combineVersions } from '../core/sync/merge/combine';
import { _fnv1aHex } from '../core/sync/merge/image-sources';
import { NO_MARKS } from '../core/sync/merge/merge';
import { _mergeMemoReadByCrdt } from '../core/sync/merge/readers';
import { sameValue } from '../core/sync/merge/values';
import type { CalendarEvent, EmailLog, Memo, Row, SyncedTable } from '../core/types';
import { instant } from '../core/values/dates';
import { isValidUuidStr } from '../core/values/ids';

type Fields = Record<string, unknown>;

/** Required and device-only fields: a backup that lacks them leaves them unchanged. */
const KEPT_FIELDS = new Set([
  ...['workspace_id', 'created_at', 'title', 'scope', 'start_date', 'end_date', 'recurrence_type'],
  ...['name', 'pin_code', 'role', 'can_view_finance'],
]);

/**
 * The old version of a row, to take the place of the present one. Fields that were added since are emptied by
 * name, because the cloud keeps what a row doesn't mention. Pictures and files that were left out of the copy
 * are the present ones.
 */
export function restoreRow<T extends Row>(copy: T, present?: T, lacksMedia = false): T {
  const row: Fields = { ...(copy as Row), ...NO_MARKS };
  // The cloud still has the version that the present row's unsent change was made from.
  const { _pendingSync, _base, _sent } = present ?? {};
  if (_pendingSync) Object.assign(row, { _pendingSync, _base, _sent });
  for (const [key, value] of Object.entries(present ?? {})) {
    if (key in copy || key.startsWith('_')) continue;
    row[key] = KEPT_FIELDS.has(key) ? value : Array.isArray(value) ? [] : null;
  }
  const own = present as Partial<CalendarEvent> | undefined;
  const picture = row['image_data'];
  if (picture === IMAGE_LEFT_OUT || (lacksMedia && !picture)) row['image_data'] = own?.image_data ?? '';
  const quote = row['quote_data'] as Fields | null | undefined;
  if (lacksMedia && Array.isArray(quote?.['files']) && !quote['files'].length) {
    row['quote_data'] = { ...quote, files: getEventQuoteData(own).files };
  }
  // Read receipts are never undone.
  const readers = own && _mergeMemoReadByCrdt(row as unknown as Memo, own as Memo);
  if (readers) row['title'] = readers;
  return row as unknown as T;
}

/**
 * The present row without the change that made `after` of `before`. Of a field that was changed again since, `isFormerFirst`
 * brings the former value back, and else the present one stays.
 */
export function withoutStep<T extends Row>(
  table: SyncedTable,
  { before, after, present }: { before: T; after: T; present: T },
  isFormerFirst: boolean,
): T {
  const former = { ...restoreRow(before, after), _base: after };
  return combineVersions(table, former, present, isFormerFirst, false);
}

const NOT_CONTENT = new Set(['workspace_id', 'created_at', 'updated_at']);

/** Apart from when it was changed. */
export function isSame(a: Row, b: Row): boolean {
  const [left, right] = [a as unknown as Fields, b as unknown as Fields];
  return Object.keys({ ...left, ...right }).every(
    (key) => key.startsWith('_') || NOT_CONTENT.has(key) || sameValue(left[key], right[key]),
  );
}

/**
 * The list as the backup has it, and the rows that change by it. Of those that the backup lacks only those remain that
 * `stays` names.
 */
export function restoreList<T extends Row>(
  copies: readonly T[],
  present: readonly T[],
  { at, stays, lacksMedia }: { at: string; stays: (row: T) => boolean; lacksMedia: boolean },
): { rows: T[]; changed: T[] } {
  const left = new Map(present.map((row) => [row.id, row]));
  const changed: T[] = [];
  const rows = copies.map((copy) => {
    const own = left.get(copy.id);
    left.delete(copy.id);
    const row = restoreRow(copy, own, lacksMedia);
    if (own && isSame(row, own)) return own;
    // A later backup must still be able to tell which version is the last. Over a later one only the present time holds.
    if (own && instant(copy.updated_at) <= instant(own.updated_at)) row.updated_at = at;
    changed.push(row);
    return row;
  });
  return { rows: [...[...left.values()].filter(stays), ...rows], changed };
}

/** Of the copies from a PC that was used in parallel, those that are missing here or were changed later there. */
export function laterCopies<T extends Row>(copies: readonly T[], present: readonly T[]): T[] {
  const here = new Map(present.map((row) => [row.id, row]));
  return copies.filter((copy) => {
    const own = here.get(copy.id);
    return !own || instant(copy.updated_at) > instant(own.updated_at);
  });
}

/**
 * A mail that is in the list stays as it is: what has gone out must not wait to be sent again. Of those that
 * are missing none goes out by itself any more.
 */
export function restoreMails(copies: readonly EmailLog[], present: readonly EmailLog[]): EmailLog[] {
  const here = new Set(present.map((mail) => mail.id));
  const missing = copies
    .filter((mail) => !here.has(mail.id))
    .map((mail): EmailLog => ({ ...mail, ...NO_MARKS, status: mail.status === 'sent' ? 'sent' : 'failed' }));
  return [...present, ...missing].sort((a, b) => instant(b.created_at) - instant(a.created_at));
}

export const UUID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi;
const SEEDS = [0x811c9dc5, 0x9e3779b9, 0x85ebca6b, 0xc2b2ae35];
const digitsOf = (workspaceId: string) =>
  Array.from(SEEDS.map((seed) => _fnv1aHex(workspaceId, seed)).join(''), (digit) =>
    Number.parseInt(digit, 16),
  );

/**
 * What a row's id becomes in another workspace, so that it overwrites none of that one's. The mapping is its own inverse: a
 * backup that is restored twice, or carried back, duplicates nothing. Rows that come as another firm's get other ids than
 * if they were ours, so that a later backup is known again.
 */
export function idMover(from: string, to: string, isForeign = false): (id: string) => string {
  const codes = [from, to, ...(isForeign ? ['another firm'] : [])].map(digitsOf);
  const shift = codes[0]!.map((_, i) => codes.reduce((digit, code) => digit ^ code[i]!, 0));
  // The UUID's version and variant digits.
  shift[12] = shift[16] = 0;
  const mark = `_${shift
    .slice(0, 8)
    .map((digit) => digit.toString(16))
    .join('')}`;
  return (id) => {
    if (!isValidUuidStr(id)) return id.endsWith(mark) ? id.slice(0, -mark.length) : id + mark;
    let i = 0;
    return id.replace(/[0-9a-f]/gi, (digit) => (Number.parseInt(digit, 16) ^ shift[i++]!).toString(16));
  };
}

/** Moves rows and their references to each other. */
export function moveToWorkspace<T extends Record<string, readonly Row[]>>(
  lists: T,
  from: string,
  to: string,
  isForeign = false,
): T {
  const newId = idMover(from, to, isForeign);
  const known = new Set(Object.values(lists).flatMap((rows) => rows.map((row) => row.id.toLowerCase())));
  const translate = (text: string) =>
    text.startsWith('data:')
      ? text
      : text.replace(UUID, (id) => (known.has(id.toLowerCase()) ? newId(id) : id));
  const moved = Object.entries(lists).map(([name, rows]) => [
    name,
    rows.map((row) => ({ ...mapTexts(row, translate), id: newId(row.id), workspace_id: to })),
  ]);
  return Object.fromEntries(moved) as T;
}
