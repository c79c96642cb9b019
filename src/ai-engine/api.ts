/**
 * The one road to the AI models. `askModels` asks whoever is connected; the rest is for callers with a chain of
 * models of their own. A call never rejects, and no text of it names a key.
 */
import { clearLastFallback, clearProviderHealth, getLastFallback, getProviderHealth } from './health';
import { clearProviderKey, testProviderLive, verifyAndSaveAnyKey } from './keys/verify';
import { callClaude, callOpenAi } from './models/paid-calls';
import { detectProvider, PROV_META } from './models/providers';
import {
  getActiveProvider,
  getKeys,
  getOrderedConfiguredProviders,
  hasAnyPersonalKey,
  setActiveProvider,
} from './registry';

export { fetchWithTimeout } from '../core/fetch';
export { askModels, type ModelQuestion } from './ask';
export { aiKeysChanged, type ProviderFallbackInfo, type ProviderHealth } from './health';
export {
  getOcrKeyFingerprint,
  getWorkspaceOcrGeminiKey,
  isValidOcrGeminiKey,
  sanitizeOcrGeminiKey,
} from './keys/google-key';
export { ensureWorkspaceOcrGeminiKeyLoaded } from './keys/key-lookup';
export {
  clearPersonalGeminiKey,
  type KeySaveResult,
  type LiveProbeResult,
  verifyAndSavePersonalGeminiKey,
} from './keys/verify';
export { type ModelData, parseJsonFromAiText, parseModelJson, stripFence } from './models/answer';
export { answerParts, answerText, generateContent, listGeminiModels, tokensOf } from './models/gemini';
export { apiErrorOf, newPatience } from './models/http';
export {
  forgetGoodModel,
  lastGoodModel,
  noteGoodModel,
  noteLimitedModel,
  noteMissingModel,
  pictureModels,
} from './models/model-memory';
export type { AiAnswer, AiCallRequest, AiCallResult } from './models/paid-calls';
export type { ProviderId } from './models/providers';
export { modelsToTry, modelsWithinQuota, noteOverload, noteRateLimit } from './quota';
export type { ConfiguredProvider } from './registry';
export { logGeminiAiUsageTelemetry } from './usage';

export const multiAiProviders = {
  PROV_META,
  detectProvider,
  getKeys,
  hasAnyPersonalKey,
  getActiveProvider,
  setActiveProvider,
  getOrderedConfiguredProviders,
  getProviderHealth,
  clearProviderHealth,
  testProviderLive,
  getLastFallback,
  clearLastFallback,
  verifyAndSaveAnyKey,
  clearProviderKey,
  callOpenAi,
  callClaude,
};
Object.assign(globalThis, { multiAiProviders });
