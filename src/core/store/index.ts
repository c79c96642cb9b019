/**
 * The device's full copy of the workspace. The rows of `state` that have changed are saved a moment later,
 * and all are loaded again at the next start. Saves are numbered, so that a load can tell the later copy.
 */
import { workspaceEntered } from '../app-events';
import { command } from '../command';
import { announceAllRows } from '../data/derived';
import { bumpCalDataRev, renderAll } from '../data/redraw';
import { dropRowIndexes, rowsOf } from '../data/row-index';
import { withSoundLists } from '../data/row-shapes';
import { deleteTexts } from '../device/device-db';
import { isOutOfSpace } from '../device/local-storage';
import { isDesktop } from '../host';
import { getDefaultSeedData } from '../seed';
import { state } from '../state';
import { showNews, showToast } from '../toast';
import { SYNCED_TABLES, type SyncedTable } from '../types';
import { isFirmAtWork, untilFirmIsDone } from '../user/work-under-way';
import { forEachInSlices, whenIdle } from '../values/slices';
import { checkRow, hasChanges } from './changes';
import { hasHostFile, saveToHost } from './host-copy';
import { readStore } from './load';
import { mirrorLocally, removeUnloadRecords, saveLocally, writeUnloadRecord } from './local-copy';
import { listsOf } from './merge';
import { hasNewsInLocalStorage, takeInIndexedDb, takeInLocalStorage } from './other-windows';
import { writeRecords } from './records';
import { confirmWrites, headOf, isSaved, type Session, stageChanges } from './session';
import { keyOf } from './text';

const SAVE_DELAY = 550;
/** A stream of changes puts a save off no longer than this. */
const LONGEST_DELAY = 1500;

export const getLocalDbKey = command('getLocalDbKey', () => keyOf(state.workspaceId));

export const localBroadcast =
  typeof BroadcastChannel === 'function' ? new BroadcastChannel('zodaz_ai_sync') : null;
// In Node an open channel would keep the process alive.
(localBroadcast as { unref?: () => void } | null)?.unref?.();

export const broadcastSync = command('broadcastSync', (action = 'SYNC', targetId = '') => {
  localBroadcast?.postMessage({ type: 'data-updated', action, targetId });
});

let loaded: Session | undefined;

/** The workspace whose lists are in `state`: a new object each time that one is entered. */
export const currentSession = (): { readonly id: string } | undefined => loaded;

/**
 * For what takes a while: returns a test for whether the firm in which it was begun is still the open one. What comes for
 * another is dropped.
 */
export function watchFirm(): () => boolean {
  const present = loaded;
  return () => present === loaded;
}

// --- Asking for a save ---

/** Counters of requests, and of those that a finished save or search has covered. */
const saves = { asked: 0, done: 0 };
const searches = { asked: 0, done: 0 };
const hasOpenRequests = () => saves.done < saves.asked || searches.done < searches.asked;
let waitingSince = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

function saveInBackground(): void {
  // A failed save has shown its error already, and the next change saves again.
  if (hasOpenRequests()) saveChangesNow().catch((error) => console.error('[store]', error));
}

/** One save some time after the last call. */
export function scheduleSave(): void {
  saves.asked++;
  clearTimeout(timer);
  waitingSince ||= Date.now();
  const delay = Math.max(0, Math.min(SAVE_DELAY, waitingSince + LONGEST_DELAY - Date.now()));
  timer = setTimeout(() => {
    waitingSince = 0;
    whenIdle(saveInBackground);
  }, delay);
}

/** This row was changed, added or removed. */
export function markDirty(table: SyncedTable, id: string): void {
  if (!loaded) return;
  const isFirst = !loaded.tracker.dirty[table].size;
  loaded.tracker.dirty[table].add(id);
  if (isFirst) scheduleSave();
}

/** The list was replaced by one with other records or another order. */
export function markListReplaced(table: SyncedTable): void {
  loaded?.tracker.replaced.add(table);
  scheduleSave();
}

/**
 * Saves whatever was changed in `state`, records edited in place included. To find those it compares every
 * row, in the background: `core/rows.ts` is the cheap way. With `immediate` the promise waits for the save.
 */
export const saveStoreLocally = command('saveStoreLocally', (immediate = false): Promise<void> => {
  bumpCalDataRev();
  if (immediate) return _flushSaveStoreLocallyNow();
  askForSearch();
  return Promise.resolve();
});

export const _flushSaveStoreLocallyNow = command('_flushSaveStoreLocallyNow', (): Promise<void> => {
  askForSearch();
  return saveChangesNow();
});

function askForSearch(): void {
  dropRowIndexes();
  searches.asked++;
  for (const table of SYNCED_TABLES) markListReplaced(table);
}

let queue: Promise<unknown> = Promise.resolve();

/** Saves and catch-ups run one at a time, in the order of the calls. */
function enqueue(step: () => Promise<void>): Promise<void> {
  const run = queue.then(step);
  // The caller of `step` gets the error; the queue goes on.
  queue = run.catch(() => {});
  return run;
}

/** Saves the rows that are known to have changed. Rejects when no place of storage took them. */
export const saveChangesNow = command('saveChangesNow', () => enqueue(flush));

// --- Saving ---

/** While a failed save repeats by itself, its error isn't shown again. */
let isQuiet = false;

function fail(message: string): never {
  if (!isQuiet) showToast(message, 'error');
  throw new Error(message);
}

async function flush(): Promise<void> {
  const session = loaded;
  if (!session)
    return fail('이 기기의 데이터를 읽지 못해 저장할 수 없습니다. 프로그램을 다시 시작해 주세요.');
  const { asked } = searches;
  for (const table of searches.done < asked ? SYNCED_TABLES : []) {
    await forEachInSlices([...rowsOf(table)], (row) => checkRow(session.tracker, table, row));
  }
  searches.done = Math.max(searches.done, asked);
  if (hasNewsInLocalStorage(session)) await catchUp(session);
  while (session === loaded && !(await save(session)));
}

let hasWarned = false;

let isDiskFull = false;

function noteFailure(error: unknown): undefined {
  isDiskFull = isOutOfSpace(error);
  return warnOfIndexedDb(error);
}

function warnOfIndexedDb(error: unknown): undefined {
  if (!hasWarned && globalThis.indexedDB) console.warn('[store] IndexedDB:', error);
  hasWarned = true;
}

async function catchUp(session: Session): Promise<void> {
  const isCurrent = () => session === loaded;
  await takeInIndexedDb(session, isCurrent).catch(warnOfIndexedDb);
  await takeInLocalStorage(session, isCurrent);
}

/** False when it has to be repeated: another window has saved meanwhile, or the host needs the whole store. */
async function save(session: Session): Promise<boolean> {
  const { asked } = saves;
  stageChanges(session);
  const { indexedDb, host } = session;
  const unloadRecords = new Map(session.unloadRecords);
  const isHostBehind = isDesktop() && (host.saveCount === undefined || host.backlog.size > 0);
  if (isSaved(session) && !isHostBehind && !unloadRecords.size) {
    saves.done = asked;
    return true;
  }
  const head = headOf(session, ++session.saveCount);
  const [writes, unsaved] = [[...indexedDb.backlog.values()], [...session.unsaved.values()]];
  const toHost = saveToHost(session, head);
  let isInIndexedDb = await writeRecords(head, indexedDb.saveCount, writes, indexedDb.media).catch(
    noteFailure,
  );
  if (isInIndexedDb === false) {
    await toHost;
    const hasCaughtUp = await takeInIndexedDb(session, () => session === loaded).then(
      () => true,
      warnOfIndexedDb,
    );
    if (hasCaughtUp) return false;
    isInIndexedDb = undefined;
  }
  if (isInIndexedDb) {
    indexedDb.saveCount = head.saveCount!;
    confirmWrites(indexedDb.backlog, writes);
    mirrorLocally(session, head);
  }
  const isInBrowser =
    isInIndexedDb ||
    (saveLocally(session, head) && (!(hasHostFile() || isDiskFull) || (await toHost) === 'saved'));
  if (isInBrowser) {
    session.savedHead = head;
    confirmWrites(session.unsaved, unsaved);
    removeUnloadRecords(session, unloadRecords);
    localBroadcast?.postMessage({ type: 'STORE_UPDATED', workspaceId: session.id });
  }
  const inHost = await toHost;
  if (inHost === 'outdated') return false;
  if (!isInBrowser && inHost === 'failed') {
    scheduleRetry();
    return fail(
      '저장 공간이 가득 차 변경 내용을 저장하지 못했습니다. 이 기기의 공간을 비운 뒤 다시 시도해 주세요.',
    );
  }
  clearTimeout(retry);
  saves.done = asked;
  return true;
}

async function saveQuietly(): Promise<void> {
  isQuiet = true;
  try {
    await flush();
    showNews('storage', '💾 저장 공간이 확보되어 밀린 변경 내용을 모두 저장했습니다.', 'success');
  } catch {
    // The failed save has asked for the next try.
  } finally {
    isQuiet = false;
  }
}

const RETRY_DELAY = 20_000;
let retry: ReturnType<typeof setTimeout> | undefined;

/** Saves again until the disk has room, so that nothing typed is lost. */
function scheduleRetry(): void {
  clearTimeout(retry);
  retry = setTimeout(() => void enqueue(saveQuietly), RETRY_DELAY);
}

/** The page is unloading, so only synchronous writes will finish: localStorage and a message to the host. */
function saveBeforeUnload(): void {
  const session = loaded;
  if (!session || !hasOpenRequests()) return;
  for (const table of searches.done < searches.asked ? SYNCED_TABLES : []) {
    for (const row of rowsOf(table)) checkRow(session.tracker, table, row);
  }
  searches.done = searches.asked;
  stageChanges(session);
  if (isSaved(session)) return;
  const head = headOf(session, ++session.saveCount);
  writeUnloadRecord(session, head);
  void saveToHost(session, head);
  localBroadcast?.postMessage({ type: 'STORE_UPDATED', workspaceId: session.id });
}
globalThis.window?.addEventListener('pagehide', saveBeforeUnload);
// A phone may end a page in the background without an unload event, so changes are saved when it is hidden.
globalThis.document?.addEventListener('visibilitychange', () => {
  if (document.hidden) saveBeforeUnload();
});

// --- Loading ---

/**
 * Fills the lists of `state` for its workspace. When they are in memory already, what other windows have saved
 * is merged with what was changed here.
 */
export const loadStoreLocally = command('loadStoreLocally', () => openStore(state.workspaceId));

/**
 * Makes a workspace the one in `state`. Its code, its rows and what `enter` sets change in one moment: what arrives or is
 * written while the disk is read finds the former one whole.
 */
export async function openStore(workspaceId: string, enter = () => {}): Promise<void> {
  const present = loaded;
  if (present?.id === workspaceId) {
    enter();
    await enqueue(() => catchUp(present));
    if (hasChanges(present.tracker)) scheduleSave();
    return;
  }
  const { store, session } = await readStore(workspaceId);
  // What was changed meanwhile still belongs to the workspace that is being left.
  await queue;
  while (loaded && (hasOpenRequests() || isFirmAtWork())) {
    await untilFirmIsDone();
    await saveChangesNow();
  }
  // The host's file will hold the next workspace.
  if (loaded && !isSaved(loaded)) throw new Error('변경 내용을 저장하지 못했습니다.');
  if (loaded?.id === workspaceId) return;
  const isSwitch = loaded !== undefined;
  enter();
  state.workspaceId = workspaceId;
  state.workspaceName ||= store?.workspaceName || '내 달력';
  session.name = state.workspaceName;
  const lists = store ? withSoundLists(listsOf(store)) : getDefaultSeedData();
  if (!lists.users.length) lists.users = getDefaultSeedData().users;
  Object.assign(state, lists);
  if (store) state.lastAutoBackupDate = store.lastAutoBackupDate ?? '';
  state.pendingDeletes = [...(store?.pendingDeletes ?? [])];
  loaded = session;
  scheduleSave();
  announceAllRows();
  if (isSwitch) workspaceEntered.emit();
  setTimeout(dropUnusedMedia, 60_000, session, [...session.indexedDb.media]);
}

/** Pictures that belonged to no row any more when the page started make room. */
async function dropUnusedMedia(session: Session, storedAtStart: readonly string[]) {
  if (session !== loaded || !storedAtStart.length) return;
  stageChanges(session);
  // Unsaved rows still have their old version in storage, which may use these pictures.
  if (session.indexedDb.backlog.size) return;
  const entries = SYNCED_TABLES.flatMap((table) => [...session.tracker.entries[table].values()]);
  const used = new Set(entries.flatMap(({ mediaKeys }) => mediaKeys));
  const unused = storedAtStart.filter((key) => !used.has(key));
  for (const key of unused) session.indexedDb.media.delete(key);
  if (unused.length) await deleteTexts('media', unused).catch(warnOfIndexedDb);
}

/** Redraws when another window of this device has changed this workspace. */
export function listenToOtherWindows(): void {
  if (!localBroadcast) return;
  localBroadcast.onmessage = async ({ data }) => {
    if (data?.workspaceId && data.workspaceId !== state.workspaceId) return;
    await loadStoreLocally();
    renderAll();
  };
  // What they have saved since this one read the store.
  whenIdle(() => void loadStoreLocally());
}
