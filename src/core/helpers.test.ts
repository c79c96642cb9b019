/*
 * Checks small helpers one by one: wrapped commands, derived data, debouncing, and the reading and
 * formatting of values. Most cases are plain input and output, but some work on what the whole
 * page shares. The command test calls through `globalThis`, and the client test replaces
 * `state.clients` and leaves its rows there.
 */
import { describe, expect, test, vi } from 'vitest';
import { _getFastClientByNameMap } from '../books/party/client-index';
import { command } from './command';
import { announceRows } from './derived';
import { estimateDataUrlKB, getEventImages, serializeEventImages } from './device/images';
import { EMPTY_QUOTE_DATA, getEventQuoteData } from './quote-data';
import { bumpCalDataRev, debounceCall, getPerfDataStamp } from './redraw';
import { state } from './state';
import type { CalendarEvent } from './types';
import { formatDateTimeKR } from './values/dates';
import { getKoreanHolidayName } from './values/holidays';
import { formatKRWShort } from './values/money';

const job = (more: Partial<CalendarEvent>): CalendarEvent => ({
  id: 'a',
  title: '',
  start_date: '2026-12-01',
  ...more,
});

test('steps around a command run from the outermost inwards and back, for every caller', () => {
  const steps: string[] = [];
  const open = command('openForTest', (id: string) => steps.push(id));
  // Wrapping again under `first` adds no third layer: each layer appends one `!`, and the result
  // is `x!!`. The name wrapped later lies further out, so `second` is entered first and left last.
  for (const name of ['first', 'second', 'first']) {
    open.wrap(name, (inner, id) => {
      steps.push(`${name} in`);
      const result = inner(`${id}!`);
      steps.push(`${name} out`);
      return result;
    });
  }
  (globalThis as unknown as { openForTest: typeof open }).openForTest('x');
  expect(steps).toEqual(['second in', 'first in', 'x!!', 'first out', 'second out']);
});

test('what is derived from the data is rebuilt after a change, and only then', () => {
  expect(getPerfDataStamp()).toBe('0:0:1');
  // Assigning the list announces nothing, hence the bump below. Client 1 is deleted and passed
  // over; 2 matches despite the spaces around its name and wins over 3, which has its name only in
  // `name`.
  state.clients = [
    { id: '1', client_name: '한빛광고', is_deleted: true },
    { id: '2', client_name: ' 한빛광고 ' },
    { id: '3', name: '한빛광고' },
  ];
  bumpCalDataRev();
  const map = _getFastClientByNameMap();
  expect(map.get('한빛광고')?.id).toBe('2');
  expect(_getFastClientByNameMap()).toBe(map);
  // The rows are the same as before: the announcement alone makes the map be built anew.
  announceRows('cal_clients', 'local');
  expect(_getFastClientByNameMap()).not.toBe(map);
});

test('a debounced call runs once, after the last one, key by key', () => {
  vi.useFakeTimers();
  const calls: string[] = [];
  // The calls come at 0, 50 and 100 ms, and each restarts the wait of 120 ms. `search` is
  // therefore due at 220: it is still missing at 219 and there one step later. Counted from the
  // first call, it would have run at 120.
  for (const at of [0, 50, 50]) {
    vi.advanceTimersByTime(at);
    debounceCall('search', () => calls.push('search'));
  }
  debounceCall('other', () => calls.push('other'), 10);
  vi.advanceTimersByTime(119);
  expect(calls).toEqual(['other']);
  vi.advanceTimersByTime(1);
  expect(calls).toEqual(['other', 'search']);
  vi.useRealTimers();
});

// Buddha's birthday follows the lunar calendar and meets Children's Day in 2025, so both names are
// joined; in 2029 the fixed one stands alone.
test.each([
  ['2025-05-05', '어린이날·석탄일'],
  ['2029-05-05', '어린이날'],
  ['2026-06-03', '지방선거일'],
  ['2026-04-01', undefined],
  ['', undefined],
])('holiday of %s', (day, name) => expect(getKoreanHolidayName(day)).toBe(name));

describe('quote data', () => {
  const items = [{ name: '채널간판', qty: 2, unitPrice: 850_000 }];
  // A bare list is taken as the items, and a memo that is no text becomes an empty one. Unreadable
  // text gives empty data and doesn't throw.
  test.each([
    ['a list as text', JSON.stringify(items), { items, files: [], memo: '' }],
    ['an object without lists', { memo: 0 }, { items: [], files: [], memo: '' }],
    ['unreadable text', '{', EMPTY_QUOTE_DATA],
    ['nothing', null, EMPTY_QUOTE_DATA],
  ])('%s', (_, quote_data, expected) => {
    expect(getEventQuoteData(job({ quote_data: quote_data as never }))).toEqual(expected);
  });
});

test('images survive the way to text and back', () => {
  for (const list of [[], ['data:image/png;base64,AA'], ['https://a/1.jpg', 'data:image/png;base64,AA']]) {
    expect(getEventImages(job({ image_data: serializeEventImages(list) }))).toEqual(list);
  }
  // Text that opens like a list but can't be parsed is kept as a single image, not dropped.
  expect(getEventImages(job({ image_data: '[깨진 글' }))).toEqual(['[깨진 글']);
  // Four base64 characters carry three bytes: 20,000 of them make 15,000 bytes.
  expect(estimateDataUrlKB(`data:x;base64,${'A'.repeat(20_000)}`)).toBe(15);
});

// From 10,000 on, the amount is divided by 10,000 and rounded to one decimal: 12,345.6789 becomes
// 12,345.7.
test.each([
  [0, ''],
  ['abc', ''],
  [9_999, '9,999원'],
  [15_000, '1.5만원'],
  [123_456_789, '12,345.7만원'],
])('short amount of %s', (amount, text) => expect(formatKRWShort(amount)).toBe(text));

test('a time that is none is shown as it stands', () => {
  expect(formatDateTimeKR('')).toBe('-');
  expect(formatDateTimeKR('어제')).toBe('어제');
});
