/**
 * What lowers a sale after it was made: goods that came back, and discounts. The sale itself stays as it is, so each counts on
 * its own day, and is itself the correction of an invoice that was issued before.
 */
import { eventsBy, perRecord } from '../../core/data/event-views';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { sumOf, toWon } from './amounts';
import { bookWithoutMoney } from './books';
import { getLedgerData, isSalesStatementEvent, ledgerSideOf, withLedgerData } from './classify';
import { getStatementDetails, isDiscount, isPayable, isReturn, isVoucherRow } from './ledger/details';
import { lacksInvoice } from './ledger/filters';
import { getPartyLedger, type Ledger } from './ledger/ledgers';
import type { EnrichedStatement, StatementDetails } from './types';

/** The sale whose goods came back: one of the same goods, of just that price, else the latest that holds as much. */
function saleOfReturn(returned: StatementDetails, sales: Ledger): EnrichedStatement | undefined {
  const price = -returned.totalAmount;
  const words = [returned.title, returned.projectMemo, ...returned.items.map(({ name }) => name)].join(' ');
  const possible = sales.filter(
    (row) => isPayable(row) && row.totalAmount >= price && row.date <= returned.date,
  );
  const named = possible.filter(({ items }) => items.some(({ name }) => name && words.includes(name)));
  const likely = named.length ? named : possible;
  return likely.findLast((row) => row.totalAmount === price) ?? likely.at(-1);
}

interface Part {
  /** The sale's. */
  id: string;
  sum: number;
}

/** By how much the row lowers which sales: a return the one whose goods they were, a discount those that it has closed. */
function partsOf(row: StatementDetails): Part[] {
  if (isDiscount(row))
    return row.settledAllocations.map(({ id, appliedAmt }) => ({ id, sum: toWon(appliedAmt) }));
  const { lowersSale } = getLedgerData(row.rawEvent);
  return isReturn(row) && lowersSale ? [{ id: lowersSale, sum: -row.totalAmount }] : [];
}

const returnsBySale = eventsBy((event) => getLedgerData(event).lowersSale);
/** What came back of these sales, also what was deleted. */
export const returnsOf = (sales: readonly string[]) => sales.flatMap((id) => returnsBySale(id));

/** What of the sale's price that comes to. */
export const returnedOf = (sale: string) =>
  sumOf(returnsBySale(sale), ({ is_deleted, amount }) => (is_deleted ? 0 : -Number(amount)));

/** The same question for all events, without reading their figures. */
export function takesOff(event: CalendarEvent): boolean {
  const { lowersSale, ledgerBook = '' } = getLedgerData(event);
  return lowersSale !== undefined || bookWithoutMoney(ledgerBook) === '할인';
}

/** Notes on a return that is booked now whose goods they were. */
export function withReturnedSale(document: CalendarEvent): CalendarEvent {
  const isSales = ledgerSideOf(document) === 'sales';
  const row = getStatementDetails(document, isSales);
  if (!isReturn(row)) return document;
  const { lowersSale } = getLedgerData(document);
  const ledger = getPartyLedger(row.vendorName, isSales);
  if (ledger.some(({ id }) => id === lowersSale)) return document;
  const others = ledger.flatMap((other) => (other.id === row.id ? [] : partsOf(other)));
  const left = ({ id, totalAmount }: EnrichedStatement) =>
    totalAmount - sumOf(others, (part) => (part.id === id ? part.sum : 0));
  const sales = ledger.map((sale) => ({ ...sale, totalAmount: left(sale) }));
  return withLedgerData(document, { lowersSale: saleOfReturn(row, sales)?.id });
}

const hasInvoice = (event: CalendarEvent | undefined) =>
  event?.tax_invoice_status === 'issued' &&
  Boolean(getLedgerData(event).invoicedSum || getStatementDetails(event, true).vatAmount);

/** What a return or a discount takes off the firm's own sales. */
export const takenOffBy = (event: CalendarEvent | undefined): Part[] =>
  event && !event.is_deleted && isSalesStatementEvent(event) ? partsOf(getStatementDetails(event, true)) : [];

/** How much of that belongs to sales that the tax office has invoices of. */
export const takenOffInvoices = (event: CalendarEvent | undefined): number =>
  sumOf(takenOffBy(event), ({ id, sum }) => (hasInvoice(findRow('cal_events', id)) ? sum : 0));

const plus = (row: EnrichedStatement, total: number, vat: number): EnrichedStatement => ({
  ...row,
  totalAmount: row.totalAmount + total,
  supplyAmount: row.supplyAmount + total - vat,
  vatAmount: row.vatAmount + vat,
});

/** Sales as they are still to be invoiced, from which was taken off what came before. Their sum stays. */
export const withoutReductions = perRecord((sales: Ledger): Ledger => {
  const left = new Map(sales.map((row) => [row.id, row]));
  for (const row of sales) {
    if (row.totalAmount >= 0 || !lacksInvoice(row)) continue;
    const noted = partsOf(row).filter(({ id }) => left.has(id));
    // Earlier versions didn't note whose goods they were.
    const isPossible = (sale: EnrichedStatement) => sale.vendorName === row.vendorName && lacksInvoice(sale);
    const likely = noted.length ? undefined : saleOfReturn(row, [...left.values()].filter(isPossible));
    // What corrects an invoice goes on doing so, also when its sale's mark was taken off since.
    let rest = -row.totalAmount - Math.max(0, getLedgerData(row.rawEvent).correctsInvoice ?? 0);
    for (const part of likely ? [{ id: likely.id, sum: rest }] : noted) {
      const sale = left.get(part.id)!;
      // Whatever was invoiced has left it out.
      if (!lacksInvoice(sale)) continue;
      const sum = Math.min(part.sum, rest);
      rest -= sum;
      const vat = Math.round((row.vatAmount / row.totalAmount) * sum);
      left.set(sale.id, plus(sale, -sum, -vat));
      left.set(row.id, plus(left.get(row.id)!, sum, vat));
    }
  }
  return [...left.values()].filter((row) => row.totalAmount || row.isZeroMemo || isVoucherRow(row));
});
