/** The clients and events that the history lists. Orders and search texts are built once per change of the rows. */

import { type ClientDirectoryEntry, getClientDirectoryMap, isOthersParty } from '../../books/party/directory';
import { withoutMemoTags } from '../../books/party/memo-tags';
import { readable } from '../../books/readable';
import { sumOf } from '../../books/rules/amounts';
import { isGiroBillEvent, isSavedQuoteVaultEvent } from '../../books/rules/classify';
import { canViewEvent, viewerKey } from '../../books/visibility';
import { derived } from '../../core/data/derived';
import { eventsBy, eventsWhere, perInputs } from '../../core/data/event-views';
import { getEventImages } from '../../core/device/images';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { compareNames, holdsWords, hyphenatedPhone } from '../../core/values/text';
import { clientOf, newestFirst } from '../combined-document';

/** The directory also changes overnight: what was planned for today is owed. */
const DIRECTORY = ['cal_clients', 'cal_events', getClientDirectoryMap] as const;

/**
 * Finds the items whose texts hold what was typed. A further letter searches only the hits before it, a deleted
 * one returns to them, and the same hits are the same array, which spares a long table its layout.
 */
function searchIn<T>(items: readonly T[], textsOf: (item: T) => (string | null | undefined)[]) {
  const steps: { query: string; hits: readonly T[]; texts?: string[] }[] = [{ query: '', hits: items }];
  return (typed: string): readonly T[] => {
    const query = typed.trim().toLowerCase();
    if (query === steps.at(-1)!.query) return steps.at(-1)!.hits;
    const phone = hyphenatedPhone(query);
    // Without its last digit it was no phone number, and had no hits.
    while (steps.length > 1 && (phone || !query.includes(steps.at(-1)!.query))) steps.pop();
    const last = steps.at(-1)!;
    if (query === last.query) return last.hits;
    last.texts ??= last.hits.map((item) => textsOf(item).join(' ').toLowerCase());
    const isHit = last.texts.map((text) => holdsWords(text, query) || (phone !== '' && text.includes(phone)));
    const keep = <V>(list: readonly V[]) => list.filter((_, at) => isHit[at]);
    steps.push(
      isHit.includes(false) ? { query, hits: keep(last.hits), texts: keep(last.texts) } : { ...last, query },
    );
    return steps.at(-1)!.hits;
  };
}

const isListed = (event: CalendarEvent) =>
  canViewEvent(event) && !isGiroBillEvent(event) && !isSavedQuoteVaultEvent(event);
const listedOfClient = eventsBy((event) => (isListed(event) ? clientOf(event) : undefined), {
  key: viewerKey,
});

const shown = perInputs<string, ClientDirectoryEntry>();

/** With the number of jobs and photos that this user finds in the client's history. */
export function asShown(
  entry: ClientDirectoryEntry,
  events = listedOfClient(entry.name),
): ClientDirectoryEntry {
  return shown(entry.name, [entry, events], () => ({
    ...entry,
    count: events.length,
    photoCount: sumOf(events, (event) => getEventImages(event).length),
  }));
}

const shownClients = derived(
  DIRECTORY,
  () => {
    const listed = listedOfClient.all();
    const entries = [...getClientDirectoryMap().values()].filter(({ name }) => !isOthersParty(name));
    return entries.map((entry) => asShown(entry, listed.get(entry.name)));
  },
  viewerKey,
);

const isVip = (entry: ClientDirectoryEntry) => Number(entry.grade === 'vip');

type Order = (a: ClientDirectoryEntry, b: ClientDirectoryEntry) => number;

/** For whoever may not see money. An order by sums tells who owes the most, and one by days when somebody has paid. */
const byName: Order = (a, b) => compareNames(a.name, b.name);

const clientsInOrder = (byMoney: Order) => shownClients().toSorted(hasFinancePermission() ? byMoney : byName);

/** The order of the client select. */
export const rankedClients = derived(
  DIRECTORY,
  () =>
    clientsInOrder(
      (a, b) =>
        b.totalUnpaid - a.totalUnpaid ||
        isVip(b) - isVip(a) ||
        b.totalRevenue - a.totalRevenue ||
        b.count - a.count,
    ),
  viewerKey,
);

export const clientSearch = derived(
  DIRECTORY,
  () =>
    searchIn(
      clientsInOrder((a, b) => b.totalUnpaid - a.totalUnpaid || b.totalRevenue - a.totalRevenue),
      (entry) => [entry.name, entry.manager, entry.phone, entry.location, withoutMemoTags(entry.memo)],
    ),
  viewerKey,
);

const newestVisible = { compare: newestFirst, key: viewerKey };
const visibleEvents = eventsWhere(isListed, newestVisible);
const clientEvents = eventsWhere((event) => clientOf(event) !== '' && isListed(event), newestVisible);

/**
 * A client's events are also those that only name it in their title, unless that is the beginning of their own client's
 * name. Without a client: all that have one.
 */
export function eventSearchOf(client: string) {
  const isOfClient = (event: CalendarEvent) => {
    const own = clientOf(event);
    return own === client || (event.title?.includes(client) && !own.includes(client));
  };
  return searchIn(client ? visibleEvents().filter(isOfClient) : clientEvents(), (event) => {
    const { title, description } = readable(event);
    return [event.client_name, title, description, event.location, event.contact_phone];
  });
}
