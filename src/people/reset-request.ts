import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { cloud, refreshFromCloud } from '../core/sync';
import { presentTime } from '../core/sync/transfer/clock';

const DELAY = 24 * 60 * 60 * 1000;

export const NEEDS_CLOUD = '인터넷에 연결된 뒤 다시 시도해 주세요.';

/**
 * Whoever has forgotten a password or PIN may replace it after a day: in that time the one who knows it opens the lock,
 * which cancels the request of somebody who merely stood at the PC.
 */
export function resetRequest(key: () => StoredKey) {
  /** By this device's clock. Undefined when nobody has asked. */
  function dueAt(): number | undefined {
    const askedAt = Number(readLocal(key()));
    return askedAt ? askedAt + DELAY + Date.now() - presentTime() : undefined;
  }
  const isDue = () => (dueAt() ?? Number.POSITIVE_INFINITY) <= Date.now();
  return {
    dueAt,
    /** This clock may have been set ahead: where there is a cloud, its time counts. Undefined when it can't be reached. */
    async isOver(): Promise<boolean | undefined> {
      const isKnown = !isDue() || !cloud.scoped || (await refreshFromCloud());
      return isKnown ? isDue() : undefined;
    },
    ask(): void {
      if (!readLocal(key())) writeLocal(key(), String(presentTime()));
    },
    end: () => removeLocal(key()),
  };
}
