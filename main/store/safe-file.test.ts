/*
 * Puts the safe writers and readers through failures in a real temporary folder where store.json
 * holds a known old text. A full disk is played by a link to /dev/full, a held file by spies on
 * the same fs object that safe-file calls. Several tests also compare the folder's listing, so
 * that a temporary file left behind is noticed.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readJsonFile, writeFileSafely, writeJsonSafely, writeLargeFileSafely } from './safe-file';

let folder: string;
let file: string;
const names = () => fs.readdirSync(folder).sort();
const content = () => fs.readFileSync(file, 'utf8');
const fail = (code: string) => () => {
  throw Object.assign(new Error(code), { code });
};

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'safe-file-'));
  file = path.join(folder, 'store.json');
  fs.writeFileSync(file, '{"events":["old"]}');
});
afterEach(() => {
  vi.restoreAllMocks();
  fs.rmSync(folder, { recursive: true });
});

test.each([
  ['small', writeFileSafely],
  ['large', writeLargeFileSafely],
])('a full disk leaves the last good file: %s', async (_size, write) => {
  // The temporary file's name leads to a device that refuses what is written with ENOSPC. The
  // clean-up removes only the link, so the second write below finds a free name and succeeds.
  fs.symlinkSync('/dev/full', `${file}.tmp`);
  // The small writer throws at once, the large one rejects: the async wrapper turns both into a
  // rejection.
  await expect(async () => write(file, 'x'.repeat(100_000))).rejects.toThrow('ENOSPC');
  expect(content()).toBe('{"events":["old"]}');
  expect(names()).toEqual(['store.json']);
  await write(file, '{"events":[]}');
  expect(content()).toBe('{"events":[]}');
});

// The old text has 18 bytes. The shorter one appends nothing and is cut to 2; of the longer one
// everything from byte 18 on is appended first, and that split falls inside a Korean character,
// which works only because bytes are counted.
test.each(['{}', `{"events":["${'긴 일정 '.repeat(50)}"]}`])(
  'a file that may not be replaced is written in place: %s',
  (text) => {
    vi.spyOn(fs, 'renameSync').mockImplementation(fail('EPERM'));
    writeFileSafely(file, text);
    expect(content()).toBe(text);
    expect(names()).toEqual(['store.json']);
  },
);

test('a write in place that finds no room gives the old text back', () => {
  vi.spyOn(fs, 'renameSync').mockImplementation(fail('EPERM'));
  // Kept before the spy takes its place: the mock really adds 11 bytes, so the file must be cut
  // back from 29 to 18.
  const append = fs.appendFileSync;
  vi.spyOn(fs, 'appendFileSync').mockImplementation((target) => {
    append(target, 'half of the');
    fail('ENOSPC')();
  });
  expect(() => writeFileSafely(file, `{"events":["${'new'.repeat(50)}"]}`)).toThrow('ENOSPC');
  expect(content()).toBe('{"events":["old"]}');
});

test('a write cut short half-way is finished by the next read', () => {
  fs.writeFileSync(file, '{"events":["new","o');
  fs.writeFileSync(`${file}.tmp`, '{"events":["new","other"]}');
  expect(readJsonFile(file)).toEqual({ state: 'read', value: { events: ['new', 'other'] } });
  expect(content()).toBe('{"events":["new","other"]}');
  expect(names()).toEqual(['store.json']);
});

test.each([
  ['cut off', '{"events":["ol'],
  ['zeros after a power cut', '\0'.repeat(40)],
  ['empty', ''],
  ['no record', '"text"'],
])('a damaged file is kept beside the new one: %s', (_case, text) => {
  fs.writeFileSync(file, text);
  // The first name is taken, so the damaged file must move on to the next, .damaged2.
  fs.writeFileSync(`${file}.damaged`, 'an earlier one');
  expect(readJsonFile(file).state).toBe('damaged');
  writeJsonSafely(file, { events: ['new'] });
  expect(readJsonFile(file)).toEqual({ state: 'read', value: { events: ['new'] } });
  expect(fs.readFileSync(`${file}.damaged2`, 'utf8')).toBe(text);
  expect(fs.readFileSync(`${file}.damaged`, 'utf8')).toBe('an earlier one');
});

test('a file that another program holds is neither missing nor replaced', () => {
  const read = fs.readFileSync;
  const held = vi.spyOn(fs, 'readFileSync').mockImplementation(fail('EBUSY'));
  expect(readJsonFile(file).state).toBe('unreadable');
  expect(() => writeJsonSafely(file, {})).toThrow('EBUSY');
  // Only the first try fails; the second, after a short pause, reaches the real function.
  held.mockImplementationOnce(fail('EBUSY')).mockImplementation(read as never);
  expect(readJsonFile(file)).toEqual({ state: 'read', value: { events: ['old'] } });
});
