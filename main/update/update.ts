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
function digestOf(names: string[]): string {
  try {
    const files = names.map((name) => path.join(APP_DIR, name)).filter((file) => fs.existsSync(file));
    const hash = crypto.createHash('sha256');
    for (const file of files) hash.update(fs.readFileSync(file));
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

function readSnapshot(): Snapshot {
  const version = installedVersion(APP_DIR);
  const page = digestOf([...PAGE_FILES, 'package.json']);
  // Another PC may be replacing the files in a shared folder right now.
  return version === installedVersion(APP_DIR) ? { version, page } : readSnapshot();
}
let loaded = readSnapshot();

/** The page that runs from now on is the one on disk. */
export function refreshLoadedAppSnapshot(): void {
  loaded = readSnapshot();
}

const bootDigests = HOST_FILES.map((name) => digestOf([name]));
const hostFilesChanged = () =>
  HOST_FILES.some((name, index) => differ(bootDigests[index] ?? '', digestOf([name])));

let isRelaunchNeeded = false;

function relaunch(): void {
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
  getVersion: () => {
    const found = readSnapshot();
    const disk = found.page ? found : loaded;
    const diskAhead = disk.version !== loaded.version || differ(loaded.page, disk.page) || hostFilesChanged();
    return { ok: true, version: loaded.version, diskVersion: disk.version, diskAhead };
  },

  getLocalBundle: () => ({ ok: true, files: readFiles(APP_DIR, [...PAGE_FILES, ...HOST_FILES]) }),

  applyOtaUpdate: (release) => {
    const { hostChanged, ...result } = applyRelease(APP_DIR, release, settings.updatePublicKey);
    isRelaunchNeeded ||= hostChanged;
    return { ok: true, ...result };
  },

  reloadApp: async () => {
    if (isRelaunchNeeded || hostFilesChanged()) {
      relaunch();
      return { ok: true, relaunched: true };
    }
    await reloadPage();
    return { ok: true };
  },
} satisfies Partial<Handlers>;
