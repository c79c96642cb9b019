/** Several jobs on one quote or transaction statement. */

import { customerViewOf, recipientDetails } from '../books/customer-view';
import { combineDocuments, DEFAULT_SPEC } from '../books/documents/totals';
import { partyDetails } from '../books/party/client-record';
import type { DocType, PrintableQuoteRequest } from '../books/quotes/document';
import { priceEventDocument } from '../books/quotes/event-quote';
import {
  getLedgerData,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  isSavedQuoteVaultEvent,
  isSettlementVoucher,
  isUnpricedAgain,
} from '../books/rules/classify';
import { getEventLedgerNums, isPlanned } from '../books/rules/ledger/event-figures';
import { eventsBy } from '../core/data/event-views';
import { getEventQuoteData } from '../core/data/quote-data';
import type { CalendarEvent } from '../core/types';
import { today } from '../core/values/dates';

/** For `sort`. Events of one day keep their order. */
export const newestFirst = ({ start_date: a = '' }: CalendarEvent, { start_date: b = '' }: CalendarEvent) =>
  Number(a < b) - Number(a > b);

export const clientOf = (event: CalendarEvent) => event.client_name?.trim() ?? '';

/** Deleted ones apart, in their stored order. */
export const eventsOfClient = eventsBy((event) => (event.is_deleted ? undefined : clientOf(event)));

/** Work for a customer. A saved quote would bill its job a second time. */
export const isCustomerWork = (event: CalendarEvent) =>
  !event.is_deleted &&
  ![isGiroBillEvent, isSavedQuoteVaultEvent, isPurchaseStatementEvent, isSettlementVoucher].some((is) =>
    is(event),
  );

/** A statement certifies that the work was done, which planned work wasn't, and asks for its price. */
export const isReadyFor = (docType: DocType) => (event: CalendarEvent) =>
  docType !== 'statement' || !(isPlanned(event) || isUnpricedAgain(event));

export const hasLines = (event: CalendarEvent) =>
  !getLedgerData(event).isOldCredit &&
  (getEventLedgerNums(event).revenue > 0 || getEventQuoteData(event).items.length > 0);

function priceWithLabels(event: CalendarEvent) {
  const priced = priceEventDocument(event);
  const { items, title } = customerViewOf(event);
  const lines = priced.lines.map((line) => ({
    ...line,
    name: items.length ? line.name || title || '품목' : title || '항목',
    spec: line.spec || DEFAULT_SPEC,
    note: line.note || event.start_date,
  }));
  return { ...priced, lines };
}

/** The lines in the order of the events, and of each client detail the first that an event has. */
export function combineEvents(events: readonly CalendarEvent[]): PrintableQuoteRequest {
  return {
    ...combineDocuments(events.filter(hasLines).map(priceWithLabels)),
    ...partyDetails(...events.map(recipientDetails)),
    dateStr: today(),
  };
}
