/** A PC that was used in parallel may write "(주)하늘카페" where this one has "하늘카페": two parties would owe one debt. */

import { clientNameOf } from '../books/party/client-record';
import { listSpellings, readMemoTags, withBookName, withSpelling } from '../books/party/memo-tags';
import { renamedEvent, renamedEvents } from '../books/party/rename';
import { partyNames, resolveParty } from '../books/party/vendors';
import { whoseName } from '../books/party/whose';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent, ClientRecord, StoreLists } from '../core/types';
import { instant } from '../core/values/dates';
import { mayBeOneFirm } from '../korean/names/parties';

type Lists = Partial<Pick<StoreLists, 'events' | 'clients'>>;

const cardsOf = ({ clients = [] }: Lists) =>
  new Set(clients.filter(({ is_deleted }) => !is_deleted).map(clientNameOf));

const namesOf = (lists: Lists) =>
  new Set([...cardsOf(lists), ...(lists.events ?? []).map(({ client_name }) => client_name?.trim() ?? '')]);

/**
 * What parties of the copies are called here since they were renamed, or merged with another. `isLater` says whether
 * that was after the copy of their card.
 */
export function laterNames(
  lists: Lists,
  isLater: (own: ClientRecord, copy: ClientRecord) => boolean = () => true,
): Map<string, string> {
  const present = new Map(
    state.clients.filter(({ is_deleted }) => !is_deleted).map((card) => [card.id, card]),
  );
  const inUse = new Set(Array.from(present.values(), clientNameOf));
  const names = new Map<string, string>();
  for (const copy of lists.clients ?? []) {
    const [own, former] = [present.get(copy.id), clientNameOf(copy)];
    if (own && former && !copy.is_deleted && !inUse.has(former) && isLater(own, copy))
      names.set(former, clientNameOf(own));
  }
  for (const former of namesOf(lists)) {
    const name = inUse.has(former) ? undefined : partyNames().spellings?.get(former);
    if (name) names.set(former, name);
  }
  return names;
}

function renamedCard(copy: ClientRecord, former: string, name: string): ClientRecord {
  const memo = copy.memo && withBookName(copy.memo, former, name);
  return { ...copy, client_name: name, ...(copy.name && { name }), ...(memo && { memo }) };
}

/** What the party's users have said that it is called, too. */
function withPresentSpellings(copy: ClientRecord): ClientRecord {
  const own = findRow('cal_clients', copy.id);
  const [present, former] = [own, copy].map((card) =>
    listSpellings(readMemoTags(card?.memo ?? '').spellings),
  );
  const missing = present!.filter((name) => !former!.includes(name));
  return missing.length ? { ...copy, memo: missing.reduce(withSpelling, copy.memo ?? '') } : copy;
}

/** Restored rows follow what has become of their parties. Where two have become one, its present card holds. */
export function withLaterNames<T extends Lists>(lists: T): T {
  const names = laterNames(lists);
  const nameOf = (card: ClientRecord) => names.get(clientNameOf(card)) ?? clientNameOf(card);
  const cards = new Map<string, number>();
  for (const card of lists.clients ?? []) cards.set(nameOf(card), (cards.get(nameOf(card)) ?? 0) + 1);
  const renamed = (events: CalendarEvent[]) => {
    for (const [former, name] of names) {
      const changed = new Map(renamedEvents(former, name, events).map((event) => [event.id, event]));
      events = events.map((event) => changed.get(event.id) ?? event);
    }
    return events;
  };
  return {
    ...lists,
    ...(lists.events && { events: renamed(lists.events) }),
    ...(lists.clients && {
      clients: lists.clients.flatMap((card) => {
        const [former, name] = [clientNameOf(card), nameOf(card)];
        if (cards.get(name)! > 1 && [...names.values()].includes(name)) return [];
        return withPresentSpellings(former === name ? card : renamedCard(card, former, name));
      }),
    }),
  };
}

const wasChangedLater = (own: ClientRecord, copy: ClientRecord) =>
  instant(own.updated_at) > instant(copy.updated_at);

/** The names of the copies that this device writes otherwise. Two parties that have a card each there stay two. */
export function otherSpellings(lists: Lists): ReadonlyMap<string, string> {
  const cards = cardsOf(lists);
  const spellings = laterNames(lists, wasChangedLater);
  for (const name of namesOf(lists)) {
    const known = name && !spellings.has(name) && resolveParty(name);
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
        const renamed = name ? renamedCard(copy, clientNameOf(copy), name) : copy;
        return withoutKnownFields(renamed, cards.get(clientNameOf(renamed)));
      }),
    }),
  };
}
