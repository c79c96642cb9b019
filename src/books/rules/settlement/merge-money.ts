/**
 * An event's money as facts that two devices may change at the same time: its price, what was received by hand, which
 * vouchers paid it, and which statements its own money paid. A merge keeps each side's change of each of them.
 */
import { getEventQuoteData } from '../../../core/data/quote-data';
import { recordInvoicedSum } from '../../../core/data/rows';
import { putMoneyTogether, takeMoneyApart } from '../../../core/sync/merge/combine';
import { sameValue } from '../../../core/sync/merge/values';
import type { CalendarEvent, QuoteItem } from '../../../core/types';
import { withAddedRows } from '../../documents/added-rows';
import { getQuoteVatBreakdown, sumOfItems } from '../../documents/totals';
import { fitInto, sumOf, toWon, vatModeOf } from '../amounts';
import {
  getLedgerData,
  isOffer,
  ledgerSideOf,
  marksGiroBill,
  marksSavedQuote,
  withLedgerData,
} from '../classify';
import { invoiceOf } from '../issued-papers';
import { dayOfUndated, fitted } from '../ledger/dated-payments';
import { getStatementDetails, withTotalInMemo } from '../ledger/details';
import type { CostReceipt, DatedSum, SettlementAllocation, VoucherPayment } from '../types';
import { putSavedQuoteTogether, takeSavedQuoteApart } from './merge-saved-quote';
import { withReceived } from './payment';

/** The row as its fields; its quote data has been split off its files. */
type Fields = Record<string, unknown>;

interface Facts {
  money_price: Fields;
  /** A job's own costs. On a purchase the column holds its price. */
  money_cost: number | undefined;
  /** The captured receipts that the cost is made of. */
  money_receipts: readonly (CostReceipt & { id: string })[];
  /** By hand on a statement; a voucher's whole amount. Nothing received says nothing against what came in elsewhere. */
  money_received: number | undefined;
  money_payments: readonly (VoucherPayment & { id: string })[];
  money_allocations: readonly SettlementAllocation[];
  /** What the status column says besides "paid" and "unpaid". */
  money_mark: string;
  /** Set once it is in the books; an offer isn't yet. */
  money_booked: true | undefined;
}

const FACTS = [
  'money_price',
  'money_cost',
  'money_receipts',
  'money_received',
  'money_payments',
  'money_allocations',
  'money_mark',
  'money_booked',
] as const;

const PRICE_COLUMNS = ['amount', 'vat_included'];
const PRICE_FIELDS = ['items', 'supplyAmount', 'vatAmount', 'totalAmount', 'taxMode', 'vatMode'];
const COLUMNS = [...PRICE_COLUMNS, 'expense_amount', 'payment_status', 'paid_amount'];
const FIELDS = [
  ...PRICE_FIELDS,
  'paidAmount',
  'fifoPaidAmount',
  'manualDirectPaid',
  'salesPayStatus',
  'vendorPayStatus',
  'voucherPayments',
  'settledAllocations',
  'unallocatedCredit',
  'isPrepaidApplied',
  'prepaidAppliedAmt',
  'costReceipts',
];
/** The other fields of the quote data merge one by one. */
const QUOTE = 'quote:';

const pick = (from: object, keys: readonly string[]): Fields =>
  Object.fromEntries(Object.entries(from).filter(([key]) => keys.includes(key)));
const without = (from: object, keys: readonly string[]) =>
  Object.entries(from).filter(([key]) => !keys.includes(key));

const asEvent = (fields: Fields) => fields as unknown as CalendarEvent;
/** Of an event in the trash too. */
const sideOf = (fields: Fields) => ledgerSideOf({ ...asEvent(fields), is_deleted: false });
const isPurchase = (fields: Fields) => sideOf(fields) === 'purchase';

function factsOf(fields: Fields): Facts {
  const event = asEvent(fields);
  const data = getLedgerData(event);
  const buys = isPurchase(fields);
  const row = getStatementDetails(event, !buys);
  const payments = row.isSettlementHistory ? [] : (data.voucherPayments ?? []);
  const status = event.payment_status || 'none';
  return {
    money_price: {
      ...pick(event, PRICE_COLUMNS),
      ...pick(data, PRICE_FIELDS),
      ...(buys && { expense_amount: event.expense_amount }),
    },
    money_cost: buys ? 0 : (event.expense_amount ?? undefined),
    money_receipts: (data.costReceipts ?? []).map((receipt) => ({
      ...receipt,
      id: [receipt.purchaseId, receipt.party, receipt.date, receipt.total].join(),
    })),
    money_received: toWon(row.receivedAmount - sumOf(payments, ({ amount }) => toWon(amount))) || undefined,
    money_payments: payments.map((payment) => ({ ...payment, id: payment.voucherId })),
    money_allocations: row.settledAllocations,
    money_mark: ['paid', 'partial', 'unpaid'].includes(status) ? 'none' : status,
    money_booked: sideOf(fields) && true,
  };
}

const quoteApart = (data: object, others: readonly string[]): Fields =>
  Object.fromEntries(without(data, [...others, 'files']).map(([key, value]) => [QUOTE + key, value]));

/** The merged fields again as columns and quote data. */
function quoteTogether(merged: Fields): { columns: Fields; quote: Fields } {
  const [columns, quote] = [false, true].map((isQuote) =>
    Object.entries(merged).filter(([key]) => key.startsWith(QUOTE) === isQuote),
  );
  return {
    columns: Object.fromEntries(columns!),
    quote: Object.fromEntries(quote!.map(([key, value]) => [key.slice(QUOTE.length), value])),
  };
}

const isBill = (fields: Fields) => marksGiroBill(asEvent(fields), getLedgerData(asEvent(fields)));

function takeApart(fields: Fields): Fields | undefined {
  const data = getLedgerData(asEvent(fields));
  // A bill that one device has paid stays paid, whatever the other one corrects in it.
  if (isBill(fields))
    return { ...Object.fromEntries(without(fields, ['quote_data'])), ...quoteApart(data, []) };
  if (marksSavedQuote(asEvent(fields), data)) return takeSavedQuoteApart(fields);
  // The total that the memo repeats isn't written by anybody, and must not win over a new memo.
  const { description } = withTotalInMemo(asEvent(fields), totalOf(fields), 0);
  return {
    ...Object.fromEntries(without(fields, [...COLUMNS, 'quote_data'])),
    ...('description' in fields && { description }),
    ...quoteApart(data, FIELDS),
    ...factsOf(fields),
  };
}

const totalOf = (fields: Fields) => getStatementDetails(asEvent(fields), !isPurchase(fields)).totalAmount;

/** A form writes the lines anew whenever it is saved. That must not undo a new price from the other device. */
function priceOf(merged: Facts, [own, other, ...known]: readonly Fields[]): Fields {
  const isOwnNew = known[0] !== undefined && totalOf(own!) !== totalOf(known[0]);
  const isOtherNew = !known.some((version) => totalOf(version) === totalOf(other!));
  if (isOwnNew === isOtherNew) return merged.money_price;
  return factsOf(isOwnNew ? own! : other!).money_price;
}

/** As rows and what they come to. */
const quoteOf = ({ totalAmount, amount, items, ...vat }: Fields) => ({
  amount: toWon(totalAmount) || toWon(amount),
  items: Array.isArray(items) ? (items as QuoteItem[]) : [],
  vatMode: vatModeOf(vat) ?? 'inclusive',
});

/** What only the replaced price has in its rows is billed, too. */
function withRowsOfBoth(price: Fields, [own, other, base]: readonly Fields[]): Fields {
  if (!base) return price;
  const [mine, theirs, before] = [own!, other!, base].map((version) => factsOf(version).money_price);
  const kept = quoteOf(price);
  const { items, amount } = withAddedRows(
    quoteOf(before!),
    kept,
    quoteOf(sameValue(price, mine) ? theirs! : mine!),
  );
  if (items === kept.items) return price;
  if (!price['totalAmount']) return { ...price, items, amount };
  // The figures of a booked document are those of its rows.
  if (amount === kept.amount) {
    const isSameSum = sumOfItems(items, kept.vatMode) === sumOfItems(kept.items, kept.vatMode);
    return isSameSum ? { ...price, items } : price;
  }
  const { supply, vat, grandTotal } = getQuoteVatBreakdown(sumOfItems(items, kept.vatMode), kept.vatMode);
  const column = 'expense_amount' in price ? 'expense_amount' : 'amount';
  return {
    ...price,
    ...{ items, [column]: grandTotal },
    ...{ supplyAmount: supply, vatAmount: vat, totalAmount: grandTotal },
  };
}

/** The payment fields that follow from the facts. */
function withFacts(priced: CalendarEvent, facts: Facts, buys: boolean): CalendarEvent {
  const { money_received: received = 0, money_payments, money_allocations } = facts;
  const data = getLedgerData(priced);
  const row = getStatementDetails(priced, !buys);
  if (row.isSettlementHistory && row.totalAmount >= 0) {
    const settledAllocations = fitInto(money_allocations, 'appliedAmt', received);
    const unallocatedCredit = received - sumOf(settledAllocations, ({ appliedAmt }) => appliedAmt);
    const quote_data = { ...data, paidAmount: received, settledAllocations, unallocatedCredit };
    return { ...priced, paid_amount: received, payment_status: buys ? 'expense' : 'paid', quote_data };
  }
  const byTurn = money_payments.toSorted((a, b) => Number(a.isWriteOff ?? 0) - Number(b.isWriteOff ?? 0));
  const voucherPayments = fitInto(byTurn, 'amount', toWon(row.totalAmount - received)).map(
    ({ id, ...payment }): VoucherPayment => payment,
  );
  const settled = {
    ...priced,
    quote_data: { ...data, voucherPayments, settledAllocations: money_allocations },
  };
  const total = received + sumOf(voucherPayments, ({ amount }) => amount);
  if (!facts.money_booked && !total && isOffer(priced)) return { ...settled, paid_amount: 0 };
  return total || row.totalAmount ? withReceived(settled, !buys, total) : settled;
}

const sumOfReceipts = ({ money_receipts }: Facts) =>
  sumOf(money_receipts, ({ total, isSeparate }) => (isSeparate ? 0 : toWon(total)));

/** One device's cost, with the receipts that the other one has added to it. */
function costOf(merged: Facts, [own, other]: readonly Fields[]): number | undefined {
  const versions = [factsOf(own!), factsOf(other!)];
  const kept = versions.find((version) => sameValue(version.money_cost, merged.money_cost)) ?? merged;
  const added = sumOfReceipts(merged) - sumOfReceipts(kept);
  return added ? toWon(toWon(merged.money_cost) + added) : merged.money_cost;
}

/** What was received by hand, payment by payment. */
function paymentsIn(fields: Fields, { money_received = 0, money_payments }: Facts): readonly DatedSum[] {
  const event = asEvent(fields);
  // Beside a voucher, the event's day is that of the voucher.
  const day = (!money_payments.length && event.paid_at?.slice(0, 10)) || dayOfUndated(event);
  return fitted(getLedgerData(event).partPayments ?? [], money_received, day);
}

/** What the second list has besides the first; nothing when it has corrected one of the first's payments. */
function addedPayments(before: readonly DatedSum[], after: readonly DatedSum[]): readonly DatedSum[] {
  return before.every(({ sum }, index) => after[index]?.sum === sum) ? after.slice(before.length) : [];
}

/** Of one payment that both have noted, the second is left out. */
function withoutShared(payments: readonly DatedSum[], others: readonly DatedSum[]): readonly DatedSum[] {
  const sums = others.map(({ sum }) => sum);
  return payments.filter(({ sum }) => {
    const at = sums.indexOf(sum);
    if (at >= 0) sums.splice(at, 1);
    return at < 0;
  });
}

/**
 * All payments, where each device has added its own to the same event. Nothing where one of them has corrected what was
 * there, or where the price has no room for both: then they may be one payment.
 */
function paymentsOfBoth(
  price: Fields,
  [own, other, base]: readonly Fields[],
): readonly DatedSum[] | undefined {
  if (!base) return undefined;
  const versions = [own!, other!, base];
  // A voucher has one sum, and money that went back belongs to one of the payments.
  const isPlain = versions.every(
    (fields) =>
      !getStatementDetails(asEvent(fields), !isPurchase(fields)).isSettlementHistory &&
      !getLedgerData(asEvent(fields)).refunds?.length,
  );
  if (!isPlain) return undefined;
  const facts = versions.map(factsOf);
  const [mine, theirs, before] = versions.map((fields, index) => paymentsIn(fields, facts[index]!));
  const [added, others] = [addedPayments(before!, mine!), addedPayments(before!, theirs!)];
  const all = [...before!, ...added, ...withoutShared(others, added)];
  const byVouchers = Math.max(
    ...facts.map((each) => sumOf(each.money_payments, ({ amount }) => toWon(amount))),
  );
  const room = (quoteOf(price).amount || toWon(price['expense_amount'])) - byVouchers;
  return added.length && others.length && sumOf(all, ({ sum }) => sum) <= room ? all : undefined;
}

function putTogether(merged: Fields, versions: readonly Fields[], isParallel: boolean): Fields {
  const bills = versions.filter(isBill).length;
  if (bills) {
    const { columns, quote } = quoteTogether(merged);
    return bills === versions.length ? { ...columns, quote_data: quote } : versions[0]!;
  }
  if (merged['quote_offer']) return putSavedQuoteTogether(merged, versions);
  const found = merged as unknown as Facts;
  const price = priceOf(found, versions);
  const money_price = isParallel ? withRowsOfBoth(price, versions) : price;
  const money_cost = costOf(found, versions);
  const facts = { ...(pick(merged, FACTS) as unknown as Facts), money_price, money_cost };
  const { columns, quote } = quoteTogether(Object.fromEntries(without(merged, FACTS)));
  const payments = isParallel && paymentsOfBoth(money_price, versions);
  if (payments) {
    facts.money_received = sumOf(payments, ({ sum }) => sum);
    quote['partPayments'] = payments;
  }
  // An earlier version that was brought back lacks the mark, and the other side's allocations would lose their money.
  if (versions.slice(0, 2).some((version) => getLedgerData(asEvent(version)).hasMirroredAllocations))
    quote['hasMirroredAllocations'] = true;
  // Where one version has all the merged facts, its stored fields hold as they are.
  const same = versions.slice(0, 2).find((version) => sameValue(factsOf(version), facts));
  if (same) {
    const data = { ...quote, ...pick(getEventQuoteData(asEvent(same)), FIELDS) };
    const isEmpty = !same['quote_data'] && Object.values(data).every((value) => sameValue(value, undefined));
    const event = { ...columns, ...pick(same, COLUMNS), quote_data: isEmpty ? same['quote_data'] : data };
    return withTotalInMemo(asEvent(event), 0, totalOf(same)) as unknown as Fields;
  }
  const buys = versions.some(isPurchase);
  const costReceipts = facts.money_receipts.map(({ id, ...receipt }): CostReceipt => receipt);
  const priced = {
    ...columns,
    expense_amount: facts.money_cost,
    payment_status: facts.money_mark,
    ...pick(money_price, COLUMNS),
    quote_data: {
      ...{ items: [], files: [], memo: '', ...quote, ...pick(money_price, PRICE_FIELDS) },
      ...(costReceipts.length && { costReceipts }),
    },
  };
  const named = withTotalInMemo(asEvent(priced), 0, totalOf(priced));
  return withFacts(named, facts, buys) as unknown as Fields;
}

/**
 * Only who issues an invoice or its correction changes what the tax office has. The other device may have changed what it is
 * about: the price, the client, or whether the sale is there at all.
 */
function withInvoiceKept(merged: Fields, versions: readonly Fields[]): Fields {
  const [own, other, ...known] = versions.map(asEvent);
  const issuedFor = (event: CalendarEvent) => [invoiceOf(event), getLedgerData(event).corrections];
  const isNew = (event: CalendarEvent) =>
    !known.some((version) => sameValue(issuedFor(version), issuedFor(event)));
  const isAlike = (event: CalendarEvent) => Boolean(invoiceOf(event)) === Boolean(invoiceOf(asEvent(merged)));
  // Of two that have issued a correction, both devices choose the same one.
  const textOf = (event: CalendarEvent) => JSON.stringify(issuedFor(event));
  const issuers = [own!, other!].filter(isNew).sort((a, b) => (textOf(a) < textOf(b) ? -1 : 1));
  const holder = issuers.find(isAlike) ?? issuers[0] ?? own!;
  if (!issuedFor(holder).some(Boolean)) return merged;
  const { invoicedSum, invoicedTo, invoicedOn, toCorrectSince, corrections } = getLedgerData(holder);
  const facts = { invoicedSum, invoicedTo, invoicedOn, toCorrectSince, corrections };
  const noted = withLedgerData(asEvent(merged), facts);
  return (recordInvoicedSum(noted, holder) as unknown as Fields | undefined) ?? merged;
}

takeMoneyApart.fill(takeApart);
putMoneyTogether.fill((merged, versions, isParallel) =>
  withInvoiceKept(putTogether(merged, versions, isParallel), versions),
);
