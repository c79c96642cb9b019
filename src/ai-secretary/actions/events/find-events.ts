/** Finds the event that a sentence means. */

import { lastDayOfWork } from '../../../books/recurrence';
import { getLedgerData, isSavedQuoteVaultEvent } from '../../../books/rules/classify';
import { soundsLikeCustomer } from '../../../books/titles/new-client';
import { state } from '../../../core/state';
import type { CalendarEvent } from '../../../core/types';
import { addDays, formatDateYMD, today } from '../../../core/values/dates';
import { searchWords, withoutSpaces } from '../../../core/values/text';
import { findAmounts } from '../../../korean/money/amounts';
import type { MayPrice, WantedEvent } from '../../intent';
import { isMoneyDocument, isOfAnother, tellableEvents, toldEvent } from '../../schedule';

const MOST = 5;
/** A shorter piece of an id would match by chance. */
const SHORTEST_ID = 8;

/** A day's entries are a list to choose from, and no best guess. */
const MOST_ENTERED = 20;

/** With its spaces and without them: 네온점검 means the 네온 점검. */
function textOf(event: CalendarEvent): string {
  const { title, client_name, description } = toldEvent(event);
  const text = `${title} ${client_name ?? ''} ${description ?? ''}`.toLowerCase();
  return `${text} ${withoutSpaces(text)}`;
}

const changedAt = (event: CalendarEvent) => event.updated_at || event.start_date;

const isShown = (event: CalendarEvent) => getLedgerData(event).showOnCalendar !== false;

/** What the user has entered on a day, here or anywhere else, the newest first. */
function enteredOn(day: string, tokens: readonly string[], isOnCalendar: boolean): CalendarEvent[] {
  const { id } = state.currentUser ?? {};
  const enteredAt = ({ created_at }: CalendarEvent) => Date.parse(created_at ?? '') || 0;
  return state.events
    .filter((event) => {
      if (formatDateYMD(new Date(enteredAt(event))) !== day || (event.owner_id && event.owner_id !== id))
        return false;
      const text = tokens.length ? textOf(event) : '';
      return tokens.every((token) => text.includes(token)) && (!isOnCalendar || isShown(event));
    })
    .sort((a, b) => enteredAt(b) - enteredAt(a));
}

const LONGEST_OPEN_DAYS = 31;
/** 하늘카페 공사 480만원이야: it may be the price of a job that stands in the calendar, and no second job. */
export function findJobToPrice(
  title: string,
  party: string,
  mayPrice: MayPrice,
  date: string,
): CalendarEvent | undefined {
  const { events, isExact } = findCalendarEventsForAiAction({ keyword: title });
  return events.find(
    (event) =>
      isExact &&
      // An appointment with somebody new has the name in its title alone.
      (event.client_name ? event.client_name === party : event.title.includes(party)) &&
      !event.is_done &&
      !isMoneyDocument(event) &&
      (mayPrice === 'any' || !event.amount) &&
      (mayPrice !== 'thatDay' || event.start_date === date) &&
      event.start_date >= addDays(today(), -LONGEST_OPEN_DAYS),
  );
}

/** As it was said, or with the VAT on top. */
const holdsSum = ({ title, amount, paid_amount, expense_amount }: CalendarEvent, sum: number) =>
  [amount, paid_amount, expense_amount].some((value) => value === sum || value === Math.round(sum * 1.1)) ||
  findAmounts(title).some(({ value }) => value === sum);

interface FoundEvents {
  /** At most five, the best first; when all are meant, every one. */
  events: CalendarEvent[];
  /** They hold every word that was said, and are no other client's. */
  isExact: boolean;
}

export function findCalendarEventsForAiAction(params: WantedEvent): FoundEvents {
  const isTellable = tellableEvents();
  // 오늘 일정 전부: a sale that was booked today and a bill aren't among them.
  const mayMean = (event: CalendarEvent) =>
    !event.is_deleted &&
    isTellable(event) &&
    !isSavedQuoteVaultEvent(event) &&
    (!params.sum || holdsSum(event, params.sum)) &&
    !(params.isAll && isMoneyDocument(event));

  const id = params.eventId?.trim() ?? '';
  const named =
    id.length >= SHORTEST_ID && state.events.find((event) => event.id.startsWith(id) && mayMean(event));
  if (named) return { events: [named], isExact: true };

  const keyword = [params.keyword, params.vendorName].map((text) => text?.trim()).find(Boolean);
  const tokens = searchWords(keyword ?? '');
  const { isLastCreated, isOnCalendar = false, isInBooks = false } = params;
  if (isLastCreated || params.enteredOn) {
    const entered = enteredOn(params.enteredOn || today(), tokens, isOnCalendar).filter(mayMean);
    if (!isLastCreated) return { events: entered.slice(0, MOST_ENTERED), isExact: true };
    if (entered[0]) return { events: [entered[0]], isExact: true };
  }

  const isInPart = ({ all_day, start_time = '' }: CalendarEvent) =>
    !params.partOfDay || (!all_day && start_time < '12:00' === (params.partOfDay === 'morning'));
  const date = params.date?.trim() ?? '';
  const endDate = params.endDate ?? date;
  const rate = (event: CalendarEvent) => {
    const text = tokens.length ? textOf(event) : '';
    const hits = tokens.filter((token) => text.includes(token)).length;
    // Who means all of a day's work doesn't mean a project that merely goes on that day.
    const lastDay = params.isAll ? event.start_date : lastDayOfWork(event);
    const isThatDay = date !== '' && lastDay >= date && event.start_date <= endDate;
    const isFound = hits > 0 || (!tokens.length && isThatDay);
    return { event, hits, isThatDay, score: isFound ? hits * 40 + (isThatDay ? 50 : date ? -20 : 0) : 0 };
  };
  const found = state.events
    .map(rate)
    .filter(
      ({ event, score }) => score > 0 && mayMean(event) && (isInBooks || isShown(event)) && isInPart(event),
    )
    .sort((a, b) => b.score - a.score || (changedAt(a.event) < changedAt(b.event) ? 1 : -1));
  // Where some hold every word that was said, those that share a single word with it aren't meant.
  const holdingAll = found.filter(({ hits }) => hits === tokens.length);
  const isOther = isOfAnother(params.vendorName);
  const own = holdingAll.filter(({ event }) => !isOther(event));
  const complete = own.length ? own : holdingAll;
  const ofThatDay = complete.filter(({ isThatDay }) => isThatDay);
  // 서광건설 공사 names a client, whose job may be called otherwise. Another client's 내부공사 isn't meant.
  const isNamed = ({ event }: { event: CalendarEvent }) => {
    const name = searchWords(event.client_name ?? '');
    return name.length > 0 && name.every((token) => tokens.includes(token));
  };
  // What was sold and paid is meant only where every word fits: 미팅 모레로 moves no statement. Nor is 하늘카페's
  // 배너 meant by 한빛상사 배너.
  // 서초빌라 실측, where only 하늘카페 has one: whoever is named has another job.
  const names = tokens.filter(soundsLikeCustomer);
  const near = found.filter(
    ({ event }) =>
      !isMoneyDocument(event) && !isOther(event) && names.every((name) => textOf(event).includes(name)),
  );
  const ofClient = near.filter(isNamed);
  const partly = near.filter(({ isThatDay }) => isThatDay);
  const ofClientThatDay = ofClient.filter(({ isThatDay }) => isThatDay);
  const best =
    [ofThatDay, complete, ofClientThatDay, ofClient, partly, near].find((events) => events.length) ?? [];
  const events = best.map(({ event }) => event);
  const isExact = own.length > 0;
  if (params.isAll)
    return { events: events.toSorted((a, b) => (a.start_date < b.start_date ? -1 : 1)), isExact };
  return { events: events.slice(0, MOST), isExact };
}
