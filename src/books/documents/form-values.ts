/** What the voucher form holds when it opens. */
import { sameValue } from '../../core/sync/merge/values';
import type { QuoteItem } from '../../core/types';
import { today } from '../../core/values/dates';
import { methodInTitle, methodNotByBank, paysAtOnce } from '../../korean/money/payment-methods';
import { getLedgerData } from '../rules/classify';
import { isVoucherRow, paidByHand, typedTotal } from '../rules/ledger/details';
import { statusOfPayment } from '../rules/settlement/payment';
import type { EnrichedStatement } from '../rules/types';
import { pricedByRows, withAddedRows } from './added-rows';
import {
  isAdvance,
  isSettlement,
  SETTLEMENT_KINDS,
  settlementDirection,
  type VoucherDirection,
} from './directions';
import {
  BLANK_FORM,
  inStateOfTerms,
  PAY_METHODS,
  type PayMethod,
  payStatusOf,
  restOf,
  termsOf,
  type VoucherForm,
  withItems,
} from './form-rules';
import { rowAtTotal, rowFromItem, sumRows, type VoucherItemRow } from './item-rows';
import { generateNextErpVoucherNo } from './numbers';

export function formForNewDocument(
  direction: VoucherDirection,
  party: string,
  date: string,
  book = '',
): VoucherForm {
  const voucherNo = generateNextErpVoucherNo(date);
  const form = { ...BLANK_FORM, direction, party, date, voucherNo, ...termsOf(party, direction, book) };
  if (!isSettlement(direction)) return inStateOfTerms(form);
  const payStatus = isAdvance(direction) ? 'prepaid' : 'paid';
  return { ...form, memo: SETTLEMENT_KINDS[direction].memo, payStatus };
}

function methodOf(row: EnrichedStatement): PayMethod {
  const { title, isPaid, rawEvent } = row;
  const isChosen = getLedgerData(rawEvent).paymentMethod || rawEvent.payment_method;
  const isByCard = rawEvent.tax_invoice_status === 'card';
  // "문 수리 12만원 현금" is in the cash book, and stays there when something else is corrected.
  const said = !isChosen && paidByHand(row) > 0 && (isByCard ? '카드' : methodInTitle(title));
  const paidBy = said || row.paymentMethod;
  return (
    PAY_METHODS.find((method) => method === paidBy) ?? methodNotByBank(paidBy) ?? (isPaid ? '은행' : '외상')
  );
}

/** Of a purchase: its corrected total is what the card slip or the till receipt says, and was paid. */
const isPaidAtOnce = (row: EnrichedStatement) => paysAtOnce(methodOf(row)) && !row._allocatedByVoucher;

function rowsOf(row: EnrichedStatement): VoucherItemRow[] {
  const rows = row.items.map((item) => rowFromItem(item, row.vatMode));
  const [only] = rows;
  if (!only || rows.length > 1 || !row.totalAmount || only.total === row.totalAmount) return rows;
  // The agreed total holds over the listed price, also when the VAT mode is changed.
  const { supplyAmount: supply, vatAmount: vat, totalAmount: total, vatMode } = row;
  return [rowAtTotal(row.items[0]!, { supply, vat, total }, vatMode)];
}

export function formForDocument(row: EnrichedStatement, isSales: boolean): VoucherForm {
  const date = row.date || today();
  const form: VoucherForm = {
    ...BLANK_FORM,
    id: row.id,
    date,
    party: row.vendorName,
    vatMode: row.vatMode,
    voucherNo: row.voucherNo || generateNextErpVoucherNo(date),
    memo: row.projectMemo,
    payMethod: methodOf(row),
    // What was paid at once is shown in the book of its money. Marked as unpaid here, it is a debt again.
    ledgerBook: getLedgerData(row.rawEvent).ledgerBook?.trim() || row.ledgerBook,
    dueDate: row.dueDate,
    hasTaxInvoice: ['issued', 'card', 'cash_receipt'].includes(row.taxStatus),
    showOnCalendar: row.showOnCalendar,
    paid: paidByHand(row),
  };
  if (isVoucherRow(row)) {
    return {
      ...form,
      direction: settlementDirection(isSales, row.isPrepaid),
      payStatus: row.isPrepaid ? 'prepaid' : 'paid',
    };
  }
  const received = form.paid + row._allocatedByVoucher;
  const status = row.receivedAmount < 0 ? 'paid' : statusOfPayment(received, row.totalAmount);
  const payStatus = row.isPrepaid && form.paid > 0 ? 'prepaid' : status;
  return {
    ...form,
    direction: isSales ? 'sales' : 'purchase',
    payStatus,
    keepsPaid: payStatus === 'paid' && (isSales || !isPaidAtOnce(row)),
    items: rowsOf(row),
    supply: Math.round(row.supplyAmount),
    vat: Math.round(row.vatAmount),
    total: Math.round(typedTotal(row)),
    coveredAmount: row._allocatedByVoucher,
  };
}

const AMOUNTS = ['items', 'supply', 'vat', 'total', 'vatMode', 'manualBase', 'manualMode'] as const;
const PAYMENT = ['paid', 'payStatus', 'keepsPaid'] as const;
const OTHERS = [
  'date',
  'party',
  'voucherNo',
  'memo',
  'payMethod',
  'ledgerBook',
  'hasTaxInvoice',
  'showOnCalendar',
  'dueDate',
] as const;

const receivedFor = ({ paid, coveredAmount }: VoucherForm) => paid + coveredAmount;

const quoteOf = ({ items, vatMode }: VoucherForm) =>
  pricedByRows({ items: items as readonly QuoteItem[], vatMode });

/** With the rows that a colleague has added or priced anew, where the amounts are those of the rows. */
function withRowsOfBoth(form: VoucherForm, opened: VoucherForm, stored: VoucherForm): VoucherForm {
  const followsRows = [form, stored].every(({ items, total }) => sumRows(items).total === total);
  if (!followsRows || sameValue(form.items, opened.items) || sameValue(stored.items, opened.items))
    return form;
  const { items } = withAddedRows(quoteOf(opened), quoteOf(form), quoteOf(stored));
  return items === form.items ? form : withItems(form, items as readonly VoucherItemRow[]);
}

/** What a colleague changed in the document while the form was open holds, unless the user changed it too. */
export function withColleaguesChanges(
  form: VoucherForm,
  opened: VoucherForm,
  stored: VoucherForm,
): VoucherForm {
  if (form.direction !== opened.direction || form.direction !== stored.direction) return form;
  const isUntouched = (...keys: readonly (keyof VoucherForm)[]) =>
    keys.every((key) => sameValue(form[key], opened[key]));
  const take = (...keys: readonly (keyof VoucherForm)[]): Partial<VoucherForm> =>
    isUntouched(...keys) ? Object.fromEntries(keys.map((key) => [key, stored[key]])) : {};
  // The status follows the price that was typed here, and is no payment.
  const payment = form.paid === opened.paid && stored.paid !== opened.paid ? stored : form;
  const merged = {
    ...withRowsOfBoth(form, opened, stored),
    ...take('items'),
    ...take(...AMOUNTS),
    ...{ paid: payment.paid, payStatus: payment.payStatus, keepsPaid: payment.keepsPaid },
    ...take(...PAYMENT),
  };
  for (const key of OTHERS) Object.assign(merged, take(key));
  if (isSettlement(form.direction)) return merged;
  // A payment that came in meanwhile leaves less to be paid.
  if (form.coveredAmount === opened.coveredAmount) merged.coveredAmount = stored.coveredAmount;
  // "Paid" stands for the sum that was read here, whatever the price was raised to meanwhile.
  const isPaidHere = form.payStatus === 'paid' && form.paid === restOf(form) && !isUntouched(...PAYMENT);
  if (isPaidHere) {
    const booked = { ...merged, paid: Math.min(form.paid, restOf(merged)) };
    return { ...booked, payStatus: payStatusOf(booked) };
  }
  // Their payment in full is only a part of a price that was raised here.
  const isPaymentTheirs = merged.paid === stored.paid && receivedFor(stored) !== receivedFor(form);
  if (!isPaymentTheirs || stored.payStatus === 'prepaid') return merged;
  return { ...merged, payStatus: payStatusOf(merged) };
}
