/** Requests to Google's models, with the key of a workspace. */

import { settings } from '#settings';
import { fetchWithTimeout } from '../../core/fetch';
import { isRecord } from '../../core/values/json';
import { isNewGoogleKey, needsVertex, sanitizeOcrGeminiKey } from '../keys/google-key';
import { type ModelData, parseModelJson, proseAnswer } from './answer';
import { postJson } from './http';

/**
 * The classic form of key also stands in the address, unless the caller leaves it to the header. Such an
 * address must never be shown or logged.
 */
export function geminiAddress(key: string, path: string, keyInAddress = !isNewGoogleKey(key)): string {
  return `${settings.geminiApiUrl}${path}${keyInAddress ? `?key=${encodeURIComponent(key)}` : ''}`;
}

export const keyHeader = (key: string) => ({ 'x-goog-api-key': key });

interface GeminiModel {
  name: string;
  supportedGenerationMethods?: string[];
}

/** The names of the models in an answer to the model list that can generate content. */
export function generatingModels(list: unknown): string[] {
  const { models } = Object(list);
  return (Array.isArray(models) ? (models as GeminiModel[]) : [])
    .filter((model) => model?.supportedGenerationMethods?.includes?.('generateContent'))
    .map(({ name }) => String(name).replace(/^models\//, ''));
}

/** Rejects when the list can't be read. */
export async function listGeminiModels(key: string, timeoutMs: number): Promise<string[]> {
  const clean = sanitizeOcrGeminiKey(key);
  const answer = await fetchWithTimeout(
    geminiAddress(clean, '/v1beta/models'),
    { headers: keyHeader(clean) },
    timeoutMs,
  );
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return generatingModels(await answer.json());
}

interface GenerateOptions {
  timeoutMs: number;
  /** Keeps a classic key out of the address too. */
  headerOnly?: boolean;
}

/** One request to one model. Rejects on a time-out or a network failure; otherwise look at the status. */
export function generateContent(key: string, model: string, body: unknown, options: GenerateOptions) {
  const path = `/models/${model}:generateContent`;
  const address = needsVertex(key)
    ? `${settings.vertexApiUrl}/v1/publishers/google${path}`
    : geminiAddress(key, `/v1beta${path}`, options.headerOnly ? false : undefined);
  return postJson(address, keyHeader(key), body, options.timeoutMs);
}

interface Part {
  text?: string;
  thought?: boolean;
}

export const answerParts = (answer: unknown): Part[] => {
  const parts = Object(Object(Object(Object(answer).candidates)[0]).content).parts;
  return Array.isArray(parts) ? parts.filter(isRecord) : [];
};

export const tokensOf = (answer: unknown): number =>
  Number(Object(Object(answer).usageMetadata).totalTokenCount) || 0;

/** What the model says, without its thoughts. */
export function answerText(answer: unknown): string {
  const parts = answerParts(answer);
  const said = parts.filter(({ thought }) => !thought).map(({ text }) => text ?? '');
  return (said.join('') || parts[0]?.text || '').trim();
}

/** The answer's object; none when the model only sent a bare value. An answer without a text is empty. */
export function answerData(text: string): ModelData | undefined {
  const parsed = parseModelJson(text);
  if (parsed === undefined) return proseAnswer(text);
  return isRecord(parsed) ? parsed : undefined;
}
