/** What has begun in a firm ends in it, however slow the disk and the mail server are, though its user is on the way out. */
import { beforeEach, expect, test, vi } from 'vitest';
import { backsUp } from '../src/backups/parts';
import { applyRestoredSnapshotData } from '../src/backups/restore';
import { buildFullBackupSnapshotPayload } from '../src/backups/snapshot';
import { state } from '../src/core/state';
import { openStore } from '../src/core/store';
import { nextTask } from '../src/core/values/slices';
import { sendOnce } from '../src/mail/send-once';
import { anEvent, aUser } from './fixtures';

/** What a work record and the mail server's answer wait for. */
let isReady: Promise<void>;
let answer = () => {};
beforeEach(() => {
  isReady = new Promise((resolve) => {
    answer = resolve;
  });
});

vi.mock('../src/core/toast');
vi.mock('../src/core/device/device-db', async (original) => ({
  ...(await original<object>()),
  getTexts: async (_: string, [key]: string[]) => {
    if (key?.startsWith('work ')) await isReady;
    return new Map();
  },
  putTexts: async () => {},
}));

const kept = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => kept.get(key) ?? null,
  setItem: (key: string, text: string) => void kept.set(key, text),
  removeItem: (key: string) => void kept.delete(key),
});

/** Enters the second firm during this work, and comes back. Returns what the second one has of it. */
async function leaveDuring(begin: () => Promise<unknown>) {
  await openStore('first');
  const work = begin();
  const entered = openStore('second');
  // Its rows are read at once: it would long be open.
  for (let task = 0; task < 100; task++) await nextTask();
  answer();
  await Promise.all([work, entered]);
  const second = JSON.stringify([state.workspaceId, state.events, state.emailLogs]);
  await openStore('first');
  return second;
}

test('a restore', async () => {
  const restoredIn: string[] = [];
  backsUp('lists', {
    read: () => [],
    restore: () => void restoredIn.push(state.workspaceId),
    put: () => {},
  });
  const second = await leaveDuring(() => {
    const users = [aUser()];
    const events = [anEvent({ title: '복원된 일' })];
    const backup = { ...buildFullBackupSnapshotPayload(), users, events, parts: { lists: [] } };
    return applyRestoredSnapshotData(backup, 'test', 'restore', 'ours');
  });
  expect(restoredIn).toEqual(['first']);
  expect(second).toMatch(/^\["second"/);
  expect(second).not.toContain('복원된 일');
  expect(state.events.map(({ title }) => title)).toContain('복원된 일');
});

test('a mail', async () => {
  const second = await leaveDuring(() =>
    sendOnce(
      { dedupeKey: 'key', mailType: 'statement_auto', user: { email: 'a@b.kr' }, subject: '', html: '' },
      () => isReady.then(() => ({ ok: true })),
    ),
  );
  expect(second).not.toContain('a@b.kr');
  expect(state.emailLogs).toMatchObject([{ dedupe_key: 'key', status: 'sent' }]);
});
