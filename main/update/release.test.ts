/*
 * Runs signed releases through applyRelease against a throwaway program folder and compares what
 * lies in it before and after. Each test starts with a fresh folder at version 1.0.2 holding one
 * host file and one page file, while a single key pair signs for them all. A refused or failed
 * release must leave the folder exactly as it was, which includes leaving no temporary copies
 * behind.
 */
import crypto from 'node:crypto';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { OtaRelease } from '../channels';
import { applyRelease, signRelease } from './release';

const newKeys = () =>
  crypto.generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
const { publicKey, privateKey } = newKeys();
/**
 * The tail alone has 25 characters, so even the shortest name passes the minimum of 20 that
 * applyRelease sets.
 */
const text = (name: string) => `// ${name}, long enough to be taken`;

let appDir: string;
beforeEach(() => {
  appDir = fs.mkdtempSync(path.join(os.tmpdir(), 'release-'));
  fs.mkdirSync(path.join(appDir, 'src'));
  fs.writeFileSync(
    path.join(appDir, 'package.json'),
    '{"name":"program","version":"1.0.2","main":"main.js"}',
  );
  fs.writeFileSync(path.join(appDir, 'main.js'), text('old host'));
  fs.writeFileSync(path.join(appDir, 'src/app.js'), text('old page'));
});
afterEach(() => {
  // Comes first so that the removal uses the real fs, even when a test failed before it put the
  // functions back itself.
  vi.restoreAllMocks();
  fs.rmSync(appDir, { recursive: true });
});

/**
 * Maps relative path to text for every file at any depth, so a forgotten `.new` or `.old` copy
 * breaks the comparison too.
 */
const contents = () =>
  Object.fromEntries(
    (fs.readdirSync(appDir, { recursive: true }) as string[])
      .filter((name) => fs.statSync(path.join(appDir, name)).isFile())
      .map((name) => [name, fs.readFileSync(path.join(appDir, name), 'utf8')]),
  );

/**
 * Signs the files just as given, odd entries included. They therefore pass the signature check,
 * and it is the filter in applyRelease that has to drop them.
 */
const release = (files: Record<string, unknown>, version = '1.0.3'): OtaRelease => {
  const files_json = files as Record<string, string>;
  return { version, files_json, signature: signRelease(version, files_json, privateKey) };
};

test('a release replaces its own files and nothing else', () => {
  const result = applyRelease(
    appDir,
    release({
      'src\\app.js': text('new page'),
      'main.js': text('old host'),
      '누브라AI비서_사용설명서.html': text('manual'),
      'src/index.html': 'too short',
      'src/styles.css': 42,
      'src/zodaz-seed-db.js': text('prices'),
      '../outside.js': text('outside'),
      'package.json': text('manifest'),
    }),
    publicKey,
  );
  // Three are counted: the page, whose backslash becomes a slash, the manual, and main.js although
  // its text is the same. The manifest is rewritten but not counted.
  expect(result).toEqual({ updatedCount: 3, version: '1.0.3', hostChanged: false });
  expect(contents()).toEqual({
    'package.json': expect.stringContaining('"version": "1.0.3",\n  "main": "main.js"'),
    'main.js': text('old host'),
    'src/app.js': text('new page'),
    '누브라AI비서_사용설명서.html': text('manual'),
  });
  // contents() sees only what is inside the folder, so the path leading out of it needs its own
  // look.
  expect(fs.existsSync(path.join(appDir, '../outside.js'))).toBe(false);
});

test('another host file asks for a new start', () => {
  const { hostChanged } = applyRelease(appDir, release({ 'main.js': text('new host') }), publicKey);
  expect(hostChanged).toBe(true);
});

const good = release({ 'main.js': text('new host'), 'src/app.js': text('new page') });
// Each row gives a name, the release, the key and a part of the expected message. The last row is
// signed correctly, so it gets as far as the version check, where 1.0.1 is below the installed
// 1.0.2.
test.each<[string, OtaRelease | string, string, string]>([
  ['no record', 'update', publicKey, '유효하지 않은'],
  ['no public key in the program', good, '', '공개 키'],
  ['no signature', { ...good, signature: undefined }, publicKey, '서명'],
  ['the key of somebody else', good, newKeys().publicKey, '서명'],
  [
    'a changed file',
    { ...good, files_json: { ...good.files_json, 'main.js': text('evil') } },
    publicKey,
    '서명',
  ],
  ['one file left out', { ...good, files_json: { 'main.js': text('new host') } }, publicKey, '서명'],
  ['an old release under a new version', { ...good, version: '9.0.0' }, publicKey, '서명'],
  ['a release older than the program', release(good.files_json ?? {}, '1.0.1'), publicKey, '오래된'],
])('refused, and nothing written: %s', (_, bad, key, reason) => {
  const before = contents();
  expect(() => applyRelease(appDir, bad as OtaRelease, key)).toThrow(reason);
  expect(contents()).toEqual(before);
});

test('the signature holds for the same files in another order', () => {
  const files_json = Object.fromEntries(Object.entries(good.files_json ?? {}).reverse());
  expect(applyRelease(appDir, { ...good, files_json }, publicKey).updatedCount).toBe(2);
});

test.each(['writeFileSync', 'renameSync'] as const)(
  'a failure half-way (%s) leaves the old program',
  (step) => {
    const before = contents();
    const real = fs[step] as (...args: unknown[]) => void;
    // Only the new copy of app.js fails. On writing, nothing has been replaced yet; on renaming,
    // main.js is already new and must come back from its `.old` copy, a rename that this lets
    // through.
    vi.spyOn(fs, step).mockImplementation((...args: unknown[]) => {
      if (String(args[0]).includes('app.js') && String(args[0]).endsWith('.new'))
        throw new Error('disk full');
      real(...args);
    });
    expect(() => applyRelease(appDir, good, publicKey)).toThrow('disk full');
    vi.restoreAllMocks();
    expect(contents()).toEqual(before);
  },
);
