import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { cloud, refreshFromCloud } from '../core/sync';
import { presentTime } from '../core/sync/transfer/clock';
import { fmtDt } from '../core/values/dates';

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
    /** For whoever waits, and for whoever knows the secret. Nothing when nobody has asked. */
    news(how: string, deed: string, secret: string): string | undefined {
      const due = dueAt();
      if (!due) return undefined;
      if (due <= Date.now()) return `이제 ${how} ${deed} 수 있습니다.`;
      const from = fmtDt(new Date(due).toISOString()).slice(5);
      return `${from}부터 ${deed} 수 있습니다. 그 전에 ${secret}로 열면 취소됩니다.`;
    },
    isAsked: () => dueAt() !== undefined,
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
