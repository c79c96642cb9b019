/**
 * On which day what was received or paid by hand. A job or purchase has one day for it, on which it was paid in full: of
 * 선금 and 잔금 that would name the second alone, so one that is paid in parts lists them.
 */
import { recordPaymentDays } from '../../../core/data/rows';
import { sameValue } from '../../../core/sync/merge/values';
import type { CalendarEvent } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { sumOf } from '../amounts';
import { getLedgerData, ledgerSideOf, withLedgerData, withOfferKept } from '../classify';
import { dayOfUndated, fitted, fundsOf, paymentsByHand, refundsOf } from '../ledger/dated-payments';
import { closedBy, getStatementDetails, isReturn, isVoucherRow, paidByVouchers } from '../ledger/details';
import type { EnrichedStatement, Refund } from '../types';
import { dayOfPayment } from './payment';

/** Also of a row in the trash: restored, it was paid when it was paid. */
function detailsOf(event: CalendarEvent | undefined) {
  const side = event && ledgerSideOf({ ...event, is_deleted: false });
  return side && getStatementDetails(event, side === 'sales');
}

/** Also what was given back since: the payments stay what they were. */
function receivedByHand(event: CalendarEvent | undefined): number {
  const details = detailsOf(event);
  if (!details) return 0;
  const refunded = -sumOf(refundsOf(details.rawEvent), ({ sum }) => sum);
  return Math.max(0, details.receivedAmount - paidByVouchers(details.rawEvent)) + refunded;
}

function withPaymentDays(event: CalendarEvent, before: CalendarEvent | undefined): CalendarEvent {
  if (detailsOf(event)?.isSettlementHistory !== false) return event;
  const [received, earlier] = [receivedByHand(event), receivedByHand(before)];
  const own = getLedgerData(event).partPayments ?? getLedgerData(before).partPayments;
  const isNewDay = event.paid_at && event.paid_at !== before?.paid_at;
  // Whoever corrects the day of a sale that was paid at once corrects the payment's. Else the rest was paid on the new one.
  const wasAtOnce = !before || before.paid_at?.slice(0, 10) === before.start_date;
  // On a day to come, no money has come yet: the work is put off, and its payment stays.
  const isToCome = (event.paid_at ?? '').slice(0, 10) > today();
  const isCorrected = event.start_date !== before?.start_date && wasAtOnce && !isToCome;
  const byVouchers = paidByVouchers(event);
  // From the first voucher on, the event's day is that of the voucher: what had come by hand needs its own.
  const isJoined = byVouchers > 0 && before !== undefined && !paidByVouchers(before);
  if (received === earlier && !own && !isJoined && event.paid_at && (!isNewDay || isCorrected)) return event;
  const dayBefore = before ? before.paid_at || dayOfUndated(before) : today();
  const known = own ?? fitted([], earlier, dayBefore);
  // A voucher that pays along with it has a day of its own.
  const isOwnDay = isNewDay && event.paid_at! < today() && (!before || byVouchers === paidByVouchers(before));
  const payments = fitted(known, received, isOwnDay ? event.paid_at! : dayOfPayment(event, before));
  const isToldByRow = !own && !byVouchers && payments.every(({ date }) => date === event.paid_at);
  const partPayments = isToldByRow || !payments.length ? undefined : payments;
  return sameValue(partPayments, getLedgerData(event).partPayments)
    ? event
    : withLedgerData(event, { partPayments });
}

recordPaymentDays.fill((event, before) => withPaymentDays(withOfferKept(event, before), before));

/**
 * What came in by this row, and when: a voucher's money, or each sum that was marked or typed as received. Only what was
 * given back names its book, which may be another one.
 */
export function paymentsOf(row: EnrichedStatement): readonly Refund[] {
  if (!isReturn(row) && closedBy(row)) return [];
  return isVoucherRow(row)
    ? fundsOf(row, row.funds)
    : paymentsByHand(row).map(({ date, sum, book }) => (sum < 0 ? { date, sum, book } : { date, sum }));
}
