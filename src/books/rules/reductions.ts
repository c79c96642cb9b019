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
import type { EnrichedStatement, LedgerData, StatementDetails } from './types';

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

/** The same sales without what has come back of them, except for this return. */
function withoutOthers(ledger: Ledger, returnId: string): Ledger {
  const returned = new Map<string, number>();
  for (const { id, rawEvent, totalAmount } of ledger) {
    const { lowersSale } = getLedgerData(rawEvent);
    if (lowersSale && id !== returnId)
      returned.set(lowersSale, (returned.get(lowersSale) ?? 0) + totalAmount);
  }
  return ledger.map((row) => ({ ...row, totalAmount: row.totalAmount + (returned.get(row.id) ?? 0) }));
}

/** A return that was booked before the invoice is a part of it. */
const inInvoice = (returned: CalendarEvent | undefined) =>
  returned && !returned.is_deleted && !getLedgerData(returned).correctsInvoice
    ? Math.max(0, -Number(returned.amount))
    : 0;

/** Which sale the document lowers, and by how much those that the tax office has invoices of. */
function loweredBy(document: CalendarEvent): Pick<LedgerData, 'lowersSale' | 'correctsInvoice'> {
  const row = getStatementDetails(document, true);
  if (isReturn(row)) {
    const ledger = getPartyLedger(row.vendorName, true);
    const { lowersSale } = getLedgerData(document);
    const sale =
      ledger.find(({ id }) => id === lowersSale) ?? saleOfReturn(row, withoutOthers(ledger, row.id));
    const isInvoiced = row.vatAmount && hasInvoice(sale?.rawEvent);
    const known = inInvoice(findRow('cal_events', document.id));
    return {
      lowersSale: sale?.id,
      correctsInvoice: (isInvoiced && -row.totalAmount - known) || undefined,
    };
  }
  // A debt that is written off was sold all the same.
  if (!isVoucherRow(row) || bookWithoutMoney(row.ledgerBook) !== '할인') return {};
  const sum = sumOf(row.settledAllocations, ({ id, appliedAmt }) =>
    hasInvoice(findRow('cal_events', id)) ? toWon(appliedAmt) : 0,
  );
  return { correctsInvoice: sum || undefined };
}

/** Notes on a document that is booked now which invoices it makes wrong. Once they were corrected, it stays as it is. */
export function withInvoiceLowered(document: CalendarEvent): CalendarEvent {
  const known = getLedgerData(document);
  if (known.corrections || !isSalesStatementEvent(document)) return document;
  const { lowersSale, correctsInvoice } = loweredBy(document);
  const isKnown = lowersSale === known.lowersSale && correctsInvoice === known.correctsInvoice;
  return isKnown ? document : withLedgerData(document, { lowersSale, correctsInvoice });
}

const isOpen = ({ taxStatus }: StatementDetails) => ['unissued', 'none'].includes(taxStatus);

function lessReturned(ledger: Ledger): Ledger {
  const returns = ledger.filter((row) => isReturn(row) && isOpen(row));
  if (!returns.length) return ledger;
  const left = new Map(ledger.map((row) => [row.id, row]));
  for (const returned of returns) {
    const isPossible = (row: EnrichedStatement) => row.vendorName === returned.vendorName && isOpen(row);
    const own = left.get(getLedgerData(returned.rawEvent).lowersSale ?? '');
    const sale = own ?? saleOfReturn(returned, [...left.values()].filter(isPossible));
    // Whatever was invoiced has left the return out, or is corrected by it.
    if (!sale || !isOpen(sale)) continue;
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
