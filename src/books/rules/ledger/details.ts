/** Reads one ledger event into `StatementDetails`. Nothing here writes, and odd data never throws. */

import { getEventQuoteData } from '../../../core/data/quote-data';
import { findRow } from '../../../core/data/rows';
import { getEventImages } from '../../../core/device/images';
import type { CalendarEvent, QuoteItem } from '../../../core/types';
import { instant } from '../../../core/values/dates';
import { formatAmount, formatWon, splitVat, type VatBreakdown, wholeWon } from '../../../core/values/money';
import { TITLE_TAG } from '../../../korean/chat-message';
import { methodIn, methodInTitle, storedMethod } from '../../../korean/money/payment-methods';
import { wordsFor } from '../../../korean/vocabulary';
import { storedVatMode, sumOf, toNumber, toWon, vatModeOf } from '../amounts';
import {
  asNamedNow,
  bankBook,
  bookForMethod,
  bookForPayment,
  bookWithoutMoney,
  creditBook,
  isLetOff,
} from '../books';
import { getLedgerData, isPricedAtZero, ledgerSideOf, marksVoucher, partyOf } from '../classify';
import type {
  Closing,
  EnrichedStatement,
  LedgerData,
  SettlementAllocation,
  StatementDetails,
} from '../types';

const NO_ALLOCATIONS = Object.freeze([]);

/** What is paid on the day of the work, as over the counter, stands in the book of the money, and not in one of debts. */
function isPaidAtOnce(event: CalendarEvent, data: LedgerData, isSales: boolean): boolean {
  const total = toNumber(isSales ? event.amount : event.expense_amount);
  const isOnItsDay = Boolean(event.paid_at) && event.paid_at!.slice(0, 10) === event.start_date;
  const isPaid = isOnItsDay && total > 0 && toNumber(event.paid_amount) === total;
  // A voucher has the money in its own book.
  return isPaid && !data.voucherPayments?.length;
}

function bookByMethod(event: CalendarEvent, said: string, isSales: boolean): string | undefined {
  const isByCard = event.tax_invoice_status === 'card' || said.includes('카드');
  const method = isByCard ? '카드' : methodIn(said);
  return method === '계좌이체' ? bankBook() : method && bookForMethod(method, isSales);
}

function resolveDefaultLedgerBook(event: CalendarEvent, data: LedgerData, isSales: boolean): string {
  const stored = data.ledgerBook?.trim();
  const isOfMoney = stored === creditBook(isSales) && isPaidAtOnce(event, data, isSales);
  if (stored && !isOfMoney) return asNamedNow(stored);
  const said = isOfMoney && methodInTitle(event.title ?? '');
  const method = data.paymentMethod || event.payment_method || said || '';
  return bookByMethod(event, method, isSales) ?? creditBook(isSales);
}

/**
 * Where the money of a row is, if anybody has said how it moved. What was sold on credit and marked as paid later stays a
 * credit sale itself. What its title says of the money was its first payment.
 */
export function notedBookOfMoney(
  { ledgerBook, title, rawEvent }: StatementDetails,
  isFirst = true,
): string | undefined {
  if (bookForPayment(ledgerBook) === ledgerBook) return ledgerBook;
  // The row would say 계좌이체 where nothing was chosen.
  const chosen = getLedgerData(rawEvent).paymentMethod || rawEvent.payment_method;
  const method = chosen || (isFirst && methodInTitle(title)) || '';
  return bookByMethod(rawEvent, method, ledgerSideOf(rawEvent) === 'sales');
}

/** Without a word on it, it is taken for a transfer. */
export const bookOfMoney = (row: StatementDetails, isFirst = true): string =>
  notedBookOfMoney(row, isFirst) ?? bankBook();

/** Whoever reads a message about a copied job needn't know that it was copied. */
export const withoutCopyMark = (title: string) => title.replace(/(?:\s*\(복제\))+\s*$/, '').trim();

const LEADING_TAG = new RegExp(`^${TITLE_TAG}`);
/** What the work is called, without what says its kind in front and whether it was copied behind. */
export const titleWithoutTag = (title: string) => withoutCopyMark(title).replace(LEADING_TAG, '');

export const singleLine = (
  name: string,
  spec: string,
  note: string,
  supply = 0,
  tax = 0,
  total = supply,
): QuoteItem[] => [{ name, spec, qty: 1, unitPrice: supply, supply, tax, total, note }];

/** A row without money. The ledger's own three fields are there from the start, so all rows have one shape. */
function blankRow(event: CalendarEvent, data: LedgerData, isSales: boolean): EnrichedStatement {
  return {
    id: event.id,
    date: event.start_date || '',
    dueDate: data.dueDate || '',
    title: event.title || '',
    projectMemo: data.projectMemo || '',
    voucherNo: data.voucherNo || '',
    bankAccount: data.bankAccount || '',
    vendorName: partyOf(event, isSales),
    voucherType: isSales ? 'sales' : 'purchase',
    isPrepaid: false,
    isPrepaidApplied: false,
    ledgerBook: resolveDefaultLedgerBook(event, data, isSales),
    vatMode: 'none',
    taxMode: 'no_vat',
    isNoVat: true,
    isZeroMemo: false,
    isSettlementHistory: false,
    funds: 0,
    settledAllocations: NO_ALLOCATIONS,
    unallocatedCredit: 0,
    isKeptForJob: false,
    totalAmount: 0,
    supplyAmount: 0,
    vatAmount: 0,
    paidAmount: 0,
    receivedAmount: 0,
    unpaidAmount: 0,
    isPaid: true,
    isPartial: false,
    taxStatus: 'none',
    paymentMethod: data.paymentMethod || event.payment_method || '',
    items: data.items,
    images: getEventImages(event),
    showOnCalendar: data.showOnCalendar !== false,
    rawEvent: event,
    sourceRow: toNumber(data.sourceRecord?.sourceRow),
    createdAt: instant(event.created_at),
    _allocatedByVoucher: 0,
    _closings: NO_ALLOCATIONS,
    _chronoDeductAmt: 0,
    _paidStatements: NO_ALLOCATIONS,
    _vendorRunningBalance: 0,
  };
}

/** The sales side keeps its payment state in two places, the purchase side in one. */
const hasStatus = (event: CalendarEvent, data: LedgerData, isSales: boolean, status: string) =>
  isSales
    ? event.payment_status === status || data.salesPayStatus === status
    : data.vendorPayStatus === status;

const atLeastZero = (value: unknown) => Math.max(0, toNumber(value));

export const sumAllocated = (allocations: readonly SettlementAllocation[]) =>
  sumOf(allocations, ({ appliedAmt }) => toWon(appliedAmt));

function setFunds(row: StatementDetails, data: LedgerData, funds: number): void {
  row.funds = funds;
  if (Array.isArray(data.settledAllocations))
    row.settledAllocations = data.settledAllocations.filter(Boolean);
  row.unallocatedCredit = atLeastZero(funds - sumAllocated(row.settledAllocations));
}

function setSettled(row: StatementDetails, received: number): void {
  const settled = Math.min(received, Math.max(0, row.totalAmount));
  row.receivedAmount = received;
  row.paidAmount = settled;
  row.unpaidAmount = Math.max(0, row.totalAmount - settled);
  row.isPaid = settled >= row.totalAmount;
  row.isPartial = !row.isPaid && settled > 0;
}

const OF_MONEY = new RegExp(
  `${wordsFor('deposit', 'advanceIn', 'advanceOut', 'rest', 'owed', 'credit', 'receive', 'receiveAll', 'pay', 'transfer', 'means')}|수금|대금`,
  'g',
);

export const withoutMoneyWords = (text: string) => text.replace(OF_MONEY, ' ');

/** "누리한의원 입금" names no work: its money pays whatever is open. */
const namesWork = ({ title, vendorName }: StatementDetails) =>
  /[가-힣A-Za-z]{2}/.test(withoutMoneyWords(titleWithoutTag(title).replace(vendorName, ' ')));

/** What is above the total is the party's credit. A merge may have left allocations of money that is gone. */
function settleStatement(row: StatementDetails, data: LedgerData, received: number): void {
  setSettled(row, received);
  if (received > row.totalAmount || data.hasMirroredAllocations)
    setFunds(row, data, Math.max(0, received - row.totalAmount));
  // A price that was taken away is a total of 0.
  row.isKeptForJob =
    !row.totalAmount &&
    received > 0 &&
    data.totalAmount === undefined &&
    !(data.paysOthers ?? !namesWork(row));
}

const lineName = (row: StatementDetails, data: LedgerData, isSales: boolean) =>
  row.projectMemo || (isSales && data.sourceRecord?.description) || titleWithoutTag(row.title);

function readOpeningBalance(row: StatementDetails, data: LedgerData, isSales: boolean): void {
  const signed = toNumber(data.sourceRecord?.balanceChange ?? data.totalAmount);
  const balance = Math.abs(signed);
  row.voucherType = 'opening_balance';
  row.date ||= '2023-12-31';
  row.paymentMethod ||= isSales ? '외상미수이월' : '외상매입이월';
  if (!row.items.length) {
    const name = lineName(row, data, isSales) || (isSales ? '전기 기초이월' : '전기 외상매입 기초이월');
    row.items = singleLine(name, '이월', '기초이월', balance);
  }
  if (isSales && signed < 0) {
    row.isSettlementHistory = true;
    row.paidAmount = balance;
    if (data.isOldCredit) setFunds(row, data, balance);
    return;
  }
  row.totalAmount = balance;
  row.supplyAmount = isSales
    ? toNumber(data.supplyAmount ?? balance)
    : Math.abs(toNumber(data.supplyAmount)) || balance;
  row.vatAmount = isSales ? toNumber(data.vatAmount) : Math.abs(toNumber(data.vatAmount));
  const isMarkedPaid = hasStatus(row.rawEvent, data, isSales, 'paid');
  const paid = atLeastZero(
    isMarkedPaid || data.manualDirectPaid ? (data.paidAmount ?? balance) : data.fifoPaidAmount,
  );
  const received = isMarkedPaid ? paid : Math.min(balance, paid);
  settleStatement(row, data, hasStatus(row.rawEvent, data, isSales, 'unpaid') ? 0 : received);
}

function readVoucher(row: StatementDetails, data: LedgerData, isSales: boolean): void {
  const event = row.rawEvent;
  const amount =
    toNumber(data.paidAmount) ||
    toNumber(event.paid_amount) ||
    toNumber(data.totalAmount) ||
    toNumber(isSales ? data.sourceRecord?.grossAmount : event.expense_amount);
  row.voucherType = isSales ? 'collection' : 'payment';
  row.isSettlementHistory = true;
  row.isPrepaid =
    Boolean(data.isPrepaid) ||
    data.voucherType === (isSales ? 'prepaid_in' : 'prepaid_out') ||
    (isSales ? data.salesPayStatus : data.vendorPayStatus) === 'prepaid';
  row.paidAmount = isSales ? Math.abs(amount) : Math.max(0, amount);
  row.isZeroMemo = isSales && amount === 0;
  row.receivedAmount = row.paidAmount;
  setFunds(row, data, row.paidAmount);
  // An older voucher's money may have gone into statements without a record of it.
  row.unallocatedCredit = notedOn(row) ? 0 : atLeastZero(data.unallocatedCredit);
  row.paymentMethod ||= '은행';
  if (row.items.length) return;
  const name = lineName(row, data, isSales);
  row.items = isSales
    ? singleLine(name || (row.isPrepaid ? '선입금 (선수금)' : '외상매출 대금 수금(입금)'), '입금', '수금')
    : singleLine(name || (row.isPrepaid ? '선지급금 (선급금)' : '외상매입 대금 지급'), '출금', '지급');
}

function amountReceived(event: CalendarEvent, data: LedgerData, isSales: boolean, total: number): number {
  const entered = atLeastZero(data.paidAmount ?? event.paid_amount);
  // A deposit may have been typed without changing the mark.
  if (hasStatus(event, data, isSales, 'unpaid')) return entered < total ? entered : 0;
  if (hasStatus(event, data, isSales, 'paid')) return Math.max(total, entered);
  // Only a statement marked "paid" can have received too much. One without a price is no measure.
  const room = total || Number.POSITIVE_INFINITY;
  if (hasStatus(event, data, isSales, 'prepaid')) return Math.min(room, entered || total);
  const paid = Math.min(room, Math.max(entered, atLeastZero(data.fifoPaidAmount)));
  if (paid > 0 || isSales || data.vendorPayStatus) return paid;
  // A card purchase of which nothing else is known was paid on the spot.
  return event.tax_invoice_status === 'card' || storedMethod(event.payment_method) === '카드' ? total : 0;
}

const isWithoutVat = (data: LedgerData) =>
  vatModeOf(data) === 'none' || (data.vatAmount != null && toNumber(data.vatAmount) === 0);

/** Supply and VAT as they were booked, while they add up to the total; else backed out of it. */
function splitBooked(total: number, data: LedgerData): VatBreakdown {
  if (isWithoutVat(data)) return { supply: total, vat: 0, total };
  const [supply, vat] = [toNumber(data.supplyAmount), toNumber(data.vatAmount)];
  return supply && supply + vat === total ? { supply, vat, total } : splitVat(total);
}

/** What a job costs. `amount` is what the customer owes, VAT inside, however it was entered: nobody adds 10 % to it. */
export const getEventMoney = (event: Pick<CalendarEvent, 'amount' | 'quote_data'>) =>
  splitBooked(wholeWon(event.amount), getEventQuoteData(event) as LedgerData);

/** The event whose proof this one has: what a client has returned is on the invoice of its sale, or on the correction of that. */
export function holderOfProof(event: CalendarEvent): CalendarEvent {
  const { lowersSale } = getLedgerData(event);
  const isSold = lowersSale && ledgerSideOf(event) === 'sales';
  return (isSold && findRow('cal_events', lowersSale)) || event;
}

function readStatement(row: StatementDetails, data: LedgerData, isSales: boolean): void {
  const event = row.rawEvent;
  const total =
    toNumber(isSales ? event.amount : event.expense_amount) ||
    toNumber(data.totalAmount) ||
    // An expense may have been typed into the field of a sale.
    (isSales ? 0 : toNumber(event.amount));
  row.totalAmount = total;
  row.isZeroMemo = total === 0;
  const { supply, vat } = splitBooked(total, data);
  row.isNoVat = row.isZeroMemo || isWithoutVat(data);
  row.supplyAmount = supply;
  if (!row.isNoVat) {
    row.vatAmount = vat;
    row.vatMode = vatModeOf(data) ?? 'inclusive';
  }
  if (total < 0) {
    // A return lowers the balance as a payment does, unless the money was handed back.
    const isHandedBack = hasStatus(event, data, isSales, 'paid');
    row.isSettlementHistory = true;
    row.receivedAmount = isHandedBack ? total : 0;
    setFunds(row, data, isHandedBack ? 0 : -total);
  } else {
    settleStatement(row, data, amountReceived(event, data, isSales, total));
  }
  row.isPrepaid = Boolean(data.isPrepaid) || hasStatus(event, data, isSales, 'prepaid');
  row.isPrepaidApplied = Boolean(data.isPrepaidApplied) || toNumber(data.prepaidAppliedAmt) > 0;
  if (!row.isZeroMemo) row.taxStatus = holderOfProof(event).tax_invoice_status || 'unissued';
  row.paymentMethod ||= '계좌이체';
  if (row.items.length) return;
  const name = titleWithoutTag(row.title) || (isSales ? '출고·납품 내역' : '자재·외주 매입');
  row.items = singleLine(name, '1식', '', row.supplyAmount || total, row.vatAmount, total);
}

/** The event as a row of one side. The running figures are 0 until `buildPartyLedger` fills them. */
export function getStatementDetails(event: CalendarEvent, isSales: boolean): EnrichedStatement {
  const data = getLedgerData(event);
  const row = blankRow(event, data, isSales);
  if (data.voucherType === 'opening_balance') readOpeningBalance(row, data, isSales);
  else if (marksVoucher(data, isSales)) readVoucher(row, data, isSales);
  else readStatement(row, data, isSales);
  row.taxMode = storedVatMode(row.vatMode);
  return row;
}

export const getSalesStatementDetails = (event: CalendarEvent): StatementDetails =>
  getStatementDetails(event, true);

export const getPurchaseStatementDetails = (event: CalendarEvent): StatementDetails =>
  getStatementDetails(event, false);

/** By the event's own record. */
export const paidByVouchers = (event: CalendarEvent) =>
  sumOf(getLedgerData(event).voucherPayments ?? [], ({ amount }) => toWon(amount));

/** What was paid on the statement itself, not by a voucher. */
export const paidByHand = (row: EnrichedStatement) =>
  Math.max(0, row.receivedAmount - row._allocatedByVoucher);

/** A row that can be owed and paid: neither a memo line nor a settlement row. */
export const isPayable = (row: StatementDetails) => !row.isZeroMemo && !row.isSettlementHistory;

/** "철물점 시멘트 33만원" for a customer's job: in his ledger it is a note, and no paper tells him what the firm has spent. */
export const isOwnCost = (row: StatementDetails) =>
  row.isZeroMemo &&
  !row.receivedAmount &&
  toNumber(row.rawEvent.expense_amount) > 0 &&
  !isPricedAtZero(row.rawEvent);

/** Debts that are given up, all or in part. */
export const isWriteOff = (row: StatementDetails) =>
  isVoucherRow(row) && !row.isPrepaid && isLetOff(row.ledgerBook);

/**
 * The statements that a write-off was noted for. It is no money, so whatever becomes of them, nothing of it is left over for
 * others. Of older ones it may not be known what they have closed: they count as before.
 */
export function notedOn(row: StatementDetails): readonly SettlementAllocation[] | undefined {
  if (!isWriteOff(row)) return undefined;
  const { writtenOff, hasMirroredAllocations } = getLedgerData(row.rawEvent);
  return writtenOff ?? (hasMirroredAllocations ? row.settledAllocations : undefined);
}

/** What it had closed was deleted since, so that it says nothing any more. */
export const isIdleWriteOff = (row: StatementDetails) => isWriteOff(row) && !row.paidAmount;

const sumFor = (allocations: readonly SettlementAllocation[], id: string) =>
  sumAllocated(allocations.filter((each) => each.id === id));
/** What the row says it paid of the statement. */
export const allocatedTo = (payer: StatementDetails | undefined, statementId: string) =>
  payer ? sumFor(payer.settledAllocations, statementId) : 0;

/** How much more the row can pay of that statement, unless that was denied. */
export function leftFor(
  credit: StatementDetails,
  statementId: string,
  denied: readonly string[] = [],
): number {
  const noted = notedOn(credit);
  if (!noted) return toWon(credit.unallocatedCredit);
  if (denied.includes(credit.id)) return 0;
  return Math.max(0, sumFor(noted, statementId) - allocatedTo(credit, statementId));
}

export const RETURN = '반품';
/** Goods that came back, or went back to a supplier: less was sold or bought, on the day of the return. */
export const isReturn = (row: StatementDetails) => row.totalAmount < 0 && !isVoucherRow(row);

/** It is booked as a payment, and lowers what it pays as a return does. */
export const isDiscount = (row: StatementDetails) =>
  isVoucherRow(row) && bookWithoutMoney(row.ledgerBook) === '할인';

/** What a client had paid ahead when these books began. */
const isOldCredit = ({ rawEvent }: StatementDetails): boolean => Boolean(getLedgerData(rawEvent).isOldCredit);
/** As it is typed: what a client had paid ahead stands below 0. */
export const typedTotal = (row: StatementDetails) => (isOldCredit(row) ? -row.funds : row.totalAmount);

/** What was sold or bought, less returns and discounts. A balance brought in is neither. */
export const turnoverOf = (row: StatementDetails) =>
  row.voucherType === 'opening_balance' ? 0 : row.totalAmount;

/** How the row settles debts, if not with money: set off, written off, or by goods that came back. */
export const closedBy = (row: StatementDetails): string | undefined =>
  isReturn(row) ? RETURN : bookWithoutMoney(row.ledgerBook);

/** By how much the row lowers the balance: a voucher's sum counts on its own date, not again on what it paid. */
const deductedBy = (row: EnrichedStatement) => (isPayable(row) ? paidByHand(row) : row._chronoDeductAmt);

/**
 * What the row settles, with money or without. A return or a discount settles nothing: less was sold, and the money for
 * returned goods may have been handed back. Nor does a credit that was brought in, whose money had come before.
 */
export function settledBy(row: EnrichedStatement): number {
  if (isDiscount(row) || isOldCredit(row)) return 0;
  return isReturn(row) ? row.receivedAmount : deductedBy(row);
}

/** What came in by this row. */
export const moneyIn = (row: EnrichedStatement) => (closedBy(row) && !isReturn(row) ? 0 : settledBy(row));

export function addClosing(closings: readonly Closing[], name: string, sum: number): Closing[] {
  const known = closings.find((each) => each.name === name);
  if (!known) return [...closings, { name, sum }];
  return closings.map((each) => (each === known ? { name, sum: each.sum + sum } : each));
}

export const mergedClosings = (lists: readonly (readonly Closing[])[]) =>
  lists.flat().reduce<readonly Closing[]>((all, { name, sum }) => addClosing(all, name, sum), NO_ALLOCATIONS);

/** What these rows closed without money. With the money that came in, it leads from what was billed to what is open. */
export function closingsIn(rows: readonly EnrichedStatement[]): readonly Closing[] {
  let closings: readonly Closing[] = NO_ALLOCATIONS;
  for (const row of rows) {
    const name = isReturn(row) ? undefined : closedBy(row);
    const sum = name ? settledBy(row) : 0;
    if (name && sum) closings = addClosing(closings, name, sum);
  }
  return closings;
}

/** The same of rows after a period, whose returns and discounts are in none of its sums. */
export const closingsSince = (rows: readonly EnrichedStatement[]): readonly Closing[] =>
  mergedClosings(
    rows.map((row) => {
      const [name, sum] = [closedBy(row), deductedBy(row)];
      return name && sum ? [{ name, sum }] : [];
    }),
  );

/** For whoever takes returns and discounts off the sales or purchases. */
export const onDebtAlone = (closings: readonly Closing[]) =>
  closings.filter(({ name }) => name !== RETURN && name !== '할인');

export const sumOfClosings = (closings: readonly Closing[]) => sumOf(closings, ({ sum }) => sum);

/** What vouchers closed of a row without money, or all that was settled, where its own book holds none. */
export function closingsOf(row: EnrichedStatement): readonly Closing[] {
  // It is called so, and closes other rows.
  if (isReturn(row)) return [{ name: RETURN, sum: 0 }];
  const name = closedBy(row);
  const sum = name && (isVoucherRow(row) ? row.receivedAmount : paidByHand(row));
  return sum ? addClosing(row._closings, name, sum) : row._closings;
}

/** What a settled debt is called: `paid` only where all of it was paid with money. */
export const settledAs = (closings: readonly Closing[], paid: string) =>
  closings.length ? `${closings.map(({ name }) => name).join('·')} 처리` : paid;

/** That his debt was given up as lost is no customer's business: to him it is an adjustment. */
export const asCustomerReads = (words: string) => words.replace(/대손$/, '조정');
export const closingsForCustomer = (closings: readonly Closing[]) =>
  closings.map(({ name, sum }) => ({ name: asCustomerReads(name), sum }));

/** "대손 50,000원", a text for each. */
export const tellClosings = (closings: readonly Closing[]) =>
  closings.flatMap(({ name, sum }) => (sum ? `${name} ${formatWon(sum)}` : []));

/** All that came in by these rows of a dated ledger. What was brought in from an earlier book came before. */
export const receivedIn = (rows: readonly EnrichedStatement[]) =>
  sumOf(rows, (row) => (row.voucherType === 'opening_balance' ? 0 : moneyIn(row)));

/** Without its sale or purchase: a row that only brings this money. */
export const asMoneyOnly = (row: EnrichedStatement, amount: number): EnrichedStatement => ({
  ...row,
  isSettlementHistory: true,
  totalAmount: 0,
  supplyAmount: 0,
  vatAmount: 0,
  _allocatedByVoucher: 0,
  _closings: NO_ALLOCATIONS,
  _chronoDeductAmt: amount,
  _paidStatements: [],
});

export const isVoucherRow = (row: StatementDetails) =>
  row.voucherType === 'collection' || row.voucherType === 'payment';

/** What was given back stands in the ledger on its own day, as money below 0. */
export const isRefundRow = (row: StatementDetails) => isVoucherRow(row) && row.paidAmount < 0;

/** An advance that came after a sale waits for the next one, and a deposit for the price of its own work. */
export const wasThereFor = (credit: StatementDetails, statement: StatementDetails) =>
  !credit.isKeptForJob && (!credit.isPrepaid || credit.date <= statement.date);

/** The ledger's forms write a statement's total into its memo. */
export function withTotalInMemo(event: CalendarEvent, before: number, total: number): CalendarEvent {
  const [old, now] = [before, total].map((amount) => `합계 ${formatAmount(amount)}원`);
  return before !== total && event.description?.includes(old!)
    ? { ...event, description: event.description.replace(old!, now!) }
    : event;
}
