/** Asks the connected providers one after another until one answers. */
import { settings } from '#settings';
import { clearLastFallback, getLastFallback } from './health';
import { getWorkspaceOcrGeminiKey, sanitizeOcrGeminiKey } from './keys/google-key';
import { ensureWorkspaceOcrGeminiKeyLoaded } from './keys/key-lookup';
import type { ModelData } from './models/answer';
import { discoveredModels, FALLBACK_MODELS } from './models/discovery';
import { answerData, answerText, generateContent, keyHeader, tokensOf } from './models/gemini';
import { newPatience, postJson } from './models/http';
import { noteGoodModel, noteLimitedModel, noteMissingModel, pictureModels } from './models/model-memory';
import { type AiAnswer, type AiCallResult, callClaude, callOpenAi } from './models/paid-calls';
import { modelsToTry, modelsWithinQuota, noteOverload, noteRateLimit } from './quota';
import { type ConfiguredProvider, getOrderedConfiguredProviders } from './registry';
import { logGeminiAiUsageTelemetry } from './usage';

export interface ModelQuestion {
  prompt: string;
  picture?: { base64: string; mimeType?: string };
  /** Of Gemini's answer. */
  temperature: number;
  /** The user wants nothing but the text in the picture. */
  readsTextOnly?: boolean;
  /** Hears in Korean which model is being asked. */
  onProgress?: (text: string) => unknown;
}

type Thinking = 'light' | 'zero' | 'none';
type Mode = readonly [thinking: Thinking, asJson: boolean];
const THINKING_BUDGET = { light: 512, zero: 0 };

const AS_JSON = {
  light: ['light', true],
  zero: ['zero', true],
  none: ['none', true],
} as const;
const AS_TEXT: Mode = ['none', false];

/** Not every model takes every setting: one that refuses a request is asked again in a plainer way. */
function modesOf(model: string, hasPicture: boolean): readonly Mode[] {
  const { light, zero, none } = AS_JSON;
  const thinksByDefault = /^gemini-2\.5|^gemini-flash-lite-latest$/i.test(model);
  if (hasPicture) return thinksByDefault ? [zero, none, AS_TEXT] : [none, zero, AS_TEXT];
  return /lite/i.test(model) ? [none, zero, AS_TEXT] : [light, none, AS_TEXT];
}

function payloadOf({ prompt, picture, temperature }: ModelQuestion, [thinking, asJson]: Mode) {
  const image = picture && {
    inline_data: { mime_type: picture.mimeType || 'image/jpeg', data: picture.base64 },
  };
  return {
    contents: [{ role: 'user', parts: [{ text: prompt }, ...(image ? [image] : [])] }],
    generationConfig: {
      temperature,
      ...(asJson && { responseMimeType: 'application/json' }),
      ...(thinking !== 'none' && { thinkingConfig: { thinkingBudget: THINKING_BUDGET[thinking] } }),
    },
  };
}

type Send = (model: string, body: unknown, timeoutMs: number) => Promise<Response>;

/** `pictureKey`: the key whose model memory learns from this; none without a picture. */
async function tryModel(
  send: Send,
  model: string,
  question: ModelQuestion,
  pictureKey = '',
): Promise<ModelData | undefined> {
  const usage = { source: 'ai_secretary', model } as const;
  for (const mode of modesOf(model, Boolean(question.picture))) {
    const answer = await send(model, payloadOf(question, mode), question.picture ? 28_000 : 24_000);
    if (answer.status === 400) continue;
    if (answer.status === 404 && pictureKey) noteMissingModel(pictureKey, model);
    if (answer.status === 429) {
      if (pictureKey) noteLimitedModel(pictureKey, model);
      noteRateLimit(model, await answer.text());
      logGeminiAiUsageTelemetry({ ...usage, status: 'rate_limited' });
    }
    if (answer.status === 503) noteOverload(model);
    if (!answer.ok) return undefined;
    const body = await answer.json();
    logGeminiAiUsageTelemetry({ ...usage, tokens: tokensOf(body) });
    const text = answerText(body);
    if (!text) return undefined;
    const data = answerData(text);
    if (data) return data;
  }
  return undefined;
}

const failed = () => undefined;

async function modelsFor(key: string, hasPicture: boolean): Promise<string[]> {
  const found = await discoveredModels(key);
  const textModels = modelsToTry(found.length ? found : FALLBACK_MODELS);
  if (!hasPicture) return textModels;
  const { fresh, existing } = await pictureModels(key);
  const free = modelsWithinQuota(fresh);
  return [...new Set([...(free.length ? free : existing), ...textModels])];
}

async function askGemini(key: string, question: ModelQuestion): Promise<AiAnswer | null> {
  const { picture, readsTextOnly, onProgress } = question;
  const skipped = getLastFallback();
  const patience = newPatience();
  const send: Send = (model, body, timeoutMs) => generateContent(key, model, body, { timeoutMs });
  for (const model of await modelsFor(key, Boolean(picture))) {
    onProgress?.(
      picture
        ? `📸 장부 OCR 엔진(Gemini ${model})으로 사진 ${readsTextOnly ? '텍스트 초정밀 판독 중...' : '판독 및 업무 처리 중...'}`
        : `✨ Gemini (${model})로 일정·장부·단가 분석 중...`,
    );
    const data = await tryModel(send, model, question, picture && key).catch(patience.spend);
    if (patience.isSpent()) return null;
    if (!data) continue;
    if (picture) noteGoodModel(key, model);
    return {
      ok: true,
      provider: 'gemini_key',
      modelName: model,
      data,
      ...(picture && { usedLedgerOcrEngine: true }),
      ...(skipped && { fallbackInfo: skipped }),
    };
  }
  return null;
}

/** The deployment's own endpoint, for those without a key. */
async function askFallbackEndpoint(question: ModelQuestion): Promise<AiAnswer | null> {
  const { apiKey, projectId, appId } = settings.fallbackAi;
  if (!apiKey || !projectId || !appId) return null;
  const models = question.picture
    ? ['gemini-2.5-flash', 'gemini-2.5-flash-lite', 'gemini-3-flash-preview', 'gemini-3.1-flash-lite']
    : ['gemini-3-flash-preview', 'gemini-3.1-flash-lite', 'gemini-2.5-flash-lite'];
  const send: Send = (model, body, timeoutMs) =>
    postJson(
      `${settings.firebaseAiApiUrl}/v1beta/projects/${projectId}/models/${model}:generateContent`,
      { ...keyHeader(apiKey), 'x-firebase-gmpid': appId },
      body,
      timeoutMs,
    );
  for (const model of models) {
    const data = await tryModel(send, model, question).catch(failed);
    const skipped = getLastFallback();
    if (data) {
      return {
        ok: true,
        provider: 'firebase_ai',
        modelName: model,
        data,
        ...(skipped && { fallbackInfo: skipped }),
      };
    }
  }
  return null;
}

/** Google's models read pictures best, whatever provider the user prefers. */
function orderFor(question: ModelQuestion, googleKey: string): ConfiguredProvider[] {
  const ordered = getOrderedConfiguredProviders();
  if (!question.picture || !googleKey) return ordered;
  return [{ provider: 'gemini', key: googleKey }, ...ordered.filter(({ provider }) => provider !== 'gemini')];
}

/** Never rejects; `ok` is false when nobody answered, or nobody has a key. */
export async function askModels(question: ModelQuestion): Promise<AiCallResult> {
  const onProgress = (text: string) => {
    try {
      question.onProgress?.(text);
    } catch (error) {
      console.warn('[ai progress]', error);
    }
  };
  const asked = { ...question, onProgress };
  clearLastFallback();
  const googleKey = sanitizeOcrGeminiKey(
    getWorkspaceOcrGeminiKey() || (await ensureWorkspaceOcrGeminiKeyLoaded()),
  );
  const { prompt: promptText, picture } = question;
  for (const { provider, key } of orderFor(question, googleKey)) {
    const request = {
      apiKey: key,
      promptText,
      mimeType: picture && (picture.mimeType || 'image/jpeg'),
      base64: picture?.base64,
    };
    const wait = picture ? '이미지·요청 분석 중...' : '요청 분석 중...';
    if (provider === 'openai') onProgress(`🤖 OpenAI GPT로 ${wait}`);
    if (provider === 'claude') onProgress(`🟣 Claude로 ${wait}`);
    const answer =
      provider === 'openai'
        ? await callOpenAi(request)
        : provider === 'claude'
          ? await callClaude(request)
          : await askGemini(key, asked);
    if (answer) return answer;
  }
  return (await askFallbackEndpoint(asked)) ?? { ok: false };
}
