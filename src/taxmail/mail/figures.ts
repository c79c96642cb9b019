/** What a statement mail says about a party and a period. */

import type { StatementDetails } from '../../books/rules/types';
import { lastDayOf } from '../../core/values/dates';
import { isBillable } from '../months';

export const ALL_MONTHS = '__ALL__';

export interface StatementPeriod {
  /** A month, or `ALL_MONTHS` with open bounds. */
  ym: string;
  startDate: string;
  endDate: string;
  periodLabel: string;
}

export const periodOf = (ym: string): StatementPeriod =>
  ym === ALL_MONTHS
    ? { ym, startDate: '', endDate: '', periodLabel: '전체 기간' }
    : {
        ym,
        startDate: `${ym}-01`,
        endDate: lastDayOf(ym),
        periodLabel: `${ym.slice(0, 4)}년 ${Number(ym.slice(5))}월`,
      };

export interface PartyFigures {
  name: string;
  count: number;
  total: number;
  /** What the party still owes today of what came before the period. */
  carryUnpaid: number;
  /** The same up to the period's end. */
  unpaid: number;
}

export const noFigures = (name: string): PartyFigures => ({
  name,
  count: 0,
  total: 0,
  carryUnpaid: 0,
  unpaid: 0,
});

/** Open amounts less unspent credit, as things stand today. */
function balancesOf(rows: readonly StatementDetails[], isCounted: (date: string) => boolean) {
  const balances = new Map<string, number>();
  for (const { vendorName, date, unpaidAmount, unallocatedCredit } of rows) {
    if (isCounted(date))
      balances.set(vendorName, (balances.get(vendorName) ?? 0) + unpaidAmount - unallocatedCredit);
  }
  return balances;
}

/** The parties with statements in the period, in ledger order; then those with only a carry-over. */
export function figuresByParty(
  rows: readonly StatementDetails[],
  { ym, startDate, endDate }: StatementPeriod,
  unpaidOnly: boolean,
): Map<string, PartyFigures> {
  const carried = balancesOf(rows, (date) => date !== '' && date < startDate);
  const balances = balancesOf(rows, (date) => ym === ALL_MONTHS || (date !== '' && date <= endDate));
  const parties = new Map<string, PartyFigures>();
  const partyOf = (name: string) => {
    const party = parties.get(name) ?? {
      ...noFigures(name),
      carryUnpaid: Math.max(0, carried.get(name) ?? 0),
      unpaid: Math.max(0, balances.get(name) ?? 0),
    };
    parties.set(name, party);
    return party;
  };
  for (const row of rows) {
    const isInPeriod = ym === ALL_MONTHS || row.date.startsWith(ym);
    if (!isInPeriod || !isBillable(row) || (unpaidOnly && row.isPaid)) continue;
    const party = partyOf(row.vendorName);
    party.count++;
    party.total += row.totalAmount;
  }
  for (const [name, balance] of carried) if (balance > 0) partyOf(name);
  return parties;
}
