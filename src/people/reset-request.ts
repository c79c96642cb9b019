import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { presentTime } from '../core/sync/transfer/clock';

const DELAY = 24 * 60 * 60 * 1000;

/**
 * Whoever has forgotten a password or PIN may replace it after a day: in that time the one who knows it opens the lock,
 * which cancels the request of somebody who merely stood at the PC.
 */
export const resetRequest = (key: () => StoredKey) => ({
  /** By this device's clock, which nobody gets ahead by setting it. Undefined when nobody has asked. */
  dueAt(): number | undefined {
    const askedAt = Number(readLocal(key()));
    return askedAt ? askedAt + DELAY + Date.now() - presentTime() : undefined;
  },
  ask(): void {
    if (!readLocal(key())) writeLocal(key(), String(presentTime()));
  },
  end: () => removeLocal(key()),
});
