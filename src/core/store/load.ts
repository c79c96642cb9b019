/** Reads a workspace from every place where this device keeps it. After a crash they differ: the later one wins. */
import { STORE_UNREADABLE } from '../../../main/channels';
import { getTexts, listKeys } from '../device/device-db';
import { readLocal } from '../device/local-storage';
import { takeMediaOut } from '../device/media';
import { showToast } from '../toast';
import {
  LIST_OF_TABLE,
  type Row,
  type StoreHead,
  type StoreSnapshot,
  SYNCED_TABLES,
  type WorkspaceUser,
} from '../types';
import { parseJson } from '../values/json';
import { createTracker } from './changes';
import { readHostHead, readHostStore } from './host-copy';
import { indexedDbOnlyKeyOf, readUnloadRecords, type UnloadRecord } from './local-copy';
import { combineStores, idsOf, isLater, LISTS, listsOf } from './merge';
import { loadMedia, readRecords, type StoredRows } from './records';
import type { Session } from './session';
import { fillIn, keyOf, saveCountOf } from './text';

const NOT_READABLE =
  '이 기기에 저장된 데이터를 지금 읽을 수 없습니다. 데이터는 그대로 있으니 프로그램을 다시 시작해 주세요.';
const MEDIA_LOST = '이 기기에 저장해 둔 사진·첨부파일 일부를 찾지 못했습니다. 백업에서 복원할 수 있습니다.';

const countOf = (head: StoreHead | undefined) => head?.saveCount ?? 0;

function snapshotOf({ head, entries }: StoredRows): StoreSnapshot {
  const lists = SYNCED_TABLES.map((table) => {
    const sorted = [...entries[table].values()].sort((a, b) => a.rank - b.rank);
    return [LIST_OF_TABLE[table], sorted.map(({ row }) => row)];
  });
  return { ...head, ...Object.fromEntries(lists) };
}

/**
 * IndexedDB's rows, and a whole store where one is later: that of localStorage, or the single text that earlier
 * versions kept in IndexedDB.
 */
async function readBrowserCopies(workspaceId: string) {
  const key = keyOf(workspaceId);
  const texts = [readLocal(key)];
  let records: StoredRows | undefined;
  let isUnreadable = false;
  try {
    records = await readRecords(workspaceId);
    if (!records) texts.push((await getTexts('stores', [key])).get(key) ?? null);
  } catch (error) {
    console.warn('[store] IndexedDB:', error);
    isUnreadable = readLocal(indexedDbOnlyKeyOf(workspaceId)) !== null;
  }
  const later = texts.filter((text) => !records || saveCountOf(text) > countOf(records.head));
  later.sort((a, b) => saveCountOf(b) - saveCountOf(a));
  const [whole] = later.flatMap((text) => parseJson<StoreSnapshot>(text) ?? []);
  return { records, whole, isUnreadable };
}

/** The accounts of a workspace that this device has been in, without opening it. Throws when they can't be read now. */
export async function readUsersOf(workspaceId: string): Promise<readonly WorkspaceUser[]> {
  const { records, whole, isUnreadable } = await readBrowserCopies(workspaceId);
  if (isUnreadable) throw new Error(NOT_READABLE);
  return whole?.users ?? (records ? snapshotOf(records).users : undefined) ?? [];
}

async function listStoredMedia(workspaceId: string): Promise<string[]> {
  const prefix = `${workspaceId}/`;
  // Without the list of stored pictures they are written once more, which costs only time.
  const keys = await listKeys('media', prefix).catch(() => []);
  // A code may contain a slash, so another workspace's keys can have the same prefix.
  return keys.filter((key) => !key.includes('/', prefix.length));
}

/** Row by row the later version wins. Copies from before saves were numbered are merged. */
function latestOf(one: StoreSnapshot | undefined, other: StoreSnapshot | undefined) {
  if (!one || !other) return one ?? other;
  const [newer, older] = countOf(other) > countOf(one) ? [other, one] : [one, other];
  const deletedSince = older.saveCount ? idsOf(listsOf(older)) : undefined;
  return { ...newer, ...combineStores(listsOf(newer), listsOf(older), deletedSince) };
}

function withUnloadRecord(store: StoreSnapshot | undefined, record: UnloadRecord): StoreSnapshot {
  const gone = new Set([...(record.removedIds ?? []), ...(record.pendingDeletes ?? []).map(({ id }) => id)]);
  const [before, changes] = [listsOf(store ?? {}), listsOf(record)];
  const lists = LISTS.map((name) => {
    const changed = new Map<string, Row>(changes[name].map((row) => [row.id, row]));
    const kept = before[name].map((row) => {
      const next = changed.get(row.id);
      changed.delete(row.id);
      return next && !isLater(row, next) ? next : row;
    });
    // The first user is the one who founded the workspace.
    const rows = name === 'users' ? [...kept, ...changed.values()] : [...changed.values(), ...kept];
    return [name, rows.filter(({ id }) => !gone.has(id))];
  });
  return { ...record, ...Object.fromEntries(lists) };
}

/**
 * What this device has of a workspace (no store when it never was here), and the session that goes on from
 * there. Throws when the only copy, or its pictures, can't be read now: the next save would replace them.
 */
export async function readStore(workspaceId: string) {
  const [{ records, whole, isUnreadable }, hostHead, storedMedia] = await Promise.all([
    readBrowserCopies(workspaceId),
    readHostHead(),
    listStoredMedia(workspaceId),
  ]);
  const unloaded = readUnloadRecords(workspaceId);
  const browserHead = whole ?? records?.head;
  const isOurs = typeof hostHead === 'object' && (hostHead.workspaceId || workspaceId) === workspaceId;
  const hostCount = isOurs ? countOf(hostHead) : 0;
  // Usually the host has what the browser has, and its file needn't cross the bridge.
  const leadsToHost = ({ record }: (typeof unloaded)[number]) =>
    countOf(record) === hostCount && Number(record.previous) <= countOf(browserHead);
  const isHostSame =
    hostCount > 0 && browserHead && (hostCount === countOf(browserHead) || unloaded.some(leadsToHost));
  let hostRead: ReturnType<typeof readHostStore> | undefined;
  const readHost = async () => {
    hostRead ??= isOurs ? readHostStore() : Promise.resolve(undefined);
    const store = await hostRead;
    if (store === STORE_UNREADABLE) throw new Error(NOT_READABLE);
    return store;
  };
  if (!browserHead && !isOurs && (isUnreadable || hostHead === STORE_UNREADABLE))
    throw new Error(NOT_READABLE);

  const hostMedia = async () => takeMediaOut(await readHost(), `${workspaceId}/`).media;
  let usable = records;
  let store: StoreSnapshot | undefined;
  try {
    const { damaged = [], isComplete = true } = records ? await loadMedia(records, hostMedia) : {};
    // So that they are written again, with what could be recovered.
    for (const entry of damaged) Object.assign(entry, { hash: '', row: { ...entry.row } });
    const filled = [isComplete, await fillIn(whole, hostMedia)];
    for (const { record } of unloaded) filled.push(await fillIn(record, hostMedia));
    if (filled.includes(false)) showToast(MEDIA_LOST, 'warn');
    store = latestOf(whole ?? (records && snapshotOf(records)), isHostSame ? undefined : await readHost());
    const saved = countOf(store);
    for (const { record } of unloaded) if (countOf(record) > saved) store = withUnloadRecord(store, record);
  } catch (error) {
    store = await readHost();
    if (!store) throw error;
    usable = undefined;
  }

  const session: Session = {
    id: workspaceId,
    name: '',
    tracker: createTracker(workspaceId, usable?.entries),
    saveCount: Math.max(countOf(store), hostCount),
    savedHead: usable?.head,
    unsaved: new Map(),
    indexedDb: { saveCount: countOf(usable?.head), backlog: new Map(), media: new Set(storedMedia) },
    host: { saveCount: isHostSame && usable ? hostCount : undefined, backlog: new Map() },
    unloadRecords: new Map(unloaded.map(({ key, text }) => [key, text])),
  };
  for (const table of SYNCED_TABLES) {
    for (const [id, { hash }] of session.tracker.entries[table])
      if (!hash) session.tracker.dirty[table].add(id);
  }
  return { store, session };
}
