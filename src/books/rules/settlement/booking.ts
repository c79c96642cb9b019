/**
 * What writers of ledger rows call. Each function reads the workspace, changes nothing, and returns every row
 * that must change, the ones asked for first: pass them to one `commitRows` without an `await` in between.
 */

import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { sumOf, toWon } from '../amounts';
import { openAfterCredit } from '../claims/claims';
import {
  getLedgerData,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
  ledgerSideOf,
  withLedgerData,
} from '../classify';
import {
  allocatedTo,
  getStatementDetails,
  isDiscount,
  isPayable,
  isVoucherRow,
  isWriteOff,
  paidByHand,
  paidByVouchers,
  sumAllocated,
  wasThereFor,
  withTotalInMemo,
} from '../ledger/details';
import { claimOn, findLedgerRow, getPartyLedger } from '../ledger/ledgers';
import { returnsOf, withReturnedSale } from '../reductions';
import { accountOf, type LedgerChange, readEvent, readRow, startChange, writeEvent } from './change';
import { type Payment, withReceived } from './payment';
import './merge-money';
import './part-payments';
import type { EnrichedStatement, StatementDetails } from '../types';
import { reconcileAllocations } from './reconcile';
import { isMarkedPaid, payersIn, putBackMark, rememberingPayments } from './replaced-payment';
import {
  applyAvailableCreditVouchersToTarget,
  applySettlementVoucherAllocations,
  denyWriteOffs,
  finishChange,
  freeCredit,
  NO_ADVANCE_APPLIED,
  payersOf,
  payNextWithCredit,
  releaseTargetFromSettlementVouchers,
  repeatPayments,
  rollbackSettlementVoucherAllocations,
  takeBackPayments,
} from './settlement';

function unsettle(change: LedgerChange, id: string): void {
  rollbackSettlementVoucherAllocations(change, id);
  releaseTargetFromSettlementVouchers(change, id);
}

/** A return, or what a statement received above its price, pays what else is open. */
function spendOwnCredit(change: LedgerChange, id: string): void {
  const { unallocatedCredit = 0 } = readRow(change, id)?.row ?? {};
  if (unallocatedCredit > 0) payNextWithCredit(change, id, unallocatedCredit);
}

/**
 * A party whose money covers all that is open owes nothing on any statement: "30% in advance, the rest on delivery".
 * Until then an advance waits for what is still to come.
 */
function closeWhenCovered(change: LedgerChange, id: string): void {
  const rows = [...(readRow(change, id)?.account.rows.values() ?? [])];
  const open = rows.filter((row) => row.unpaidAmount > 0);
  const owed = sumOf(open, (row) => toWon(row.unpaidAmount));
  if (owed > sumOf(rows, freeCredit)) return;
  for (const row of open) applyAvailableCreditVouchersToTarget(change, row.id);
}

/** What a payment has paid; of an advance nothing, since what it leaves stays open. */
function paidWith(change: LedgerChange, id: string): string[] {
  const row = readRow(change, id)?.row;
  return row && !row.isPrepaid ? row.settledAllocations.map((allocation) => allocation.id) : [];
}

/**
 * One payment that was noted twice, or as too much, leaves the next one without a statement to pay. Once it is corrected,
 * that one pays what is open again. An advance goes on waiting for what is still to come.
 */
function payReopened(change: LedgerChange, statementIds: readonly string[]): void {
  for (const id of statementIds)
    applyAvailableCreditVouchersToTarget(change, id, (credit) => !credit.isPrepaid);
}

/** The statements that an advance has paid, or had paid when it was deleted. */
function paidInAdvance(change: LedgerChange, id: string): readonly string[] {
  const event = readEvent(change, id);
  if (event?.is_deleted) return getLedgerData(event).paidInAdvance ?? [];
  const row = readRow(change, id)?.row;
  return row?.isPrepaid ? row.settledAllocations.map((allocation) => allocation.id) : [];
}

/**
 * An advance that was edited or comes back from the trash, or what a refund leaves of it, goes on paying the same
 * statements: they are no debts again.
 */
function payAgain(change: LedgerChange, advanceId: string, statementIds: readonly string[]): void {
  for (const id of statementIds)
    applyAvailableCreditVouchersToTarget(change, id, (credit) => credit.id === advanceId);
}

/**
 * Goods that came back lower their own sale before any other. No debt for them is left on it that could have been written
 * off.
 */
function lowerReturnedSale(change: LedgerChange, id: string): void {
  const { lowersSale = '' } = getLedgerData(readEvent(change, id));
  const writeOffs = payersIn(change, lowersSale)
    .map(({ voucherId }) => readRow(change, voucherId)!.row)
    .filter((row) => isWriteOff(row) && !isDiscount(row));
  for (const row of writeOffs)
    takeBackPayments(
      change,
      row.id,
      row.settledAllocations.filter((allocation) => allocation.id === lowersSale),
    );
  applyAvailableCreditVouchersToTarget(change, lowersSale, (credit) => credit.id === id);
}

/** Returns the credit that a statement used. */
function settle(change: LedgerChange, id: string): number {
  const row = readRow(change, id)?.row;
  if (row && isVoucherRow(row)) {
    applySettlementVoucherAllocations(change, id);
    if (!row.isPrepaid) closeWhenCovered(change, id);
    return 0;
  }
  const used = applyAvailableCreditVouchersToTarget(change, id);
  lowerReturnedSale(change, id);
  spendOwnCredit(change, id);
  return used;
}

function withoutSettlement(event: CalendarEvent): CalendarEvent {
  const { settledAllocations, unallocatedCredit, voucherPayments } = getLedgerData(event);
  if (!settledAllocations && !unallocatedCredit && !voucherPayments) return event;
  return withLedgerData(event, { settledAllocations: [], unallocatedCredit: 0, voucherPayments: [] });
}

/** Without the supplier's papers in its cost: what they are about was used there, and not in a copy. */
function withoutCostReceipts(event: CalendarEvent): CalendarEvent {
  const { costReceipts } = getLedgerData(event);
  if (!costReceipts) return event;
  const spent = sumOf(costReceipts, ({ total, isSeparate }) => (isSeparate ? 0 : total));
  const expense_amount = Math.max(0, toWon(event.expense_amount) - spent);
  return withLedgerData({ ...event, expense_amount }, { costReceipts: undefined });
}

/** The customer of the first job holds a paper with that number, or is billed for its stages. */
function withoutBills(event: CalendarEvent): CalendarEvent {
  const { quoteNo, hasStageBills } = getLedgerData(event);
  return quoteNo || hasStageBills
    ? withLedgerData(event, { quoteNo: undefined, hasStageBills: undefined })
    : event;
}

const NOTHING_RECEIVED = {
  paidAmount: undefined,
  fifoPaidAmount: undefined,
  manualDirectPaid: undefined,
  partPayments: undefined,
  refunds: undefined,
  paysOthers: undefined,
  salesPayStatus: undefined,
};

/** The event as if nothing had been paid or invoiced: for a copy, which is new work. */
export function asUnsettled(original: CalendarEvent): CalendarEvent {
  const event = withoutBills(withoutCostReceipts(original));
  const side = ledgerSideOf(event);
  // The number stays with the document that has it, also in the line that booking writes into the memo.
  const { voucherNo } = getLedgerData(event);
  const clean = {
    ...withLedgerData(withoutSettlement(event), {
      refunds: undefined,
      writtenOff: undefined,
      corrections: undefined,
      invoicedOn: undefined,
      lowersSale: undefined,
      ...{ isPrepaid: false, ...NO_ADVANCE_APPLIED },
      ...(voucherNo && { voucherNo: '' }),
    }),
    ...(voucherNo && { description: event.description?.replace(` ${voucherNo}]`, ']') }),
  };
  const tax_invoice_status = ['issued', 'card', 'cash_receipt'].includes(event.tax_invoice_status ?? '')
    ? 'unissued'
    : event.tax_invoice_status;
  // A deposit that is typed into the copy must not meet the "nothing received" of a visit that has only cost something.
  if (!side || (side === 'sales' && !event.amount)) {
    const payment_status = ['paid', 'partial'].includes(event.payment_status ?? '')
      ? 'none'
      : event.payment_status;
    const unpaid = { tax_invoice_status, payment_status, paid_amount: 0, paid_at: null };
    return { ...(side ? withLedgerData(clean, NOTHING_RECEIVED) : event), ...unpaid };
  }
  return { ...withReceived(clean, side === 'sales', 0), tax_invoice_status };
}

/** The same work without its price: a further stage of a job, or a copy by somebody who may not see the price. */
export function withoutMoney(event: CalendarEvent): CalendarEvent {
  const { files, clientManager, clientBizNo, clientEmail, clientBizType } = getLedgerData(event);
  return {
    ...event,
    amount: 0,
    paid_amount: 0,
    expense_amount: 0,
    payment_status: 'none',
    tax_invoice_status: 'none',
    payment_method: '',
    vat_included: false,
    paid_at: null,
    quote_data: {
      items: [],
      memo: '',
      isFollowOn: true,
      files,
      clientManager,
      clientBizNo,
      clientEmail,
      clientBizType,
    },
  };
}

/** A deleted statement that comes back gets the money that has paid others instead. */
function takeBackMoved(change: LedgerChange, deleted: CalendarEvent | undefined): void {
  if (!deleted?.is_deleted) return;
  for (const { voucherId, payments } of getLedgerData(deleted).movedPayments ?? [])
    takeBackPayments(change, voucherId, payments);
}

/** A write-off that is saved again closes the same, unless it has another sum or party now, or nothing to close. */
function withWriteOffKept(change: LedgerChange, document: CalendarEvent): CalendarEvent {
  const { writtenOff } = getLedgerData(document);
  if (!writtenOff) return document;
  const account = accountOf(change, document);
  const noted = sumAllocated(writtenOff);
  const isKept = noted === toWon(document.paid_amount) && writtenOff.some(({ id }) => account?.rows.has(id));
  return isKept ? document : withLedgerData(document, { writtenOff: undefined });
}

export interface Booking {
  /** The document as settled, then the rows that it changed. */
  rows: CalendarEvent[];
  /** How much of the party's credit a statement used. */
  appliedTotal: number;
}

function bookIn(change: LedgerChange, document: CalendarEvent): number {
  const payers = payersIn(change, document.id);
  takeBackMoved(change, readEvent(change, document.id));
  const advanced = paidInAdvance(change, document.id);
  const reopened = paidWith(change, document.id);
  unsettle(change, document.id);
  writeEvent(change, withWriteOffKept(change, withReturnedSale(withoutSettlement(document))));
  const appliedTotal = settle(change, document.id);
  payAgain(change, document.id, advanced);
  payReopened(change, reopened);
  // A lower price, or another party, may have left money for the next statement.
  for (const { voucherId, amount } of payers) payNextWithCredit(change, voucherId, amount);
  return appliedTotal;
}

/**
 * Books a new or edited statement, voucher or advance, and then the others that change with it. A statement's paid amount
 * must be only what was paid on the statement itself: what vouchers had paid of the earlier version is released and applied
 * anew.
 */
export function bookDocument(document: CalendarEvent, others: readonly CalendarEvent[] = []): Booking {
  const change = startChange();
  const appliedTotal = bookIn(change, document);
  for (const other of others) bookIn(change, other);
  return { rows: finishChange(change, [document.id, ...others.map(({ id }) => id)]), appliedTotal };
}

/** What the edited event says was paid by hand, or less than 0 when it denies what vouchers have paid. */
function handPaymentOf(event: CalendarEvent, isSales: boolean, stored: EnrichedStatement): number {
  const before = stored.rawEvent;
  const typed = toWon(event.paid_amount);
  const isTyped = typed !== toWon(before.paid_amount) && typed !== stored.receivedAmount;
  const byHand = isTyped ? typed - stored._allocatedByVoucher : paidByHand(stored);
  const isMarked = isSales && event.payment_status !== before.payment_status;
  if (isMarked && event.payment_status === 'paid')
    return Math.max(byHand, getStatementDetails(event, isSales).totalAmount - stored._allocatedByVoucher);
  // "Billed" and the like say nothing about money that came in.
  return isMarked && event.payment_status === 'unpaid' && !isTyped ? -stored._allocatedByVoucher : byHand;
}

/** Money that came in before a job has a price is the client's credit, so the job is in the books already. */
function withDeposit(event: CalendarEvent, deposit = toWon(event.paid_amount)): CalendarEvent {
  const isInBooks =
    event.is_deleted || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event) || ledgerSideOf(event);
  return isInBooks || !deposit ? event : withLedgerData(event, { isSalesStatement: true });
}

const SETTLEMENT_FIELDS = ['settledAllocations', 'unallocatedCredit', 'voucherPayments'] as const;

function withSettlementOf(event: CalendarEvent, stored: CalendarEvent): CalendarEvent {
  const data = getLedgerData(stored);
  const fields = SETTLEMENT_FIELDS.filter((key) => data[key]).map((key) => [key, data[key]]);
  return fields.length ? withLedgerData(event, Object.fromEntries(fields)) : event;
}

/**
 * The stored event with what reconciling has corrected in its payments. An edit begins with it: else a payment that no
 * longer counts would look like one that was typed now.
 */
export const asInBooks = (event: CalendarEvent): CalendarEvent => findLedgerRow(event.id)?.rawEvent ?? event;

/**
 * For a job saved outside the ledger's forms, whose paid amount includes what vouchers paid. What was received stays
 * what it was, whatever became of the price, unless the paid amount or the mark "paid" or "unpaid" was changed. A new
 * price, party or side is settled anew, and a new sale uses the party's credit; with `usesCredit` a stored one does, too.
 */
export function saveWithSettlement(saved: CalendarEvent, usesCredit = false): CalendarEvent[] {
  const typed = withDeposit(saved);
  const stored = findLedgerRow(saved.id);
  const side = ledgerSideOf(typed);
  const isSales = side === 'sales';
  const edited = getStatementDetails(typed, isSales);
  const event = stored ? withTotalInMemo(typed, stored.totalAmount, edited.totalAmount) : typed;
  const received = (from: CalendarEvent, amount: number) =>
    withReceived(
      from,
      isSales,
      toWon(amount),
      // A deposit on a job without a price settles nothing yet.
      from.paid_at || (edited.totalAmount && amount >= edited.totalAmount ? today() : null),
    );
  if (!side) return stored ? bookDocument(event).rows : [event];
  if (!stored) {
    const isSale = isSales && isPayable(edited);
    return bookDocument(isSale ? received(event, edited.receivedAmount) : event).rows;
  }
  const isSameDebt =
    side === ledgerSideOf(stored.rawEvent) &&
    edited.vendorName === stored.vendorName &&
    edited.totalAmount === stored.totalAmount;
  if (edited.isSettlementHistory || stored.isSettlementHistory)
    return isSameDebt ? [event] : bookDocument(event).rows;

  const byHand = handPaymentOf(event, isSales, stored);
  const byVouchers = stored._allocatedByVoucher;
  if (byHand < 0) {
    const change = startChange();
    unsettle(change, event.id);
    const reopened = received(withoutSettlement(event), byHand + byVouchers);
    writeEvent(change, withLedgerData(reopened, NO_ADVANCE_APPLIED));
    denyWriteOffs(change, event.id);
    return finishChange(change, [event.id]);
  }
  const isUntouched = byHand === paidByHand(stored);
  const hasRoom = !stored.settledAllocations.length && byHand + byVouchers <= edited.totalAmount;
  if (isSameDebt && !usesCredit && (isUntouched || hasRoom)) {
    const settled = received(withSettlementOf(event, stored.rawEvent), byHand + byVouchers);
    if (isUntouched) return [settled];
    // A payment that is corrected may leave room for what was written off.
    const change = startChange();
    writeEvent(change, settled);
    return finishChange(change, [event.id]);
  }
  return bookDocument(withLedgerData(received(withoutSettlement(event), byHand), NO_ADVANCE_APPLIED)).rows;
}

/** What was paid on that version of an event itself. Of older payments only the vouchers know. */
function paidOnVersion(version: CalendarEvent): number {
  const isSales = ledgerSideOf({ ...version, is_deleted: false }) !== 'purchase';
  const row = getStatementDetails(version, isSales);
  const older = getPartyLedger(row.vendorName, isSales).filter(
    ({ rawEvent }) => !getLedgerData(rawEvent).hasMirroredAllocations,
  );
  const byVouchers = paidByVouchers(version) + sumOf(older, (voucher) => allocatedTo(voucher, version.id));
  return toWon(row.receivedAmount - byVouchers);
}

/**
 * Puts an earlier version of an event in the place of the present one; the vouchers of today pay it anew. With
 * `changed`, the version that followed it, only that change is taken back as far as money was received: what came in
 * on the event later stays, unless that change was about a payment.
 */
export function revertWithSettlement(
  earlier: CalendarEvent,
  changed?: CalendarEvent | null,
): CalendarEvent[] {
  const present = findRow('cal_events', earlier.id);
  const isAboutPayment = !changed || !present || paidOnVersion(changed) !== paidOnVersion(earlier);
  const received = paidOnVersion(isAboutPayment ? earlier : present);
  const event = ledgerSideOf(earlier) ? earlier : withDeposit(earlier, received);
  const side = ledgerSideOf(event);
  if (!side) return findLedgerRow(earlier.id) ? bookDocument(earlier).rows : [earlier];
  const isSales = side === 'sales';
  const row = getStatementDetails(event, isSales);
  if (row.isSettlementHistory || (row.isZeroMemo && row.receivedAmount === received))
    return bookDocument(event).rows;
  const paid = withReceived(withoutSettlement(event), isSales, received);
  return bookDocument(withLedgerData(paid, NO_ADVANCE_APPLIED)).rows;
}

/** Nothing can have come back of what wasn't sold: returns are deleted along with their sale, and restored with it. */
function withReturns(change: LedgerChange, asked: readonly string[], isDeleting: boolean): string[] {
  const returns = returnsOf(asked).filter((event) =>
    isDeleting ? !event.is_deleted : getLedgerData(event).isDeletedWithSale,
  );
  const ids = [...new Set([...asked, ...returns.map(({ id }) => id)])];
  for (const id of ids) {
    const event = readEvent(change, id);
    const isDeletedWithSale = (isDeleting && !asked.includes(id)) || undefined;
    if (event && getLedgerData(event).isDeletedWithSale !== isDeletedWithSale)
      writeEvent(change, withLedgerData(event, { isDeletedWithSale }));
  }
  return ids;
}

/**
 * Moves events of any kind to the trash. What they had paid is open again; what had paid them pays the next open
 * statements, and the rest is credit again.
 */
export function deleteWithSettlement(asked: readonly string[]): CalendarEvent[] {
  const change = startChange();
  const ids = withReturns(change, asked, true);
  const payers = ids.map((id) => payersIn(change, id));
  const reopened = ids.flatMap((id) => paidWith(change, id));
  const advanced = ids.map((id) => paidInAdvance(change, id));
  for (const [at, id] of ids.entries()) {
    unsettle(change, id);
    const event = readEvent(change, id);
    if (!event || event.is_deleted) continue;
    // A voucher that is deleted along with it has taken its payment back, but would still stand in its record.
    const deleted = { ...withoutSettlement(event), is_deleted: true };
    writeEvent(
      change,
      advanced[at]!.length ? withLedgerData(deleted, { paidInAdvance: advanced[at] }) : deleted,
    );
  }
  for (const [at, id] of ids.entries()) {
    const movedPayments = payers[at]!.map(({ voucherId, amount }) => ({
      voucherId,
      payments: payNextWithCredit(change, voucherId, amount),
    })).filter(({ payments }) => payments.length);
    if (movedPayments.length) writeEvent(change, withLedgerData(readEvent(change, id)!, { movedPayments }));
  }
  payReopened(change, reopened);
  return finishChange(change, ids);
}

/** Takes events of any kind out of the trash. A ledger row is settled as if it had just been saved. */
export function restoreWithSettlement(asked: readonly string[]): CalendarEvent[] {
  const change = startChange();
  const ids = withReturns(change, asked, false);
  for (const id of ids) {
    const deleted = readEvent(change, id);
    if (!deleted?.is_deleted) continue;
    const advanced = paidInAdvance(change, id);
    const restored = { ...deleted, is_deleted: false };
    const event = advanced.length ? withLedgerData(restored, { paidInAdvance: undefined }) : restored;
    const wasAdvanceApplied = getLedgerData(event).isPrepaidApplied;
    writeEvent(change, wasAdvanceApplied ? withLedgerData(event, NO_ADVANCE_APPLIED) : event);
    const account = accountOf(change, event);
    if (!account) continue;
    // It may have been deleted on one device while another settled it.
    for (const corrected of reconcileAllocations(account.rows, account.isSales))
      writeEvent(change, corrected);
    takeBackMoved(change, deleted);
    if (getLedgerData(event).movedPayments)
      writeEvent(change, withLedgerData(readEvent(change, id)!, { movedPayments: undefined }));
    unsettle(change, id);
    settle(change, id);
    payAgain(change, id, advanced);
    // The next one begins with payments that are recorded on both rows.
    finishChange(change, []);
  }
  return finishChange(change, ids);
}

/** Lets vouchers pay again after their statements were replaced by earlier versions, which don't know them. */
export function settleVouchersAgain(ids: readonly string[]): CalendarEvent[] {
  const change = startChange();
  for (const id of ids) {
    const row = readRow(change, id)?.row;
    if (!row || !isVoucherRow(row)) continue;
    unsettle(change, id);
    settle(change, id);
  }
  return finishChange(change, []);
}

/** After two parties became one: what one of them has paid too much pays what the other one left open. */
export function payWithLeftovers(party: string): CalendarEvent[] {
  const change = startChange();
  for (const isSales of [true, false])
    for (const row of getPartyLedger(party, isSales))
      if (!row.isPrepaid && row.unallocatedCredit > 0)
        payNextWithCredit(change, row.id, row.unallocatedCredit);
  return finishChange(change, []);
}

/** A job without a price has no debt, but may be marked all the same. */
function markUnpriced(event: CalendarEvent | undefined, payment: Payment): CalendarEvent | undefined {
  const isJob =
    event && !isSettlementVoucher(event) && !isGiroBillEvent(event) && !isSavedQuoteVaultEvent(event);
  if (!isJob || event.is_deleted || Number(event.amount) < 0 || isPurchaseStatementEvent(event))
    return undefined;
  // "Paid" says that nothing more is owed, and takes no deposit back. An offer has a price all the same.
  const deposit = payment === 'paid' ? event.paid_amount || event.amount : payment;
  const received = withReceived(event, true, typeof deposit === 'number' ? toWon(deposit) : 0);
  if (payment !== 'paid') return withDeposit(received);
  return withLedgerData(
    { ...received, payment_status: 'paid', paid_at: today() },
    { salesPayStatus: 'paid', ...(event.amount && { isSalesStatement: true }) },
  );
}

/** An advance that came after a sale pays what the party isn't asked for any more of it. */
function payWithLaterAdvances(change: LedgerChange, id: string): void {
  const { account, row } = readRow(change, id)!;
  const claim = claimOn(row.vendorName, account.isSales);
  const asked = openAfterCredit(claim).find((share) => share.row.id === id)?.amount ?? 0;
  const covered = Math.max(0, row.unpaidAmount - asked);
  applyAvailableCreditVouchersToTarget(change, id, ({ date }) => date <= claim.day, covered);
}

function markStatement(change: LedgerChange, id: string, payment: Payment, mayUse = wasThereFor): void {
  const { row } = readRow(change, id)!;
  if (payment === 'paid' && row.isPaid) return;
  if (row.settledAllocations.length) rollbackSettlementVoucherAllocations(change, id);
  if (payment === 'paid') {
    applyAvailableCreditVouchersToTarget(change, id, (credit) => mayUse(credit, row));
    payWithLaterAdvances(change, id);
  }

  const { account, row: open } = readRow(change, id)!;
  const received = payment === 'paid' ? open.totalAmount : payment === 'unpaid' ? 0 : toWon(payment);
  const payers = payersOf(account, id);
  const byVouchers = sumOf(payers, (payer) => allocatedTo(payer, id));
  // The whole amount received includes what vouchers paid, which may leave no room for it or deny it.
  const isDenied = received < byVouchers;
  const isTooMuch = received > open.totalAmount && byVouchers > 0;
  if (isDenied || isTooMuch) releaseTargetFromSettlementVouchers(change, id);
  const byHand = isTooMuch ? received - byVouchers : received;
  const paidAt = received >= open.totalAmount ? today() : null;
  const marked = withReceived(readEvent(change, id)!, account.isSales, byHand, paidAt);
  writeEvent(change, isDenied ? withLedgerData(marked, { isPrepaid: false }) : marked);
  if (payment === 'unpaid') denyWriteOffs(change, id);
  if (isTooMuch)
    applyAvailableCreditVouchersToTarget(change, id, (credit) =>
      payers.some((payer) => payer.id === credit.id),
    );
  if (typeof payment === 'number') spendOwnCredit(change, id);
}

/**
 * Marks jobs or statements by hand; vouchers are skipped. "Paid" pays what is still open: first from the party's
 * credit, so that a mark taken back and set again invents no money. Where the mark is less than vouchers have paid,
 * that money becomes their credit again.
 */
export function setPaymentByHand(ids: readonly string[], payment: Payment): CalendarEvent[] {
  const change = startChange();
  markByHand(change, ids, payment);
  const rows = finishChange(change, ids);
  return typeof payment === 'number' ? rows : rememberingPayments(rows);
}

/** Calls rows unpaid. Where "paid" had been a mistake, what was received before it is there again. */
export function reopenByHand(ids: readonly string[]): CalendarEvent[] {
  const change = startChange();
  for (const id of ids) {
    const isTakenBack = isMarkedPaid(readEvent(change, id)!) && putBackMark(change, id);
    if (!isTakenBack) markByHand(change, [id], 'unpaid');
  }
  return rememberingPayments(finishChange(change, ids));
}

function markByHand(change: LedgerChange, ids: readonly string[], payment: Payment): void {
  for (const id of ids) {
    const row = readRow(change, id)?.row;
    if (row && isPayable(row)) markStatement(change, id, payment);
    else if (!row || (row.isZeroMemo && !isVoucherRow(row))) {
      if (row?.settledAllocations.length) rollbackSettlementVoucherAllocations(change, id);
      const marked = markUnpriced(readEvent(change, id), payment);
      if (marked) writeEvent(change, marked);
      // What is left of a deposit pays the same bills as before.
      repeatPayments(change, id, row?.settledAllocations ?? []);
    }
  }
}

/** The statements that "all paid" means. Nobody has paid yet what is planned for a later day. */
export function openUntilToday(party: string, isSales: boolean): EnrichedStatement[] {
  const day = today();
  return getPartyLedger(party, isSales).filter((row) => row.unpaidAmount > 0 && row.date <= day);
}

/**
 * Nothing that is owed today stays open: the party's credit pays it, and the rest was received now. An advance that waits
 * for planned work counts against today's debts as well, so it pays them first; what came in for that very work stays.
 */
export function settleParty(party: string, isSales: boolean): CalendarEvent[] {
  const change = startChange();
  const day = today();
  const ledger = getPartyLedger(party, isSales);
  const open = openUntilToday(party, isSales);
  const isThere = (row: StatementDetails) => !isVoucherRow(row) || row.date <= day;
  const free = sumOf(ledger, (row) => (isThere(row) ? freeCredit(row) : 0));
  let missing = sumOf(open, (row) => row.unpaidAmount) - claimOn(party, isSales).total - free;
  const released: string[] = [];
  for (const { id, date, _allocatedByVoucher } of ledger.toReversed()) {
    if (missing <= 0) break;
    if (date <= day || !_allocatedByVoucher) continue;
    missing -= releaseTargetFromSettlementVouchers(change, id);
    released.push(id);
  }
  for (const { id } of open) markStatement(change, id, 'paid', isThere);
  for (const id of released) applyAvailableCreditVouchersToTarget(change, id);
  return rememberingPayments(
    finishChange(
      change,
      open.map(({ id }) => id),
    ),
  );
}
