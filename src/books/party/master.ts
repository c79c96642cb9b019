/** One view of a party: its client record with the tags of its memo, then the defaults. */

import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { slot } from '../../core/slot';
import { state } from '../../core/state';
import { connectionStatus } from '../../core/sync/transfer/status';
import type { ClientRecord, VatMode } from '../../core/types';
import { groupBy } from '../../core/values/groups';
import { firmVatMode } from '../profile';
import { readVatMode } from '../rules/amounts';
import { bookForPayment, bookForStatement, creditBook } from '../rules/books';
import type { LedgerSide } from '../rules/types';
import { _getFastClientByNameMap } from './client-index';
import { type ClientProfile, clientNameOf, DEFAULT_CATEGORY, readClient } from './client-record';
import {
  isOfSite,
  type PartyRole,
  ROLE_MARKERS,
  readMemoTags,
  TAGGED_SETTINGS,
  type TaggedSettings,
  withoutMemoTags,
} from './memo-tags';
import { isTaxedClient, vatUsages } from './usual-vat';
import { resolveParty } from './vendors';

/** The memo without its tags. For booking use `pickLedgerBook`: `ledgerBook` may be the credit book of the other side. */
export interface PartyMasterConfig extends ClientProfile, Omit<Required<TaggedSettings>, 'role' | 'vatCalc'> {
  /** What callers of the command call `bizNumber`, `location` and `phone`. */
  bizNo: string;
  address: string;
  phone1: string;
  /** A client record exists. */
  exists: boolean;
  role: PartyRole;
  /** As it was set, else as the party's deals tell. */
  vatCalc: VatMode;
}

const DEFAULT_SETTINGS: Required<TaggedSettings> = {
  code: '',
  bookName: '',
  role: '',
  vatCalc: 'inclusive',
  tradeMethod: '외상거래',
  ledgerBook: '',
  bankAccount: '',
  balanceReport: 'print',
  spellings: '',
  category: DEFAULT_CATEGORY,
  ceo: '',
  bizItem: '',
  mobile: '',
  fax: '',
  ofSite: '',
};

export const findClient = (name: string): ClientRecord | undefined =>
  _getFastClientByNameMap().get(name.trim());

export function getVendorExtraMeta(party: string): Required<TaggedSettings> & { vatCalc: VatMode } {
  const tags = readMemoTags(findClient(party)?.memo ?? '');
  const settings = { ...DEFAULT_SETTINGS };
  for (const key of TAGGED_SETTINGS) settings[key] = tags[key] || DEFAULT_SETTINGS[key];
  return { ...settings, vatCalc: readVatMode(settings.vatCalc) ?? 'inclusive' };
}

/** What somebody has set for the party. */
export const ownVatMode = (party: string): VatMode | undefined =>
  readVatMode(readMemoTags(findClient(party)?.memo ?? '').vatCalc);

/** What a customer pays in all holds the VAT, unless there is none on his prices. */
export const vatModeOfWhole = (party: string): VatMode =>
  ownVatMode(resolveParty(party).name) === 'none' ? 'none' : 'inclusive';

const toRole = (value: string | undefined) =>
  value === 'sales' || value === 'purchase' || value === 'other' ? value : undefined;

export function roleOfClient({ grade, memo }: ClientProfile): PartyRole {
  const isSupplier = grade === 'partner' || memo.includes(ROLE_MARKERS.purchase);
  return toRole(readMemoTags(memo).role) ?? (isSupplier ? 'purchase' : 'sales');
}

const cardsByCode = derived([_getFastClientByNameMap], () =>
  groupBy(_getFastClientByNameMap().values(), ({ memo }) => readMemoTags(memo ?? '').code),
);

const endingOf = (id: string) =>
  100 + [...id].reduce((sum, char) => (sum * 31 + char.charCodeAt(0)) % 900, 0);

/** The party's editor, where the number can be typed, always stores the book's name too. */
const hasChosenCode = ({ memo }: ClientRecord) => Boolean(readMemoTags(memo ?? '').bookName);

/**
 * Two devices that add a party at the same moment give both the same number. One of them then has an ending, the same on
 * every device. A number that somebody has chosen stays.
 */
function distinctCode(code: string, card: ClientRecord | undefined): string {
  const cards = cardsByCode().get(code) ?? [];
  if (!code || !card || cards.length < 2 || hasChosenCode(card)) return code;
  const isTaken = cards.some(
    (other) => clientNameOf(other) !== clientNameOf(card) && (other.id < card.id || hasChosenCode(other)),
  );
  return isTaken ? `${code}-${endingOf(card.id)}` : code;
}

/** How prices for the party are meant where nobody has said so. What is bought costs what the supplier's paper says. */
export function impliedVatMode(card: Omit<PartyMasterConfig, 'exists'>): VatMode {
  if (card.role === 'purchase') return 'inclusive';
  return isTaxedClient(card) ? 'exclusive' : firmVatMode();
}

function buildConfig(asked: string, side: LedgerSide): PartyMasterConfig {
  const record = asked ? findClient(resolveParty(asked).name) : undefined;
  const client = readClient(record);
  const name = client.name || asked;
  const settings = getVendorExtraMeta(name);
  const role = toRole(settings.role) ?? (record ? roleOfClient(client) : side);
  const config = {
    ...client,
    ...settings,
    ...{ bizNo: client.bizNumber, address: client.location, phone1: client.phone },
    exists: Boolean(record),
    name,
    code: distinctCode(settings.code, record),
    role,
    ceo: settings.ceo || (isOfSite(client.memo, 'manager') ? '' : client.manager),
    bizType: name && (client.bizType || settings.category),
    manager: client.manager || settings.ceo,
    ledgerBook: settings.ledgerBook || creditBook(role === 'sales'),
    memo: withoutMemoTags(client.memo),
  };
  return ownVatMode(name) ? config : { ...config, vatCalc: impliedVatMode(config) };
}

const cachedConfigs = derived(
  ['cal_clients', vatUsages, firmVatMode],
  () => new Map<string, PartyMasterConfig>(),
);

/** The side of the ledger that the user is looking at. */
export const shownSide = slot<() => LedgerSide>('shownSide');

/** Finds a party however its name or its book's name was typed. `side` gives an unknown party its role and book. */
export const getPartyMasterConfig = command(
  'getPartyMasterConfig',
  (party: string, side: LedgerSide = shownSide() ?? 'purchase'): PartyMasterConfig => {
    const name = party.trim();
    const cache = cachedConfigs();
    const key = `${side}:${name}`;
    if (!cache.has(key)) cache.set(key, buildConfig(name, side));
    return cache.get(key)!;
  },
);

/** The book for a party's new statement on one side. */
export const pickLedgerBook = (party: string, isSales: boolean) =>
  bookForStatement(getPartyMasterConfig(party).ledgerBook, isSales);

/** The book for a party's new collection, payment or advance. */
export const pickPaymentBook = (party: string) => bookForPayment(getPartyMasterConfig(party).ledgerBook);

/** What an offline device adds to a number, which another one may be giving to somebody else. */
const OFFLINE = /-\d{3}$/;

export function getNextErpPartyCode(): string {
  const codes = state.clients.map((record) =>
    record.is_deleted ? '' : (readMemoTags(record.memo ?? '').code ?? '').replace(OFFLINE, ''),
  );
  const next = codes.reduce(
    (highest, code) => (/^\d+$/.test(code) ? Math.max(highest, Number(code)) : highest),
    1000,
  );
  const isOffline = connectionStatus().connection === 'failed';
  return `${next + 1}${isOffline ? `-${100 + Math.floor(Math.random() * 900)}` : ''}`;
}
