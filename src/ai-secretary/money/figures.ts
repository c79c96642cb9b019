/** What the ledgers say about a party or a month, as the assistant tells it. */
import { sumOf } from '../../books/rules/amounts';
import {
  computePartySignedBalance,
  getPartyLedger,
  getPartyLedgers,
  type Ledger,
} from '../../books/rules/ledgers';
import { comparePsmStatementChrono } from '../../books/rules/order';
import type { EnrichedStatement } from '../../books/rules/types';
import { today } from '../../core/values/dates';

/** Statements that can be open: no notes, and no vouchers. */
export const isStatement = (row: EnrichedStatement) => !row.isZeroMemo && !row.isSettlementHistory;
export const openAmount = (row: EnrichedStatement) => Math.max(0, row.unpaidAmount);

export interface PartyMonth {
  vendorName: string;
  /** `YYYY-MM` */
  curYm: string;
  curCount: number;
  curTotal: number;
  /** Open from earlier months. */
  carryUnpaid: number;
  curUnpaid: number;
  totalUnpaid: number;
}

/** The party's sales up to the end of this month. Credit that no statement has used yet is not taken off. */
export function getVendorUnpaidSummary(vendorName: string): PartyMonth {
  const curYm = today().slice(0, 7);
  const rows = getPartyLedger(vendorName, true).filter(isStatement);
  const current = rows.filter((row) => row.date.startsWith(curYm));
  const carryUnpaid = sumOf(rows, (row) => (row.date < curYm ? openAmount(row) : 0));
  const curUnpaid = sumOf(current, openAmount);
  return {
    vendorName,
    curYm,
    curCount: current.length,
    curTotal: sumOf(current, (row) => row.totalAmount),
    carryUnpaid,
    curUnpaid,
    totalUnpaid: carryUnpaid + curUnpaid,
  };
}

export interface UnpaidParty {
  name: string;
  unpaid: number;
  count: number;
}

/** What a party's ledger adds up to, kept as long as the ledger stays the same. */
const known = new WeakMap<Ledger, { unpaid: number; count: number; first?: EnrichedStatement }>();
function openOf(ledger: Ledger) {
  let figures = known.get(ledger);
  if (!figures) {
    const open = ledger.filter((row) => isStatement(row) && row.unpaidAmount > 0);
    figures = { unpaid: sumOf(open, openAmount), count: open.length, first: open[0] };
    known.set(ledger, figures);
  }
  return figures;
}

/** The largest first; equal ones in the order of their oldest open statement. */
export function getTopUnpaidVendors(limit = 5): UnpaidParty[] {
  return Array.from(getPartyLedgers(true), ([name, ledger]) => ({ name, ...openOf(ledger) }))
    .filter(({ unpaid }) => unpaid > 0)
    .sort((a, b) => b.unpaid - a.unpaid || comparePsmStatementChrono(a.first!, b.first!))
    .slice(0, limit)
    .map(({ name, unpaid, count }) => ({
      name: name === '미지정 매출처' ? '미지정 거래처' : name,
      unpaid,
      count,
    }));
}

export interface MonthTotals {
  total: number;
  unpaid: number;
  count: number;
}

function totalsOf(ym: string, isSales: boolean): MonthTotals {
  const totals = { total: 0, unpaid: 0, count: 0 };
  for (const ledger of getPartyLedgers(isSales).values()) {
    for (const row of ledger) {
      if (!row.date.startsWith(ym) || !isStatement(row) || row.voucherType === 'opening_balance') continue;
      totals.total += row.totalAmount;
      totals.unpaid += openAmount(row);
      totals.count++;
    }
  }
  return totals;
}

/** `ym`: `YYYY-MM`. What was brought in from another book is no turnover. */
export const getMonthlyFinanceSummary = (ym: string) => ({
  ym,
  sales: totalsOf(ym, true),
  purchase: totalsOf(ym, false),
});

export interface HeldCredit {
  name: string;
  /** Positive won. */
  credit: number;
}

/** Parties that have paid, or were paid, more than is open. */
export const creditsHeld = (isSales: boolean): HeldCredit[] =>
  Array.from(getPartyLedgers(isSales).keys(), (name) => ({
    name,
    credit: -computePartySignedBalance(name, isSales),
  })).filter(({ credit }) => credit > 0);
