/**
 * In which period a sale is taxed. An invoice counts on the day of its sale, and a correction on its own day: what a quarter
 * showed when it was declared stays, whatever the sale costs later. Work without an invoice is taxed once it is done.
 */
import { eventsWhere } from '../../core/data/event-views';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { monthOf, today } from '../../core/values/dates';
import type { VatBreakdown } from '../../core/values/money';
import { isRecurring, lastDayOfWork } from '../recurrence';
import { sumOf } from './amounts';
import { getLedgerData } from './classify';
import {
  correctionDay,
  differenceOf,
  invoiceToCorrect,
  isInvoiceable,
  isIssued,
  priceOf,
  salesToCorrect,
  withItsVat,
} from './issued-papers';
import { takenOffBy, takesOff } from './reductions';
import type { DatedSum, EnrichedStatement, StatementDetails } from './types';

type Test = (day: string) => boolean;
type Taxed = Pick<VatBreakdown, 'supply' | 'vat'>;

const taxedOn = (event: CalendarEvent): string =>
  getLedgerData(event).invoicedOn ??
  (isIssued(event) || isRecurring(event) ? event.start_date : lastDayOfWork(event));

/** The day that its invoice bears. One that is issued while the work still goes on has that work's first day. */
function invoiceDayOf(event: CalendarEvent): string {
  const day = taxedOn(event);
  return day > today() ? event.start_date : day;
}

/** The sale as its invoice is dated. */
export function onInvoiceDay(row: EnrichedStatement): EnrichedStatement {
  const date = row.isSettlementHistory ? row.date : invoiceDayOf(row.rawEvent);
  return date === row.date ? row : { ...row, date };
}

/**
 * What came back or was let off before the invoice is a part of it, and so counts on its day and not on its own. An earlier
 * month whose invoices could be written no more keeps its figures.
 */
function movedToInvoice(event: CalendarEvent): DatedSum[] {
  const { lowersSale, correctsInvoice = 0 } = getLedgerData(event);
  if (correctsInvoice > 0) return [];
  // The invoice still holds what was deleted since.
  const held =
    correctsInvoice && lowersSale ? [{ id: lowersSale, sum: -correctsInvoice }] : takenOffBy(event);
  return held.flatMap(({ id, sum }) => {
    const sale = findRow('cal_events', id);
    const date = sale && taxedOn(sale);
    return date && isInvoiceable(monthOf(date), event.start_date)
      ? [
          { date, sum: -sum },
          { date: event.start_date, sum },
        ]
      : [];
  });
}

/** What its invoice said, and each correction. One that is still to be issued counts as if that were done now. */
function taxedSums(event: CalendarEvent): DatedSum[] {
  const corrections = [
    ...(getLedgerData(event).corrections ?? []),
    { date: correctionDay(event), sum: differenceOf(event) },
  ];
  const sum = priceOf(event) - sumOf(corrections, (each) => each.sum);
  return [{ date: taxedOn(event), sum }, ...corrections, ...movedToInvoice(event)];
}

/** Its invoice counts in the figures of a period, whatever has become of the sale. */
export function isTaxedApart(event: CalendarEvent): boolean {
  const { corrections, invoicedOn } = getLedgerData(event);
  return Boolean(corrections || invoicedOn || invoiceToCorrect(event));
}
const salesTaxedApart = eventsWhere(
  (event) => isTaxedApart(event) || takesOff(event) || monthOf(taxedOn(event)) !== monthOf(event.start_date),
);

/** By how much the taxed sales of these days differ from the prices that they have now. */
function correctionsOn(isInPeriod: Test): Taxed {
  const differences = salesTaxedApart().flatMap((event) => {
    const sums = taxedSums(event).filter(({ date }) => isInPeriod(date));
    const present = isInPeriod(event.start_date) ? priceOf(event) : 0;
    return [...sums.map(({ sum }) => withItsVat(event, sum)), withItsVat(event, -present)];
  });
  return {
    supply: sumOf(differences, (each) => each.supply),
    vat: sumOf(differences, (each) => each.vat),
  };
}

/**
 * What is taxed of a period's sales or purchases, which are `rows`: what was returned or let off is taken off. An opening balance was
 * taxed in an earlier book.
 */
export function taxedOf(rows: readonly StatementDetails[], isSales: boolean, isInPeriod: Test): Taxed {
  const traded = rows.filter((row) => row.voucherType !== 'opening_balance');
  const corrections = isSales ? correctionsOn(isInPeriod) : { supply: 0, vat: 0 };
  return {
    supply: sumOf(traded, (row) => row.supplyAmount) + corrections.supply,
    vat: sumOf(traded, (row) => row.vatAmount) + corrections.vat,
  };
}

/** What that holds of corrections which the tax office hasn't got yet. */
export function correctionsToIssue(isInPeriod: Test): { count: number; vat: number } {
  const sales = salesToCorrect().filter((event) => isInPeriod(correctionDay(event)));
  return { count: sales.length, vat: sumOf(sales, (event) => withItsVat(event, differenceOf(event)).vat) };
}
