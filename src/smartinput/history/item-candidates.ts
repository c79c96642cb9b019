/** Ranks past items, favourites and presets for an item field: the present party's own come first. */

import { DEFAULT_SPEC } from '../../books/documents/totals';
import { getFavQuoteItemsMap } from '../../books/quotes/favorites';
import { getQuotePresets, presetItemName, withoutPlus } from '../../books/quotes/presets';
import { toWon } from '../../books/rules/amounts';
import { perRecord } from '../../core/data/event-views';
import { bestOf, newestFirst } from '../../core/values/best';
import { groupBy } from '../../core/values/groups';
import { compactName } from '../../core/values/text';
import { patternScorer } from '../pattern-score';
import { eventsOfParty } from './events';
import { BOUGHT, type ItemHistory, type ItemUse, newHistory, SOLD, type UnitPrices } from './item-uses';

/** What a form's unit price means: VAT inside, VAT on top, or no VAT at all. */
export type PriceBasis = 'gross' | 'supply' | 'raw';

/**
 * `price` is in the form's basis, but for a favourite or preset it is the listed price as saved,
 * and `client` then holds the label of the list in place of a party's name.
 */
export interface PriceSample extends UnitPrices {
  price: number;
  client: string;
  date: string;
  spec: string;
}

/**
 * The price fields come from one use: the party's own last priced one, else anybody's last priced
 * one, else the newest use, whose prices are 0. The `clientMatched` fields tell of the party alone
 * and are 0 or empty when it has no use of the item.
 */
export interface QuoteItemCandidate {
  normKey: string;
  name: string;
  spec: string;
  supplyPrice: number;
  grossPrice: number;
  /** In the `priceBasis`; 0 when no price is known. */
  unitPrice: number;
  priceBasis: PriceBasis;
  /**
   * From the newest use by whichever party, so it can be later than both `clientMatchedDate` and
   * the use that gave the price.
   */
  lastDate: string;
  lastClient: string;
  count: number;
  clientMatchedCount: number;
  clientMatchedPrice: number;
  clientMatchedSupply: number;
  clientMatchedGross: number;
  clientMatchedDate: string;
  clientMatchedSpec: string;
  patternTag: string;
  /** The newest few distinct prices. */
  priceSamples: PriceSample[];
  isPreset: boolean;
  isFav: boolean;
  isSameClient: boolean;
  /** Listed only because it is of the same family as a match. */
  isPatternRecommend: boolean;
  /**
   * Filled in by `rankItems` for sales only; `rankIn` leaves it undefined.
   */
  costRef?: { price: number; gross: number; vendor: string; date: string };
  score: number;
}

/** A favourite or preset that no event uses. Its price is taken as it stands, in any basis. */
interface Entry extends ItemHistory {
  /**
   * Set only by `listedEntry`. Its presence makes the price bypass the basis, and its value goes
   * into the samples as their client.
   */
  listedAs?: '고정단가' | '기본프리셋';
}

const MAX_CANDIDATES = 14;
const MAX_SAMPLES = 3;
const NO_USES: readonly ItemUse[] = [];

/**
 * Falls back to the other figure when the wanted one is 0. With supply 10,000 and gross 11,000,
 * 'supply' gives 10,000 while 'gross' and 'raw' give 11,000; with supply 0, all three give 11,000.
 */
export const priceIn = (basis: PriceBasis, { supply, gross }: UnitPrices) =>
  basis === 'supply' ? supply || gross : gross || supply;

/**
 * The single use of a preset is made up by `listedEntry`, so it must not count as experience. A
 * favourite's made-up use does count, as 1.
 */
const countOf = (entry: Entry) => (entry.listedAs === '기본프리셋' ? 0 : entry.uses.length);

/** Of two uses on one day, the one stored later is the newer. */
const byAge = perRecord((uses: readonly ItemUse[]) =>
  uses.toReversed().sort((a, b) => newestFirst(a.date, b.date)),
);

/**
 * Uses without a price are passed over, so an older priced use wins over a newer one at 0.
 * Undefined when none has a price.
 */
const lastPriced = (uses: readonly ItemUse[]) => byAge(uses).find((use) => use.gross > 0);

/**
 * Goes from the newest use back and keeps a price once per client: the same 10,000 for two clients
 * gives two samples, a repeat for one client only the newer. Unpriced uses are left out.
 */
function samplesOf({ uses, listedAs }: Entry, basis: PriceBasis): PriceSample[] {
  const samples: PriceSample[] = [];
  for (const { supply, gross, client, date, spec } of byAge(uses)) {
    const price = listedAs ? supply : priceIn(basis, { supply, gross });
    if (!price || samples.some((sample) => sample.price === price && sample.client === client)) continue;
    // `push` returns the new length, so the loop ends as soon as the third sample is in.
    if (samples.push({ price, supply, gross, client: listedAs ?? client, date, spec }) === MAX_SAMPLES) break;
  }
  return samples;
}

/**
 * Dresses a saved price as a history with one use, so that ranking can treat it like a real item.
 * A price of 10,000 is stored as the supply, with a tenth more as gross; an empty spec becomes the
 * default one.
 */
function listedEntry(listedAs: Entry['listedAs'], name: string, price: unknown, spec = '', date = ''): Entry {
  const supply = toWon(price);
  const prices = { supply, gross: toWon(supply * 1.1) };
  const use = { key: compactName(name), name, spec: spec || DEFAULT_SPEC, ...prices, date, client: '' };
  return { ...newHistory(use), listedAs };
}

/** For which the firm has sold, or bought, just this item last. */
export const lastPricesOf = (name: string, isPurchase = false): UnitPrices | undefined =>
  lastPriced((isPurchase ? BOUGHT : SOLD).item(compactName(name))?.uses ?? NO_USES);

/**
 * Looks the sold item up among the purchases by the same key, so the names must be equal once
 * compacted. Undefined if it was never bought at a known price.
 */
function costOf(key: string): QuoteItemCandidate['costRef'] {
  const use = lastPriced(BOUGHT.item(key)?.uses ?? NO_USES);
  return use && { price: use.supply, gross: use.gross, vendor: use.client, date: use.date };
}

/**
 * The party's uses here include job titles without a price, which the firm-wide index leaves out;
 * `rankIn` adds them as entries of their own. Only a sale gets a cost to compare with.
 */
export function rankItems(query: string, party: string, basis: PriceBasis, isPurchase: boolean) {
  if (isPurchase) return rankIn(BOUGHT.items(), usesBy(party, true), query, basis);
  return rankIn(SOLD.items(), usesBy(party, false), query, basis).map((item) => ({
    ...item,
    costRef: costOf(item.normKey),
  }));
}

/** The party's own items. They are drawn whenever a form opens. One without a price takes another party's. */
export function rankOwnItems(party: string, basis: PriceBasis, isPurchase: boolean): QuoteItemCandidate[] {
  // Read by `itemsOfParty`, so a title that stands beside rows does not turn up as an item.
  const own = usesBy(party, isPurchase, 'itemsOfParty');
  const unpriced = new Map<string, ItemHistory>();
  // Only items the party has no price for need the firm-wide history, to borrow a price from.
  // `rankIn` builds the others from `own` itself, and `item` reads one key without building the
  // whole index.
  for (const [key, uses] of own) {
    const item = lastPriced(uses) ? undefined : (isPurchase ? BOUGHT : SOLD).item(key);
    if (item) unpriced.set(key, item);
  }
  // `rankIn` adds favourites and presets too, and they are dropped here. They cannot have pushed
  // out an own item before that: without a query an own one scores at least 608, a favourite 160.
  return rankIn(unpriced, own, '', basis).filter(({ normKey }) => own.has(normKey));
}

/**
 * Without a party the map is empty, and nothing then counts as the party's own. Each list in the
 * map has at least one use.
 */
function usesBy(
  party: string,
  isPurchase: boolean,
  read: 'usesOfParty' | 'itemsOfParty' = 'usesOfParty',
): ReadonlyMap<string, ItemUse[]> {
  const uses = party ? (isPurchase ? BOUGHT : SOLD)[read](eventsOfParty(party)) : NO_USES;
  return groupBy(uses, ({ key }) => key);
}

function rankIn(
  items: ReadonlyMap<string, ItemHistory>,
  ownUses: ReadonlyMap<string, ItemUse[]>,
  query: string,
  basis: PriceBasis,
) {
  const favorites = getFavQuoteItemsMap();

  // Holds what `items` lacks. The first entry of a key stays, so the order of the three loops
  // below matters: the party's own uses, then favourites, then presets.
  const others = new Map<string, Entry>();
  const add = (entry: Entry) => {
    if (entry.key && !items.has(entry.key) && !others.has(entry.key)) others.set(entry.key, entry);
  };
  // The newest use gives the name and last date, then all the uses replace the single one that
  // `newHistory` put in.
  for (const uses of ownUses.values()) add({ ...newHistory(byAge(uses)[0]!), uses });
  for (const { name, unitPrice, spec, savedAt } of favorites.values())
    add(listedEntry('고정단가', name, unitPrice, spec, savedAt?.slice(0, 10)));
  for (const preset of getQuotePresets())
    add(listedEntry('기본프리셋', withoutPlus(presetItemName(preset)).trim(), preset.price));

  const best = bestOf<{ entry: Entry; score: number; date: string; isSibling: boolean }>(
    MAX_CANDIDATES,
    (a, b) => b.score - a.score || newestFirst(a.date, b.date),
  );
  // Turns away a score below the last place of a full list before the uses are sorted for their
  // date. An equal score goes on, because a newer date may still win the place.
  function offer(entry: Entry, score: number, own: ItemUse[] | undefined, isSibling = false) {
    if (score < (best.list[MAX_CANDIDATES - 1]?.score ?? 0)) return;
    best.offer({ entry, score, date: own ? byAge(own)[0]!.date : entry.lastDate, isSibling });
  }

  const hasQuery = query.trim() !== '';
  const scoreOf = patternScorer(query);
  const matchedTags = new Set<string>();
  const unmatched: Entry[] = [];
  function rank(entry: Entry) {
    const base = scoreOf(entry.key, entry.searchText);
    // What does not match is kept for the sibling pass, but only if it has a family.
    if (!base) return void (entry.patternTag && unmatched.push(entry));
    const own = ownUses.get(entry.key);
    const isFav = favorites.has(entry.key);
    const count = countOf(entry);
    // With a query the match leads, and 500 lifts the party's own. A favourite of theirs with 3
    // uses gets base + 500 + 45 + 12. Without a query the groups never overlap: own items 608 to
    // 640, favourites 160, other used items 94 to 125, presets 30.
    if (hasQuery) {
      matchedTags.add(entry.patternTag);
      offer(entry, base + (own ? 500 : 0) + (isFav ? 45 : 0) + Math.min(30, 4 * count), own);
    } else if (own) offer(entry, 600 + Math.min(40, 8 * own.length), own);
    else offer(entry, isFav ? 160 : count ? 90 + Math.min(35, 4 * count) : 30, own);
  }
  // Both passes must end before the siblings are looked at, since `matchedTags` is complete only
  // then.
  items.forEach(rank);
  others.forEach(rank);
  // A sibling scores at most 140, unless it is the party's own.
  const isFull = (best.list[MAX_CANDIDATES - 1]?.score ?? 0) > 140;
  for (const entry of unmatched) {
    if (isFull && !ownUses.has(entry.key)) continue;
    // Presets count 0 and so never come in as siblings. Without a query `matchedTags` stays empty
    // and there are no siblings at all.
    if (!matchedTags.has(entry.patternTag) || !countOf(entry)) continue;
    const own = ownUses.get(entry.key);
    // Two uses give 126 and seven or more give 140; for the party's own item the range is 423 to
    // 440.
    offer(entry, (own ? 420 : 120) + Math.min(20, 3 * countOf(entry)), own, true);
  }

  return best.list.map(({ entry, score, date, isSibling }): QuoteItemCandidate => {
    const own = ownUses.get(entry.key) ?? NO_USES;
    const ownPriced = lastPriced(own);
    // The last fallback is a use without a price, so the candidate is still listed, with prices of
    // 0.
    const use = ownPriced ?? lastPriced(entry.uses) ?? byAge(entry.uses)[0]!;
    return {
      normKey: entry.key,
      name: entry.name,
      spec: use.spec,
      supplyPrice: use.supply,
      grossPrice: use.gross,
      unitPrice: entry.listedAs ? use.supply : priceIn(basis, use),
      priceBasis: basis,
      lastDate: entry.lastDate,
      lastClient: entry.lastClient,
      count: countOf(entry),
      clientMatchedCount: own.length,
      clientMatchedPrice: ownPriced ? priceIn(basis, ownPriced) : 0,
      clientMatchedSupply: ownPriced?.supply ?? 0,
      clientMatchedGross: ownPriced?.gross ?? 0,
      clientMatchedDate: own.length ? date : '',
      clientMatchedSpec: own.length ? use.spec : '',
      patternTag: entry.patternTag,
      priceSamples: samplesOf(entry, basis),
      isPreset: entry.listedAs === '기본프리셋',
      isFav: favorites.has(entry.key),
      isSameClient: own.length > 0,
      isPatternRecommend: isSibling,
      costRef: undefined,
      score,
    };
  });
}
