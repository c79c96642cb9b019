/*
 * Pins down on which days an event falls, how its repetition is labelled, where a move takes its
 * dates and when it next takes place. The tables spread a few fields over the default event from
 * `job` and compare days as text. Moved dates are fed back into `fallsOn`, so both halves of the
 * module have to agree.
 */
import { expect, test } from 'vitest';
import type { CalendarEvent } from '../core/types';
import { datesFrom, fallsOn, getRecurrenceLabel, nextOccurrence } from './recurrence';
import { doesEventOccurOnDate } from './visibility';

/**
 * The default start is a Monday, weekday 1, on which the weekly cases rely.
 */
const job = (fields: Partial<CalendarEvent>): CalendarEvent => ({
  id: 'e',
  title: '간판 시공',
  scope: 'shared',
  start_date: '2026-12-07',
  ...fields,
});

/**
 * Ends before 09:00 and before its own start time, so the last day of such work doesn't count.
 */
const NIGHT = { start_time: '22:00', end_time: '05:00' };

// Each row lists days it falls on, then days it doesn't. With three days each week, excluding the
// first day, 12-14, drops the visit through 12-16, while excluding 12-22 drops that day alone. An
// end date of 12-30 would make visits of 24 days, but Monday to Wednesday leaves a gap of 2, so
// each visit takes one day.
test.each<[string, Partial<CalendarEvent>, string[], string[]]>([
  ['over three days', { end_date: '2026-12-09' }, ['12-07', '12-08', '12-09'], ['12-06', '12-10']],
  ['deleted', { is_deleted: true }, [], ['12-07']],
  [
    'daily until the 10th',
    { recurrence_type: 'daily', recurrence_until: '2026-12-10' },
    ['12-10'],
    ['12-06', '12-11'],
  ],
  ["weekly on the start's weekday", { recurrence_type: 'weekly' }, ['12-07', '12-14'], ['12-08', '11-30']],
  [
    'weekly on chosen days',
    { recurrence_type: 'weekly', recurrence_days: ['1', 3] },
    ['12-09', '12-14'],
    ['12-08'],
  ],
  ['weekly but once', { recurrence_type: 'weekly', excluded_dates: ['2026-12-14'] }, ['12-21'], ['12-14']],
  ['monthly', { recurrence_type: 'monthly' }, ['12-07'], ['12-08', '12-17']],
  [
    'of three days each week',
    { recurrence_type: 'weekly', end_date: '2026-12-09', excluded_dates: ['2026-12-14', '2026-12-22'] },
    ['12-07', '12-08', '12-09', '12-21', '12-23'],
    ['12-10', '12-14', '12-15', '12-16', '12-22'],
  ],
  [
    'whose end date was meant as the last visit',
    { recurrence_type: 'weekly', recurrence_days: [1, 3], end_date: '2026-12-30' },
    ['12-07', '12-09', '12-14'],
    ['12-08', '12-10'],
  ],
  ['of an unknown kind', { recurrence_type: 'hourly' }, [], ['12-07']],
  ['through the night', { ...NIGHT, end_date: '2026-12-08' }, ['12-07'], ['12-08']],
  ['through two nights', { ...NIGHT, end_date: '2026-12-09' }, ['12-07', '12-08'], ['12-09']],
  [
    'through a night each week',
    { ...NIGHT, end_date: '2026-12-08', recurrence_type: 'weekly' },
    ['12-14'],
    ['12-15'],
  ],
  [
    'that goes on after the night',
    { ...NIGHT, end_time: '18:00', end_date: '2026-12-08' },
    ['12-07', '12-08'],
    [],
  ],
  [
    'early on two mornings',
    { start_time: '05:00', end_time: '08:00', end_date: '2026-12-08' },
    ['12-08'],
    [],
  ],
])('a job %s', (_, fields, on, off) => {
  const event = job(fields);
  const falls = (day: string) => doesEventOccurOnDate(event, `2026-${day}`);
  // Collects the days that are wrong, so that a failure names them.
  expect([on.filter((day) => !falls(day)), off.filter(falls)]).toEqual([[], []]);
});

test('days that a month or a year lacks are left out', () => {
  // The day is compared as text: "31" matches nothing in February, and nothing moves to the
  // month's last day.
  const monthly = job({ start_date: '2027-01-31', recurrence_type: 'monthly' });
  const yearly = job({ start_date: '2028-02-29', recurrence_type: 'yearly' });
  const dates = ['2027-02-28', '2027-03-31', '2029-02-28', '2029-03-01', '2032-02-29'];
  expect(dates.filter((date) => doesEventOccurOnDate(monthly, date))).toEqual(['2027-03-31']);
  expect(dates.filter((date) => doesEventOccurOnDate(yearly, date))).toEqual(['2032-02-29']);
});

test('the label of a recurrence names its days', () => {
  expect(getRecurrenceLabel(job({ recurrence_type: 'weekly', recurrence_days: ['1', 3] }))).toBe(
    '매주 (월,수)',
  );
  expect(getRecurrenceLabel(job({}))).toBe('단일');
});

test('an end of repetition says nothing about a single event', () => {
  // The end lies before the start, yet only a series is held to it.
  expect(fallsOn(job({ recurrence_until: '2026-12-01' }), '2026-12-07')).toBe(true);
});

// The move is from Monday to Wednesday the 16th, nine days on. An end of repetition on the 10th,
// already past by then, shifts by nine to the 19th.
test.each<[string, Partial<CalendarEvent>, Partial<CalendarEvent>]>([
  ['a three-day job', { end_date: '2026-12-09' }, { end_date: '2026-12-18' }],
  [
    'onto an excluded day',
    { excluded_dates: ['2026-12-16', '2026-12-17'] },
    { excluded_dates: ['2026-12-17'] },
  ],
  ['the one weekday', { recurrence_type: 'weekly', recurrence_days: [1] }, { recurrence_days: [3] }],
  [
    'one of two weekdays',
    { recurrence_type: 'weekly', recurrence_days: ['1', 4] },
    { recurrence_days: [3, 4] },
  ],
  [
    'onto another of its weekdays',
    { recurrence_type: 'weekly', recurrence_days: ['1', 3] },
    { recurrence_days: [1, 3] },
  ],
  [
    'a series past its end',
    { recurrence_type: 'daily', recurrence_until: '2026-12-10' },
    { recurrence_until: '2026-12-19' },
  ],
  [
    'a series before its end',
    { recurrence_type: 'daily', recurrence_until: '2026-12-31' },
    { end_date: '2026-12-16' },
  ],
])('moved to another day: %s', (_, fields, dates) => {
  const moved = datesFrom(job(fields), '2026-12-16');
  expect(moved).toMatchObject({ start_date: '2026-12-16', ...dates });
  // `datesFrom` returns only the fields to change, hence the spread over the old ones.
  expect(fallsOn({ ...job(fields), ...moved }, '2026-12-16')).toBe(true);
});

// The 14th is excluded, so the search from the 8th goes on to the 21st.
test.each([
  ['2026-01-01', '2026-12-07'],
  ['2026-12-08', '2026-12-21'],
  ['2027-01-01', undefined],
])('the next visit from %s on is %s', (from, day) => {
  const weekly = job({
    recurrence_type: 'weekly',
    excluded_dates: ['2026-12-14'],
    recurrence_until: '2026-12-31',
  });
  expect(nextOccurrence(weekly, from)).toBe(day);
});
