/** A PC that was used in parallel may write "(주)하늘카페" where this one has "하늘카페": two parties would owe one debt. */

import { clientNameOf } from '../books/party/client-record';
import { renamedEvent } from '../books/party/rename';
import { partyNames, resolveParty } from '../books/party/vendors';
import { whoseName } from '../books/party/whose';
import type { CalendarEvent, ClientRecord } from '../core/types';
import { mayBeOneFirm } from '../korean/names/parties';

interface Lists {
  events?: CalendarEvent[];
  clients?: ClientRecord[];
}

const cardsOf = ({ clients = [] }: Lists) =>
  new Set(clients.filter(({ is_deleted }) => !is_deleted).map(clientNameOf));

const namesOf = (lists: Lists) =>
  new Set([...cardsOf(lists), ...(lists.events ?? []).map(({ client_name }) => client_name?.trim() ?? '')]);

/** The names of the copies that this device writes otherwise. Two parties that have a card each there stay two. */
export function otherSpellings(lists: Lists): ReadonlyMap<string, string> {
  const cards = cardsOf(lists);
  const spellings = new Map<string, string>();
  for (const name of namesOf(lists)) {
    const known = name && resolveParty(name);
    if (!known || known.name === name) continue;
    const isSaid = partyNames().spellings?.get(name) === known.name;
    if (!isSaid && !mayBeOneFirm(known.name, name)) continue;
    if (!(cards.has(name) && cards.has(known.name))) spellings.set(name, known.name);
  }
  return spellings;
}

/** Names that may be a party's here with another legal form. Only the user can say so. */
export const openSpellings = (lists: Lists): ReadonlyMap<string, string> =>
  new Map(
    Array.from(namesOf(lists)).flatMap((name) => {
      const known = whoseName(name).choices.find((each) => !each.isNew && mayBeOneFirm(each.name, name));
      return known ? [[name, known.name] as const] : [];
    }),
  );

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
