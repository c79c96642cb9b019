/** What the community keeps on this device: lists in localStorage, newest first. */
import { readLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';

export const MOST_KEPT = 200;

/** False when the device refuses. */
export const writeJsonArr = (key: StoredKey, list: readonly unknown[], most = MOST_KEPT): boolean =>
  writeLocal(key, JSON.stringify(list.slice(0, most)));

/** The name under which the user last wrote. */
export const savedNickname = (...keys: StoredKey[]): string =>
  keys.map((key) => readLocal(key)?.trim()).find(Boolean) ?? '';

export const textOf = (value: unknown, longest?: number) =>
  typeof value === 'string' ? value.trim().slice(0, longest) : '';
