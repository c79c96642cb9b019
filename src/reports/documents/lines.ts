/** The item lines of statements, as the reports list and group them. */

import { customerViewOf } from '../../books/customer-view';
import { memoOfSettlement, settlementDirection } from '../../books/documents/directions';
import { adjustmentName } from '../../books/documents/totals';
import { isSameParty } from '../../books/party/vendors';
import { eventVatMode } from '../../books/quotes/event-quote';
import { fromTotal, invoicedTogether, sumOf, toNumber } from '../../books/rules/amounts';
import { rowsUntil } from '../../books/rules/claims/claims';
import { isBilledInStages } from '../../books/rules/claims/stages';
import { isLedgerDocument } from '../../books/rules/classify';
import {
  correctionDay,
  correctionOf,
  invoiceToCorrect,
  isInvoicedToOther,
} from '../../books/rules/issued-papers';
import {
  asCustomerReads,
  getStatementDetails,
  isDiscount,
  isVoucherRow,
  isWriteOff,
  titleWithoutTag,
} from '../../books/rules/ledger/details';
import { filterStatements, isInWindow, lacksInvoice } from '../../books/rules/ledger/filters';
import { withoutReductions } from '../../books/rules/reductions';
import { provesPayment } from '../../books/rules/settlement/payment';
import { onInvoiceDay } from '../../books/rules/tax-periods';
import type { EnrichedStatement, StatementDetails } from '../../books/rules/types';
import { withoutTags } from '../../books/titles/title-items';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { splitVat } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import { findAmounts, hasSum } from '../../korean/money/amounts';
import { partNamedIn } from '../../korean/money/breakdowns';
import { branchOf } from '../../korean/names/parties';
import type { ErpPrintContext } from '../context';
import { cleanErpPrintItemName, cleanErpPrintNoteText } from './texts';

export interface ItemLine {
  date: string;
  party: string;
  name: string;
  spec: string;
  qty: number;
  unitPrice: number;
  supply: number;
  tax: number;
  note: string;
}

/** More sub-items than this, and each carried statement stays one line. */
const MOST_EXPANDED_ITEMS = 40;

const quantityOf = (item: QuoteItem) => toNumber(item.qty) || 1;
const priceOf = (item: QuoteItem) => Math.round(quantityOf(item) * toNumber(item.unitPrice));

const isBooked = (item: QuoteItem) => item.supply != null;
const taxOf = (item: QuoteItem) => toNumber(item.tax ?? Math.round(toNumber(item.supply) / 10));

/**
 * A job's quote lines carry no booked amounts, nor does one that was added to a booked line. The VAT is inside them when
 * the lines then come to the total, or when the quote says so.
 */
function hasGrossPrices(row: StatementDetails): boolean {
  if (row.isNoVat || row.items.every(isBooked)) return false;
  const sumWith = (tax: (item: QuoteItem) => number) =>
    sumOf(row.items, (item) => (isBooked(item) ? toNumber(item.supply) + tax(item) : priceOf(item)));
  if (sumWith(taxOf) === row.totalAmount) return true;
  return sumWith(() => 0) !== row.supplyAmount && eventVatMode(row.rawEvent) === 'inclusive';
}

interface Amounts {
  supply: number;
  tax: number;
}

/** What each item of a statement comes to. */
export function amountsOf(row: StatementDetails): Amounts[] {
  const isGross = hasGrossPrices(row);
  const amounts = row.items.map((item) => {
    const price = priceOf(item);
    if (isGross && !isBooked(item)) {
      const { supply, vat } = splitVat(price);
      return { supply, tax: vat };
    }
    const supply = toNumber(item.supply ?? price);
    return { supply, tax: row.vatAmount ? taxOf({ ...item, supply }) : 0 };
  });
  // The lines must lead to the statement's figures. One that comes to whole won stays as it is: 2 × 3,500,000 is 7,000,000.
  if (isGross && sumOf(amounts, ({ supply, tax }) => supply + tax) === row.totalAmount) {
    const rest = row.supplyAmount - sumOf(amounts, ({ supply }) => supply);
    const lostIn = ({ supply, tax }: Amounts) => ((supply + tax) / 1.1 - supply) * Math.sign(rest);
    const open = amounts
      .filter((_, index) => !isBooked(row.items[index]!))
      .sort((a, b) => lostIn(b) - lostIn(a));
    const share = Math.trunc(rest / open.length);
    const others = Math.abs(rest - share * open.length);
    for (const [index, line] of open.entries()) {
      const change = share + (index < others ? Math.sign(rest) : 0);
      line.supply += change;
      line.tax -= change;
    }
  }
  return amounts;
}

/** A document that states the VAT by itself states prices without it, whatever the item's own price holds. */
export function priceWithoutVat(item: QuoteItem, supply: number): number {
  const price = toNumber(item.unitPrice);
  const qty = quantityOf(item);
  return !price || Math.abs(qty * price - supply) <= 1 ? price : Math.round(supply / qty);
}

/** A job that was agreed at another price than its rows come to. A few won are rounding. */
function adjustmentOf(row: EnrichedStatement, lines: readonly ItemLine[]): ItemLine[] {
  const supply = row.supplyAmount - sumOf(lines, (line) => line.supply);
  const tax = row.vatAmount - sumOf(lines, (line) => line.tax);
  if (row.isSettlementHistory || Math.abs(supply + tax) <= lines.length) return [];
  const name = adjustmentName(supply + tax, isBilledInStages(row.rawEvent));
  return [
    { date: row.date, party: row.vendorName, name, spec: '', qty: 1, unitPrice: 0, supply, tax, note: '' },
  ];
}

/**
 * Earlier versions put the sentence that had told of a payment into its memo: "2만원 겨우 입금 (독촉함)". Nobody types the sum
 * there. Why a debt was given up is for the firm alone: "폐업, 연락두절".
 */
function memoOnPaper(row: StatementDetails, memo: string): string {
  const isSentence = isVoucherRow(row) && findAmounts(memo).some(({ value }) => value === row.paidAmount);
  const isLost = isWriteOff(row) && !isDiscount(row);
  if (!isSentence && !isLost) return memo;
  const direction = settlementDirection(row.voucherType === 'collection', row.isPrepaid);
  return partNamedIn(memo) || asCustomerReads(memoOfSettlement(direction, row.ledgerBook));
}

/**
 * A job that was billed without rows has a single one, which is called by its title: with its price and the firm's remarks.
 * Its own rows may begin with their room, as on its quote: "[거실] 도배". What stands in brackets in a priced title is a remark.
 */
function nameOnPaper(row: StatementDetails, typed: string): string {
  const name = memoOnPaper(row, typed);
  if (isLedgerDocument(row.rawEvent)) return cleanErpPrintItemName(name);
  const isTitle = name === row.title || name === titleWithoutTag(row.title);
  if (isTitle) return cleanErpPrintItemName(customerViewOf(row.rawEvent).title);
  const [tag = ''] = /\[[^\]]+\]/.exec(name) ?? [];
  return tag && row.title.includes(tag) && hasSum(row.title) ? withoutTags(name) : name.trim();
}

export function itemLinesOf(row: EnrichedStatement, nameOfNameless = row.title): ItemLine[] {
  const amounts = amountsOf(row);
  const lines = row.items.map((item, index) => ({
    date: row.date,
    party: row.vendorName,
    name: nameOnPaper(row, item.name || nameOfNameless),
    // "3개 개당 5만원" has a price for 1개.
    spec: String(item.spec ?? '')
      .trim()
      .replace(/^1 ?식$|^(?:1 ?)?개$|^1 ?(?=[가-힣]$)/, ''),
    qty: quantityOf(item),
    unitPrice: priceWithoutVat(item, amounts[index]!.supply),
    ...amounts[index]!,
    note: cleanErpPrintNoteText(item.note),
  }));
  return [...lines, ...adjustmentOf(row, lines)];
}

const withoutPayments = (rows: readonly EnrichedStatement[]) =>
  rows.filter((row) => !isVoucherRow(row) || isDiscount(row));

export const summaryName = (row: EnrichedStatement, fallback = '') =>
  withOthers(
    nameOnPaper(row, row.items[0]?.name || row.projectMemo || row.title || fallback),
    row.items.length,
  );

export const partyPrefix = (context: ErpPrintContext, party: string) =>
  context.resolvedParty ? '' : `[${party}] `;

const withNote = (lines: ItemLine[], note: string) =>
  lines.map((line) => (line.note ? line : { ...line, note }));

function carriedLines(row: EnrichedStatement, isExpanded: boolean): ItemLine[] {
  const isPartlyPaid = row.unpaidAmount < row.totalAmount;
  if (isExpanded && !isPartlyPaid) return withNote(itemLinesOf(row), '이월미수');
  const { supply, vat } = isPartlyPaid
    ? fromTotal(row.unpaidAmount, row.isNoVat ? 'none' : 'inclusive')
    : { supply: row.supplyAmount, vat: row.vatAmount };
  const name = summaryName(row, '미수내역');
  const note = isPartlyPaid ? '일부결제·잔액' : '이월미수';
  return [
    {
      date: row.date,
      party: row.vendorName,
      name,
      spec: '',
      qty: row.items.length,
      unitPrice: 0,
      supply,
      tax: vat,
      note,
    },
  ];
}

/** What the party tells its entries apart by: the memo, or the branch that the job was for, unless its items name it. */
export function memoForParty(row: StatementDetails): string {
  const { projectMemo, vendorName, title, items } = row;
  const names = items.map(({ name }) => nameOnPaper(row, name || title));
  const branch = branchOf(vendorName, title);
  const isNamed = names.every((name) => name.includes(branch));
  const memo = cleanErpPrintNoteText(memoOnPaper(row, projectMemo) || (isNamed ? '' : branch));
  // What was entered without items has one that is called by the memo.
  return names.includes(memo) ? '' : memo;
}

/** The period's items; in a period without any, what is still open from before it. */
export function billedLines({ rows, carryUnpaidRows, includeMemo }: ErpPrintContext) {
  const lines = withoutPayments(rows).flatMap((row) =>
    withNote(itemLinesOf(row), includeMemo ? memoForParty(row) : ''),
  );
  if (lines.length || !carryUnpaidRows.length) return { lines, isCarried: false };
  const isExpanded = sumOf(carryUnpaidRows, (row) => row.items.length) <= MOST_EXPANDED_ITEMS;
  return { lines: carryUnpaidRows.flatMap((row) => carriedLines(row, isExpanded)), isCarried: true };
}

/** What an invoice or its correction holds of a sale. */
interface Invoiced {
  lines: readonly ItemLine[];
  supply: number;
  vat: number;
  total: number;
}

const invoicedWhole = (row: EnrichedStatement): Invoiced => ({
  lines: itemLinesOf(row),
  supply: row.supplyAmount,
  vat: row.vatAmount,
  total: row.totalAmount,
});

/** Also of a sale that was deleted or moved to another client, and so is no row of this ledger any more. */
function correctionLine(event: CalendarEvent): Invoiced {
  const row = getStatementDetails(event, true);
  const difference = correctionOf(event)!;
  const { party, sum } = invoiceToCorrect(event)!;
  const line = {
    date: row.date,
    party,
    name: summaryName(row),
    spec: '',
    qty: 1,
    unitPrice: 0,
    supply: difference.supply,
    tax: difference.vat,
    note: difference.total === -sum ? '취소' : '차액',
  };
  return { ...difference, lines: [line] };
}

/** Those of the invoices that the report is about. */
export function correctedIn(context: ErpPrintContext, toCorrect: readonly CalendarEvent[]) {
  const { isSales, scope, resolvedParty, rawStartDate, rawEndDate, rows } = context;
  if (!isSales) return [];
  const listed = new Set(rows.map(({ id }) => id));
  const period = { startDate: rawStartDate, endDate: rawEndDate, monthOnly: '' };
  return toCorrect.filter((event) => {
    if (scope === 'selected' || scope === 'book') return listed.has(event.id) && !isInvoicedToOther(event);
    return (
      isInWindow(event.start_date, period) &&
      (!resolvedParty || isSameParty(invoiceToCorrect(event)!.party, resolvedParty))
    );
  });
}

/**
 * A month's invoice holds what is dated in that month, also a job that began before it. One that only runs into the next month is
 * invoiced then, also where nothing else was sold.
 */
function invoicedIn(context: ErpPrintContext): readonly EnrichedStatement[] {
  const {
    isSales,
    rows,
    scope,
    resolvedParty: vendor,
    rawStartDate: startDate,
    rawEndDate: endDate,
  } = context;
  if (!isSales) return rows;
  const dated = (sales: readonly EnrichedStatement[]) =>
    sales.map(onInvoiceDay).sort((a, b) => a.date.localeCompare(b.date));
  const window = { startDate, endDate, monthOnly: '' };
  // What is planned for later in the month isn't done yet.
  const done = rowsUntil(context.allModeStatements, context.issueDate);
  const isOfPeriod = scope === 'vendor' && Boolean(startDate || endDate);
  const ofPeriod = isOfPeriod ? filterStatements(dated(done), { vendor, window }) : [];
  return ofPeriod.length ? ofPeriod : dated(rows);
}

/**
 * The VAT of an invoice is 10 % of its whole sum, so what was sold without VAT needs one of its own. Of what a card slip
 * or a cash receipt proves, an invoice would have the VAT paid twice, and so would a second one for a part of the
 * period. Once all of it is invoiced, the sheet lists what is to be corrected, or else what the invoices say.
 */
export function taxedSales(context: ErpPrintContext, toCorrect: readonly CalendarEvent[]) {
  const hasSlip = ({ rawEvent }: EnrichedStatement) => provesPayment(rawEvent.tax_invoice_status);
  const all = withoutReductions(invoicedIn(context)).filter((row) => row.totalAmount > 0);
  const sold = all.filter((row) => !hasSlip(row));
  const taxed = sold.filter((row) => !row.isNoVat);
  const inOneInvoice = taxed.length ? taxed : sold;
  const [open, invoiced] = [true, false].map((isOpen) =>
    inOneInvoice.filter((row) => (lacksInvoice(row) || isInvoicedToOther(row.rawEvent)) === isOpen),
  ) as [EnrichedStatement[], EnrichedStatement[]];
  const corrected = correctedIn(context, toCorrect);
  const differences = corrected.map(correctionLine);
  const isCorrection = !open.length && differences.length > 0;
  const listed = isCorrection ? differences : (open.length ? open : invoiced).map(invoicedWhole);
  const isListed = !open.length && !isCorrection;
  return {
    lines: listed.flatMap(({ lines }) => lines),
    ...invoicedTogether(listed),
    total: sumOf(listed, (each) => each.total),
    /** The last day of those on which its corrections count. */
    correctedOn: isCorrection ? corrected.map(correctionDay).sort().at(-1) : undefined,
    /** What is to be corrected besides. */
    toCorrect: isCorrection ? [] : differences.map((each) => each.total),
    withSlip: sumOf(all.filter(hasSlip), (row) => row.totalAmount),
    withInvoice: isListed
      ? 0
      : sumOf(invoiced, ({ rawEvent, totalAmount }) => invoiceToCorrect(rawEvent)?.sum ?? totalAmount),
    withoutVat: taxed.length ? sumOf(sold, (row) => (row.isNoVat ? row.totalAmount : 0)) : 0,
  };
}

export interface ItemGroup {
  name: string;
  spec: string;
  count: number;
  qty: number;
  supply: number;
  tax: number;
  total: number;
}

/** By name and specification, the largest total first. */
export function groupItems({ rows }: ErpPrintContext): ItemGroup[] {
  const groups = new Map<string, ItemGroup>();
  for (const line of withoutPayments(rows).flatMap((row) => itemLinesOf(row, ''))) {
    const name = line.name || '품목';
    const spec = line.spec || '1식';
    const key = `${name}\n${spec}`;
    const group = groups.get(key) ?? { name, spec, count: 0, qty: 0, supply: 0, tax: 0, total: 0 };
    groups.set(key, group);
    group.count++;
    group.qty += line.qty;
    group.supply += line.supply;
    group.tax += line.tax;
    group.total += line.supply + line.tax;
  }
  return [...groups.values()].sort((a, b) => b.total - a.total);
}

/** Above the whole balance of earlier months stand the sums of the rows that make it up, and not those of this month. */
export function sumsAbove({ supplySum, vatSum }: ErpPrintContext, lines: readonly ItemLine[], grand: number) {
  const [supply, vat] = [sumOf(lines, (line) => line.supply), sumOf(lines, (line) => line.tax)];
  return supplySum + vatSum !== grand && supply + vat === grand ? [supply, vat] : [supplySum, vatSum];
}
