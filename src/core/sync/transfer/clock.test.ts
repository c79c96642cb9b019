/*
 * Checks that a wrong clock is corrected, then believed once set right, without another
 * compareClock call.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { compareClock, isClockWrong, presentTime } from './clock';

afterEach(() => void vi.useRealTimers());

test('a clock that was wrong at the last visit is believed as soon as it has been put right', () => {
  const present = Date.parse('2026-12-31T09:00:00Z');
  // performance.now() stays real, so the jump of Date alone reads as the clock being set.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2015-01-01T00:00:00Z') });
  compareClock(new Date(present).toISOString());
  expect([isClockWrong(), presentTime()]).toEqual([true, present]);
  vi.setSystemTime(present);
  expect([isClockWrong(), presentTime()]).toEqual([false, present]);
});
