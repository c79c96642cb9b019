/**
 * The assistant's memory of this workspace: a copy on the device, and a row of the memo table that carries it to the
 * others. Both are read afresh each time.
 */

import { onPartyRenamed, partyRenamed, replaceName } from '../../books/party/rename';
import { cloudReloaded, rowsChanged } from '../../core/app-events';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { saveSettingsRow } from '../../core/data/settings-row';
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { emitter } from '../../core/emitter';
import { state } from '../../core/state';
import { isAdminsDevice } from '../../core/sync/transfer/owner';
import type { Memo } from '../../core/types';
import { instant, now } from '../../core/values/dates';
import { sharedId, uuid, uuidFromText } from '../../core/values/ids';
import { isRecord, parseJson } from '../../core/values/json';
import { searchWords } from '../../core/values/text';
import { findAmounts } from '../../korean/money/amounts';
import { canAccessFinanceForAi } from '../money/rights';
import { adminFacts, isAdmin, removeAdminFact, saveAdminFacts } from './administrators';
import { memoryPromptBlock } from './prompt';
import {
  type AiMemoryItem,
  type AiMemoryStore,
  cleanFact,
  DEFAULT_CATEGORY,
  factKey,
  MAX_MEMORIES,
  mergeStores,
  newestFirst,
  newMemoryId,
  normalizeStore,
  PRICES,
  signatureOf,
} from './store';

const SCOPE = 'ai_memory';
const TITLE = '__AI_SECRETARY_MEMORY__';

/** Facts were saved, changed, deleted or received. */
export const memoryChanged = emitter();

/** The user wants to see the drawer's memory panel. */
export const memoryPanelRequested = emitter();

const workspaceName = () => state.workspaceId.trim() || 'tekvo_default';
const storageKey = (): StoredKey => `ai_sec_memories_v1_${workspaceName()}`;
const memoryMemoId = () =>
  uuidFromText(`${workspaceName()}::ai_secretary_memory_v1`, [
    { start: 0x811c9dc5, offset: 0, factor: 0x01000193 },
    { start: 0x243f6a88, offset: 37, factor: 0x85ebca77 },
    { start: 0x85a308d3, offset: 79, factor: 0xc2b2ae3d },
    { start: 0x13198a2e, offset: 131, factor: 0x27d4eb2f },
  ]);

const isMemoryMemo = (memo: Memo) =>
  memo.scope === SCOPE || memo.title === TITLE || memo.id === memoryMemoId();

const readLocalStore = () => normalizeStore(readLocalJson(storageKey()));
const writeLocalStore = (store: AiMemoryStore) => void writeLocal(storageKey(), JSON.stringify(store));

/** The row's own content: two changes that were combined may have left a deleted fact in it. */
function readCloudStore(): Record<string, unknown> | undefined {
  const memos = state.memos
    .filter((memo) => !memo.is_deleted && memo.content && isMemoryMemo(memo))
    .sort((a, b) => instant(b.updated_at || b.created_at) - instant(a.updated_at || a.created_at));
  for (const memo of memos) {
    const stored = parseJson(memo.content);
    if (isRecord(stored)) return stored;
  }
  return undefined;
}

function currentStore(): AiMemoryStore {
  const cloud = readCloudStore();
  return cloud ? mergeStores(readLocalStore(), normalizeStore(cloud)) : readLocalStore();
}

function pushStore(store: AiMemoryStore): void {
  const updatedAt = store.updatedAt || now();
  void saveSettingsRow({
    id: memoryMemoId(),
    scope: SCOPE,
    title: TITLE,
    content: JSON.stringify({ ...store, updatedAt }),
    color: '#e9d5ff',
  });
}

function keep(changed: AiMemoryStore): void {
  const store = normalizeStore({ ...changed, updatedAt: now() });
  writeLocalStore(store);
  pushStore(store);
  memoryChanged.emit();
}

const withoutItems = (store: AiMemoryStore, gone: readonly AiMemoryItem[]): AiMemoryStore => ({
  ...store,
  items: store.items.filter((item) => !gone.some(({ id }) => id === item.id)),
  deletedIds: { ...store.deletedIds, ...Object.fromEntries(gone.map(({ id }) => [id, now()])) },
});

/**
 * Earlier versions keep what an administrator tells with all other facts, and whose it is by name alone. Somebody who isn't
 * known any more may have been one.
 */
const isLeftByAdmin = ({ author, authorId }: AiMemoryItem) =>
  !authorId && !state.users.some(({ name, role }) => name === author && role !== 'admin');

/** They leave the other devices with that. */
function takeToAdmins(): void {
  const store = currentStore();
  const told = isAdmin() && isAdminsDevice() ? store.items.filter(isLeftByAdmin) : [];
  if (!told.length) return;
  const facts = told.map((item) => ({ ...item, id: sharedId(`${workspaceName()}::${item.id}`) }));
  saveAdminFacts(facts.filter(({ id }) => !findRow('cal_memos', id)));
  keep(withoutItems(store, told));
}

/** Brings both copies together, and sends what the workspace doesn't have yet. */
export const syncAiSecretaryMemoriesWithCloud = command('syncAiSecretaryMemoriesWithCloud', (): void => {
  const local = readLocalStore();
  const cloud = readCloudStore();
  if (cloud) {
    const merged = mergeStores(local, normalizeStore(cloud));
    writeLocalStore(merged);
    if (signatureOf(merged) !== signatureOf(cloud)) pushStore(merged);
  } else if (local.items.length) pushStore(local);
  takeToAdmins();
  memoryChanged.emit();
});

/** Facts that another device has changed arrive as a memo, and those of a backup with the reload that follows it. */
export function followMemoryOfOthers(): void {
  cloudReloaded.on(() => syncAiSecretaryMemoriesWithCloud());
  rowsChanged.on(({ table, ids, source }) => {
    if (table !== 'cal_memos' || source !== 'remote' || !ids) return;
    const changed = new Set(ids);
    if (state.memos.some((memo) => memo.scope === SCOPE && changed.has(memo.id)))
      syncAiSecretaryMemoriesWithCloud();
  });
}

/** What is remembered of a party is for the one who is called otherwise now. Each device sees to its user's own facts. */
function renameInFacts(former: string, name: string): void {
  const store = currentStore();
  const items = store.items.map((item) => {
    const fact = isOwn(item) || isAdmin() ? replaceName(item.fact, former, name) : item.fact;
    // Later than the fact with the former name, which a backup may bring back.
    const updatedAt = new Date(Math.max(Date.now(), instant(item.updatedAt) + 1)).toISOString();
    return fact === item.fact ? item : { ...item, fact, updatedAt };
  });
  if (items.some((item, at) => item !== store.items[at])) keep({ ...store, items });
}

export function followRenamedParties(): void {
  partyRenamed.on(({ former, name }) => renameInFacts(former, name));
  onPartyRenamed(renameInFacts);
}

interface FactToSave {
  fact: string;
  category?: string;
  /** The fact that this one replaces. */
  replaceId?: string;
}

export interface SavedMemory extends AiMemoryItem {
  /** The fact as it was, when an existing one was changed. */
  before?: AiMemoryItem;
  isUpdate?: boolean;
}

export const NO_PRICE_RIGHT = '🔒 단가·금액에 관한 기억은 대표/관리자만 저장할 수 있습니다.';

/** What such a fact says is the firm's price for every model. */
export const isAboutPrices = (fact: string) =>
  findAmounts(fact).length > 0 || /단가|원가|마진|할인율|부가세/.test(fact);

/** What this person has access to, the newest first. */
const knownFacts = (): readonly AiMemoryItem[] => {
  const { items } = currentStore();
  if (isAdmin()) return [...adminFacts(), ...items].sort(newestFirst);
  return items.filter((item) => !isLeftByAdmin(item));
};

const isOwn = ({ author, authorId }: AiMemoryItem) =>
  authorId ? authorId === state.currentUser?.id : author === state.currentUser?.name;

/** Each changes and deletes what is his own, an administrator all. */
export const mayChangeFact = (item: AiMemoryItem) => isOwn(item) || (isAdmin() && canAccessFinanceForAi());

const findOwn = (id: string) => knownFacts().find((item) => item.id === id && mayChangeFact(item));

function write(item: AiMemoryItem): void {
  if (item.isForAdmins) {
    saveAdminFacts([item]);
    return;
  }
  const store = currentStore();
  const others = store.items.filter(({ id }) => id !== item.id);
  keep({ ...store, items: [item, ...others].slice(0, MAX_MEMORIES) });
}

/** Nothing for an empty fact, nor for one about prices from somebody who may not see any. */
function save({ fact: said, category }: FactToSave, before: AiMemoryItem | undefined): SavedMemory | null {
  const fact = cleanFact(said);
  if (!fact || (isAboutPrices(fact + (before?.fact ?? '')) && !canAccessFinanceForAi())) return null;
  const time = now();
  const { id = '', name = '관리자' } = state.currentUser ?? {};
  const saved: AiMemoryItem = {
    ...(before ?? {
      ...{ id: isAdmin() ? uuid() : newMemoryId(), author: name, authorId: id, createdAt: time },
      ...(isAdmin() && { isForAdmins: true }),
    }),
    ...{ category: category?.trim() || DEFAULT_CATEGORY, fact, updatedAt: time },
  };
  write(saved);
  return before ? { ...saved, before, isUpdate: true } : saved;
}

/** What an administrator tells replaces nothing that everybody reads: they would read it, too. */
function addOrUpdate(told: FactToSave): SavedMemory | null {
  const own = knownFacts().filter((item) => mayChangeFact(item) && Boolean(item.isForAdmins) === isAdmin());
  const isSame = ({ fact }: AiMemoryItem) => factKey(fact) === factKey(told.fact);
  return save(told, own.find(({ id }) => id === told.replaceId) ?? own.find(isSame));
}

/** Another text for a fact in the list, for those who read it there. */
function correct(id: string, corrected: FactToSave): SavedMemory | null {
  const before = findOwn(id);
  return before ? save(corrected, before) : null;
}

function remove(id: string): AiMemoryItem | null {
  const removed = findOwn(id.trim());
  if (!removed) return null;
  if (removed.isForAdmins) removeAdminFact(removed.id);
  else keep(withoutItems(currentStore(), [removed]));
  return removed;
}

function removeByKeyword(said: string): AiMemoryItem | null {
  const keyword = said.trim().toLowerCase();
  if (!keyword) return null;
  const tokens = searchWords(keyword);
  const scoreOf = ({ fact, category }: AiMemoryItem) => {
    const text = `${fact} ${category}`.toLowerCase();
    return (text.includes(keyword) ? 100 : 0) + 25 * tokens.filter((token) => text.includes(token)).length;
  };
  const scored = tellableFacts()
    .filter(mayChangeFact)
    .map((item) => ({ item, score: scoreOf(item) }));
  const best = Math.max(0, ...scored.map(({ score }) => score));
  return best ? remove(scored.find(({ score }) => score === best)!.item.id) : null;
}

/** Undoes a save: a new fact goes, a changed one is as it was. */
function undoSave({ id, before }: Pick<SavedMemory, 'id' | 'before'>): boolean {
  if (!before) return remove(id) !== null;
  if (!findOwn(id)) return false;
  write({ ...before, updatedAt: now() });
  return true;
}

/** A fact about prices is for those who may see prices. What somebody has saved stays visible to them. */
function tellableFacts(): readonly AiMemoryItem[] {
  const known = knownFacts();
  if (canAccessFinanceForAi()) return known;
  const name = state.currentUser?.name;
  return known.filter(
    (item) =>
      !(item.isForAdmins || isLeftByAdmin(item) || isAboutPrices(item.fact)) &&
      (item.category !== PRICES || item.author === name),
  );
}

/** Who reads a fact, and whose assistant uses it. */
export function readersOf(item: AiMemoryItem): string {
  if (item.isForAdmins) return '🔒 대표/관리자만 봅니다';
  // The firm takes nothing from him.
  if (isOwn(item) && state.currentUser?.role === 'viewer') return '📱 이 기기에서만 씁니다';
  return isAboutPrices(item.fact) || item.category === PRICES
    ? '💰 매출·견적을 보는 직원만 봅니다'
    : '👥 직원 모두가 봅니다';
}

export const aiSecretaryMemory = {
  getAll: tellableFacts,
  addOrUpdate,
  correct,
  remove,
  removeByKeyword,
  undoSave,
  /** The facts for a model that answers this text; empty when there are none. */
  formatForPrompt: (userText = '') => memoryPromptBlock(tellableFacts(), userText),
};
Object.assign(globalThis, { aiSecretaryMemory });
