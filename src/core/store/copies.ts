/**
 * Where a workspace's store lies on this device: in the browser's large memory, as far as it fits in the
 * small one too, and on a desktop in the host's file. After a crash they differ: the later one holds.
 */
import { STORE_UNREADABLE } from '../../../main/channels';
import { getTexts } from '../device-db';
import { hostBridge } from '../host';
import { readLocal, readLocalJson, removeLocal, writeLocal } from '../local-storage';
import { showToast } from '../toast';
import type { Row, StoreLists, StoreSnapshot } from '../types';
import { combineStores, idsOf, LISTS } from './merge';
import { fillIn, readStoreText, saveCountOf } from './text';

const DAILY_BACKUPS = 'zodaz_daily_backups_v1_';
/** The small memory has room for no more, whatever else is dropped. */
const MOST = 5_000_000;

export const keyOf = (workspaceId: string) => `zodaz_calendar_db_${workspaceId || 'default'}`;
/** What was changed last, when the page went and the small memory had no room for the whole store. */
export const lateKeyOf = (workspaceId: string) => `zodaz_store_late_${workspaceId || 'default'}`;

/** Set while the store is too large for the small memory. */
export const largeOnlyKeyOf = (workspaceId: string) => `zodaz_store_large_${workspaceId || 'default'}`;

const NOT_READABLE =
  '이 기기에 저장된 데이터를 지금 읽을 수 없습니다. 데이터는 그대로 있으니 프로그램을 다시 시작해 주세요.';
const MEDIA_LOST = '이 기기에 저장해 둔 사진·첨부파일 일부를 찾지 못했습니다. 백업에서 복원할 수 있습니다.';

const rowsIn = <T>(list: T[] | undefined): T[] => (Array.isArray(list) ? list.filter(Boolean) : []);

export const listsOf = (source: Partial<StoreLists>): StoreLists => ({
  users: rowsIn(source.users),
  events: rowsIn(source.events),
  memos: rowsIn(source.memos),
  clients: rowsIn(source.clients),
  emailLogs: rowsIn(source.emailLogs),
  auditLogs: rowsIn(source.auditLogs),
});

let hasToldOfRoom = false;

/** Writes to the small memory. A full one makes room: the oldest browser backups go. */
export function writeSmall(key: string, text: string): boolean {
  if (text.length > MOST) return false;
  while (!writeLocal(key, text)) {
    if (!dropOldestBrowserBackup()) return false;
    if (hasToldOfRoom) continue;
    hasToldOfRoom = true;
    showToast('저장 공간이 가득 차 가장 오래된 브라우저 백업을 정리했습니다. 데이터는 그대로 있습니다.');
  }
  return true;
}

/** False when there is none left to drop. Those whose data lies in the large memory would free nothing. */
function dropOldestBrowserBackup(): boolean {
  let oldest:
    | { key: string; list: { savedAt?: string; data?: unknown }[]; place: number; at: string }
    | undefined;
  for (let i = 0; i < localStorage.length; i++) {
    const key = localStorage.key(i)!;
    if (!key.startsWith(DAILY_BACKUPS)) continue;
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

/** The browser's copy, and its text. The large memory is the later one after a power cut. */
async function readBrowserCopy(workspaceId: string) {
  const key = keyOf(workspaceId);
  const asked = getTexts('stores', [key]).catch(() => undefined);
  // Read while the large memory is looking.
  const text = readLocal(key);
  const store = readStoreText(text);
  const found = await asked;
  if (!found) return { store, text, isUnreadable: readLocal(largeOnlyKeyOf(workspaceId)) !== null };
  const largeText = found.get(key);
  if (store && saveCountOf(largeText) <= (store.saveCount ?? 0)) return { store, text };
  const large = readStoreText(largeText);
  return large ? { store: large, text: largeText } : { store, text };
}

async function readHostText(): Promise<StoreSnapshot | string | null | undefined> {
  try {
    return (await hostBridge()?.loadLocalDb?.('text')) as StoreSnapshot | string | null | undefined;
  } catch (error) {
    console.error('[store] host file', error);
    return STORE_UNREADABLE;
  }
}

const storeIn = (answer: Awaited<ReturnType<typeof readHostText>>) =>
  typeof answer === 'string' ? readStoreText(answer) : (answer ?? undefined);

/** The store in the host's file, of whatever workspace this PC was in last. */
export const readHostCopy = async () => storeIn(await readHostText());

/** Row by row the later version holds. Copies of a time when nobody counted saves are laid together. */
function latestOf(one: StoreSnapshot | undefined, other: StoreSnapshot | undefined) {
  if (!one || !other) return one ?? other;
  const [newer, older] = (other.saveCount ?? 0) > (one.saveCount ?? 0) ? [other, one] : [one, other];
  const deletedSince = older.saveCount ? idsOf(listsOf(older)) : undefined;
  return { ...newer, ...combineStores(listsOf(newer), listsOf(older), deletedSince) };
}

/** Lays what was changed last over the store. */
function withLate(store: StoreSnapshot | undefined, late: StoreSnapshot | undefined) {
  if (!store || !late || (late.saveCount ?? 0) <= (store.saveCount ?? 0)) return store;
  const gone = new Set(late.pendingDeletes?.map((entry) => entry.id));
  const lists: Record<string, unknown> = combineStores(listsOf(store), listsOf(late)) as never;
  for (const name of LISTS) lists[name] = (lists[name] as Row[]).filter((row) => !gone.has(row.id));
  return { ...store, ...lists, pendingDeletes: late.pendingDeletes, saveCount: late.saveCount };
}

/**
 * What this device has of a workspace; nothing when it never was here. It throws when the only copy, or its
 * pictures, can't be read now: the next save would take their place.
 */
export async function readStore(workspaceId: string): Promise<StoreSnapshot | undefined> {
  const asked = readHostText();
  const { store, text, isUnreadable } = await readBrowserCopy(workspaceId);
  const late = readStoreText(readLocal(lateKeyOf(workspaceId)));
  const answer = await asked;
  // Usually both say the same, which is seen sooner than read.
  const fromHost = answer === text ? undefined : storeIn(answer);
  const isOurs = fromHost && (!fromHost.workspaceId || fromHost.workspaceId === workspaceId);
  const host = isOurs ? fromHost : undefined;
  if (!store && !host && (isUnreadable || answer === STORE_UNREADABLE)) throw new Error(NOT_READABLE);
  try {
    const filled = [await fillIn(store, host), await fillIn(late, host)];
    if (filled.includes(false)) showToast(MEDIA_LOST, 'warn');
  } catch (error) {
    if (!host) throw error;
    return host;
  }
  return withLate(latestOf(store, host), late);
}
