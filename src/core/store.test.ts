/*
 * Takes the store through whole page lives on one simulated device: a size-limited Map behind
 * localStorage, a second Map behind the device database and, where a test asks for it, an object
 * as the desktop's file. Each opened page gets fresh modules, so what one page learns of another
 * passes through those memories. The tests change `state.events` directly, save at once, then open
 * another page or reload and compare. The device outlives the pages of a test and is emptied
 * before the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CalendarEvent, StoreSnapshot } from './types';

/** One device: a small memory with a limit, a large one, and on a desktop the host's file. */
const device = { limit: 5_000_000, small: new Map<string, string>(), large: new Map<string, string>() };

vi.mock('./device-db', () => ({
  putTexts: async (shelf: string, texts: Iterable<[string, string]>) => {
    for (const [key, text] of texts) device.large.set(`${shelf}:${key}`, text);
  },
  getTexts: async (shelf: string, keys: Iterable<string>) =>
    new Map(
      [...keys].flatMap((key) =>
        device.large.has(`${shelf}:${key}`) ? [[key, device.large.get(`${shelf}:${key}`)!]] : [],
      ),
    ),
  listKeys: async (shelf: string, prefix: string) =>
    [...device.large.keys()]
      .filter((key) => key.startsWith(`${shelf}:${prefix}`))
      .map((key) => key.slice(shelf.length + 1)),
  deleteTexts: async () => {},
}));

const localStorage = {
  get length() {
    return device.small.size;
  },
  key: (i: number) => [...device.small.keys()][i] ?? null,
  getItem: (key: string) => device.small.get(key) ?? null,
  removeItem: (key: string) => void device.small.delete(key),
  setItem(key: string, text: string) {
    let size = key.length + text.length;
    // The present value of the same key is not counted, since this write replaces it.
    for (const [other, value] of device.small) if (other !== key) size += other.length + value.length;
    if (size > device.limit) throw new Error('QuotaExceededError');
    device.small.set(key, text);
  },
};

/** A page of this device: modules of its own, the memories shared. */
async function openPage(workspaceId = 'nv-1') {
  // Without the reset the imports would return the running page's modules, with its workspace
  // already loaded. The id has to be set before the load, which reads it; the immediate save then
  // replaces the delayed one that the load asked for.
  vi.resetModules();
  const { state } = await import('./state');
  const store = await import('./store');
  state.workspaceId = workspaceId;
  await store.loadStoreLocally();
  await store.saveStoreLocally(true);
  const titles = () => state.events.map((event) => event.title).sort();
  return { state, titles, ...store };
}

let minute = 0;
/**
 * The counter gives each row a later `updated_at` than the one before, so making a row again under
 * the same id yields its newer version.
 */
const job = (id: string, title = id, more: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id,
  title,
  start_date: '2026-12-01',
  updated_at: new Date(Date.UTC(2026, 11, 1, 0, ++minute)).toISOString(),
  ...more,
});

const hostFile = { saved: null as StoreSnapshot | null, writable: true };
const desktop = {
  loadLocalDb: async () => structuredClone(hostFile.saved),
  saveLocalDb: async (snapshot: StoreSnapshot) => {
    if (!hostFile.writable) return { ok: false, error: 'ENOSPC' };
    hostFile.saved = structuredClone(snapshot);
    return { ok: true };
  },
};

beforeEach(() => {
  device.limit = 5_000_000;
  device.small.clear();
  device.large.clear();
  hostFile.saved = null;
  hostFile.writable = true;
  vi.stubGlobal('localStorage', localStorage);
});
afterEach(() => vi.unstubAllGlobals());

test('a new workspace starts with someone to log in as, and its seed is the same at the next start', async () => {
  const first = await openPage();
  expect(first.state.users).toMatchObject([{ name: '관리자', role: 'admin' }]);
  expect(first.state.events).toHaveLength(1);
  const again = await openPage();
  expect(again.state.events).toEqual(first.state.events);
});

test('photos leave the small memory, and a store without room there comes back from the large one', async () => {
  const photo = `data:image/jpeg;base64,${'A'.repeat(400_000)}`;
  const page = await openPage();
  page.state.events = [
    job('a', 'a', { image_data: photo, quote_data: { items: [], files: [], memo: photo } }),
  ];
  await page.saveStoreLocally(true);
  expect(device.small.get(page.getLocalDbKey())!.length).toBeLessThan(5000);
  expect((await openPage()).state.events[0]).toMatchObject({
    image_data: photo,
    quote_data: { memo: photo },
  });

  device.limit = 2000;
  page.state.events.push(job('b'), job('c', 'c'.repeat(3000)));
  await page.saveStoreLocally(true);
  expect(device.small.has(page.getLocalDbKey())).toBe(false);
  expect((await openPage()).state.events.map((event) => event.id)).toEqual(['a', 'b', 'c']);
});

test('a full small memory drops the oldest browser backups first', async () => {
  // Newest first, because within one list the last entry with data is dropped; dates are compared
  // only between lists.
  const backups = [
    { savedAt: '2026-12-02', data: 'x'.repeat(3000) },
    { savedAt: '2026-12-01', data: 'x'.repeat(3000) },
  ];
  device.small.set('zodaz_daily_backups_v1_nv-1', JSON.stringify(backups));
  // The two backups take about 6100 characters with their key, which leaves 1900. A store with a
  // title of 1500 and all its other fields needs more; with one backup gone, about 4900 are free.
  device.limit = 8000;
  const page = await openPage();
  page.state.events = [job('a', 'x'.repeat(1500))];
  await page.saveStoreLocally(true);
  expect(JSON.parse(device.small.get('zodaz_daily_backups_v1_nv-1')!)).toEqual([backups[0]]);
  expect(device.small.get(page.getLocalDbKey())).toContain('xxx');
});

test('after a power cut the host file is the later copy: its changes and deletions hold', async () => {
  vi.stubGlobal('calendarApp', desktop);
  const page = await openPage();
  page.state.events = [job('kept', 'old'), job('deleted')];
  await page.saveStoreLocally(true);
  // The small memory as of save 2. Save 3 reaches the host file, then this older state is put
  // back. The load takes the file as the newer copy, and since 'deleted' stands only in the
  // counted older one, it is taken for a deletion.
  const onDisk = new Map(device.small);
  page.state.events = [job('kept', 'new'), job('added')];
  await page.saveStoreLocally(true);
  device.small.clear();
  for (const [key, text] of onDisk) device.small.set(key, text);
  expect((await openPage()).titles()).toEqual(['added', 'new']);
});

test('a host that cannot write is no success, but the device keeps its own copy', async () => {
  vi.stubGlobal('calendarApp', desktop);
  const page = await openPage();
  hostFile.writable = false;
  page.state.events = [job('a')];
  await page.saveStoreLocally(true);
  expect((await openPage()).titles()).toEqual(['a']);
  device.limit = 0;
  vi.stubGlobal('indexedDB', undefined);
  device.large.set = () => {
    throw new Error('full');
  };
  await expect(page.saveStoreLocally(true)).rejects.toThrow();
  // Emptying the Map would keep the overridden `set`, so a new one takes its place.
  device.large = new Map();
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
  one.state.events.push(job('new in one'));
  // No window listens for messages here; the count alone tells. Window one stands at save 2 and
  // finds 4, so it takes that copy in first: 'goes' was known to it and is missing there, so it
  // goes, while 'new in one' was not known and stays. Its own save is then number 5.
  await one.saveStoreLocally(true);
  const all = ['changed in two', 'from one', 'new in one', 'new in two'];
  expect(one.titles()).toEqual(all);
  await two.loadStoreLocally();
  expect(two.titles()).toEqual(all);
});

test('a save that waits while the workspace changes goes to the firm it belongs to', async () => {
  const page = await openPage('firm-a');
  page.state.events = [job('a')];
  void page.saveStoreLocally();
  // The waiting save has not run yet. The immediate one replaces it and goes by the loaded
  // workspace, still firm-a, until the load below switches to firm-b.
  page.state.workspaceId = 'firm-b';
  await page.saveStoreLocally(true);
  await page.loadStoreLocally();
  page.state.events = [job('b')];
  await page.saveStoreLocally(true);
  expect((await openPage('firm-a')).titles()).toEqual(['a']);
  expect((await openPage('firm-b')).titles()).toEqual(['b']);
});
