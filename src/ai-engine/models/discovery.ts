/** Finds the workspace key's text models and ranks them. */
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { listGeminiModels } from './gemini';

const FRESH_MS = 6 * 3_600_000;
const LIST_TIMEOUT_MS = 5000;

/**
 * `discoveredModels` doesn't return these: it gives an empty list when it finds nothing, and the
 * choice of a fallback is left to the caller.
 */
export const FALLBACK_MODELS = [
  'gemini-3.8-flash',
  'gemini-3.6-flash',
  'gemini-3-flash-preview',
  'gemini-flash-latest',
  'gemini-3.5-flash-lite',
  'gemini-3.1-flash-lite',
  'gemini-flash-lite-latest',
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
    // A minor version weighs 10 and being a full model only 6, so a newer lite model beats an
    // older full one: gemini-3.6-flash-lite gets 360.5 and gemini-3.5-flash 356.5. The half point
    // puts a final model just ahead of its own preview.
    return Number(major) * 100 + Number(minor) * 10 + (isLite ? 0 : 6) + (isFinal ? 0.5 : 0);
  }
  // The two aliases carry no version number. Their scores lie below 300, the least that a numbered
  // model from version 3 on can get.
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

/** By the key's last characters. Reads the stored list at each call, so that another key is noticed. */
export async function discoveredModels(key: string): Promise<string[]> {
  const name: StoredKey = `ai_sec_ranked_models_v2_${key.slice(-6)}`;
  const stored = readLocalJson<{ ts: number; list: string[] }>(name);
  if (Array.isArray(stored?.list) && stored.list.length && Date.now() - stored.ts < FRESH_MS)
    return stored.list;
  // A failed request counts as an empty list. That is never stored, so the next call asks again
  // instead of keeping the failure for six hours.
  const list = rankModels(await listGeminiModels(key, LIST_TIMEOUT_MS).catch(() => []));
  if (list.length) writeLocal(name, JSON.stringify({ ts: Date.now(), list }));
  return list;
}
