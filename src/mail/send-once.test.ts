/*
 * Runs `sendOnce` and `sendUnclaimed` with deliveries whose answers each test picks, and checks
 * both the result and the log rows. `state.emailLogs` starts empty for each test and carries a
 * key's history from call to call within it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Outcome } from '../../main/channels';
import { state } from '../core/state';
import { type MailRequest, newMail } from './log';
import { sendOnce, sendUnclaimed } from './send-once';

const request: MailRequest = {
  dedupeKey: 'STMT_1',
  mailType: 'statement_auto',
  user: { name: '하늘카페', email: 'a@b.kr' },
  subject: '3월',
  html: '',
};

beforeEach(() => {
  state.emailLogs = [];
  // Timers stay real, so code that awaits one still goes on while the clock stands still.
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => vi.useRealTimers());

async function statusAfter(minutes: number, answer: Outcome, byHand = false) {
  // Steps add up: 0, 0.5 and 0.5 stand at one minute.
  vi.setSystemTime(Date.now() + minutes * 60_000);
  const result = await sendOnce(request, async () => answer, { byHand });
  return result.status === 'refused' && result.isFinal ? 'final' : result.status;
}

test('a key gets three attempts in one row, one on each of the next days, and none once it is sent', async () => {
  const seen = [];
  // Attempts fall at 0, 1, 6 and 1446 minutes, the last exactly a day after the third.
  for (const minutes of [0, 0.5, 0.5, 4, 1, 60, 23 * 60, 60])
    seen.push(await statusAfter(minutes, { ok: false }));
  // By hand the delay is skipped, but a sent key still stops the second call.
  seen.push(await statusAfter(0, { ok: true }, true), await statusAfter(0, { ok: true }, true));
  expect(seen).toEqual([
    'refused',
    'waiting',
    'refused',
    'waiting',
    'final',
    'waiting',
    'final',
    'waiting',
    'sent',
    'already-sent',
  ]);
  // Four refusals and the sending by hand make 5.
  expect(state.emailLogs).toMatchObject([{ status: 'sent', attempt_count: 5, last_error: '' }]);
});

test('a mail that may have arrived is not sent again by itself', async () => {
  expect(await statusAfter(0, { ok: false, maybeSent: true })).toBe('final');
  expect(await statusAfter(60, { ok: true })).toBe('given-up');
});

test('calls that overlap deliver once, also by hand', async () => {
  const deliver = vi.fn(async () => ({ ok: true as const }));
  await Promise.all([sendOnce(request, deliver), sendOnce(request, deliver, { byHand: true })]);
  expect(deliver).toHaveBeenCalledOnce();
});

test('a mail that goes out without the cloud leaves one row, which says so', async () => {
  state.emailLogs = [newMail(request)];
  // The row with the request's key is replaced by one whose key ends in the time.
  expect(await sendUnclaimed(request, async () => ({ ok: true }))).toMatchObject({ status: 'sent' });
  expect(state.emailLogs).toMatchObject([{ status: 'sent', recipient_email: 'a@b.kr' }]);
});
