/** Which of Google's models to ask, and in which order: by what a key lists, and what has read the last picture. */
import { readLocal, readLocalJson, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { getOcrKeyFingerprint } from '../keys/google-key';
import { modelsToTry } from '../quota';
import { listGeminiModels } from './gemini';

const CATALOGUE_MS = 24 * 3_600_000;
const CATALOGUE_TIMEOUT_MS = 2500;

const TEXT_MODELS = [
  'gemini-3.8-flash',
  'gemini-3.6-flash',
  'gemini-3-flash-preview',
  'gemini-flash-latest',
  'gemini-3.5-flash-lite',
  'gemini-3.1-flash-lite',
  'gemini-flash-lite-latest',
];

export const PICTURE_MODELS = [
  'gemini-2.5-flash',
  'gemini-2.5-flash-lite',
  'gemini-3.5-flash-lite',
  'gemini-3.1-flash-lite-preview',
  'gemini-3.1-flash-lite',
  'gemini-flash-lite-latest',
  'gemini-3-flash-preview',
];

const OTHER_PURPOSE = /tts|image|embedding|audio|live|robotics|computer-use|aqa|vision|tuning/;
const OUTDATED = /^gemini-(1\.0|1\.5|2\.0|2\.5)-/;

/** The newest full model scores highest; below zero a model isn't meant for text. */
function rankGeminiFlashModel(name: string): number {
  const model = name.toLowerCase();
  if (!model.startsWith('gemini-') || !model.includes('flash')) return -1;
  if (OTHER_PURPOSE.test(model) || OUTDATED.test(model)) return -1;
  const [, major = 0, minor = 0] = /^gemini-(\d+)(?:\.(\d+))?/.exec(model) ?? [];
  const isLite = model.includes('lite');
  if (Number(major) >= 3) {
    const isFinal = !/preview|exp/.test(model);
    return Number(major) * 100 + Number(minor) * 10 + (isLite ? 0 : 6) + (isFinal ? 0.5 : 0);
  }
  if (model === 'gemini-flash-latest') return 295;
  if (model === 'gemini-flash-lite-latest') return 290;
  return isLite ? 200 : 205;
}

export const rankModels = (names: readonly string[]) =>
  [...new Set(names)]
    .map((name) => ({ name, score: rankGeminiFlashModel(name) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ name }) => name);

const lastGoodKey = (key: string): StoredKey => `ocr_last_ok_v4_${getOcrKeyFingerprint(key)}`;
/** It has read a picture. */
export const noteGoodModel = (key: string, model: string) => writeLocal(lastGoodKey(key), model);

/** The key's models, asked for once a day; empty when nobody knows. */
async function catalogueOf(key: string): Promise<string[]> {
  const name: StoredKey = `ocr_avail_models_v4_${getOcrKeyFingerprint(key)}`;
  const stored = readLocalJson<{ ts: number; list: string[] }>(name);
  if (Array.isArray(stored?.list) && Date.now() - stored.ts < CATALOGUE_MS) return stored.list;
  const list = await listGeminiModels(key, CATALOGUE_TIMEOUT_MS).catch(() => []);
  if (list.length) writeLocal(name, JSON.stringify({ ts: Date.now(), list }));
  return list;
}

/** The most promising first. Those for a picture are followed by what came out after this program. */
export async function modelsFor(key: string, hasPicture: boolean): Promise<readonly string[]> {
  const listed = await catalogueOf(key);
  const ranked = rankModels(listed);
  const textModels = modelsToTry(ranked.length ? ranked : TEXT_MODELS);
  if (!hasPicture) return textModels;
  const readers = [readLocal(lastGoodKey(key)) ?? '', ...PICTURE_MODELS].filter(
    (model) => model && (!listed.length || listed.includes(model)),
  );
  return [...new Set([...modelsToTry(readers), ...textModels])];
}
