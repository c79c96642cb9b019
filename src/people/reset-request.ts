import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';

const DELAY = 24 * 60 * 60 * 1000;

/**
 * Whoever has forgotten a password or PIN may replace it after a day: in that time the one who knows it opens the lock,
 * which cancels the request of somebody who merely stood at the PC.
 */
export const resetRequest = (key: () => StoredKey) => ({
  /** Undefined when nobody has asked. */
  dueAt(): number | undefined {
    const askedAt = Number(readLocal(key()));
    return askedAt ? askedAt + DELAY : undefined;
  },
  ask(): void {
    if (!readLocal(key())) writeLocal(key(), String(Date.now()));
  },
  end: () => removeLocal(key()),
});
