/** What the voucher form holds when it opens. */
import { sameValue } from '../../core/sync/merge/values';
import { today } from '../../core/values/dates';
import { getPartyMasterConfig, pickLedgerBook, pickPaymentBook } from '../party/master';
import { bookForStatement } from '../rules/books';
import { isVoucherRow, paidByHand } from '../rules/details';
import { computePartyCurrentUnpaid } from '../rules/ledgers';
import { statusOfPayment } from '../rules/payment';
import type { EnrichedStatement } from '../rules/types';
import {
  isAdvance,
  isSalesDirection,
  isSettlement,
  SETTLEMENT_KINDS,
  settlementDirection,
  type VoucherDirection,
} from './directions';
import { BLANK_FORM, PAY_METHODS, type PayMethod, type VoucherForm } from './form-rules';
import { rowFromItem, type VoucherItemRow } from './item-rows';
import { generateNextErpVoucherNo } from './numbers';

export function formForNewDocument(
  direction: VoucherDirection,
  party: string,
  date: string,
  book = '',
): VoucherForm {
  const form = { ...BLANK_FORM, direction, party, date, voucherNo: generateNextErpVoucherNo(date) };
  const isSales = isSalesDirection(direction);
  if (isSettlement(direction)) {
    return {
      ...form,
      vatMode: 'none',
      memo: SETTLEMENT_KINDS[direction].memo,
      payMethod: '은행',
      ledgerBook: pickPaymentBook(party),
      payStatus: isAdvance(direction) ? 'prepaid' : 'paid',
      paid: isAdvance(direction) ? 0 : computePartyCurrentUnpaid(party, isSales),
    };
  }
  const { exists, vatCalc, tradeMethod } = getPartyMasterConfig(party);
  return {
    ...form,
    vatMode: vatCalc,
    payMethod: (['현금', '카드'] as const).find((method) => tradeMethod.includes(method)) ?? '외상',
    ledgerBook: book ? bookForStatement(book, isSales) : pickLedgerBook(party, isSales),
    hasTaxInvoice: exists && vatCalc !== 'none',
  };
}

const methodOf = ({ paymentMethod, isPaid }: EnrichedStatement): PayMethod =>
  PAY_METHODS.find((method) => method === paymentMethod) ??
  (['카드', '현금'] as const).find((method) => paymentMethod.includes(method)) ??
  (isPaid ? '은행' : '외상');

function rowsOf(row: EnrichedStatement): VoucherItemRow[] {
  const rows = row.items.map((item) => rowFromItem(item, row.vatMode));
  const [only] = rows;
  if (!only || rows.length > 1 || !row.totalAmount || only.total === row.totalAmount) return rows;
  const { supplyAmount: supply, vatAmount: tax, totalAmount: total } = row;
  return [{ ...only, supply, tax, total, isDeduction: total < 0 }];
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
    ledgerBook: row.ledgerBook,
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
  const payStatus = row.isPrepaid && form.paid > 0 ? 'prepaid' : statusOfPayment(form.paid, row.totalAmount);
  return {
    ...form,
    direction: isSales ? 'sales' : 'purchase',
    payStatus,
    keepsPaid: payStatus === 'paid',
    items: rowsOf(row),
    supply: Math.round(row.supplyAmount),
    vat: Math.round(row.vatAmount),
    total: Math.round(row.totalAmount),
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

/** What a colleague changed in the document while the form was open holds, unless the user changed it too. */
export function withColleaguesChanges(
  form: VoucherForm,
  opened: VoucherForm,
  stored: VoucherForm,
): VoucherForm {
  if (form.direction !== opened.direction || form.direction !== stored.direction) return form;
  const take = (...keys: readonly (keyof VoucherForm)[]): Partial<VoucherForm> =>
    keys.every((key) => sameValue(form[key], opened[key]))
      ? Object.fromEntries(keys.map((key) => [key, stored[key]]))
      : {};
  const merged = { ...form, ...take(...AMOUNTS), ...take(...PAYMENT) };
  for (const key of OTHERS) Object.assign(merged, take(key));
  if (isSettlement(form.direction)) return merged;
  // Their payment in full is only a part of a price that was raised here.
  const isPaymentTheirs = merged.paid === stored.paid && merged.paid !== form.paid;
  if (!isPaymentTheirs || stored.payStatus === 'prepaid') return merged;
  return { ...merged, payStatus: statusOfPayment(merged.paid, merged.total) };
}
