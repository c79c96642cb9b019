/**
 * The one road to the AI models. `askModels` asks whoever is connected; the rest is for callers with a chain of
 * models of their own. A call never rejects, and no text of it names a key.
 */
import { clearLastFallback, clearProviderHealth, getLastFallback, getProviderHealth } from './health';
import { callClaude, callOpenAi } from './paid-calls';
import { detectProvider, PROV_META } from './providers';
import {
  getActiveProvider,
  getKeys,
  getOrderedConfiguredProviders,
  hasAnyPersonalKey,
  setActiveProvider,
} from './registry';
import { clearProviderKey, testProviderLive, verifyAndSaveAnyKey } from './verify';

export { fetchWithTimeout } from '../core/fetch';
export { isObject, type ModelData, parseJsonFromAiText, parseModelJson, stripFence } from './answer';
export { askModels, type ModelQuestion } from './ask';
export { answerParts, answerText, generateContent, listGeminiModels, tokensOf } from './gemini';
export {
  getOcrKeyFingerprint,
  getWorkspaceOcrGeminiKey,
  isValidOcrGeminiKey,
  sanitizeOcrGeminiKey,
} from './google-key';
export { aiKeysChanged, type ProviderFallbackInfo, type ProviderHealth } from './health';
export { apiErrorOf, newPatience } from './http';
export { ensureWorkspaceOcrGeminiKeyLoaded } from './key-lookup';
export {
  forgetGoodModel,
  lastGoodModel,
  noteGoodModel,
  noteLimitedModel,
  noteMissingModel,
  pictureModels,
} from './model-memory';
export type { AiAnswer, AiCallRequest, AiCallResult } from './paid-calls';
export type { ProviderId } from './providers';
export { modelsToTry, modelsWithinQuota, noteOverload, noteRateLimit } from './quota';
export type { ConfiguredProvider } from './registry';
export { logGeminiAiUsageTelemetry } from './usage';
export {
  clearPersonalGeminiKey,
  type KeySaveResult,
  type LiveProbeResult,
  verifyAndSavePersonalGeminiKey,
} from './verify';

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
