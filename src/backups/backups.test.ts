/*
 * Runs the backup code against a pretended device: two maps stand in for localStorage and
 * IndexedDB, and switches on the shared `device` object make either of them small, absent or full.
 * The tests save copies through the real functions and then look both at the list these return and
 * at the raw keys in the maps. Others check the rules by which rows and mails are restored, what a
 * snapshot holds, and how the history words a change. The app's `state` is shared too, so a test
 * sets the parts it relies on.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { anEvent, TODAY } from '../../test/fixtures';
import { aDocument } from '../../test/ledger';
import { saveWorkRecord } from '../core/device/work-records';
import { state } from '../core/state';
import { IMAGE_LEFT_OUT } from '../core/sync';
import type { CalendarEvent } from '../core/types';
import {
  freeManualKey,
  freeSafetyKey,
  getBrowserDailyBackups,
  readBrowserBackup,
  saveBrowserDailyBackupSnapshot,
} from './browser';
import { tellChange } from './changes';
import { restoreMails, restoreRow } from './restore-rules';
import { runDailyBackup } from './save';
import { buildFullBackupSnapshotPayload } from './snapshot';

/**
 * `limit` is the longest single text that localStorage takes, not a total over its keys.
 */
const device = {
  limit: 0,
  hasIndexedDb: true,
  isDiskFull: false,
  local: new Map<string, string>(),
  indexedDb: new Map<string, string>(),
};

// Vitest lifts this above the imports, so the factory runs before `device` exists. It may name
// `device` only inside functions that are called later.
vi.mock('../core/device/device-db', () => {
  // One map serves all stores, with the store's name before the key. That lets a test count the
  // stored pictures by the prefix `media:`.
  const keysIn = (storeName: string, prefix: string) =>
    [...device.indexedDb.keys()].filter((key) => key.startsWith(`${storeName}:${prefix}`));
  return {
    putTexts: async (storeName: string, texts: Iterable<[string, string]>) => {
      // Two different failures: no database at all, and one whose disk is full. Only writing
      // fails; reading still works on whatever the map holds.
      if (!device.hasIndexedDb) throw new Error('none');
      if (device.isDiskFull) throw new DOMException('Failed to write blobs (IOError)', 'DataError');
      for (const [key, text] of texts) device.indexedDb.set(`${storeName}:${key}`, text);
    },
    getTexts: async (storeName: string, keys: Iterable<string>) =>
      new Map(
        [...keys].flatMap((key) => {
          const text = device.indexedDb.get(`${storeName}:${key}`);
          // A key that isn't stored is left out of the result instead of being mapped to
          // undefined.
          return text === undefined ? [] : [[key, text]];
        }),
      ),
    // Callers get keys without the store's name: `media:abc` loses 6 characters and becomes `abc`.
    listKeys: async (storeName: string, prefix: string) =>
      keysIn(storeName, prefix).map((key) => key.slice(storeName.length + 1)),
    deleteTexts: async (storeName: string, keys: Iterable<string>) => {
      for (const key of keys) device.indexedDb.delete(`${storeName}:${key}`);
    },
  };
});

vi.mock('../core/toast');
vi.mock('../core/store', async (original) => {
  // The fixed id is part of the storage keys that the tests below spell out. The rest of the store
  // stays real, except that no save is scheduled.
  const session = { id: 'my-desk' };
  return { ...(await original<object>()), currentSession: () => session, scheduleSave: () => {} };
});

vi.stubGlobal('localStorage', {
  getItem: (key: string) => device.local.get(key) ?? null,
  setItem(key: string, text: string) {
    // Throws before writing, as a full localStorage does, so the earlier text under that key
    // survives a failed write.
    if (text.length > device.limit) throw new Error('full');
    device.local.set(key, text);
  },
});

/**
 * 20,022 characters with its prefix; the limits in the test without IndexedDB are chosen around
 * this size.
 */
const PHOTO = `data:image/png;base64,${'A'.repeat(20_000)}`;
const job = (id: string, more: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id,
  title: id,
  start_date: '2026-12-01',
  ...more,
});
const days = (count: number) =>
  Array.from({ length: count }, (_, i) => `2026-11-${String(i + 1).padStart(2, '0')}`);

// `isDiskFull` is not reset here: the test that sets it also puts it back.
beforeEach(() => {
  Object.assign(device, { limit: 5_000_000, hasIndexedDb: true });
  device.local.clear();
  device.indexedDb.clear();
  state.events = [];
});

test('two weeks of copies are kept, one a day, whole and with their pictures', async () => {
  // The descriptions alone make 120,000 characters per copy, yet the list in localStorage must
  // stay below 10,000 for 14 copies. So the rows have to lie elsewhere.
  state.events = Array.from({ length: 400 }, (_, i) => job(`${i}`, { description: 'x'.repeat(300) }));
  state.events[0]!.image_data = PHOTO;
  for (const day of days(16)) await saveBrowserDailyBackupSnapshot(day, day);
  state.events[0]!.image_data = `${PHOTO}B`;
  await saveBrowserDailyBackupSnapshot('2026-11-16', 'again');

  const list = getBrowserDailyBackups();
  // Of 16 days the two oldest are gone, and the second save of the 16th has replaced the first:
  // 'again', then the 15th down to the 3rd, 14 in all.
  expect(list.map((entry) => entry.label)).toEqual(['again', ...days(15).slice(2).reverse()]);
  expect(device.local.get('zodaz_daily_backups_v1_my-desk')!.length).toBeLessThan(10_000);
  const pictures = await Promise.all(
    list.map(async (entry) => (await readBrowserBackup(entry))?.events[0]?.image_data),
  );
  expect(pictures).toEqual([`${PHOTO}B`, ...Array(13).fill(PHOTO)]);
  // Thirteen copies share one stored picture and 'again' has its own, so there are 2 and not 14.
  expect([...device.indexedDb.keys()].filter((key) => key.startsWith('media:'))).toHaveLength(2);

  state.events[0]!.image_data = '';
  // These days come before the 15th and 16th, which are still in the list with pictures. For no
  // picture to remain, those two must give way: the order of saving counts, not the date.
  for (const day of days(14)) await saveBrowserDailyBackupSnapshot(day, day);
  expect([...device.indexedDb.keys()].filter((key) => key.startsWith('media:'))).toEqual([]);
});

test('neither restores nor backups by hand push out or replace the daily ones', async () => {
  for (const day of days(14)) await saveBrowserDailyBackupSnapshot(day, day);
  for (let times = 0; times < 16; times++) await saveBrowserDailyBackupSnapshot(freeSafetyKey(), 'safety');
  for (let times = 0; times < 16; times++) await saveBrowserDailyBackupSnapshot(freeManualKey(), 'by hand');
  const labels = getBrowserDailyBackups().map(({ label }) => label);
  const countOf = (kind: string) => labels.filter((label) => label === kind).length;
  // Each kind has its own room for 14: of 16 safety copies and 16 made by hand two each are
  // dropped, and the 14 daily ones all stay.
  expect([countOf('safety'), countOf('by hand'), labels]).toEqual([14, 14, expect.arrayContaining(days(14))]);
});

// The columns are the limit, the copies left afterwards, and whether the new one lacks its
// picture. At 23,500 the picture fits and leaves about 3,400 characters for the rest; at 20,000 it
// can't fit even alone, so the copy is made without it.
test.each([
  ['room for all', 5_000_000, 14, false],
  ['room for a few', 23_500, 6, false],
  ['room without the picture', 20_000, 7, true],
  ['room for one', 1500, 1, true],
  ['no room', 100, 0, undefined],
])('without IndexedDB, %s', async (_, limit, kept, isLight) => {
  device.hasIndexedDb = false;
  for (const day of days(14)) await saveBrowserDailyBackupSnapshot(day, day);
  state.events = [job('a', { image_data: PHOTO })];
  // Lowered only after 14 copies without events were stored, so the last save is the one that has
  // to make room.
  device.limit = limit;
  const entry = await saveBrowserDailyBackupSnapshot('2026-12-01', 'last');
  expect(entry?.lightweight).toBe(isLight);
  // A save that gave no entry counts as 0, whatever the list still holds from before.
  expect(entry ? getBrowserDailyBackups().length : 0).toBe(kept);
});

test.each([
  [
    'fields that came later are emptied',
    {},
    { client_name: 'x', attendees: ['u'] },
    { client_name: null, attendees: [] },
  ],
  ['what no row can do without stays', {}, { scope: 'shared' }, { scope: 'shared' }],
  [
    'a picture left out of the history is the present one',
    { image_data: IMAGE_LEFT_OUT },
    { image_data: 'now' },
    { image_data: 'now' },
  ],
  ['an old picture comes back', { image_data: 'then' }, { image_data: 'now' }, { image_data: 'then' }],
  ['the mark of an unsent change goes', { _pendingSync: 5 }, {}, { _pendingSync: undefined }],
])('%s', (_, before: Partial<CalendarEvent>, now: Partial<CalendarEvent>, expected) => {
  // The first argument is the old row and the second the present one. `toMatchObject` compares
  // just the fields named in the table.
  expect(restoreRow(job('a', before), job('a', now))).toMatchObject(expected);
});

test('a daily backup takes the bills of quantities along', async () => {
  // The id has to be that of the mocked session, or the backup would look for the records
  // elsewhere.
  await saveWorkRecord('my-desk', 'zodaz_boq_projects_v1', [{ id: 'np_1', title: '시청' }]);
  await runDailyBackup();
  expect(await readBrowserBackup(getBrowserDailyBackups()[0]!)).toMatchObject({
    workRecords: { zodaz_boq_projects_v1: [{ title: '시청' }] },
  });
});

test('a restore sends no mail twice', () => {
  // The backup's mails come first, then the present ones. What was sent since stays sent, and a
  // new one stays pending. One that waits only in the backup comes back as failed, so that it
  // doesn't go out by itself.
  const mails = restoreMails(
    [
      { id: 'gone out since', status: 'pending' },
      { id: 'forgotten', status: 'pending' },
    ],
    [
      { id: 'gone out since', status: 'sent' },
      { id: 'new', status: 'pending' },
    ],
  );
  expect(mails.map(({ id, status }) => [id, status])).toEqual([
    ['gone out since', 'sent'],
    ['new', 'pending'],
    ['forgotten', 'failed'],
  ]);
});

test('a backup holds the newest of the logs and no marks', () => {
  state.events = [job('a', { _pendingSync: 5, _isSeed: true })];
  state.auditLogs = Array.from({ length: 200 }, (_, i) => ({
    id: `${i}`,
    action_type: 'X',
    target_type: 'event',
  }));
  // The trip through JSON gives what a written file would hold.
  const { events, auditLogs } = JSON.parse(JSON.stringify(buildFullBackupSnapshotPayload()));
  expect(events).toEqual([job('a')]);
  expect(auditLogs).toHaveLength(150);
});

test.each([
  ['no room', { limit: 0, hasIndexedDb: false }],
  ['a full disk', { isDiskFull: true }],
])('a daily backup that found %s does not count, and is made later that day', async (_, trouble) => {
  // Without fake timers this sets the date alone, so promises and timeouts go on as usual. Month
  // 11 is December.
  vi.setSystemTime(new Date(2026, 11, 1, 9));
  state.events = [job('a', { description: 'x'.repeat(120_000) })];
  // Cleared because an earlier test has already run a daily backup.
  state.lastAutoBackupDate = '';
  Object.assign(device, trouble);
  await runDailyBackup();
  expect(state.lastAutoBackupDate).toBe('');
  // In the first row IndexedDB stays absent, so the second run has to manage with localStorage; in
  // the other the disk takes writes again.
  Object.assign(device, { limit: 5_000_000, isDiskFull: false });
  vi.setSystemTime(new Date(2026, 11, 1, 10));
  await runDailyBackup();
  vi.useRealTimers();
  expect(state.lastAutoBackupDate).toBe('2026-12-01');
  // Exactly one entry: the failed run must leave none behind.
  expect(getBrowserDailyBackups()).toMatchObject([{ label: '일일자동백업_2026-12-01' }]);
});

test('the history says what a change did, so that the right one is taken back', () => {
  const before = anEvent({ amount: 385_000, client_name: '하늘카페' });
  const changes = [
    { amount: 330_000 },
    { start_date: '2026-04-01', client_name: '' },
    { description: '야간' },
  ];
  // An emptied field reads as 없음, several changes are joined in one line, and a change of the
  // description alone gives an empty text.
  expect(
    changes.map((fields) => tellChange({ before_data: before, after_data: { ...before, ...fields } })),
  ).toEqual(['금액 385,000원 → 330,000원', `날짜 ${TODAY} → 2026-04-01 · 거래처 하늘카페 → 없음`, '']);
  const bought = aDocument('purchase', 330_000);
  expect(tellChange({ before_data: bought, after_data: { ...bought, paid_amount: 330_000 } })).toBe(
    '지급한 금액 0원 → 330,000원',
  );
});
