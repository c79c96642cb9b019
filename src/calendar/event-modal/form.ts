/** What the event modal edits, and how it is filled from a stored event. */

import { pricedByRows, withAddedRows } from '../../books/documents/added-rows';
import { detailsOfEvent, type PartyDetails } from '../../books/party/client-record';
import { getQuoteSupplierConfig } from '../../books/profile';
import { eventVatMode, vatModeOrDefault } from '../../books/quotes/event-quote';
import { ownQuoteNumber } from '../../books/quotes/numbers';
import { toEditableItems } from '../../books/quotes/rows';
import { readable } from '../../books/readable';
import { isOffer } from '../../books/rules/classify';
import { findLedgerRow } from '../../books/rules/ledger/ledgers';
import type { Appointment } from '../../books/titles/appointment';
import { getWorkItems } from '../../books/work-items';
import { getEventQuoteData } from '../../core/data/quote-data';
import { getEventImages } from '../../core/device/images';
import { state } from '../../core/state';
import { combineItems, combineTexts } from '../../core/sync/merge/combine';
import type {
  CalendarEvent,
  QuoteAttachment,
  QuoteData,
  QuoteItem,
  Subtask,
  VatMode,
} from '../../core/types';
import { safeColor } from '../../core/values/colors';
import { type LedgerFields, statusByAmounts } from './ledger-line';

export const ALERT_MINUTES = [10, 30, 60, 1440] as const;

export interface EventForm extends LedgerFields, PartyDetails {
  /** Empty for a new event. */
  id: string;
  scope: string;
  category: string;
  color: string;
  title: string;
  /** What the title told besides this job. */
  nextTitle: string;
  description: string;
  isStarred: boolean;
  showDday: boolean;
  isDone: boolean;

  startDate: string;
  endDate: string;
  startTime: string;
  endTime: string;
  allDay: boolean;
  /** What was taken over from a text as a whole. Its end wasn't typed, so it follows the start. */
  takenSchedule?: Partial<Schedule> | undefined;
  recurrence: string;
  recurrenceUntil: string;
  recurrenceDays: number[];
  excludedDates: string[];
  attendees: string[];
  alertMinutes: number[];
  emailAlert: boolean;
  pcAlert: boolean;

  client: string;
  /** Whom the title named in place of the client when the job was saved, until the user says who is right. */
  otherClient: string;
  /** The sum in the title isn't this job's, as the user has said. */
  isMoneyElsewhere: boolean;
  workFolder: string;
  /** Which expiry dates of the installed sign are tracked; empty for none. */
  permitAsTrack: string;

  subtasks: Subtask[];
  /** The step that is being typed. */
  newSubtask: string;
  images: string[];

  quoteItems: QuoteItem[];
  /** Lines of a pasted table that no row was made of. */
  leftOut: readonly QuoteItem[];
  quoteFiles: QuoteAttachment[];
  quoteMemo: string;
  /** The work is given for free. */
  isFree: boolean;
  /** Under which the quote went out; empty for one that didn't. */
  quoteNo: string;
  vatMode: VatMode;
  /** The user chose the VAT mode by hand, so no automatic choice replaces it. */
  userManualVat: boolean;
  vatModeBeforeTick?: VatMode | undefined;
  /** VAT on top was chosen before there was an amount: what is typed next, to which the VAT is still to come. */
  untaxedAmount?: number | undefined;
  theme: string;
  taxInvoiceStatus: string;
  paymentMethod: string;
  /** Fields that another feature has prepared for the quote data of the next save. */
  extraQuoteData: Partial<QuoteData> | null;

  createsPipeline: boolean;
}

/** Every list is a copy: nothing reaches the event before it is saved. */
export function formOf(event: CalendarEvent): EventForm {
  const { title, description, subtasks } = readable(event);
  const quote = getEventQuoteData(event);
  const usualMode = vatModeOrDefault();
  const vatMode = event.id ? eventVatMode(event) : usualMode;
  const money: LedgerFields = {
    amount: Number(event.amount) || 0,
    paidAmount: findLedgerRow(event.id)?.receivedAmount ?? (Number(event.paid_amount) || 0),
    expenseAmount: Number(event.expense_amount) || 0,
    paymentStatus: isOffer(event) ? 'offer' : event.payment_status || 'none',
  };
  return {
    id: event.id,
    scope: event.scope === 'shared' ? 'shared' : 'personal',
    category: event.category || '업무',
    color: safeColor(event.color),
    title: title ?? '',
    nextTitle: '',
    description: description ?? '',
    isStarred: Boolean(event.is_starred),
    showDday: Boolean(event.show_dday),
    isDone: Boolean(event.is_done),
    startDate: event.start_date ?? '',
    endDate: event.end_date || event.start_date || '',
    startTime: event.start_time || '09:00',
    endTime: event.end_time || '10:00',
    allDay: Boolean(event.all_day),
    recurrence: event.recurrence_type || 'none',
    recurrenceUntil: event.recurrence_until ?? '',
    recurrenceDays: event.recurrence_days?.map(Number) ?? [],
    excludedDates: [...(event.excluded_dates ?? [])],
    attendees: [...(event.attendees ?? [])],
    alertMinutes: event.alert_minutes_before?.length ? event.alert_minutes_before.map(Number) : [30],
    emailAlert: event.email_alert_enabled !== false,
    pcAlert: event.pc_alert_enabled !== false,
    client: event.client_name ?? '',
    otherClient: quote.otherClient ?? '',
    isMoneyElsewhere: Boolean(quote.isMoneyElsewhere),
    ...detailsOfEvent(event),
    workFolder: event.work_folder ?? '',
    permitAsTrack: quote.permitAsTrack ?? '',
    subtasks: subtasks?.map((step) => ({ ...step })) ?? [],
    newSubtask: '',
    images: [...getEventImages(event)],
    quoteItems: toEditableItems(quote.items, vatMode),
    leftOut: [],
    quoteFiles: quote.files.map((file) => ({ ...file })),
    quoteMemo: quote.memo,
    isFree: Boolean(quote.isFree),
    quoteNo: ownQuoteNumber(event),
    vatMode,
    userManualVat: false,
    // A tick that is taken back days later leaves a job like those that never had one, not one free of tax.
    vatModeBeforeTick: vatMode === 'exclusive' && usualMode !== 'exclusive' ? usualMode : undefined,
    theme: quote.theme || getQuoteSupplierConfig().defaultTheme || 'orange',
    ...money,
    paymentStatus: statusByAmounts(money),
    taxInvoiceStatus: event.tax_invoice_status || 'none',
    paymentMethod: event.payment_method ?? '',
    extraQuoteData: null,
    createsPipeline: false,
  };
}

export function newForm(date: string): EventForm {
  const [first] = getWorkItems();
  return formOf({
    id: '',
    title: '',
    scope: 'shared',
    category: first?.name,
    color: first?.color,
    start_date: date,
    attendees: state.currentUser ? [state.currentUser.id] : [],
  });
}

/** Compares without serialising: photos and attachments are megabytes of text. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (!a || !b || typeof a !== 'object' || typeof b !== 'object') return false;
  const entries = Object.entries(a);
  return (
    entries.length === Object.keys(b).length &&
    entries.every(([key, value]) => isSameValue(value, (b as Record<string, unknown>)[key]))
  );
}

const NOTES = ['description', 'quoteMemo'] as const;
const LISTS = ['subtasks', 'images', 'quoteFiles', 'attendees', 'excludedDates'] as const;

const quoteOf = ({ quoteItems, amount, vatMode }: EventForm) => ({ items: quoteItems, amount, vatMode });

/**
 * A colleague may have changed the event, or paid it, while the modal was open. Only what was edited here
 * replaces their version, and their photos, files, ticks, quote rows and lines of the notes stay.
 */
export function mergeForms(opened: EventForm, edited: EventForm, stored: EventForm): EventForm {
  const differs = (form: EventForm, field: keyof EventForm) => !isSameValue(form[field], opened[field]);
  const fields = (Object.keys(edited) as (keyof EventForm)[]).filter((field) => differs(edited, field));
  // Half of one date range and half of another is none.
  if (fields.includes('startDate') || fields.includes('endDate')) fields.push('startDate', 'endDate');
  const merged: EventForm = {
    ...stored,
    ...Object.fromEntries(fields.map((field) => [field, edited[field]])),
  };
  for (const list of LISTS.filter((list) => differs(edited, list) && differs(stored, list))) {
    Object.assign(merged, { [list]: combineItems<unknown>(opened[list], edited[list], stored[list]) });
  }
  for (const note of NOTES.filter((note) => differs(edited, note) && differs(stored, note)))
    merged[note] = combineTexts(opened[note], edited[note], stored[note]);
  const [before, own, theirs] = [opened, edited, stored].map(quoteOf);
  if (differs(edited, 'quoteItems') && differs(stored, 'quoteItems'))
    merged.quoteItems = [...withAddedRows(before!, own!, theirs!).items];
  // The rows of one with the amount of the other would be a price that nobody has named.
  const areOfRows = [own!, theirs!].every((quote) => pricedByRows(quote).amount === quote.amount);
  if (areOfRows) merged.amount = pricedByRows(quoteOf(merged)).amount;
  // Their payment in full is only a part of a price that was raised here.
  return { ...merged, paymentStatus: statusByAmounts(merged) };
}

export const SCHEDULE = ['startDate', 'endDate', 'startTime', 'endTime', 'allDay'] as const;
export type Schedule = Pick<EventForm, (typeof SCHEDULE)[number]>;

/** The fields of the form for a day and time that a text names. */
export const taken = (schedule: Partial<Schedule>): Partial<EventForm> => ({
  ...schedule,
  takenSchedule: schedule,
});

/** The form's day and time with those that a text names. */
export function scheduleOf({ day, time }: Appointment, form: EventForm): Schedule {
  return {
    startDate: day?.from ?? form.startDate,
    endDate: day?.to ?? form.endDate,
    allDay: time ? false : form.allDay,
    startTime: time?.from ?? form.startTime,
    endTime: time?.to ?? form.endTime,
  };
}
