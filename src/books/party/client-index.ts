import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { state } from '../../core/state';
import type { ClientRecord } from '../../core/types';

/**
 * Devices that were offline may each have made a record for the same client. Together they are one card, which is the
 * same on every device: that of the record with the lower id, with what only the other one has.
 */
export function asOneCard(known: ClientRecord | undefined, record: ClientRecord): ClientRecord {
  if (!known) return record;
  const [first, second] = known.id < record.id ? [known, record] : [record, known];
  const added = Object.entries(second).filter(([key, value]) => value && !key.startsWith('_') && !first[key]);
  return { ...first, ...Object.fromEntries(added) };
}

function indexByName(): ReadonlyMap<string, ClientRecord> {
  const byName = new Map<string, ClientRecord>();
  for (const client of state.clients) {
    if (!client || client.is_deleted) continue;
    const names = new Set([client.name?.trim(), client.client_name?.trim()]);
    for (const name of names) if (name) byName.set(name, asOneCard(byName.get(name), client));
  }
  return byName;
}

/** Client records by either of their names. Read only. */
export const _getFastClientByNameMap = command(
  '_getFastClientByNameMap',
  derived(['cal_clients'], indexByName),
);
