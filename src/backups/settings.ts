/** What a restore or merge changes in the firm's settings: money goes to the account that its papers name, and jobs are priced by its lists. */

import { hasQuoteSupplierMeaningfulData as isMeaningful, type SupplierConfig } from '../books/profile';
import type { FirmListName } from '../core/device/stored';
import type { WorkRecords } from '../core/device/work-records';
import { ADMINISTRATORS_ALONE } from '../core/sync/merge/tables';
import { sameValue } from '../core/sync/merge/values';
import { isRecord, parseJson } from '../core/values/json';
import { formatWon } from '../core/values/money';
import { keyOf } from '../core/values/union';
import { tellProfileChange } from '../profile/history';
import { profileOf } from './profile';
import type { BackupSnapshot } from './snapshot';

/**
 * The keys are the names under which the lists lie in the snapshot, and the values are what the
 * user reads. The `Record` type makes the compiler ask for a name when a list is added.
 */
const LISTS: Record<FirmListName, string> = {
  zodaz_quote_presets: '견적 품목 버튼',
  zodaz_fav_quote_items: '고정단가 품목',
  zodaz_shared_price_dict_v1: '내 단가 사전',
  zodaz_work_items: '업무항목',
  zodaz_subtask_presets: '체크리스트 버튼',
  zodaz_designer_custom_sites_v1: '내 디자인 사이트',
  zodaz_designer_fav_sites_v1: '즐겨찾는 디자인 사이트',
};
const RECORDS: Record<keyof WorkRecords, string> = {
  zodaz_boq_master_db_v1: '내역서 단가표',
  zodaz_boq_projects_v1: '보관한 내역서',
  zodaz_boq_active_project_v1: '작성 중인 내역서',
  tekvo_permit_as_tracker_v1: '만기 관리 대장',
};
/**
 * The keys are memo scopes, which `settingIn` looks up.
 */
const MEMOS = { statement_letter: '명세서 메일 문구', ai_memory: 'AI 비서의 기억' };

type Entries = ReadonlyMap<string, unknown>;
/**
 * Left out of the comparison of objects, so that a record which was merely saved again doesn't
 * count as changed.
 */
const TIMES = new Set(['updatedAt', 'savedAt']);

/**
 * Lists are matched by key and not by position, so a new order is no change. Of two entries with
 * the same key the later one counts. A plain value has no entries and gives undefined.
 */
function entriesOf(value: unknown): Entries | undefined {
  if (Array.isArray(value)) return new Map(value.map((entry) => [keyOf(entry), entry]));
  return isRecord(value) ? new Map(Object.entries(value).filter(([key]) => !TIMES.has(key))) : undefined;
}

/** The entries that both have, in different versions. What only one of them has stays beside the others. */
function changedEntries(before: unknown, after: unknown): [former: unknown, present: unknown][] {
  const [former, present] = [entriesOf(before), entriesOf(after)];
  // A setting that is missing on one side, or is a plain value, has no entries to compare, so
  // nothing is told of it.
  if (!former || !present) return [];
  return [...former].flatMap(([key, entry]) =>
    present.has(key) && isChanged(entry, present.get(key)) ? [[entry, present.get(key)]] : [],
  );
}
/**
 * Calls `changedEntries` in turn, down to the plain values. A field that only one side has is
 * therefore no change: `{a: 1}` and `{a: 1, b: 2}` count as equal, `{a: 1}` and `{a: 2}` don't.
 */
const isChanged = (before: unknown, after: unknown): boolean =>
  entriesOf(before) && entriesOf(after)
    ? changedEntries(before, after).length > 0
    : !sameValue(before, after);

/**
 * `Object` turns null or undefined into an empty object, so reading a price can't throw. A missing
 * or unreadable price counts as 0.
 */
const priceOf = (entry: unknown) => Number(Object(entry).price ?? Object(entry).unitPrice) || 0;

/**
 * Gives one line at most. If an item went from 10,000 to 12,000, the line has the list's name, a
 * colon, the item and both prices; if something other than prices changed, just the list's name.
 */
function tellList(name: string, before: unknown, after: unknown): string[] {
  const changes = changedEntries(before, after);
  const prices = changes.flatMap(([former, present]) => {
    // The prices are compared as the text that the user would see, so a line never shows the same
    // amount on both sides of the arrow.
    const prices = [former, present].map((entry) => formatWon(priceOf(entry)));
    const { name: item, label } = Object(present);
    return prices[0] === prices[1] ? [] : `${item ?? label} ${prices.join(' → ')}`;
  });
  return changes.length ? [[name, prices.join(', ')].filter(Boolean).join(': ')] : [];
}

/**
 * The first memo of the scope that isn't deleted counts. Its content is JSON and is parsed, so
 * that fields are compared and not their spelling.
 */
const settingIn = ({ memos = [] }: Partial<BackupSnapshot>, scope: string) =>
  parseJson(memos.find((memo) => memo.scope === scope && !memo.is_deleted)?.content);

/**
 * Only the id and the content are taken, so a difference in a memo's other fields isn't reported.
 */
const adminFactsIn = ({ memos = [] }: Partial<BackupSnapshot>) =>
  memos.flatMap(({ id, scope, content }) => (scope === ADMINISTRATORS_ALONE ? { id, content } : []));

/**
 * Filling in a profile that was empty before replaces nothing, so it is told only when the former
 * one had meaningful data.
 */
function tellProfile(before: SupplierConfig | undefined, after: SupplierConfig | undefined): string[] {
  const told = isMeaningful(before) && after ? tellProfileChange(before!, after) : '';
  return told ? [`업체정보: ${told}`] : [];
}

/** A line for each setting of `before` that has become another one in `after`. */
export function changedSettings(before: Partial<BackupSnapshot>, after: Partial<BackupSnapshot>): string[] {
  // `read` fetches the same setting from both snapshots. It is passed in because the settings lie
  // in different places: the firm's lists one level down in `parts`, the records in `workRecords`,
  // the memos among the rows.
  const tellEach = (names: object, read: (snapshot: Partial<BackupSnapshot>, key: string) => unknown) =>
    Object.entries(names).flatMap(([key, name]) => tellList(name, read(before, key), read(after, key)));
  const told = [
    ...tellProfile(profileOf(before.memos ?? []), profileOf(after.memos ?? [])),
    ...tellEach(LISTS, ({ parts }, key) => Object(parts?.['firm-lists'])[key]),
    ...tellEach(RECORDS, ({ workRecords }, key) => Object(workRecords)[key]),
    ...tellEach(MEMOS, settingIn),
    ...tellList('대표/관리자의 기억', adminFactsIn(before), adminFactsIn(after)),
    ...tellEach({ 'statement-rules': '명세서 자동발송' }, ({ parts }, key) => parts?.[key]),
  ];
  return told.map((line) => `• ${line}`);
}
