/**
 * The device's full copy of the workspace.
 *
 * The small memory of the browser holds it while it fits, pictures and files apart in the large one; a
 * desktop's host file holds all of it. Every save counts up, so that a load can tell the later copy.
 */
import { callSupplied, command } from './command';
import { deleteTexts, getTexts, listKeys, putTexts } from './device-db';
import { hostBridge } from './host';
import { readLocal, readLocalJson, removeLocal, writeLocal } from './local-storage';
import { mediaKeysOf, putMediaBack, takeMediaOut } from './media';
import { bumpCalDataRev } from './redraw';
import { getDefaultSeedData } from './seed';
import { state } from './state';
import { combineStores, idsOf, type KnownIds, LISTS } from './store-merge';
import { showToast } from './toast';
import type { Row, StoreLists, StoreSnapshot } from './types';

const SAVE_DELAY = 550;
const IDLE_LIMIT = 1200;
const DAILY_BACKUPS = 'zodaz_daily_backups_v1_';

const keyOf = (workspaceId: string) => `zodaz_calendar_db_${workspaceId || 'default'}`;
/** The count of the last save, apart, so that a window sees at a glance that another one has saved. */
const countKeyOf = (workspaceId: string) => `zodaz_store_saves_${workspaceId || 'default'}`;
export const getLocalDbKey = command('getLocalDbKey', () => keyOf(state.workspaceId));

export const localBroadcast =
  typeof BroadcastChannel === 'function' ? new BroadcastChannel('zodaz_ai_sync') : null;
// In Node an open channel would keep the process alive.
(localBroadcast as { unref?: () => void } | null)?.unref?.();

export const broadcastSync = command('broadcastSync', (action = 'SYNC', targetId = '') => {
  localBroadcast?.postMessage({ type: 'data-updated', action, targetId });
});

/**
 * The workspace whose lists are in `state`. While a switch is on its way, `state.workspaceId` already names
 * the next one: a save goes by this, so that one firm's rows never land under another's code.
 */
let loaded:
  | { id: string; name: string; saves: number; known: KnownIds; mediaStored: Set<string> }
  | undefined;

/** The workspace whose lists are in `state`; an object of its own for each stay in one. */
export const currentStay = (): { readonly id: string } | undefined => loaded;

let timer: ReturnType<typeof setTimeout> | undefined;
let dirty = false;
/** Whether the next save has something to tell the other windows of this device. */
let announce = false;
let flushing: Promise<void> = Promise.resolve();
const told = new Set<string>();

function tellOnce(message: string, kind: 'info' | 'error') {
  if (told.has(message)) return;
  told.add(message);
  showToast(message, kind);
}

const whenIdle = (run: () => void) =>
  typeof requestIdleCallback === 'function'
    ? requestIdleCallback(run, { timeout: IDLE_LIMIT })
    : setTimeout(run, 0);

/** Asks for a save: one write some time after the last call. With `immediate` the promise waits for it. */
export const saveStoreLocally = command('saveStoreLocally', (immediate = false): Promise<void> => {
  bumpCalDataRev();
  dirty = true;
  announce = true;
  clearTimeout(timer);
  timer = undefined;
  if (immediate) return _flushSaveStoreLocallyNow();
  timer = setTimeout(() => {
    timer = undefined;
    whenIdle(() => {
      // A save that failed has told the user, and the next change tries again.
      if (dirty) _flushSaveStoreLocallyNow().catch((error) => console.error('[store]', error));
    });
  }, SAVE_DELAY);
  return Promise.resolve();
});

/** One write at a time, in the order of the calls. */
export const _flushSaveStoreLocallyNow = command('_flushSaveStoreLocallyNow', (): Promise<void> => {
  const run = flushing.then(flush);
  flushing = run.catch(() => {});
  return run;
});

const listsOf = (source: Partial<StoreLists>): StoreLists => ({
  users: source.users ?? [],
  events: source.events ?? [],
  memos: source.memos ?? [],
  clients: source.clients ?? [],
  emailLogs: source.emailLogs ?? [],
  auditLogs: source.auditLogs ?? [],
});

function takeSnapshot(store: NonNullable<typeof loaded>): StoreSnapshot {
  return {
    // In front, where a reader finds it without parsing the rest.
    saveCount: store.saves,
    workspaceId: store.id,
    workspaceName: store.id === state.workspaceId ? state.workspaceName : store.name,
    lastAutoBackupDate: state.lastAutoBackupDate,
    pendingDeletes: state.pendingDeletes,
    ...listsOf(state),
  };
}

async function flush(): Promise<void> {
  const store = loaded;
  if (!store) return;
  if (Number(readLocal(countKeyOf(store.id))) > store.saves) await takeInOtherWindowsSave(store);
  if (store !== loaded) return;
  dirty = false;
  const tellOthers = announce;
  announce = false;
  store.saves++;
  store.known = idsOf(state);
  const snapshot = takeSnapshot(store);
  const toHost = hostBridge()
    ?.saveLocalDb?.(snapshot)
    .catch((error) => ({ ok: false as const, error: String(error) }));
  const [onDevice, host] = await Promise.all([saveOnDevice(store, snapshot), toHost]);
  if (host && !host.ok) {
    tellOnce(`이 PC의 저장 파일에 쓰지 못했습니다: ${host.error ?? '알 수 없는 오류'}`, 'error');
  }
  if (!onDevice && !host?.ok) {
    dirty = true;
    tellOnce(
      '저장 공간이 가득 차 변경 내용을 저장하지 못했습니다. 이 기기의 공간을 비운 뒤 다시 시도해 주세요.',
      'error',
    );
    throw new Error('변경 내용을 저장하지 못했습니다.');
  }
  if (tellOthers) localBroadcast?.postMessage({ type: 'STORE_UPDATED', workspaceId: store.id });
}

async function saveOnDevice(store: NonNullable<typeof loaded>, snapshot: StoreSnapshot): Promise<boolean> {
  const prefix = `${store.id}/`;
  const { light, media } = takeMediaOut(snapshot, prefix);
  const fresh = [...media].filter(([key]) => !store.mediaStored.has(key));
  let text: string;
  try {
    if (fresh.length) await putTexts('media', fresh);
    for (const [key] of fresh) store.mediaStored.add(key);
    text = JSON.stringify(light);
  } catch {
    // No large memory here (a private window, say): the small one takes what it can.
    text = JSON.stringify(snapshot);
  }
  return writeToSmallMemory(store, text) || (await writeToLargeMemory(store, text));
}

function writeToSmallMemory(store: NonNullable<typeof loaded>, text: string): boolean {
  const key = keyOf(store.id);
  while (!writeLocal(key, text)) {
    if (!dropOldestBrowserBackup()) {
      // An old copy left here would pass for the present one if the counts were lost.
      removeLocal(key);
      return false;
    }
    tellOnce(
      '저장 공간이 가득 차 가장 오래된 브라우저 백업을 정리했습니다. 데이터는 그대로 있습니다.',
      'info',
    );
  }
  writeLocal(countKeyOf(store.id), String(store.saves));
  removeLocal(lateKeyOf(store.id));
  return true;
}

async function writeToLargeMemory(store: NonNullable<typeof loaded>, text: string): Promise<boolean> {
  try {
    await putTexts('stores', [[keyOf(store.id), text]]);
  } catch {
    return false;
  }
  writeLocal(countKeyOf(store.id), String(store.saves));
  removeLocal(lateKeyOf(store.id));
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

// --- The last moment before the page goes ---

/** Rows changed since the last save, for a store that the small memory has no room for. */
const lateKeyOf = (workspaceId: string) => `zodaz_store_late_${workspaceId || 'default'}`;

function saveBeforeUnload() {
  const store = loaded;
  if (!dirty || !store) return;
  clearTimeout(timer);
  dirty = false;
  const before = store.known;
  store.saves++;
  const snapshot = takeSnapshot(store);
  void hostBridge()?.saveLocalDb?.(snapshot);
  localBroadcast?.postMessage({ type: 'STORE_UPDATED', workspaceId: store.id });
  // Only media that is safely stored may stand outside: nobody waits for a write any more.
  const { light } = takeMediaOut(snapshot, `${store.id}/`, (key) => !store.mediaStored.has(key));
  if (writeLocal(keyOf(store.id), JSON.stringify(light))) {
    writeLocal(countKeyOf(store.id), String(store.saves));
    return;
  }
  removeLocal(keyOf(store.id));
  const late: Record<string, unknown> = { ...light };
  for (const name of LISTS) {
    late[name] = (light[name] as Row[]).filter((row) => row._pendingSync || !before[name].has(row.id));
  }
  writeLocal(lateKeyOf(store.id), JSON.stringify(late));
}
globalThis.window?.addEventListener('pagehide', saveBeforeUnload);
globalThis.window?.addEventListener('beforeunload', saveBeforeUnload);

// --- Loading ---

const parseStore = (text: string | undefined): StoreSnapshot | undefined => {
  try {
    return text ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
};

async function readCopies(workspaceId: string) {
  const key = keyOf(workspaceId);
  const fromHost = hostBridge()?.loadLocalDb?.() as Promise<StoreSnapshot | null> | undefined;
  const onDevice =
    readLocalJson<StoreSnapshot>(key) ?? parseStore((await readLarge('stores', [key])).get(key));
  const late = readLocalJson<StoreSnapshot>(lateKeyOf(workspaceId));
  const fromFile = await fromHost;
  const host = fromFile && (!fromFile.workspaceId || fromFile.workspaceId === workspaceId) ? fromFile : null;
  const wanted = mediaKeysOf([onDevice, late]);
  const media = wanted.size ? await readLarge('media', wanted) : new Map<string, string>();
  return { stores: [putMediaBack(onDevice, media), host], late: putMediaBack(late, media) };
}

const readLarge = (shelf: 'stores' | 'media', keys: Iterable<string>) =>
  getTexts(shelf, keys).catch(() => new Map<string, string>());

/**
 * The later copy holds. After a power cut that is the host's file: the browser writes its small memory to
 * disk seconds late. Copies of a time when nobody counted saves are laid together.
 */
function latestOf({ stores, late }: Awaited<ReturnType<typeof readCopies>>): StoreSnapshot | undefined {
  const [newest, older] = stores
    .filter((copy) => copy != null)
    .sort((a, b) => (b.saveCount ?? 0) - (a.saveCount ?? 0));
  let result = newest;
  if (newest && older) {
    const deletedSince = older.saveCount ? idsOf(listsOf(older)) : undefined;
    result = { ...newest, ...combineStores(listsOf(newest), listsOf(older), deletedSince) };
  }
  if (!result || !late || (late.saveCount ?? 0) <= (result.saveCount ?? 0)) return result;
  const gone = new Set(late.pendingDeletes?.map((entry) => entry.id));
  const lists: Record<string, unknown> = combineStores(listsOf(result), listsOf(late)) as never;
  for (const name of LISTS) lists[name] = (lists[name] as Row[]).filter((row) => !gone.has(row.id));
  return { ...result, ...lists, pendingDeletes: late.pendingDeletes, saveCount: late.saveCount };
}

/**
 * Fills the lists of `state` for its workspace. When they are in memory already, another window's save is
 * taken in beside what was changed here.
 */
export const loadStoreLocally = command('loadStoreLocally', async (): Promise<void> => {
  const workspaceId = state.workspaceId;
  if (loaded?.id === workspaceId) return takeInOtherWindowsSave(loaded);
  const snapshot = latestOf(await readCopies(workspaceId));
  const mediaStored = new Set(await listKeys('media', `${workspaceId}/`).catch(() => []));
  // What was changed meanwhile still belongs to the workspace that is being left.
  while (loaded && dirty) await _flushSaveStoreLocallyNow();
  if (workspaceId !== state.workspaceId || loaded?.id === workspaceId) return;
  const lists = snapshot ? listsOf(snapshot) : getDefaultSeedData();
  if (!lists.users.length) lists.users = getDefaultSeedData().users;
  Object.assign(state, lists);
  if (snapshot) state.lastAutoBackupDate = snapshot.lastAutoBackupDate ?? '';
  state.pendingDeletes = snapshot?.pendingDeletes ?? [];
  loaded = {
    id: workspaceId,
    name: state.workspaceName,
    saves: Math.max(snapshot?.saveCount ?? 0, Number(readLocal(countKeyOf(workspaceId))) || 0),
    known: idsOf(lists),
    mediaStored,
  };
  void saveStoreLocally();
  setTimeout(forgetUnusedMedia, 60_000, loaded, [...mediaStored]);
});

async function takeInOtherWindowsSave(store: NonNullable<typeof loaded>): Promise<void> {
  const saved = latestOf(await readCopies(store.id));
  if (!saved || store !== loaded || (saved.saveCount ?? 0) <= store.saves) return;
  Object.assign(state, combineStores(listsOf(state), listsOf(saved), store.known));
  const deletes = [...(saved.pendingDeletes ?? []), ...state.pendingDeletes];
  state.pendingDeletes = [...new Map(deletes.map((entry) => [entry.id, entry])).values()];
  store.saves = saved.saveCount ?? store.saves;
  store.known = idsOf(listsOf(saved));
  bumpCalDataRev();
}

/** Pictures that were no row's any more when the page started make room. */
async function forgetUnusedMedia(store: NonNullable<typeof loaded>, storedAtStart: string[]) {
  if (store !== loaded) return;
  const { media } = takeMediaOut(takeSnapshot(store), `${store.id}/`);
  const unused = storedAtStart.filter((key) => !media.has(key));
  for (const key of unused) store.mediaStored.delete(key);
  if (unused.length) await deleteTexts('media', unused).catch(() => {});
}

/** Redraws when another window of this device has changed this workspace. */
export function listenToOtherWindows(): void {
  if (!localBroadcast) return;
  localBroadcast.onmessage = async ({ data }) => {
    if (data?.workspaceId && data.workspaceId !== state.workspaceId) return;
    await loadStoreLocally();
    callSupplied('renderAll');
  };
}
