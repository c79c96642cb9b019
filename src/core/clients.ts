import { command } from './command';
import { getPerfDataStamp } from './redraw';
import { state } from './state';
import type { ClientRecord } from './types';

let cache: { stamp: string; byName: ReadonlyMap<string, ClientRecord> } | undefined;

/** Client records by either of their names; of two that bear the same, the earlier one. Read only. */
export const _getFastClientByNameMap = command('_getFastClientByNameMap', () => {
  const stamp = getPerfDataStamp();
  if (cache?.stamp === stamp) return cache.byName;
  const byName = new Map<string, ClientRecord>();
  for (const client of state.clients) {
    if (!client || client.is_deleted) continue;
    for (const name of [client.name, client.client_name]) {
      const key = name?.trim();
      if (key && !byName.has(key)) byName.set(key, client);
    }
  }
  cache = { stamp, byName };
  return cache.byName;
});
