/*
 * Checks that a change of revision or an announced table renews what is cached from the clients,
 * and, under fake timers, when debounced calls run.
 */
import { expect, test, vi } from 'vitest';
import { _getFastClientByNameMap } from '../../books/party/client-index';
import { state } from '../state';
import { announceRows } from './derived';
import { bumpCalDataRev, debounceCall, getPerfDataStamp } from './redraw';

test('what is derived from the data is rebuilt after a change, and only then', () => {
  expect(getPerfDataStamp()).toBe('0:0:1');
  // Trimmed, all three names are equal: the deleted row is passed over, and '2' is expected to win
  // over the later '3'.
  state.clients = [
    { id: '1', client_name: '한빛광고', is_deleted: true },
    { id: '2', client_name: ' 한빛광고 ' },
    { id: '3', name: '한빛광고' },
  ];
  bumpCalDataRev();
  const map = _getFastClientByNameMap();
  expect(map.get('한빛광고')?.id).toBe('2');
  expect(_getFastClientByNameMap()).toBe(map);
  announceRows('cal_clients', 'local');
  expect(_getFastClientByNameMap()).not.toBe(map);
});

test('a debounced call runs once, after the last one, key by key', () => {
  vi.useFakeTimers();
  const calls: string[] = [];
  // The calls come at 0, 50 and 100 ms, and each restarts the default 120 ms, so 'search' is due
  // at 220, while 'other' is due at 110.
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
