/** Which paid providers have run out of credit, per workspace, and why the last call went to another one. */

import { readLocalJson, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { emitter } from '../core/emitter';
import { workspaceName } from './keys/key-marks';
import type { ApiError } from './models/http';
import type { ProviderId } from './models/providers';

/** Keys, the preferred provider or a provider's credit have changed. */
export const aiKeysChanged = emitter();

const QUOTA_COOLDOWN_MS = 600_000;

export interface ProviderHealth {
  status: 'ok' | 'quota_exhausted';
  code: string;
  message: string;
  at: number;
  /** While it runs, the provider isn't asked. The status stays until a call succeeds. */
  isCooldownActive: boolean;
}

export interface ProviderFallbackInfo {
  provider: 'openai' | 'claude';
  reason: 'quota_exhausted';
  code: string;
  message: string;
}

type HealthMap = Partial<Record<ProviderId, Omit<ProviderHealth, 'isCooldownActive'>>>;

const storageKey = (): StoredKey => `multi_ai_health_v1_zodaz_${workspaceName()}`;
const healthMap = (): HealthMap => Object(readLocalJson<HealthMap>(storageKey()));

function save(map: HealthMap): void {
  writeLocal(storageKey(), JSON.stringify(map));
  aiKeysChanged.emit();
}

export function getProviderHealth(provider: ProviderId): ProviderHealth {
  const record = healthMap()[provider];
  if (!record) return { status: 'ok', code: '', message: '', at: 0, isCooldownActive: false };
  const age = Date.now() - record.at;
  return {
    status: 'quota_exhausted',
    code: record.code || 'insufficient_quota',
    message: record.message || '',
    at: record.at,
    isCooldownActive: age >= 0 && age < QUOTA_COOLDOWN_MS,
  };
}

export function clearProviderHealth(provider: ProviderId): void {
  const { [provider]: record, ...others } = healthMap();
  if (record) save(others);
}

let lastFallback: ProviderFallbackInfo | null = null;
export const getLastFallback = () => lastFallback;
export const clearLastFallback = () => {
  lastFallback = null;
};

/** The provider gives way to the next one. */
export function noteFallback(
  provider: ProviderFallbackInfo['provider'],
  code: string,
  message: string,
): void {
  lastFallback = { provider, reason: 'quota_exhausted', code, message: message.slice(0, 160) };
}

export function noteNoCredit(provider: ProviderId, code: string, message: string): void {
  const record = { status: 'quota_exhausted', code, message: message.slice(0, 160), at: Date.now() };
  save({ ...healthMap(), [provider]: record });
}

const BILLING_WORDS =
  /insufficient_quota|billing_hard_limit|credit balance is too low|exceeded your current quota|purchase credits|billing_not_active|account is not active/i;

/** Tells an account without credit from one that asks too fast. */
export const isBillingError = ({ code, type, message }: ApiError) =>
  BILLING_WORDS.test(`${code} ${type} ${message}`);
