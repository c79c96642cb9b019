/** The models of the neural engine: downloaded once, then read from the page's indexed database. */
import { settings } from '#settings';
import { fetchWithTimeout } from '../../core/fetch';

const FILES = {
  doc_ori_v1: 'preprocessing/doc-orientation/PP-LCNet_x1_0_doc_ori.onnx',
  det_v3: 'detection/v3/det.onnx',
  rec_ko_v1: 'languages/korean/rec.onnx',
  dict_ko_v1: 'languages/korean/dict.txt',
} as const;
export type ModelKey = keyof typeof FILES;

/** For some 15 MB on a slow line. */
const DOWNLOAD_MS = 300_000;
const OPEN_MS = 5000;

function getPaddleModelCacheDB(): Promise<IDBDatabase | undefined> {
  return new Promise((resolve) => {
    if (!globalThis.indexedDB) return resolve(undefined);
    const request = indexedDB.open('zodaz_paddle_models_v2', 1);
    request.onupgradeneeded = () => request.result.createObjectStore('models');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => resolve(undefined);
    // Some browsers never answer when its files are damaged.
    setTimeout(() => resolve(undefined), OPEN_MS);
  });
}

/** Without a working database there is nothing in the cache, and nothing is kept. */
async function useCache<T>(
  mode: IDBTransactionMode,
  use: (store: IDBObjectStore) => IDBRequest<T>,
): Promise<T | undefined> {
  const db = await getPaddleModelCacheDB();
  if (!db) return undefined;
  return new Promise<T | undefined>((resolve) => {
    const transaction = db.transaction('models', mode);
    const request = use(transaction.objectStore('models'));
    transaction.oncomplete = () => resolve(request.result);
    transaction.onerror = transaction.onabort = () => resolve(undefined);
  }).finally(() => db.close());
}

export const forgetModels = (keys: readonly ModelKey[]) =>
  Promise.all(keys.map((key) => useCache('readwrite', (store) => store.delete(key))));

/**
 * Whether a model's file is whole. It is a sequence of fields that name their own lengths, so a cut download ends
 * within one. The log-in page of a guest network isn't even that.
 */
export function isWholeModel(file: Uint8Array): boolean {
  let at = 0;
  const readNumber = () => {
    let value = 0;
    for (let factor = 1; at < file.length; factor *= 128) {
      const byte = file[at++]!;
      value += (byte & 127) * factor;
      if (byte < 128) return value;
    }
    return Number.NaN;
  };
  const lengthOf = (type: number) => {
    if (type === 0) return 0 * readNumber();
    if (type === 2) return readNumber();
    return { 1: 8, 5: 4 }[type] ?? Number.NaN;
  };
  while (at < file.length) {
    const length = lengthOf(readNumber() % 8);
    at += length;
  }
  return file.length > 0 && at === file.length;
}

const isDictionary = (text: string) => text.split('\n').length > 50 && !/<(?:html|!doctype)/i.test(text);

async function download(key: ModelKey): Promise<ArrayBuffer | string> {
  const answer = await fetchWithTimeout(`${settings.ocrModelsUrl}/${FILES[key]}`, {}, DOWNLOAD_MS);
  if (answer.ok && key === 'dict_ko_v1') {
    const text = await answer.text();
    if (isDictionary(text)) return text;
  } else if (answer.ok) {
    const model = await answer.arrayBuffer();
    if (isWholeModel(new Uint8Array(model))) return model;
  }
  throw new Error(`PaddleOCR 모델 다운로드 실패 (${key})`);
}

/** A copy that the caller may hand over to a worker. */
export async function fetchPaddleAssetWithCache(key: ModelKey): Promise<ArrayBuffer | string> {
  const kept = await useCache<ArrayBuffer | string>('readonly', (store) => store.get(key));
  if (kept) return kept;
  const fresh = await download(key);
  await useCache('readwrite', (store) => store.put(fresh, key));
  return fresh;
}
