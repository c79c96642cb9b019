/** What the ledgers say about a party or a month, as the assistant tells it. */
import { sumOf } from '../../books/rules/amounts';
import { signedBalance } from '../../books/rules/chronology';
import { getPartyLedger, getPartyLedgers, type Ledger } from '../../books/rules/ledgers';
import { comparePsmStatementChrono } from '../../books/rules/order';
import type { EnrichedStatement } from '../../books/rules/types';
import { perRecord } from '../../core/event-views';
import { today } from '../../core/values/dates';
import { shortlist } from '../shortlist';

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
  /** As the statement manager shows it: later sales are in it, and unused credit is taken off. */
  balance: number;
}

/** One side of a party up to the end of this month. Credit that no statement has used yet is not taken off. */
export function getVendorUnpaidSummary(vendorName: string, isSales = true): PartyMonth {
  const curYm = today().slice(0, 7);
  const ledger = getPartyLedger(vendorName, isSales);
  const rows = ledger.filter(isStatement);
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
    balance: signedBalance(ledger),
  };
}

export interface UnpaidParty {
  name: string;
  unpaid: number;
  count: number;
  /** As the statement manager shows it: less the credit that the party holds. */
  balance: number;
}

export interface MonthTotals {
  total: number;
  unpaid: number;
  count: number;
}

interface LedgerFigures {
  unpaid: number;
  /** Open statements. */
  count: number;
  /** The oldest open one. */
  first: EnrichedStatement | undefined;
  /** Less the credit that the party holds: negative when it holds more than is open. */
  balance: number;
  /** By `YYYY-MM`. What was brought in from another book is no turnover. */
  months: ReadonlyMap<string, MonthTotals>;
}

function addUp(ledger: Ledger): LedgerFigures {
  const statements = ledger.filter(isStatement);
  const open = statements.filter((row) => row.unpaidAmount > 0);
  const months = new Map<string, MonthTotals>();
  for (const row of statements) {
    if (row.voucherType === 'opening_balance') continue;
    const ym = row.date.slice(0, 7);
    const { total, unpaid, count } = months.get(ym) ?? NOTHING;
    months.set(ym, {
      total: total + row.totalAmount,
      unpaid: unpaid + openAmount(row),
      count: count + 1,
    });
  }
  return {
    unpaid: sumOf(open, openAmount),
    count: open.length,
    first: open[0],
    balance: signedBalance(ledger),
    months,
  };
}
const NOTHING: MonthTotals = { total: 0, unpaid: 0, count: 0 };

/** A party's ledger is the same list until the party changes. */
const figuresOf = perRecord(addUp);

/** The largest first; equal ones in the order of their oldest open statement. */
export function getTopUnpaidVendors(limit = 5): UnpaidParty[] {
  const top = shortlist<[name: string, figures: LedgerFigures]>(
    limit,
    ([, a], [, b]) => comparePsmStatementChrono(a.first!, b.first!) < 0,
  );
  for (const [name, ledger] of getPartyLedgers(true)) {
    const figures = figuresOf(ledger);
    if (figures.unpaid > 0) top.add([name, figures], figures.unpaid);
  }
  return top.entries().map(([name, { unpaid, count, balance }]) => ({
    name: name === '미지정 매출처' ? '미지정 거래처' : name,
    unpaid,
    count,
    balance,
  }));
}

/** What all clients owe together, as above the list of the statement manager. */
export function allReceivables(): { sum: number; parties: number } {
  const owed = Array.from(getPartyLedgers(true).values(), (ledger) => figuresOf(ledger).balance);
  const open = owed.filter((balance) => balance > 0);
  return { sum: sumOf(open, (balance) => balance), parties: open.length };
}

function totalsOf(ym: string, isSales: boolean): MonthTotals {
  const totals = { ...NOTHING };
  for (const ledger of getPartyLedgers(isSales).values()) {
    const month = figuresOf(ledger).months.get(ym);
    if (!month) continue;
    totals.total += month.total;
    totals.unpaid += month.unpaid;
    totals.count += month.count;
  }
  return totals;
}

/** `ym`: `YYYY-MM`. */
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
  Array.from(getPartyLedgers(isSales), ([name, ledger]) => ({
    name,
    credit: -figuresOf(ledger).balance,
  })).filter(({ credit }) => credit > 0);
