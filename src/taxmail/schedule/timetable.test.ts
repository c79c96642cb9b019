/*
 * Checks which slot of a rule is due at a given moment, which send comes next, and which edits
 * open a sent slot again. The moments are passed in, so the due and next-send cases don't depend
 * on the clock.
 */
import { expect, test } from 'vitest';
import { edited, type StatementScheduleRule as Rule, readRule } from './rule';
import { computeNextScheduleSummary, findDueScheduledStatementItems } from './timetable';

/**
 * Left as it is, this is a monthly rule for the last day at 09:00. It has no createdAt, so only
 * the seven days limit its catching up.
 */
const aRule = (fields: Partial<Rule> = {}) =>
  readRule({ id: 'r', vendorName: '하늘카페', sendMode: 'auto', ...fields });
/**
 * Text without an offset is read as local time, which keeps the cases true in whatever zone they
 * run.
 */
const local = (moment: string) => new Date(moment).toISOString();

// 1 August 2026 is a Saturday, so that slot goes out on 31 July and is found only because the
// following month is searched too. 31 January is also a Saturday and moves to Monday, 2 February;
// its key stays 2026-01.
test.each<[string, Partial<Rule>, string, string | undefined]>([
  ['before the send time', {}, '2026-03-31T08:59', undefined],
  ['at the send time', {}, '2026-03-31T09:00', '2026-03 2026년 3월'],
  ['day 31 in a leap February', { dayOfMonth: '31' }, '2024-02-29T09:00', '2024-02 2024년 2월'],
  ['an unreadable day is the 25th', { dayOfMonth: 'x' }, '2026-03-25T09:00', '2026-03 2026년 3월'],
  [
    'moved into the month before',
    { dayOfMonth: '1', weekendRule: 'prev_weekday' },
    '2026-07-31T09:00',
    '2026-08 2026년 8월',
  ],
  ['moved into the month after', { weekendRule: 'next_weekday' }, '2026-02-02T09:00', '2026-01 2026년 1월'],
  [
    'January reports December',
    { dayOfMonth: '5', periodMode: 'prev_month' },
    '2026-01-05T09:00',
    '2026-01 2025년 12월',
  ],
  ['seven days late', {}, '2026-04-07T00:10', '2026-03 2026년 3월 missed'],
  ['eight days late', {}, '2026-04-08T09:00', undefined],
  [
    'made later on the send day',
    { createdAt: local('2026-03-31T23:30') },
    '2026-04-01T09:00',
    '2026-03 2026년 3월 missed',
  ],
  [
    'made after the send time of that day',
    { createdAt: local('2026-03-31T10:20') },
    '2026-03-31T10:21',
    '2026-03 2026년 3월 missed',
  ],
  ['made after the send day', { createdAt: local('2026-04-01T00:30') }, '2026-04-01T09:00', undefined],
  ['handled already', { lastSentPeriodKey: '2026-03' }, '2026-03-31T09:00', undefined],
  ['switched off', { enabled: false }, '2026-03-31T09:00', undefined],
  [
    'once',
    { scheduleType: 'once', onceDate: '2026-03-14', periodMode: 'all_unpaid' },
    '2026-03-14T09:00',
    '2026-03-14 전체 미수기간',
  ],
])('due slot: %s', (_, fields, at, expected) => {
  const [item] = findDueScheduledStatementItems([aRule(fields)], new Date(at));
  const found = item && `${item.runSlotKey} ${item.periodInfo.periodLabel}${item.isMissed ? ' missed' : ''}`;
  expect(found).toBe(expected);
});

// A send time equal to the moment still counts as next; a minute later April's does. The once rule
// has no date and so no slot.
test.each<[Partial<Rule>, string, string | undefined]>([
  [{}, '2026-03-31T09:00', '2026-03-31'],
  [{}, '2026-03-31T09:01', '2026-04-30'],
  [{ lastSentPeriodKey: '2026-03' }, '2026-03-20T09:00', '2026-04-30'],
  [{ scheduleType: 'once' }, '2026-03-20T09:00', undefined],
])('next send of %o at %s', (fields, at, expected) => {
  expect(computeNextScheduleSummary(aRule(fields), new Date(at))?.triggerYmd).toBe(expected);
});

// A missing onceDate is filled from the form before comparing, so it counts as unchanged. Ledger
// side, missed policy and unpaidOnly are not schedule fields: rev stays 3.
test.each<[Partial<Rule>, number, string]>([
  [{ onceDate: '2026-03-10' }, 3, '2026-03'],
  [{ ledgerMode: 'purchase', missedPolicy: 'skip', unpaidOnly: true }, 3, '2026-03'],
  [{ sendTime: '10:00' }, 4, ''],
  [{ email: 'new@cafe.kr' }, 4, ''],
])('only a change of the schedule lets a sent slot go out again: %o', (change, rev, lastSentPeriodKey) => {
  const rule = aRule({ rev: 3, lastSentPeriodKey: '2026-03' });
  expect(edited(rule, { ...rule, ...change })).toMatchObject({ ...change, rev, lastSentPeriodKey });
});
