import fs from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import zlib from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../test/program';

interface ExampleHost {
  note(value: unknown): void;
  ask(channel: string, ...values: unknown[]): Promise<never>;
  onEcho(listener: (count: number) => void): void;
}
/**
 * It exists only in the page; this line gives the functions that run there their types.
 */
declare const host: ExampleHost;

const appDir = path.join(import.meta.dirname, 'example');
let program: Program;
beforeAll(async () => {
  program = await startProgram({ appDir });
});
afterAll(() => program.stop());

test('values cross the bridge as copies of what they were, and failures as errors', async () => {
  const answers = await program.page.evaluate(async () => {
    // Success and failure both become text, so a call that should have failed but didn't shows up
    // in the comparison instead of ending the test early.
    const error = (asked: Promise<unknown>) => asked.then(String, (reason: Error) => reason.message);
    // Plain JSON would lose or change much of this: undefined, NaN, -0, the date, the bytes, the
    // map and the set.
    const value = {
      nothing: undefined,
      none: null,
      day: new Date(0),
      bytes: new Uint8Array([1, 2, 255]),
      list: [undefined, Number.NaN, -0, '한글'],
      odd: { $: 'date' },
      map: new Map([['열쇠', new Set([1])]]),
    };
    const back = await host.ask('echo', value);
    const same = (a: unknown, b: unknown): boolean => {
      // Object.is takes NaN as equal to itself and tells -0 from 0, which === does the other way
      // round.
      if (Object.is(a, b)) return true;
      if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
      if (a.constructor !== b.constructor) return false;
      if (a instanceof Date) return +a === +(b as Date);
      // Spread into arrays, both are compared in their order of insertion, and a map as pairs of
      // key and value.
      if (a instanceof Map || a instanceof Set) return same([...a], [...(b as Set<unknown>)]);
      // Byte arrays come through here too: their keys are the indexes.
      const keys = Object.keys(a);
      return (
        keys.join() === Object.keys(b).join() &&
        keys.every((key) => same((a as Record<string, unknown>)[key], (b as Record<string, unknown>)[key]))
      );
    };
    return {
      isSame: same(value, back),
      thrown: await error(host.ask('fail')),
      unknown: await error(host.ask('nobody')),
      unclonable: await error(host.ask('echo', () => {})),
      isSealed: Object.isFrozen(host) && !('require' in globalThis),
    };
  });
  expect(answers).toEqual({
    isSame: true,
    thrown: "Error invoking remote method 'fail': Error: 안 됩니다",
    unknown: "Error invoking remote method 'nobody': Error: No handler registered for 'nobody'",
    unclonable: 'An object could not be cloned.',
    isSealed: true,
  });
});

test('messages arrive in the order in which they were sent, however large', async () => {
  const heard = await program.page.evaluate(async () => {
    // Two letters 500,000 times make a million characters, or three million bytes in UTF-8.
    const large = '간판'.repeat(500_000);
    for (const note of ['a', large, 'b', large, 'c']) host.note(note);
    const notes: string[] = await host.ask('heard');
    return notes.map((note) => (note === large ? 'large' : note));
  });
  // The comparison is exact, so a note left in the list by an earlier test would fail it.
  expect(heard).toEqual(['a', 'large', 'b', 'large', 'c']);
});

test('pages go and open only where the program lets them', async () => {
  const { page, standin } = program;
  await page.click('#link');
  await page.click('#outside');
  const opened = await page.evaluate(() => {
    // A blank window belongs to the page that opened it, so the page can write into it at once and
    // read the title back.
    const own = window.open('about:blank');
    own?.document.write('<title>인쇄</title>');
    own?.document.close();
    return { outside: window.open('https://example.invalid/script'), own: own?.document.title };
  });
  expect(opened).toEqual({ outside: null, own: '인쇄' });
  // The records follow the page with a delay, hence the polling.
  await expect
    .poll(async () => (await standin.records()).windows.map(({ title, bounds }) => [title, bounds.width]))
    .toEqual([
      ['예제', 900],
      ['인쇄', 400],
    ]);
  // The list is exact and in order: the clicked address first, then the scripted one. The address
  // behind the first link must not be in it.
  expect((await standin.records()).shell.map(({ target }) => target)).toEqual([
    'https://example.invalid/outside',
    'https://example.invalid/script',
  ]);
  expect(page.url()).toContain('src/index.html');
  await expect.poll(() => program.pages().length).toBe(2);
  // The first link left the page where it was, and the program heard its address instead.
  const heard = await page.evaluate(() => host.ask('heard'));
  expect(heard).toContain('https://example.invalid/page');

  const dropped = path.join(appDir, 'main.js');
  const cdp = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    const data = { items: [], files: [dropped], dragOperationsMask: 1 };
    await cdp.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  }
  // The earlier entries are still in the list, so the dropped file is looked for at its end.
  await expect
    .poll(async () => (await standin.records()).shell.at(-1)?.target)
    .toBe(pathToFileURL(dropped).href);
  expect((await standin.records()).windows).toHaveLength(2);
});

test('Korean text in a PDF stays text', async () => {
  const bytes = await program.page.evaluate(async () => [...((await host.ask('print')) as Uint8Array)]);
  const pdf = Buffer.from(bytes);
  // Latin-1 turns each byte into one character and back, so cutting the text harms no binary data.
  // The lookbehind keeps "endstream" from counting as a start, and slice drops what precedes the
  // first stream. Only parts that begin like zlib data are unpacked.
  const streams = pdf
    .toString('latin1')
    .split(/(?<!end)stream\r?\n/)
    .slice(1)
    .map((text) => Buffer.from(text, 'latin1'))
    .filter((bytes) => bytes[0] === 0x78)
    .map((bytes) => zlib.inflateSync(bytes, { finishFlush: zlib.constants.Z_SYNC_FLUSH }).toString('latin1'));
  // The PDF names a letter by its code in hex: 간 must appear as <AC04>.
  const codeOf = (letter: string) => letter.charCodeAt(0).toString(16).toUpperCase();
  for (const letter of '간판시공') expect(streams.join()).toContain(`<${codeOf(letter)}>`);
});

test('a device keeps its data through a power cut, and one program runs on it at a time', async () => {
  const { page, standin, userDataDir } = program;
  await page.evaluate(async () => {
    localStorage.setItem('memo', '실측');
    const database = await new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open('photos', 1);
      request.onupgradeneeded = () => request.result.createObjectStore('photo');
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });
    // With strict durability the change is complete only once it has been flushed to disk, so the
    // kill below can't take the photo with it.
    const change = database.transaction('photo', 'readwrite', { durability: 'strict' });
    change.objectStore('photo').put('사진', 1);
    await new Promise((resolve) => (change.oncomplete = resolve));
  });
  const secret = await page.evaluate(() => host.ask('protect', '비밀번호'));

  // The second start on the same data folder must end by itself, while the first program hears its
  // arguments and data.
  await expect(startProgram({ appDir, userDataDir, args: ['--new-event'] })).rejects.toThrow(
    'ended at its start',
  );
  await expect
    .poll(() => page.evaluate(() => host.ask('heard')))
    .toContainEqual({ argv: expect.arrayContaining(['--new-event']), data: { from: 'second' } });

  const { windows } = await standin.records();
  // Closing only hides this window: its record stays and the program runs on.
  await standin.closeWindow(windows[0]!.id);
  expect((await standin.records()).windows[0]).toMatchObject({ isVisible: false, isFocused: false });

  // The browser writes its local storage to disk some seconds after the page did.
  const folder = path.join(userDataDir, 'Default/Local Storage/leveldb');
  // The key may be in any file of the folder, so all are read together.
  const onDisk = () => fs.readdirSync(folder).map((name) => fs.readFileSync(path.join(folder, name)));
  await expect.poll(() => Buffer.concat(onDisk()).includes('memo')).toBe(true);
  // No orderly end here, so only what is already on disk survives.
  await program.kill();
  program = await startProgram({ appDir, userDataDir });
  const kept = await program.page.evaluate(async (text) => {
    // No store is created this time: had the database been lost, the transaction below would
    // throw.
    const database = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open('photos', 1);
      request.onsuccess = () => resolve(request.result);
    });
    const photo = await new Promise((resolve) => {
      const request = database.transaction('photo').objectStore('photo').get(1);
      request.onsuccess = () => resolve(request.result);
    });
    return [localStorage.getItem('memo'), photo, await host.ask('reveal', text)];
  }, secret);
  expect(kept).toEqual(['실측', '사진', '비밀번호']);

  await program.standin.clickMenu('끝내기');
  // afterAll calls stop once more on this same program.
  await program.stop();
});
