/**
 * A party's ledger settings by its name, as backups hold them. They stand in the shared client record. Earlier versions
 * kept some of them on this device alone: those move there.
 */

import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { mayChangeRow } from '../../core/data/editing';
import { commitRows, type SaveOutcome } from '../../core/data/rows';
import { readLocalJson, removeLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { state } from '../../core/state';
import type { ClientRecord } from '../../core/types';
import { isRecord } from '../../core/values/json';
import { _getFastClientByNameMap } from './client-index';
import { clientNameOf, DEFAULT_CATEGORY, readClient } from './client-record';
import {
  readMemoTags,
  TAGGED_SETTINGS,
  type TaggedSettings,
  withMemoTags,
  withoutMemoTags,
} from './memo-tags';

interface PartySettings extends TaggedSettings {
  phone1?: string;
  userMemo?: string;
}

interface StoredSettings extends PartySettings {
  /** The client record's memo when an earlier version stored the settings beside it. */
  recordMemo?: string;
}

/** By party name. It goes into backups as JSON, so it is a record; it has no prototype, so any name is a safe key. */
export type VendorMetaMap = Readonly<Record<string, PartySettings | undefined>>;

export const getVendorMetaMap = command(
  'getVendorMetaMap',
  derived([_getFastClientByNameMap], (): VendorMetaMap => {
    const map = Object.create(null);
    for (const card of _getFastClientByNameMap().values()) {
      const { name, memo, phone } = readClient(card);
      map[name] = { ...readMemoTags(memo), phone1: phone, userMemo: withoutMemoTags(memo) };
    }
    return map;
  }),
);

/** What they say of a party that nobody has touched. */
const DEFAULTS: TaggedSettings = {
  tradeMethod: '외상거래',
  balanceReport: 'print',
  category: DEFAULT_CATEGORY,
};

/** The card with what only the settings say; itself when that is nothing. What the card says has been typed since. */
function withSettings(card: ClientRecord, settings: StoredSettings): ClientRecord {
  const { memo, phone } = readClient(card);
  const [tags, former] = [readMemoTags(memo), readMemoTags(settings.recordMemo ?? '')];
  // Which details are a site's is only known of those on the card.
  const missing = TAGGED_SETTINGS.filter(
    (key) =>
      settings[key] && !tags[key] && !former[key] && key !== 'ofSite' && settings[key] !== DEFAULTS[key],
  );
  const text = withoutMemoTags(memo);
  const isTextLost = !text && settings.userMemo && !withoutMemoTags(settings.recordMemo ?? '');
  if (!missing.length && !isTextLost && (phone || !settings.phone1)) return card;
  const added = Object.fromEntries(missing.map((key) => [key, settings[key]]));
  return {
    ...card,
    memo: [withMemoTags(memo, added), isTextLost && settings.userMemo].filter(Boolean).join(' '),
    ...(!phone && settings.phone1 && { contact_phone: settings.phone1 }),
  };
}

/** Outside input: what isn't text is none. */
export function readSettings(map: unknown): Map<string, StoredSettings> {
  const entries = isRecord(map) ? Object.entries(map) : [];
  return new Map(
    entries.flatMap(([name, entry]) => {
      if (!isRecord(entry)) return [];
      const texts = Object.entries(entry).map(([key, value]) => [key, String(value ?? '').trim()]);
      return [[name.trim(), Object.fromEntries(texts)]];
    }),
  );
}

const codeOf = ({ memo }: ClientRecord) => readMemoTags(memo ?? '').code ?? '';

/** The cards with their settings. Which party had a number first is on its card: nobody else gets that number. */
export function withAllSettings(
  cards: readonly ClientRecord[],
  settings: ReadonlyMap<string, StoredSettings>,
): ClientRecord[] {
  const codes = new Set(cards.map(codeOf));
  return cards.map((card) => {
    const own = settings.get(clientNameOf(card)) ?? {};
    const complete = withSettings(card, codes.has(own.code ?? '') ? { ...own, code: '' } : own);
    codes.add(codeOf(complete));
    return complete;
  });
}

function cardsWith(settings: ReadonlyMap<string, StoredSettings>): ClientRecord[] {
  const cards = state.clients.filter((card) => !card.is_deleted);
  return withAllSettings(cards, settings).filter((card, at) => card !== cards[at]);
}

/** Adds to the clients' cards what only the map says. */
command(
  'saveVendorMetaMap',
  (map: unknown): Promise<SaveOutcome> => commitRows({ cal_clients: cardsWith(readSettings(map)) }),
);

/** A party without a card is gone, or is called otherwise: its entry waits, should the card come back. */
export async function moveSettingsToCards(): Promise<void> {
  const key: StoredKey = `zodaz_vendor_meta_v1_${state.workspaceId}`;
  const settings = readSettings(readLocalJson(key));
  const moving = [...settings.keys()].filter((name) => _getFastClientByNameMap().has(name));
  if (!moving.length) return;
  const cards = cardsWith(settings);
  if (!cards.every((card) => mayChangeRow('cal_clients', card))) return;
  if (cards.length && (await commitRows({ cal_clients: cards })) === 'failed') return;
  for (const name of moving) settings.delete(name);
  if (settings.size) writeLocal(key, JSON.stringify(Object.fromEntries(settings)));
  else removeLocal(key);
}
