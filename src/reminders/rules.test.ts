/*
 * Checks the reminder rules on sample events: the order of a day's briefing, whose rights decide
 * which prices a mail shows, and whether a bought item still raises an alert. The cases share the
 * global state, so a case that replaces state.events calls announceAllRows before it asks the
 * rules anything.
 */
import { expect, test } from 'vitest';
import { anEvent, TODAY, USERS } from '../../test/fixtures';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import { buildPreAlertHtml } from './mail-bodies';
import { briefingEventsOf, findDueAlerts } from './rules';

test('the morning mail follows the day', () => {
  state.events = ['15:00', '10:00'].map((start_time) => anEvent({ all_day: false, start_time }));
  announceAllRows();
  expect(briefingEventsOf(USERS.staff, TODAY).map((event) => event.start_time)).toEqual(['10:00', '15:00']);
});

test('a mail tells prices by its recipient’s rights, whoever sends it', () => {
  const event = anEvent({ title: '간판 교체 350만원', description: '잔금 120만 받기' });
  const alert = { event, day: TODAY, minutes: 30, left: 30 };
  for (const sender of [USERS.admin, USERS.staff]) {
    state.currentUser = sender;
    expect(buildPreAlertHtml(USERS.admin, alert)).toMatch(/350만원.*120만/);
    expect(buildPreAlertHtml(USERS.staff, alert)).not.toMatch(/350만|120만/);
  }
  state.currentUser = null;
});

test('nobody is reminded of what was bought and paid', () => {
  const bought = { payment_status: 'expense', expense_amount: 22_000, all_day: false, start_time: '10:00' };
  // At 09:30 both events start in 30 minutes. The one with 22,000 of 22,000 paid drops out, the
  // one with 0 paid stays.
  state.events = [22_000, 0].map((paid_amount) => anEvent({ ...bought, paid_amount }));
  announceAllRows();
  const due = findDueAlerts(new Date(`${TODAY}T09:30:00`));
  expect(due.map(({ event }) => event.paid_amount)).toEqual([0]);
});
