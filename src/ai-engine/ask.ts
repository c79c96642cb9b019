/** Asks the connected providers one after another until one answers. */
import { settings } from '#settings';
import { clearLastFallback, getLastFallback } from './health';
import { ensureWorkspaceOcrGeminiKeyLoaded } from './keys/key-lookup';
import type { ModelData } from './models/answer';
import { type generateContent, keyHeader } from './models/gemini';
import { askGeminiModel, type GeminiQuestion } from './models/gemini-question';
import { newPatience, postJson } from './models/http';
import { modelsFor, noteGoodModel } from './models/model-memory';
import { type AiAnswer, type AiCallResult, callClaude, callOpenAi } from './models/paid-calls';
import { getOrderedConfiguredProviders } from './registry';

export interface ModelQuestion extends GeminiQuestion {
  /** The user wants nothing but the text in the picture. */
  readsTextOnly?: boolean;
  /** Whoever says anything else hasn't answered, and the next one is asked. */
  isAnswer?: (data: ModelData) => boolean;
  /** Hears in Korean which model is being asked. */
  onProgress?: (text: string) => unknown;
}

/** Google's models one after another, with the workspace's key or at the deployment's own endpoint. */
async function askGoogle(
  provider: 'gemini_key' | 'firebase_ai',
  key: string,
  models: readonly string[],
  question: ModelQuestion,
  send?: typeof generateContent,
): Promise<AiAnswer | null> {
  const { picture, readsTextOnly, isAnswer, onProgress } = question;
  const skipped = getLastFallback();
  const patience = newPatience();
  const isOwnKey = provider === 'gemini_key';
  for (const modelName of models) {
    onProgress?.(
      picture
        ? `📸 장부 OCR 엔진(Gemini ${modelName})으로 사진 ${readsTextOnly ? '텍스트 초정밀 판독 중...' : '판독 및 업무 처리 중...'}`
        : `✨ Gemini (${modelName})로 일정·장부·단가 분석 중...`,
    );
    const said = await askGeminiModel(key, modelName, question, send);
    if ('data' in said) {
      const { data } = said;
      if (isAnswer?.(data) === false) continue;
      if (picture && isOwnKey) noteGoodModel(key, modelName);
      return {
        ...{ ok: true, provider, modelName, data },
        ...(picture && isOwnKey && { usedLedgerOcrEngine: true }),
        ...(skipped && { fallbackInfo: skipped }),
      };
    }
    patience.spend(said.error);
    if (patience.isSpent()) return null;
  }
  return null;
}

/** For those without a key. */
async function askFallbackEndpoint(question: ModelQuestion): Promise<AiAnswer | null> {
  const { apiKey, projectId, appId } = settings.fallbackAi;
  if (!apiKey || !projectId || !appId) return null;
  const models = question.picture
    ? ['gemini-2.5-flash', 'gemini-2.5-flash-lite', 'gemini-3-flash-preview', 'gemini-3.1-flash-lite']
    : ['gemini-3-flash-preview', 'gemini-3.1-flash-lite', 'gemini-2.5-flash-lite'];
  return askGoogle('firebase_ai', apiKey, models, question, (key, model, body, timeoutMs) =>
    postJson(
      `${settings.firebaseAiApiUrl}/v1beta/projects/${projectId}/models/${model}:generateContent`,
      { ...keyHeader(key), 'x-firebase-gmpid': appId },
      body,
      timeoutMs,
    ),
  );
}

/** Google's models read pictures best, whatever provider the user prefers. */
const orderFor = ({ picture }: ModelQuestion) =>
  getOrderedConfiguredProviders().sort((a, b) =>
    picture ? Number(b.provider === 'gemini') - Number(a.provider === 'gemini') : 0,
  );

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
  await ensureWorkspaceOcrGeminiKeyLoaded();
  const { prompt: promptText, picture, source, isAnswer } = question;
  const wait = picture ? '이미지·요청 분석 중...' : '요청 분석 중...';
  for (const { provider, key } of orderFor(question)) {
    const request = {
      ...{ apiKey: key, promptText, source, base64: picture?.base64 },
      mimeType: picture && (picture.mimeType || 'image/jpeg'),
    };
    if (provider === 'openai') onProgress(`🤖 OpenAI GPT로 ${wait}`);
    if (provider === 'claude') onProgress(`🟣 Claude로 ${wait}`);
    const answer =
      provider === 'openai'
        ? await callOpenAi(request)
        : provider === 'claude'
          ? await callClaude(request)
          : await askGoogle('gemini_key', key, await modelsFor(key, Boolean(picture)), asked);
    if (answer && isAnswer?.(answer.data) !== false) return answer;
  }
  return (await askFallbackEndpoint(asked)) ?? { ok: false };
}
