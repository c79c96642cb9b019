/** The keys of the last days, kept apart from the mail log: a reload cuts that to its newest rows. */

import { readLocalJson, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { state } from '../core/state';
import { instant } from '../core/values/dates';
import { mailOfKey } from './log';

/** Longer than any reminder stays due: the earliest is queued a day ahead. */
const KEPT_MS = 3 * 86_400_000;

let loaded: { storageKey: StoredKey; queuedAt: Map<string, number> } | undefined;

function usedKeys() {
  const storageKey: StoredKey = `zodaz_used_mail_keys_${state.workspaceId}`;
  if (loaded?.storageKey !== storageKey) {
    const stored = readLocalJson<Record<string, number>>(storageKey) ?? {};
    loaded = { storageKey, queuedAt: new Map(Object.entries(stored)) };
  }
  return loaded;
}

export const isKeyUsed = (key: string) => mailOfKey(key) !== undefined || usedKeys().queuedAt.has(key);

/** Call it whenever the log has changed. */
export function rememberUsedKeys(): void {
  const { storageKey, queuedAt } = usedKeys();
  const oldest = Date.now() - KEPT_MS;
  const known = queuedAt.size;
  for (const { dedupe_key: key, created_at } of state.emailLogs) {
    if (key && !queuedAt.has(key) && instant(created_at) > oldest) queuedAt.set(key, instant(created_at));
  }
  if (queuedAt.size === known) return;
  for (const [key, at] of queuedAt) if (at <= oldest) queuedAt.delete(key);
  // When the storage is full, the log and the cloud's claim still prevent a second mail.
  writeLocal(storageKey, JSON.stringify(Object.fromEntries(queuedAt)));
}
