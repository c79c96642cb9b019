/**
 * The steps of the settlement engine, each on a `LedgerChange`. The money of a voucher, of a return or of an
 * overpaid statement is either allocated to statements or credit, and what was received on a statement includes
 * what was allocated to it.
 */
import type { CalendarEvent } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { isAutomaticMemo } from '../../documents/directions';
import { isOfMonths, monthsIn } from '../../titles/months';
import { sumOf, toWon } from '../amounts';
import { askedForBy, isNextPart } from '../claims/instalments';
import { getLedgerData, withLedgerData } from '../classify';
import {
  allocatedTo,
  closedBy,
  isDiscount,
  isPayable,
  isWriteOff,
  leftFor,
  notedOn,
  wasThereFor,
  withoutMoneyWords,
} from '../ledger/details';
import { comparePsmStatementChrono } from '../ledger/order';
import { isSameWork, namesWork } from '../repeats';
import type { SettlementAllocation, StatementDetails } from '../types';
import { type Account, type LedgerChange, mirrorAllocations, readRow, writeEvent } from './change';
import { withReceived } from './payment';

export const NO_ADVANCE_APPLIED = { isPrepaidApplied: false, prepaidAppliedAmt: 0 };

/** The statement after a voucher paid `amount` of it on `paidAt`, or took a negative `amount` back. */
const withVoucherPayment = (row: StatementDetails, isSales: boolean, amount: number, paidAt?: string) =>
  withReceived(row.rawEvent, isSales, toWon(row.receivedAmount + amount), paidAt);

/** "명함 5만원 입금" names its bill, in the payment's memo or in the sentence that told of it. */
function billsNamedBy({ rawEvent, vendorName: party, date }: StatementDetails, bills: StatementDetails[]) {
  const { projectMemo = '' } = getLedgerData(rawEvent);
  const [, ...told] = (rawEvent.description ?? '').split('\n');
  const text = [isAutomaticMemo(projectMemo) ? '' : projectMemo, ...told].join(' ');
  const said = withoutMoneyWords(text);
  if (!namesWork(said, party)) return [];
  const named = bills.filter(({ title, items }) => {
    const work = [title, ...items.map(({ name }) => name)].join(' ');
    return namesWork(work, party) && isSameWork(work, said, party);
  });
  // 11월분 관리비, while October's is open, too
  const months = monthsIn(text, date);
  const ofMonth = named.filter((row) => isOfMonths(months, row));
  return ofMonth[0] ? ofMonth : named;
}

/** Of several bills that a payment names, its sum tells the one. A debt that is given up or set off is one bill without a name, too. */
function billMeant(voucher: StatementDetails, named: StatementDetails[], there: StatementDetails[]) {
  const { date, funds } = voucher;
  const isNextFor = (row: StatementDetails) => isNextPart(row, toWon(funds), date);
  // What is let off is only a part of its bill.
  if (isDiscount(voucher)) return named[0] ? undefined : there.find(isNextFor);
  const bills = named[0] ? named : there;
  const whole = named[0] || closedBy(voucher) ? bills : [];
  return whole.find((row) => toWon(row.unpaidAmount) === toWon(funds)) ?? bills.find(isNextFor);
}

/**
 * What a payment pays of each statement. The bill that it names comes first, and who pays the next part of a contract to the
 * won means that one. Else what is asked for by then is paid first, and only then what isn't yet, the oldest first: a client
 * who has paid the bill must not get it again because an older contract still goes on.
 */
function sharesOf(open: StatementDetails[], voucher: StatementDetails) {
  const { date, funds, rawEvent } = voucher;
  const sorted = open.sort(comparePsmStatementChrono);
  const there = sorted.filter((row) => row.date <= date);
  let left = toWon(funds);
  const { paysFor } = getLedgerData(rawEvent);
  const named = billsNamedBy(voucher, there);
  const meant = sorted.find(({ id }) => id === paysFor) ?? billMeant(voucher, named, there);
  const shares = (meant ? [meant] : sorted).map((row) => ({ row, amount: 0 }));
  const pay = (upTo: (row: StatementDetails) => number) => {
    for (const share of shares) {
      const part = Math.max(0, Math.min(left, upTo(share.row) - share.amount));
      share.amount += part;
      left -= part;
    }
  };
  pay((row) => (named.includes(row) ? toWon(row.unpaidAmount) : 0));
  pay((row) => (row.date <= date ? askedForBy(row, date) : 0));
  pay((row) => toWon(row.unpaidAmount));
  return shares.filter(({ amount }) => amount > 0);
}

/** Gives more of the payer's money to a statement, or takes back what is below 0. It names the oldest one first. */
export function allocate(
  change: LedgerChange,
  payerId: string,
  statement: CalendarEvent,
  added: number,
): void {
  const payer = readRow(change, payerId)?.row;
  if (!payer || !added) return;
  const [id, date] = [statement.id, statement.start_date];
  const appliedAmt = allocatedTo(payer, id) + added;
  const others = payer.settledAllocations.filter((allocation) => allocation.id !== id);
  const place = others.findLastIndex((allocation) => allocation.date <= date) + 1;
  const settledAllocations = appliedAmt > 0 ? others.toSpliced(place, 0, { id, date, appliedAmt }) : others;
  const unallocatedCredit = toWon(payer.unallocatedCredit) - added;
  writeEvent(change, withLedgerData(payer.rawEvent, { settledAllocations, unallocatedCredit }));
}

/** A collection or payment pays the party's open statements, and keeps the rest as credit. */
export function applySettlementVoucherAllocations(change: LedgerChange, voucherId: string): void {
  const found = readRow(change, voucherId);
  if (!found) return;
  const { account, row: voucher } = found;
  // An advance waits for statements that are still to come.
  const open = voucher.isPrepaid ? [] : [...account.rows.values()].filter((row) => row.unpaidAmount > 0);
  const settledAllocations: SettlementAllocation[] = [];
  let pool = toWon(voucher.funds);
  const { writtenOff } = isWriteOff(voucher) ? getLedgerData(voucher.rawEvent) : {};
  const shares = writtenOff ? [] : sharesOf(open, voucher);
  for (const { row, amount: appliedAmt } of shares) {
    pool -= appliedAmt;
    settledAllocations.push({ id: row.id, date: row.date, appliedAmt });
    writeEvent(change, withVoucherPayment(row, account.isSales, appliedAmt, voucher.date || today()));
  }
  const isNoted = isWriteOff(voucher) && !writtenOff;
  writeEvent(
    change,
    withLedgerData(voucher.rawEvent, {
      ...{ settledAllocations, unallocatedCredit: pool },
      ...(isNoted && { writtenOff: settledAllocations }),
    }),
  );
  if (writtenOff) closeWrittenOff(change, account);
}

/** What is there for any statement of the party. */
export const freeCredit = (row: StatementDetails) => (row.isKeptForJob ? 0 : toWon(row.unallocatedCredit));

/**
 * The party's credit pays what is open on a statement, or `upTo` of it, advances first. What was written off of it closes only
 * what no money has paid. Returns the amount applied.
 */
export function applyAvailableCreditVouchersToTarget(
  change: LedgerChange,
  statementId: string,
  mayUse: (credit: StatementDetails) => boolean = () => true,
  upTo = Number.POSITIVE_INFINITY,
): number {
  const found = readRow(change, statementId);
  if (!found) return 0;
  const { account, row: statement } = found;
  // Customers without a name are many people.
  const isOwn = (row: StatementDetails) => isWriteOff(row) || Boolean(statement.rawEvent.client_name?.trim());
  const { deniedWriteOffs } = getLedgerData(statement.rawEvent);
  const left = (credit: StatementDetails) => leftFor(credit, statementId, deniedWriteOffs);
  const credits = [...account.rows.values()]
    .filter((row) => !row.isKeptForJob && left(row) && row.id !== statementId && isOwn(row) && mayUse(row))
    .sort(
      (a, b) =>
        Number(isWriteOff(a)) - Number(isWriteOff(b)) ||
        Number(b.isPrepaid) - Number(a.isPrepaid) ||
        comparePsmStatementChrono(a, b),
    );
  const open = Math.min(toWon(statement.unpaidAmount), upTo);
  let applied = 0;
  let usedAdvance = false;
  // An advance pays on the statement's day; what came in later, on its own.
  let paidAt = statement.date || today();
  for (const credit of credits) {
    const appliedAmt = Math.min(open - applied, left(credit));
    if (!appliedAmt) continue;
    applied += appliedAmt;
    usedAdvance ||= credit.isPrepaid;
    if (credit.date > paidAt) paidAt = credit.date;
    allocate(change, credit.id, statement.rawEvent, appliedAmt);
  }
  if (!applied) return 0;
  const paid = withVoucherPayment(statement, account.isSales, applied, paidAt);
  const prepaidAppliedAmt = toWon(getLedgerData(paid).prepaidAppliedAmt) + applied;
  writeEvent(
    change,
    usedAdvance ? withLedgerData(paid, { isPrepaidApplied: true, prepaidAppliedAmt }) : paid,
  );
  return applied;
}

/** What is written off stays closed as far as no money pays it, whatever became of the statement in the meantime. */
function closeWrittenOff(change: LedgerChange, { rows }: Account): void {
  const noted = [...rows.values()].flatMap((row) => notedOn(row) ?? []);
  for (const id of new Set(noted.map((each) => each.id)))
    if (rows.get(id)?.unpaidAmount) applyAvailableCreditVouchersToTarget(change, id, isWriteOff);
}

/**
 * "Unpaid" denies money. What was let off of a statement stays let off, but one that was written off as a whole is owed after
 * all.
 */
export function denyWriteOffs(change: LedgerChange, statementId: string): void {
  const found = readRow(change, statementId);
  if (!found) return;
  const { account, row: statement } = found;
  const known = getLedgerData(statement.rawEvent).deniedWriteOffs ?? [];
  const left = (row: StatementDetails) => leftFor(row, statementId, known);
  const writeOffs = [...account.rows.values()].filter((row) => isWriteOff(row) && left(row));
  if (!writeOffs.length || sumOf(writeOffs, left) < statement.unpaidAmount) return;
  const deniedWriteOffs = [...known, ...writeOffs.map(({ id }) => id)];
  writeEvent(change, withLedgerData(statement.rawEvent, { deniedWriteOffs }));
}

/** The rows for one `commitRows`. Those of `firstIds` stand first, since the audit entry is about the first row. */
export function finishChange(change: LedgerChange, firstIds: readonly string[]): CalendarEvent[] {
  for (const account of change.accounts.values()) {
    closeWrittenOff(change, account);
    mirrorAllocations(change, account);
  }
  const ids = new Set([...firstIds, ...change.changed.keys()]);
  return [...ids].flatMap((id) => change.changed.get(id) ?? []);
}

/**
 * Money that a statement no longer needs pays the party's next open ones, as it would have done without that statement.
 * Returns what it has paid.
 */
export function payNextWithCredit(
  change: LedgerChange,
  payerId: string,
  released: number,
): SettlementAllocation[] {
  const found = readRow(change, payerId);
  if (!found) return [];
  const { account, row: payer } = found;
  const open = [...account.rows.values()].filter((row) => row.unpaidAmount > 0 && wasThereFor(payer, row));
  const paid: SettlementAllocation[] = [];
  let pool = Math.min(released, toWon(payer.unallocatedCredit));
  for (const row of open.sort(comparePsmStatementChrono)) {
    const appliedAmt = Math.min(pool, toWon(row.unpaidAmount));
    if (!appliedAmt) break;
    pool -= appliedAmt;
    paid.push({ id: row.id, date: row.date, appliedAmt });
    allocate(change, payerId, row.rawEvent, appliedAmt);
    writeEvent(change, withVoucherPayment(row, account.isSales, appliedAmt, payer.date || today()));
  }
  return paid;
}

/** Takes back what `payNextWithCredit` has paid, as far as it still stands. */
export function takeBackPayments(
  change: LedgerChange,
  payerId: string,
  payments: readonly SettlementAllocation[],
): void {
  for (const { id, appliedAmt } of payments) {
    const [payer, target] = [readRow(change, payerId)?.row, readRow(change, id)];
    const amount = Math.min(toWon(appliedAmt), payer ? allocatedTo(payer, id) : 0);
    if (!payer || !target || !amount) continue;
    allocate(change, payerId, target.row.rawEvent, -amount);
    writeEvent(change, withVoucherPayment(target.row, target.account.isSales, -amount));
  }
}

/** Pays the same statements again, as far as they are open and the payer has the money. */
export function repeatPayments(
  change: LedgerChange,
  payerId: string,
  payments: readonly SettlementAllocation[],
): void {
  for (const { id, appliedAmt } of payments) {
    const [found, target] = [readRow(change, payerId), readRow(change, id)];
    // Either may have been given to another party since.
    if (!found || !target || found.account !== target.account) continue;
    const payer = found.row;
    const amount = Math.min(toWon(appliedAmt), leftFor(payer, id), toWon(target.row.unpaidAmount));
    if (!amount) continue;
    allocate(change, payerId, target.row.rawEvent, amount);
    writeEvent(change, withVoucherPayment(target.row, target.account.isSales, amount, payer.date || today()));
  }
}

const isPaidByAdvance = (account: Account, statementId: string) =>
  [...account.rows.values()].some((row) => row.isPrepaid && allocatedTo(row, statementId) > 0);

/** Takes back what a row's money has paid. A voucher is left with no allocations and no credit. */
export function rollbackSettlementVoucherAllocations(change: LedgerChange, id: string): void {
  const payer = readRow(change, id)?.row;
  if (!payer || (!payer.settledAllocations.length && !payer.unallocatedCredit)) return;
  writeEvent(change, withLedgerData(payer.rawEvent, { settledAllocations: [], unallocatedCredit: 0 }));
  for (const { id: targetId, appliedAmt } of payer.settledAllocations) {
    const target = readRow(change, targetId);
    if (!target || !isPayable(target.row)) continue;
    const reopened = withVoucherPayment(target.row, target.account.isSales, -toWon(appliedAmt));
    const losesAdvance = target.row.isPrepaidApplied && !isPaidByAdvance(target.account, targetId);
    writeEvent(change, losesAdvance ? withLedgerData(reopened, NO_ADVANCE_APPLIED) : reopened);
  }
}

export const payersOf = (account: Account, statementId: string) =>
  [...account.rows.values()].filter((row) => allocatedTo(row, statementId) > 0);

/**
 * Gives what vouchers paid into a statement back to them as credit. The statement keeps what was paid on itself.
 * Returns the amount released.
 */
export function releaseTargetFromSettlementVouchers(change: LedgerChange, statementId: string): number {
  const found = readRow(change, statementId);
  if (!found) return 0;
  const { account, row: statement } = found;
  const payers = payersOf(account, statementId);
  for (const voucher of payers)
    allocate(change, voucher.id, statement.rawEvent, -allocatedTo(voucher, statementId));
  const released = sumOf(payers, (voucher) => allocatedTo(voucher, statementId));
  if (released && isPayable(statement)) {
    const reopened = withVoucherPayment(statement, account.isSales, -released);
    writeEvent(change, withLedgerData(reopened, { voucherPayments: [], ...NO_ADVANCE_APPLIED }));
  }
  return released;
}
