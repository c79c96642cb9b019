/**
 * What writers of ledger rows call. Each function reads the workspace, changes nothing, and returns every row
 * that must change, the ones asked for first: pass them to one `commitRows` without an `await` in between.
 */
import type { CalendarEvent } from '../../core/types';
import {
  accountOf,
  finishChange,
  type LedgerChange,
  readEvent,
  readRow,
  startChange,
  writeEvent,
} from './change';
import { getLedgerData, ledgerSideOf, withLedgerData } from './classify';
import { getStatementDetails, isPayable, isVoucherRow } from './details';
import { findLedgerRow } from './ledgers';
import { type Payment, paymentPatch, withStatusColor, withVoucherPayment } from './payment';
import { reconcileAllocations } from './reconcile';
import {
  applyAvailableCreditVouchersToTarget,
  applySettlementVoucherAllocations,
  NO_ADVANCE_APPLIED,
  releaseTargetFromSettlementVouchers,
  rollbackSettlementVoucherAllocations,
} from './settlement';

function unsettle(change: LedgerChange, id: string): void {
  rollbackSettlementVoucherAllocations(change, id);
  releaseTargetFromSettlementVouchers(change, id);
}

/** Returns the credit that a statement used. */
function settle(change: LedgerChange, id: string): number {
  const row = readRow(change, id)?.row;
  if (!row || !isVoucherRow(row)) return applyAvailableCreditVouchersToTarget(change, id);
  applySettlementVoucherAllocations(change, id);
  return 0;
}

function withoutSettlement(event: CalendarEvent): CalendarEvent {
  const { settledAllocations, unallocatedCredit, voucherPayments } = getLedgerData(event);
  if (!settledAllocations && !unallocatedCredit && !voucherPayments) return event;
  return withLedgerData(event, { settledAllocations: [], unallocatedCredit: 0, voucherPayments: [] });
}

export interface Booking {
  /** The document as settled, then the rows that it changed. */
  rows: CalendarEvent[];
  /** How much of the party's credit a statement used. */
  appliedTotal: number;
}

/**
 * Books a new or edited statement, voucher or advance. A statement's paid amount must be only what was paid on
 * the statement itself: what vouchers had paid of the earlier version is released and applied anew.
 */
export function bookDocument(document: CalendarEvent): Booking {
  const change = startChange();
  unsettle(change, document.id);
  writeEvent(change, withoutSettlement(document));
  const appliedTotal = settle(change, document.id);
  return { rows: finishChange(change, [document.id]), appliedTotal };
}

/**
 * For a job saved outside the ledger's forms, whose paid amount still includes what vouchers paid. When its price,
 * party or side has changed, those payments are released and applied anew; when it is saved as paid less than they
 * come to, they become credit. Either way none of the money is lost.
 */
export function saveWithSettlement(event: CalendarEvent): CalendarEvent[] {
  const stored = findLedgerRow(event.id);
  if (!stored?._allocatedByVoucher) return [event];
  const side = ledgerSideOf(event);
  const edited = getStatementDetails(event, side === 'sales');
  const isSameDebt =
    side === ledgerSideOf(stored.rawEvent) &&
    edited.vendorName === stored.vendorName &&
    edited.totalAmount === stored.totalAmount;
  if (isSameDebt && edited.paidAmount >= stored._allocatedByVoucher) return [event];
  if (isSameDebt) {
    const change = startChange();
    releaseTargetFromSettlementVouchers(change, event.id);
    writeEvent(change, withLedgerData(withoutSettlement(event), NO_ADVANCE_APPLIED));
    return finishChange(change, [event.id]);
  }
  // An untouched paid amount is the stored one, even where the new total or the status "paid" would bend it.
  const isPaidUntouched = event.paid_amount === stored.rawEvent.paid_amount;
  const direct = (isPaidUntouched ? stored : edited).paidAmount - stored._allocatedByVoucher;
  const reopened = side ? withVoucherPayment(event, side === 'sales', direct - edited.paidAmount) : event;
  return bookDocument(withLedgerData(reopened, NO_ADVANCE_APPLIED)).rows;
}

/** Moves events of any kind to the trash. What they had paid is open again; what had paid them is credit again. */
export function deleteWithSettlement(ids: readonly string[]): CalendarEvent[] {
  const change = startChange();
  for (const id of ids) {
    unsettle(change, id);
    const event = readEvent(change, id);
    if (event && !event.is_deleted) writeEvent(change, { ...event, is_deleted: true });
  }
  return finishChange(change, ids);
}

/** Takes events of any kind out of the trash. A ledger row is settled as if it had just been saved. */
export function restoreWithSettlement(ids: readonly string[]): CalendarEvent[] {
  const change = startChange();
  for (const id of ids) {
    const deleted = readEvent(change, id);
    if (!deleted?.is_deleted) continue;
    const event = { ...deleted, is_deleted: false };
    const wasAdvanceApplied = getLedgerData(event).isPrepaidApplied;
    writeEvent(change, wasAdvanceApplied ? withLedgerData(event, NO_ADVANCE_APPLIED) : event);
    const account = accountOf(change, event);
    if (!account) continue;
    // It may have been deleted on one device while another settled it.
    for (const corrected of reconcileAllocations(account.rows, account.isSales))
      writeEvent(change, corrected);
    unsettle(change, id);
    settle(change, id);
  }
  return finishChange(change, ids);
}

/**
 * Marks jobs or statements by hand; vouchers are skipped. Allocations stay where they are, unless the mark is less
 * than they come to: that money would count nowhere, so it becomes the vouchers' credit again.
 */
export function setPaymentByHand(
  ids: readonly string[],
  payment: Payment,
  { keepAllocations = false } = {},
): CalendarEvent[] {
  const change = startChange();
  const mark = payment === 'paid' ? Number.POSITIVE_INFINITY : payment === 'unpaid' ? 0 : payment;
  for (const id of ids) {
    const releases = !keepAllocations && mark < (findLedgerRow(id)?._allocatedByVoucher ?? 0);
    if (releases) releaseTargetFromSettlementVouchers(change, id);
    const event = readEvent(change, id);
    const patch = event && !event.is_deleted && paymentPatch(event, payment);
    if (!patch) continue;
    const marked = { ...event, ...patch };
    writeEvent(change, releases ? withLedgerData(marked, NO_ADVANCE_APPLIED) : marked);
  }
  return finishChange(change, ids);
}

/** The pay badge: a statement that isn't fully paid becomes paid, a paid one unpaid. Vouchers get their money back. */
export function togglePayment(id: string): CalendarEvent[] {
  const change = startChange();
  const found = readRow(change, id);
  if (!found || !isPayable(found.row)) return [];
  const { isPaid } = found.row;
  releaseTargetFromSettlementVouchers(change, id);
  const event = readEvent(change, id)!;
  const marked = withStatusColor(
    { ...event, ...paymentPatch(event, isPaid ? 'unpaid' : 'paid') },
    found.account.isSales,
  );
  writeEvent(change, isPaid ? withLedgerData(marked, { isPrepaid: false, ...NO_ADVANCE_APPLIED }) : marked);
  return finishChange(change, [id]);
}
