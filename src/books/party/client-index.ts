import { command } from '../../core/command';
import { derived } from '../../core/derived';
import { state } from '../../core/state';
import type { ClientRecord } from '../../core/types';

function indexByName(): ReadonlyMap<string, ClientRecord> {
  const byName = new Map<string, ClientRecord>();
  for (const client of state.clients) {
    if (!client || client.is_deleted) continue;
    for (const name of [client.name, client.client_name]) {
      const key = name?.trim();
      if (key && !byName.has(key)) byName.set(key, client);
    }
  }
  return byName;
}

/** Client records by either of their names; of two that bear the same, the earlier one. Read only. */
export const _getFastClientByNameMap = command(
  '_getFastClientByNameMap',
  derived(['cal_clients'], indexByName),
);
