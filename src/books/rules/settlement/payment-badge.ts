import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { _getCachedGiroBills, getGiroBillDetails, paidAlong, paidPatch } from '../../documents/giro-bill';
import { getLedgerData, isGiroBillEvent, withLedgerData } from '../classify';
import { setPaymentByHand } from './booking';
import { isMarkedPaid, rememberingPayments, takeBackMark } from './replaced-payment';

/** Marks bills, which no ledger counts, as paid or unpaid. */
export const markBills = (bills: readonly CalendarEvent[], isPaid: boolean, day?: string): CalendarEvent[] =>
  rememberingPayments(bills.map((bill) => ({ ...bill, ...paidPatch(bill, isPaid, day) })));

const paidWith = (rows: readonly CalendarEvent[], id: string) =>
  rows.map((row) => withLedgerData(row, { paidWith: id }));

/** With the earlier bills that it asks for again. */
export function payBill(bill: CalendarEvent, day?: string): CalendarEvent[] {
  const carried = paidAlong(getGiroBillDetails(bill)).map(({ rawEvent }) => rawEvent);
  return [...markBills([bill], true, day), ...paidWith(markBills(carried, true, day), bill.id)];
}

/** Whatever only comes along opens again with the earliest of these that asks for it. They stand in the order of their days. */
export function payTogether(bills: readonly CalendarEvent[]): CalendarEvent[] {
  const paid = [...bills.toReversed().flatMap((bill) => payBill(bill)), ...markBills(bills, true)];
  return [...new Map(paid.map((bill) => [bill.id, bill])).values()];
}

function toggleBill(bill: CalendarEvent, isPaid: boolean): CalendarEvent[] {
  const toggle = (event: CalendarEvent) => takeBackMark(event.id) ?? markBills([event], !isPaid);
  const carried = isPaid
    ? _getCachedGiroBills().filter(({ rawEvent }) => getLedgerData(rawEvent).paidWith === bill.id)
    : paidAlong(getGiroBillDetails(bill));
  const changed = carried.flatMap(({ rawEvent }) => toggle(rawEvent));
  return [...toggle(bill), ...paidWith(changed, isPaid ? '' : bill.id)];
}

/**
 * A click on the badge of a job, a statement or a bill: what is not fully paid becomes paid, and what is paid becomes
 * unpaid. A second click puts back exactly what the first one replaced. The event stands first; there are no rows for a
 * voucher, whose money has its own form.
 */
export function togglePayment(id: string): CalendarEvent[] {
  const event = findRow('cal_events', id);
  if (!event) return [];
  const isPaid = isMarkedPaid(event);
  if (isGiroBillEvent(event)) return toggleBill(event, isPaid);
  return takeBackMark(id) ?? setPaymentByHand([id], isPaid ? 'unpaid' : 'paid');
}

/** "Paid" or "unpaid", chosen by name. A mark that is taken back puts the deposit back that it replaced. */
export const markPayment = (event: CalendarEvent, status: 'paid' | 'unpaid'): CalendarEvent[] =>
  isMarkedPaid(event) === (status === 'paid')
    ? setPaymentByHand([event.id], status)
    : togglePayment(event.id);
