/*
 * Checks the shortcut code in a temporary home with two desktop folders. The first call runs on
 * the real platform, the second behind a `process` that reports Windows, and the links are then
 * read back from both folders. Stubs and the temporary home are removed after the tests.
 */
import '../../test/own-device';

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { shell } from 'electron';
import { afterAll, expect, test, vi } from 'vitest';
import { APP_DIR } from '../host';

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'desktop-'));
afterAll(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  fs.rmSync(home, { recursive: true });
});

test('every desktop folder of a Windows user gets the shortcut', async () => {
  vi.stubEnv('HOME', home);
  const folders = ['Desktop', path.join('OneDrive', '바탕 화면')].map((name) => path.join(home, name));
  for (const folder of folders) fs.mkdirSync(folder, { recursive: true });
  // The icon goes beside the program, too: here that is a folder of sources.
  const write = fs.writeFileSync;
  // The original function was kept beforehand, because calling `fs.writeFileSync` in here would
  // call this mock again without end.
  vi.spyOn(fs, 'writeFileSync').mockImplementation((file, ...rest) => {
    if (!String(file).startsWith(APP_DIR)) write(file, ...rest);
  });
  const { ensureDesktopShortcutCreated } = await import('./shortcut-file');
  expect(ensureDesktopShortcutCreated()).toBe(process.platform === 'win32');

  // Only `platform` is shadowed; `execPath` and the rest still come from the real `process`
  // through the prototype.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }));
  expect(ensureDesktopShortcutCreated()).toBe(true);
  for (const folder of folders) {
    expect(shell.readShortcutLink(path.join(folder, '누브라 AI 비서.lnk'))).toMatchObject({
      target: process.execPath,
      args: `"${APP_DIR}"`,
      icon: expect.stringContaining('누브라AI비서.ico'),
    });
  }
});
