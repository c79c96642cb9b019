/** Which Gemini models needn't be asked now, for whoever asks one. Google counts a day in Pacific time. */
import { readLocalJson, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';

interface Refusals {
  count429: number;
  /** The model is left alone until this moment. */
  until: number;
}
/** By model name, for all keys. */
type AiModelQuotaMap = Record<string, Refusals | undefined>;

const PARKED_MS = 2 * 60_000;
const DAY_MS = 24 * 3_600_000;

export const getPtQuotaDay = (at = new Date()) =>
  at.toLocaleDateString('en-CA', { timeZone: 'America/Los_Angeles' });

const storageKey = (): StoredKey => `ai_sec_quota_state_${getPtQuotaDay()}`;
/** For a device whose localStorage is full or switched off. */
let inMemory: { key: string; map: AiModelQuotaMap } | undefined;

function quotaMap(): AiModelQuotaMap {
  const key = storageKey();
  return inMemory?.key === key ? inMemory.map : Object(readLocalJson<AiModelQuotaMap>(key));
}

/** A model that is missing or has used up its day is left alone that long, and one that is busy for a moment. */
export function noteRefusal(model: string, status: number, answerText: string): void {
  if (![404, 429, 503].includes(status)) return;
  const map = quotaMap();
  const count429 = (map[model]?.count429 ?? 0) + Number(status === 429);
  const isForToday =
    status === 404 || (status === 429 && (/PerDay|daily/i.test(answerText) || count429 >= 2));
  map[model] = { count429, until: Date.now() + (isForToday ? DAY_MS : PARKED_MS) };
  const key = storageKey();
  inMemory = writeLocal(key, JSON.stringify(map)) ? undefined : { key, map };
}

/** The models that may be asked now, in their order. When every one is parked, all of them: an answer may come after all. */
export function modelsToTry(models: readonly string[]): readonly string[] {
  const map = quotaMap();
  const free = models.filter((model) => Date.now() >= (map[model]?.until ?? 0));
  return free.length ? free : models;
}
