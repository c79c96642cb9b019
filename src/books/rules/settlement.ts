/**
 * The steps of the settlement engine, each on a `LedgerChange`. A voucher's allocations and its credit always add
 * up to its amount, and a statement's paid amount includes what vouchers allocated to it.
 */
import { today } from '../../core/values/dates';
import { sumOf, toWon } from './amounts';
import { type Account, type LedgerChange, readRow, writeEvent } from './change';
import { comparePsmStatementChrono } from './chronology';
import { getLedgerData, withLedgerData } from './classify';
import { isPayable } from './details';
import { withVoucherPayment } from './payment';
import { allocatedTo } from './reconcile';
import type { SettlementAllocation } from './types';

export const NO_ADVANCE_APPLIED = { isPrepaidApplied: false, prepaidAppliedAmt: 0 };

/** A collection or payment pays the party's open statements oldest first, and keeps the rest as credit. */
export function applySettlementVoucherAllocations(change: LedgerChange, voucherId: string): void {
  const found = readRow(change, voucherId);
  if (!found) return;
  const { account, row: voucher } = found;
  // An advance waits for statements that are still to come.
  const open = voucher.isPrepaid ? [] : [...account.rows.values()].filter((row) => row.unpaidAmount > 0);
  const settledAllocations: SettlementAllocation[] = [];
  let pool = toWon(voucher.paidAmount);
  for (const row of open.sort(comparePsmStatementChrono)) {
    const appliedAmt = Math.min(pool, toWon(row.unpaidAmount));
    if (!appliedAmt) continue;
    pool -= appliedAmt;
    settledAllocations.push({ id: row.id, date: row.date, appliedAmt });
    writeEvent(
      change,
      withVoucherPayment(row.rawEvent, account.isSales, appliedAmt, voucher.date || today()),
    );
  }
  writeEvent(change, withLedgerData(voucher.rawEvent, { settledAllocations, unallocatedCredit: pool }));
}

/** The party's credit pays what is open on a statement, advances first. Returns the amount applied. */
export function applyAvailableCreditVouchersToTarget(change: LedgerChange, statementId: string): number {
  const found = readRow(change, statementId);
  if (!found?.row.rawEvent.client_name?.trim()) return 0;
  const { account, row: statement } = found;
  const credits = [...account.rows.values()]
    .filter((row) => row.unallocatedCredit > 0)
    .sort((a, b) => Number(b.isPrepaid) - Number(a.isPrepaid) || comparePsmStatementChrono(a, b));
  let applied = 0;
  let usedAdvance = false;
  for (const voucher of credits) {
    const appliedAmt = Math.min(toWon(statement.unpaidAmount) - applied, toWon(voucher.unallocatedCredit));
    if (!appliedAmt) continue;
    applied += appliedAmt;
    usedAdvance ||= voucher.isPrepaid;
    const settledAllocations = [
      ...voucher.settledAllocations,
      { id: statementId, date: statement.date, appliedAmt },
    ];
    const unallocatedCredit = toWon(voucher.unallocatedCredit) - appliedAmt;
    writeEvent(change, withLedgerData(voucher.rawEvent, { settledAllocations, unallocatedCredit }));
  }
  if (!applied) return 0;
  const paid = withVoucherPayment(statement.rawEvent, account.isSales, applied, statement.date || today());
  const prepaidAppliedAmt = toWon(getLedgerData(paid).prepaidAppliedAmt) + applied;
  writeEvent(
    change,
    usedAdvance ? withLedgerData(paid, { isPrepaidApplied: true, prepaidAppliedAmt }) : paid,
  );
  return applied;
}

const isPaidByAdvance = (account: Account, statementId: string) =>
  [...account.rows.values()].some((row) => row.isPrepaid && allocatedTo(row, statementId) > 0);

/** Takes back what a voucher has paid. It is left with no allocations and no credit. */
export function rollbackSettlementVoucherAllocations(change: LedgerChange, voucherId: string): void {
  const voucher = readRow(change, voucherId)?.row;
  if (!voucher || (!voucher.settledAllocations.length && !voucher.unallocatedCredit)) return;
  writeEvent(change, withLedgerData(voucher.rawEvent, { settledAllocations: [], unallocatedCredit: 0 }));
  for (const { id, appliedAmt } of voucher.settledAllocations) {
    const target = readRow(change, id);
    if (!target || !isPayable(target.row)) continue;
    const reopened = withVoucherPayment(target.row.rawEvent, target.account.isSales, -toWon(appliedAmt));
    const losesAdvance = target.row.isPrepaidApplied && !isPaidByAdvance(target.account, id);
    writeEvent(change, losesAdvance ? withLedgerData(reopened, NO_ADVANCE_APPLIED) : reopened);
  }
}

/**
 * Gives what vouchers paid into a statement back to them as credit. The statement keeps what was paid on itself.
 * Returns the amount released.
 */
export function releaseTargetFromSettlementVouchers(change: LedgerChange, statementId: string): number {
  const found = readRow(change, statementId);
  if (!found) return 0;
  const { account, row: statement } = found;
  const payers = [...account.rows.values()].filter((row) => allocatedTo(row, statementId) > 0);
  for (const voucher of payers) {
    const settledAllocations = voucher.settledAllocations.filter(({ id }) => id !== statementId);
    const unallocatedCredit = toWon(voucher.unallocatedCredit) + allocatedTo(voucher, statementId);
    writeEvent(change, withLedgerData(voucher.rawEvent, { settledAllocations, unallocatedCredit }));
  }
  const released = sumOf(payers, (voucher) => allocatedTo(voucher, statementId));
  if (released && isPayable(statement)) {
    const reopened = withVoucherPayment(statement.rawEvent, account.isSales, -released);
    writeEvent(change, withLedgerData(reopened, { voucherPayments: [] }));
  }
  return released;
}
