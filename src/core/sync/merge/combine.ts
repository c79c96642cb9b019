/**
 * Three-way merge of concurrent edits of a row. Field by field each side's change is kept; where both changed
 * the same field the later one wins, and list items that the other added are kept.
 */

import { getEventImages, serializeEventImages } from '../../device/images';
import { slot } from '../../slot';
import type { Row, SyncedTable } from '../../types';
import { isRecord, parseJson } from '../../values/json';
import { textOf } from '../../values/text';
import { pictureKey } from './image-sources';
import { sameValue } from './values';

type Fields = Record<string, unknown>;

/** Fields that mean something only together: half of one date range and half of another is none. */
const TOGETHER: Partial<Record<SyncedTable, string[][]>> = {
  cal_events: [
    `start_date end_date start_time end_time all_day recurrence_type recurrence_interval recurrence_days
     recurrence_until excluded_dates`.split(/\s+/),
    ['amount', 'vat_included', 'quote_data'],
    ['payment_status', 'paid_amount', 'paid_at', 'payment_method'],
  ],
  cal_email_logs: [['status', 'attempt_count', 'next_retry_at', 'last_error', 'sent_at']],
};

/** The identity of an item in a list field. */
const itemKey = (item: unknown): unknown => {
  if (typeof item === 'string') return pictureKey(item);
  const { id, text, label } = (item ?? {}) as { id?: unknown; text?: unknown; label?: unknown };
  return id ?? text ?? label ?? item;
};

/** Each side's additions, changes and removals hold; where both changed an item, the winner's does. */
export function combineItems<T>(base: readonly T[], winner: readonly T[], loser: readonly T[]): T[] {
  const byKey = (items: readonly T[]) => new Map(items.map((item) => [itemKey(item), item]));
  const [before, won, lost] = [byKey(base), byKey(winner), byKey(loser)];
  const kept = winner.flatMap((item) => {
    const key = itemKey(item);
    const untouched = before.has(key) && sameValue(before.get(key), item);
    if (!untouched) return [item];
    return lost.has(key) ? [lost.get(key)!] : [];
  });
  const added = loser.filter((item) => !before.has(itemKey(item)) && !won.has(itemKey(item)));
  return [...kept, ...added];
}

/** Between the lines that both texts begin and end with: what the first has there, and what the second. */
function differingLines(a: readonly string[], b: readonly string[]): [string[], string[]] {
  const least = Math.min(a.length, b.length);
  let start = 0;
  while (start < least && a[start] === b[start]) start++;
  let end = 0;
  while (end < least - start && a.at(-1 - end) === b.at(-1 - end)) end++;
  return [a.slice(start, a.length - end), b.slice(start, b.length - end)];
}

/**
 * A note to which one side adds lines, such as measured sizes, while the other writes in it too. Of a line that both
 * have rewritten, the winner's holds.
 */
export function combineTexts(base: string, winner: string, loser: string): string {
  const [before, won, lost] = [base.split('\n'), winner.split('\n'), loser.split('\n')];
  const [replaced, written] = differingLines(before, lost);
  if (replaced.some((line) => line.trim())) {
    const whole = (lines: readonly string[]) => `\n${lines.map((line) => `${line}\n`).join('')}`;
    return whole(won)
      .replace(whole(replaced), () => whole(written))
      .slice(1, -1);
  }
  // The other device may have edited lines that came from this one.
  const added = differingLines(differingLines(before, won)[1], written)[1].join('\n').trim();
  return added ? [winner.trimEnd(), added].filter(Boolean).join('\n\n') : winner;
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** A quote's files are merged separately: a receipt added on site has nothing to do with a new price. */
function takeFilesOut(given: Row): Fields {
  const row = given as Row & Fields;
  const quote = row['quote_data'] as Fields | null | undefined;
  if (!quote || typeof quote !== 'object') return row;
  const { files, ...rest } = quote;
  return { ...row, quote_data: rest, quote_files: listOf(files) };
}
function putFilesBack({ quote_files, ...row }: Fields): Fields {
  if (!quote_files) return row;
  const quote = row['quote_data'];
  if (quote && typeof quote !== 'object') return row;
  return { ...row, quote_data: { items: [], memo: '', ...(quote as Fields), files: quote_files } };
}

/**
 * What an event costs, what was received for it by hand and what vouchers paid are facts of their own, though they
 * are stored in the same fields. The books take them apart, as fields that merge like all others, and put the event
 * together again from the merged ones and the versions: this device's, the other one, and those that both know.
 * Nothing for an event that has no such facts.
 */
export const takeMoneyApart = slot<(event: Fields) => Fields | undefined>('takeMoneyApart');
export const putMoneyTogether =
  slot<(merged: Fields, versions: readonly Fields[], isParallel: boolean) => Fields>('putMoneyTogether');

function moneyApart(table: SyncedTable, rows: readonly Fields[]): readonly Fields[] | undefined {
  const apart = table === 'cal_events' ? rows.map((row) => takeMoneyApart(row)) : [];
  return apart.length && apart.every((row) => row !== undefined) ? apart : undefined;
}

function readRecord(text: unknown): Fields | undefined {
  const value = parseJson(textOf(text) || '{}');
  return isRecord(value) ? value : undefined;
}

/** What two devices add to one of the firm's lists stands in it side by side. */
function combineLists(base: unknown, winner: unknown, loser: unknown): unknown {
  if (Array.isArray(winner)) {
    const [before, won, lost] = [base, winner, loser].map(listOf) as Fields[][];
    // Each device gives a new kind of work an id of its own, also where both add the same.
    const isDoubled = ({ id, name }: Fields) =>
      id && !before!.some((item) => item['id'] === id) && won!.some((item) => item['name'] === name);
    const others = lost!.filter((item) => !isDoubled(Object(item)));
    return combineItems(before!, won!, others);
  }
  const [before, won, lost] = [base, winner, loser].map((list) =>
    Object.entries(Object(list)).map(([id, entry]) => ({ id, entry })),
  );
  return Object.fromEntries(combineItems(before!, won!, lost!).map(({ id, entry }) => [id, entry]));
}

/** Settings that are stored as one text: a new phone number must not bring the old bank account back. */
function combineRecords({ scope }: Fields, base: unknown, winner: unknown, loser: unknown): unknown {
  const [before, won, lost] = [base, winner, loser].map(readRecord);
  if (!before || !won || !lost) return winner;
  const combined = Object.keys(lost).map((key) => {
    if (sameValue(before[key], won[key])) return [key, lost[key]];
    return [key, scope === 'firm_lists' ? combineLists(before[key], won[key], lost[key]) : won[key]];
  });
  return JSON.stringify({ ...won, ...Object.fromEntries(combined) });
}

const TAG = /\[([^\]:]*)[^\]]*\]/g;

/** A client's memo holds settings of the ledger as "[name: value]". Each of them is changed by itself. */
function combineMemos(...versions: [base: string, winner: string, loser: string]): string {
  const tagsOf = (memo: string) =>
    Array.from(memo.matchAll(TAG), ([tag, name]) => ({ id: name!.trim(), tag }));
  const restOf = (memo: string) => memo.replace(TAG, '').trim();
  const [before, won, lost] = versions.map(tagsOf);
  const [textBefore, textWon, textLost] = versions.map(restOf);
  const tags = combineItems(before!, won!, lost!).map(({ tag }) => tag);
  return [...tags, combineTexts(textBefore!, textWon!, textLost!)].filter(Boolean).join(' ');
}

const NOTES = new Set(['description', 'quote:memo']);
/** Post-its are notes too. The same field of their table's other rows holds messages, and settings as JSON. */
const isNote = (key: string, { scope }: Fields) =>
  NOTES.has(key) || (key === 'content' && (scope === 'work' || scope === 'personal'));
const ITEM_LISTS = new Set(
  'subtasks attendees excluded_dates quote_files money_payments money_allocations money_receipts'.split(' '),
);

/** The visits of a series that don't take place. Of any other job they are pauses between its own days. */
const isSeries = ({ recurrence_type: type }: Fields) => Boolean(type) && type !== 'none';

function combineBothChanged(key: string, row: Fields, base: unknown, winner: unknown, loser: unknown) {
  if (key === 'excluded_dates' && !isSeries(row)) return winner;
  if (ITEM_LISTS.has(key)) return combineItems(listOf(base), listOf(winner), listOf(loser));
  if (isNote(key, row)) return combineTexts(textOf(base), textOf(winner), textOf(loser));
  if (key === 'memo') return combineMemos(textOf(base), textOf(winner), textOf(loser));
  if (key === 'content') return combineRecords(row, base, winner, loser);
  if (key !== 'image_data') return winner;
  const [before, won, lost] = [base, winner, loser].map((value) => getEventImages({ image_data: value }));
  return serializeEventImages(combineItems(before!, won!, lost!));
}

const NEVER_CHANGED = new Set(['id', 'workspace_id', 'created_at', 'updated_at']);

/**
 * Merges this device's changes since `_base` with the other version. A value that this device sent earlier
 * doesn't count as the other side's change: they may have built on a version that the cloud never confirmed.
 */
export function combineVersions<T extends Row>(
  table: SyncedTable,
  mine: T,
  theirs: T,
  isMineLater: boolean,
  /** Both have added to the same version. Of a sum that was written twice one after the other, one holds. */
  isParallel = true,
): T {
  // A row that was created here has no base but the first version that was sent.
  const versions = [mine, theirs, ...(mine._base ? [mine._base] : []), ...(mine._sent ?? [])].map(
    takeFilesOut,
  );
  const apart = moneyApart(table, versions);
  const [own, other, ...known] = (apart ?? versions) as [Fields, Fields, ...Fields[]];
  const [base] = known;
  const result: Fields = { ...own, ...other };
  const keys = Object.keys(result).filter((key) => !key.startsWith('_') && !NEVER_CHANGED.has(key));
  const units = TOGETHER[table] ?? [];
  const alone = keys.filter((key) => !units.some((unit) => unit.includes(key))).map((key) => [key]);
  for (const unit of [...units, ...alone]) {
    const isSame = (a: Fields, b: Fields) => unit.every((key) => sameValue(a[key], b[key]));
    const isTheirs = !known.some((version) => isSame(version, other));
    if (isTheirs && base && isSame(base, own)) continue;
    const [winner, loser] = !isTheirs || isMineLater ? [own, other] : [other, own];
    for (const key of unit) {
      const value = isTheirs
        ? combineBothChanged(key, winner, base?.[key], winner[key], loser[key])
        : winner[key];
      // Without a base nobody can tell what was taken out from what was never there.
      result[key] = base ? value : (value ?? loser[key]);
    }
  }
  const whole = apart && putMoneyTogether(result, versions, isParallel);
  return putFilesBack(whole ?? result) as T;
}
