/** localStorage can be full, switched off or damaged; none of that may stop the page. */
import { emitter } from '../emitter';
import { parseJson } from '../values/json';
import type { FirstFirmKey, StoredKey } from './stored';

/** Its value is the key. */
export const localChanged = emitter<StoredKey>();

export function readLocal(key: StoredKey): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** False when the device refuses, usually because its storage is full. */
export function writeLocal(key: StoredKey, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    localChanged.emit(key);
    return true;
  } catch {
    return false;
  }
}

export function removeLocal(key: StoredKey): void {
  try {
    localStorage.removeItem(key);
    localChanged.emit(key);
  } catch {
    // localStorage is switched off.
  }
}

/** With null, nothing stands there any more. */
export const putLocal = (key: StoredKey, text: string | null) =>
  text === null ? removeLocal(key) : void writeLocal(key, text);

export function localKeys(prefix: string): StoredKey[] {
  try {
    const keys = Array.from({ length: localStorage.length }, (_, i) => localStorage.key(i) ?? '');
    return keys.filter((key): key is StoredKey => key.startsWith(prefix));
  } catch {
    return [];
  }
}

export const readLocalJson = <T>(key: StoredKey): T | undefined => parseJson<T>(readLocal(key));

/** An empty list for whatever else is stored there. */
export function readLocalList<T>(key: StoredKey): T[] {
  const list = readLocalJson<T[]>(key);
  return Array.isArray(list) ? list : [];
}

const PLAIN_KEYS_OF = 'zodaz_plain_keys_workspace';

/**
 * Where a firm's own record lies on this device. Earlier versions had one for all workspaces, under the plain
 * key: it belongs to the workspace that was open when the first version that tells them apart was started.
 */
export const workspaceKey = <K extends FirstFirmKey>(key: K, workspaceId: string): K | `${K}_${string}` =>
  ownsPlainKeys(workspaceId) ? key : `${key}_${workspaceId}`;

export const ownerOfPlainKeys = () => readLocal(PLAIN_KEYS_OF) ?? '';

export function ownsPlainKeys(workspaceId: string): boolean {
  const owner = ownerOfPlainKeys();
  return !owner || owner === workspaceId;
}

export function claimPlainKeys(workspaceId: string): void {
  if (!readLocal(PLAIN_KEYS_OF)) writeLocal(PLAIN_KEYS_OF, workspaceId);
}

/** A stored number; zero, empty and unreadable count as absent. */
export const readLocalNumber = (key: StoredKey): number | undefined => Number(readLocal(key)) || undefined;

/**
 * Whether IndexedDB has failed because the disk is full. What localStorage takes is lost then, too: the browser
 * writes it to disk late, and reports no failure. For a long text Chromium only names an "IOError".
 */
export const isOutOfSpace = (error: unknown) =>
  /quota|IOError/i.test(`${(error as Error | undefined)?.name} ${(error as Error | undefined)?.message}`);
