/** This PC's copy of the firm's data: the store file, and its photos as ordinary picture files. */
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { STORE_UNREADABLE, type StoredSnapshot } from './channels';
import { DATA_DIR, LEGACY_LOCAL_DB_FILE, LOCAL_DB_FILE } from './data-folder';
import type { Handlers } from './handlers';
import { readJsonFile, setDamagedFileAside, writeLargeFileSafely } from './safe-file';

/**
 * What this run knows of the file on disk. One that the page never got to see, because it is damaged or was
 * held by another program, is kept beside the new one instead of being written over.
 */
let onDisk: 'unknown' | 'seen' | 'unseen' = 'unknown';

/** Writes run one after another, so that the last one asked for is the last one written. */
let writing: Promise<unknown> = Promise.resolve();
export const storeIsWritten = () => writing;

async function readStore() {
  for (const patience of [500, 1500]) {
    const read = readJsonFile(LOCAL_DB_FILE);
    if (read.state !== 'unreadable') return read;
    await wait(patience);
  }
  return readJsonFile(LOCAL_DB_FILE);
}

async function loadLocalDb(form?: 'text' | void): Promise<StoredSnapshot | string | null> {
  const snapshot = await readSnapshot();
  if (snapshot === STORE_UNREADABLE) return form === 'text' ? snapshot : null;
  return snapshot && form === 'text' ? JSON.stringify(snapshot) : snapshot;
}

async function readSnapshot(): Promise<StoredSnapshot | typeof STORE_UNREADABLE | null> {
  await writing;
  const read = await readStore();
  onDisk = read.state === 'damaged' || read.state === 'unreadable' ? 'unseen' : 'seen';
  if (read.state === 'read') return read.value as StoredSnapshot;
  if (read.state !== 'missing') {
    console.error('Local DB load error:', read.error);
    return read.state === 'unreadable' ? STORE_UNREADABLE : null;
  }
  const legacy = readJsonFile(LEGACY_LOCAL_DB_FILE);
  if (legacy.state === 'read') return legacy.value as StoredSnapshot;
  if (legacy.state !== 'missing') console.error('Local DB load error:', legacy.error);
  return null;
}

async function writeStore(text: string): Promise<void> {
  if (onDisk === 'unknown') {
    const read = readJsonFile(LOCAL_DB_FILE);
    if (read.state === 'unreadable') throw read.error;
    onDisk = read.state === 'damaged' ? 'unseen' : 'seen';
  }
  if (onDisk === 'unseen' && fs.existsSync(LOCAL_DB_FILE)) {
    console.error('Local DB notice: kept aside as', path.basename(setDamagedFileAside(LOCAL_DB_FILE)));
  }
  onDisk = 'seen';
  await writeLargeFileSafely(LOCAL_DB_FILE, text);
}

async function saveLocalDb(snapshot: StoredSnapshot | string) {
  const text = typeof snapshot === 'string' ? snapshot : JSON.stringify(snapshot);
  const step = writing.then(() => writeStore(text));
  writing = step.catch((error) => console.error('[local-db-save]', error));
  await step;
  exporting = exporting.then(() => exportPhotos(text));
  return { ok: true as const };
}

const exported = new Set<string>();
let exporting: Promise<void> = Promise.resolve();

/** Each photo is written once, under the id of its row. */
async function exportPhotos(text: string): Promise<void> {
  if (!text.includes('"data:image/')) return;
  try {
    const { events = [], memos = [] } = JSON.parse(text) as StoredSnapshot;
    for (const { id, image_data: image } of [...events, ...memos]) {
      if (!id || typeof image !== 'string') continue;
      const name = id.replace(/[^A-Za-z0-9_-]/g, '_');
      if (exported.has(name)) continue;
      const [start] = /^data:image\/[A-Za-z0-9.+-]+;base64,/.exec(image) ?? [];
      if (!start) continue;
      const file = path.join(DATA_DIR, 'images', `${name}.jpg`);
      if (!fs.existsSync(file))
        await writeLargeFileSafely(file, Buffer.from(image.slice(start.length), 'base64'));
      exported.add(name);
    }
  } catch (error) {
    // The photos are safe in the store; the next save tries again.
    console.error('Photo export notice:', error);
  }
}

export const storeHandlers = { loadLocalDb, saveLocalDb } satisfies Partial<Handlers>;
