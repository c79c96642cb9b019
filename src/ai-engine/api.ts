/** What other features, and programs beside the page, may do with the keys and the paid models. */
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
