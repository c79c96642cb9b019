/** Requests to Google's models, with the key of a workspace. It never stands in an address, which may be logged. */
import { settings } from '#settings';
import { fetchWithTimeout } from '../../core/fetch';
import { needsVertex } from '../keys/google-key';
import { apiErrorOf, postJson } from './http';

export const keyHeader = (key: string) => ({ 'x-goog-api-key': key });

export const requestModelList = (key: string, timeoutMs: number) =>
  fetchWithTimeout(`${settings.geminiApiUrl}/v1beta/models`, { headers: keyHeader(key) }, timeoutMs);

interface GeminiModel {
  name: string;
  supportedGenerationMethods?: string[];
}

/** The names of the models that can generate content. Rejects when the list can't be read. */
export async function listGeminiModels(key: string, timeoutMs: number): Promise<string[]> {
  const answer = await requestModelList(key, timeoutMs);
  if (!answer.ok) throw new Error((await apiErrorOf(answer, key)).message || `HTTP ${answer.status}`);
  const { models } = Object(await answer.json());
  return (Array.isArray(models) ? (models as GeminiModel[]) : [])
    .filter((model) => model?.supportedGenerationMethods?.includes?.('generateContent'))
    .map(({ name }) => String(name).replace(/^models\//, ''));
}

/** One request to one model. Rejects on a time-out or a network failure; otherwise look at the status. */
export function generateContent(key: string, model: string, body: unknown, timeoutMs: number) {
  const root = needsVertex(key)
    ? `${settings.vertexApiUrl}/v1/publishers/google`
    : `${settings.geminiApiUrl}/v1beta`;
  return postJson(`${root}/models/${model}:generateContent`, keyHeader(key), body, timeoutMs);
}
