/**
 * Devices settle on their own, and the sync merges row by row. Two collections entered offline may pay more than
 * a statement has open, and two statements can spend the same advance. So every allocation is recorded twice, on
 * the row that pays and on the statement, and counts only as far as both records agree and both rows have room.
 * The rest is open again on the statement, and pays the party's next open ones; what is left is credit. A balance is
 * then what was billed less what was received, whichever versions won, and in whatever order the rows arrive.
 */
import type { CalendarEvent } from '../../../core/types';
import { sumOf, toWon } from '../amounts';
import { getLedgerData, withLedgerData } from '../classify';
import { allocatedTo, isPayable, isWriteOff, sumAllocated, wasThereFor } from '../ledger/details';
import { comparePsmStatementChrono } from '../ledger/order';
import type { SettlementAllocation, StatementDetails, VoucherPayment } from '../types';
import { withReceived } from './payment';

export function recordedPayments(statement: StatementDetails | undefined): readonly VoucherPayment[] {
  if (!statement || !isPayable(statement)) return NO_PAYMENTS;
  return getLedgerData(statement.rawEvent).voucherPayments ?? NO_PAYMENTS;
}

const paidBy = ({ amount }: VoucherPayment) => toWon(amount);
const sumOfPayments = (payments: readonly VoucherPayment[]) => sumOf(payments, paidBy);

const NO_PAYMENTS: readonly VoucherPayment[] = Object.freeze([]);

type RowsById = ReadonlyMap<string, StatementDetails>;

const isMirrored = (row: StatementDetails) =>
  row.settledAllocations.length > 0 && Boolean(getLedgerData(row.rawEvent).hasMirroredAllocations);

/** Payments by the statement that they pay. */
type Payments = Map<string, readonly VoucherPayment[]>;

const paymentOf = (payments: Payments, statementId: string, voucherId: string) =>
  payments.get(statementId)?.find((payment) => payment.voucherId === voucherId)?.amount ?? 0;

const NO_AGREEMENT: Payments = new Map();

/** How much more the statement can take than was paid on itself and by the agreed payments. */
function roomOn(statement: StatementDetails, agreed: Payments): number {
  const byHand = toWon(statement.receivedAmount) - sumOfPayments(recordedPayments(statement));
  return toWon(statement.totalAmount - byHand) - sumOfPayments(agreed.get(statement.id) ?? NO_PAYMENTS);
}

/** What each statement accepts from each payer, the earlier payer first, and what was written off last. */
function agreedPayments(rows: RowsById): Payments {
  const agreed: Payments = new Map();
  const byTurn = (a: StatementDetails, b: StatementDetails) =>
    Number(isWriteOff(a)) - Number(isWriteOff(b)) || comparePsmStatementChrono(a, b);
  for (const payer of [...rows.values()].filter(isMirrored).sort(byTurn)) {
    let funds = toWon(payer.funds);
    const ids = payer.settledAllocations.map((allocation) => allocation.id);
    // A set for each payer of a large ledger would cost more than all the rest.
    for (const id of ids.filter((each, i) => ids.indexOf(each) === i)) {
      const statement = rows.get(id);
      const record = recordedPayments(statement).find(({ voucherId }) => voucherId === payer.id);
      if (!statement || !record) continue;
      const amount = Math.min(allocatedTo(payer, id), toWon(record.amount), roomOn(statement, agreed), funds);
      if (amount <= 0) continue;
      funds -= amount;
      agreed.set(id, [...(agreed.get(id) ?? NO_PAYMENTS), { voucherId: payer.id, amount }]);
    }
  }
  return agreed;
}

/** What a statement has no room for pays the next open ones, as it would have done on a device that knew both payments. */
function withMovedPayments(rows: RowsById, agreed: Payments): Payments {
  const isRefused = (payer: StatementDetails, id: string) =>
    paymentOf(agreed, id, payer.id) < allocatedTo(payer, id);
  const payers = [...rows.values()].filter(
    (row) =>
      isMirrored(row) && !isWriteOff(row) && row.settledAllocations.some(({ id }) => isRefused(row, id)),
  );
  if (!payers.length) return agreed;
  const all = new Map(agreed);
  for (const payer of payers.sort(comparePsmStatementChrono)) {
    const kept = sumOf([...agreed.keys()], (id) => paymentOf(agreed, id, payer.id));
    const allocated = sumAllocated(payer.settledAllocations);
    let freed = Math.min(allocated, toWon(payer.funds)) - kept;
    const open = [...rows.values()].filter(
      (row) => isPayable(row) && row.id !== payer.id && !isRefused(payer, row.id) && wasThereFor(payer, row),
    );
    for (const { id } of open.sort(comparePsmStatementChrono)) {
      const amount = Math.min(freed, roomOn(rows.get(id)!, all));
      if (amount <= 0) continue;
      freed -= amount;
      const others = (all.get(id) ?? NO_PAYMENTS).filter(({ voucherId }) => voucherId !== payer.id);
      all.set(id, [...others, { voucherId: payer.id, amount: amount + paymentOf(all, id, payer.id) }]);
    }
  }
  return all;
}

function correctStatement(
  row: StatementDetails,
  payments: readonly VoucherPayment[],
  isSales: boolean,
): CalendarEvent | undefined {
  const recorded = recordedPayments(row);
  const isRecorded = ({ voucherId, amount }: VoucherPayment) =>
    recorded.some((record) => record.voucherId === voucherId && toWon(record.amount) === amount);
  const excess = sumOfPayments(recorded) - sumOfPayments(payments);
  if (!excess && payments.every(isRecorded)) return undefined;
  return withLedgerData(withReceived(row.rawEvent, isSales, toWon(row.receivedAmount - excess)), {
    voucherPayments: payments,
  });
}

function correctPayer(row: StatementDetails, agreed: Payments, rows: RowsById): CalendarEvent | undefined {
  if (!isMirrored(row)) return undefined;
  const acceptedBy = (id: string) => paymentOf(agreed, id, row.id);
  if (row.settledAllocations.every(({ id }) => acceptedBy(id) === allocatedTo(row, id))) return undefined;
  const accepted = new Map(Array.from(agreed.keys(), (id) => [id, acceptedBy(id)]));
  const settledAllocations: SettlementAllocation[] = [];
  for (const allocation of row.settledAllocations) {
    const left = accepted.get(allocation.id) ?? 0;
    const appliedAmt = Math.min(toWon(allocation.appliedAmt), left);
    accepted.set(allocation.id, left - appliedAmt);
    if (appliedAmt) settledAllocations.push({ ...allocation, appliedAmt });
  }
  for (const [id, appliedAmt] of accepted)
    if (appliedAmt) settledAllocations.push({ id, date: rows.get(id)!.date, appliedAmt });
  const [before, after] = [sumAllocated(row.settledAllocations), sumAllocated(settledAllocations)];
  const unallocatedCredit = Math.min(row.unallocatedCredit + before - after, toWon(row.funds) - after);
  return withLedgerData(row.rawEvent, { settledAllocations, unallocatedCredit });
}

/** Whether every allocation has its equal record, every record its allocation, and all of them fit. */
function areInAgreement(rows: RowsById): boolean {
  let open = 0;
  for (const row of rows.values()) {
    const recorded = recordedPayments(row);
    open += recorded.length;
    if (recorded.length && roomOn(row, NO_AGREEMENT) < sumOfPayments(recorded)) return false;
    if (!isMirrored(row)) continue;
    const allocations = row.settledAllocations;
    if (sumAllocated(allocations) > toWon(row.funds)) return false;
    for (const allocation of allocations) {
      const { id, appliedAmt } = allocation;
      const record = recordedPayments(rows.get(id)).find(({ voucherId }) => voucherId === row.id);
      const isFirst = allocations.find((each) => each.id === id) === allocation;
      if (!isFirst || !record || toWon(record.amount) !== toWon(appliedAmt)) return false;
      open--;
    }
  }
  return open === 0;
}

/** Corrected copies of those of one party's rows whose two records disagree. Normally none. */
export function reconcileAllocations(rows: RowsById, isSales: boolean): CalendarEvent[] {
  // Asked for every party of a large ledger.
  if (areInAgreement(rows)) return [];
  const agreed = withMovedPayments(rows, agreedPayments(rows));
  const corrected: CalendarEvent[] = [];
  for (const row of rows.values()) {
    const paid = correctStatement(row, agreed.get(row.id) ?? NO_PAYMENTS, isSales);
    const event = correctPayer(paid ? { ...row, rawEvent: paid } : row, agreed, rows) ?? paid;
    if (event) corrected.push(event);
  }
  return corrected;
}
