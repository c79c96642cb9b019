/**
 * The user's key for the procurement service. The desktop host seals it as it does the mail password. A
 * browser encrypts it with a key that can't be exported. Over plain HTTP there is neither, so it lasts as long
 * as the page.
 */
import { readLocal, removeLocal, writeLocal } from '../../core/device/local-storage';
import { page } from '../page';

const LS_PPS_KEY = 'zodaz_pps_service_key_v1';
const ALGORITHM = 'AES-GCM';
const IV_LENGTH = 12;

let serviceKey = '';
export const currentServiceKey = () => serviceKey;

const canEncrypt = () => globalThis.crypto?.subtle !== undefined && globalThis.indexedDB !== undefined;
export const isKeyKept = () => page.calendarApp?.saveConfig !== undefined || canEncrypt();

function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** The device's own encryption key, made at the first use. */
async function deviceKey(): Promise<CryptoKey> {
  const opening = indexedDB.open('zodaz_boq_studio', 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore('keys');
  const db = await settled(opening);
  try {
    const stored = await settled(db.transaction('keys').objectStore('keys').get('service'));
    if (stored) return stored;
    const made = await crypto.subtle.generateKey({ name: ALGORITHM, length: 256 }, false, [
      'encrypt',
      'decrypt',
    ]);
    await settled(db.transaction('keys', 'readwrite').objectStore('keys').put(made, 'service'));
    return made;
  } finally {
    db.close();
  }
}

async function encrypt(text: string): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_LENGTH));
  const data = new TextEncoder().encode(text);
  const sealed = await crypto.subtle.encrypt({ name: ALGORITHM, iv }, await deviceKey(), data);
  return btoa(String.fromCharCode(...iv, ...new Uint8Array(sealed)));
}

async function decrypt(stored: string): Promise<string> {
  const bytes = Uint8Array.from(atob(stored), (character) => character.charCodeAt(0));
  const iv = bytes.slice(0, IV_LENGTH);
  const data = await crypto.subtle.decrypt(
    { name: ALGORITHM, iv },
    await deviceKey(),
    bytes.slice(IV_LENGTH),
  );
  return new TextDecoder().decode(data);
}

async function readKept(): Promise<string> {
  const host = page.calendarApp?.getConfig;
  if (host) return (await host())?.ppsServiceKey ?? '';
  const stored = readLocal(LS_PPS_KEY);
  return stored && canEncrypt() ? decrypt(stored) : serviceKey;
}

export async function loadServiceKey(): Promise<void> {
  try {
    serviceKey = await readKept();
  } catch {
    // The browser has dropped the encryption key: what it closed can't be opened any more.
    serviceKey = '';
  }
}

/** False when the device couldn't keep it; it then works until the page is closed. */
export async function saveServiceKey(text: string): Promise<boolean> {
  serviceKey = text.trim();
  const host = page.calendarApp?.saveConfig;
  if (host) return (await host({ ppsServiceKey: serviceKey })) !== null;
  removeLocal(LS_PPS_KEY);
  if (!serviceKey) return true;
  if (!canEncrypt()) return false;
  try {
    return writeLocal(LS_PPS_KEY, await encrypt(serviceKey));
  } catch {
    return false;
  }
}
