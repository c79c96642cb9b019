/**
 * What lowers a sale after it was made: goods that came back, and discounts. The sale itself stays as it is, so each counts on
 * its own day, and is itself the correction of an invoice that was issued before.
 */
import { eventsBy } from '../../core/data/event-views';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { sumOf, toWon } from './amounts';
import { bookWithoutMoney } from './books';
import { getLedgerData, isSalesStatementEvent, ledgerSideOf, withLedgerData } from './classify';
import { getStatementDetails, isDiscount, isPayable, isReturn, isVoucherRow } from './ledger/details';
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
  const [likely] = [named, possible].filter((rows) => rows[0]);
  return likely?.findLast((row) => row.totalAmount === price) ?? likely?.at(-1);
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

/** The same question for all events, without reading their figures. */
export function takesOff(event: CalendarEvent): boolean {
  const { lowersSale, ledgerBook = '' } = getLedgerData(event);
  return lowersSale !== undefined || bookWithoutMoney(ledgerBook) === '할인';
}

/** The same sales as other rows have lowered them. */
function withoutOthers(ledger: Ledger, rowId: string): Ledger {
  const lowered = new Map<string, number>();
  for (const { id, sum } of ledger.flatMap((row) => (row.id === rowId ? [] : partsOf(row))))
    lowered.set(id, (lowered.get(id) ?? 0) + sum);
  return ledger.map((row) => ({ ...row, totalAmount: row.totalAmount - (lowered.get(row.id) ?? 0) }));
}

/** Notes on a return that is booked now whose goods they were. */
export function withReturnedSale(document: CalendarEvent): CalendarEvent {
  const isSales = ledgerSideOf(document) === 'sales';
  const row = getStatementDetails(document, isSales);
  if (!isReturn(row)) return document;
  const { lowersSale } = getLedgerData(document);
  const ledger = getPartyLedger(row.vendorName, isSales);
  return ledger.some(({ id }) => id === lowersSale)
    ? document
    : withLedgerData(document, { lowersSale: saleOfReturn(row, withoutOthers(ledger, row.id))?.id });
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

const isOpen = ({ taxStatus }: StatementDetails) => ['unissued', 'none'].includes(taxStatus);

const plus = (row: EnrichedStatement, total: number, vat: number): EnrichedStatement => ({
  ...row,
  totalAmount: row.totalAmount + total,
  supplyAmount: row.supplyAmount + total - vat,
  vatAmount: row.vatAmount + vat,
});

function lessReductions(ledger: Ledger): Ledger {
  const reductions = ledger.filter((row) => row.totalAmount < 0 && isOpen(row));
  if (!reductions.length) return ledger;
  const left = new Map(ledger.map((row) => [row.id, row]));
  for (const row of reductions) {
    const isPossible = (sale: EnrichedStatement) => sale.vendorName === row.vendorName && isOpen(sale);
    const noted = partsOf(row).filter(({ id }) => left.has(id));
    const likely = noted[0] ? undefined : saleOfReturn(row, [...left.values()].filter(isPossible));
    // Whatever was invoiced has left it out, or is corrected by it, also when the sale's mark was taken off since.
    let corrected = getLedgerData(row.rawEvent).correctsInvoice ?? 0;
    for (const part of noted) if (!isOpen(left.get(part.id)!)) corrected -= part.sum;
    for (const part of likely ? [{ id: likely.id, sum: -row.totalAmount }] : noted) {
      const { id } = part;
      const sale = left.get(id)!;
      const sum = part.sum - Math.max(0, Math.min(corrected, part.sum));
      corrected -= part.sum - sum;
      if (!isOpen(sale)) continue;
      const vat = Math.round((row.vatAmount / row.totalAmount) * sum);
      left.set(id, plus(sale, -sum, -vat));
      left.set(row.id, plus(left.get(row.id)!, sum, vat));
    }
  }
  return [...left.values()].filter((row) => row.totalAmount || row.isZeroMemo || isVoucherRow(row));
}

/** A ledger is the same array until one of its rows changes. */
const known = new WeakMap<Ledger, Ledger>();

/** Sales as they are still to be invoiced, from which was taken off what came before. Their sum stays. */
export function withoutReductions(sales: Ledger): Ledger {
  const rest = known.get(sales) ?? lessReductions(sales);
  known.set(sales, rest);
  return rest;
}
