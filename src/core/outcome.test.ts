/*
 * Checks when `noteOnWaiting` speaks up, by setting the shared cloud and connection status
 * directly.
 */
import { expect, onTestFinished, test } from 'vitest';
import { noteOnWaiting } from './outcome';
import { cloud } from './sync/transfer/client';
import { showConnection } from './sync/transfer/status';

test('what the cloud has not confirmed is said to wait, also before the lost connection is noticed', () => {
  // Registered before anything is changed, so the shared status is put back even when an
  // expectation fails.
  onTestFinished(() => {
    cloud.scoped = null;
    showConnection('waiting');
  });
  expect(noteOnWaiting('on-device'), 'a firm without a cloud').toBe('');
  cloud.scoped = {} as typeof cloud.scoped;
  showConnection('online');
  // One unconfirmed part is enough, even while the status still says `online`.
  expect(noteOnWaiting('synced', 'on-device')).toContain('대기');
  expect(noteOnWaiting('synced')).toBe('');
});
