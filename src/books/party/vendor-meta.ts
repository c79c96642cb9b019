/** The parties' ledger settings on this device, per workspace. */

import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { _getFastClientByNameMap } from './client-index';
import { readClient } from './client-record';
import { readMemoTags, TAGGED_SETTINGS, type TaggedSetting, withoutMemoTags } from './memo-tags';

type DeviceOnlySetting = 'ceo' | 'bizItem' | 'phone1' | 'mobile' | 'fax' | 'userMemo';
export type PartySettings = Partial<Record<TaggedSetting | DeviceOnlySetting, string>>;

interface VendorMetaEntry extends PartySettings {
  /** The client record's memo and phone when the entry was written. */
  recordMemo?: string;
  recordPhone?: string;
}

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

// Another window of the browser has saved a party: written from this one's map, its settings would be lost.
globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === cache?.key) cache = undefined;
});

function storedMap(): VendorMetaMap {
  const key = storageKey();
  if (cache?.key !== key) cache = { key, map: toMap(readLocalJson(key)) };
  return cache.map;
}

/** The part of a party's client record that its entry would hide. */
function sharedValuesOf(name: string) {
  const record = _getFastClientByNameMap().get(name);
  if (!record) return undefined;
  const { memo, phone } = readClient(record);
  return { recordMemo: memo, recordPhone: phone };
}

/** An entry wins over the client record, so it takes over whatever was changed there after it was written. */
function withRecordChanges(name: string, entry: VendorMetaEntry): VendorMetaEntry {
  const { recordMemo, recordPhone } = entry;
  const shared = sharedValuesOf(name);
  if (!shared || recordMemo === undefined) return entry;
  if (shared.recordMemo === recordMemo && shared.recordPhone === recordPhone) return entry;
  const next = { ...entry, ...shared };
  const [before, after] = [readMemoTags(recordMemo), readMemoTags(shared.recordMemo)];
  for (const key of TAGGED_SETTINGS) if (before[key] !== after[key]) next[key] = after[key] ?? '';
  const userMemo = withoutMemoTags(shared.recordMemo);
  if (userMemo !== withoutMemoTags(recordMemo)) next.userMemo = userMemo;
  if (shared.recordPhone !== recordPhone) next.phone1 = shared.recordPhone;
  return next;
}

function buildCurrentMap(): VendorMetaMap {
  const map = Object.create(null);
  for (const [name, entry] of Object.entries(storedMap())) map[name] = withRecordChanges(name, entry!);
  return map;
}

/** The same object until the map, a client record or the workspace changes. */
export const getVendorMetaMap = command(
  'getVendorMetaMap',
  derived(['cal_clients'], buildCurrentMap, storedMap),
);

/** False when localStorage refuses it: the settings then hold only until the page is closed. */
export const saveVendorMetaMap = command('saveVendorMetaMap', (map: unknown): boolean => {
  cache = { key: storageKey(), map: toMap(map) };
  return writeLocal(cache.key, JSON.stringify(cache.map));
});

/** Lays the fields over the party's entry; save its client record first. False as for `saveVendorMetaMap`. */
export function setVendorExtraMeta(party: string, fields: PartySettings): boolean {
  const name = party.trim();
  const map = getVendorMetaMap();
  return !name || saveVendorMetaMap({ ...map, [name]: { ...map[name], ...fields, ...sharedValuesOf(name) } });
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
