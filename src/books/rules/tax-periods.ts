/**
 * In which period a sale is taxed. An invoice counts on the day of its sale, and a correction on its own day: what a quarter
 * showed when it was declared stays, whatever the sale costs later.
 */
import { eventsWhere } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import type { VatBreakdown } from '../../core/values/money';
import { sumOf } from './amounts';
import { getLedgerData } from './classify';
import { correctionDay, invoiceToCorrect, priceOf, salesToCorrect, withItsVat } from './issued-papers';
import type { DatedSum } from './types';

type Test = (day: string) => boolean;

const differenceOf = (event: CalendarEvent) =>
  priceOf(event) - (invoiceToCorrect(event)?.sum ?? priceOf(event));

/** What its invoice said, and each correction. One that is still to be issued counts as if that were done now. */
function taxedSums(event: CalendarEvent): DatedSum[] {
  const corrections = [
    ...(getLedgerData(event).corrections ?? []),
    { date: correctionDay(event), sum: differenceOf(event) },
  ];
  const sum = priceOf(event) - sumOf(corrections, (each) => each.sum);
  return [{ date: event.start_date, sum }, ...corrections];
}

const correctedSales = eventsWhere((event) =>
  Boolean(getLedgerData(event).corrections || invoiceToCorrect(event)),
);

/** By how much the taxed sales of these days differ from the prices that they have now. */
export function correctionsOn(isInPeriod: Test): VatBreakdown {
  const differences = correctedSales().flatMap((event) => {
    const sums = taxedSums(event).filter(({ date }) => isInPeriod(date));
    const present = isInPeriod(event.start_date) ? priceOf(event) : 0;
    return [...sums.map(({ sum }) => withItsVat(event, sum)), withItsVat(event, -present)];
  });
  return {
    supply: sumOf(differences, (each) => each.supply),
    vat: sumOf(differences, (each) => each.vat),
    total: sumOf(differences, (each) => each.total),
  };
}

/** What that holds of corrections which the tax office hasn't got yet. */
export function correctionsToIssue(isInPeriod: Test): { count: number; vat: number } {
  const sales = salesToCorrect().filter((event) => isInPeriod(correctionDay(event)));
  return { count: sales.length, vat: sumOf(sales, (event) => withItsVat(event, differenceOf(event)).vat) };
}
