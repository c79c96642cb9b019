/** Which providers the present workspace can use on this device, and in which order. */
import { loadRawConfig, saveRawConfig } from './keys/config';
import { getWorkspaceOcrGeminiKey } from './keys/google-key';
import { isProviderId, PROVIDER_IDS, type ProviderId } from './models/providers';

export interface ConfiguredProvider {
  provider: ProviderId;
  key: string;
}

export function getKeys(): Record<ProviderId, string> {
  const { openaiKey, claudeKey } = loadRawConfig();
  return { gemini: getWorkspaceOcrGeminiKey(), openai: openaiKey, claude: claudeKey };
}

export const hasAnyPersonalKey = () => Object.values(getKeys()).some(Boolean);

/** The user's choice, or the best of those with a key. */
export function getActiveProvider(): ProviderId {
  const keys = getKeys();
  const { activeProvider } = loadRawConfig();
  if (activeProvider && keys[activeProvider]) return activeProvider;
  return (['claude', 'openai', 'gemini'] as const).find((provider) => keys[provider]) ?? 'gemini';
}

export function setActiveProvider(provider: ProviderId): boolean {
  if (!isProviderId(provider)) return false;
  saveRawConfig({ ...loadRawConfig(), activeProvider: provider });
  return true;
}

export function getOrderedConfiguredProviders(): ConfiguredProvider[] {
  const keys = getKeys();
  const active = getActiveProvider();
  const order = [active, ...PROVIDER_IDS.filter((provider) => provider !== active)];
  return order.flatMap((provider) => (keys[provider] ? [{ provider, key: keys[provider] }] : []));
}
