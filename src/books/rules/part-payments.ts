/**
 * On which day what was received by hand. A job has one day for it, on which it was paid in full: of 선금 and 잔금 that
 * would name the second alone, so a job that is paid in parts lists them.
 */
import { recordPaymentDays } from '../../core/rows';
import { sameValue } from '../../core/sync/merge/values';
import type { CalendarEvent } from '../../core/types';
import { formatDateYMD, today } from '../../core/values/dates';
import { sumOf, toWon } from './amounts';
import { getLedgerData, ledgerSideOf, withLedgerData } from './classify';
import { getStatementDetails, isPayable, paidByHand } from './details';
import { paymentOf } from './repeats';
import type { DatedSum, EnrichedStatement } from './types';

/** The payments that make up this sum, the first ones first; what they don't account for came on `day`. */
function fitted(payments: readonly DatedSum[], received: number, day: string): DatedSum[] {
  let left = received;
  const kept = payments.flatMap(({ date, sum }) => {
    const part = Math.min(left, toWon(sum));
    left -= part;
    return part > 0 ? [{ date, sum: part }] : [];
  });
  return left > 0 ? [...kept, { date: day, sum: left }] : kept;
}

function receivedByHand(event: CalendarEvent | undefined): number {
  if (!event || ledgerSideOf(event) !== 'sales') return 0;
  const { voucherPayments = [] } = getLedgerData(event);
  const { receivedAmount } = getStatementDetails(event, true);
  return Math.max(0, receivedAmount - sumOf(voucherPayments, ({ amount }) => toWon(amount)));
}

function withPaymentDays(event: CalendarEvent, before: CalendarEvent | undefined): CalendarEvent {
  if (ledgerSideOf(event) !== 'sales' || !isPayable(getStatementDetails(event, true))) return event;
  const [received, earlier] = [receivedByHand(event), receivedByHand(before)];
  const own = getLedgerData(event).partPayments ?? getLedgerData(before).partPayments;
  // A voucher that pays the rest names its own day; without one, a new day corrects the old.
  const isDayOfRow = event.paid_at === before?.paid_at || !getLedgerData(event).voucherPayments?.length;
  if (received === earlier && !own && event.paid_at && isDayOfRow) return event;
  const dayBefore = before?.paid_at || (before?.updated_at ? formatDateYMD(before.updated_at) : today());
  const known = own ?? fitted([], earlier, dayBefore);
  const isNewDay = event.paid_at && event.paid_at !== before?.paid_at;
  const payments = fitted(known, received, (isNewDay && event.paid_at) || today());
  const isToldByRow = payments.every(({ date }) => date === event.paid_at);
  const partPayments = isToldByRow ? undefined : payments;
  return sameValue(partPayments, getLedgerData(event).partPayments)
    ? event
    : withLedgerData(event, { partPayments });
}

recordPaymentDays.fill(withPaymentDays);

/** What came in by this row, and when: a voucher's money, or each sum that was marked or typed as received. */
export function paymentsOf(row: EnrichedStatement): DatedSum[] {
  const { partPayments } = getLedgerData(row.rawEvent);
  const payment = paymentOf(row);
  return partPayments && isPayable(row) ? fitted(partPayments, paidByHand(row), payment.date) : [payment];
}
