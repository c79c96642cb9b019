/**
 * The device's full copy of the workspace: `state` is saved some time after each change, and filled again at
 * the next start. Every save counts up, so that a load can tell the later copy.
 */

import { command } from '../command';
import { announceAllRows } from '../derived';
import { deleteTexts, listKeys, putTexts, putVersion } from '../device-db';
import { hostBridge } from '../host';
import { readLocal, removeLocal, writeLocal } from '../local-storage';
import { bumpCalDataRev, renderAll } from '../redraw';
import { getDefaultSeedData } from '../seed';
import { state } from '../state';
import { showToast } from '../toast';
import type { Row } from '../types';
import { keyOf, largeOnlyKeyOf, lateKeyOf, listsOf, readStore, writeSmall } from './copies';
import { changedAt, combineStores, idsOf, type KnownIds, LISTS } from './merge';
import { saveCountOf, textsOf } from './text';

const SAVE_DELAY = 550;
/** A stream of changes puts a save off no longer than this. */
const LONGEST_DELAY = 1500;
const IDLE_LIMIT = 1200;

export const getLocalDbKey = command('getLocalDbKey', () => keyOf(state.workspaceId));

export const localBroadcast =
  typeof BroadcastChannel === 'function' ? new BroadcastChannel('zodaz_ai_sync') : null;
// In Node an open channel would keep the process alive.
(localBroadcast as { unref?: () => void } | null)?.unref?.();

export const broadcastSync = command('broadcastSync', (action = 'SYNC', targetId = '') => {
  localBroadcast?.postMessage({ type: 'data-updated', action, targetId });
});

interface Stay {
  readonly id: string;
  readonly name: string;
  /** The count of the last save that the lists of `state` hold, of this window or another one. */
  saves: number;
  /** The rows that it had. */
  known: KnownIds;
  savedAt: number;
  /** Pictures and files that the large memory holds, and those that the last save needed. */
  mediaStored: Set<string>;
  mediaUsed?: ReadonlyMap<string, string>;
  /** Where the last save went. */
  isInLarge: boolean;
  isInBrowser: boolean;
}

/**
 * The workspace whose lists are in `state`. While a switch is on its way, `state.workspaceId` already names
 * the next one: a save goes by this, so that one firm's rows never land under another's code.
 */
let loaded: Stay | undefined;

/** The workspace whose lists are in `state`; an object of its own for each stay in one. */
export const currentStay = (): { readonly id: string } | undefined => loaded;

/** How often a save was asked for: what comes while one is being written is not in it. */
let asked = 0;
let saved = 0;
let waitingSince = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
/** Whether the next save has something to tell the other windows of this device. */
let announce = false;
let flushing: Promise<void> = Promise.resolve();

const whenIdle = (run: () => void) =>
  typeof requestIdleCallback === 'function'
    ? requestIdleCallback(run, { timeout: IDLE_LIMIT })
    : setTimeout(run, 0);

/** Asks for a save: one write some time after the last call. With `immediate` the promise waits for it. */
export const saveStoreLocally = command('saveStoreLocally', (immediate = false): Promise<void> => {
  bumpCalDataRev();
  asked++;
  announce = true;
  clearTimeout(timer);
  if (immediate) return _flushSaveStoreLocallyNow();
  waitingSince ||= Date.now();
  const delay = Math.max(0, Math.min(SAVE_DELAY, waitingSince + LONGEST_DELAY - Date.now()));
  timer = setTimeout(() => {
    waitingSince = 0;
    whenIdle(() => {
      // A save that failed has told the user, and the next change tries again.
      if (saved < asked) _flushSaveStoreLocallyNow().catch((error) => console.error('[store]', error));
    });
  }, delay);
  return Promise.resolve();
});

/** One write at a time, in the order of the calls. */
export const _flushSaveStoreLocallyNow = command('_flushSaveStoreLocallyNow', (): Promise<void> => {
  const run = flushing.then(flush);
  flushing = run.catch(() => {});
  return run;
});

// --- Saving ---

/** The count stands in front, where a reader finds it without parsing the rest. */
const headOf = (stay: Stay, saveCount: number) => ({
  saveCount,
  workspaceId: stay.id,
  workspaceName: stay.id === state.workspaceId ? state.workspaceName : stay.name,
  lastAutoBackupDate: state.lastAutoBackupDate,
  pendingDeletes: state.pendingDeletes,
});

function fail(message: string): never {
  showToast(message, 'error');
  throw new Error(message);
}

async function flush(): Promise<void> {
  const stay = loaded;
  if (!stay) return fail('이 기기의 데이터를 읽지 못해 저장할 수 없습니다. 프로그램을 다시 시작해 주세요.');
  // A window that was closed leaves its last changes in the small memory alone.
  if (saveCountOf(readLocal(keyOf(stay.id))) > stay.saves) await takeInOtherWindowsSave(stay);
  while (stay === loaded && !(await save(stay)));
}

/** False when another window has saved meanwhile: its rows are in `state` now and have to go along. */
async function save(stay: Stay): Promise<boolean> {
  const upTo = asked;
  const savedAt = Date.now();
  const saveCount = stay.saves + 1;
  const known = idsOf(state);
  const { whole, light, media } = textsOf(headOf(stay, saveCount), listsOf(state), `${stay.id}/`);
  const toHost = saveToHost(whole);
  const last = await saveInLarge(stay, saveCount, light, media);
  if (last !== undefined && last >= saveCount) {
    await takeInOtherWindowsSave(stay);
    stay.saves = Math.max(stay.saves, last);
    return false;
  }
  // Without a large memory (in a private window, say) the small one takes what it can.
  const isInLarge = last !== undefined;
  const isInSmall = saveInSmall(stay, saveCount, isInLarge ? light : whole);
  if (!isInLarge && !isInSmall && !(await toHost)) {
    return fail(
      '저장 공간이 가득 차 변경 내용을 저장하지 못했습니다. 이 기기의 공간을 비운 뒤 다시 시도해 주세요.',
    );
  }
  // Only now that there is a newer copy may an old one go.
  if (isInSmall) removeLocal(largeOnlyKeyOf(stay.id));
  else leaveToLarge(stay);
  removeLocal(lateKeyOf(stay.id));
  saved = Math.max(saved, upTo);
  Object.assign(stay, { isInLarge, isInBrowser: isInLarge || isInSmall, mediaUsed: media });
  if (saveCount > stay.saves) Object.assign(stay, { saves: saveCount, known, savedAt });
  await toHost;
  if (announce) localBroadcast?.postMessage({ type: 'STORE_UPDATED', workspaceId: stay.id });
  announce = false;
  return true;
}

function leaveToLarge(stay: Stay): void {
  removeLocal(keyOf(stay.id));
  writeLocal(largeOnlyKeyOf(stay.id), '1');
}

let hostProblem = '';

/** True when the host has written its file. */
async function saveToHost(text: string): Promise<boolean> {
  const save = hostBridge()?.saveLocalDb;
  if (!save) return false;
  const reply = await save(text).catch((error) => ({ ok: false as const, error: String(error) }));
  const problem = reply.ok ? '' : reply.error || '알 수 없는 오류';
  if (problem && problem !== hostProblem) {
    showToast(`이 PC의 저장 파일에 쓰지 못했습니다: ${problem}`, 'error');
  }
  hostProblem = problem;
  return reply.ok;
}

/** Gives the count of the save that it found there; nothing when the large memory refuses. */
async function saveInLarge(
  stay: Stay,
  saveCount: number,
  text: string,
  media: ReadonlyMap<string, string>,
): Promise<number | undefined> {
  try {
    const fresh = [...media].filter(([key]) => !stay.mediaStored.has(key));
    if (fresh.length) await putTexts('media', fresh);
    for (const [key] of fresh) stay.mediaStored.add(key);
    return await putVersion(keyOf(stay.id), saveCount, text);
  } catch {
    return undefined;
  }
}

function saveInSmall(stay: Stay, saveCount: number, text: string): boolean {
  const key = keyOf(stay.id);
  // The page may have been about to go meanwhile, and have left a later one.
  if (saveCountOf(readLocal(key)) > saveCount) return true;
  return writeSmall(key, text);
}

// --- The last moment before the page goes ---

/** What `asked` was when the device last had everything, in whatever place. */
let leftWith = 0;

/** Nobody waits for a write any more: only the small memory and a message to the host are quick enough. */
function saveAtOnce(): void {
  const stay = loaded;
  if (!stay || saved === asked || leftWith === asked) return;
  leftWith = asked;
  // Later than the save that may be under way.
  const head = headOf(stay, stay.saves + 2);
  const isNotStored = (key: string) => !stay.mediaStored.has(key);
  const { whole, light } = textsOf(head, listsOf(state), `${stay.id}/`, isNotStored);
  void saveToHost(whole);
  localBroadcast?.postMessage({ type: 'STORE_UPDATED', workspaceId: stay.id });
  if (writeLocal(keyOf(stay.id), light)) return;
  if (stay.isInLarge) leaveToLarge(stay);
  const changed = listsOf({});
  for (const name of LISTS) {
    const isChanged = (row: Row) =>
      row._pendingSync || !stay.known[name].has(row.id) || changedAt(row) > stay.savedAt;
    changed[name] = (state[name] as Row[]).filter(isChanged) as never;
  }
  writeSmall(lateKeyOf(stay.id), textsOf(head, changed, `${stay.id}/`, isNotStored).light);
}
globalThis.window?.addEventListener('pagehide', saveAtOnce);
// A phone ends a page in the background without a word.
globalThis.document?.addEventListener('visibilitychange', () => {
  if (document.hidden) saveAtOnce();
});

// --- Loading ---

/**
 * Fills the lists of `state` for its workspace. When they are in memory already, another window's save is
 * taken in beside what was changed here.
 */
export const loadStoreLocally = command('loadStoreLocally', async (): Promise<void> => {
  const workspaceId = state.workspaceId;
  if (loaded?.id === workspaceId) return takeInOtherWindowsSave(loaded);
  const [store, mediaStored] = await Promise.all([
    readStore(workspaceId),
    listKeys('media', `${workspaceId}/`).catch(() => []),
  ]);
  // What was changed meanwhile still belongs to the workspace that is being left.
  while (loaded && saved < asked) await _flushSaveStoreLocallyNow();
  // The host's file will hold the next workspace.
  if (loaded && !loaded.isInBrowser) throw new Error('변경 내용을 저장하지 못했습니다.');
  if (workspaceId !== state.workspaceId || loaded?.id === workspaceId) return;
  const lists = store ? listsOf(store) : getDefaultSeedData();
  if (!lists.users.length) lists.users = getDefaultSeedData().users;
  Object.assign(state, lists);
  if (store) state.lastAutoBackupDate = store.lastAutoBackupDate ?? '';
  state.pendingDeletes = store?.pendingDeletes ?? [];
  loaded = {
    id: workspaceId,
    name: state.workspaceName,
    saves: store?.saveCount ?? 0,
    known: idsOf(lists),
    savedAt: Date.now(),
    mediaStored: new Set(mediaStored),
    isInLarge: false,
    isInBrowser: false,
  };
  void saveStoreLocally();
  // What has just been read is on the device already.
  if (store) leftWith = asked;
  announceAllRows();
  setTimeout(forgetUnusedMedia, 60_000, loaded, mediaStored);
});

async function takeInOtherWindowsSave(stay: Stay): Promise<void> {
  const other = await readStore(stay.id);
  if (!other || stay !== loaded || (other.saveCount ?? 0) <= stay.saves) return;
  const lists = listsOf(other);
  Object.assign(state, combineStores(listsOf(state), lists, stay.known));
  const deletes = [...(other.pendingDeletes ?? []), ...state.pendingDeletes];
  state.pendingDeletes = [...new Map(deletes.map((entry) => [entry.id, entry])).values()];
  stay.saves = other.saveCount ?? stay.saves;
  stay.known = idsOf(lists);
  announceAllRows();
}

/** Pictures that were no row's any more when the page started make room. */
async function forgetUnusedMedia(stay: Stay, storedAtStart: readonly string[]) {
  const used = stay.mediaUsed;
  if (stay !== loaded || !used) return;
  const unused = storedAtStart.filter((key) => !used.has(key));
  for (const key of unused) stay.mediaStored.delete(key);
  if (unused.length) await deleteTexts('media', unused).catch(() => {});
}

/** Redraws when another window of this device has changed this workspace. */
export function listenToOtherWindows(): void {
  if (!localBroadcast) return;
  localBroadcast.onmessage = async ({ data }) => {
    if (data?.workspaceId && data.workspaceId !== state.workspaceId) return;
    await loadStoreLocally();
    renderAll();
  };
}
