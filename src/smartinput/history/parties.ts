/** The parties that a field offers. */

import { clientNameOf } from '../../books/party/client-record';
import { getPartyMasterConfig } from '../../books/party/master';
import { sumOf } from '../../books/rules/amounts';
import { claimOfLedger } from '../../books/rules/claims/claims';
import { getLedgerData, isGiroBillEvent } from '../../books/rules/classify';
import { isPayable } from '../../books/rules/ledger/details';
import { getPartyLedger, type Ledger } from '../../books/rules/ledger/ledgers';
import type { LedgerSide } from '../../books/rules/types';
import { derived } from '../../core/data/derived';
import { perEvent, perInputs, perList, perRecord } from '../../core/data/event-views';
import { state } from '../../core/state';
import { hasFinancePermission } from '../../core/user/rights';
import { bestOf, newestFirst } from '../../core/values/best';
import { today } from '../../core/values/dates';
import { getKoreanChosung } from '../../core/values/hangul';
import { compactName, compareNames } from '../../core/values/text';
import { patternScorer } from '../pattern-score';
import { cleanScheduleTitleToItemName, eventsOfParty, isPartyName } from './events';

/**
 * Registered clients that are not deleted, joined with the names found in events. The histories,
 * the items and the orders below all start from this list.
 */
const partyNames = derived(['cal_clients', eventsOfParty.keys], () => {
  const registered = state.clients.flatMap((client) => (client.is_deleted ? [] : clientNameOf(client)));
  const names = [...registered, ...eventsOfParty.keys()];
  // Names are trimmed before the set is made, so that "A" and "A " become one party.
  return [...new Set(names.map((name) => name.trim()))].filter(isPartyName);
});

/**
 * Sums only the payable rows, whereas `count` in `figuresOf` takes in every row of the ledger. A
 * party can therefore have a count and a turnover of 0.
 */
const turnoverOf = perRecord((ledger: Ledger) => sumOf(ledger.filter(isPayable), (row) => row.totalAmount));
function figuresOf(name: string, isSales: boolean) {
  const ledger = getPartyLedger(name, isSales);
  // `planned` is still to come for work of later days.
  const { total: unpaid, planned } = claimOfLedger(ledger);
  return { count: ledger.length, total: turnoverOf(ledger), unpaid, planned };
}

/**
 * The two amounts are of the purchase ledger for a purchase form, and of the sales ledger for a
 * sales form or for 'any'.
 */
export interface ClientSmartCandidate {
  isClientCandidate: true;
  name: string;
  count: number;
  totalAmt: number;
  unpaidAmt: number;
  lastDate: string;
  recentItems: string[];
  score: number;
}

/**
 * Takes the name of the first row, else the memo, else the title; an empty text counts as missing.
 * The client's name goes along for the cleaning.
 */
export const phraseOf = perEvent((event) => {
  const { items, projectMemo } = getLedgerData(event);
  return cleanScheduleTitleToItemName(
    items[0]?.name || projectMemo || event.title,
    event.client_name?.trim() ?? '',
  );
});

/**
 * A registered party without events still gets a history, with count 0 and an empty date.
 * Undefined is returned only if there are events and all are utility bills.
 */
const historyOf = perList((all, name: string) => {
  const events = all.filter((event) => !isGiroBillEvent(event));
  // The issuer of a utility bill is no client.
  if (all.length && !events.length) return undefined;
  // `filter` has made a new array, so sorting in place leaves the shared list of events as it was.
  events.sort((a, b) => newestFirst(a.start_date ?? '', b.start_date ?? ''));
  // Repeats and empty phrases go before the cut, so three different items are found if the party
  // has them.
  const recentItems = [...new Set(events.map(phraseOf))].filter(Boolean).slice(0, 3);
  const key = compactName(name);
  // The recent items stand beside the name, so that a query for an item also finds the clients it
  // was done for.
  const searchText = compactName(recentItems.join('')) + key;
  return { name, key, searchText, recentItems, count: events.length, lastDate: events[0]?.start_date ?? '' };
});

/**
 * `flatMap` drops the parties for which `historyOf` gives undefined.
 */
const clientHistories = derived([partyNames, eventsOfParty.all], () => {
  const groups = eventsOfParty.all();
  return partyNames().flatMap((name) => historyOf(groups.get(name) ?? [], name) ?? []);
});

const MAX_CLIENTS = 12;

/** Who only buys is no supplier, however often the firm works for them. Whom only the calendar names is a customer. */
function isOfOtherSide(name: string, side: LedgerSide | 'any'): boolean {
  if (side === 'any') return false;
  const { item, priority } = rankOf(partyItem(name), side);
  // A priority of 2 or 3 means rows or a role on this side, and such a party is never of the
  // other. An empty role counts as sales: a party known only from the calendar is other for a
  // purchase form, but not for a sales form.
  return priority < 2 && (item.role || 'sales') !== side;
}

/** For a form of one side of the ledger, its own parties come first, with what is open on that side. */
export function buildClientSmartCandidates(
  query: string,
  side: LedgerSide | 'any' = 'any',
): ClientSmartCandidate[] {
  // Compacted like the keys, so that a whole name typed with other spacing still equals its key in
  // the sort below.
  const typed = compactName(query);
  const scoreOf = patternScorer(query);
  const best = bestOf<{
    client: ReturnType<typeof clientHistories>[number];
    score: number;
    isOther: boolean;
  }>(
    MAX_CLIENTS,
    ({ client: a, score, isOther }, { client: b, score: other, isOther: isOtherToo }) =>
      // Enter after a whole name must not take a busier client whose name begins with it.
      Number(b.key === typed) - Number(a.key === typed) ||
      Number(isOther) - Number(isOtherToo) ||
      other - score ||
      newestFirst(a.lastDate, b.lastDate) ||
      compareNames(a.name, b.name),
  );
  for (const client of clientHistories()) {
    const base = scoreOf(client.key, client.searchText);
    // Three events add 12 to the match of a typed query, and 30 is the most. With nothing typed
    // the score is 65 for three events and at most 90, from eight events on.
    const score = typed ? base + Math.min(30, 4 * client.count) : 50 + Math.min(40, 5 * client.count);
    // A base of 0 is no match and is left out. Being of the other side only moves a client down
    // the list.
    if (base) best.offer({ client, score, isOther: isOfOtherSide(client.name, side) });
  }
  return best.list.map(({ client: { name, count, lastDate, recentItems }, score }) => {
    // Done after the choice, so ledgers are summed for no more than twelve clients.
    const { total: totalAmt, unpaid: unpaidAmt } = figuresOf(name, side !== 'purchase');
    return { isClientCandidate: true, name, count, totalAmt, unpaidAmt, lastDate, recentItems, score };
  });
}

/** For `matchKoreanSmart`: the texts, and their initial consonants. */
export function searchTextOf(...texts: string[]): string {
  // The line breaks keep a query from matching across the end of one text and the start of the
  // next. Lower case is needed because `matchKoreanSmart` lowers what was typed.
  const text = texts.join('\n').toLowerCase();
  return `${text}\n${getKoreanChosung(text)}`;
}

/**
 * An empty query returns the given array itself, not a copy. `searchText` must be in lower case
 * already, as `searchTextOf` makes it.
 */
export function matchKoreanSmart<T extends { searchText: string }>(items: readonly T[], query: string) {
  const typed = query.trim().toLowerCase();
  return typed ? items.filter((item) => item.searchText.includes(typed)) : items;
}

/**
 * `eventCount` is what remains of the party's events after the rows of both ledgers: 10 events
 * with 4 sales and 1 purchase leave 5.
 */
function buildPartyItem(name: string) {
  const [sales, purchase] = [figuresOf(name, true), figuresOf(name, false)];
  const { code, bookName, bizNumber, manager, role, exists } = getPartyMasterConfig(name, 'sales');
  // Used only for an unregistered party. Sales win if it has rows in both ledgers.
  const roleByLedger = sales.count ? 'sales' : purchase.count ? 'purchase' : '';
  return {
    ...{ name, code, bizNumber, manager, sales, purchase },
    /** Empty for a party that is neither registered nor in a ledger. */
    role: exists ? role : roleByLedger,
    eventCount: eventsOfParty(name).length - sales.count - purchase.count,
    searchText: searchTextOf(name, bookName, code, bizNumber),
  };
}

export type PartyComboItem = ReturnType<typeof buildPartyItem>;

const knownItems = perInputs<string, PartyComboItem>();

/**
 * Goes through `knownItems`, so callers can ask for the same party often, as each sort order and
 * `isOfOtherSide` do.
 */
function partyItem(name: string): PartyComboItem {
  const ledgers = [getPartyLedger(name, true), getPartyLedger(name, false)];
  // These are the sources `buildPartyItem` reads; one it newly reads belongs here too, or a stored
  // item could outlive a change. Today is among them because `planned` depends on which days are
  // still to come.
  const inputs = [getPartyMasterConfig(name, 'sales'), ...ledgers, eventsOfParty(name), today()];
  return knownItems(name, inputs, () => buildPartyItem(name));
}

/**
 * Priority is 3 with rows on this side, 2 with only the role, 1 with rows on the other side alone,
 * 0 with none. A party with only sales rows and the sales role gets 3 for 'sales' and 1 for
 * 'purchase'. For 'any' both ledgers are added up, and only 3 or 0 can result.
 */
function rankOf(item: PartyComboItem, side: LedgerSide | 'any') {
  const { sales, purchase, role } = item;
  const both = { count: sales.count + purchase.count, unpaid: sales.unpaid + purchase.unpaid };
  const { count, unpaid } = side === 'any' ? both : item[side];
  const priority = count ? 3 : role === side ? 2 : both.count ? 1 : 0;
  return { item, priority, unpaid, count };
}

type Ranked = ReturnType<typeof rankOf>;

const byName = (a: Ranked, b: Ranked) => compareNames(a.item.name, b.item.name);
/**
 * Open money decides only within one priority, then the number of rows, then the name.
 */
const byOpenMoney = (a: Ranked, b: Ranked) =>
  b.priority - a.priority || b.unpaid - a.unpaid || b.count - a.count || byName(a, b);

/** Whoever may not see money gets an order that says nothing of it. */
const orderedFor = (side: LedgerSide | 'any') =>
  derived(
    [partyNames, eventsOfParty.all],
    () =>
      partyNames()
        .map((name) => rankOf(partyItem(name), side))
        .sort(hasFinancePermission() ? byOpenMoney : byName)
        .map(({ item }) => item),
    () => String(hasFinancePermission()),
  );

/**
 * Made once, so that `preparePartyItems` and `collectErpPartyItems` use the same derived lists.
 */
const ORDERS = { sales: orderedFor('sales'), purchase: orderedFor('purchase'), any: orderedFor('any') };

/** All that the lists of parties need, in small steps. */
export function* preparePartyItems(): Iterable<() => unknown> {
  // One step for each party comes first, as the whole lists yielded after it are put together from
  // these histories and items.
  for (const name of partyNames()) yield () => [historyOf(eventsOfParty(name), name), partyItem(name)];
  yield clientHistories;
  yield ORDERS.any;
  yield ORDERS.sales;
}

/** Every party: first those of this side, and of them first those with the most money open. */
export const collectErpPartyItems = (side: LedgerSide | 'any'): readonly PartyComboItem[] => ORDERS[side]();
