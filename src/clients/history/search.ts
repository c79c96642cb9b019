/** The clients and events that the history lists. Orders and search texts are built once per change of the rows. */
import { canViewEvent, viewerKey } from '../../calendar/event-rules';
import { derived } from '../../core/derived';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { type ClientDirectoryEntry, getClientDirectoryMap } from '../../ledger/party/directory';
import { withoutMemoTags } from '../../ledger/party/memo-tags';
import { isGiroBillEvent, isSavedQuoteVaultEvent } from '../../ledger/rules/classify';
import { clientOf, newestFirst } from '../combined-document';

const DIRECTORY = ['cal_clients', 'cal_events'] as const;

/** Finds the items whose texts hold what was typed. While the typing goes on, only the last hits are searched. */
function searchIn<T>(items: readonly T[], textsOf: (item: T) => (string | undefined)[]) {
  let all: { item: T; text: string }[] | undefined;
  let last: { query: string; hits: NonNullable<typeof all> } | undefined;
  return (typed: string): readonly T[] => {
    const query = typed.trim().toLowerCase();
    if (!query) return items;
    all ??= items.map((item) => ({ item, text: textsOf(item).join(' ').toLowerCase() }));
    const candidates = last && query.includes(last.query) ? last.hits : all;
    last = { query, hits: candidates.filter(({ text }) => text.includes(query)) };
    return last.hits.map(({ item }) => item);
  };
}

const isVip = (entry: ClientDirectoryEntry) => Number(entry.grade === 'vip');

/** The order of the client select. */
export const rankedClients = derived(DIRECTORY, () =>
  [...getClientDirectoryMap().values()].sort(
    (a, b) =>
      b.totalUnpaid - a.totalUnpaid ||
      isVip(b) - isVip(a) ||
      b.totalRevenue - a.totalRevenue ||
      b.count - a.count,
  ),
);

export const clientSearch = derived(DIRECTORY, () =>
  searchIn(
    [...getClientDirectoryMap().values()].sort(
      (a, b) => b.totalUnpaid - a.totalUnpaid || b.totalRevenue - a.totalRevenue,
    ),
    (entry) => [entry.name, entry.manager_name, entry.phone, entry.location, withoutMemoTags(entry.memo)],
  ),
);

const visibleEvents = derived(
  ['cal_events'],
  () =>
    state.events
      .filter((event) => canViewEvent(event) && !isGiroBillEvent(event) && !isSavedQuoteVaultEvent(event))
      .sort(newestFirst),
  viewerKey,
);

/** A client's events are also those that only name it in their title. Without a client: all that have one. */
export function eventSearchOf(client: string) {
  const isListed = (event: CalendarEvent) =>
    client ? clientOf(event) === client || event.title?.includes(client) : clientOf(event);
  return searchIn(visibleEvents().filter(isListed), (event) => [
    event.client_name,
    event.title,
    event.description,
    event.location,
    event.contact_phone,
  ]);
}
