/** What is on a day, in a week or on a party's jobs. */

import { isLedgerDocument, isPurchaseStatementEvent, isSettlementVoucher } from '../../books/rules/classify';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { isWork } from '../../books/visibility';
import { getEventImages } from '../../core/device/images';
import type { CalendarEvent } from '../../core/types';
import { attendeesOf } from '../../core/user/roles';
import { addDays, today, weekdayOf } from '../../core/values/dates';
import { groupBy } from '../../core/values/groups';
import { formatWon } from '../../core/values/money';
import { conversation, rememberContext, say } from '../conversation';
import type { IntentOf } from '../intent';
import { canAccessFinanceForAi } from '../money/rights';
import { bold, button, buttons, paragraph, toned } from '../parts';
import { monthRange, rangeOf, type ScheduleRange, weekRange } from '../ranges';
import { collectEventsForDateRange, type Hit, isMoneyDocument, isOfAnother } from '../schedule';
import type { CardRow } from '../types';
import { proposeEvent } from './events/new-event';

/**
 * Counts events and not card lines, since headings come on top. With 34 hits, the card lists 30
 * and ends with "... 외 4건".
 */
const MOST_ROWS = 30;
const WEEK = 7;

/** The words that a model may use. */
const PERIODS: Record<string, (now: string) => ScheduleRange> = {
  // Each entry takes the day it counts from, so one reading of the clock serves the whole
  // question. "today" has no entry and reaches the same day through the fallback in askedDays.
  yesterday: (now) => oneDay(addDays(now, -1), now),
  tomorrow: (now) => oneDay(addDays(now, 1), now),
  day_after_tomorrow: (now) => oneDay(addDays(now, 2), now),
  week: (now) => weekRange(now, 0),
  this_week: (now) => weekRange(now, 0),
  next_week: (now) => weekRange(now, 1),
  last_week: (now) => weekRange(now, -1),
  month: (now) => monthRange(now, 0),
  this_month: (now) => monthRange(now, 0),
  next_month: (now) => monthRange(now, 1),
  prev_month: (now) => monthRange(now, -1),
};

const oneDay = (day: string, now: string) => rangeOf(day, day, now);

/**
 * Turns the asked time into days and a label. The first of these that is given wins: a start date,
 * a single date, a named period, a keyword, and otherwise today. A keyword alone yields an empty
 * list of days, which showSchedule must allow for.
 */
function askedDays(
  { startDate, endDate, date, period, vendorName, person }: IntentOf<'query_schedule'>['params'],
  keyword: string,
) {
  const now = today();
  if (startDate) {
    // Dates are compared as text, which works for year-month-day strings. An end that is missing
    // or earlier than the start shrinks the range to one day: from 2026-05-20 to 2026-05-18 asks
    // for the 20th alone.
    const { dates, label } = rangeOf(startDate, endDate && endDate > startDate ? endDate : startDate, now);
    return { dates, label: [vendorName || person, label].filter(Boolean).join(' · ') };
  }
  if (date) return oneDay(date, now);
  // A model may send other capitals or a word that isn't listed. The former are lowered, and the
  // latter means today instead of failing.
  if (period) return (PERIODS[period.toLowerCase()] ?? ((day) => oneDay(day, now)))(now);
  return keyword ? { dates: [], label: `[${keyword}] 관련 일정` } : oneDay(now, now);
}

/** The memo of a job, and how many pictures it has: they open with it. */
function noteOf(event: CalendarEvent): string {
  // A memo of mere spaces counts as none. Without memo and pictures the note still says so, so
  // that an opened row isn't blank.
  const pictures = getEventImages(event).length;
  const memo = (event.description ?? '').trim();
  return (
    [memo && `📝 ${memo}`, pictures > 0 && `📷 사진 ${pictures}장`].filter(Boolean).join('\n') || '메모 없음'
  );
}

type Shown = Pick<IntentOf<'query_schedule'>['params'], 'isWho' | 'hasNotes'>;

function eventRow(event: CalendarEvent, hasFinance: boolean, { isWho, hasNotes }: Shown): CardRow {
  // A missing start becomes an empty text, so the end date of such an event counts as later and is
  // shown.
  const { id, title, client_name: client, start_date: first = '', end_date: last } = event;
  const amount = event.amount ?? 0;
  const time = event.all_day || !event.start_time ? '종일' : event.start_time;
  // A job that is paid in part is still red: green needs the status "paid". The tone shows up only
  // beside a sum, which needs the finance right and an amount above zero.
  const tone = getEventLedgerNums(event).status === 'paid' ? 'success' : 'danger';
  return {
    text: [
      bold(`[${time}]`),
      ` ${title}`,
      ...(client ? [` (${client})`] : []),
      ...(last && last > first ? [` ~${last.slice(5)}`] : []),
      ...(hasFinance && amount > 0 ? [' ', toned(tone, formatWon(amount))] : []),
      ...(isWho ? [' · ', bold(attendeesOf(event).join(', '))] : []),
      ...(event.is_done ? [' [완료]'] : []),
    ],
    ...(hasNotes && { note: noteOf(event) }),
    aside: '열기›',
    tooltip: '클릭하여 일정 상세 보기',
    press: { action: 'openEvent', args: { id } },
  };
}

/**
 * Reads the finance right once for the whole card. Day headings are left out when one day was
 * asked for, as the title names it already. A hit without a date gets "-" for its weekday.
 */
function rowsOf(hits: readonly Hit[], isOneDay: boolean, shown: Shown): CardRow[] {
  const hasFinance = canAccessFinanceForAi();
  return [...groupBy(hits, ({ date }) => date)].flatMap(([date, ofDay]) => [
    ...(!isOneDay
      ? [
          {
            text: `📌 ${date.slice(5)} (${date ? weekdayOf(date) : '-'}요일) · ${ofDay.length}건`,
            isHeading: true,
          },
        ]
      : []),
    ...ofDay.map(({ event }) => eventRow(event, hasFinance, shown)),
  ]);
}

/** Over more than a week, work that goes on for days is one job and stands on its first day. */
function eachJobOnce(hits: readonly Hit[]): Hit[] {
  // Keeps the first hit of each id, so the hits must come in order of their days. A job on the
  // 3rd, 4th and 5th stays on the 3rd, while a recurring one keeps each of its days, because every
  // occurrence is a visit of its own.
  const seen = new Set<string>();
  return hits.filter(({ event }) => {
    const isRepeated = Boolean(event.recurrence_type && event.recurrence_type !== 'none');
    const isFirst = isRepeated || !seen.has(event.id);
    seen.add(event.id);
    return isFirst;
  });
}

/**
 * Puts the answer on screen through say and returns a short text version of it. There are three
 * ways out: a proposal to enter what was told, a note that nothing is there, or the card with the
 * hits.
 */
export function showSchedule({ params }: IntentOf<'query_schedule'>): string {
  const keyword = (params.keyword || params.vendorName || '').trim();
  const { dates, label: built } = askedDays(params, keyword);
  const label = params.label || built;
  // A search by keyword alone has no days, so today stands in for the buttons and for the
  // remembered date.
  const firstDay = dates[0] ?? today();
  rememberContext({ lastDate: firstDay });
  const isOther = isOfAnother(params.vendorName);
  // Each flag narrows the hits only when it is set. Asking for a person also drops money
  // documents, and asking for open jobs drops both finished ones and ledger documents.
  const found = collectEventsForDateRange(dates, keyword).filter(
    ({ event }) =>
      isWork(event) &&
      !(params.isJobs && (isPurchaseStatementEvent(event) || isSettlementVoucher(event))) &&
      !(params.person && (isMoneyDocument(event) || !attendeesOf(event).includes(params.person))) &&
      !(params.isOpen && (event.is_done || isLedgerDocument(event))) &&
      !isOther(event),
  );
  // Exactly seven days still show a long job on each of its days; from eight on it is listed once.
  // A keyword search has zero days and so isn't shortened here.
  const hits = dates.length > WEEK ? eachJobOnce(found) : found;
  const told = params.otherwise?.params;
  // Decides whether the told event is new. With a keyword, or without a told time, one hit is
  // enough to make it known. With a time and no keyword, just a hit at that same time does: told
  // 15:00, a job at 10:00 doesn't stand in the way, but one at 15:00 does.
  const isNews =
    keyword || !told?.startTime
      ? !hits.length
      : hits.every(({ event }) => event.start_time !== told.startTime);
  if (told && isNews) {
    // Hits can remain here only when none starts at the told time. The day isn't empty then, so
    // the sentence must name the time to be true.
    const when = hits.length ? `${label} ${told.startTime}` : label;
    const reply = `📅 ${when}에 등록된 일정이 없습니다. 아래 내용으로 새로 등록할까요?`;
    return proposeEvent({ ...params.otherwise!, reply });
  }
  if (!hits.length) {
    say('cal', [
      paragraph(['📅 ', bold(label), '에 등록된 일정이 없습니다.']),
      buttons(
        button(`➕ ${firstDay.slice(5)} 일정 추가`, 'addEvent', { date: firstDay }),
        button('📅 달력 이동', 'showDate', { date: firstDay }, 'ghost'),
      ),
    ]);
    return `${label}: 등록된 일정 없음`;
  }
  // Looks for a single open job among all hits, also those beyond the listed rows. As soon as
  // there is a second one, none is meant.
  const [job, ...more] = hits.filter(({ event }) => !event.is_done && !isMoneyDocument(event));
  const only = more.length ? undefined : job?.event;
  // An empty id is stored on purpose: otherwise "그거" would still point to a job from an earlier
  // answer.
  conversation.patch({ shownEvent: only?.id ?? '' });
  const lastVendor = params.vendorName || only?.client_name;
  if (lastVendor) rememberContext({ lastVendor });
  const others = hits.length - MOST_ROWS;
  say('cal', [
    paragraph([bold(`📅 ${label} (${hits.length}건)`)]),
    {
      kind: 'card',
      rows: [
        ...rowsOf(hits.slice(0, MOST_ROWS), dates.length === 1, params),
        ...(others > 0 ? [{ text: [toned('muted', `... 외 ${others}건`)] }] : []),
      ],
    },
    buttons(
      button('📅 달력에서 보기', 'showDate', { date: hits[0]!.date || firstDay }, 'confirm'),
      button('➕ 일정 추가', 'addEvent', { date: firstDay }, 'ghost'),
    ),
  ]);
  // Names at most six hits by day and title, and leaves sums out whatever the user's rights are.
  const first = hits.slice(0, 6).map(({ date, event }) => `${date} ${event.title}`);
  const result = params.vendorName
    ? `📅 [${params.vendorName}] 일정 조회 결과입니다.`
    : `📅 ${label} 조회 결과입니다.`;
  return `${result} ${label} (${hits.length}건): ${first.join(', ')}`;
}
