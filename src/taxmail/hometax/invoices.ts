/** Statements as tax invoices: one each, one per party and month, or one per party. */

import { customerViewOf } from '../../books/customer-view';
import { noteForCustomer } from '../../books/documents/customer-note';
import { findDirectoryEntry } from '../../books/party/directory';
import { findClient, getPartyMasterConfig } from '../../books/party/master';
import { isOfSite } from '../../books/party/memo-tags';
import { invoicedTogether } from '../../books/rules/amounts';
import { getLedgerData } from '../../books/rules/classify';
import { closingsOf, onDebtAlone } from '../../books/rules/ledger/details';
import type { Ledger } from '../../books/rules/ledger/ledgers';
import type { EnrichedStatement } from '../../books/rules/types';
import type { QuoteItem } from '../../core/types';
import { isMonth, lastDayOf, monthOf, today } from '../../core/values/dates';
import { groupBy } from '../../core/values/groups';
import { splitVat } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import { amountsOf, priceWithoutVat } from '../../reports/documents/lines';
import { DEFAULT_ITEM_LABEL, type HometaxExportRow, type HometaxItemLine } from '../workbook/invoice-rows';

export interface InvoiceOptions {
  /** Stands in for a statement without a date. */
  month: string;
  groupByVendor: boolean;
  mergeAllMonths: boolean;
}

/** An invoice is for the whole sale, whatever has been paid of it. */
function resolveSupplyVat(row: EnrichedStatement): { supply: number; vat: number } {
  const supply = Math.round(row.supplyAmount);
  const vat = Math.round(row.vatAmount);
  return supply || vat ? { supply, vat } : splitVat(Math.round(row.totalAmount));
}

/** An invoice names who owns the buyer's firm and where that is registered: never the contact and the place of a job. */
export function registrationOf(vendorName: string) {
  const { ceo, location } = getPartyMasterConfig(vendorName, 'sales');
  return { ceoName: ceo, address: isOfSite(findClient(vendorName)?.memo ?? '', 'location') ? '' : location };
}

function lookupVendorInfo(vendorName: string) {
  const client = findDirectoryEntry(vendorName);
  const { bizItem } = getPartyMasterConfig(vendorName, 'sales');
  const { ceoName, address } = registrationOf(vendorName);
  return {
    vendorName,
    cBizNo: client?.bizNumber,
    cManager: ceoName,
    cAddr: address,
    cEmail: client?.email,
    cBizType: [client?.bizType, bizItem].filter(Boolean).join(' / '),
  };
}

/** The invoice date of a month: its last day, or today while it hasn't ended. */
const getLastDayOfYm = (ym: string) => (isMonth(ym) && lastDayOf(ym) < today() ? lastDayOf(ym) : today());

/** The ledger names the one line of a job without items after its title, which also holds the client and the firm's remarks. */
function itemsOf({ rawEvent, items }: EnrichedStatement): readonly QuoteItem[] {
  if (getLedgerData(rawEvent).items.length) return items;
  return items.map((item) => ({ ...item, name: customerViewOf(rawEvent).title }));
}

const titleOf = (row: EnrichedStatement) => itemsOf(row)[0]?.name || row.projectMemo || DEFAULT_ITEM_LABEL;
/**
 * Only money that came in makes an invoice a receipt: what was set off or written off was never received. Returns and
 * discounts have lowered the invoice.
 */
const receiptOrClaim = (rows: Ledger) =>
  rows.every((row) => row.isPaid && !onDebtAlone(closingsOf(row)).length) ? '01' : '02';

function itemLinesOf(row: EnrichedStatement): HometaxItemLine[] {
  const amounts = amountsOf(row);
  return itemsOf(row).map((item, index) => {
    const { supply, tax: vat } = amounts[index]!;
    const qty = Number(item.qty) || 1;
    const { spec } = item;
    return {
      name: item.name || titleOf(row),
      spec,
      qty,
      unitPrice: priceWithoutVat(item, supply) || Math.round(supply / qty),
      supply,
      vat,
      note: noteForCustomer(item.note),
    };
  });
}

export function invoiceOf(row: EnrichedStatement, month = ''): HometaxExportRow {
  const { supply, vat } = resolveSupplyVat(row);
  return {
    ...lookupVendorInfo(row.vendorName),
    ymd: row.date || getLastDayOfYm(month),
    supply,
    vat,
    itemLabel: withOthers(titleOf(row), row.items.length),
    itemLines: itemLinesOf(row),
    receiptOrClaim: receiptOrClaim([row]),
    note: row.projectMemo,
  };
}

function groupInvoice(rows: Ledger, options: InvoiceOptions): HometaxExportRow {
  const first = rows[0]!;
  const months = [...new Set(rows.map((row) => monthOf(row.date) || options.month))].sort();
  const period = months.length > 1 ? `${months[0]}~${months.at(-1)} 합산` : `${months[0]} 월합산`;
  const { supply, vat } = invoicedTogether(rows.map(resolveSupplyVat));
  return {
    ...lookupVendorInfo(first.vendorName),
    ymd: options.mergeAllMonths ? today() : getLastDayOfYm(months[0]!),
    supply,
    vat,
    itemLabel: withOthers(titleOf(first), rows.length > 1 ? rows.length : first.items.length),
    receiptOrClaim: receiptOrClaim(rows),
    note: `${period} (${rows.length}건)`,
  };
}

/** The statements of one group share an invoice. */
export function invoiceGroupOf(row: EnrichedStatement, options: InvoiceOptions): string {
  if (!options.groupByVendor) return row.id;
  const month = options.mergeAllMonths ? '' : monthOf(row.date) || options.month;
  // An invoice with VAT holds 10 % of its whole sum, so what was sold without VAT needs one of its own.
  return `${month} ${resolveSupplyVat(row).vat ? 'taxed' : 'free'} ${row.vendorName}`;
}

/** `statements` are in ledger order. */
export function buildInvoices(statements: Ledger, options: InvoiceOptions) {
  if (!options.groupByVendor) return statements.map((row) => invoiceOf(row, options.month));
  const groups = groupBy(statements, (row) => invoiceGroupOf(row, options));
  return Array.from(groups.values(), (rows) => groupInvoice(rows, options));
}
