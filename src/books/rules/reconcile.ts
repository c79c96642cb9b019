/**
 * Devices settle on their own, and the sync merges row by row. Two collections entered offline both pay the
 * oldest statement, but only one version of that statement survives; two statements can spend the same advance.
 * So every allocation is recorded twice, on the voucher and on the statement, and counts only as far as both
 * records agree. The rest is the voucher's credit again, and open again on the statement. The party's balance
 * is then right whichever versions won, and in whatever order the rows arrive.
 */
import type { CalendarEvent } from '../../core/types';
import { sumOf, toWon } from './amounts';
import { getLedgerData, withLedgerData } from './classify';
import { isPayable } from './details';
import { withVoucherPayment } from './payment';
import type { SettlementAllocation, StatementDetails, VoucherPayment } from './types';

/** What the voucher says it paid of the statement. */
export function allocatedTo(voucher: StatementDetails | undefined, statementId: string): number {
  return sumOf(voucher?.settledAllocations ?? [], ({ id, appliedAmt }) =>
    id === statementId ? toWon(appliedAmt) : 0,
  );
}

export function recordedPayments(statement: StatementDetails | undefined): readonly VoucherPayment[] {
  if (!statement || !isPayable(statement)) return [];
  return getLedgerData(statement.rawEvent).voucherPayments ?? [];
}

type RowsById = ReadonlyMap<string, StatementDetails>;

function correctStatement(
  row: StatementDetails,
  rows: RowsById,
  isSales: boolean,
): CalendarEvent | undefined {
  const payments = recordedPayments(row);
  if (!payments.length) return undefined;
  const unconfirmed = ({ voucherId, amount }: VoucherPayment) =>
    Math.max(0, amount - allocatedTo(rows.get(voucherId), row.id));
  const excess = sumOf(payments, unconfirmed);
  if (!excess) return undefined;
  const voucherPayments = payments
    .map((payment) => ({ ...payment, amount: payment.amount - unconfirmed(payment) }))
    .filter((payment) => payment.amount > 0);
  return withLedgerData(withVoucherPayment(row.rawEvent, isSales, -excess), { voucherPayments });
}

function correctVoucher(row: StatementDetails, rows: RowsById): CalendarEvent | undefined {
  if (!row.settledAllocations.length || !getLedgerData(row.rawEvent).hasMirroredAllocations) return undefined;
  const confirmed = (id: string) =>
    recordedPayments(rows.get(id)).find((payment) => payment.voucherId === row.id)?.amount ?? 0;
  if (row.settledAllocations.every(({ id }) => allocatedTo(row, id) <= confirmed(id))) return undefined;

  const remaining = new Map(row.settledAllocations.map(({ id }) => [id, confirmed(id)]));
  const settledAllocations: SettlementAllocation[] = [];
  let unallocatedCredit = row.unallocatedCredit;
  for (const allocation of row.settledAllocations) {
    const appliedAmt = Math.min(toWon(allocation.appliedAmt), remaining.get(allocation.id)!);
    remaining.set(allocation.id, remaining.get(allocation.id)! - appliedAmt);
    unallocatedCredit += toWon(allocation.appliedAmt) - appliedAmt;
    if (appliedAmt) settledAllocations.push({ ...allocation, appliedAmt });
  }
  return withLedgerData(row.rawEvent, { settledAllocations, unallocatedCredit });
}

/** Corrected copies of those of one party's rows whose two records disagree. Normally none. */
export function reconcileAllocations(rows: RowsById, isSales: boolean): CalendarEvent[] {
  const corrected: CalendarEvent[] = [];
  for (const row of rows.values()) {
    const event = row.isSettlementHistory ? correctVoucher(row, rows) : correctStatement(row, rows, isSales);
    if (event) corrected.push(event);
  }
  return corrected;
}
