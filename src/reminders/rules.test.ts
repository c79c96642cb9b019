import { expect, test } from 'vitest';
import { anEvent, TODAY, USERS } from '../../test/fixtures';
import { announceAllRows } from '../core/derived';
import { state } from '../core/state';
import { briefingEventsOf } from './rules';

test('the morning mail follows the day', () => {
  state.events = ['15:00', '10:00'].map((start_time) => anEvent({ all_day: false, start_time }));
  announceAllRows();
  expect(briefingEventsOf(USERS.staff, TODAY).map((event) => event.start_time)).toEqual(['10:00', '15:00']);
});
