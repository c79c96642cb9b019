/** Settings of this device: localStorage first, then the host's configuration, then a default. */
import type { AppConfig } from '../../main/config-types';
import { readLocal, readLocalNumber, writeLocal } from '../core/device/local-storage';
import { saveHostConfig } from '../core/host';
import { state } from '../core/state';

export const textSetting = (key: string, field: keyof AppConfig, fallback: string): string =>
  readLocal(key) || String(state.config[field] ?? '') || fallback;

export const numberSetting = (key: string, field: keyof AppConfig, fallback: number): number =>
  readLocalNumber(key) ?? (Number(state.config[field]) || fallback);

export function keepSetting(key: string, field: keyof AppConfig, value: string | number) {
  writeLocal(key, String(value));
  void saveHostConfig({ [field]: value });
}
