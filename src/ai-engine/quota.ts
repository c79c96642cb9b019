/** Which Gemini models have reached a limit today, for whoever asks one. Google counts a day in Pacific time. */

import { readLocalJson, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';

interface AiModelQuotaEntry {
  count429: number;
  dailyExhausted: boolean;
  /** The model is left alone until this moment. */
  until: number;
}
/** By model name, for all keys. A number is the time of the model's last refusal. */
type AiModelQuotaMap = Record<string, AiModelQuotaEntry | number>;

const PARKED_MS = 2 * 60_000;
const DAY_MS = 24 * 3_600_000;
const LEGACY_MS = 15 * 60_000;

export function getPtQuotaDay(at = new Date()): string {
  try {
    return new Intl.DateTimeFormat('en-CA', {
      timeZone: 'America/Los_Angeles',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
    }).format(at);
  } catch {
    return at.toISOString().slice(0, 10);
  }
}

const storageKey = (): StoredKey => `ai_sec_quota_state_${getPtQuotaDay()}`;
/** For a device whose localStorage is full or switched off. */
let inMemory: { key: string; map: AiModelQuotaMap } | undefined;

function quotaMap(): AiModelQuotaMap {
  const key = storageKey();
  return inMemory?.key === key ? inMemory.map : Object(readLocalJson<AiModelQuotaMap>(key));
}

function change(model: string, update: (entry: AiModelQuotaEntry) => AiModelQuotaEntry): void {
  // Read again at every change, so that two calls at once don't undo each other's entries.
  const map = quotaMap();
  const known = map[model];
  const entry = { count429: 0, dailyExhausted: false, until: 0, ...(typeof known === 'object' ? known : {}) };
  map[model] = update(entry);
  const key = storageKey();
  inMemory = writeLocal(key, JSON.stringify(map)) ? undefined : { key, map };
}

/** After HTTP 429. `answerText` tells a used-up day from a burst. */
export const noteRateLimit = (model: string, answerText: string): void =>
  change(model, (entry) => {
    const count429 = entry.count429 + 1;
    const dailyExhausted = /PerDay|daily/i.test(answerText) || count429 >= 2;
    return { count429, dailyExhausted, until: Date.now() + (dailyExhausted ? DAY_MS : PARKED_MS) };
  });

/** After HTTP 503. */
export const noteOverload = (model: string): void =>
  change(model, (entry) => ({ ...entry, until: Date.now() + PARKED_MS }));

function isAvailable(entry: AiModelQuotaEntry | number | undefined): boolean {
  if (entry === undefined || entry === null) return true;
  if (typeof entry === 'number') return Date.now() - entry > LEGACY_MS;
  return !entry.dailyExhausted && Date.now() >= (entry.until ?? 0);
}

/** The models that may be asked now, in their order. */
export function modelsWithinQuota(models: readonly string[]): string[] {
  const map = quotaMap();
  return models.filter((model) => isAvailable(map[model]));
}

/** The same, but when every model is parked, all of them: an answer may come after all. */
export function modelsToTry(models: readonly string[]): string[] {
  const free = modelsWithinQuota(models);
  return free.length ? free : [...models];
}
