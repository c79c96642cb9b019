/** A party's rows in date order, with the balance after each. */
import type { CalendarEvent } from '../../../core/types';
import { fromTotal, sumOf, toWon } from '../amounts';
import { reconcileAllocations } from '../settlement/reconcile';
import type { EnrichedStatement } from '../types';
import {
  addClosing,
  closedBy,
  getStatementDetails,
  isDiscount,
  isPayable,
  moneyIn,
  notedOn,
  singleLine,
  sumAllocated,
  turnoverOf,
} from './details';
import { comparePsmStatementChrono } from './order';

type Ledgers = ReadonlyMap<string, readonly EnrichedStatement[]>;

/** Makes one ledger of all parties'. The next time only the days of those that were replaced are sorted again. */
export function ledgerMerger(): (ledgers: Ledgers) => EnrichedStatement[] {
  const days = new Map<string, EnrichedStatement[]>();
  let merged: Ledgers = new Map();

  return (ledgers) => {
    // When hardly anything stayed, taking the old rows out would cost more than starting anew.
    const isAnew = ![...ledgers].some(([name, rows]) => merged.get(name) === rows);
    if (isAnew) {
      days.clear();
      merged = new Map();
    }
    const gone = new Set([...merged].flatMap(([name, rows]) => (ledgers.get(name) === rows ? [] : rows)));
    const changed = new Set(Array.from(gone, ({ date }) => date));
    for (const date of changed)
      days.set(
        date,
        days.get(date)!.filter((row) => !gone.has(row)),
      );
    for (const [name, rows] of ledgers) {
      if (merged.get(name) === rows) continue;
      for (const row of rows) {
        if (!isAnew) changed.add(row.date);
        const day = days.get(row.date);
        if (day) day.push(row);
        else days.set(row.date, [row]);
      }
    }
    for (const date of isAnew ? days.keys() : changed) days.get(date)!.sort(comparePsmStatementChrono);
    merged = ledgers;
    return [...days.keys()].sort().flatMap((date) => days.get(date)!);
  };
}

/** A discount takes as much off the sales or purchases as it closes of them. */
function lowerTurnover(discount: EnrichedStatement, sum: number, isNoVat: boolean): void {
  const { supply, vat } = fromTotal(sum, isNoVat ? 'none' : 'inclusive');
  discount.totalAmount -= sum;
  discount.supplyAmount -= supply;
  discount.vatAmount -= vat;
  const { items, supplyAmount, vatAmount, totalAmount } = discount;
  discount.items = singleLine(items[0]!.name, '', '', supplyAmount, vatAmount, totalAmount);
}

/** Moves what vouchers paid from the statement's date to the voucher's. The earlier voucher claims first. */
function assignAllocations(rows: EnrichedStatement[], byId: ReadonlyMap<string, EnrichedStatement>): void {
  for (const row of rows) {
    row._chronoDeductAmt = row.unallocatedCredit;
    if (isDiscount(row)) lowerTurnover(row, row.unallocatedCredit, false);
    // It closes as much as is left of what it was noted for.
    if (notedOn(row)) row.paidAmount = row.receivedAmount = sumAllocated(row.settledAllocations);
    if (!row.settledAllocations.length) continue;
    const paid: { id: string; amount: number }[] = [];
    const closing = closedBy(row);
    for (const { id, appliedAmt } of row.settledAllocations) {
      const target = byId.get(id);
      if (!target || !isPayable(target)) continue;
      const claimed = Math.min(toWon(appliedAmt), target.paidAmount - target._allocatedByVoucher);
      target._allocatedByVoucher += claimed;
      if (closing && claimed) target._closings = addClosing(target._closings, closing, claimed);
      row._chronoDeductAmt += claimed;
      if (isDiscount(row)) lowerTurnover(row, claimed, target.isNoVat);
      paid.push({ id, amount: claimed });
    }
    if (paid.length) row._paidStatements = paid;
  }
}

/** By how much a row moves the running balance. */
export const balanceChange = (row: EnrichedStatement) =>
  row.unpaidAmount + row._allocatedByVoucher - row._chronoDeductAmt;

/** The ledger of one party on one side, from its events in any order. */
export function buildPartyLedger(events: Iterable<CalendarEvent>, isSales: boolean): EnrichedStatement[] {
  const byId = new Map<string, EnrichedStatement>();
  for (const event of events) byId.set(event.id, getStatementDetails(event, isSales));
  for (const event of reconcileAllocations(byId, isSales))
    byId.set(event.id, getStatementDetails(event, isSales));
  const rows = [...byId.values()].sort(comparePsmStatementChrono);
  assignAllocations(rows, byId);
  let balance = 0;
  for (const row of rows) {
    balance += balanceChange(row);
    row._vendorRunningBalance = balance;
  }
  return rows;
}

export interface CarryOverSummary {
  /** The balance brought in, never below 0. */
  unpaid: number;
  rawUnpaid: number;
  /** Statements' totals and payments before the start, without opening balances. */
  total: number;
  paid: number;
  count: number;
}

/** What these rows bring into the period after them. */
export function sumCarriedRows(earlier: readonly EnrichedStatement[]): CarryOverSummary {
  const rawUnpaid = sumOf(earlier, balanceChange);
  return {
    unpaid: Math.max(0, rawUnpaid),
    rawUnpaid,
    total: sumOf(earlier, turnoverOf),
    paid: sumOf(
      earlier.filter((row) => row.voucherType !== 'opening_balance'),
      moneyIn,
    ),
    count: earlier.length,
  };
}

/** What the rows dated before `startDate` bring into a period. Without a start date, nothing. */
export const carryOver = (rows: readonly EnrichedStatement[], startDate: string): CarryOverSummary =>
  sumCarriedRows(rows.filter((row) => row.date && row.date < startDate));
