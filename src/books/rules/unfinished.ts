/**
 * What becomes of a job that nobody has marked as done on its day. Its work goes on today; what was billed, paid or spent
 * on it stays on its day.
 */
import type { CalendarEvent } from '../../core/types';
import { daysBetween } from '../../core/values/dates';
import { datesFrom } from '../recurrence';
import { isBookEntry, isOffer } from './classify';
import { bookedSums } from './ledger/booked-months';
import { provesPayment } from './settlement/payment';
import { isMarkedPaid } from './settlement/replaced-payment';

const NO_WORK = ['휴가', '회의'];
const isInvoiced = ({ tax_invoice_status: proof }: CalendarEvent) =>
  proof === 'issued' || provesPayment(proof);

/** Paid in full or billed, or nothing that could be done later: nobody has to do it any more. */
export const isSettledWork = (event: CalendarEvent): boolean =>
  // Whether a quote is billed is asked one by one.
  !isOffer(event) &&
  (isInvoiced(event) ||
    event.payment_status === 'billed' ||
    isMarkedPaid(event) ||
    NO_WORK.some((name) => event.category === name || event.title.startsWith(`[${name}]`)));

const LONG_JOB_DAYS = 7;
/** It has been worked on, so it goes on instead of beginning anew. */
const isLongJob = ({ start_date, end_date }: CalendarEvent) =>
  daysBetween(start_date, end_date || start_date) + 1 >= LONG_JOB_DAYS;

/** The event takes place until this day as well, also if the day was excluded. */
export const extendedTo = ({ excluded_dates }: CalendarEvent, day: string): Partial<CalendarEvent> => ({
  end_date: day,
  ...(excluded_dates?.includes(day) && { excluded_dates: excluded_dates.filter((date) => date !== day) }),
});

/** The dates of a past job that is done on this day. */
export const carriedTo = (event: CalendarEvent, day: string): Partial<CalendarEvent> =>
  isLongJob(event) || isInvoiced(event) || isBookEntry(event) || bookedSums(event).length
    ? extendedTo(event, day)
    : datesFrom(event, day);
