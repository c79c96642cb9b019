/**
 * A copy in IndexedDB of what localStorage holds of this device: its firm, its rights, its locks and its settings. The
 * browser can lose localStorage, and writes it to disk minutes late. Without the copy the device would go on as a new
 * firm, and a staff device as an owner's.
 */
import { nextTask, whenIdle } from '../values/slices';
import { commitTexts, getTexts, getTextsByPrefix } from './device-db';
import { localChanged, localKeys, readLocal, removeLocal, writeLocal } from './local-storage';
import type { StoredKey } from './stored';

/** Counts the copies, here and there: the higher number is the later state. */
const COUNT = 'zodaz_settings_saved';
const PREFIX = 'setting ';
/** Copies of the rows, which lie in IndexedDB anyway, and the picture that each end of the page draws anew. */
const NO_SETTINGS = /^zodaz_(calendar_db|store_late|store_large|first_picture)_/;

const isSetting = (key: string) => key !== COUNT && !NO_SETTINGS.test(key);
const settingKeys = () => localKeys('').filter(isSetting);

/** The copy as this window knows it. When another has replaced it, localStorage names another count. */
let known: { count: string | null; texts: ReadonlyMap<StoredKey, string> } | undefined;

async function readCopy(): Promise<Map<StoredKey, string>> {
  const found = await getTextsByPrefix('stores', PREFIX);
  found.delete(PREFIX + COUNT);
  return new Map([...found].map(([key, text]) => [key.slice(PREFIX.length) as StoredKey, text]));
}

/** True when localStorage was older than the copy, or empty, and has been brought back from it. */
async function restore(): Promise<boolean> {
  const count = (await getTexts('stores', [PREFIX + COUNT])).get(PREFIX + COUNT) ?? '0';
  if (Number(count) <= Number(readLocal(COUNT))) return false;
  const copy = await readCopy();
  for (const key of settingKeys()) if (!copy.has(key)) removeLocal(key);
  for (const [key, text] of copy) writeLocal(key, text);
  writeLocal(COUNT, count);
  return true;
}

/** `store/ahead.ts` is a script of its own, with its own copy of this module. */
const page = globalThis as { settingsAhead?: { restored: Promise<boolean>; isDone: boolean } };
const wereInTime = page.settingsAhead?.isDone;

/** Brings the settings back before the rest of the page's script reads them. An error reaches whoever asks next. */
export async function restoreSettingsAhead(): Promise<void> {
  const ahead = { restored: restore(), isDone: false };
  page.settingsAhead = ahead;
  await ahead.restored.catch(() => {});
  ahead.isDone = true;
}

/** True when settings came back after this script had begun with what was left of them. */
export async function areRestoredLate(): Promise<boolean> {
  return (await (page.settingsAhead?.restored ?? restore())) && !wereInTime;
}

async function writeCopy(): Promise<void> {
  if (known?.count !== readLocal(COUNT)) known = undefined;
  const before = known?.texts ?? (await readCopy());
  // The browser has lost localStorage under the open page: the copy is the good one, for the next start.
  if (before.size && readLocal(COUNT) === null) return;
  const texts = new Map(settingKeys().map((key) => [key, readLocal(key) ?? '']));
  const changes = new Map<string, string | undefined>();
  for (const key of before.keys()) if (!texts.has(key)) changes.set(PREFIX + key, undefined);
  for (const [key, text] of texts) if (before.get(key) !== text) changes.set(PREFIX + key, text);
  if (!changes.size) return;
  const count = String(Number(readLocal(COUNT)) + 1);
  writeLocal(COUNT, count);
  await commitTexts(PREFIX + COUNT, () => true, changes.set(PREFIX + COUNT, count));
  known = { count, texts };
}

let isOutdated = false;
let isWriting = false;
let hasWarned = false;

/** Changes that come together are copied together. */
export async function copySettings(): Promise<void> {
  isOutdated = true;
  if (isWriting) return;
  isWriting = true;
  try {
    while (isOutdated) {
      await nextTask();
      isOutdated = false;
      await writeCopy();
    }
  } catch (error) {
    // The next change tries again.
    if (!hasWarned) console.warn('[settings] not copied:', error);
    hasWarned = true;
  }
  isWriting = false;
}

/** Call it when what was lost is back: a copy of an empty localStorage would replace the good one. */
export function keepSettingsCopied(): void {
  localChanged.on((key) => void (isSetting(key) && copySettings()));
  whenIdle(() => void copySettings());
}
