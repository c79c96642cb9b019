/** Books what a sentence ordered, and takes it back. The rules of money are the books' own. */

import { usualVatMode } from '../../books/documents/carry-over';
import { isAdvance, isSettlement } from '../../books/documents/directions';
import { type BookedEntry, bookEntry, dayBooked, documentOf, type LedgerEntry } from '../../books/entries';
import { vatModeOfWhole } from '../../books/party/master';
import { splitSpec } from '../../books/quotes/spec-unit';
import { applyVatMode } from '../../books/rules/amounts';
import { getLedgerData } from '../../books/rules/classify';
import type { EventChange } from '../../books/rules/ledger/booked-months';
import { computePartyCurrentUnpaid, findLedgerEvent, findLedgerRow } from '../../books/rules/ledger/ledgers';
import { sameSaleOf } from '../../books/rules/repeats';
import { deleteWithSettlement } from '../../books/rules/settlement/booking';
import { command } from '../../core/command';
import { changeRows, commitRows } from '../../core/data/rows';
import { noteOnWaiting } from '../../core/outcome';
import type { CalendarEvent, VatMode } from '../../core/types';
import { formatAmount } from '../../core/values/money';
import { methodNotByBank } from '../../korean/money/payment-methods';
import { conversation, rememberContext } from '../conversation';
import type { AiLedgerSpec } from '../types';
import { normalizeAiLedgerSpec } from './entry';
import { getKnownVendorList, keepAnsweredNames } from './parties';
import { canAccessFinanceForAi } from './rights';

export interface AiLedgerEntryResult {
  ok: true;
  entry: AiLedgerSpec;
  ev: CalendarEvent;
  entryType: AiLedgerSpec['entryType'];
  isSales: boolean;
  /** A collection, a payment or an advance. */
  isPureSettle: boolean;
  /** The registered spelling. */
  vendorName: string;
  date: string;
  itemName: string;
  qty: number;
  supplyAmount: number;
  vatAmount: number;
  totalAmount: number;
  /** What moved, of an entry that is money alone. */
  settleAmt: number;
  isPaid: boolean;
  showOnCalendar: boolean;
  ledgerBook: string;
  /** How much of the party's credit paid this sale or purchase. */
  autoCreditAppliedAmt: number;
  /** On this side of the ledger. Negative is credit. */
  beforeBalance: number;
  afterBalance: number;
  /** For the end of the message, while only this device has the entry. */
  waits: string;
}
export interface Failure {
  ok: false;
  error: string;
}

export const NO_RIGHT =
  '🔒 대표/관리자 권한이 필요한 거래내역(장부) 기장 기능입니다. 쓰거나 받은 돈은 대표님께 메시지로 알려 주세요.';

/** The change stands in memory, and the store tries on: doing it again would do it twice. */
export const NOT_SAVED_YET =
  '화면에는 반영되었지만 이 기기에 아직 저장되지 않았습니다. 저장 공간을 확인해 주세요. 다시 입력하지 않으셔도 됩니다.';

/** The party's own mode counts where none was named, but what is bought costs what was said. */
function vatModeOf({ vatMode, vendorName, entryType, itemName }: AiLedgerSpec): VatMode {
  if (vatMode === 'inclusive') return vatModeOfWhole(vendorName);
  if (vatMode !== 'auto') return vatMode;
  const usual = usualVatMode(vendorName, entryType === 'sales', [itemName]);
  return entryType === 'purchase' && usual === 'exclusive' ? 'inclusive' : usual;
}

/** What a sale or purchase comes to, where the VAT goes on top. */
export const totalOf = (entry: AiLedgerSpec) => applyVatMode(entry.amount, vatModeOf(entry)).total;

/** The day on which the books hold it already, or the calendar a job of that price. */
export function dayInBooks(entry: AiLedgerSpec): string | undefined {
  // The bank shows more payments of that sum than are noted.
  if (entry.isProven) return undefined;
  const { entryType, vendorName, date, amount, editedId } = entry;
  const sum = isSettlement(entryType) ? amount : totalOf(entry);
  const isNewSale = entryType === 'sales' && !editedId;
  const isPaid = entry.paymentStatus === 'paid';
  const job = isNewSale ? sameSaleOf({ party: vendorName, amount: sum, date, isPaid }) : undefined;
  return dayBooked(entryType, vendorName, date, sum, editedId) ?? job?.date;
}

/** Whether a booked entry still stands as it was said. What somebody has changed in the ledger since isn't written over. */
export function isAsBooked(id: string, entry: AiLedgerSpec): boolean {
  const { start_date, client_name, amount, expense_amount, paid_amount } = findLedgerEvent(id) ?? {};
  const [sum, said] = isSettlement(entry.entryType)
    ? [paid_amount, entry.amount]
    : [amount || expense_amount, totalOf(entry)];
  return start_date === entry.date && client_name === entry.vendorName && sum === said;
}

export const checkEntry = (request: unknown) =>
  normalizeAiLedgerSpec(request, {
    parties: getKnownVendorList(),
    lastVendor: conversation.get().lastContext.lastVendor,
  });

function descriptionOf({ entryType, itemName }: AiLedgerSpec, document: CalendarEvent): string {
  const { description = '', client_name, amount, expense_amount } = document;
  if (isSettlement(entryType)) return description.replace('[', '[AI비서 ');
  const kind = entryType === 'sales' ? '출고·매출전표' : '매입 거래명세표';
  const total = formatAmount(amount || expense_amount || 0);
  return `[AI비서 ${kind} 기장] ${client_name} / ${itemName} / 합계 ${total}원`;
}

/** On paper the price of one times their number is the sum, or the lot is one line. */
function countedIn({ amount, spec, qty }: AiLedgerSpec) {
  if (amount % qty === 0) return { spec, qty };
  const { size, unit } = splitSpec(spec);
  return { spec: [size, `${qty}${unit || '개'}`].filter(Boolean).join(' · '), qty: 1 };
}

function asLedgerEntry(entry: AiLedgerSpec, isEdited: boolean): LedgerEntry {
  const { entryType, itemName, memo, paymentMethod } = entry;
  const isPayment = isSettlement(entryType);
  const method = entry.paymentStatus === 'unpaid' ? undefined : methodNotByBank(paymentMethod);
  const note = entryType === 'sales' ? '출고매출(AI)' : '매입(AI)';
  return {
    direction: entryType,
    party: entry.vendorName,
    date: entry.date,
    amount: entry.amount,
    ...(entry.vatMode === 'inclusive' && entry.printed && { printed: entry.printed }),
    vatMode: vatModeOf(entry),
    memo: isPayment ? memo || itemName : memo,
    payStatus: entry.paid ? 'partial' : entry.paymentStatus,
    ...(entry.paid && { paid: entry.paid }),
    ...(method && { payMethod: method }),
    showOnCalendar: entry.showOnCalendar,
    items: isPayment ? [] : [{ name: itemName, ...countedIn(entry), note }],
    columns: (document) => ({
      description: descriptionOf(entry, document),
      payment_method: paymentMethod,
      // The card slip is the proof: with an invoice besides, the VAT would count twice.
      tax_invoice_status: !isPayment && method === '카드' ? 'card' : 'none',
      alert_minutes_before: [],
    }),
    data: {
      createdByAi: true,
      paymentMethod,
      ...(entry.hasPaper && { hasPaper: true }),
      ...((entry.isProven || (entry.hasPaper && entry.paymentStatus === 'paid')) && {
        provenDays: [entry.date],
      }),
    },
    auditTag: isEdited ? '[AI거래내역 수정]' : '[AI거래내역]',
  };
}

/** What correcting a booked entry changes; nothing for a new one. */
export function correctionBy(entry: AiLedgerSpec): EventChange[] {
  const before = entry.editedId ? findLedgerEvent(entry.editedId) : undefined;
  return before ? [{ before, after: documentOf(asLedgerEntry(entry, true), before) }] : [];
}

function resultOf(entry: AiLedgerSpec, booked: BookedEntry, waits: string): AiLedgerEntryResult {
  const { event, party, isSales, amounts, creditUsed, balanceBefore, balanceAfter } = booked;
  const { entryType, date, itemName, qty, amount, paymentStatus, showOnCalendar } = entry;
  const isPureSettle = isSettlement(entryType);
  return {
    ...{ ok: true, entry: { ...entry, vendorName: party }, ev: event, waits },
    ...{ entryType, isSales, isPureSettle, vendorName: party, date, itemName, qty, showOnCalendar },
    ...{ supplyAmount: amounts.supply, vatAmount: amounts.vat },
    ...(isPureSettle
      ? { totalAmount: amount, settleAmt: amount, isPaid: !isAdvance(entryType) }
      : { totalAmount: amounts.total, settleAmt: 0, isPaid: paymentStatus !== 'unpaid' && !entry.paid }),
    ledgerBook: getLedgerData(event).ledgerBook ?? '',
    ...{ autoCreditAppliedAmt: creditUsed, beforeBalance: balanceBefore, afterBalance: balanceAfter },
  };
}

/** Answers once the entry is saved, on the device at least. */
export const createErpLedgerEntryFromAi = command(
  'createErpLedgerEntryFromAi',
  async (request: unknown): Promise<AiLedgerEntryResult | Failure> => {
    if (!canAccessFinanceForAi()) return { ok: false, error: NO_RIGHT };
    const entry = checkEntry(request);
    if (!entry || entry.problem === 'party') return { ok: false, error: '거래처명을 확인할 수 없습니다.' };
    if (entry.problem) return { ok: false, error: '금액이 0원보다 커야 합니다.' };
    const edited = entry.editedId ? findLedgerEvent(entry.editedId) : undefined;
    if (entry.editedId && !edited) return { ok: false, error: '고칠 거래가 그사이 삭제되었습니다.' };
    const booked = bookEntry(asLedgerEntry(entry, edited !== undefined), edited);
    if ('problem' in booked) return { ok: false, error: booked.problem };
    rememberContext({ lastVendor: booked.party, lastDate: entry.date });
    const reached = await booked.outcome;
    if (reached === 'failed') return { ok: false, error: NOT_SAVED_YET };
    await keepAnsweredNames(booked.party);
    return resultOf(entry, booked, noteOnWaiting(reached));
  },
);

export interface CancelledOrder {
  ok: true;
  vendorName: string;
  isSales: boolean;
  /** What is open with the party now, never negative. */
  afterBalance: number;
}

export const deleteErpLedgerEntryFromAi = command(
  'deleteErpLedgerEntryFromAi',
  async (id: string): Promise<CancelledOrder | Failure> => {
    if (!canAccessFinanceForAi()) return { ok: false, error: NO_RIGHT };
    const event = findLedgerEvent(id);
    const row = findLedgerRow(id);
    if (!event || !row) return { ok: false, error: '이미 삭제되었거나 찾을 수 없습니다.' };
    const data = getLedgerData(event);
    const isSales = Boolean(data.isSalesStatement || data.isCollectionVoucher);
    const { vendorName } = row;
    if (
      (await commitRows(
        { cal_events: deleteWithSettlement([id]) },
        { audit: `[AI거래내역 취소] ${event.title}` },
      )) === 'failed'
    )
      return { ok: false, error: NOT_SAVED_YET };
    return { ok: true, vendorName, isSales, afterBalance: computePartyCurrentUnpaid(vendorName, isSales) };
  },
);

/** Whether the entry stands on the calendar now, if it is still there. */
export const toggleErpLedgerCalendarVisibilityFromAi = command(
  'toggleErpLedgerCalendarVisibilityFromAi',
  async (id: string): Promise<{ ok: true; showOnCalendar: boolean } | { ok: false }> => {
    const event = findLedgerEvent(id);
    if (!event || !canAccessFinanceForAi()) return { ok: false };
    const showOnCalendar = getLedgerData(event).showOnCalendar === false;
    const outcome = await changeRows('cal_events', id, (row) => ({
      quote_data: { ...getLedgerData(row), showOnCalendar },
    }));
    return outcome === 'failed' ? { ok: false } : { ok: true, showOnCalendar };
  },
);
