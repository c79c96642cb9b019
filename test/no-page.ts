/** Forms and their commands in Node alone, for tests that try many combinations. */
import { vi } from 'vitest';
import { announceRows } from '../src/core/data/derived';
import { state } from '../src/core/state';
import type { ClientRecord } from '../src/core/types';
import { USERS } from './fixtures';
import { booksOf } from './ledger';

/** The commands look for their window's node and its fields, of which there are none here. */
export function withoutPage(now: string): void {
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
  const nothing = () => null;
  vi.stubGlobal('document', { getElementById: nothing, querySelector: nothing, body: { dataset: {} } });
  vi.stubGlobal('window', { addEventListener: nothing });
  state.currentUser = USERS.admin;
}

/** A firm with these clients and empty books. Call `vi.useRealTimers()` after the test. */
export function openFirm(clients: readonly ClientRecord[], now = '2026-03-10T09:00:00+09:00'): void {
  withoutPage(now);
  state.clients = [...clients];
  state.auditLogs = [];
  announceRows('cal_clients', 'remote');
  booksOf();
}
