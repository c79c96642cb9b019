/**
 * The device's large memory, for what local storage has no room for: pictures and files by their content
 * key, and whole stores. Where the browser offers none, reads find nothing and writes fail.
 */
type Shelf = 'media' | 'stores';

let opened: Promise<IDBDatabase> | undefined;

function open(): Promise<IDBDatabase> {
  opened ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('zodaz_device_store', 1);
    request.onupgradeneeded = () => {
      request.result.createObjectStore('media');
      request.result.createObjectStore('stores');
    };
    request.onsuccess = () => {
      request.result.onclose = () => {
        opened = undefined;
      };
      resolve(request.result);
    };
    request.onerror = () => reject(request.error);
    request.onblocked = () => reject(new Error('indexed database is blocked'));
    // Some browsers never answer when its files are damaged: the calendar must open all the same.
    setTimeout(() => reject(new Error('indexed database does not answer')), 5000);
  }).catch((error) => {
    opened = undefined;
    throw error;
  });
  return opened;
}

async function transact<T>(
  shelf: Shelf,
  mode: IDBTransactionMode,
  use: (store: IDBObjectStore) => T,
): Promise<T> {
  const db = await open();
  return new Promise((resolve, reject) => {
    const transaction = db.transaction(shelf, mode, { durability: 'strict' });
    const result = use(transaction.objectStore(shelf));
    transaction.oncomplete = () => resolve(result);
    transaction.onerror = transaction.onabort = () => reject(transaction.error);
  });
}

export const putTexts = (shelf: Shelf, texts: Iterable<[key: string, text: string]>) =>
  transact(shelf, 'readwrite', (store) => {
    for (const [key, text] of texts) store.put(text, key);
  });

/**
 * Puts a text in the place of the one that it was made from. Gives the version that it found there: when
 * another window has put one there that is as late, nothing changes.
 */
export async function putVersion(key: string, version: number, text: string): Promise<number> {
  const request = await transact('stores', 'readwrite', (store) => {
    const found = store.get(`${key} version`);
    found.onsuccess = () => {
      if (Number(found.result) >= version) return;
      store.put(text, key);
      store.put(version, `${key} version`);
    };
    return found;
  });
  return Number(request.result) || 0;
}

export async function getTexts(shelf: Shelf, keys: Iterable<string>): Promise<Map<string, string>> {
  if (!globalThis.indexedDB) return new Map();
  const found = new Map<string, string>();
  await transact(shelf, 'readonly', (store) => {
    for (const key of keys) {
      const request = store.get(key);
      request.onsuccess = () => {
        if (typeof request.result === 'string') found.set(key, request.result);
      };
    }
  });
  return found;
}

export const deleteTexts = (shelf: Shelf, keys: Iterable<string>) =>
  transact(shelf, 'readwrite', (store) => {
    for (const key of keys) store.delete(key);
  });

/** Keys that begin with a text. */
export async function listKeys(shelf: Shelf, prefix: string): Promise<string[]> {
  const request = await transact(shelf, 'readonly', (store) =>
    store.getAllKeys(IDBKeyRange.bound(prefix, `${prefix}\uffff`)),
  );
  return request.result.map(String);
}
