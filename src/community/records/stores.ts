/** What the community keeps on this device: lists in localStorage, newest first. */
import { readLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';

/** For every workspace of the device. */
export const STORAGE_KEYS = {
  tradePubCache: 'tekvo_pelmo_trade_pub_v1',
  tradePrivVault: 'tekvo_pelmo_trade_priv_v1',
  jobsPubCache: 'tekvo_pelmo_jobs_pub_v1',
  jobsPrivVault: 'tekvo_pelmo_jobs_priv_v1',
  loungePubCache: 'zodaz_pelmo_lounge_cache_v1',
  loungePrivVault: 'tekvo_pelmo_lounge_priv_v1',
  galleryPubCache: 'zodaz_pelmo_gallery_cache_v1',
  galleryPrivVault: 'tekvo_pelmo_gallery_priv_v1',
  sitesPubCache: 'tekvo_pelmo_sites_pub_v1',
} as const;

export const MOST_KEPT = 200;

/** False when the device refuses. */
export const writeJsonArr = (key: StoredKey, list: readonly unknown[], most = MOST_KEPT): boolean =>
  writeLocal(key, JSON.stringify(list.slice(0, most)));

/** The name under which the user last wrote. */
export const savedNickname = (...keys: StoredKey[]): string =>
  keys.map((key) => readLocal(key)?.trim()).find(Boolean) ?? '';

export const textOf = (value: unknown, longest?: number) =>
  typeof value === 'string' ? value.trim().slice(0, longest) : '';
