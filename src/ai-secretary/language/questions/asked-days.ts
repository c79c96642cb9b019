/** The days, the period or the month that a question asks about. */

import { monthOf } from '../../../core/values/dates';
import type { Facts } from '../facts';
import { rangeOf, type ScheduleRange } from '../ranges';
import type { Reading } from '../reading';

/** 월요일에 뭐 했지, but not 월요일에 뭐 하기로 했지 */
const IS_PAST = /(?<!기로\s?)(?:했|갔|왔|다녔|달았|팔았)(?:었)?[지나니냐어더노]\S*[?.!~]*$/;

/** The days that a question asks about; nothing when it names none. */
export function askedDays({ factsFor, text, today }: Reading): ScheduleRange | undefined {
  const [day] = factsFor(IS_PAST.test(text) ? 'back' : 'around').days;
  return day && rangeOf(day.from, day.to, today);
}

/** 미수금, 이번 달 매출, 내일 받을 돈: what is open today may come then. Of an earlier month, its figures are asked for. */
export function isOpenToday(reading: Reading): boolean {
  const days = askedDays(reading);
  return !days || days.endDate >= reading.today;
}

/** The days whose figures are asked for. Those to come have none, so 12월 is the last one. */
export function askedPeriod({ facts, today }: Reading): ScheduleRange | undefined {
  const [day] = facts.days;
  return day && rangeOf(day.from, day.to, today);
}

/** The month that is asked for: 지난달, 12월, 어제. Of several months, none. */
export function monthAsked({ days: [day] }: Facts): string | undefined {
  const month = day && monthOf(day.from);
  return month && month === monthOf(day.to) ? month : undefined;
}
