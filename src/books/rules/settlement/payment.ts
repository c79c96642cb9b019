/** The one way to write a payment state: the event's columns and its quote data must always agree. */

import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { today } from '../../../core/values/dates';
import { toWon } from '../amounts';
import { getLedgerData, isLedgerDocument } from '../classify';
import { getStatementDetails } from '../ledger/details';

export type SettledStatus = 'paid' | 'partial' | 'unpaid';

/** In full, not at all, or the whole amount received so far. */
export type Payment = 'paid' | 'unpaid' | number;

/** A card slip and a cash receipt are only made out for money that has moved. */
export const provesPayment = (proof: string | null | undefined) =>
  proof === 'card' || proof === 'cash_receipt';

export function statusOfPayment(paid: number, total: number): SettledStatus {
  if (total > 0 && paid >= total) return 'paid';
  return paid > 0 ? 'partial' : 'unpaid';
}

/** Money comes in today. A job that is written down afterwards, already paid, was paid on its own day. */
export function dayOfPayment(event: CalendarEvent, stored = findRow('cal_events', event.id)): string {
  const day = event.start_date;
  return !stored && day && day < today() ? day : today();
}

export function statementColor(isSales: boolean, isPaid: boolean): string {
  if (isSales) return isPaid ? '#0ea5e9' : '#f59e0b';
  return isPaid ? '#10b981' : '#f43f5e';
}

/** A document of the ledger in the colour of its payment state. A job keeps the colour of its work. */
export function withStatusColor(event: CalendarEvent, isSales: boolean): CalendarEvent {
  if (isSales && !isLedgerDocument(event)) return event;
  return { ...event, color: statementColor(isSales, getStatementDetails(event, isSales).isPaid) };
}

/** The statement with everything that was received on it so far, by hand and by vouchers. */
export function withReceived(
  event: CalendarEvent,
  isSales: boolean,
  received: number,
  paidAt: string | null = event.paid_at ?? null,
): CalendarEvent {
  const { totalAmount } = getStatementDetails(event, isSales);
  // Whether the money of a return was handed back is said in its own form alone.
  if (totalAmount < 0) return event;
  const total = toWon(totalAmount);
  const status = statusOfPayment(received, total);
  // "Billed" says more than "unpaid", and no less about the money. A visit that has only cost something is owed by nobody.
  const keepsMark =
    status === 'unpaid' && (event.payment_status === 'billed' || (event.payment_status === 'none' && !total));
  const paid: CalendarEvent = {
    ...event,
    paid_amount: received,
    paid_at: received ? paidAt : null,
    // On the purchase side the column stays 'expense': it is what keeps the event on that side.
    ...(isSales && { payment_status: keepsMark ? event.payment_status : status }),
    quote_data: {
      ...getLedgerData(event),
      paidAmount: received,
      fifoPaidAmount: received,
      manualDirectPaid: received > 0,
      ...(!received && { partPayments: undefined }),
      ...(isSales ? { salesPayStatus: status } : { isPurchaseStatement: true, vendorPayStatus: status }),
    },
  };
  return withStatusColor(paid, isSales);
}
