/** The workspace in localStorage: a small store as a whole, and what an unloading page couldn't save any more. */

import { localKeys, readLocal, readLocalJson, removeLocal, writeLocal } from '../device/local-storage';
import type { StoredKey } from '../device/stored';
import { state } from '../state';
import { showNews } from '../toast';
import { LIST_OF_TABLE, type Row, type StoreHead, type StoreSnapshot } from '../types';
import { uuid } from '../values/ids';
import { parseJson } from '../values/json';
import { fitsInto } from './changes';
import { listsOf } from './merge';
import type { Session } from './session';
import { keyOf, saveCountOf, storeText } from './text';

const DAILY_BACKUPS = 'zodaz_daily_backups_v1_';
/** localStorage has room for no more, whatever else is dropped. */
const MAX_LENGTH = 5_000_000;
/** Beside IndexedDB the copy is kept only while rewriting it costs next to nothing. */
const MAX_MIRROR_LENGTH = 100_000;

/** Set while IndexedDB is the browser's only copy. */
export const indexedDbOnlyKeyOf = (workspaceId: string): StoredKey =>
  `zodaz_store_large_${workspaceId || 'default'}`;

/** The workspaces that this device has been in. */
export const workspacesHere = (): string[] => [
  ...new Set(
    [keyOf, indexedDbOnlyKeyOf].flatMap((key) => {
      const prefix = key('').slice(0, -'default'.length);
      return localKeys(prefix).map((found) => found.slice(prefix.length));
    }),
  ),
];

let hasReportedCleanUp = false;

/** When localStorage is full, the oldest browser backups make room. */
function writeMakingRoom(key: StoredKey, text: string): boolean {
  if (text.length > MAX_LENGTH) return false;
  while (!writeLocal(key, text)) {
    if (!dropOldestBrowserBackup()) return false;
    if (hasReportedCleanUp) continue;
    hasReportedCleanUp = true;
    showNews(
      'clean-up',
      '저장 공간이 가득 차 가장 오래된 브라우저 백업을 정리했습니다. 데이터는 그대로 있습니다.',
    );
  }
  return true;
}

/** False when there is none left to drop. Those whose data is in IndexedDB would free nothing. */
function dropOldestBrowserBackup(): boolean {
  let oldest: { key: StoredKey; list: unknown[]; place: number; at: string } | undefined;
  for (const key of localKeys(DAILY_BACKUPS)) {
    const list = readLocalJson<{ savedAt?: string; data?: unknown }[]>(key);
    const place = Array.isArray(list) ? list.findLastIndex((entry) => entry?.data) : -1;
    if (!list || place < 0) continue;
    const at = list[place]?.savedAt ?? '';
    if (!oldest || at < oldest.at) oldest = { key, list, place, at };
  }
  if (!oldest) return false;
  oldest.list.splice(oldest.place, 1);
  if (oldest.list.length) return writeLocal(oldest.key, JSON.stringify(oldest.list));
  removeLocal(oldest.key);
  return true;
}

/** After a save that IndexedDB took. Only now that there is a newer copy may an old one go. */
export function mirrorLocally(session: Session, head: StoreHead) {
  const isInline = (key: string) => !session.indexedDb.media.has(key);
  const isMirrored =
    fitsInto(session.tracker, MAX_MIRROR_LENGTH) &&
    writeMakingRoom(keyOf(session.id), storeText(head, listsOf(state), isInline));
  if (isMirrored) return removeLocal(indexedDbOnlyKeyOf(session.id));
  removeLocal(keyOf(session.id));
  writeLocal(indexedDbOnlyKeyOf(session.id), '1');
}

/** Without IndexedDB (in a private window, say) localStorage takes the whole store, if it can. */
export function saveLocally(session: Session, head: StoreHead): boolean {
  if (!fitsInto(session.tracker, MAX_LENGTH)) return false;
  if (!writeMakingRoom(keyOf(session.id), JSON.stringify({ ...head, ...listsOf(state) }))) return false;
  removeLocal(indexedDbOnlyKeyOf(session.id));
  return true;
}

/** The unsaved rows of a window that was closed or hidden. */
export interface UnloadRecord extends StoreSnapshot {
  /** The save that they build on. */
  previous?: number;
  removedIds?: string[];
}

const unloadPrefixOf = (workspaceId: string): `zodaz_store_late_${string}` =>
  `zodaz_store_late_${workspaceId || 'default'}`;
const WINDOW_ID = uuid();

export function writeUnloadRecord(session: Session, head: StoreHead): void {
  const lists = listsOf({});
  const removedIds: string[] = [];
  for (const { table, id, content } of session.unsaved.values()) {
    if (content) (lists[LIST_OF_TABLE[table]] as Row[]).push(content.row);
    else removedIds.push(id);
  }
  const fields = { ...head, previous: session.savedHead?.saveCount, removedIds };
  const text = storeText(fields, lists, (key) => !session.indexedDb.media.has(key));
  const key: StoredKey = `${unloadPrefixOf(session.id)} ${WINDOW_ID}`;
  if (writeMakingRoom(key, text)) session.unloadRecords.set(key, text);
}

/** Those that aren't among the `known`, the oldest first. */
export function readUnloadRecords(workspaceId: string, known?: ReadonlyMap<string, string>) {
  const prefix = unloadPrefixOf(workspaceId);
  const found = localKeys(prefix).flatMap((key) => {
    const text = key === prefix || key.startsWith(`${prefix} `) ? readLocal(key) : null;
    const record: UnloadRecord | undefined = text === known?.get(key) ? undefined : parseJson(text);
    return text && record ? [{ key, text, record }] : [];
  });
  return found.sort((a, b) => saveCountOf(a.text) - saveCountOf(b.text));
}

/** Removes those whose rows a save has taken over, unless their window has written them again. */
export function removeUnloadRecords(session: Session, saved: ReadonlyMap<StoredKey, string>): void {
  for (const [key, text] of saved) {
    if (readLocal(key) === text) removeLocal(key);
    if (session.unloadRecords.get(key) === text) session.unloadRecords.delete(key);
  }
}
