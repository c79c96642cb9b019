/**
 * Whoever marks a row as paid or unpaid replaces what was known of its payment: a deposit, its day, what vouchers had
 * paid. The row keeps that, so that a click on its badge can put it back.
 */
import { sameValue } from '../../../core/sync/merge/values';
import type { CalendarEvent, QuoteData, Row } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { billFacts } from '../../documents/giro-bill';
import { sumOf, toWon } from '../amounts';
import { getLedgerData, isGiroBillEvent, isOffer, ledgerSideOf, withLedgerData } from '../classify';
import { allocatedTo, getStatementDetails, leftFor, paidByVouchers } from '../ledger/details';
import type { ReplacedPayment, VoucherPayment } from '../types';
import { type LedgerChange, readEvent, readRow, startChange, writeEvent } from './change';
import {
  allocate,
  finishChange,
  payersOf,
  repeatPayments,
  rollbackSettlementVoucherAllocations,
} from './settlement';

const COLUMNS = ['payment_status', 'paid_amount', 'paid_at', 'is_done', 'color'] as const;

const paymentKey = (event: CalendarEvent) => {
  const { totalAmount, vendorPayStatus } = getLedgerData(event);
  const { id, amount, expense_amount, payment_status, paid_amount } = event;
  return [id, payment_status, paid_amount, amount, expense_amount, totalAmount, vendorPayStatus].join();
};

export function payersIn(change: LedgerChange, id: string): VoucherPayment[] {
  const found = readRow(change, id);
  return found
    ? payersOf(found.account, id).map((payer) => ({ voucherId: payer.id, amount: allocatedTo(payer, id) }))
    : [];
}

/** The event after it was marked, with what it was before. */
function withReplaced(
  after: CalendarEvent,
  before: CalendarEvent,
  payers: readonly VoucherPayment[],
): CalendarEvent {
  const [is, was] = [getLedgerData(after), getLedgerData(before)];
  const fields = Object.keys({ ...was, ...is }).filter(
    // A field that was missing is no 0: without one, the column says what was received.
    (key) => key !== 'replacedPayment' && !(key in was && sameValue(was[key], is[key])),
  );
  const columns = COLUMNS.filter((column) => !sameValue(before[column], after[column]));
  const replacedPayment: ReplacedPayment = {
    left: paymentKey(after),
    day: today(),
    columns: Object.fromEntries(columns.map((column) => [column, before[column] ?? null])),
    // Saving the mark changes the days of the payments.
    data: Object.fromEntries([...fields, 'partPayments' as const].map((key) => [key, was[key] ?? null])),
    payers,
    byVouchers: paidByVouchers(after),
    ...(isOffer(before) && { wasOffer: true }),
  };
  return withLedgerData(after, { replacedPayment });
}

function restored(event: CalendarEvent, { columns, data, wasOffer }: ReplacedPayment): CalendarEvent {
  const fields = Object.entries({ ...getLedgerData(event), ...data, replacedPayment: null });
  const before = {
    ...event,
    ...columns,
    quote_data: Object.fromEntries(fields.filter(([, value]) => value !== null)) as QuoteData,
  } as CalendarEvent;
  if (wasOffer && !isOffer(before)) return withLedgerData(before, { doneOffer: 'open' });
  // On a row whose last payment has the same day, a save would take the sum that is put back for new money.
  const received = toWon(before.paid_amount) - paidByVouchers(before);
  return before.paid_at &&
    before.paid_at === event.paid_at &&
    received > 0 &&
    !getLedgerData(before).partPayments
    ? withLedgerData(before, { partPayments: [{ date: before.paid_at.slice(0, 10), sum: received }] })
    : before;
}

/** Whether a voucher can pay that much of a statement, instead of what it pays now: its money may be elsewhere. */
function mayAllocate(change: LedgerChange, voucherId: string, statement: CalendarEvent, amount: number) {
  const found = readRow(change, voucherId);
  const added = amount - allocatedTo(found?.row, statement.id);
  // The statement may have been given to another party since.
  const isOwn = found?.account === readRow(change, statement.id)?.account;
  return !added || Boolean(found && isOwn && leftFor(found.row, statement.id) >= added);
}

/**
 * Puts the rows back as they were before the last mark, unless something about the payment has changed since: then it
 * changes nothing and says so. "Unpaid" is taken back on the same day only: whoever pays later pays then.
 */
export function putBackMark(change: LedgerChange, id: string): boolean {
  const event = readEvent(change, id);
  const replaced = getLedgerData(event).replacedPayment;
  if (!event || replaced?.left !== paymentKey(event)) return false;
  if (!isMarkedPaid(event) && replaced.day !== today()) return false;
  const present = payersIn(change, id);
  // As much has been received again, but other money: what was marked is corrected by now.
  const byVouchers = sumOf(present, ({ amount }) => amount);
  if (byVouchers !== (replaced.byVouchers ?? byVouchers)) return false;
  const payers = new Map(present.map(({ voucherId }) => [voucherId, 0]));
  for (const { voucherId, amount } of replaced.payers) payers.set(voucherId, amount);
  if (![...payers].every(([voucherId, amount]) => mayAllocate(change, voucherId, event, amount)))
    return false;
  for (const [voucherId, amount] of payers)
    allocate(change, voucherId, event, amount - allocatedTo(readRow(change, voucherId)?.row, id));
  // What it received too much has paid other statements: now, or before the mark.
  rollbackSettlementVoucherAllocations(change, id);
  const before = restored(readEvent(change, id)!, replaced);
  const { settledAllocations = [] } = getLedgerData(before);
  writeEvent(change, settledAllocations.length ? withLedgerData(before, { settledAllocations: [] }) : before);
  repeatPayments(change, id, settledAllocations);
  return true;
}

export function takeBackMark(id: string): CalendarEvent[] | undefined {
  const change = startChange();
  return putBackMark(change, id) ? rememberingPayments(finishChange(change, [id])) : undefined;
}

/** Whether the badge says "paid". A job without a price is paid when it is marked so. */
export function isMarkedPaid(event: CalendarEvent): boolean {
  if (isGiroBillEvent(event)) return billFacts(event).isPaid;
  const side = ledgerSideOf(event);
  const row = side && getStatementDetails(event, side === 'sales');
  return row && !row.isZeroMemo ? row.isPaid : event.payment_status === 'paid';
}

/** What had been received by hand of a job before it was marked as paid. */
export function replacedDeposit(event: CalendarEvent | undefined): number {
  const replaced = getLedgerData(event).replacedPayment;
  if (!event || replaced?.left !== paymentKey(event) || !isMarkedPaid(event)) return 0;
  return replaced.payers.length || replaced.byVouchers ? 0 : toWon(replaced.columns.paid_amount);
}

/** For the history: an entry for each row whose payment was marked, and none for the vouchers that follow. */
export const auditOfMark = (row: Row): string | undefined => {
  const event = row as CalendarEvent;
  const wasMarked = getLedgerData(event).replacedPayment?.left === paymentKey(event);
  return wasMarked ? event.title : undefined;
};

/** The rows of a change that isn't stored yet; each that it marks as paid or unpaid remembers what it was. */
export function rememberingPayments(rows: readonly CalendarEvent[]): CalendarEvent[] {
  const stored = startChange();
  return rows.map((row) => {
    const before = readEvent(stored, row.id);
    return before && isMarkedPaid(before) !== isMarkedPaid(row)
      ? withReplaced(row, before, payersIn(stored, row.id))
      : row;
  });
}
