/*
 * Tests the plain data behind the calendar's cells: how many pills a day shows and which, when a
 * kept cell is still good, and how a job is named and marked in the month. Cells are read through
 * `dayViewsOf` after the rows in the shared state were replaced, while pills, names and deadlines
 * are tested on single jobs. Whoever replaces rows has to announce it before reading, because
 * views are kept between calls.
 */
import { expect, test } from 'vitest';
import { aClient } from '../../test/fixtures';
import { aBill } from '../../test/giro';
import { announceAllRows } from '../core/data/derived';
import { bumpCalDataRev } from '../core/data/redraw';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { dayViewsOf, type GridView, isSameDayView, nameInMonth, pillOf, withoutTag } from './day-view';
import { ddayOf } from './dday';
import { shareRows } from './month-room';

/**
 * With 99 rows the weeks needn't share, so a cell's limit is that of its view. Christmas is
 * selected but isn't today, which keeps the two marks apart.
 */
const grid: GridView = {
  mode: 'month',
  month: '2026-12',
  today: '2026-12-24',
  selected: '2026-12-25',
  phone: false,
  room: { rows: 99, longNames: 2, lines: 5, syllables: 6 },
};
const job = (fields: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id: 'e',
  title: '[시공] 행복약국',
  scope: 'shared',
  start_date: '2026-12-25',
  ...fields,
});

test('a cell shows as many jobs as its view has room for, and counts all', () => {
  state.events = Array.from({ length: 7 }, (_, i) => job({ id: `${i}` }));
  // The list was replaced behind the index's back, so the revision is raised before any cell is
  // read.
  bumpCalDataRev();
  const christmas = (change: Partial<GridView>) => {
    const day = dayViewsOf({ ...grid, ...change }).find(({ date }) => date === '2026-12-25')!;
    return [day.label, day.holiday, day.selected, day.count, day.pills.length];
  };
  // `count` stays at 7 whatever fits: the month draws 4 pills, a phone's month 5, and the week all
  // 7.
  expect(christmas({})).toEqual(['25', '성탄절', true, 7, 4]);
  expect(christmas({ phone: true })).toEqual(['25', '성탄절', true, 7, 5]);
  expect(christmas({ mode: 'week' })).toEqual(['12/25 (금)', '성탄절', true, 7, 7]);
});

test('on a full day, what is done makes way for the jobs that are still open', () => {
  const isDone = [true, false, true, false, true, true, false];
  // Jobs 0, 2, 4 and 5 are done, but the star keeps 0 from making way. So 0, 1, 3 and 6 take the
  // four places, in the day's own order.
  state.events = isDone.map((is_done, i) => job({ id: `${i}`, is_done, is_starred: i === 0 }));
  bumpCalDataRev();
  const day = dayViewsOf(grid).find(({ date }) => date === '2026-12-25')!;
  expect(day.pills.map(({ id }) => id)).toEqual(['0', '1', '3', '6']);
});

test('a cell is drawn anew when anything in it has changed since it was kept', () => {
  const day = (fields: Partial<CalendarEvent>) => {
    state.events = [job(fields)];
    bumpCalDataRev();
    return dayViewsOf(grid).find(({ date }) => date === '2026-12-25')!;
  };
  // JSON drops fields that are undefined, as in a record kept outside memory. The comparison has
  // to take a missing field for an empty one.
  const kept = JSON.parse(JSON.stringify(day({})));
  expect(isSameDayView(day({}), kept)).toBe(true);
  // Each change reaches the pill by another field: the badge, `done`, the marks and the time. The
  // filter keeps those that went unnoticed, so none may be left.
  const changes = [
    { description: '배선 확인' },
    { is_done: true },
    { recurrence_type: 'daily' },
    { start_time: '09:00' },
  ];
  expect(changes.filter((change) => isSameDayView(day(change), kept))).toEqual([]);
});

test('a pill has the marks of its job', () => {
  const steps = [
    { text: '크레인', done: true },
    { text: '배선', done: false },
  ];
  const event = job({ scope: 'personal', recurrence_type: 'weekly', start_time: '09:00', subtasks: steps });
  expect(pillOf(event, event.start_date, grid)).toMatchObject({
    marks: '🔒🔁',
    time: '09:00',
    badge: '☑️1/2',
  });
  // A phone's pill drops the time, though the job has one.
  expect(pillOf(event, event.start_date, { ...grid, phone: true })).toMatchObject({
    title: '행복약국',
    time: undefined,
  });
  expect(pillOf(job({ color: 'red;background:url(x)' }), '2026-12-25', grid).color).toBe('#3b82f6');
  expect(withoutTag('[시공]')).toBe('[시공]');
});

// Labels run from 7 days after the start to 60 before it: 2026-12-16 is 8 days past and 2027-02-23
// is 61 ahead. Urgent are 0 to 3 days, if the job isn't done.
test.each([
  ['2026-12-24', false, 'D-Day', true],
  ['2026-12-24', true, 'D-Day', false],
  ['2026-12-28', false, 'D-4', false],
  ['2026-12-17', false, 'D+7', false],
  ['2026-12-16', false, undefined, undefined],
  ['2027-02-23', false, undefined, undefined],
])('days to a deadline on %s, done: %s', (start_date, is_done, label, urgent) => {
  const dday = ddayOf(job({ start_date, is_done, category: '마감' }), '2026-12-24');
  expect([dday?.label, dday?.urgent]).toEqual([label, urgent]);
});

// Each week gets one row even if it wants none or the room is too small. Of 8 rows six go out that
// way, and the two left go to week 2, the present one, and week 3.
test.each([
  { wanted: [1, 4, 3, 2, 0, 1], room: 99, rows: [1, 4, 3, 2, 1, 1] },
  // The present week comes first, then those that lie ahead.
  { wanted: [1, 4, 3, 2, 0, 1], room: 8, rows: [1, 1, 2, 2, 1, 1] },
  { wanted: [3, 3, 3, 3, 3, 3], room: 2, rows: [1, 1, 1, 1, 1, 1] },
])('the weeks of a month share the rows that it has room for: $room', ({ wanted, room, rows }) => {
  expect(shareRows(wanted, room, 2)).toEqual(rows);
});

// The client is put in front unless the name begins with it, spaces aside, or shares its first
// word. Of a flat's resident only the person's name stays.
test.each([
  ['[시공/설치] 하늘카페 전면간판', '하늘카페', '하늘카페 전면간판'],
  ['현수막 설치', '(주)금강건설', '금강건설 현수막 설치'],
  ['간판 교체 (행복약국)', '행복약국', '행복약국 간판 교체'],
  ['하늘카페 메뉴판', '하늘카페 홍대점', '하늘카페 메뉴판'],
  ['바다 식당 메뉴판', '바다식당', '바다 식당 메뉴판'],
  ['[회의]', undefined, '[회의]'],
  ['안녕하세요 하늘카페입니다 메뉴판 2장 부탁드려요', '하늘카페', '하늘카페 메뉴판 2장'],
  ['[시공/설치] 안방 도배', '래미안 101동 1203호 이수진', '이수진 안방 도배'],
  ['래미안 101동 1203호 이수진 욕실 350만원', '래미안 101동 1203호 이수진', '이수진 욕실 350만원'],
  ['이수진 타일 A/S', '래미안 101동 1203호 이수진', '이수진 타일 A/S'],
])('the month calls "%s" for %s "%s"', (title, client_name, name) => {
  expect(nameInMonth({ title, client_name })).toBe(name);
});

test('the month keeps a legal form that alone tells two firms apart', () => {
  state.clients = ['(주)대명', '재단법인 대명', '(주)금강건설'].map((name) =>
    aClient({ id: name, client_name: name }),
  );
  announceAllRows();
  const nameOf = (client_name: string) => nameInMonth({ title: '현수막 설치', client_name });
  expect(state.clients.map(({ client_name = '' }) => nameOf(client_name))).toEqual([
    '(주)대명 현수막 설치',
    '재단법인 대명 현수막 설치',
    '금강건설 현수막 설치',
  ]);
  // The clients are shared state, so they are emptied and announced again for the tests that
  // follow.
  state.clients = [];
  announceAllRows();
});

test('a repeating bill that was paid is paid on its own due date, and its later days remind of the next', () => {
  const rent = { ...aBill({ dueDate: '2026-12-05' }, true), recurrence_type: 'monthly' };
  expect(pillOf(rent, '2026-12-05', grid).done).toBe(true);
  expect(pillOf(rent, '2027-01-05', grid).done).toBe(false);
  // An ordinary job has no due dates to tell apart, so its one `is_done` holds for the January
  // visit too.
  const visit = job({ start_date: '2026-12-05', recurrence_type: 'monthly', is_done: true });
  expect(pillOf(visit, '2027-01-05', grid).done).toBe(true);
});
