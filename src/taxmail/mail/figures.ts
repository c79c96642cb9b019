/** What a statement mail says about a party and a period. */
import type { StatementDetails } from '../../books/rules/types';
import { isBillable, lastDayOf } from '../months';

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
  /** What is still open today of the statements before the period. */
  carryUnpaid: number;
  /** The carry-over and what is open of the period. */
  unpaid: number;
}

export const noFigures = (name: string): PartyFigures => ({
  name,
  count: 0,
  total: 0,
  carryUnpaid: 0,
  unpaid: 0,
});

/** The parties with statements in the period, in ledger order; then those with only a carry-over. */
export function figuresByParty(
  rows: readonly StatementDetails[],
  { ym, startDate }: StatementPeriod,
  unpaidOnly: boolean,
): Map<string, PartyFigures> {
  const parties = new Map<string, PartyFigures>();
  const partyOf = ({ vendorName }: StatementDetails) => {
    if (!parties.has(vendorName)) parties.set(vendorName, noFigures(vendorName));
    return parties.get(vendorName)!;
  };
  for (const row of rows) {
    const isInPeriod = ym === ALL_MONTHS || row.date.startsWith(ym);
    if (!isInPeriod || !isBillable(row) || (unpaidOnly && row.isPaid)) continue;
    const party = partyOf(row);
    party.count++;
    party.total += row.totalAmount;
    party.unpaid += row.unpaidAmount;
  }
  for (const row of rows) {
    if (!row.date || row.date >= startDate || row.isSettlementHistory || row.unpaidAmount <= 0) continue;
    const party = partyOf(row);
    party.carryUnpaid += row.unpaidAmount;
    party.unpaid += row.unpaidAmount;
  }
  return parties;
}
