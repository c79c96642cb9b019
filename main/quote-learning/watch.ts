/** Tells the page when quote files arrive in the learning folder. */
import fs from 'node:fs';
import path from 'node:path';
import { isQuoteFile } from '../../src/core/values/quote-files';
import { emit } from '../handlers';
import { host } from '../host';

/** A copy of many files is one piece of news. */
const QUIET_MS = 1800;

let watcher: fs.FSWatcher | undefined;
let watched = '';
let notice: NodeJS.Timeout | undefined;

/** Empty when none is watched. */
export const watchedFolder = () => watched;

export function stopQuoteLearnWatcher(): void {
  watcher?.close();
  watcher = undefined;
  watched = '';
  clearTimeout(notice);
}

export function startQuoteLearnWatcher(folderPath: string | undefined): boolean {
  stopQuoteLearnWatcher();
  if (!folderPath || !fs.existsSync(folderPath)) return false;
  try {
    watcher = fs.watch(folderPath, { recursive: true }, (_change, fileName) => {
      if (!fileName || !isQuoteFile(path.basename(fileName))) return;
      clearTimeout(notice);
      notice = setTimeout(() => {
        emit(host.mainWindow, 'onQuoteLearnFolderChanged', { folderPath, fileName, ts: Date.now() });
      }, QUIET_MS);
    });
  } catch (error) {
    console.error('[QuoteLearn watch unsupported]:', (error as Error).message);
    return false;
  }
  watched = folderPath;
  watcher.on('error', (error) => console.error('[QuoteLearn watch err]:', error.message));
  return true;
}
