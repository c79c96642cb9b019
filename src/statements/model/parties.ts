/** The parties of one side with their figures for a period. A change recomputes only the parties that it touches. */

import { clientNameOf } from '../../books/party/client-record';
import { getPartyMasterConfig, type PartyMasterConfig } from '../../books/party/master';
import { sumOf } from '../../books/rules/amounts';
import { getDatedLedger, getDatedLedgers, type Ledger } from '../../books/rules/ledger/ledgers';
import { derived } from '../../core/data/derived';
import { perInputs } from '../../core/data/event-views';
import { state } from '../../core/state';
import type { VatMode } from '../../core/types';
import { daysBetween, today } from '../../core/values/dates';
import { getKoreanChosung } from '../../core/values/hangul';
import { compactName, compareNames } from '../../core/values/text';
import {
  mergeBookStats,
  type PartyFigures,
  type PeriodFilter,
  type PsmBookStat,
  partyFigures,
} from './party-figures';

export interface PsmPartyEntry extends PartyFigures {
  name: string;
  code: string;
  vatCalc: VatMode;
  tradeMethod: string;
  ledgerBook: string;
  bizNumber: string;
  ceoName: string;
  phone: string;
  address: string;
  /** What the party search compares: lower case without spaces, and its initial consonants. */
  hayNoSpace: string;
  chosung: string;
}

export interface SideOverview {
  /** By name. */
  parties: readonly PsmPartyEntry[];
  /** Largest amount first. */
  unpaidParties: readonly PsmPartyEntry[];
  totalUnpaid: number;
  /** Open amounts of the period's days after today, which the others leave out. */
  planned: number;
  unpaidRowCount: number;
  creditPartyCount: number;
  totalCredit: number;
  periodRowCount: number;
}

const NO_ROWS: Ledger = [];
const LEDGER_TAG = /\[(장부번호|매출거래처|매입거래처)/;
const BANKS =
  `카카오뱅크, 토스뱅크, 케이뱅크 (K뱅크), 기업은행, 국민은행, 신한은행, 우리은행, 하나은행, 농협은행,
  새마을금고, 신협, 우체국`.split(/,\s+/);
const SALES_BOOKS = ['외상매출', '보통예금', '카드매출', '현금출납부', ...BANKS, '카드체크기', '신용카드'];
const PURCHASE_BOOKS = ['외상매입', '현금출납부', ...BANKS, '농협카드', '삼성카드', '신용카드'];

export const byName = (a: { name: string }, b: { name: string }) => compareNames(a.name, b.name);

/** For a list in name order, which a stable sort keeps among equals. */
export const byBalance = (a: PsmPartyEntry, b: PsmPartyEntry) =>
  b.unpaidAmount - a.unpaidAmount || b.prepaidCredit - a.prepaidCredit || b.totalAmount - a.totalAmount;

/** What is the same in every period. */
function describeParty(name: string, config: PartyMasterConfig) {
  const { code, vatCalc, tradeMethod, ledgerBook, address, bizNo: bizNumber } = config;
  const ceoName = config.manager || config.ceo;
  const phone = config.phone || config.mobile;
  const hayNoSpace = compactName([name, config.bookName || name, code, ceoName, phone].join(''));
  const chosung = getKoreanChosung(hayNoSpace);
  return {
    ...{ name, code, vatCalc, tradeMethod, ledgerBook, bizNumber, ceoName, phone, address },
    ...{ hayNoSpace, chosung },
  };
}
const descriptions = perInputs<string, ReturnType<typeof describeParty>>();

/** The entry of any name, listed or not. */
export function ensureVendorEntry(name: string, isSales: boolean, filter: PeriodFilter): PsmPartyEntry {
  const config = getPartyMasterConfig(name, isSales ? 'sales' : 'purchase');
  const figures = partyFigures(getDatedLedger(name, isSales), filter);
  const party = descriptions(name, [config], () => describeParty(name, config));
  // Field by field: adding fields to a spread takes six times as long, and there are thousands of parties.
  return {
    name: party.name,
    code: party.code,
    vatCalc: party.vatCalc,
    tradeMethod: party.tradeMethod,
    ledgerBook: party.ledgerBook,
    bizNumber: party.bizNumber,
    ceoName: party.ceoName,
    phone: party.phone,
    address: party.address,
    hayNoSpace: party.hayNoSpace,
    chosung: party.chosung,
    isActive: figures.isActive,
    periodRowCount: figures.periodRowCount,
    statementCount: figures.statementCount,
    totalAmount: figures.totalAmount,
    paidAmount: figures.paidAmount,
    rawNetBalance: figures.rawNetBalance,
    unpaidAmount: figures.unpaidAmount,
    planned: figures.planned,
    prepaidCredit: figures.prepaidCredit,
    unpaidCount: figures.unpaidCount,
    oldestUnpaidDate: figures.oldestUnpaidDate,
    lastDate: figures.lastDate,
    sampleItem: figures.sampleItem,
    books: figures.books,
    bankAccount: config.bankAccount || figures.bankAccount,
  };
}

/** Each client's role, and whether it was entered as a party of the ledger. */
const registeredParties = derived(['cal_clients'], () => {
  const parties = new Map<string, { role: string; isTagged: boolean }>();
  for (const record of state.clients) {
    const name = clientNameOf(record);
    if (record.is_deleted || !name) continue;
    const isTagged = LEDGER_TAG.test(record.memo ?? '') || Boolean(parties.get(name)?.isTagged);
    parties.set(name, { role: getPartyMasterConfig(name).role, isTagged });
  }
  return parties;
});

interface Cache {
  registered: ReturnType<typeof registeredParties>;
  ledgers?: ReadonlyMap<string, Ledger>;
  /** Period and filters, and the day. */
  key?: string;
  /** In name order, whatever the period. */
  entries: Map<string, { ledger: Ledger; key: string; entry: PsmPartyEntry }>;
  overview?: SideOverview;
}

/** By `isSales`. */
const caches = new Map<boolean, Cache>();

function summarize(parties: readonly PsmPartyEntry[]): SideOverview {
  const unpaidParties = parties
    .filter((party) => party.unpaidAmount > 0)
    .sort((a, b) => b.unpaidAmount - a.unpaidAmount);
  return {
    parties,
    unpaidParties,
    totalUnpaid: sumOf(unpaidParties, (party) => party.unpaidAmount),
    planned: sumOf(parties, (party) => party.planned),
    unpaidRowCount: sumOf(unpaidParties, (party) => party.unpaidCount),
    creditPartyCount: parties.filter((party) => party.prepaidCredit > 0).length,
    totalCredit: sumOf(parties, (party) => party.prepaidCredit),
    periodRowCount: sumOf(parties, (party) => party.periodRowCount),
  };
}

/** The same record until something in it changes, and the same entry for every party that hasn't. */
export function getSideOverview(isSales: boolean, filter: PeriodFilter): SideOverview {
  const key = JSON.stringify([filter, today()]);
  const registered = registeredParties();
  const ledgers = getDatedLedgers(isSales);
  let cache = caches.get(isSales);
  if (cache?.registered !== registered) {
    cache = { registered, entries: new Map() };
    caches.set(isSales, cache);
  }
  if (cache.overview && cache.ledgers === ledgers && cache.key === key) return cache.overview;

  const { entries } = cache;
  const knownCount = entries.size;
  const clientOfSide = (name: string) => {
    const client = registered.get(name);
    return client?.role === (isSales ? 'sales' : 'purchase') ? client : undefined;
  };
  const names = cache.ledgers
    ? entries.keys()
    : [...registered.keys()].filter((name) => clientOfSide(name)?.isTagged);
  for (const name of new Set([...names, ...ledgers.keys()])) {
    const ledger = ledgers.get(name) ?? NO_ROWS;
    const known = entries.get(name);
    if (known?.ledger !== ledger || known.key !== key)
      entries.set(name, { ledger, key, entry: ensureVendorEntry(name, isSales, filter) });
  }
  if (entries.size !== knownCount)
    cache.entries = new Map([...entries].sort(([a], [b]) => compareNames(a, b)));

  const listed = [...cache.entries.values()].filter(({ ledger, entry }) => {
    const client = clientOfSide(entry.name);
    return entry.isActive || (client && (client.isTagged || ledger.length > 0));
  });
  Object.assign(cache, { ledgers, key });
  cache.overview = summarize(listed.map(({ entry }) => entry));
  return cache.overview;
}

/** The side's usual books, then every other one that has rows in the period. */
export const getBookStats = (parties: readonly PsmPartyEntry[], isSales: boolean): PsmBookStat[] =>
  mergeBookStats([
    ...(isSales ? SALES_BOOKS : PURCHASE_BOOKS).map((name) => ({ name, count: 0, total: 0 })),
    ...parties.flatMap((party) => party.books),
  ]);

/** By name, book name, code, contact, phone or initial consonants; spaces don't matter. */
export function searchParties(parties: readonly PsmPartyEntry[], query: string): readonly PsmPartyEntry[] {
  const wanted = compactName(query);
  return wanted
    ? parties.filter((party) => party.hayNoSpace.includes(wanted) || party.chosung.includes(wanted))
    : parties;
}

const OVERDUE_AFTER_DAYS = 30;

/** The age in days of the party's oldest open statement once it is overdue, else 0. */
export function overdueDays({ unpaidAmount, oldestUnpaidDate }: PsmPartyEntry): number {
  const days = oldestUnpaidDate ? daysBetween(oldestUnpaidDate, today()) : 0;
  return unpaidAmount > 0 && days >= OVERDUE_AFTER_DAYS ? days : 0;
}
