/**
 * The daily backups that this device keeps in its browser. A small one is stored in the list in localStorage,
 * a large one in IndexedDB, so that the page's settings keep their room. Without IndexedDB the list holds as
 * many as fit.
 */
import { command } from '../core/command';
import { deleteTexts, getTexts, listKeys, putTexts } from '../core/device/device-db';
import { isOutOfSpace, readLocalList, writeLocal } from '../core/device/local-storage';
import { mediaKeysOf, putMediaBack, takeMediaOut } from '../core/device/media';
import type { StoredKey } from '../core/device/stored';
import { today } from '../core/values/dates';
import {
  type BackupSnapshot,
  buildFullBackupSnapshotPayload,
  jsonBlob,
  withoutMedia,
  workspaceOfLists,
} from './snapshot';

export interface DailyBackupEntry {
  /** A day; or "manual-" or "pre-restore-", a day and, from the second of that day on, a number. */
  dateKey: string;
  label: string;
  savedAt: string;
  eventsCount: number;
  clientsCount: number;
  sizeKB: number;
  lightweight: boolean;
  /** The restore before which it was made, and which it takes back. */
  undoes?: string;
  /** Absent when the backup is in IndexedDB. */
  data?: BackupSnapshot;
}

const KEPT = 14;
const LARGEST_IN_LIST = 100_000;
const LARGEST_AS_TEXT = 2_000_000;

const getDailyBackupStorageKey = command(
  'getDailyBackupStorageKey',
  (): StoredKey => `zodaz_daily_backups_v1_${workspaceOfLists()}`,
);

function readList(listKey: StoredKey): DailyBackupEntry[] {
  const at = (entry: DailyBackupEntry) => entry.savedAt || entry.dateKey || '';
  return readLocalList<DailyBackupEntry>(listKey)
    .filter(Boolean)
    .sort((a, b) => (at(a) === at(b) ? 0 : at(a) < at(b) ? 1 : -1));
}

export const getBrowserDailyBackups = command('getBrowserDailyBackups', () =>
  readList(getDailyBackupStorageKey()),
);

/** No workspace code holds a space, so no workspace finds another's copies. */
const copyKey = (listKey: string, dateKey: string) => `${listKey} ${dateKey}`;
const MEDIA_LIST = ' media';

/**
 * Stores a backup that is too large for the list in IndexedDB, if there is one. Pictures and files are stored
 * separately and shared between the backups.
 */
async function storeInIndexedDb(listKey: string, dateKey: string, data: BackupSnapshot) {
  const media = new Map<string, string>();
  const json = await jsonBlob(data, (value) => {
    const taken = takeMediaOut(value, `${listKey} `);
    for (const [key, text] of taken.media) media.set(key, text);
    return taken.light;
  });
  const length = [...media.values()].reduce((sum, medium) => sum + medium.length, json.size);
  if (length <= LARGEST_IN_LIST) return { length, isApart: false };
  const key = copyKey(listKey, dateKey);
  try {
    const stored = new Set(await listKeys('media', `${listKey} `));
    for (const medium of media) if (!stored.has(medium[0])) await putTexts('media', [medium]);
    await putTexts('stores', [
      // Private windows of some browsers store no blobs.
      [key, json.size > LARGEST_AS_TEXT ? json : await json.text()],
      [key + MEDIA_LIST, [...media.keys()].join('\n')],
    ]);
    return { length, isApart: true };
  } catch (error) {
    return { length, isApart: false, isDiskFull: isOutOfSpace(error) };
  }
}

/** Deletes the backups and media that no entry of the list refers to. */
async function dropUnlisted(listKey: StoredKey): Promise<void> {
  const apart = readList(listKey).filter((entry) => !entry.data);
  const listed = new Set(apart.map((entry) => copyKey(listKey, entry.dateKey)));
  const isListed = (key: string) => listed.has(key.replace(MEDIA_LIST, ''));
  const stored = await listKeys('stores', `${listKey} `);
  const unlisted = stored.filter((key) => !isListed(key));
  if (unlisted.length) await deleteTexts('stores', unlisted);
  const mediaLists = stored.filter((key) => isListed(key) && key.endsWith(MEDIA_LIST));
  const used = new Set(
    [...(await getTexts('stores', mediaLists)).values()].flatMap((text) => text.split('\n')),
  );
  const unused = (await listKeys('media', `${listKey} `)).filter((key) => !used.has(key));
  if (unused.length) await deleteTexts('media', unused);
}

const SAFETY_COPY = 'pre-restore-';
const BY_HAND = 'manual-';

function freeKey(kind: string): string {
  const taken = new Set(getBrowserDailyBackups().map((entry) => entry.dateKey));
  const first = kind + today();
  let key = first;
  for (let count = 2; taken.has(key); count++) key = `${first}-${count}`;
  return key;
}

/** Each restore of a day has a safety copy of its own: the first holds what the user may want back. */
export const freeSafetyKey = () => freeKey(SAFETY_COPY);
/** The day's automatic backup may be from before a mistake, and so may an earlier one by hand. */
export const freeManualKey = () => freeKey(BY_HAND);

const kindOf = ({ dateKey }: DailyBackupEntry) =>
  [SAFETY_COPY, BY_HAND].find((kind) => dateKey.startsWith(kind)) ?? '';

/** Whoever looks for the right day restores several of them: their safety copies must not push the days out, nor may backups by hand. */
const newestOfEachKind = (newestFirst: readonly DailyBackupEntry[]) =>
  newestFirst.filter((entry, at) => {
    const newer = newestFirst.slice(0, at).filter((other) => kindOf(other) === kindOf(entry));
    return newer.length < KEPT;
  });

const describe = (dateKey: string, label: string | undefined, data: BackupSnapshot, length: number) => ({
  dateKey,
  label: label || `날짜백업_${dateKey}`,
  savedAt: data.savedAt,
  eventsCount: data.events.length,
  clientsCount: data.clients.length,
  sizeKB: Math.max(1, Math.round(length / 1024)),
  lightweight: data.lightweight === true,
  ...(data.undoes && { undoes: data.undoes.title }),
});

/** Gives the entry written, or nothing when the device has no room for it in any form. */
export const saveBrowserDailyBackupSnapshot = command(
  'saveBrowserDailyBackupSnapshot',
  async (
    day?: string,
    label?: string,
    data: BackupSnapshot = buildFullBackupSnapshotPayload(),
  ): Promise<DailyBackupEntry | undefined> => {
    const listKey = getDailyBackupStorageKey();
    const dateKey = day?.trim() || today();
    const { length, isApart, isDiskFull } = await storeInIndexedDb(listKey, dateKey, data);
    if (isDiskFull) return undefined;
    const others = readList(listKey).filter((entry) => entry.dateKey !== dateKey);
    const write = (entry: DailyBackupEntry, most: number) =>
      writeLocal(listKey, JSON.stringify(newestOfEachKind([entry, ...others]).slice(0, most)));

    const entry = { ...describe(dateKey, label, data, length), ...(!isApart && { data }) };
    if (write(entry, 3 * KEPT) || write(entry, 6)) {
      // Without IndexedDB there is nothing to tidy.
      await dropUnlisted(listKey).catch(() => {});
      return entry;
    }
    const lightData = withoutMedia(data);
    const lightLength = JSON.stringify(lightData).length;
    const light = { ...describe(dateKey, label, lightData, lightLength), data: lightData };
    return write(light, 7) || write(light, 1) ? light : undefined;
  },
);

/** The copy that belongs to an entry of the list. */
export async function readBrowserBackup(entry: DailyBackupEntry): Promise<BackupSnapshot | undefined> {
  if (entry.data) return { ...entry.data, ...(entry.lightweight && { lightweight: true }) };
  const key = copyKey(getDailyBackupStorageKey(), entry.dateKey);
  const text = (await getTexts('stores', [key]).catch(() => undefined))?.get(key);
  if (!text) return undefined;
  const light = JSON.parse(text) as BackupSnapshot;
  const wanted = mediaKeysOf(light);
  const media = await getTexts('media', wanted);
  return { ...putMediaBack(light, media), ...(media.size < wanted.size && { lightweight: true }) };
}
