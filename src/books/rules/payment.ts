/** The one way to write a payment state: the event's columns and its quote data must always agree. */

import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { toWon } from './amounts';
import {
  getLedgerData,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
} from './classify';
import { getStatementDetails } from './details';

export type SettledStatus = 'paid' | 'partial' | 'unpaid';

/** In full, not at all, or the whole amount received so far. */
export type Payment = 'paid' | 'unpaid' | number;

export function statusOfPayment(paid: number, total: number): SettledStatus {
  if (total > 0 && paid >= total) return 'paid';
  return paid > 0 ? 'partial' : 'unpaid';
}

export function statementColor(isSales: boolean, isPaid: boolean): string {
  if (isSales) return isPaid ? '#0ea5e9' : '#f59e0b';
  return isPaid ? '#10b981' : '#f43f5e';
}

interface PaymentState {
  paid: number;
  status: SettledStatus;
  paidAt: string | null;
  isDirect: boolean;
}

function paymentFields(event: CalendarEvent, isSales: boolean, state: PaymentState): Partial<CalendarEvent> {
  const { paid, status, paidAt, isDirect } = state;
  return {
    paid_amount: paid,
    paid_at: paidAt,
    // On the purchase side the column stays 'expense': it is what keeps the event on that side.
    ...(isSales && { payment_status: status }),
    quote_data: {
      ...getLedgerData(event),
      paidAmount: paid,
      fifoPaidAmount: paid,
      manualDirectPaid: isDirect,
      ...(isSales ? { salesPayStatus: status } : { isPurchaseStatement: true, vendorPayStatus: status }),
    },
  };
}

/**
 * The fields to change for a payment set by hand, or null for what can't be marked: a settlement voucher (its
 * paid amount is the money that was received), a giro bill or a saved quote.
 */
export function paymentPatch(event: CalendarEvent, payment: Payment): Partial<CalendarEvent> | null {
  if (isSettlementVoucher(event) || isGiroBillEvent(event) || isSavedQuoteVaultEvent(event)) return null;
  const isSales = !isPurchaseStatementEvent(event);
  const total = toWon(getStatementDetails(event, isSales).totalAmount);
  const paid = typeof payment === 'number' ? toWon(payment) : payment === 'paid' ? total : 0;
  const status = typeof payment === 'number' ? statusOfPayment(paid, total) : payment;
  return paymentFields(event, isSales, {
    paid,
    status,
    paidAt: status === 'paid' ? today() : null,
    isDirect: true,
  });
}

/** The event in the colour of its payment state. A job that is a sale only by its price keeps its own. */
export function withStatusColor(event: CalendarEvent, isSales: boolean): CalendarEvent {
  if (isSales && !getLedgerData(event).isSalesStatement) return event;
  return { ...event, color: statementColor(isSales, getStatementDetails(event, isSales).isPaid) };
}

/** The statement after a voucher paid `amount` of it on `paidAt`, or took a negative `amount` back. */
export function withVoucherPayment(
  event: CalendarEvent,
  isSales: boolean,
  amount: number,
  paidAt = event.paid_at ?? null,
): CalendarEvent {
  const row = getStatementDetails(event, isSales);
  const total = toWon(row.totalAmount);
  const paid = Math.min(total, toWon(toWon(row.paidAmount) + amount));
  const state = {
    paid,
    status: statusOfPayment(paid, total),
    paidAt: paid ? paidAt : null,
    isDirect: paid > 0,
  };
  return withStatusColor({ ...event, ...paymentFields(event, isSales, state) }, isSales);
}
