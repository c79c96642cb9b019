/*
 * Runs the store handlers on real files, as the page would call them across several starts of the
 * program. A save replaces the whole store file, an append adds one line of changed rows to the
 * journal, and a load gives what both hold together. A new start forgets everything in memory, so
 * what it loads shows what really reached the disk. Journal entries form a chain: each names the
 * save that it builds on.
 */
import '../../test/own-device';

import fs from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../../test/eventually';
import { STORE_UNREADABLE } from '../channels';
import { DATA_DIR, LOCAL_DB_FILE } from './data-folder';

/**
 * The picture's bytes are plain text, so an exported file can be compared with it directly.
 */
const photo = (text: string) => `data:image/png;base64,${Buffer.from(text).toString('base64')}`;
const journal = `${LOCAL_DB_FILE}.journal`;
const damaged = `${LOCAL_DB_FILE}.damaged`;

/** A start of the program: nothing is known of the file yet. */
async function startHost() {
  // The queue, the store and what is known of the files are variables of the module: only a new
  // import clears them.
  vi.resetModules();
  return (await import('./store-file')).storeHandlers;
}

beforeEach(() => {
  for (const file of [LOCAL_DB_FILE, damaged, journal]) fs.rmSync(file, { force: true });
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

test('the last snapshot asked for is the last one written, and the next start has it', async () => {
  const { saveLocalDb } = await startHost();
  // None is awaited before the next is asked for, so the order rests on the queue alone.
  const saves = Array.from({ length: 20 }, (_, n) => saveLocalDb({ workspaceId: `nv-${n}` }));
  await Promise.all(saves);
  expect(await (await startHost()).loadLocalDb()).toEqual({ workspaceId: 'nv-19' });
});

test('a store that could not be read is kept, whether the page asked for it or not', async () => {
  // When the page hasn't asked, the save itself must read the file first to find out that it is
  // damaged.
  for (const asksFirst of [true, false]) {
    fs.writeFileSync(LOCAL_DB_FILE, '{"events":[{"ti');
    const { loadLocalDb, saveLocalDb } = await startHost();
    if (asksFirst) expect(await loadLocalDb()).toBeNull();
    expect(await saveLocalDb({ events: [] })).toEqual({ ok: true });
    expect(fs.readFileSync(damaged, 'utf8')).toBe('{"events":[{"ti');
    fs.rmSync(damaged);
    // By now the file is this run's own, so a second save must not set it aside again.
    await saveLocalDb({ events: [] });
    expect(fs.existsSync(damaged)).toBe(false);
  }
});

test('a sound store that another program held at the start is not lost to an empty one', async () => {
  fs.writeFileSync(LOCAL_DB_FILE, '{"events":["firm"]}');
  const { loadLocalDb, saveLocalDb } = await startHost();
  const held = vi.spyOn(fs, 'readFileSync').mockImplementation(() => {
    throw Object.assign(new Error('held'), { code: 'EBUSY' });
  });
  // The load tries again after 500 and 1500 ms before it gives up, so this takes more than two
  // seconds. Without a form the answer would be null.
  expect(await loadLocalDb('text')).toBe(STORE_UNREADABLE);
  held.mockRestore();
  // The file can be read again and is sound, yet the page never saw its rows: it is set aside all
  // the same.
  await saveLocalDb({ events: [] });
  expect(fs.readFileSync(damaged, 'utf8')).toBe('{"events":["firm"]}');
});

test('a failed write is reported, and later ones still run', async () => {
  const { saveLocalDb } = await startHost();
  fs.symlinkSync('/dev/full', `${LOCAL_DB_FILE}.tmp`);
  await expect(saveLocalDb({ workspaceId: 'x'.repeat(10_000) })).rejects.toThrow('ENOSPC');
  expect(await saveLocalDb({ workspaceId: 'nv-1' })).toEqual({ ok: true });
});

test('each photo becomes a picture file once, under a safe name', async () => {
  const { saveLocalDb } = await startHost();
  // The first two ids both become a_b, so the second photo is passed over and the first one's file
  // stays. The third value is a list in text form, not a data URL, and gives no file.
  const events = [
    { id: 'a/b', image_data: photo('first') },
    { id: 'a:b', image_data: photo('second') },
    { id: 'list', image_data: '["data:image/png;base64,AAAA"]' },
  ];
  await saveLocalDb({ events, memos: [{ id: 'm1', image_data: photo('memo') }] });
  const images = path.join(DATA_DIR, 'images');
  // The save doesn't wait for the export, which runs on a chain of its own.
  await eventually(() => expect(fs.readdirSync(images).sort()).toEqual(['a_b.jpg', 'm1.jpg']));
  expect(fs.readFileSync(path.join(images, 'a_b.jpg'), 'utf8')).toBe('first');
});

/**
 * One journal line: it applies only to a store of the same workspace at save "previous", and takes
 * it to "saveCount".
 */
const entry = (previous: number, saveCount: number, rows: unknown[], workspaceId = 'nv-1') =>
  JSON.stringify({ previous, head: { workspaceId, saveCount }, rows });
/**
 * The rank places the row among the others: rows from a snapshot count from 0, so -1 goes before
 * them all and 1.5 between the second and the third. An entry with only list and id removes the
 * row.
 */
const put = (id: string, rank: number, title = id) => ['events', id, rank, { id, title }];
const first = { saveCount: 1, workspaceId: 'nv-1', events: [{ id: 'a' }, { id: 'b' }, { id: 'c' }] };

test('changed rows go to the journal, survive a torn line, and are folded into the file at the end', async () => {
  const host = await startHost();
  await host.saveLocalDb(first);
  await host.appendLocalDb(entry(1, 2, [put('new', -1), ['events', 'b']]));
  expect(JSON.parse(fs.readFileSync(LOCAL_DB_FILE, 'utf8'))).toEqual(first);
  // Without its last characters and the line break, this is what a crash in the middle of an
  // append leaves.
  fs.appendFileSync(journal, entry(2, 3, [put('torn', 9)]).slice(0, -5));

  const afterCut = await startHost();
  // With a journal present the head can't come from the store file, which still says save 1: both
  // files are read, and the torn save 3 doesn't count.
  expect(JSON.parse(String(await afterCut.loadLocalDb('head')))).toEqual({
    saveCount: 2,
    workspaceId: 'nv-1',
  });
  // Builds on save 2 again. The torn rest is cut off first, or this line would be glued to it and
  // lost.
  await afterCut.appendLocalDb(entry(2, 3, [put('between', 1.5), put('a', 0, 'changed')]));
  const events = [{ id: 'new' }, { id: 'a', title: 'changed' }, { id: 'between' }, { id: 'c' }];
  const { loadLocalDb } = await startHost();
  expect(await loadLocalDb()).toMatchObject({ saveCount: 3, events });
  // No reset since the last start, so this import gives the same module, with the store that was
  // just loaded.
  await (await import('./store-file')).finishStoreFile();
  expect(JSON.parse(fs.readFileSync(LOCAL_DB_FILE, 'utf8'))).toMatchObject({ saveCount: 3, events });
  expect(fs.existsSync(journal)).toBe(false);
});

test('a start reads the head alone, and a damaged rest is kept aside by the first save', async () => {
  const head = { saveCount: 7, workspaceId: 'nv-1', workspaceName: '한빛 "광고"' };
  // The head is whole, but the closing "]}" is missing, so the text as a whole can't be parsed.
  const text = `${JSON.stringify(head).slice(0, -1)},"events":[{"id":"a"}`;
  fs.writeFileSync(LOCAL_DB_FILE, text);
  const host = await startHost();
  expect(JSON.parse(String(await host.loadLocalDb('head')))).toEqual(head);
  // The append has to read the whole file, finds it damaged and so has no store to add to: the
  // page is told that it is outdated.
  expect(await host.appendLocalDb(entry(7, 8, [put('b', 1)]))).toMatchObject({ isOutdated: true });
  await host.saveLocalDb(first);
  expect(fs.readFileSync(damaged, 'utf8')).toBe(text);

  fs.writeFileSync(LOCAL_DB_FILE, `${text}]}`);
  const next = await startHost();
  await next.loadLocalDb('head');
  // Reading the head alone loads no rows; the append does that first and then finds save 7 to
  // build on.
  expect(await next.appendLocalDb(entry(7, 8, [put('b', 1)]))).toEqual({ ok: true });
  expect(await next.loadLocalDb()).toMatchObject({ saveCount: 8, events: [{ id: 'a' }, { id: 'b' }] });
});

test.each(['{"previous":2,"he', '0', '{}'])(
  'a journal line "%s" costs only its own rows',
  async (garbled) => {
    const { saveLocalDb } = await startHost();
    await saveLocalDb(first);
    // The garbled line stands where save 3 would be, and the entry after it, which builds on 3,
    // must still be applied.
    const lines = [entry(1, 2, [put('d', 3)]), garbled, entry(3, 4, [put('e', 4)])];
    fs.writeFileSync(journal, `${lines.join('\n')}\n`);
    const expected = {
      saveCount: 4,
      events: [{ id: 'a' }, { id: 'b' }, { id: 'c' }, { id: 'd' }, { id: 'e' }],
    };
    expect(await (await startHost()).loadLocalDb()).toMatchObject(expected);
    expect(fs.readFileSync(`${journal}.damaged`, 'utf8')).toContain(garbled);
    // The first start has folded the sound rows into the store file, so the next one needs neither
    // the journal nor its copy.
    fs.rmSync(`${journal}.damaged`);
    expect(await (await startHost()).loadLocalDb()).toMatchObject(expected);
  },
);

test('rows that don’t follow the stored save are not applied, neither live nor from an old journal', async () => {
  const { saveLocalDb, appendLocalDb } = await startHost();
  await saveLocalDb(first);
  // The store is at save 1 of nv-1: the first skips a save, the second belongs to another
  // workspace, the third is older than the store.
  const strays = [
    entry(2, 3, [put('gap', 5)]),
    entry(1, 2, [put('x', 5)], 'nv-2'),
    entry(0, 1, [put('old', 5)]),
  ];
  for (const stray of strays) expect(await appendLocalDb(stray)).toMatchObject({ isOutdated: true });
  fs.writeFileSync(journal, `${strays.join('\n')}\n`);
  expect(await (await startHost()).loadLocalDb()).toEqual(first);
});

test('a full disk fails the append, and the same rows go in later', async () => {
  const { saveLocalDb, appendLocalDb } = await startHost();
  await saveLocalDb(first);
  fs.symlinkSync('/dev/full', journal);
  await expect(appendLocalDb(entry(1, 2, [put('d', 3)]))).rejects.toThrow('ENOSPC');
  fs.rmSync(journal);
  // The failed append changed neither the store in memory nor the counted length, so save 1 is
  // still the one to build on, even for a later number.
  expect(await appendLocalDb(entry(1, 3, [put('d', 3)]))).toEqual({ ok: true });
  expect(await (await startHost()).loadLocalDb()).toMatchObject({ events: [{}, {}, {}, { id: 'd' }] });
});
