/**
 * Devices settle on their own, and the sync merges row by row. Two collections entered offline may pay more than
 * a statement has open, and two statements can spend the same advance. So every allocation is recorded twice, on
 * the row that pays and on the statement, and counts only as far as both records agree and both rows have room.
 * The rest is the party's credit again, and open again on the statement. A balance is then what was billed less
 * what was received, whichever versions won, and in whatever order the rows arrive.
 */
import type { CalendarEvent } from '../../core/types';
import { sumOf, toWon } from './amounts';
import { getLedgerData, withLedgerData } from './classify';
import { isPayable } from './details';
import { comparePsmStatementChrono } from './order';
import { withReceived } from './payment';
import type { SettlementAllocation, StatementDetails, VoucherPayment } from './types';

/** What the row says it paid of the statement. */
export function allocatedTo(payer: StatementDetails | undefined, statementId: string): number {
  return sumOf(payer?.settledAllocations ?? [], ({ id, appliedAmt }) =>
    id === statementId ? toWon(appliedAmt) : 0,
  );
}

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

/** What each statement accepts from each payer, the earlier payer first. */
function agreedPayments(rows: RowsById): Map<string, readonly VoucherPayment[]> {
  const agreed = new Map<string, readonly VoucherPayment[]>();
  for (const payer of [...rows.values()].filter(isMirrored).sort(comparePsmStatementChrono)) {
    let funds = toWon(payer.funds);
    const ids = payer.settledAllocations.map((allocation) => allocation.id);
    // A set for each payer of a large ledger would cost more than all the rest.
    for (const id of ids.filter((each, i) => ids.indexOf(each) === i)) {
      const statement = rows.get(id);
      const recorded = recordedPayments(statement);
      const record = recorded.find(({ voucherId }) => voucherId === payer.id);
      if (!statement || !record) continue;
      const payments = agreed.get(id) ?? NO_PAYMENTS;
      const byHand = toWon(statement.receivedAmount) - sumOfPayments(recorded);
      const room = toWon(statement.totalAmount - byHand) - sumOfPayments(payments);
      const amount = Math.min(allocatedTo(payer, id), toWon(record.amount), room, funds);
      if (amount <= 0) continue;
      funds -= amount;
      agreed.set(id, [...payments, { voucherId: payer.id, amount }]);
    }
  }
  return agreed;
}

function correctStatement(
  row: StatementDetails,
  payments: readonly VoucherPayment[],
  isSales: boolean,
): CalendarEvent | undefined {
  const recorded = recordedPayments(row);
  if (!recorded.length) return undefined;
  const excess = sumOfPayments(recorded) - sumOfPayments(payments);
  if (!excess) return undefined;
  return withLedgerData(withReceived(row.rawEvent, isSales, toWon(row.receivedAmount - excess)), {
    voucherPayments: payments,
  });
}

function correctPayer(
  row: StatementDetails,
  agreed: ReadonlyMap<string, readonly VoucherPayment[]>,
): CalendarEvent | undefined {
  if (!isMirrored(row)) return undefined;
  const acceptedBy = (id: string) =>
    agreed.get(id)?.find(({ voucherId }) => voucherId === row.id)?.amount ?? 0;
  if (row.settledAllocations.every(({ id }) => acceptedBy(id) === allocatedTo(row, id))) return undefined;
  const accepted = new Map(row.settledAllocations.map(({ id }) => [id, acceptedBy(id)]));
  const settledAllocations: SettlementAllocation[] = [];
  for (const allocation of row.settledAllocations) {
    const appliedAmt = Math.min(toWon(allocation.appliedAmt), accepted.get(allocation.id)!);
    accepted.set(allocation.id, accepted.get(allocation.id)! - appliedAmt);
    if (appliedAmt) settledAllocations.push({ ...allocation, appliedAmt });
  }
  const [before, after] = [row.settledAllocations, settledAllocations].map((allocations) =>
    sumOf(allocations, ({ appliedAmt }) => toWon(appliedAmt)),
  );
  const unallocatedCredit = Math.min(row.unallocatedCredit + before! - after!, toWon(row.funds) - after!);
  return withLedgerData(row.rawEvent, { settledAllocations, unallocatedCredit });
}

/** Corrected copies of those of one party's rows whose two records disagree. Normally none. */
export function reconcileAllocations(rows: RowsById, isSales: boolean): CalendarEvent[] {
  const agreed = agreedPayments(rows);
  const corrected: CalendarEvent[] = [];
  for (const row of rows.values()) {
    const paid = correctStatement(row, agreed.get(row.id) ?? NO_PAYMENTS, isSales);
    const event = correctPayer(paid ? { ...row, rawEvent: paid } : row, agreed) ?? paid;
    if (event) corrected.push(event);
  }
  return corrected;
}
