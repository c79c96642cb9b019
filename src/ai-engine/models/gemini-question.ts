/** A question to one of Google's models, which may refuse a setting or have reached a limit. */
import { isRecord } from '../../core/values/json';
import { noteRefusal } from '../quota';
import { logGeminiAiUsageTelemetry, type UsageSource } from '../usage';
import { type ModelData, parseJsonFromAiText } from './answer';
import { generateContent } from './gemini';
import { apiErrorOf } from './http';

export interface GeminiQuestion {
  prompt: string;
  /** Or a PDF. Without the head of a data URL. */
  picture?: { base64: string; mimeType?: string };
  temperature: number;
  source?: UsageSource;
  /** For one model. */
  timeoutMs?: number;
}

/** Not every model takes every setting: one that refuses a request is asked again in a plainer way. */
function settingsFor(model: string, hasPicture: boolean) {
  // Returns the settings to try in order, from the fullest to none. The last entry is always
  // empty, so that a model which refuses both thinking and JSON mode still gets a plain request.
  const json = { responseMimeType: 'application/json' };
  const thinking = (thinkingBudget: number) => ({ ...json, thinkingConfig: { thinkingBudget } });
  if (hasPicture)
    return /^gemini-2\.5|^gemini-flash-lite-latest$/i.test(model) ? [thinking(0), json, {}] : [json, {}];
  return /lite/i.test(model) ? [json, {}] : [thinking(512), json, {}];
}

interface Part {
  text?: string;
  thought?: boolean;
}

/** What the model says, without its thoughts. */
function textOf(answer: unknown): string {
  // `Object()` turns null and undefined into an empty object, so an answer without candidates ends
  // as an empty text instead of throwing.
  const { parts } = Object(Object(Object(Object(answer).candidates)[0]).content);
  const all: Part[] = Array.isArray(parts) ? parts.filter(isRecord) : [];
  const said = all.filter(({ thought }) => !thought).map(({ text }) => text ?? '');
  // If the model sent nothing but thoughts, the first part's text is used after all.
  return said.join('') || all[0]?.text || '';
}

interface Failure {
  /** For the user. */
  problem: string;
  status?: number;
  error?: unknown;
}

const KEY_REFUSED = /API_KEY_INVALID|API key not valid|UNAUTHENTICATED/i;
/**
 * A 400 alone isn't enough, since a refused setting has that status too; the text must also name
 * the key.
 */
export const isKeyRefused = ({ problem, status = 0 }: Failure) =>
  [400, 401].includes(status) && KEY_REFUSED.test(problem);

export async function askGeminiModel(
  key: string,
  model: string,
  question: GeminiQuestion,
  send = generateContent,
): Promise<{ data: ModelData } | Failure> {
  const { prompt, picture, temperature, source, timeoutMs = picture ? 28_000 : 24_000 } = question;
  const attached = picture && {
    inline_data: { mime_type: picture.mimeType || 'image/jpeg', data: picture.base64 },
  };
  const contents = [{ role: 'user', parts: [{ text: prompt }, ...(attached ? [attached] : [])] }];
  let refusal: Failure = { problem: '' };
  try {
    // A full text model such as gemini-3.8-flash gets up to three requests: with a thinking budget
    // of 512, with JSON mode only, and with neither. The temperature is sent each time.
    for (const settings of settingsFor(model, Boolean(picture))) {
      const generationConfig = { temperature, ...settings };
      const answer = await send(key, model, { contents, generationConfig }, timeoutMs);
      if (answer.ok) {
        const body = await answer.json();
        logGeminiAiUsageTelemetry({ source, model, tokens: Object(body.usageMetadata).totalTokenCount });
        const data = parseJsonFromAiText(textOf(body));
        // An accepted request ends the loop even if its text can't be used; plainer settings are
        // tried only after a refusal.
        return data ? { data } : { problem: 'AI 응답 JSON 파싱 실패' };
      }
      const { status } = answer;
      // A response body can be read only once, and `apiErrorOf` still needs it below, so the text
      // is taken from a clone.
      noteRefusal(model, status, await answer.clone().text());
      if (status === 429) {
        logGeminiAiUsageTelemetry({ source, model, status: 'rate_limited' });
        return { problem: '무료 사용량을 다 씀', status };
      }
      refusal = { problem: (await apiErrorOf(answer, key)).message || `HTTP ${status}`, status };
      // Only a 400 can be about the settings. Any other status, or a 400 that blames the key,
      // would come back the same, so the loop stops.
      if (status !== 400 || isKeyRefused(refusal)) return refusal;
    }
    return refusal;
  } catch (error) {
    // An exception also ends the loop. The error is handed on without a status, so `isKeyRefused`
    // is false for it.
    const isLate = (error as Error).name === 'AbortError';
    return { problem: isLate ? 'AI 응답 시간 초과' : '인터넷 연결 실패', error };
  }
}
