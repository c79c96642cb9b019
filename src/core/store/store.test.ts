/*
 * Plays a whole device in memory and checks what survives restarts, crashes, full storage and
 * several windows. `openPage` loads fresh modules against the shared `device` and `hostFile`, so
 * two open pages act as two windows and a later one as a restart. A test typically changes `state`
 * or calls a row function, saves, and compares what another page then loads. Failures are staged
 * through a small `limit`, a `beforeIndexedDb` that rejects or never settles, or a host that
 * refuses. The storage outlives a page but not a test: `beforeEach` replaces it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { STORE_UNREADABLE } from '../../../main/channels';
import type { CalendarEvent } from '../types';

/** One device: localStorage with a limit, IndexedDB, and on a desktop the host's file. */
const device = {
  limit: 5_000_000,
  local: new Map<string, string>(),
  indexedDb: new Map<string, string>(),
  /** What IndexedDB does before it answers. */
  beforeIndexedDb: async () => {},
  /** The keys of the rows that the last transaction wrote. */
  written: [] as string[],
  fullReads: 0,
};

// The functions look up `device` when they are called, so a test can swap a map or
// `beforeIndexedDb` under a page that is already open.
vi.mock('../device/device-db', () => {
  const get = (storeName: string, key: string) => device.indexedDb.get(`${storeName}:${key}`);
  return {
    async putTexts(storeName: string, texts: Iterable<[string, string | Blob]>) {
      // Taken before the wait: a write that is still waiting when the map is replaced ends in the
      // old map, not in the new one.
      const { indexedDb } = device;
      await device.beforeIndexedDb();
      for (const [key, text] of texts) {
        indexedDb.set(`${storeName}:${key}`, text instanceof Blob ? await text.text() : text);
      }
    },
    async commitTexts(guardKey: string, isExpected: (text?: string) => boolean, texts: Map<string, string>) {
      await device.beforeIndexedDb();
      // Nothing is awaited between this check and the last write, so two windows can't get in
      // between each other, as in a real transaction.
      if (!isExpected(get('stores', guardKey))) return false;
      for (const [key, text] of texts) {
        if (text === undefined) device.indexedDb.delete(`stores:${key}`);
        else device.indexedDb.set(`stores:${key}`, text);
      }
      // Log and head keys don't contain a table name and drop out. A deleted row counts as
      // written, because its key is in `texts` with an undefined text.
      device.written = [...texts.keys()].filter((key) => key.includes(' cal_'));
      return true;
    },
    async getTextsByPrefix(storeName: string, prefix: string) {
      await device.beforeIndexedDb();
      // Counts reads of all records by prefix. A start from the checkpoint goes through
      // `getBlobAndText` and `getTexts` and leaves this number alone.
      device.fullReads++;
      const keys = [...device.indexedDb.keys()].filter((key) => key.startsWith(`${storeName}:${prefix}`));
      return new Map(keys.map((key) => [key.slice(storeName.length + 1), device.indexedDb.get(key)]));
    },
    async getTexts(storeName: string, keys: Iterable<string>) {
      await device.beforeIndexedDb();
      // A missing key is left out of the map, since callers such as `loadMedia` ask with `has`.
      return new Map([...keys].flatMap((key) => (get(storeName, key) ? [[key, get(storeName, key)!]] : [])));
    },
    async getBlobAndText(storeName: string, blobKey: string, textKey: string) {
      await device.beforeIndexedDb();
      const text = get(storeName, blobKey);
      // The map holds text throughout, so the checkpoint becomes a blob again here, for the reader
      // that streams it.
      return [text && new Blob([text]), get(storeName, textKey)];
    },
    listKeys: async (storeName: string, prefix: string) =>
      [...device.indexedDb.keys()]
        .filter((key) => key.startsWith(`${storeName}:${prefix}`))
        .map((key) => key.slice(storeName.length + 1)),
    async deleteTexts(storeName: string, keys: Iterable<string>) {
      for (const key of keys) device.indexedDb.delete(`${storeName}:${key}`);
    },
  };
});

const localStorage = {
  get length() {
    return device.local.size;
  },
  key: (i: number) => [...device.local.keys()][i] ?? null,
  getItem: (key: string) => device.local.get(key) ?? null,
  removeItem: (key: string) => void device.local.delete(key),
  setItem(key: string, text: string) {
    // Keys count as well as values, and the old value under the same key doesn't, as it is about
    // to be replaced. The error comes before the map is touched, so a refused write leaves the old
    // text.
    let size = key.length + text.length;
    for (const [other, value] of device.local) if (other !== key) size += other.length + value.length;
    if (size > device.limit) throw new Error('QuotaExceededError');
    device.local.set(key, text);
  },
};

/** A page of this device: modules of its own, the storage shared. */
async function openPage(workspaceId = 'nv-1') {
  // From here on, imports give new modules with a `state` of their own. Pages opened earlier keep
  // theirs, which makes them separate windows.
  vi.resetModules();
  // `leave` holds on to this target, so it reaches its own page even after a later one has
  // replaced the global `window`.
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  const { state } = await import('../state');
  const store = await import('.');
  const rows = await import('../data/rows');
  state.workspaceId = workspaceId;
  await store.loadStoreLocally();
  // A test thus begins with a page whose first state has been through a save. It also means that a
  // page which loaded too little would store that at once.
  await store.saveStoreLocally(true);
  // Sorted, so these comparisons say nothing about the order of the list.
  const titles = () => state.events.map((event) => event.title).sort();
  return { state, titles, leave: () => window.dispatchEvent(new Event('pagehide')), ...store, ...rows };
}

/**
 * Runs on through all tests, so a job made later has the later `updated_at` and wins a merge.
 * Minutes past 59 roll over into hours: the 61st job has 01:01.
 */
let minute = 0;
const job = (id: string, title = id, more: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id,
  title,
  start_date: '2026-12-01',
  updated_at: new Date(Date.UTC(2026, 11, 1, 0, ++minute)).toISOString(),
  ...more,
});

const hostFile = { saved: null as string | null, writable: true };
const desktop = {
  loadLocalDb: async () => hostFile.saved,
  saveLocalDb: async (text: string) => {
    // This failure is an answer and not an exception. The test of a host that can't write also
    // covers one that throws.
    if (!hostFile.writable) return { ok: false, error: 'ENOSPC' };
    hostFile.saved = text;
    return { ok: true };
  },
};

/** A page that saved after the end of its test would do so on the next test's device. */
const timers = new Set<ReturnType<typeof setTimeout>>();
/**
 * Kept from before the stub, which would otherwise call itself.
 */
const startTimer = setTimeout;

// `written` and `fullReads` are not reset here, so a test that counts full reads sets the number
// to 0 itself.
beforeEach(() => {
  device.limit = 5_000_000;
  device.beforeIndexedDb = async () => {};
  device.local = new Map();
  device.indexedDb = new Map();
  hostFile.saved = null;
  hostFile.writable = true;
  vi.stubGlobal('localStorage', localStorage);
  vi.stubGlobal('setTimeout', (...args: Parameters<typeof setTimeout>) => {
    const timer = startTimer(...args);
    timers.add(timer);
    return timer;
  });
});
afterEach(() => {
  for (const timer of timers) clearTimeout(timer);
  timers.clear();
  // Also takes away `calendarApp` and `window`, so the next test starts without a host unless it
  // stubs one.
  vi.unstubAllGlobals();
});

test('a new workspace starts with someone to log in as, and its seed is the same at the next start', async () => {
  const first = await openPage();
  expect(first.state.users).toMatchObject([{ name: '관리자', role: 'admin' }]);
  expect(first.state.events).toHaveLength(1);
  const again = await openPage();
  expect(again.state.events).toEqual(first.state.events);
});

test('photos leave localStorage, and a store without room there comes back from IndexedDB', async () => {
  const photo = `data:image/jpeg;base64,${'A'.repeat(400_000)}`;
  const page = await openPage();
  page.state.events = [
    job('a', 'a', { image_data: photo, quote_data: { items: [], files: [], memo: photo } }),
  ];
  await page.saveStoreLocally(true);
  // The photo is over 400,000 characters and occurs twice in the row, so this holds just when both
  // places have given it up.
  expect(device.local.get(page.getLocalDbKey())!.length).toBeLessThan(5000);
  expect((await openPage()).state.events[0]).toMatchObject({
    image_data: photo,
    quote_data: { memo: photo },
  });

  device.limit = 2000;
  page.state.events.push(job('b'), job('c', 'c'.repeat(3000)));
  await page.saveStoreLocally(true);
  // A title of 3,000 letters can't fit into 2,000. The outdated text has to go as well, and the
  // next start draws on IndexedDB.
  expect(device.local.has(page.getLocalDbKey())).toBe(false);
  expect((await openPage()).state.events.map((event) => event.id)).toEqual(['a', 'b', 'c']);
});

test('a full localStorage drops the oldest browser backups first', async () => {
  const backups = [
    { savedAt: '2026-12-02', data: 'x'.repeat(3000) },
    { savedAt: '2026-12-01', data: 'x'.repeat(3000) },
  ];
  device.local.set('zodaz_daily_backups_v1_nv-1', JSON.stringify(backups));
  // The two backups take over 6,000 of these 8,000. The store with its title of 1,500 letters gets
  // its room from the backup of 2026-12-01, though that one stands second in the list.
  device.limit = 8000;
  const page = await openPage();
  page.state.events = [job('a', 'x'.repeat(1500))];
  await page.saveStoreLocally(true);
  expect(JSON.parse(device.local.get('zodaz_daily_backups_v1_nv-1')!)).toEqual([backups[0]]);
  expect(device.local.get(page.getLocalDbKey())).toContain('xxx');
});

test('after a power cut the host file is the later copy: its changes and deletions hold', async () => {
  vi.stubGlobal('calendarApp', desktop);
  const page = await openPage();
  page.state.events = [job('kept', 'old'), job('deleted')];
  await page.saveStoreLocally(true);
  const onDisk = new Map(device.local);
  page.state.events = [job('kept', 'new'), job('added')];
  await page.saveStoreLocally(true);
  // Puts localStorage back to the first save while the host file keeps the second. Simply uniting
  // the two copies would bring `deleted` back.
  device.local.clear();
  for (const [key, text] of onDisk) device.local.set(key, text);
  expect((await openPage()).titles()).toEqual(['added', 'new']);
});

test('a host that cannot write is no success, but the device keeps its own copy', async () => {
  vi.stubGlobal('calendarApp', desktop);
  const page = await openPage();
  const toasts: string[] = [];
  const { showToast } = await import('../toast');
  showToast.wrap('test', (_, text) => void toasts.push(text));
  hostFile.writable = false;
  page.state.events = [job('a')];
  await page.saveStoreLocally(true);
  expect((await openPage()).titles()).toEqual(['a']);
  // All photos together are longer than a text can be.
  vi.stubGlobal('calendarApp', {
    ...desktop,
    saveLocalDb() {
      throw new RangeError('Invalid string length');
    },
  });
  page.state.events = [job('b')];
  await page.saveStoreLocally(true);
  // One message for each way to fail: the error that the host returned, then the one that it
  // threw.
  expect(toasts).toEqual([expect.stringContaining('ENOSPC'), expect.stringContaining('너무 많아 한 파일에')]);
  expect((await openPage()).titles()).toEqual(['b']);
  vi.stubGlobal('calendarApp', desktop);
  device.limit = 0;
  vi.stubGlobal('indexedDB', undefined);
  // Now no place is left: localStorage has a limit of 0, the host is still not writable from
  // above, and IndexedDB throws. A save that reached none of them has to reject.
  device.indexedDb.set = () => {
    throw new Error('full');
  };
  await expect(page.saveStoreLocally(true)).rejects.toThrow();
  device.indexedDb = new Map();
});

test('two windows: what each changed, added and deleted is in both, whoever saves last', async () => {
  const one = await openPage();
  one.state.events = [job('both'), job('from one'), job('goes')];
  await one.saveStoreLocally(true);
  const two = await openPage();
  two.state.events = two.state.events.filter((event) => event.id !== 'goes');
  two.state.events.push(job('new in two'));
  Object.assign(two.state.events.find((event) => event.id === 'both')!, job('both', 'changed in two'));
  await two.saveStoreLocally(true);
  // `one` still has `goes` and the old `both` in its list. Its save has to take in what `two`
  // stored, or it would undo the deletion and the edit.
  one.state.events.push(job('new in one'));
  await one.saveStoreLocally(true);
  const all = ['changed in two', 'from one', 'new in one', 'new in two'];
  expect(one.titles()).toEqual(all);
  await two.loadStoreLocally();
  expect(two.titles()).toEqual(all);
});

test('a save that waits while the workspace changes goes to the firm it belongs to', async () => {
  const page = await openPage('firm-a');
  page.state.events = [job('a')];
  // Not awaited and without `true`, so the save is still due when `openStore` replaces the lists
  // in `state`.
  void page.saveStoreLocally();
  await page.openStore('firm-b');
  page.state.events = [job('b')];
  await page.saveStoreLocally(true);
  expect((await openPage('firm-a')).titles()).toEqual(['a']);
  expect((await openPage('firm-b')).titles()).toEqual(['b']);
});

test('a workspace that was named after it was loaded can be left', async () => {
  const page = await openPage('nv-1');
  page.state.workspaceName = '한빛광고';
  await page.saveStoreLocally(true);
  // The name is part of the head that `isSaved` compares, so the one set by this callback must not
  // be held against the workspace that is being left.
  await page.openStore('nv-2', () => {
    page.state.workspaceName = '다른 회사';
  });
  expect(page.currentSession()?.id).toBe('nv-2');
});

test('without a host, a power cut takes nothing that was saved: localStorage is written to disk late', async () => {
  const page = await openPage();
  const onDisk = new Map(device.local);
  page.state.events = [job('typed')];
  await page.saveStoreLocally(true);
  // The snapshot is older than the save and there is no host, so `typed` can come back from
  // IndexedDB alone.
  device.local = onDisk;
  expect((await openPage()).titles()).toEqual(['typed']);
});

test('a device without any room keeps the last copy that it has', async () => {
  const page = await openPage();
  page.state.events = [job('old')];
  await page.saveStoreLocally(true);
  device.indexedDb.clear();
  device.beforeIndexedDb = () => Promise.reject(new Error('refused'));
  // The text in localStorage is the last copy by now, and the new one is too long for the limit.
  // The attempt must not cost the old text.
  device.limit = 3000;
  page.state.events.push(job('new', 'x'.repeat(3000)));
  await expect(page.saveStoreLocally(true)).rejects.toThrow();
  // This start succeeds although IndexedDB still refuses, because the text in localStorage is
  // complete and refers to no pictures.
  expect((await openPage()).titles()).toEqual(['old']);
});

test.each([{ host: desktop }, { host: undefined }])('a full disk: $host', async ({ host }) => {
  if (host) vi.stubGlobal('calendarApp', host);
  const page = await openPage();
  const { beforeIndexedDb } = device;
  device.beforeIndexedDb = () => Promise.reject(new DOMException('no room', 'QuotaExceededError'));
  hostFile.writable = false;
  // localStorage takes everything, but none of it reaches the disk.
  const onDisk = new Map(device.local);
  // localStorage did take the row, but that doesn't count as saved while neither IndexedDB nor a
  // host has it.
  expect(await page.addRow('cal_events', job('a'))).toBe('failed');
  expect(await page.addRow('cal_events', job('b'))).toBe('failed');
  device.beforeIndexedDb = beforeIndexedDb;
  hostFile.writable = true;
  device.local = onDisk;
  // Writes more than its own row: `a` and `b` are still in the backlog after their failures and
  // must go along.
  expect(await page.addRow('cal_events', job('c'))).toBe('on-device');
  expect((await openPage()).titles()).toEqual(expect.arrayContaining(['a', 'b', 'c']));
});

// In the first case localStorage has the rows but not the photo. In the second, 4,000 letters
// don't fit into 3,000, so IndexedDB has the store to itself.
test.each([
  ['photo', 5_000_000, 'A'.repeat(20_000)],
  ['store that lies there alone', 3000, 'A'.repeat(4000)],
])('IndexedDB that fails at the start costs no %s', async (_, limit, photo) => {
  device.limit = limit;
  const page = await openPage();
  page.state.events = [job('a', 'a', { image_data: photo })];
  await page.saveStoreLocally(true);
  const { beforeIndexedDb } = device;
  device.beforeIndexedDb = () => Promise.reject(new Error('locked'));
  // The start has to fail: `openPage` saves right after loading, so a page that opened without the
  // photo could make the loss permanent.
  await expect(openPage()).rejects.toThrow();
  device.beforeIndexedDb = beforeIndexedDb;
  expect((await openPage()).state.events[0]?.image_data).toBe(photo);
});

test('photos that IndexedDB has lost come back from the host file', async () => {
  vi.stubGlobal('calendarApp', desktop);
  const photo = 'A'.repeat(20_000);
  const page = await openPage();
  page.state.events = [job('a', 'a', { image_data: photo })];
  await page.saveStoreLocally(true);
  // The rows are still in localStorage, but without the photo, which now exists in the host file
  // alone.
  device.indexedDb.clear();
  expect((await openPage()).state.events[0]?.image_data).toBe(photo);
});

test('a host file that is the only copy and can’t be read now is no empty workspace', async () => {
  // The host answers with a marker instead of throwing. Taken for an empty answer, it would lead
  // to a new workspace being saved over the file.
  vi.stubGlobal('calendarApp', { ...desktop, loadLocalDb: async () => STORE_UNREADABLE });
  await expect(openPage()).rejects.toThrow('읽을 수 없습니다');
  expect(hostFile.saved).toBeNull();
});

test.each([
  ['while a photo is being stored', 5_000_000, 'A'.repeat(20_000)],
  ['and localStorage has no room for the store', 3000, ''],
])('a page that goes %s takes no job along', async (_, limit, photo) => {
  const page = await openPage();
  page.state.events = [job('old', 'x'.repeat(2000))];
  await page.saveStoreLocally(true);
  // IndexedDB doesn't answer from here on, so what the page leaves behind has to get into
  // localStorage during the `pagehide` event itself.
  device.beforeIndexedDb = () => new Promise(() => {});
  device.limit = limit;
  page.state.events.push(job('typed', 'typed', { image_data: photo }));
  void page.saveStoreLocally(true);
  await Promise.resolve();
  page.leave();
  device.beforeIndexedDb = async () => {};
  const next = await openPage();
  expect(next.titles()).toEqual(['typed', 'x'.repeat(2000)]);
  expect(next.state.events.find(({ id }) => id === 'typed')?.image_data).toBe(photo);
});

test('two windows that save at the same moment keep the rows of both', async () => {
  const [one, two] = [await openPage(), await openPage()];
  one.state.events.push(job('from one'));
  two.state.events.push(job('from two'));
  // Neither save waits for the other. When the guard in `commitTexts` refuses one, that window has
  // to take in the other's row and write again.
  await Promise.all([one.saveStoreLocally(true), two.saveStoreLocally(true)]);
  expect((await openPage()).titles()).toEqual(expect.arrayContaining(['from one', 'from two']));
});

test('changes that never pause are saved all the same', async () => {
  const page = await openPage();
  vi.useFakeTimers();
  for (let i = 0; i < 10; i++) {
    page.state.events = [job('now', `${i}`)];
    void page.saveStoreLocally();
    // A delay that began anew with each call could be put off for the whole 3,000 ms. The title
    // must be 4 or more at the end, so a save has to happen after the change at 1,200 ms.
    await vi.advanceTimersByTimeAsync(300);
  }
  vi.useRealTimers();
  expect(Number((await openPage()).titles()[0])).toBeGreaterThan(3);
});

const ids = (rows: readonly { id: string }[]) => rows.map(({ id }) => id);

async function openLargePage() {
  const page = await openPage();
  page.state.events = Array.from({ length: 300 }, (_, i) => job(`${i}`, 'x'.repeat(500)));
  await page.saveStoreLocally(true);
  return page;
}

test('a save writes the rows that changed and no others, and the order of the list survives', async () => {
  const page = await openLargePage();
  // The id is the last word of a row's key. Ids are sorted as text and across tables, hence `7`,
  // `client`, `new`.
  const expectWritten = (...rows: string[]) =>
    expect(device.written.map((key) => key.split(' ').at(-1)).sort()).toEqual(rows);
  expect(
    await page.commitRows({
      cal_events: [job('7'), job('new')],
      cal_clients: [{ id: 'client', client_name: '한빛' }],
    }),
  ).toBe('on-device');
  expectWritten('7', 'client', 'new');
  await page.addRow('cal_events', job('last'), { append: true });
  expectWritten('last');
  await page.removeRows('cal_events', ['9']);
  expectWritten('9');

  // In place, with no new time of change, and two rows moved to the front.
  page.findRow('cal_events', '20')!.title = 'edited in place';
  // `last` stays at the end, and the two rows before it, 298 and 299, move to the front. They get
  // new ranks and the others keep theirs, so the move costs two records.
  page.state.events.unshift(...page.state.events.splice(-3, 2));
  await page.saveStoreLocally(true);
  expectWritten('20', '298', '299');
  expect((await openPage()).state.events).toEqual(page.state.events);
});

test('a window catches up with the rows that another one saved, and announces just those', async () => {
  const one = await openLargePage();
  const two = await openPage();
  const announced: unknown[] = [];
  // Imported after `two` was opened, so this is the signal of that window's modules and not of the
  // first one's.
  (await import('../app-events')).rowsChanged.on((change) => announced.push(change.ids));
  await one.changeRows('cal_events', '5', { title: 'changed' });
  await one.removeRows('cal_events', ['6']);
  await two.loadStoreLocally();
  // One announcement for both saves. The log is read from the latest save backwards, so the
  // deleted 6 comes before the changed 5.
  expect(announced).toEqual([['6', '5']]);
  expect(two.state.events).toEqual(one.state.events);
  expect(two.state.pendingDeletes).toEqual([{ table: 'cal_events', id: '6' }]);
});

test('two windows that close at once with unsaved rows lose none', async () => {
  const [one, two] = [await openLargePage(), await openPage()];
  device.beforeIndexedDb = () => new Promise(() => {});
  void one.addRow('cal_events', job('from one'));
  void two.changeRows('cal_events', '0', { title: 'from two' });
  // Each window has to leave a record of its own, as the second would otherwise replace the first.
  for (const page of [one, two]) page.leave();
  device.beforeIndexedDb = async () => {};
  expect((await openPage()).titles()).toEqual(expect.arrayContaining(['from one', 'from two']));
});

test('IndexedDB that is cleared under a running page gets every row again', async () => {
  const page = await openLargePage();
  device.indexedDb.clear();
  // Without a head in IndexedDB, `takeInIndexedDb` makes a new tracker and sets the save number to
  // 0, so this save writes all rows and not just the new one.
  await page.addRow('cal_events', job('new'));
  expect(ids((await openPage()).state.events)).toEqual(ids(page.state.events));
});

test('a store that an earlier version kept as one text loads, with its photo and its last changes', async () => {
  const photo = 'A'.repeat(20_000);
  const head = { saveCount: 7, workspaceId: 'nv-1' };
  const events = [job('a', 'a', { image_data: '\u0001media:nv-1/photo' }), job('b')];
  device.indexedDb.set('media:nv-1/photo', photo);
  device.indexedDb.set(
    'stores:zodaz_calendar_db_nv-1',
    JSON.stringify({ ...head, mediaApart: [['events', 0]], events }),
  );
  // Its number 9 is above the 7 of the store, and it names one event. The missing `a` and `b` must
  // not count as deleted.
  device.local.set('zodaz_store_late_nv-1', JSON.stringify({ ...head, saveCount: 9, events: [job('late')] }));
  await openPage();
  // The first page has moved everything into records by now, so the second start shows that these
  // suffice.
  device.local.clear();
  expect((await openPage()).state.events).toMatchObject([
    { id: 'late' },
    { id: 'a', image_data: photo },
    { id: 'b' },
  ]);
  expect(device.indexedDb.has('stores:zodaz_calendar_db_nv-1')).toBe(false);
});

test('a large store starts from its checkpoint and the later saves, and without it when the log has a gap', async () => {
  const page = await openPage();
  // 1,200 rows are above the 1,000 from which a checkpoint is written. The line break in the title
  // tests its line format: JSON escapes it, so it doesn't split a record.
  page.state.events = Array.from({ length: 1200 }, (_, i) => job(`${i}`, '두\n줄'));
  await page.saveStoreLocally(true);
  // The checkpoint is written when the page is idle, after the save has already returned.
  await vi.waitUntil(() => device.indexedDb.has('stores:checkpoint nv-1'), 30_000);
  await page.changeRows('cal_events', '5', { title: 'changed' });
  await page.removeRows('cal_events', ['6']);
  await page.addRow('cal_events', job('new'));
  device.fullReads = 0;
  expect((await openPage()).state.events).toEqual(page.state.events);
  expect(device.fullReads).toBe(0);
  // Breaks the chain of saves between the checkpoint and the head. `readChanges` then gives up,
  // and all records are read once by prefix.
  device.indexedDb.delete('stores:log nv-1 4');
  expect((await openPage()).state.events).toEqual(page.state.events);
  expect(device.fullReads).toBe(1);
});

test('unused pictures are cleared away, but not those of a workspace whose code begins alike', async () => {
  const photo = (letter: string) => `data:image/jpeg;base64,${letter.repeat(20_000)}`;
  const pictures = () => [...device.indexedDb.keys()].filter((key) => key.startsWith('media:'));
  // This code continues the other one with a slash, so a search for pictures by `간판/` would find
  // those of both workspaces.
  await (await openPage('간판/2호점')).addRow('cal_events', job('a', 'a', { image_data: photo('A') }));
  const first = await openPage('간판');
  await first.addRow('cal_events', job('b', 'b', { image_data: photo('B') }));
  await first.removeRows('cal_events', ['b']);
  // Removing a row leaves its picture behind. The clearing happens on a timer after a later start.
  expect(pictures()).toHaveLength(2);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await openPage('간판');
  await vi.runOnlyPendingTimersAsync();
  vi.useRealTimers();
  expect(pictures()).toEqual([expect.stringContaining('2호점')]);
});

test('a change that names a row twice stores the last version and is no failure', async () => {
  const page = await openPage();
  // Both versions have the same key, so a save that wrote one record for each name given would
  // have to cope with the double.
  expect(await page.commitRows({ cal_events: [job('a', 'first'), job('a', 'last')] })).toBe('on-device');
  expect((await openPage()).state.events[0]!.title).toBe('last');
});
