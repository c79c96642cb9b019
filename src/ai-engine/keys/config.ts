/** The OpenAI and Claude keys, their models and the preferred provider, per workspace. */

import { readLocal, readLocalJson, removeLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { hostBridge, saveHostConfig } from '../../core/host';
import { state } from '../../core/state';
import { plainText } from '../../core/values/text';
import { aiKeysChanged } from '../health';
import { isProviderId, type ProviderId } from '../models/providers';
import { readMarks, workspaceName } from './key-marks';

/**
 * These names are also parts of field names: `${provider}Key` has to match a field of
 * MultiAiConfig.
 */
export type PaidProvider = 'openai' | 'claude';

export interface MultiAiConfig {
  activeProvider: ProviderId | '';
  openaiKey: string;
  claudeKey: string;
  /** Found when the key was verified. */
  openaiModels: string[] | null;
  claudeModels: string[] | null;
}

const PREFIX = 'multi_ai_cfg_v1_zodaz_' as const;
const DEVICE_COPY: StoredKey = `${PREFIX}_local_device__`;
const workspaceCopy = (): StoredKey => `${PREFIX}${workspaceName()}`;
/**
 * Kept apart from the config because an empty key alone can't tell a released provider from one
 * that never had a key.
 */
const releaseFlag = (provider: PaidProvider): StoredKey => `${PREFIX}${workspaceName()}_cleared_${provider}`;

export const isReleased = (provider: PaidProvider) => readLocal(releaseFlag(provider)) === '1';
export const noteReleased = (provider: PaidProvider) => writeLocal(releaseFlag(provider), '1');
export const forgetReleased = (provider: PaidProvider) => removeLocal(releaseFlag(provider));

const listOf = (value: unknown): string[] | null =>
  Array.isArray(value) ? value.filter((model): model is string => typeof model === 'string') : null;

/**
 * Takes one stored record whole, the workspace's or else the device's, without merging the two.
 * Only an empty provider or key is then looked up in the host's config; model lists have no such
 * fallback.
 */
export function loadRawConfig(): MultiAiConfig {
  const stored = Object(
    readLocalJson<MultiAiConfig>(workspaceCopy()) ?? readLocalJson<MultiAiConfig>(DEVICE_COPY),
  ) as Partial<MultiAiConfig>;
  const onHost = Object(state.config.multiAiCfg) as Partial<MultiAiConfig>;
  const active = stored.activeProvider || onHost.activeProvider;
  // The host's copy belongs to the PC: it must not bring back a key that this workspace has released.
  const keyOf = (provider: PaidProvider) =>
    plainText(stored[`${provider}Key`]) || (isReleased(provider) ? '' : plainText(onHost[`${provider}Key`]));
  return {
    activeProvider: isProviderId(active) ? active : '',
    openaiKey: keyOf('openai'),
    claudeKey: keyOf('claude'),
    openaiModels: listOf(stored.openaiModels),
    claudeModels: listOf(stored.claudeModels),
  };
}

/** What other workspaces on this device may use: a colleague's key is for the firm's alone. */
function ownPart(config: MultiAiConfig): MultiAiConfig {
  // The earlier device copy is needed because a colleague's key must not replace it: with "A" on
  // the device and a firm's key "B" in this workspace, the result keeps "A".
  const [marks, before] = [readMarks(), Object(readLocalJson(DEVICE_COPY)) as Partial<MultiAiConfig>];
  const keyOf = (provider: PaidProvider) =>
    marks[provider]?.isFirms ? plainText(before[`${provider}Key`]) : config[`${provider}Key`];
  return { ...config, openaiKey: keyOf('openai'), claudeKey: keyOf('claude') };
}

/**
 * A colleague's key must be marked before it is saved, as adopt does, because ownPart goes by the
 * marks of this moment.
 */
export function saveRawConfig(config: MultiAiConfig): void {
  // Worked out before the writes, as it reads the device copy that is about to be replaced.
  const multiAiCfg = ownPart(config);
  writeLocal(workspaceCopy(), JSON.stringify(config));
  writeLocal(DEVICE_COPY, JSON.stringify(multiAiCfg));
  if (hostBridge()) {
    // loadRawConfig falls back to this state, so it must not keep the old keys until the host's
    // file is read again.
    state.config = { ...state.config, multiAiCfg };
    saveHostConfig({ multiAiCfg }).catch(() => {});
  }
  // Comes last, so that listeners who load the config again find the new one.
  aiKeysChanged.emit();
}
