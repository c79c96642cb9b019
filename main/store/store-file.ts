/** This PC's copy of the firm's data: the store file, its journal, and its photos as ordinary picture files. */
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { jsonPieces } from '../../src/core/values/json-pieces';
import { STORE_UNREADABLE, type StoredRow, type StoredSnapshot } from '../channels';
import type { Handlers } from '../handlers';
import { DATA_DIR, LEGACY_LOCAL_DB_FILE, LOCAL_DB_FILE } from './data-folder';
import { readJsonFile, setDamagedFileAside, withPatience, writeLargeFileSafely } from './safe-file';
import {
  applyEntry,
  follows,
  type JournalEntry,
  replayJournal,
  type Store,
  snapshotOf,
  storeOf,
} from './store-journal';

const JOURNAL_FILE = `${LOCAL_DB_FILE}.journal`;
/** The journal is folded into the store file at this size or age, and when the program ends. */
const MAX_JOURNAL_BYTES = 8_000_000;
const MAX_JOURNAL_AGE = 30 * 60_000;
const NOTHING_TO_SAVE = { ok: false, error: '저장할 데이터가 없습니다.' } as const;

/**
 * What this run knows of the files on disk. A store that the page never got to see, because it is damaged or
 * was held by another program, is kept beside the new one instead of being overwritten.
 */
let onDisk: 'unknown' | 'seen' | 'unseen' = 'unknown';
/** What the two files hold together. */
let store: Store | undefined;
let journalBytes = 0;
/** It is folded into the store file at once, and a copy is kept for whoever can still read something out of it. */
let isJournalDamaged = false;
let compactionTimer: NodeJS.Timeout | undefined;

/** Reads and writes run one after another, so that the last one asked for is the last one written. */
let queue: Promise<unknown> = Promise.resolve();

function enqueue<T>(step: () => Promise<T>): Promise<T> {
  const run = queue.then(step);
  queue = run.catch((error) => console.error('[local-db-save]', error));
  return run;
}

function readFiles() {
  const read = readJsonFile(LOCAL_DB_FILE);
  if (read.state !== 'read') return read;
  try {
    const journal = fs.existsSync(JOURNAL_FILE)
      ? withPatience(() => fs.readFileSync(JOURNAL_FILE))
      : Buffer.of();
    store = storeOf(read.value as StoredSnapshot);
    const replayed = replayJournal(store, journal);
    journalBytes = replayed.length;
    isJournalDamaged = replayed.isDamaged;
    return read;
  } catch (error) {
    store = undefined;
    return { state: 'unreadable', error: error as Error } as const;
  }
}

/** When the disk refuses, the journal stays as it is: its sound lines are read again at the next start. */
async function replaceDamagedJournal(snapshot: StoredSnapshot): Promise<void> {
  try {
    await fs.promises.copyFile(JOURNAL_FILE, `${JOURNAL_FILE}.damaged`);
    await writeStoreFile(snapshot);
  } catch (error) {
    console.error('Local DB notice: a damaged journal could not be replaced:', error);
  }
}

async function readSnapshot(): Promise<StoredSnapshot | typeof STORE_UNREADABLE | null> {
  if (store && onDisk === 'seen') return snapshotOf(store);
  let read = readFiles();
  for (const patience of [500, 1500]) {
    if (read.state !== 'unreadable') break;
    await wait(patience);
    read = readFiles();
  }
  onDisk = read.state === 'damaged' || read.state === 'unreadable' ? 'unseen' : 'seen';
  if (read.state === 'read') {
    const snapshot = snapshotOf(store!);
    if (isJournalDamaged) await replaceDamagedJournal(snapshot);
    return snapshot;
  }
  if (read.state !== 'missing') {
    console.error('Local DB load error:', read.error);
    return read.state === 'unreadable' ? STORE_UNREADABLE : null;
  }
  const legacy = readJsonFile(LEGACY_LOCAL_DB_FILE);
  if (legacy.state === 'read') return legacy.value as StoredSnapshot;
  if (legacy.state !== 'missing') console.error('Local DB load error:', legacy.error);
  return null;
}

/** How the page begins a store: the number of the save stands first. */
const HEAD = /^\{"saveCount":\d+,"workspaceId":"(?:[^"\\]|\\.)*","workspaceName":"(?:[^"\\]|\\.)*"(?=,)/;
const MOST_OF_HEAD = 4096;
/** By then the page has started. */
const READ_REST_AFTER_MS = 4000;

/**
 * A start asks only which save this is. While the journal is empty the file's first bytes tell, and the years behind
 * them are read later, so that neither the page nor the window waits for them.
 */
function readHeadAlone(): string | undefined {
  if (onDisk !== 'unknown') return undefined;
  try {
    if (fs.statSync(JOURNAL_FILE, { throwIfNoEntry: false })?.size) return undefined;
    const start = Buffer.alloc(MOST_OF_HEAD);
    const file = fs.openSync(LOCAL_DB_FILE, 'r');
    try {
      fs.readSync(file, start, 0, MOST_OF_HEAD, 0);
    } finally {
      fs.closeSync(file);
    }
    const [head] = HEAD.exec(start.toString()) ?? [];
    if (head) setTimeout(() => void enqueue(readSnapshot), READ_REST_AFTER_MS).unref();
    return head && `${head}}`;
  } catch {
    // Reading the whole file says what is wrong with it.
    return undefined;
  }
}

async function loadLocalDb(form?: 'text' | 'head' | void): Promise<StoredSnapshot | string | null> {
  const head = form === 'head' && readHeadAlone();
  if (head) return head;
  const snapshot = await enqueue(readSnapshot);
  if (snapshot === STORE_UNREADABLE) return form ? snapshot : null;
  if (!snapshot || !form) return snapshot;
  const { workspaceId, workspaceName, saveCount } = snapshot;
  return JSON.stringify(form === 'head' ? { saveCount, workspaceId, workspaceName } : snapshot);
}

function keepUnseenFiles(): void {
  if (onDisk === 'unknown') {
    const read = readFiles();
    if (read.state === 'unreadable') throw read.error;
    onDisk = read.state === 'damaged' ? 'unseen' : 'seen';
  }
  for (const file of onDisk === 'unseen' ? [LOCAL_DB_FILE, JOURNAL_FILE] : []) {
    if (fs.existsSync(file))
      console.error('Local DB notice: kept aside as', path.basename(setDamagedFileAside(file)));
  }
  onDisk = 'seen';
}

/** The text is made piece by piece while it is written, so that the windows stay responsive. */
async function writeStoreFile(snapshot: StoredSnapshot): Promise<void> {
  await writeLargeFileSafely(LOCAL_DB_FILE, jsonPieces(snapshot));
  store = storeOf(snapshot);
  journalBytes = 0;
  isJournalDamaged = false;
  await fs.promises.rm(JOURNAL_FILE, { force: true });
}

async function saveLocalDb(given: StoredSnapshot | string) {
  if (!given) return NOTHING_TO_SAVE;
  const snapshot: StoredSnapshot = typeof given === 'string' ? JSON.parse(given) : given;
  await enqueue(() => {
    keepUnseenFiles();
    return writeStoreFile(snapshot);
  });
  exportPhotos([...(snapshot.events ?? []), ...(snapshot.memos ?? [])]);
  return { ok: true as const };
}

async function appendLine(line: Buffer): Promise<void> {
  // A write that was cut short has left part of a line.
  if ((fs.statSync(JOURNAL_FILE, { throwIfNoEntry: false })?.size ?? 0) > journalBytes) {
    await fs.promises.truncate(JOURNAL_FILE, journalBytes);
  }
  await fs.promises.appendFile(JOURNAL_FILE, line, { flush: true });
  journalBytes += line.length;
}

async function appendLocalDb(text: string) {
  if (!text) return NOTHING_TO_SAVE;
  const entry: JournalEntry = JSON.parse(text);
  return enqueue(async () => {
    if (onDisk === 'unknown') await readSnapshot();
    if (!store || !follows(store, entry) || !fs.existsSync(LOCAL_DB_FILE))
      return { ok: true as const, isOutdated: true };
    await appendLine(Buffer.from(`${text.replaceAll('\n', '')}\n`));
    applyEntry(store, entry);
    if (journalBytes > MAX_JOURNAL_BYTES) void finishStoreFile();
    else compactionTimer ??= setTimeout(finishStoreFile, MAX_JOURNAL_AGE).unref();
    exportPhotos(
      entry.rows.flatMap(([list, , , row]) => (row && ['events', 'memos'].includes(list) ? [row] : [])),
    );
    return { ok: true as const };
  });
}

/** Waits for every write and folds the journal into the store file. When that fails, the journal stays valid. */
export function finishStoreFile(): Promise<unknown> {
  clearTimeout(compactionTimer);
  compactionTimer = undefined;
  void enqueue(async () => {
    if (store && journalBytes) await writeStoreFile(snapshotOf(store));
  });
  return queue;
}

const exported = new Set<string>();
let exporting: Promise<void> = Promise.resolve();

/** Each photo is written once, under the id of its row. */
function exportPhotos(rows: readonly StoredRow[]): void {
  const run = async () => {
    for (const { id, image_data: image } of rows) {
      if (!id || typeof image !== 'string') continue;
      const [start] = /^data:image\/[A-Za-z0-9.+-]+;base64,/.exec(image) ?? [];
      const name = start && id.replace(/[^A-Za-z0-9_-]/g, '_');
      if (!name || exported.has(name)) continue;
      const file = path.join(DATA_DIR, 'images', `${name}.jpg`);
      if (!fs.existsSync(file))
        await writeLargeFileSafely(file, Buffer.from(image.slice(start.length), 'base64'));
      exported.add(name);
    }
  };
  // The photos are safe in the store either way.
  exporting = exporting.then(run).catch((error) => console.error('Photo export notice:', error));
}

export const storeHandlers = { loadLocalDb, saveLocalDb, appendLocalDb } satisfies Partial<Handlers>;
