/** Which messages need no alert on this device any more. Windows of one device share the stored part. */
import { readLocalList, writeLocal } from '../../core/device/local-storage';

const STORED = 'zodaz_dm_notified_v1';
const MOST_STORED = 400;

const seen = new Set<string>();

const storedIds = () => readLocalList(STORED).map(String);

export const isAlerted = (id: string) => seen.has(id) || storedIds().includes(id);

export function markAlerted(ids: readonly string[]): void {
  const fresh = ids.filter((id) => !seen.has(id));
  if (!fresh.length) return;
  for (const id of fresh) seen.add(id);
  writeLocal(STORED, JSON.stringify([...new Set([...storedIds(), ...fresh])].slice(-MOST_STORED)));
}

/** For as long as this page runs. */
export function skipAlerts(ids: readonly string[]): void {
  for (const id of ids) seen.add(id);
}
