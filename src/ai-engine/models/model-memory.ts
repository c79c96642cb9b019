/** What this device has learned about a Google key's models: which exist, which read the last picture. */

import { readLocal, readLocalJson, removeLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { formatDateYMD } from '../../core/values/dates';
import { getOcrKeyFingerprint } from '../keys/google-key';
import { listGeminiModels } from './gemini';

const CATALOGUE_MS = 24 * 3_600_000;
const CATALOGUE_TIMEOUT_MS = 2500;

const PICTURE_MODELS = [
  'gemini-2.5-flash',
  'gemini-2.5-flash-lite',
  'gemini-3.5-flash-lite',
  'gemini-3.1-flash-lite-preview',
  'gemini-3.1-flash-lite',
  'gemini-flash-lite-latest',
  'gemini-3-flash-preview',
];

const today = () => formatDateYMD(new Date());
const lastGoodKey = (key: string): StoredKey => `ocr_last_ok_v4_${getOcrKeyFingerprint(key)}`;
const missingKey = (key: string, model: string): StoredKey =>
  `ocr_m404_${getOcrKeyFingerprint(key)}_${model}`;
const limitedKey = (key: string, model: string): StoredKey =>
  `ocr_rpd429_${getOcrKeyFingerprint(key)}_${model}`;

export const lastGoodModel = (key: string) => readLocal(lastGoodKey(key)) ?? '';
export const noteGoodModel = (key: string, model: string) => writeLocal(lastGoodKey(key), model);
export const forgetGoodModel = (key: string) => removeLocal(lastGoodKey(key));

export const noteMissingModel = (key: string, model: string) => writeLocal(missingKey(key, model), '1');
const isMissing = (key: string, model: string) => readLocal(missingKey(key, model)) === '1';

/** The model has refused a picture today. */
export const noteLimitedModel = (key: string, model: string) => writeLocal(limitedKey(key, model), today());
const isLimited = (key: string, model: string) => readLocal(limitedKey(key, model)) === today();

/** The key's models, asked for once a day; empty when nobody knows. */
async function catalogueOf(key: string): Promise<string[]> {
  const name: StoredKey = `ocr_avail_models_v4_${getOcrKeyFingerprint(key)}`;
  const stored = readLocalJson<{ ts: number; list: string[] }>(name);
  if (Array.isArray(stored?.list) && Date.now() - stored.ts < CATALOGUE_MS) return stored.list;
  const list = await listGeminiModels(key, CATALOGUE_TIMEOUT_MS).catch(() => []);
  if (list.length) writeLocal(name, JSON.stringify({ ts: Date.now(), list }));
  return list;
}

/**
 * The models to ask about a picture, the last successful one first. Three lists, from the most to the least
 * promising; a caller takes the first that isn't empty.
 */
export async function pictureModels(key: string) {
  const catalogue = await catalogueOf(key);
  const chain = [...new Set([lastGoodModel(key), ...PICTURE_MODELS])].filter(Boolean);
  const known = chain.filter((model) => !isMissing(key, model));
  const existing = known.filter((model) => !catalogue.length || catalogue.includes(model));
  return { fresh: existing.filter((model) => !isLimited(key, model)), existing, known };
}
