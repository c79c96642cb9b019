/** The parties of one side with their figures for a period. A change recomputes only the parties that it touches. */

import { clientNameOf } from '../../books/party/client-record';
import { getPartyMasterConfig, type PartyMasterConfig } from '../../books/party/master';
import { sumOf } from '../../books/rules/amounts';
import { getDatedLedger, getDatedLedgers, type Ledger } from '../../books/rules/ledger/ledgers';
import { derived } from '../../core/data/derived';
import { perInputs } from '../../core/data/event-views';
import { state } from '../../core/state';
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
  card: ReturnType<typeof describeParty>;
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

/** What is the same in every period, with what the party search compares: lower case without spaces, and its initial consonants. */
function describeParty(name: string, config: PartyMasterConfig) {
  const ceoName = config.manager || config.ceo;
  const phone = config.phone || config.mobile;
  const hayNoSpace = compactName([name, config.bookName || name, config.code, ceoName, phone].join(''));
  return { ...config, ceoName, phone, hayNoSpace, chosung: getKoreanChosung(hayNoSpace) };
}
const descriptions = perInputs<string, ReturnType<typeof describeParty>>();

/** The entry of any name, listed or not. */
export function ensureVendorEntry(name: string, isSales: boolean, filter: PeriodFilter): PsmPartyEntry {
  const config = getPartyMasterConfig(name, isSales ? 'sales' : 'purchase');
  const card = descriptions(name, [config], () => describeParty(name, config));
  const figures = partyFigures(getDatedLedger(name, isSales), filter);
  const bankAccount = config.bankAccount || figures.bankAccount;
  // A spread takes six times as long, and there are thousands of parties.
  return Object.assign(figures, { name, card, bankAccount });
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

/** `parties` are sorted by name. */
function summarize(parties: readonly PsmPartyEntry[]) {
  const unpaidParties = parties
    .filter((party) => party.unpaidAmount > 0)
    .sort((a, b) => b.unpaidAmount - a.unpaidAmount);
  return {
    parties,
    /** Largest amount first. */
    unpaidParties,
    totalUnpaid: sumOf(unpaidParties, (party) => party.unpaidAmount),
    /** Open amounts of the period's days after today, which the others leave out. */
    planned: sumOf(parties, (party) => party.planned),
    unpaidRowCount: sumOf(unpaidParties, (party) => party.unpaidCount),
    creditPartyCount: parties.filter((party) => party.prepaidCredit > 0).length,
    totalCredit: sumOf(parties, (party) => party.prepaidCredit),
    periodRowCount: sumOf(parties, (party) => party.periodRowCount),
  };
}

export type SideOverview = ReturnType<typeof summarize>;

const overviews = perInputs<boolean, SideOverview>();
const sortedNames = perInputs<boolean, readonly string[]>();
const entries = perInputs<string, PsmPartyEntry>();

/** The same record until something in it changes, and the same entry for every party that hasn't. */
export function getSideOverview(isSales: boolean, filter: PeriodFilter): SideOverview {
  const period = JSON.stringify([filter, today()]);
  const registered = registeredParties();
  const ledgers = getDatedLedgers(isSales);
  return overviews(isSales, [registered, ledgers, period], () => {
    const role = isSales ? 'sales' : 'purchase';
    const tagged = [...registered].flatMap(([name, client]) =>
      client.isTagged && client.role === role ? name : [],
    );
    const names = [...new Set([...tagged, ...ledgers.keys()])];
    // A change seldom brings a new party, and sorting them takes longer than all the rest.
    const parties = sortedNames(isSales, names, () => names.toSorted(compareNames)).flatMap((name) => {
      const ledger = ledgers.get(name) ?? NO_ROWS;
      const entry = entries(`${role} ${name}`, [ledger, registered, period], () =>
        ensureVendorEntry(name, isSales, filter),
      );
      const client = registered.get(name);
      const isListed = client?.role === role && (client.isTagged || ledger.length > 0);
      return entry.isActive || isListed ? entry : [];
    });
    return summarize(parties);
  });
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
    ? parties.filter(({ card }) => card.hayNoSpace.includes(wanted) || card.chosung.includes(wanted))
    : parties;
}

const OVERDUE_AFTER_DAYS = 30;

/** The age in days of the party's oldest open statement once it is overdue, else 0. */
export function overdueDays({ unpaidAmount, oldestUnpaidDate }: PsmPartyEntry): number {
  const days = oldestUnpaidDate ? daysBetween(oldestUnpaidDate, today()) : 0;
  return unpaidAmount > 0 && days >= OVERDUE_AFTER_DAYS ? days : 0;
}
