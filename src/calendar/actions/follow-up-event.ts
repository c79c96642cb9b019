/** The event that follows a job after a week, some months or a year. */

import { titleWithoutTag } from '../../books/rules/ledger/details';
import { newEvent } from '../../core/data/new-event';
import type { CalendarEvent } from '../../core/types';
import { formatDateYMD, parseDay, today } from '../../core/values/dates';

export interface FollowUpPeriod {
  /**
   * What callers pass to `followUpPeriod`, such as '1w' or '1y'.
   */
  key: string;
  button: string;
  tooltip: string;
  label: string;
  /**
   * Stands in brackets before the new title and is also stored as the event's category.
   */
  prefix: string;
  color: string;
  /**
   * Added to the base day together with `days`; whichever is left out counts as 0.
   */
  months?: number;
  days?: number;
  /**
   * Each text becomes an unticked subtask of the new event.
   */
  steps: readonly string[];
}

/**
 * The order matters at the end: `followUpPeriod` takes the last entry for a key that it doesn't
 * find, so one added after '1y' would become that fallback.
 */
export const FOLLOW_UP_PERIODS: readonly FollowUpPeriod[] = [
  {
    key: '1w',
    button: '+1주뒤',
    tooltip: '1주일 뒤 다음 수업/방문/상담 일정 자동 등록',
    label: '1주 뒤 후속방문/수업',
    prefix: '다음방문/수업',
    color: '#38bdf8',
    days: 7,
    steps: ['지난 일정 피드백 및 진도/경과 확인', '다음 일정/준비물 안내'],
  },
  {
    key: '1m',
    button: '+1달뒤',
    tooltip: '1개월 뒤 정기수납/점검/방문 일정 자동 등록',
    label: '1개월 뒤 정기상담/수납',
    prefix: '월정기관리',
    color: '#8b5cf6',
    months: 1,
    steps: ['월 정기 상담 및 진행 경과 점검', '월 회비/수강료/정기결제 확인'],
  },
  {
    key: '3m',
    button: '+3달뒤',
    tooltip: '3개월 뒤 안부/케어/중간점검 일정 자동 등록',
    label: '3개월 뒤 고객케어/안부',
    prefix: '3개월케어',
    color: '#10b981',
    months: 3,
    steps: ['고객 안부 연락 및 불편사항 점검', '추가 상담/보장/서비스 수요 확인'],
  },
  {
    key: '6m',
    button: '+6달뒤',
    tooltip: '6개월 뒤 반기 점검 일정 자동 등록',
    label: '6개월 뒤 반기 정기점검',
    prefix: '6개월점검',
    color: '#f59e0b',
    months: 6,
    steps: ['반기 정기점검 및 만족도 확인', '연장/리뉴얼 사전 안내'],
  },
  {
    key: '1y',
    button: '+1년뒤',
    tooltip: '1년 뒤 만기/갱신/정기점검 일정 자동 등록',
    label: '1년 뒤 만기/갱신/정기점검',
    prefix: '1주년만기/점검',
    color: '#ef4444',
    months: 12,
    steps: ['계약/서비스 1년 만기 및 갱신 확인', '고객 감사 인사 및 재계약 안내'],
  },
];

export const followUpPeriod = (key: string) =>
  FOLLOW_UP_PERIODS.find((period) => period.key === key) ?? FOLLOW_UP_PERIODS.at(-1)!;

/** A day that the target month lacks rolls over into the next month. */
function dateAfter(base: string, { months = 0, days = 0 }: FollowUpPeriod): string {
  // Overflow carries on its own: 28 January plus 7 days is set as 35 January and gives 4 February,
  // and 12 months from March reach March of the next year.
  const date = parseDay(base);
  date.setMonth(date.getMonth() + months, date.getDate() + days);
  return formatDateYMD(date);
}

/**
 * Time, place, contact and people come from the source; title tag, colour and checklist come from
 * the period. An all-day source without times gets 10:00 to 11:00. The attendees are copied into a
 * new array, so that a change to one event's list leaves the other's alone.
 */
export function followUpOf(source: Partial<CalendarEvent>, period: FollowUpPeriod): CalendarEvent {
  // Counts from the last day of a job that takes several: one from 3 to 5 March is followed after
  // a week on 12 March. An empty date falls through like a missing one.
  const base = source.end_date || source.start_date || today();
  return newEvent({
    title: `[${period.prefix}] ${titleWithoutTag(source.title ?? '') || '고객 일정'}`,
    description: `원본 일정일: ${base}\n${source.description ?? ''}`.trim(),
    scope: source.scope || 'shared',
    category: period.prefix,
    color: period.color,
    start_date: dateAfter(base, period),
    start_time: source.start_time || '10:00',
    end_time: source.end_time || '11:00',
    all_day: false,
    attendees: [...(source.attendees ?? [])],
    alert_minutes_before: [1440, 60],
    email_alert_enabled: true,
    client_name: source.client_name ?? '',
    location: source.location ?? '',
    contact_phone: source.contact_phone ?? '',
    work_folder: source.work_folder ?? '',
    show_dday: true,
    quote_data: { items: [], files: [], memo: '', isFollowOn: true },
    subtasks: period.steps.map((text) => ({ text, done: false })),
  });
}
