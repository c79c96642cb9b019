/**
 * What becomes of a job that nobody has marked as done on its day. Its work goes on today; what was billed, paid or spent
 * on it stays on its day.
 */
import type { CalendarEvent } from '../../core/types';
import { addDays, daysBetween, today } from '../../core/values/dates';
import { datesFrom, isRecurring, lastDayOfWork, lastOwnDay, pausesIn } from '../recurrence';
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
const isLongJob = (event: CalendarEvent) =>
  daysBetween(event.start_date, lastDayOfWork(event)) + 1 - pausesIn(event).length >= LONG_JOB_DAYS;

const earlierOf = (...days: string[]) => days.sort()[0]!;
const laterOf = (...days: string[]) => days.sort().at(-1)!;

/**
 * The event stays on the day of its money and on those that are over, and goes on from `first` to `last`. Nobody works on
 * it between them.
 */
export function continuedOn(event: CalendarEvent, first: string, last = first): Partial<CalendarEvent> {
  // A short job that was carried over before isn't done a second time on the day that it has left.
  const planned = isLongJob(event) ? lastDayOfWork(event) : lastOwnDay(event);
  // What was planned for days to come is put off with it.
  const worked = earlierOf(planned, laterOf(event.start_date, today()));
  const between = Array.from({ length: Math.max(0, daysBetween(worked, first) - 1) }, (_, at) =>
    addDays(worked, at + 1),
  );
  return {
    end_date: laterOf(worked, last),
    excluded_dates: [...pausesIn(event).filter((day) => day < worked), ...between],
  };
}

/**
 * Work that was carried over, moved from one of the days on which it goes on: those before its last pause stay, and the
 * money there. Nothing when it has none, or is moved from a day before.
 */
export function continuedFrom(
  event: CalendarEvent,
  from: string,
  date: string,
): Partial<CalendarEvent> | undefined {
  const pauses = isRecurring(event) ? [] : pausesIn(event).filter((day) => day < from);
  if (!pauses.length) return undefined;
  // Before its first day it goes on from nothing: all of it begins there.
  if (date < event.start_date) return datesFrom(event, date);
  const begun = addDays(pauses.at(-1)!, 1);
  const resumed = isLongJob(event) ? laterOf(begun, earlierOf(from, today())) : begun;
  let stopped = addDays(resumed, -1);
  while (pauses.includes(stopped)) stopped = addDays(stopped, -1);
  const shift = daysBetween(from, date);
  return continuedOn(
    { ...event, end_date: stopped },
    addDays(resumed, shift),
    addDays(lastDayOfWork(event), shift),
  );
}

/**
 * Long work that is under way, when it is put off: what was done until yesterday stays, and the rest begins on that day.
 * Nothing for other work, which begins anew.
 */
export function restPutOff(event: CalendarEvent, date: string): Partial<CalendarEvent> | undefined {
  const day = today();
  const last = lastDayOfWork(event);
  const isUnderWay = event.start_date < day && day <= last && !pausesIn(event).length;
  if (isRecurring(event) || !isUnderWay || date <= day || !isLongJob(event)) return undefined;
  return continuedOn({ ...event, end_date: addDays(day, -1) }, date, addDays(last, daysBetween(day, date)));
}

/** The day that is meant when the work is put off once more. */
export const presentDay = (event: CalendarEvent): string =>
  !isRecurring(event) && pausesIn(event).length ? resumedOn(event) : event.start_date;

/** The first day on which work goes on that was carried over. */
export const resumedOn = (event: CalendarEvent): string => {
  const pause = pausesIn(event).at(-1);
  return pause ? addDays(pause, 1) : lastDayOfWork(event);
};

/** "2027-01-10 ~ 2027-01-19" */
export const resumedDays = (event: CalendarEvent): string =>
  [...new Set([resumedOn(event), lastDayOfWork(event)])].join(' ~ ');

/** The dates of a past job that is done on this day. */
export const carriedTo = (event: CalendarEvent, day: string): Partial<CalendarEvent> =>
  isLongJob(event) || isInvoiced(event) || isBookEntry(event) || bookedSums(event).length
    ? continuedOn(event, day)
    : datesFrom(event, day);
