/*
 * Plays edits into the event form one after another and checks which day and hours come out: what
 * was typed holds, and the rest follows it. The table starts from a form without a stored job, the
 * last test from a stored weekly series. Steps build on those before them, so their order is part
 * of the case. Expected dates count from 2026-03-10, where a job without a named day lands; 내일 is
 * therefore 03-11.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { openJob } from '../../../test/job-form';
import { applyRows } from '../../../test/ledger';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';

const FRIDAY = { title: '금요일 2시 하늘카페 시공' };
/**
 * Typing 16:00 empties the field and passes 04:00 on the way; neither may leave a trace in the end
 * time.
 */
const LATER = [{ startTime: '' }, { startTime: '04:00' }, { startTime: '16:00' }];

// In "an end that was passed", 12:00 is typed while the start is still 09:00. Those three hours
// hold, so a start of 13:00 ends at 16:00.
test.each<[string, Partial<EventForm>[], string]>([
  ['a typed time keeps the day of the title', [FRIDAY, ...LATER], '03-13 16:00 ~ 03-13 17:00'],
  ['also when it was typed first', [...LATER, FRIDAY], '03-13 16:00 ~ 03-13 17:00'],
  ['a typed day keeps its hours', [FRIDAY, { startDate: '2026-03-12' }], '03-12 14:00 ~ 03-12 15:00'],
  [
    "the client's event days are none of the job",
    [{ startDate: '2026-03-18' }, { title: '하늘카페 20~25일 행사 배너' }],
    '03-18 09:00 ~ 03-18 10:00',
  ],
  [
    'hours behind a day are, whatever the sign says',
    [{ title: '하늘카페 영업시간 변경 내일 2시~4시 시트 시공' }],
    '03-11 14:00 ~ 03-11 16:00',
  ],
  ['all day', [FRIDAY, { allDay: true }], '03-13 all day'],
  [
    'work ends in the night',
    [FRIDAY, { endTime: '02:00' }, { startTime: '22:00' }],
    '03-13 22:00 ~ 03-13 02:00',
  ],
  ['an end that was passed', [{ endTime: '12:00' }, { startTime: '13:00' }], '03-10 13:00 ~ 03-10 16:00'],
  [
    'typed ends that lie ahead',
    [
      { endDate: '2026-03-13', endTime: '18:00' },
      { startDate: '2026-03-21' },
      { startDate: '2026-03-12' },
      ...LATER,
    ],
    '03-12 16:00 ~ 03-13 18:00',
  ],
  [
    'several days and hours, of which the title is corrected',
    [
      { title: '17~19일 2시~4시 시공' },
      { startDate: '2026-03-16' },
      ...LATER,
      { title: '17~18일 2시~5시 시공' },
    ],
    '03-16 16:00 ~ 03-17 19:00',
  ],
])('%s', (_, steps, expected) => {
  openJob();
  for (const step of steps) eventDraft.set(step);
  const { startDate, startTime, endDate, endTime, allDay } = eventDraft.get();
  const [first, last] = [startDate, endDate].map((day) => day.slice(5));
  expect(allDay ? `${first} all day` : `${first} ${startTime} ~ ${last} ${endTime}`).toBe(expected);
});

test('a stored series keeps its length and its other weekday, whatever days are passed while the date is typed', () => {
  const days = { start_date: '2026-03-09', end_date: '2026-03-09', start_time: '22:00', end_time: '02:00' };
  applyRows([anEvent({ id: 'series', ...days, recurrence_type: 'weekly', recurrence_days: [1, 3] })]);
  openJob('series');
  for (const startDate of ['2026-03-01', '2026-03-18']) eventDraft.set({ startDate });
  // The four hours from 22:00 run past midnight, so a start of 21:00 turns 02:00 into 01:00 on the
  // same entered day.
  eventDraft.set({ startTime: '21:00' });
  expect(eventDraft.get()).toMatchObject({ endDate: '2026-03-18', endTime: '01:00', recurrenceDays: [1, 3] });
});
