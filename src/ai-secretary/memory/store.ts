/**
 * What the assistant remembers for the firm, as a value. Devices hold copies that are merged in any order, so a
 * merge must always end with the same facts: the later edit wins, and a deleted fact stays deleted.
 */

import { instant, now } from '../../core/values/dates';
import { isRecord } from '../../core/values/json';
import { plainText } from '../../core/values/text';

export const PRICES = '단가/견적';
export const MEMORY_CATEGORIES = [PRICES, '거래처', '일정/업무', '말투/규칙', '일반'];
export const DEFAULT_CATEGORY = '일반';
export const MAX_MEMORIES = 500;
const LONGEST_FACT = 280;
const TOMBSTONE_TTL_MS = 90 * 24 * 3_600_000;

export interface AiMemoryItem {
  id: string;
  category: string;
  fact: string;
  author: string;
  /** Missing in what earlier versions have stored. */
  authorId?: string;
  /** Told by an administrator: nobody else reads it. It never stands in a store. */
  isForAdmins?: true;
  createdAt: string;
  updatedAt: string;
}

export interface AiMemoryStore {
  version: 1;
  /** Of the last change; empty when there was none. */
  updatedAt: string;
  /** The newest first. */
  items: AiMemoryItem[];
  /** When which fact was deleted, by its id. */
  deletedIds: Record<string, string>;
}

export const newMemoryId = () => `mem_${Date.now()}_${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`;

/** Spaces and letter case don't make another fact. */
export const factKey = (fact: string) => fact.toLowerCase().replace(/[^가-힣a-z0-9]/g, '');
export const cleanFact = (fact: string) => fact.replace(/\s+/g, ' ').trim().slice(0, LONGEST_FACT);

function readItem(value: unknown): AiMemoryItem | undefined {
  if (!isRecord(value) || !plainText(value['fact'])) return undefined;
  const createdAt = plainText(value['createdAt']) || now();
  return {
    id: plainText(value['id']) || newMemoryId(),
    category: plainText(value['category']) || DEFAULT_CATEGORY,
    fact: plainText(value['fact']).slice(0, LONGEST_FACT),
    author: plainText(value['author']) || '관리자',
    ...(plainText(value['authorId']) && { authorId: plainText(value['authorId']) }),
    createdAt,
    updatedAt: plainText(value['updatedAt']) || plainText(value['createdAt']) || createdAt,
  };
}

const compareText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
/** Two facts of the same moment need an order too, or devices would drop different ones of 501. */
export const newestFirst = (a: AiMemoryItem, b: AiMemoryItem) =>
  instant(b.updatedAt) - instant(a.updatedAt) || compareText(a.id, b.id);

/** Any stored or received value as a store in its right form. */
export function normalizeStore(value: unknown): AiMemoryStore {
  const given = isRecord(value) ? value : {};
  const oldest = Date.now() - TOMBSTONE_TTL_MS;
  const deletedIds = Object.fromEntries(
    Object.entries(isRecord(given['deletedIds']) ? given['deletedIds'] : {})
      .map(([id, time]) => [id, String(time)] as const)
      .filter(([, time]) => !(Date.parse(time) < oldest)),
  );
  const items = Array.isArray(given['items']) ? given['items'] : [];
  return {
    version: 1,
    updatedAt: plainText(given['updatedAt']),
    items: items
      .map(readItem)
      .filter((item): item is AiMemoryItem => item !== undefined && !Object.hasOwn(deletedIds, item.id))
      .sort(newestFirst)
      .slice(0, MAX_MEMORIES),
    deletedIds,
  };
}

const later = (a = '', b = '') => (a > b ? a : b);

/** On equal times the cloud's copy wins. */
export function mergeStores(local: AiMemoryStore, cloud: AiMemoryStore): AiMemoryStore {
  const deletedIds = { ...local.deletedIds };
  for (const [id, time] of Object.entries(cloud.deletedIds)) deletedIds[id] = later(deletedIds[id], time);
  const items = new Map(local.items.map((item) => [item.id, item]));
  for (const item of cloud.items) {
    const own = items.get(item.id);
    if (!own || item.updatedAt >= own.updatedAt) items.set(item.id, item);
  }
  return normalizeStore({
    updatedAt: later(local.updatedAt, cloud.updatedAt) || now(),
    items: [...items.values()],
    deletedIds,
  });
}

/** Equal for two stores that hold the same, also before they are in their right form. */
export const signatureOf = ({ items, deletedIds }: { items?: unknown; deletedIds?: unknown }) =>
  JSON.stringify([
    Array.isArray(items) ? items.map((item) => [Object(item).id, Object(item).updatedAt]) : [],
    Object.keys(Object(deletedIds)).length,
  ]);
