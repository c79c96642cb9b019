/*
 * Plays a device that loses its connection, outlasts its access token and comes back. Timers,
 * `fetch` and `WebSocket` are faked, so hours pass at once and `isOnline` alone decides whether a
 * request gets through. The session must work at first, fail while offline, and work again after
 * the renewal.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { state } from '../../state';
import { buildClient, cloud, renewClientAfterFailedRefresh } from './client';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a device that was offline for longer than its access token lasts signs in again at once', async () => {
  vi.useFakeTimers();
  const user = { id: 'device', aud: 'authenticated', app_metadata: {}, user_metadata: {}, created_at: '' };
  const token = { access_token: 'a.b.c', token_type: 'bearer', expires_in: 3600, refresh_token: 'r', user };
  let isOnline = true;
  vi.stubGlobal('WebSocket', class {});
  vi.stubGlobal('fetch', async () => {
    if (!isOnline) throw new TypeError('Failed to fetch');
    return Response.json(token);
  });
  state.config = { ...state.config, supabaseUrl: 'http://127.0.0.1:9', supabaseAnonKey: 'key' };
  await buildClient()!.auth.signInAnonymously();
  const failure = async () => {
    const asking = cloud.raw!.auth.getSession();
    // The client waits between its attempts to refresh. On fake timers those waits end only when
    // time is moved on, so `asking` is awaited after that.
    await vi.advanceTimersByTimeAsync(40_000);
    return (await asking).error;
  };
  expect(await failure()).toBeNull();
  isOnline = false;
  // 4,000,000 ms are 4,000 s, more than the 3,600 s that the token lasts.
  await vi.advanceTimersByTimeAsync(4_000_000);
  expect(await failure()).toBeTruthy();
  isOnline = true;
  await renewClientAfterFailedRefresh();
  // No time is moved on here, so an answer that still depended on a retry timer would hang the
  // test.
  expect((await cloud.raw!.auth.getSession()).error).toBeNull();
});
