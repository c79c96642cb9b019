/**
 * What becomes of a job that nobody has marked as done on its day. Its work goes on today; what was billed, paid or spent
 * on it stays on its day.
 */
import type { CalendarEvent } from '../../core/types';
import { addDays, daysBetween } from '../../core/values/dates';
import { datesFrom, lastDayOfWork } from '../recurrence';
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
/** Its own days, before it was first carried over: from then on it takes place on some days only. */
const lastOwnDay = ({ start_date, end_date, excluded_dates = [] }: CalendarEvent) => {
  const firstGap = excluded_dates.filter((day) => day > start_date).sort()[0];
  return firstGap ? addDays(firstGap, -1) : end_date || start_date;
};

/** It has been worked on, so it goes on instead of beginning anew. */
const isLongJob = (event: CalendarEvent) =>
  daysBetween(event.start_date, lastOwnDay(event)) + 1 >= LONG_JOB_DAYS;

/**
 * The event stays on its own days, with its money, and goes on from `first` to `last`. Between them nobody works on it, unless it
 * is a long job.
 */
export function continuedOn(event: CalendarEvent, first: string, last = first): Partial<CalendarEvent> {
  const { excluded_dates: excluded = [] } = event;
  if (isLongJob(event))
    return {
      end_date: last,
      ...(excluded.includes(last) && { excluded_dates: excluded.filter((date) => date !== last) }),
    };
  const ownEnd = lastOwnDay(event);
  // Carried over before, it isn't done a second time on the day that it has left.
  const from = ownEnd < lastDayOfWork(event) ? last : first;
  const gap = Array.from({ length: Math.max(0, daysBetween(ownEnd, from) - 1) }, (_, at) =>
    addDays(ownEnd, at + 1),
  );
  return { end_date: last, excluded_dates: gap };
}

/** The dates of a past job that is done on this day. */
export const carriedTo = (event: CalendarEvent, day: string): Partial<CalendarEvent> =>
  isLongJob(event) || isInvoiced(event) || isBookEntry(event) || bookedSums(event).length
    ? continuedOn(event, day)
    : datesFrom(event, day);
