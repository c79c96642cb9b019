/** Settings of this device: localStorage first, then the host's configuration, then a default. */
import type { AppConfig } from '../../main/config-types';
import { readLocal, readLocalNumber, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { saveHostConfig } from '../core/host';
import { state } from '../core/state';

/**
 * An empty text counts as missing, both on the device and in the configuration.
 */
export const textSetting = (key: StoredKey, field: keyof AppConfig, fallback: string): string =>
  readLocal(key) || String(state.config[field] ?? '') || fallback;

/**
 * A 0 read from the device is kept, since `??` passes over only null and undefined. A 0 or an
 * unreadable number in the configuration gives the fallback.
 */
export const numberSetting = (key: StoredKey, field: keyof AppConfig, fallback: number): number =>
  readLocalNumber(key) ?? (Number(state.config[field]) || fallback);

/**
 * Nobody waits for the host.
 */
export function keepSetting(key: StoredKey, field: keyof AppConfig, value: string | number) {
  writeLocal(key, String(value));
  void saveHostConfig({ [field]: value });
}
