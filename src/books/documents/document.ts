/** Turns the voucher form into the event that is stored. */

import { newEvent } from '../../core/data/new-event';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { withOthers } from '../../core/values/text';
import { detailsOfEvent, partyDetails } from '../party/client-record';
import { getPartyMasterConfig } from '../party/master';
import { storedDetails } from '../party/party-details';
import { withNewParty } from '../party/rename';
import { isNoParty, isSameParty, resolveParty } from '../party/vendors';
import { datesFrom } from '../recurrence';
import { sumOf, toNumber, vatFields } from '../rules/amounts';
import { bankBook, bookWithoutMoney, creditBook } from '../rules/books';
import { claimOfLedger } from '../rules/claims/claims';
import {
  getLedgerData,
  isLedgerDocument,
  isOpeningBalance,
  isSalesStatementEvent,
  marksVoucher,
  withLedgerData,
} from '../rules/classify';
import { fitted } from '../rules/ledger/dated-payments';
import { typedTotal } from '../rules/ledger/details';
import { claimOn, findLedgerRow, getPartyLedger } from '../rules/ledger/ledgers';
import { statementColor, statusOfPayment, withStatusColor } from '../rules/settlement/payment';
import { NO_ADVANCE_APPLIED } from '../rules/settlement/settlement';
import type { DatedSum, LedgerData, Refund } from '../rules/types';
import { WORK_KINDS } from '../work-kinds';
import { areCarriedOver } from './carry-over';
import {
  isAdvance,
  isAutomaticMemo,
  isSalesDirection,
  isSettlement,
  memoOfSettlement,
  SETTLEMENT_KINDS,
  type SettlementDirection,
  settlementDirection,
} from './directions';
import { restOf, type VoucherForm } from './form-rules';
import { BLANK_ROW, itemFromRow, rowAtTotal } from './item-rows';
import { generateNextErpVoucherNo } from './numbers';

/** More than the total is the party's credit. */
function directPayment(form: VoucherForm): number {
  const { payStatus, paid, total } = form;
  if (total < 0) return 0;
  if (payStatus === 'paid') return Math.max(restOf(form), paid);
  return payStatus === 'prepaid' ? paid || total : paid;
}

/** The form as it will be booked: texts trimmed, defaults filled in, direction and amounts final. */
export function completeForm(typed: VoucherForm): VoucherForm {
  const isSales = isSalesDirection(typed.direction);
  const date = typed.date || today();
  const vatMode = isCarriedOverForm(typed) ? 'none' : typed.vatMode;
  const total = typed.total || typed.supply + (typed.vatMode === 'none' ? 0 : typed.vat);
  const vat = vatMode === 'none' ? 0 : typed.vat;
  const form = {
    ...typed,
    // A line that was added and left blank is none.
    items: typed.items.filter((row) => row.name.trim() || row.total || row.supply),
    vatMode,
    date,
    party: resolveParty(typed.party).name,
    memo: typed.memo.trim(),
    voucherNo: typed.voucherNo.trim() || generateNextErpVoucherNo(date),
    ledgerBook: typed.ledgerBook.trim() || (isSettlement(typed.direction) ? bankBook() : creditBook(isSales)),
  };
  const isOnlyPayment = !total && !form.items.length && form.paid > 0;
  if (isSettlement(form.direction) || isOnlyPayment) {
    const direction = settlementDirection(isSales, isAdvance(form.direction) || form.payStatus === 'prepaid');
    return { ...form, direction };
  }
  const supply = form.vatMode === 'none' ? total : form.supply;
  return { ...form, supply, vat, total, paid: directPayment({ ...form, total }) };
}

function isCarriedOverForm({ items, memo }: VoucherForm): boolean {
  const names = items.flatMap(({ name }) => name.trim() || []);
  return areCarriedOver(names.length ? names : [memo]);
}

/** What a client had paid ahead is brought along, too; a supplier's books know no such row. */
const mayBeOpening = ({ direction, total }: VoucherForm) => total > 0 || (total < 0 && direction === 'sales');
export const isOpeningForm = (form: VoucherForm) => mayBeOpening(form) && isCarriedOverForm(form);

/** Entered a second time, an old debt would be owed twice. */
function whyCarriedAlready({ party, direction, date, total }: VoucherForm): string | undefined {
  const ledger = getPartyLedger(party, isSalesDirection(direction));
  const opening = ledger.find((row) => row.voucherType === 'opening_balance');
  if (opening)
    return `이미 ${opening.date} 전기이월 ${formatAmount(typedTotal(opening))}원이 있습니다. 금액을 바꾸려면 원장에서 그 전표를 열어 고쳐 주세요.`;
  // At New Year, last year's balance is written at the top of a paper ledger.
  const isOwnBalance = total > 0 && [date, today()].some((day) => claimOfLedger(ledger, day).total === total);
  return isOwnBalance
    ? `잔액 ${formatAmount(total)}원은 이미 이 장부에 있습니다. 해가 바뀌어도 저절로 이어지니 전기이월을 넣지 않으셔도 됩니다.`
    : undefined;
}

/** What is closed without money above the debt would pay the next one, as if money had come in. */
function whyTooMuchIsClosed({ id, direction, ledgerBook, party, paid }: VoucherForm): string | undefined {
  const closing = !isAdvance(direction) && bookWithoutMoney(ledgerBook);
  if (!closing) return undefined;
  const isSales = isSalesDirection(direction);
  const { total, planned } = claimOn(party, isSales);
  const edited = findLedgerRow(id);
  const own = edited?.vendorName === party ? edited._chronoDeductAmt : 0;
  const open = total + planned + own;
  return paid > open
    ? `[${party}]의 남은 ${isSales ? '미수금' : '미지급금'} ${formatAmount(open)}원보다 많습니다. ${closing} 금액을 고쳐 주세요.`
    : undefined;
}

/** Why a completed form can't be booked, and the field to correct. */
export function findProblem(
  form: VoucherForm,
): { message: string; field: 'party' | 'paid' | 'total' } | undefined {
  if (!form.party) return { message: '🏢 장부명 / 거래처명을 입력해 주세요!', field: 'party' };
  if (isSettlement(form.direction)) {
    const message = `💵 ${SETTLEMENT_KINDS[form.direction].askedAs} 금액을 [결제액] 칸에 입력해 주세요!`;
    if (!form.paid) return { message, field: 'paid' };
    const tooMuch = whyTooMuchIsClosed(form);
    return tooMuch ? { message: tooMuch, field: 'paid' } : undefined;
  }
  // A return is a document of its own, on its own day.
  const stored = findLedgerRow(form.id);
  if (form.id && form.total < 0 && !(stored && typedTotal(stored) < 0)) {
    const message = '할인·반품이 이 전표의 합계보다 큽니다. 반품은 새 전표에 금액을 음수(-)로 적어 주세요.';
    return { message, field: 'total' };
  }
  const carried = !form.id && isCarriedOverForm(form) && whyCarriedAlready(form);
  if (carried) return { message: carried, field: 'total' };
  if (form.total || form.items.length) return undefined;
  return { message: '📦 세부 품목을 추가하거나 합계 금액을 입력해 주세요!', field: 'total' };
}

interface DocumentFields {
  columns: Partial<CalendarEvent> & { title: string };
  data: Partial<LedgerData>;
  /** For `salesPayStatus` or `vendorPayStatus`. */
  status: string;
}

/** With what is given back now. Whoever raises a voucher's sum again takes back what was noted as given back. */
function refundsIn(form: VoucherForm, edited: CalendarEvent | undefined): readonly Refund[] {
  const known = getLedgerData(edited).refunds ?? [];
  if (form.refund) {
    const { date, sum, book } = form.refund;
    const [together, others] = [true, false].map((isSame) =>
      known.filter((each) => (each.date === date && each.book === book) === isSame),
    );
    return [...others!, { ...form.refund, sum: sum + sumOf(together!, (each) => each.sum) }];
  }
  const raised = isSettlement(form.direction) ? form.paid - toNumber(edited?.paid_amount) : 0;
  return fitted(known, sumOf(known, ({ sum }) => sum) - Math.max(0, raised), form.date);
}

/** The form shows what is left of the money, and its memo why. */
function memoOfVoucher(form: VoucherForm, direction: SettlementDirection, edited: CalendarEvent | undefined) {
  const noteOn = ({ date, sum }: DatedSum) => ` · ${date} ${formatWon(sum)} 환불`;
  const typed = (getLedgerData(edited).refunds ?? []).reduce(
    (memo, refund) => memo.replace(noteOn(refund), ''),
    form.memo,
  );
  const memo = isAutomaticMemo(typed.trim()) ? memoOfSettlement(direction, form.ledgerBook) : typed;
  return memo + refundsIn(form, edited).map(noteOn).join('');
}

function voucherFields(
  form: VoucherForm,
  direction: SettlementDirection,
  edited: CalendarEvent | undefined,
): DocumentFields {
  const { party, date, paid, ledgerBook } = form;
  const kind = SETTLEMENT_KINDS[direction];
  const isSales = isSalesDirection(direction);
  const memo = memoOfVoucher(form, direction, edited);
  return {
    status: isAdvance(direction) ? 'prepaid' : 'paid',
    columns: {
      title: `[${bookWithoutMoney(ledgerBook) ?? kind.titleTag}] ${party} · ${memo} (₩${formatAmount(paid)})`,
      description: `[${kind.voucherTag} ${form.voucherNo}] ${party} / ${ledgerBook} / ${formatAmount(paid)}원`,
      category: isSales ? WORK_KINDS.collect.name : '기타',
      color: kind.color,
      end_date: date,
      start_time: '09:00',
      end_time: '10:00',
      alert_minutes_before: [],
      show_dday: false,
      amount: 0,
      expense_amount: 0,
      payment_status: isSales ? 'paid' : 'expense',
      tax_invoice_status: 'none',
      vat_included: false,
      paid_at: date,
    },
    data: {
      voucherType: isSales ? 'collection' : 'payment',
      isPrepaid: isAdvance(direction),
      ...vatFields('none'),
      projectMemo: memo,
      supplyAmount: 0,
      vatAmount: 0,
      totalAmount: 0,
      items: [{ ...BLANK_ROW, name: memo, spec: kind.itemSpec, unitPrice: 0, note: ledgerBook }],
    },
  };
}

const unnamedItem = (party: string, isSales: boolean) =>
  `${party} ${isSales ? '출고·매출' : '자재·외주 매입'}`;

function itemsOf(form: VoucherForm): QuoteItem[] {
  const { party, memo, supply, vat, total, vatMode } = form;
  const isSales = form.direction === 'sales';
  const [only] = form.items;
  // Corrected in the total alone: the old price would stand on the paper with an adjustment, and be proposed next time.
  const isRepriced = form.items.length === 1 && total > 0 && only!.total !== total;
  const priced = isRepriced ? [rowAtTotal(only!, form, vatMode)] : form.items;
  // A purchase that was meant as a sale must not be called one on the customer's paper.
  const rows = priced.map((row) =>
    row.name === unnamedItem(party, !isSales) ? { ...row, name: unnamedItem(party, isSales) } : row,
  );
  if (rows.length || !total) return rows.map((row) => itemFromRow(row, vatMode, memo || `${party} 거래`));
  const name = memo || unnamedItem(party, isSales);
  return [
    itemFromRow(
      { ...BLANK_ROW, supply: supply || total, tax: vat, total, isDeduction: total < 0 },
      vatMode,
      name,
    ),
  ];
}

function taxStatusOf(form: VoucherForm, edited: CalendarEvent | undefined): string {
  if (form.vatMode === 'none') return 'none';
  if (form.payMethod === '카드') return 'card';
  if (!form.hasTaxInvoice) return 'unissued';
  // The form shows a cash receipt as the same ticked box; saving must not turn it into an invoice.
  return edited?.tax_invoice_status === 'cash_receipt' ? 'cash_receipt' : 'issued';
}

/** What an earlier version says about its party: nothing about another one. */
const ofSameParty = (edited: CalendarEvent | undefined, party: string) =>
  isNoParty(edited?.client_name ?? '') || isSameParty(edited!.client_name!, party) ? edited : undefined;

/** What stands in for missing rows is named after the party or the remark, which the title has already. */
export function documentTitle(isSales: boolean, party: string, goods: string, remark: string): string {
  const name = goods.startsWith(`${party} `) ? goods.slice(party.length + 1) : goods;
  const more = remark && remark !== goods ? ` (${remark})` : '';
  return `${isSales ? '[출고·매출]' : '[거래명세표]'} ${party} · ${name}${more}`;
}

/** What the title calls the goods. */
function summaryOf(items: readonly QuoteItem[], isSales: boolean): string {
  if (items[0]) return withOthers(items[0].name, items.length);
  return isSales ? '출고매출' : '매입내역';
}

function statementFields(form: VoucherForm, edited: CalendarEvent | undefined): DocumentFields {
  const { party, memo, date, total, paid, vatMode } = form;
  const isSales = form.direction === 'sales';
  const items = itemsOf(form);
  const summary = summaryOf(items, isSales);
  // The money of a return that is marked as paid was handed back.
  const status = total < 0 && form.payStatus === 'paid' ? 'paid' : statusOfPayment(paid, total);
  const known = ofSameParty(edited, party);
  return {
    status,
    columns: {
      title: documentTitle(isSales, party, summary, memo),
      description: `[${isSales ? '출고·매출전표' : '입고·매입전표'} ${form.voucherNo}] ${party} / ${summary} / 합계 ${formatAmount(total)}원`,
      category: isSales ? '납품' : '기타',
      color: statementColor(isSales, status === 'paid'),
      end_date: edited?.start_date ? datesFrom(edited, date).end_date : date,
      alert_minutes_before: [30],
      show_dday: Boolean(form.dueDate),
      amount: isSales ? total : 0,
      expense_amount: isSales ? 0 : total,
      payment_status: isSales ? status : 'expense',
      tax_invoice_status: taxStatusOf(form, edited),
      vat_included: vatMode === 'exclusive',
      paid_at: status === 'paid' ? date : null,
    },
    data: {
      voucherType: form.direction,
      isPrepaid: form.payStatus === 'prepaid',
      ...NO_ADVANCE_APPLIED,
      dueDate: form.dueDate,
      ...vatFields(vatMode),
      projectMemo: memo,
      supplyAmount: form.supply,
      vatAmount: form.vat,
      // A job that never had a price has had none taken away.
      ...((total || !edited || getLedgerData(edited).totalAmount !== undefined) && { totalAmount: total }),
      fifoPaidAmount: paid,
      ...storedDetails(partyDetails(known && detailsOfEvent(known), getPartyMasterConfig(party))),
      items,
    },
  };
}

function ledgerDocument(form: VoucherForm, edited: CalendarEvent | undefined): CalendarEvent {
  const { direction } = form;
  const isSales = isSalesDirection(direction);
  const isVoucher = isSettlement(direction);
  const refunds = refundsIn(form, edited);
  const { columns, data, status } = isVoucher
    ? voucherFields(form, direction, edited)
    : statementFields(form, edited);
  const master = getPartyMasterConfig(form.party);
  const ofParty = ofSameParty(edited, form.party);
  // These would keep the document on its former side, or make it a voucher for ever.
  const {
    salesPayStatus: _sales,
    vendorPayStatus: _vendor,
    isSalesCreditAdjustment: _adjustment,
    ...kept
  } = getLedgerData(edited);
  return newEvent({
    work_folder: '',
    subtasks: [],
    ...edited,
    start_date: form.date,
    all_day: true,
    recurrence_type: 'none',
    recurrence_interval: 1,
    recurrence_days: [],
    recurrence_until: null,
    excluded_dates: edited?.start_date === form.date ? (edited.excluded_dates ?? []) : [],
    email_alert_enabled: false,
    pc_alert_enabled: false,
    is_starred: false,
    is_done: true,
    // A job without a client is listed under a name that is none.
    client_name: edited && isNoParty(form.party) ? edited.client_name : form.party,
    contact_phone: ofParty?.contact_phone || master.phone,
    location: ofParty?.location || master.location,
    paid_amount: form.paid,
    payment_method: form.payMethod,
    ...columns,
    quote_data: {
      ...kept,
      isSalesStatement: isSales,
      isPurchaseStatement: !isSales,
      isCollectionVoucher: isVoucher && isSales,
      isPaymentVoucher: isVoucher && !isSales,
      [isSales ? 'salesPayStatus' : 'vendorPayStatus']: status,
      voucherNo: form.voucherNo,
      ledgerBook: form.ledgerBook,
      showOnCalendar: form.showOnCalendar,
      paymentMethod: form.payMethod,
      bankAccount: getLedgerData(ofParty).bankAccount || master.bankAccount,
      paidAmount: form.paid,
      refunds: refunds.length ? refunds : undefined,
      ...data,
    },
  });
}

/**
 * A priced job is a row of the ledger too. It takes the form's date, party and money, and stays the job that it
 * was: its title, notes, schedule and alerts are not the form's to replace, and the crew must still see it.
 */
function asJob(job: CalendarEvent, statement: CalendarEvent): CalendarEvent {
  const { voucherType: _type, ...data } = getLedgerData(statement);
  const isSales = Boolean(data.isSalesStatement);
  // A priced job counts as a sale even without this flag, and without it the calendar keeps the job's own colour.
  const needsFlag = getLedgerData(job).isSalesStatement || !data.showOnCalendar || !statement.amount;
  const isSameDay = statement.start_date === job.start_date;
  const isOwed = !isSales || statement.amount || statement.paid_amount;
  const saved = {
    ...job,
    start_date: statement.start_date,
    end_date: isSameDay ? job.end_date : statement.end_date,
    client_name: statement.client_name,
    amount: statement.amount,
    // On a sale this column holds the job's own costs.
    expense_amount: isSales && isSalesStatementEvent(job) ? job.expense_amount : statement.expense_amount,
    vat_included: statement.vat_included,
    tax_invoice_status: statement.tax_invoice_status,
    payment_status: isOwed ? statement.payment_status : 'none',
    payment_method: statement.payment_method,
    paid_amount: statement.paid_amount,
    paid_at: statement.paid_at,
    quote_data: { ...data, isSalesStatement: isSales && Boolean(needsFlag) },
  };
  const given = withNewParty(saved, job.client_name?.trim() ?? '', saved.client_name ?? '');
  return isSales ? withStatusColor(given, true) : given;
}

/** What the books write into a statement's memo. The user's own notes stand beside it. */
const WRITTEN_TEXT = /^\[[^\]\n]+\] .+ \/ 합계 -?[\d,]+원/m;

/** Whether the books have written the statement's title: all of its goods are in it, or the first. */
function hasWrittenTitle(event: CalendarEvent): boolean {
  const [isSales, party] = [isSalesStatementEvent(event), event.client_name ?? ''];
  const { items, projectMemo } = getLedgerData(event);
  const titles = [items, items.slice(0, 1)].map((named) =>
    documentTitle(isSales, party, summaryOf(named, isSales), projectMemo ?? ''),
  );
  return titles.includes(event.title);
}

/**
 * What a statement was given on the calendar: its own words, an hour, a star, alerts, what the sale has cost, and
 * whether it is still to be delivered.
 */
function withCalendarFields(document: CalendarEvent, edited: CalendarEvent): CalendarEvent {
  const isSales = isSalesStatementEvent(document);
  if (isSalesStatementEvent(edited) !== isSales || marksVoucher(getLedgerData(edited), isSales))
    return document;
  const [former, party] = [edited.client_name?.trim() ?? '', document.client_name ?? ''];
  // Only in the user's own words: what the form says anew may name the former party, such as the site of a purchase.
  const { title, description } = withNewParty(edited, former, party);
  const { category, all_day, is_done, is_starred, expense_amount } = edited;
  const { alert_minutes_before, email_alert_enabled, pc_alert_enabled } = edited;
  return {
    ...withNewParty(document, former, party),
    ...{ category, all_day, is_done, is_starred },
    ...{ alert_minutes_before, email_alert_enabled, pc_alert_enabled },
    title: hasWrittenTitle(edited) ? document.title : title,
    description: description
      ? description.replace(WRITTEN_TEXT, () => document.description!)
      : document.description,
    ...(isSales && { expense_amount }),
  };
}

/** As a statement, an opening balance would count as turnover and be offered for a tax invoice. */
function asOpeningBalance(opening: CalendarEvent, statement: CalendarEvent): CalendarEvent {
  const { sourceRecord, totalAmount: before } = getLedgerData(opening);
  const { isPurchaseStatement, totalAmount } = getLedgerData(statement);
  return withLedgerData(statement, {
    voucherType: 'opening_balance',
    isPurchaseOpening: isPurchaseStatement,
    isOldCredit: Number(totalAmount) < 0 || undefined,
    // The form shows no total for a credit brought in.
    sourceRecord: { ...sourceRecord, balanceChange: totalAmount || (sourceRecord?.balanceChange ?? before) },
  });
}

/** The event for a completed form, not yet settled. What the form doesn't show is kept from the edited event. */
export function buildDocument(form: VoucherForm, edited?: CalendarEvent): CalendarEvent {
  const document = ledgerDocument(form, edited);
  if (isSettlement(form.direction)) return document;
  if (edited && isOpeningBalance(edited))
    return asOpeningBalance(edited, withCalendarFields(document, edited));
  const isBooksOwn = !edited || isLedgerDocument(edited);
  const names = getLedgerData(document).items.map(({ name }) => name);
  if (isBooksOwn && mayBeOpening(form) && areCarriedOver(names)) return asOpeningBalance(document, document);
  if (!edited) return document;
  if (isBooksOwn) return withCalendarFields(document, edited);
  // The form shows a row for the work, and a deposit that is given back makes no quote of it.
  const { items } = getLedgerData(edited);
  return asJob(edited, form.refund ? withLedgerData(document, { items }) : document);
}
