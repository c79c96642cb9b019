/** The voucher form as a record, and the rules that keep its fields consistent. Each returns the next form. */
import type { VatMode } from '../../core/types';
import {
  methodInVoucher,
  methodNotByBank,
  PAYMENT_METHODS,
  paysAtOnce,
} from '../../korean/money/payment-methods';
import { getPartyMasterConfig, pickLedgerBook, pickPaymentBook } from '../party/master';
import { isSameParty } from '../party/vendors';
import { applyVatMode, fromSupply, fromTotal, toNumber } from '../rules/amounts';
import {
  BOOK_OF_METHOD,
  bankBook,
  bookForPayment,
  bookForStatement,
  CARD_BOOK,
  CASH_BOOK,
  creditBook,
  noteBook,
} from '../rules/books';
import {
  computePartyCurrentUnpaid,
  computePartySignedBalance,
  findLedgerRow,
  getPartyLedger,
} from '../rules/ledger/ledgers';
import { statusOfPayment } from '../rules/settlement/payment';
import type { PayStatus, Refund } from '../rules/types';
import {
  isAdvance,
  isAutomaticMemo,
  isSalesDirection,
  isSettlement,
  SETTLEMENT_KINDS,
  type VoucherDirection,
} from './directions';
import { computeErpRowValues, pricedAmount, type RowEdit, sumRows, type VoucherItemRow } from './item-rows';
import { inEachReading } from './row-readings';
import { withoutSupplyPrice } from './supply-price';
import { signedPrice } from './totals';

/** Owed, or paid in one of these ways, or in several. */
export const PAY_METHODS = ['외상', ...PAYMENT_METHODS.map(methodInVoucher), '혼합'] as const;
export type PayMethod = (typeof PAY_METHODS)[number];

export const BLANK_FORM = {
  /** Of the edited event; empty for a new document. */
  id: '',
  date: '',
  direction: 'sales' as VoucherDirection,
  party: '',
  vatMode: 'inclusive' as VatMode,
  voucherNo: '',
  memo: '',
  payMethod: '외상' as PayMethod,
  ledgerBook: '',
  payStatus: 'unpaid' as PayStatus,
  /** These three are the document's amounts. Rows write their sums here, but they can be typed over. */
  supply: 0,
  vat: 0,
  total: 0,
  /** A voucher's amount, or what was paid on the statement itself. */
  paid: 0,
  /** What is given back now of the document's money. `paid` is what is left of it. */
  refund: undefined as Refund | undefined,
  items: [] as readonly VoucherItemRow[],
  hasTaxInvoice: false,
  printAfterSave: false,
  showOnCalendar: true,
  dueDate: '',
  /** The stored document was paid, or the sum was typed: a new price doesn't change what came in. */
  keepsPaid: false,
  /** What vouchers have paid of the edited statement. Only shown. */
  coveredAmount: 0,
  /** The amount last typed into the summary, and the VAT mode that it was typed in. */
  manualBase: 0,
  manualMode: undefined as VatMode | undefined,
};

export type VoucherForm = typeof BLANK_FORM;

/** "Paid" means that the rest is paid, which vouchers haven't paid yet. */
export const restOf = ({ total, coveredAmount }: VoucherForm) => Math.max(0, total - coveredAmount);

export const payStatusOf = ({ paid, total, coveredAmount }: VoucherForm) =>
  statusOfPayment(paid + coveredAmount, total);

function paidFollowsTotal(form: VoucherForm): VoucherForm {
  if (isSettlement(form.direction)) return form;
  if (form.keepsPaid) return { ...form, payStatus: payStatusOf(form) };
  return form.payStatus === 'paid' ? { ...form, paid: restOf(form) } : form;
}

export const withItems = (form: VoucherForm, items: readonly VoucherItemRow[]): VoucherForm =>
  paidFollowsTotal({ ...form, items, ...sumRows(items) });

/** The sign of the typed amount says whether a line is a sale or a discount. */
function withTypedSign(row: VoucherItemRow, before: VoucherItemRow, edited: RowEdit): VoucherItemRow {
  if (edited !== 'unitPrice' && edited !== 'supply' && edited !== 'total') return row;
  const amount = signedPrice(row.name, toNumber(row[edited]));
  const signed = amount < 0 ? { ...row, [edited]: amount } : row;
  if (!amount || amount < 0 === Boolean(before.isDeduction)) return signed;
  return { ...signed, isDeduction: amount < 0, unitPrice: edited === 'unitPrice' ? signed.unitPrice : '' };
}

/** Changes one row. With `edited`, its amounts and the sums are computed again. */
export function withRow(
  form: VoucherForm,
  index: number,
  fields: Partial<VoucherItemRow>,
  edited?: RowEdit,
): VoucherForm {
  if (!form.items[index]) return form;
  const stored = form.items[index];
  if (!edited) {
    const named = inEachReading(stored, (reading) => ({ ...reading, ...fields }));
    return { ...form, items: form.items.with(index, named) };
  }
  const isPriced = edited === 'qty' || edited === 'modeSwitch';
  const row = withTypedSign(
    { ...(isPriced ? stored : withoutSupplyPrice(stored)), ...fields },
    stored,
    edited,
  );
  // The quantity stays as typed: "0" counts as 1, but may be on its way to "0.5".
  const computed = { ...computeErpRowValues(row, edited, form.vatMode), qty: row.qty };
  return withItems(form, form.items.with(index, computed));
}

export type SummaryField = 'supply' | 'vat' | 'total';

function typedSummary(form: VoucherForm, field: SummaryField, amount: number): VoucherForm {
  const next = { ...form, manualMode: form.vatMode };
  if (field === 'vat') return { ...next, vat: amount, total: form.supply + amount };
  if (field === 'supply') return { ...next, ...fromSupply(amount, form.vatMode), manualBase: amount };
  const amounts = fromTotal(amount, form.vatMode);
  return { ...next, ...amounts, manualBase: pricedAmount(amounts, form.vatMode) };
}

/** A payment has no total but what was paid: typed into either field, it is the sum that is booked. */
export function withTypedAmount(form: VoucherForm, field: SummaryField, amount: number): VoucherForm {
  const next = typedSummary(form, field, amount);
  return isSettlement(form.direction) ? { ...next, paid: next.total } : paidFollowsTotal(next);
}

export function withVatMode(before: VoucherForm, vatMode: VatMode): VoucherForm {
  const form = { ...before, vatMode };
  if (form.items.length) {
    const next = withItems(
      form,
      form.items.map((row) =>
        inEachReading(row, (reading) => computeErpRowValues(reading, 'modeSwitch', vatMode)),
      ),
    );
    // A total that was typed over the rows is the agreed one.
    if (before.total === sumRows(before.items).total) return next;
    const manualBase = before.manualBase || pricedAmount(before, before.vatMode);
    return paidFollowsTotal({
      ...next,
      ...applyVatMode(manualBase, vatMode),
      manualBase,
      manualMode: vatMode,
    });
  }
  const manualBase = form.manualBase || pricedAmount(form, form.manualMode ?? 'inclusive') || form.supply;
  if (!manualBase) return form;
  return paidFollowsTotal({ ...form, ...applyVatMode(manualBase, vatMode), manualBase, manualMode: vatMode });
}

/** What a party brings to a new document. */
export function termsOf(party: string, direction: VoucherDirection, book = '') {
  const isSales = isSalesDirection(direction);
  if (isSettlement(direction)) {
    return {
      vatMode: 'none',
      payMethod: '은행',
      ledgerBook: pickPaymentBook(party),
      paid: isAdvance(direction) ? 0 : computePartyCurrentUnpaid(party, isSales),
    } as const;
  }
  const { vatCalc, tradeMethod } = getPartyMasterConfig(party, isSales ? 'sales' : 'purchase');
  return {
    vatMode: vatCalc,
    payMethod: methodNotByBank(tradeMethod) ?? '외상',
    ledgerBook: book ? bookForStatement(book, isSales) : pickLedgerBook(party, isSales),
  } as const;
}

type IsChosen = (field: keyof VoucherForm) => boolean;

/**
 * What a form opens with as bought or sold by card or in cash isn't owed. A method that the user chooses says how the party
 * pays, not whether it has. A deposit stays, and so does what the user has said about the payment. So does the state of a
 * stored document.
 */
function inStateOfMethod(form: VoucherForm, isChosen: IsChosen): VoucherForm {
  const isPartly = form.coveredAmount > 0 || !['paid', 'unpaid'].includes(form.payStatus);
  if (form.id || isPartly || isChosen('payStatus') || isChosen('paid')) return form;
  return withPayStatus(form, paysAtOnce(form.payMethod) && !isChosen('payMethod') ? 'paid' : 'unpaid');
}

/** A supplier who is always paid by card or in cash is owed nothing. How a customer mostly pays doesn't say that he has. */
export function inStateOfTerms(form: VoucherForm, isChosen: IsChosen = () => false): VoucherForm {
  if (isSettlement(form.direction)) return form;
  const isSale = form.direction === 'sales';
  return {
    ...inStateOfMethod(isSale ? { ...form, payMethod: '외상' } : form, isChosen),
    payMethod: form.payMethod,
  };
}

/** The party's VAT mode splits a typed total, and is added to a typed price. */
function inModeOfParty(before: VoucherForm, vatMode: VatMode, isChosen: IsChosen): VoucherForm {
  const form = { ...before, vatMode };
  if (form.items.length) {
    const rows = form.items.map((row) =>
      inEachReading(row, (reading) =>
        computeErpRowValues(reading, reading.total && !reading.unitPrice ? 'total' : 'modeSwitch', vatMode),
      ),
    );
    return withItems(form, rows);
  }
  if (!form.total) return form;
  const amounts = isChosen('supply') ? fromSupply(form.supply, vatMode) : fromTotal(form.total, vatMode);
  const manualBase = pricedAmount(amounts, vatMode);
  return paidFollowsTotal({ ...form, ...amounts, manualBase, manualMode: vatMode });
}

/**
 * The form with another party: what came from the former one goes with it, and what was chosen by hand stays. `opened`
 * is the direction that the form began with. A stored document keeps its price, which was agreed on, and its side; what
 * vouchers have paid of it was the former party's money.
 */
export function withParty(
  form: VoucherForm,
  party: string,
  isChosen: IsChosen = () => false,
  opened = form.direction,
): VoucherForm {
  const { name, exists, role } = getPartyMasterConfig(party);
  if (form.id) {
    const isOther = name !== getPartyMasterConfig(form.party).name;
    const ledgerBook =
      exists && isOther && !isSettlement(form.direction)
        ? (BOOK_OF_METHOD[form.payMethod] ?? pickLedgerBook(party, form.direction === 'sales'))
        : form.ledgerBook;
    return paidFollowsTotal({
      ...form,
      party,
      ledgerBook,
      coveredAmount: isOther ? 0 : form.coveredAmount,
    });
  }
  const isFixed = isChosen('direction') || isSettlement(form.direction) || isSettlement(opened);
  // Who buys from us and sells to us has one role, which doesn't tell what this document is.
  const isOnBothSides = role !== opened && getPartyLedger(name, isSalesDirection(opened)).length > 0;
  const direction = isFixed ? form.direction : exists && role !== 'other' && !isOnBothSides ? role : opened;
  const { vatMode, ...terms } = termsOf(party, direction);
  const changed = Object.entries(terms).filter(([field]) => !isChosen(field as keyof VoucherForm));
  const next = inStateOfTerms({ ...form, party, direction, ...Object.fromEntries(changed) }, isChosen);
  // What was paid by card stands in the card's book, whatever book the party has.
  if (isChosen('payMethod') && !isChosen('ledgerBook') && next.payMethod !== '외상')
    next.ledgerBook = bookOfMethod(next);
  return isChosen('vatMode') || isSettlement(direction) ? next : inModeOfParty(next, vatMode, isChosen);
}

/** Whether the fields that a form keeps folded hold more than a new document of this party would. */
export function holdsUnusualDetails(form: VoucherForm): boolean {
  const { direction, party, memo, vatMode, payStatus, dueDate, showOnCalendar } = form;
  if (!showOnCalendar) return true;
  if (isSettlement(direction)) return !isAutomaticMemo(memo.trim());
  const isTaxUnusual = (vatMode === 'none') !== (termsOf(party, direction).vatMode === 'none');
  return Boolean(dueDate) || payStatus === 'prepaid' || isTaxUnusual;
}

const paidByBank = ({ payMethod, ledgerBook }: VoucherForm) => ({
  payMethod: payMethod === '외상' ? '은행' : payMethod,
  ledgerBook: bookForPayment(ledgerBook),
});

export function withDirection(form: VoucherForm, direction: VoucherDirection): VoucherForm {
  const defaultMemo = isSettlement(direction) ? SETTLEMENT_KINDS[direction].memo : '';
  const next = { ...form, direction, memo: isAutomaticMemo(form.memo.trim()) ? defaultMemo : form.memo };
  if (!isSettlement(direction)) {
    const isOtherSide = isSalesDirection(direction) !== isSalesDirection(form.direction);
    const coveredAmount = isOtherSide ? 0 : form.coveredAmount;
    if (!isSettlement(form.direction))
      return paidFollowsTotal({
        ...next,
        coveredAmount,
        ledgerBook: bookForStatement(form.ledgerBook, direction === 'sales'),
      });
    // A payment that turns out to be a delivery isn't one that has been paid for.
    const { vatMode, ...terms } = termsOf(form.party, direction);
    return withVatMode({ ...next, ...terms, paid: 0, payStatus: 'unpaid' }, vatMode);
  }
  return {
    ...next,
    ...paidByBank(form),
    // Money that was entered as a sale or a purchase: the sum that will be booked stands in the one field that shows it.
    paid: form.paid || Math.max(0, form.total),
    vatMode: 'none',
    payStatus: isAdvance(direction) ? 'prepaid' : 'paid',
  };
}

export function withPayStatus(before: VoucherForm, payStatus: PayStatus): VoucherForm {
  const form = { ...before, payStatus, keepsPaid: false };
  if (isSettlement(form.direction)) return form;
  if (payStatus === 'prepaid') return { ...form, ...paidByBank(form), paid: form.paid || form.total };
  return payStatus === 'unpaid' ? { ...form, paid: 0 } : paidFollowsTotal(form);
}

function bookOfMethod({ payMethod, ledgerBook, direction }: VoucherForm): string {
  const book = BOOK_OF_METHOD[payMethod];
  if (book) return book;
  if (payMethod === '외상') return creditBook(isSalesDirection(direction));
  if (payMethod === '어음' && isSettlement(direction)) return noteBook(isSalesDirection(direction));
  if (payMethod !== '은행') return ledgerBook;
  const isElsewhere = [CASH_BOOK, CARD_BOOK, noteBook(true), noteBook(false)].includes(ledgerBook);
  return isElsewhere ? bankBook() : bookForPayment(ledgerBook);
}

export function withPayMethod(
  before: VoucherForm,
  payMethod: PayMethod,
  isChosen: IsChosen = () => false,
): VoucherForm {
  const form = { ...before, payMethod, ledgerBook: bookOfMethod({ ...before, payMethod }) };
  if (isSettlement(form.direction))
    return { ...form, payStatus: isAdvance(form.direction) ? 'prepaid' : 'paid' };
  if (!form.id) return inStateOfMethod(form, isChosen);
  // What was paid of a stored purchase stays, unless that was the method. How a stored sale is paid doesn't say that it was.
  if (form.direction === 'purchase') {
    if (paysAtOnce(payMethod) && form.payStatus === 'unpaid') return withPayStatus(form, 'paid');
    if (payMethod === '외상' && paysAtOnce(before.payMethod)) return withPayStatus(form, 'unpaid');
  }
  return form;
}

export function withPaidAmount(form: VoucherForm, paid: number): VoucherForm {
  const keepsStatus = isSettlement(form.direction) || (form.payStatus === 'prepaid' && paid > 0);
  return {
    ...form,
    paid,
    // A sum that was typed is what came in, also when it was the whole price until then.
    keepsPaid: !keepsStatus,
    payStatus: keepsStatus ? form.payStatus : payStatusOf({ ...form, paid }),
  };
}

/** The rest of this statement; of a payment, all that is open between the firm and the party. */
export function withRestPaid(form: VoucherForm): VoucherForm {
  if (!isSettlement(form.direction) && form.total) return withPayStatus(form, 'paid');
  const isSales = isSalesDirection(form.direction);
  const stored = findLedgerRow(form.id);
  // What the edited payment has paid is open again without it.
  const own = stored && isSameParty(stored.vendorName, form.party) ? stored.paidAmount : 0;
  return { ...form, paid: Math.max(0, computePartySignedBalance(form.party, isSales) + own) };
}
