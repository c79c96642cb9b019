/** A giro bill is an event on its due date with the payment status "giro". No ledger figure counts it. */
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { eventsWhere, perEvent } from '../../core/data/event-views';
import { newEvent } from '../../core/data/new-event';
import { getEventQuoteData } from '../../core/data/quote-data';
import { getEventImages } from '../../core/device/images';
import type { CalendarEvent, QuoteData } from '../../core/types';
import { daysBetween, today } from '../../core/values/dates';
import { sumOf, toWon } from '../rules/amounts';
import { isGiroBillEvent } from '../rules/classify';
import {
  GIRO_CATEGORY_META,
  type GiroCategory,
  type GiroCategoryMeta,
  toGiroCategory,
} from './giro-categories';

/** What a notice says, as the event's quote data stores it. */
export interface GiroFields {
  giroCategory: GiroCategory;
  issuerName: string;
  issueDate: string;
  dueDate: string;
  /** Payable by the due date. */
  totalAmount: number;
  /** Payable after it; 0 when unknown. */
  afterDueAmount: number;
  electronicPayNo: string;
  virtualAccount: string;
  vehicleNo: string;
  projectMemo: string;
  showOnCalendar: boolean;
  /** The earlier bill whose sum its paper asks for again; `totalAmount` is without that. */
  carriedBill?: string;
}

interface Urgency {
  /** Days until the due date, negative when it is past; null without a valid due date. */
  ddayDiff: number | null;
  ddayLabel: string;
  /** A paid bill is neither. */
  isOverdue: boolean;
  isDueSoon: boolean;
}

export interface GiroBillDetails extends GiroFields, Urgency {
  id: string;
  catMeta: GiroCategoryMeta;
  surchargeDiff: number;
  isPaid: boolean;
  paidAt: string;
  images: readonly string[];
  rawEvent: CalendarEvent;
}

const DUE_SOON_DAYS = 5;

const text = (value: unknown) => String(value ?? '').trim();

export const isDayText = (value: string) => /^\d{4}-\d{2}-\d{2}$/.test(value);

function ddayLabelOf(days: number): string {
  if (days < 0) return `🔥 기한경과 D+${-days}`;
  if (days === 0) return '🚨 오늘 마감 (D-Day)';
  return days <= DUE_SOON_DAYS ? `⏰ 마감임박 D-${days}` : `📅 납기 D-${days}`;
}

function urgencyOf(dueDate: string, isPaid: boolean): Urgency {
  if (!isDayText(dueDate)) return { ddayDiff: null, ddayLabel: '', isOverdue: false, isDueSoon: false };
  const days = daysBetween(today(), dueDate);
  return {
    ddayDiff: days,
    ddayLabel: isPaid ? '✅ 납부완료' : ddayLabelOf(days),
    isOverdue: !isPaid && days < 0,
    isDueSoon: !isPaid && days >= 0 && days <= DUE_SOON_DAYS,
  };
}

/** Enough to pick and sort many bills. */
export function billFacts(event: CalendarEvent) {
  const data = getEventQuoteData(event);
  const paid = toWon(event.paid_amount);
  const totalAmount = toWon(data.totalAmount) || paid;
  return {
    dueDate: text(data.dueDate || event.start_date),
    totalAmount,
    isPaid: data.vendorPayStatus === 'paid' || (totalAmount > 0 && paid >= totalAmount),
  };
}

export const getGiroBillDetails = command('getGiroBillDetails', (event: CalendarEvent): GiroBillDetails => {
  const data = getEventQuoteData(event);
  const giroCategory = toGiroCategory(data.giroCategory);
  const { dueDate, totalAmount, isPaid } = billFacts(event);
  const afterDueAmount = toWon(data.afterDueAmount);
  return {
    id: event.id,
    issuerName: text(event.client_name) || text(data.issuerName) || '기타 청구기관',
    giroCategory,
    catMeta: GIRO_CATEGORY_META[giroCategory],
    dueDate,
    issueDate: text(data.issueDate || event.start_date),
    totalAmount,
    afterDueAmount,
    surchargeDiff: Math.max(0, afterDueAmount - totalAmount),
    isPaid,
    paidAt: event.paid_at ?? '',
    electronicPayNo: text(data.electronicPayNo),
    virtualAccount: text(data.virtualAccount) || text(data.bankAccount),
    vehicleNo: text(data.vehicleNo),
    projectMemo: text(data.projectMemo),
    showOnCalendar: data.showOnCalendar !== false,
    carriedBill: text(data['carriedBill']),
    ...urgencyOf(dueDate, isPaid),
    /** Read anew: an upload replaces a picture by its address without a new version of the row. */
    get images() {
      return getEventImages(event);
    },
    rawEvent: event,
  };
});

const giroEvents = eventsWhere(isGiroBillEvent);

/** Reads each bill once a day: the D-days move at midnight. */
const readerOfDay = derived([], () => perEvent(getGiroBillDetails), today);

/** In the order of the events. */
export const _getCachedGiroBills = command(
  '_getCachedGiroBills',
  derived([giroEvents, readerOfDay], (): readonly GiroBillDetails[] => giroEvents().map(readerOfDay())),
);

export const isUrgent = (bill: GiroBillDetails) => bill.isOverdue || bill.isDueSoon;

export const totalOf = (bills: readonly GiroBillDetails[]) => sumOf(bills, (bill) => bill.totalAmount);

/** What its paper asks for again: the bill before, and what that one carries. */
function carriedBy({ carriedBill, dueDate }: GiroBillDetails): GiroBillDetails[] {
  const earlier = _getCachedGiroBills().find((bill) => bill.id === carriedBill && bill.dueDate < dueDate);
  return earlier ? [earlier, ...carriedBy(earlier)] : [];
}

/** Whoever pays a bill pays these, too. */
export const paidAlong = (bill: GiroBillDetails) => carriedBy(bill).filter(({ isPaid }) => !isPaid);

export const sumToPay = (bill: GiroBillDetails) => totalOf([bill, ...paidAlong(bill)]);

/** What its paper says. */
export const printedSum = (bill: GiroBillDetails) => totalOf([bill, ...carriedBy(bill)]);

/** The bills that wait for just this sum, the oldest first. */
export const openBillsOf = (sum: number): GiroBillDetails[] =>
  _getCachedGiroBills()
    .filter((bill) => {
      const along = totalOf(paidAlong(bill));
      return !bill.isPaid && sum > along && [bill.totalAmount, bill.afterDueAmount].includes(sum - along);
    })
    .toSorted((a, b) => a.dueDate.localeCompare(b.dueDate));

/** The bill that this money has paid. A lunch may cost as much as a fine, but hardly 187,430. */
export const findPaidBill = (sum: number, isNamed: (bill: GiroBillDetails) => boolean) =>
  openBillsOf(sum).find((bill) => sum % 1000 !== 0 || isNamed(bill));

/** The change of some giro fields; all others stay, also where they were stored as text. */
export const giroPatch = (event: CalendarEvent, fields: Partial<QuoteData>): Partial<CalendarEvent> => ({
  quote_data: { ...getEventQuoteData(event), ...fields },
});

export function paidPatch(event: CalendarEvent, isPaid: boolean, day = today()): Partial<CalendarEvent> {
  // Some bills have their amount only in `paid_amount`, which unpaying clears.
  const { totalAmount } = getGiroBillDetails(event);
  return {
    ...giroPatch(event, { isGiroBill: true, totalAmount, vendorPayStatus: isPaid ? 'paid' : 'unpaid' }),
    payment_status: 'giro',
    paid_amount: isPaid ? totalAmount : 0,
    paid_at: isPaid ? day : '',
    is_done: isPaid,
    color: isPaid ? '#10b981' : '#8b5cf6',
  };
}

/** For an event that was changed in the calendar: a bill's due date, issuer and paid state follow from its day, client and tick. */
export function withBillInStep(edited: CalendarEvent, stored: CalendarEvent): CalendarEvent {
  if (!isGiroBillEvent(stored)) return edited;
  const isMoved = edited.start_date !== stored.start_date;
  const fields = {
    ...(isMoved && { dueDate: edited.start_date }),
    ...(edited.client_name && { issuerName: edited.client_name }),
  };
  const bill = { ...edited, ...giroPatch(edited, fields) };
  // The memo that came with the bill names its due date too.
  if (isMoved) {
    const { dueDate } = billFacts(stored);
    for (const label of ['납기', '납부기한'])
      bill.description = bill.description?.replace(`${label}: ${dueDate}`, `${label}: ${edited.start_date}`);
  }
  const isDone = Boolean(edited.is_done);
  return isDone === Boolean(stored.is_done) ? bill : { ...bill, ...paidPatch(bill, isDone) };
}

export function newGiroBill(fields: GiroFields, isPaid: boolean, description: string): CalendarEvent {
  const { giroCategory, issuerName, vehicleNo, projectMemo } = fields;
  const event = newEvent({
    title: [
      `[지로·${GIRO_CATEGORY_META[giroCategory].shortLabel}] ${issuerName}`,
      vehicleNo && ` (${vehicleNo})`,
      projectMemo && ` · ${projectMemo}`,
    ].join(''),
    description,
    category: '기타',
    start_date: fields.dueDate,
    alert_minutes_before: [1440, 60],
    pc_alert_enabled: !isPaid,
    is_starred: !isPaid,
    show_dday: !isPaid,
    client_name: issuerName,
    contact_phone: '',
    location: '',
    work_folder: '',
    image_data: '',
    amount: 0,
    expense_amount: 0,
    tax_invoice_status: 'none',
    payment_method: '계좌이체',
    vat_included: false,
    subtasks: [],
    quote_data: { items: [], files: [], memo: '', ...fields },
  });
  return { ...event, ...paidPatch(event, isPaid) };
}
