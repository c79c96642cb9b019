/**
 * A quote on the calendar whose work is ticked off. Whoever ticks it says that the work is done, and nothing about money:
 * it stays a quote (`withOfferKept`) until somebody who may see money has billed it.
 */
import type { CalendarEvent } from '../core/types';
import { withJobMoney } from './jobs';
import { getLedgerData, isMeasuringVisit, isOffer, ledgerSideOf, withLedgerData } from './rules/classify';
import { saveWithSettlement } from './rules/settlement/booking';

/** Billed when its work is done. At a visit for measuring only sizes are taken. */
export const awaitsBill = (event: CalendarEvent): boolean =>
  isOffer(event) && !getLedgerData(event).hasStageBills && !isMeasuringVisit(event.title);

/** Nobody has said yet whether it is billed. */
export const isBillingOpen = (event: CalendarEvent): boolean =>
  Boolean(event.is_done) && getLedgerData(event).doneOffer === 'open' && awaitsBill(event);

/** The sale that the offer becomes, and what that changes in the client's other rows. */
export const billedOffer = (event: CalendarEvent): CalendarEvent[] =>
  saveWithSettlement(
    withJobMoney(withLedgerData(event, { doneOffer: 'billed' }), { status: 'unpaid' }, event),
  );

/** Billed along with the tick, and nothing has come in for it or was invoiced since. */
export const wasBilledByTick = (event: CalendarEvent): boolean =>
  ledgerSideOf(event) === 'sales' &&
  (getLedgerData(event).doneOffer === 'billed' || isOffer({ ...event, is_done: false })) &&
  !event.paid_amount &&
  event.tax_invoice_status !== 'issued';

/** The offer as it was before. */
export const unbilledOffer = (event: CalendarEvent): CalendarEvent[] =>
  saveWithSettlement(withJobMoney({ ...event, is_done: false }, { status: 'offer' }, event));
