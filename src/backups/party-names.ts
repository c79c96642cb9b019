/** A PC that was used in parallel may write "(주)하늘카페" where this one has "하늘카페": two parties would owe one debt. */

import { clientNameOf } from '../books/party/client-record';
import { renamedEvent } from '../books/party/rename';
import { firmOf, resolveParty } from '../books/party/vendors';
import type { CalendarEvent, ClientRecord } from '../core/types';

interface Lists {
  events?: CalendarEvent[];
  clients?: ClientRecord[];
}

/** The names of the copies that this device writes otherwise. Two parties that have a card each there stay two. */
export function otherSpellings({ events = [], clients = [] }: Lists): ReadonlyMap<string, string> {
  const cards = new Set(clients.filter(({ is_deleted }) => !is_deleted).map(clientNameOf));
  const names = new Set([...cards, ...events.map(({ client_name }) => client_name?.trim() ?? '')]);
  const spellings = new Map<string, string>();
  for (const name of names) {
    const known = name && resolveParty(name);
    if (!known || known.name === name || firmOf(known.name) !== firmOf(name)) continue;
    if (!(cards.has(name) && cards.has(known.name))) spellings.set(name, known.name);
  }
  return spellings;
}

/** What a card here already says holds over the other PC's card of the same party. */
function withoutKnownFields(copy: ClientRecord, own: ClientRecord | undefined): ClientRecord {
  if (!own || own.id === copy.id) return copy;
  const isOwnToo = (key: string) => !/^(?:id|name|client_name|\w+_at|workspace_id)$/.test(key) && own[key];
  return Object.fromEntries(
    Object.entries(copy).map(([key, value]) => [key, isOwnToo(key) ? '' : value]),
  ) as unknown as ClientRecord;
}

export function withNamesOfHere<T extends Lists>(
  lists: T,
  spellings: ReadonlyMap<string, string>,
  present: readonly ClientRecord[],
): T {
  const cards = new Map(
    present.filter(({ is_deleted }) => !is_deleted).map((card) => [clientNameOf(card), card]),
  );
  return {
    ...lists,
    ...(lists.events && {
      events: lists.events.map((event) => {
        const former = event.client_name?.trim() ?? '';
        const name = spellings.get(former);
        return name ? renamedEvent(event, former, name) : event;
      }),
    }),
    ...(lists.clients && {
      clients: lists.clients.map((copy) => {
        const name = spellings.get(clientNameOf(copy));
        const renamed = name ? { ...copy, client_name: name, ...(copy.name && { name }) } : copy;
        return withoutKnownFields(renamed, cards.get(clientNameOf(renamed)));
      }),
    }),
  };
}
