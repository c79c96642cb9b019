/** The program's name on this PC, and the folders and files that follow from it. */
import fs from 'node:fs';
import path from 'node:path';
import { app } from 'electron';
import { APP_DIR, HOST_ID } from '../host';
import { withPatience } from './safe-file';

const APP_NAME = 'zodaz-ai-assistant';

function makeFolder(folder: string): void {
  try {
    fs.mkdirSync(folder, { recursive: true });
  } catch (error) {
    console.error('Data folder notice:', error);
  }
}

/** A run with its own folder is a device of its own: lock, browser storage and data lie there. */
const ownFolder = app.commandLine.getSwitchValue('user-data-dir');
const userFolder = ownFolder ? path.resolve(ownFolder) : path.join(app.getPath('appData'), APP_NAME);
makeFolder(userFolder);
try {
  app.setName(APP_NAME);
  app.setAppUserModelId('누브라 AI 비서');
  app.setPath('userData', userFolder);
} catch (error) {
  console.error('App name notice:', error);
}

/** Comes with the program, also from a network drive; the program itself only reads there. */
const SHARED_DATA_DIR = path.join(APP_DIR, 'nv_data');
export const SHARED_CONFIG_FILE = path.join(SHARED_DATA_DIR, 'zodaz_config.json');
export const LEGACY_LOCAL_DB_FILE = path.join(SHARED_DATA_DIR, 'zodaz_local_store.json');

/** The data folder beside the program, or the user's own when that one can't be written. */
function resolveWritableDataDir(): string {
  if (!ownFolder) {
    const probe = path.join(SHARED_DATA_DIR, `.write_test_${HOST_ID}`);
    try {
      // In the other folder the firm's data would seem gone: a moment's refusal doesn't count.
      withPatience(() => {
        fs.mkdirSync(SHARED_DATA_DIR, { recursive: true });
        fs.writeFileSync(probe, 'ok');
        fs.unlinkSync(probe);
      });
      return SHARED_DATA_DIR;
    } catch {
      // A read-only share is an ordinary place to run from.
    }
  }
  const folder = path.join(userFolder, 'nv_data');
  makeFolder(folder);
  return folder;
}

export const DATA_DIR = resolveWritableDataDir();
export const CONFIG_FILE = path.join(DATA_DIR, `zodaz_config_${HOST_ID}.json`);
export const LOCAL_DB_FILE = path.join(DATA_DIR, `zodaz_store_${HOST_ID}.json`);
export const BACKUP_DIR = path.join(DATA_DIR, 'backups');
makeFolder(BACKUP_DIR);
