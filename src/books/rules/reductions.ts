/**
 * What lowers a sale after it was made: goods that came back, and a discount that was booked as a collection. The sale itself
 * stays as it is, so each counts on its own day, and is itself the correction of an invoice that was issued before.
 */
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { sumOf, toWon } from './amounts';
import { bookWithoutMoney } from './books';
import { getLedgerData, isSalesStatementEvent, withLedgerData } from './classify';
import { getStatementDetails, isPayable, isReturn, isVoucherRow } from './ledger/details';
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

const hasInvoice = (event: CalendarEvent | undefined) =>
  event?.tax_invoice_status === 'issued' && getStatementDetails(event, true).vatAmount > 0;

/** By how much the document lowers sales that the tax office has invoices of. */
function invoicedPart(document: CalendarEvent): number {
  const row = getStatementDetails(document, true);
  if (isReturn(row)) {
    const sale = row.vatAmount ? saleOfReturn(row, getPartyLedger(row.vendorName, true)) : undefined;
    return hasInvoice(sale?.rawEvent) ? -row.totalAmount : 0;
  }
  // A debt that is written off was sold all the same.
  if (!isVoucherRow(row) || bookWithoutMoney(row.ledgerBook) !== '할인') return 0;
  return sumOf(row.settledAllocations, ({ id, appliedAmt }) =>
    hasInvoice(findRow('cal_events', id)) ? toWon(appliedAmt) : 0,
  );
}

/** Notes on a document that is booked now which invoices it makes wrong. Once they were corrected, it stays as it is. */
export function withInvoiceLowered(document: CalendarEvent): CalendarEvent {
  const { correctsInvoice, corrections } = getLedgerData(document);
  if (corrections || !isSalesStatementEvent(document)) return document;
  const lowered = invoicedPart(document) || undefined;
  return lowered === correctsInvoice ? document : withLedgerData(document, { correctsInvoice: lowered });
}

const isOpen = ({ taxStatus }: StatementDetails) => ['unissued', 'none'].includes(taxStatus);

function lessReturned(ledger: Ledger): Ledger {
  const returns = ledger.filter(
    (row) => isReturn(row) && isOpen(row) && !getLedgerData(row.rawEvent).correctsInvoice,
  );
  if (!returns.length) return ledger;
  const left = new Map(ledger.map((row) => [row.id, row]));
  for (const returned of returns) {
    const isPossible = (row: EnrichedStatement) => row.vendorName === returned.vendorName && isOpen(row);
    const sale = saleOfReturn(returned, [...left.values()].filter(isPossible));
    if (!sale) continue;
    left.delete(returned.id);
    left.set(sale.id, {
      ...sale,
      totalAmount: sale.totalAmount + returned.totalAmount,
      supplyAmount: sale.supplyAmount + returned.supplyAmount,
      vatAmount: sale.vatAmount + returned.vatAmount,
    });
  }
  return [...left.values()].filter((row) => row.totalAmount || row.isZeroMemo || isVoucherRow(row));
}

/** A ledger is the same array until one of its rows changes. */
const known = new WeakMap<Ledger, Ledger>();

/** Sales as they are still to be invoiced: without the goods that have come back before. */
export function withoutReturned(sales: Ledger): Ledger {
  const rest = known.get(sales) ?? lessReturned(sales);
  known.set(sales, rest);
  return rest;
}
