/*
 * Checks where data-folder places its files, which that module decides while it is being imported.
 * Each test therefore gets a new temporary folder, prepares it, and only then imports the module.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hostIdOf } from '../host';

let folder: string;
const appDir = () => path.join(folder, 'program');

beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'data-folder-'));
  fs.mkdirSync(appDir());
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  vi.stubEnv('APPDATA', folder);
  // The paths are computed once for each import: without the reset the second test would be handed
  // the first one's folder.
  vi.resetModules();
  // Unlike vi.mock this isn't hoisted, so it can use the folder just made, and hostIdOf, imported
  // above, stays the real one.
  vi.doMock('../host', () => ({ APP_DIR: appDir(), HOST_ID: 'pc' }));
});
afterEach(() => {
  vi.unstubAllEnvs();
  fs.rmSync(folder, { recursive: true });
});

test('the data lies beside the program while that folder can be written', async () => {
  const { DATA_DIR } = await import('./data-folder');
  expect(DATA_DIR).toBe(path.join(appDir(), 'nv_data'));
  expect(fs.readdirSync(DATA_DIR)).toEqual(['backups']);
});

test('a program that may not write beside itself keeps its data with the user, and still reads the shared file', async () => {
  // A file in the folder's place refuses everybody, an administrator too.
  fs.writeFileSync(path.join(appDir(), 'nv_data'), '');
  const { CONFIG_FILE, SHARED_CONFIG_FILE } = await import('./data-folder');
  expect(CONFIG_FILE).toBe(path.join(folder, 'zodaz-ai-assistant', 'nv_data', 'zodaz_config_pc.json'));
  expect(SHARED_CONFIG_FILE).toBe(path.join(appDir(), 'nv_data', 'zodaz_config.json'));
});

test.each([
  ['김-PC.local', '김-PC_local'],
  ['', 'pc'],
])('the computer "%s" marks its files with "%s"', (name, id) => {
  expect(hostIdOf(name)).toBe(id);
});
