/**
 * Whose prices lie where: whoever founds a calendar at the firm's PC must not see what the firm takes. Earlier versions
 * had one database for all calendars of a PC. It belongs to the first that has one; each of the others has a folder in it.
 */
import fs from 'node:fs';
import path from 'node:path';
import { loadConfig, saveConfig } from '../config';
import { DATA_DIR } from '../store/data-folder';
import { workspaceFolder } from '../store/work-records';
import { readJsonSafe, writeJsonSafe } from './store';

const STORE_DIR = path.join(DATA_DIR, 'quote_learning');
const OWNER = path.join(STORE_DIR, 'workspace.json');

const owner = () => readJsonSafe<{ workspaceId?: string }>(OWNER, {}).workspaceId;
const isOwner = (workspaceId: string) => (owner() ?? workspaceId) === workspaceId;
const own = (workspaceId: string) => writeJsonSafe(OWNER, { workspaceId });

const subfolder = (workspaceId: string) => path.join(STORE_DIR, workspaceFolder(workspaceId));
export const folderOf = (workspaceId: string) => (isOwner(workspaceId) ? STORE_DIR : subfolder(workspaceId));

export interface WatchedFolder {
  folder: string;
  isWatched: boolean;
}

/** The folder of past quotes, as the workspace last left it. */
export function watchedBy(workspaceId: string): WatchedFolder {
  const { quoteLearnFolder = '', quoteLearnWatchEnabled, quoteLearnFolders } = loadConfig();
  return isOwner(workspaceId)
    ? { folder: quoteLearnFolder, isWatched: quoteLearnWatchEnabled !== false }
    : (quoteLearnFolders?.[workspaceId] ?? { folder: '', isWatched: true });
}

const withFolders = (entries: [string, WatchedFolder][]) => ({
  quoteLearnFolders: { ...loadConfig().quoteLearnFolders, ...Object.fromEntries(entries) },
});

/** False when it can't be saved. */
export function watch(workspaceId: string, change: Partial<WatchedFolder>): boolean {
  claimPrices(workspaceId);
  const next = { ...watchedBy(workspaceId), ...change };
  return Boolean(
    saveConfig(
      isOwner(workspaceId)
        ? { quoteLearnFolder: next.folder, quoteLearnWatchEnabled: next.isWatched }
        : withFolders([[workspaceId, next]]),
    ),
  );
}

const storedFiles = () =>
  fs.existsSync(STORE_DIR)
    ? fs.readdirSync(STORE_DIR, { withFileTypes: true }).filter((entry) => entry.isFile())
    : [];

/** Whether there is something that one workspace has and another must not get. */
export const hasPrices = () => storedFiles().length > 0 || Boolean(loadConfig().quoteLearnFolder);

/**
 * The first workspace that learns owns the database. One of an earlier version may hold the prices of each calendar that
 * the PC has been in, so `others` keep a copy of what they have seen until now.
 */
export function claimPrices(workspaceId: string, others: readonly string[] = []): void {
  if (owner() !== undefined) return;
  const heirs = others.filter((other) => other !== workspaceId);
  for (const heir of heirs) {
    fs.mkdirSync(subfolder(heir), { recursive: true });
    for (const { name } of storedFiles())
      fs.copyFileSync(path.join(STORE_DIR, name), path.join(subfolder(heir), name));
  }
  const watched = watchedBy(workspaceId);
  if (heirs.length && !saveConfig(withFolders(heirs.map((heir) => [heir, watched])))) return;
  own(workspaceId);
}
