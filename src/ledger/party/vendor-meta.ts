/** The parties' ledger settings on this device, per workspace. */
import { command } from '../../core/command';
import { readLocalJson, writeLocal } from '../../core/local-storage';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { TaggedSetting } from './memo-tags';

type DeviceOnlySetting = 'ceo' | 'bizItem' | 'phone1' | 'mobile' | 'fax' | 'userMemo';
export type VendorMetaEntry = Partial<Record<TaggedSetting | DeviceOnlySetting, string>>;

/** By party name. It goes into backups as JSON, so it is a record; it has no prototype, so any name is a safe key. */
export type VendorMetaMap = Readonly<Record<string, VendorMetaEntry | undefined>>;

let cache: { key: string; map: VendorMetaMap } | undefined;

const storageKey = () => `zodaz_vendor_meta_v1_${state.workspaceId || 'default'}`;

function toMap(value: unknown): VendorMetaMap {
  const map = Object.create(null);
  if (!value || typeof value !== 'object' || Array.isArray(value)) return map;
  for (const [name, entry] of Object.entries(value)) {
    if (!entry || typeof entry !== 'object') continue;
    map[name] = Object.fromEntries(Object.entries(entry).map(([key, field]) => [key, String(field ?? '')]));
  }
  return map;
}

/** The same object until the map or the workspace changes. */
export const getVendorMetaMap = command('getVendorMetaMap', (): VendorMetaMap => {
  const key = storageKey();
  if (cache?.key !== key) cache = { key, map: toMap(readLocalJson(key)) };
  return cache.map;
});

/** False when localStorage refuses it: the settings then hold only until the page is closed. */
export const saveVendorMetaMap = command('saveVendorMetaMap', (map: unknown): boolean => {
  cache = { key: storageKey(), map: toMap(map) };
  return writeLocal(cache.key, JSON.stringify(cache.map));
});

/** Lays the fields over the party's entry. False as for `saveVendorMetaMap`. */
export function setVendorExtraMeta(party: string, fields: VendorMetaEntry): boolean {
  const name = party.trim();
  const map = getVendorMetaMap();
  return !name || saveVendorMetaMap({ ...map, [name]: { ...map[name], ...fields } });
}

export function removeVendorMeta(names: readonly string[]): boolean {
  const map = getVendorMetaMap();
  if (!names.some((name) => map[name])) return true;
  return saveVendorMetaMap(Object.fromEntries(Object.entries(map).filter(([name]) => !names.includes(name))));
}

export const warnSettingsNotSaved = () =>
  showToast(
    '⚠️ 이 기기의 저장 공간이 부족해 장부 설정 일부를 저장하지 못했습니다. 공간을 비운 뒤 다시 저장해 주세요.',
    'warn',
  );
