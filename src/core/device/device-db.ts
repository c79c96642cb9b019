/**
 * IndexedDB: pictures and files by their content hash (`media`), rows and backups as texts (`stores`), and the half-typed
 * work of whoever isn't at it (`desks`). Where the browser offers none, reads find nothing and writes fail.
 */

import type { INDEXED_DB } from './stored';

/**
 * A write waits until others to the same database are done, and a page that ends takes with it what waits. So what is
 * written at that moment, `desks`, has a database of its own.
 */
const DATABASES = { zodaz_device_store: ['media', 'stores'], zodaz_desks: ['desks'] } as const;
type DatabaseName = keyof typeof DATABASES;
type StoreName = keyof typeof INDEXED_DB;

const opened = new Map<DatabaseName, Promise<IDBDatabase>>();

function open(storeName: StoreName): Promise<IDBDatabase> {
  const name = storeName === 'desks' ? 'zodaz_desks' : 'zodaz_device_store';
  const present = opened.get(name);
  if (present) return present;
  const opening = new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(name, 1);
    request.onupgradeneeded = () => {
      for (const each of DATABASES[name]) request.result.createObjectStore(each);
    };
    request.onsuccess = () => {
      request.result.onclose = () => opened.delete(name);
      resolve(request.result);
    };
    request.onerror = () => reject(request.error);
    request.onblocked = () => reject(new Error('indexed database is blocked'));
    // With damaged files some browsers never answer the request to open the database.
    setTimeout(() => reject(new Error('indexed database does not answer')), 5000);
  }).catch((error) => {
    opened.delete(name);
    throw error;
  });
  opened.set(name, opening);
  return opening;
}

async function transact<T>(
  storeName: StoreName,
  mode: IDBTransactionMode,
  use: (store: IDBObjectStore) => T,
): Promise<T> {
  const db = await open(storeName);
  return new Promise((resolve, reject) => {
    const transaction = db.transaction(storeName, mode, { durability: 'strict' });
    const result = use(transaction.objectStore(storeName));
    transaction.oncomplete = () => resolve(result);
    transaction.onerror = transaction.onabort = () => reject(transaction.error);
  });
}

/** Committed at once: the page may be ending, and wouldn't live to have it committed by itself. */
const write = (storeName: StoreName, change: (store: IDBObjectStore) => void) =>
  transact(storeName, 'readwrite', (store) => {
    change(store);
    store.transaction.commit?.();
  });

/** A long text is better given as a blob, which the page doesn't have to copy. */
export const putTexts = (storeName: StoreName, texts: Iterable<[key: string, text: string | Blob]>) =>
  write(storeName, (store) => {
    for (const [key, text] of texts) store.put(text, key);
  });

/**
 * Writes and deletes (no text) in one transaction, if the text under `guardKey` is the expected one. False
 * when it isn't: another window was faster.
 */
export async function commitTexts(
  guardKey: string,
  isExpected: (found: string | undefined) => boolean,
  texts: ReadonlyMap<string, string | undefined>,
): Promise<boolean> {
  const guard = await transact('stores', 'readwrite', (store) => {
    const request = store.get(guardKey);
    request.onsuccess = () => {
      if (!isExpected(request.result)) return;
      for (const [key, text] of texts) {
        if (text === undefined) store.delete(key);
        else store.put(text, key);
      }
    };
    return request;
  });
  return isExpected(guard.result);
}

const startingWith = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);

export async function getTextsByPrefix(storeName: StoreName, prefix: string): Promise<Map<string, string>> {
  if (!globalThis.indexedDB) return new Map();
  const range = startingWith(prefix);
  const [keys, texts] = await transact(
    storeName,
    'readonly',
    (store) => [store.getAllKeys(range), store.getAll(range)] as const,
  );
  return new Map(keys.result.map((key, i) => [String(key), texts.result[i]]));
}

export async function getTexts(storeName: StoreName, keys: Iterable<string>): Promise<Map<string, string>> {
  if (!globalThis.indexedDB) return new Map();
  const found = new Map<string, string>();
  const blobs = new Map<string, Blob>();
  await transact(storeName, 'readonly', (store) => {
    for (const key of keys) {
      const request = store.get(key);
      request.onsuccess = () => {
        if (typeof request.result === 'string') found.set(key, request.result);
        else if (request.result instanceof Blob) blobs.set(key, request.result);
      };
    }
  });
  for (const [key, blob] of blobs) found.set(key, await blob.text());
  return found;
}

/** A very long text, for a caller that reads it piece by piece, and a short one, both as one save left them. */
export async function getBlobAndText(
  storeName: StoreName,
  blobKey: string,
  textKey: string,
): Promise<[Blob | undefined, string | undefined]> {
  if (!globalThis.indexedDB) return [undefined, undefined];
  const requests = await transact(
    storeName,
    'readonly',
    (store) => [store.get(blobKey), store.get(textKey)] as const,
  );
  const [blob, text] = requests.map(({ result }) => result);
  return [blob && new Blob([blob]), text];
}

export const deleteTexts = (storeName: StoreName, keys: Iterable<string>) =>
  write(storeName, (store) => {
    for (const key of keys) store.delete(key);
  });

/** Anything that a structured clone can hold. */
export const putValue = (storeName: StoreName, key: string, value: unknown) =>
  write(storeName, (store) => store.put(value, key));

/** Reads and deletes it in one step: only one window gets it. */
export async function takeValue(storeName: StoreName, key: string): Promise<unknown> {
  const request = await transact(storeName, 'readwrite', (store) => {
    const found = store.get(key);
    store.delete(key);
    return found;
  });
  return request.result;
}

/** Keys that begin with a text. */
export async function listKeys(storeName: StoreName, prefix: string): Promise<string[]> {
  const request = await transact(storeName, 'readonly', (store) => store.getAllKeys(startingWith(prefix)));
  return request.result.map(String);
}
