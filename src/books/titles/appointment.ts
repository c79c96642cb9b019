/** When a job is, as its title says it: never whom it is for or what. */
import { daysBetween, today } from '../../core/values/dates';
import { type DaySpan, findDays } from '../../korean/days';
import type { Span } from '../../korean/span';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { findTimes, type TimeSpan } from '../../korean/times';

const OCCASION = /^\D*(?:[날절]|추석|설|한가위|크리스마스|신정|구정|초파일)\D*$/;
const LONGEST_JOB = 21;

/** "크리스마스 현수막" is for it, not on that day, and "3월 메뉴판" has no day; "24~26일" has three. */
function isAppointment({ from, to }: DaySpan, words: string): boolean {
  if (from === to) return !OCCASION.test(words);
  return /\d+\D+\d/.test(words) && daysBetween(from, to) < LONGEST_JOB;
}

const MOST_DAYS_OF_WORK = 14;
/** The 2일 of "2명 2일", "인건비 2일", "25만원씩 2일" and "2일 25만원씩" is how long it takes. */
export function isLength(title: string, { start, end }: Span): boolean {
  const [, count] = /^(\d{1,2})일$/.exec(title.slice(start, end).trim()) ?? [];
  if (!count || Number(count) > MOST_DAYS_OF_WORK) return false;
  return (
    /(?:명|인|씩|인건비|일당|노임|품값)\s*[*x×]?\s*$/.test(title.slice(0, start)) ||
    /^\s*[*x×]?\s*(?:\d+\s?(?:명|인)|일당|\d[\d,.]*\s?[천백십만]*\s?원?\s?씩)/.test(title.slice(end))
  );
}

/** 24시 is part of a shop's name, and 오늘의 커피 a whole one. */
const PART_OF_NAME = /^24시|의$/;

/** "도어락 12만 월말" and "도어락 12만 입금 30일" are done today and paid then. */
const isPayday = (title: string, { start, end }: Span) =>
  (/^(?:월말|말일)/.test(title.slice(start, end)) && /[천백만원]\s*$/.test(title.slice(0, start))) ||
  (/(?:입금|송금|이체|결제)\s*$/.test(title.slice(0, start)) && !title.slice(end).trim());

/**
 * A day counts where a title begins or ends and before a time of day; anywhere else "3.5" may be a size and 오늘 a
 * name.
 */
export function appointmentIn(title: string, said = today()): { days: DaySpan[]; times: TimeSpan[] } {
  const wordsOf = ({ start, end }: Span) => title.slice(start, end);
  const isWhen = (span: Span) => !PART_OF_NAME.test(wordsOf(span));
  const times = findTimes(title).filter(isWhen);
  const days = findDays(title, { today: said }).filter(
    (day) =>
      isAppointment(day, wordsOf(day)) && isWhen(day) && !isLength(title, day) && !isPayday(title, day),
  );
  const rest = wordsLeft(title, [...times, ...days]);
  const isAtEdge = ({ start, end }: Span) => !rest.slice(0, start).trim() || !rest.slice(end).trim();
  const isBeforeTime = (day: Span) =>
    times.some(({ start }) => start >= day.end && !title.slice(day.end, start).trim());
  return {
    days: days.filter((day) => day.from !== day.to || isAtEdge(day) || isBeforeTime(day)),
    times: times.filter((time) => !time.isRough || isAtEdge(time)),
  };
}

export interface Appointment {
  /** What the job is called without them; the whole title when it is nothing else. */
  title: string;
  day?: DaySpan;
  time?: { from: string; to: string };
}

/** An hour, as long as no end is named. */
const endOf = ({ from, to }: TimeSpan) =>
  to === from ? `${String((Number(from.slice(0, 2)) + 1) % 24).padStart(2, '0')}${from.slice(2)}` : to;

/**
 * A title whose day and time are put where they belong: on its day, one with 내일 in it would name the next one. `said`
 * is the day on which it was written.
 */
export function takeAppointment(title: string, said?: string): Appointment {
  const { days, times } = appointmentIn(title, said);
  const [day, time] = [days[0], times.find(({ isRough }) => !isRough)];
  const read = [day, time].filter((span) => span !== undefined);
  return {
    title: collapseSpaces(wordsLeft(title, read)) || title,
    ...(day && { day }),
    ...(time && { time: { from: time.from, to: endOf(time) } }),
  };
}
