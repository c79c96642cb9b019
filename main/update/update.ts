/** The program's update: which version runs, which one lies on disk, and how to get from one to the other. */
import crypto from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import { settings } from '#settings';
import type { Handlers } from '../handlers';
import { APP_DIR, host } from '../host';
import { applyRelease, HOST_FILES, installedVersion, PAGE_FILES, readFiles } from './release';

/** One digest over the files that exist; empty when they can't be read. */
async function digestOf(names: string[]): Promise<string> {
  try {
    const files = names.map((name) => path.join(APP_DIR, name)).filter((file) => fs.existsSync(file));
    const hash = crypto.createHash('sha256');
    for (const file of files) hash.update(await fs.promises.readFile(file));
    return files.length ? hash.digest('hex') : '';
  } catch (error) {
    console.error('Version notice:', error);
    return '';
  }
}

/** What can't be read has not changed: a network drive may be away for a moment. */
const differ = (before: string, now: string) => before !== '' && now !== '' && before !== now;

interface Snapshot {
  version: string;
  page: string;
}

async function readSnapshot(): Promise<Snapshot> {
  const version = installedVersion(APP_DIR);
  const page = await digestOf([...PAGE_FILES, 'package.json']);
  // Another PC may be replacing the files in a shared folder right now.
  return version === installedVersion(APP_DIR) ? { version, page } : readSnapshot();
}
let loaded: Promise<Snapshot> | undefined;

/** The page that runs from now on is the one on disk. */
export function refreshLoadedAppSnapshot(): void {
  loaded = readSnapshot();
}

const digestHostFiles = () => Promise.all(HOST_FILES.map((name) => digestOf([name])));
const bootDigests = digestHostFiles();

async function hostFilesChanged(): Promise<boolean> {
  const [before, now] = await Promise.all([bootDigests, digestHostFiles()]);
  return before.some((digest, index) => differ(digest, now[index]!));
}

let isRelaunchNeeded = false;

export function relaunch(): void {
  isRelaunchNeeded = false;
  // What the old page leaves for the new one may still wait to be written: the browser takes seconds.
  host.mainWindow?.webContents.session.flushStorageData();
  app.relaunch();
  // The page hears the answer before the program ends.
  setTimeout(() => app.quit(), 120);
}

async function reloadPage(): Promise<void> {
  const page = host.mainWindow?.webContents;
  if (!page) return;
  page.setAudioMuted(false);
  try {
    await page.session.clearCache();
  } catch (error) {
    console.error('Cache notice:', error);
  }
  // Already now: the new page asks for its version before it has finished loading.
  refreshLoadedAppSnapshot();
  page.reloadIgnoringCache();
}

export const updateHandlers = {
  getVersion: async () => {
    loaded ??= readSnapshot();
    const [running, found] = await Promise.all([loaded, readSnapshot()]);
    const disk = found.page ? found : running;
    const diskAhead =
      disk.version !== running.version || differ(running.page, disk.page) || (await hostFilesChanged());
    return { ok: true, version: running.version, diskVersion: disk.version, diskAhead };
  },

  getLocalBundle: () => ({ ok: true, files: readFiles(APP_DIR, [...PAGE_FILES, ...HOST_FILES]) }),

  applyOtaUpdate: (release) => {
    const { hostChanged, ...result } = applyRelease(APP_DIR, release, settings.updatePublicKey);
    isRelaunchNeeded ||= hostChanged;
    return { ok: true, ...result };
  },

  reloadApp: async () => {
    if (isRelaunchNeeded || (await hostFilesChanged())) {
      relaunch();
      return { ok: true, relaunched: true };
    }
    await reloadPage();
    return { ok: true };
  },
} satisfies Partial<Handlers>;
