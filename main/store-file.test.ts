/*
 * Tests loading and saving of the store file, each time with a module that is freshly imported and
 * so knows nothing of the disk. Between tests the store and its set-aside copy are deleted, so the
 * first damaged file gets the name without a number. Saves are awaited where the file is checked,
 * while the photo export runs on after a save and has to be waited for separately.
 */
import '../test/own-device';

import fs from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../test/eventually';
import { STORE_UNREADABLE } from './channels';
import { DATA_DIR, LOCAL_DB_FILE } from './data-folder';

const photo = (text: string) => `data:image/png;base64,${Buffer.from(text).toString('base64')}`;
const damaged = `${LOCAL_DB_FILE}.damaged`;

/** A start of the program: nothing is known of the file yet. */
async function startHost() {
  // Without the reset a second import would return the same module, with its onDisk state and its
  // chain of writes.
  vi.resetModules();
  return (await import('./store-file')).storeHandlers;
}

beforeEach(() => {
  for (const file of [LOCAL_DB_FILE, damaged]) fs.rmSync(file, { force: true });
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

test('the last snapshot asked for is the last one written, and the next start has it', async () => {
  const { saveLocalDb } = await startHost();
  // The saves start without waiting for each other; the chain in the store writes them in order,
  // so nv-19 is the last.
  const saves = Array.from({ length: 20 }, (_, n) => saveLocalDb({ workspaceId: `nv-${n}` }));
  await Promise.all(saves);
  expect(await (await startHost()).loadLocalDb()).toEqual({ workspaceId: 'nv-19' });
});

test('a store that could not be read is kept, whether the page asked for it or not', async () => {
  // After a load the store already knows the file as unseen. Without one, the first save has to
  // read the file itself to find out that it is damaged.
  for (const asksFirst of [true, false]) {
    fs.writeFileSync(LOCAL_DB_FILE, '{"events":[{"ti');
    const { loadLocalDb, saveLocalDb } = await startHost();
    if (asksFirst) expect(await loadLocalDb()).toBeNull();
    expect(await saveLocalDb({ events: [] })).toEqual({ ok: true });
    expect(fs.readFileSync(damaged, 'utf8')).toBe('{"events":[{"ti');
    fs.rmSync(damaged);
    // The first save has marked the file as seen, so a second one writes over it and sets nothing
    // aside.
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
  // The load waits 500 and then 1500 ms between its three attempts, so this step takes about two
  // seconds.
  expect(await loadLocalDb('text')).toBe(STORE_UNREADABLE);
  held.mockRestore();
  // The file is readable again, but the page never got its content, so it is moved aside before
  // the empty store is written.
  await saveLocalDb({ events: [] });
  expect(fs.readFileSync(damaged, 'utf8')).toBe('{"events":["firm"]}');
});

test('a failed write is reported, and later ones still run', async () => {
  const { saveLocalDb } = await startHost();
  // Every write to /dev/full fails for lack of space, which makes the write of the temporary file
  // fail.
  fs.symlinkSync('/dev/full', `${LOCAL_DB_FILE}.tmp`);
  await expect(saveLocalDb({ workspaceId: 'x'.repeat(10_000) })).rejects.toThrow('ENOSPC');
  expect(await saveLocalDb({ workspaceId: 'nv-1' })).toEqual({ ok: true });
});

test('each photo becomes a picture file once, under a safe name', async () => {
  const { saveLocalDb } = await startHost();
  const events = [
    { id: 'a/b', image_data: photo('first') },
    { id: 'a:b', image_data: photo('second') },
    { id: 'list', image_data: '["data:image/png;base64,AAAA"]' },
  ];
  await saveLocalDb({ events, memos: [{ id: 'm1', image_data: photo('memo') }] });
  const images = path.join(DATA_DIR, 'images');
  await eventually(() => expect(fs.readdirSync(images).sort()).toEqual(['a_b.jpg', 'm1.jpg']));
  expect(fs.readFileSync(path.join(images, 'a_b.jpg'), 'utf8')).toBe('first');
});
