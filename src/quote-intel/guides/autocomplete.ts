/** Past quotes' items in the lists of the two quote editors. */

import { bestOf, newestFirst } from '../../core/values/best';
import { compactName } from '../../core/values/text';
import type { QuoteItemCandidate } from '../../smartinput/history/item-candidates';
import { buildQuoteItemAutocompleteCandidates } from '../../smartinput/lists/item-forms';
import { patternScorer } from '../../smartinput/pattern-score';
import { fromPublished } from '../database/published';
import { getFlatHistoricalItems, type HistoricalItemCandidate, keyOfItem } from '../memory/quotes';

const MOST_PAST_ITEMS = 8;
const MOST_ITEMS = 16;
const SHOWN_SAMPLES = 3;

/** Every keystroke scores all of them. */
const searchedItems = fromPublished(() =>
  getFlatHistoricalItems().map((item) => {
    const key = keyOfItem(item);
    return {
      item,
      key,
      name: item.name.toLowerCase(),
      client: item.lastClient.toLowerCase(),
      /** The name with what it is also found by in front. */
      whole: compactName(`${item.lastClient} ${item.category}`) + key,
    };
  }),
);

interface Found {
  item: HistoricalItemCandidate;
  isSameClient: boolean;
  score: number;
}

/**
 * Equal scores are settled by the last date, so the order of the searched items doesn't decide
 * between them.
 */
const byScore = (a: Found, b: Found) => b.score - a.score || newestFirst(a.item.lastDate, b.item.lastDate);

/**
 * Scores all searched items in one pass and keeps the best eight. With text typed, the pattern
 * score is the entry condition and the rest is bonus: an item used 4 times at 12,000 won, with the
 * text in its name and the same client, gets 180 + 12 + 15 + 450 = 657 on top of it.
 */
function bestPastItems(query: string, party: string, known: ReadonlySet<string>): Found[] {
  const typed = query.trim().toLowerCase();
  const client = party.trim().toLowerCase();
  const patternOf = patternScorer(query);
  const best = bestOf<Found>(MOST_PAST_ITEMS, byScore);
  for (const { item, key, name, client: lastClient, whole } of searchedItems()) {
    const { count, unitPrice } = item;
    // Every string includes the empty one, so without this check a quote with no client yet would
    // match all items.
    const isSameClient = client !== '' && lastClient.includes(client);
    // Three points per use, capped at 25: 8 uses give 24, and from 9 on it stays 25.
    const often = Math.min(25, 3 * count);
    let score = 0;
    // Before anything is typed, the client's own items (520) stand above all others, which reach
    // at most 65 + 25 = 90. Another client's item that was used once gets 0 and is left out.
    if (!typed) score = isSameClient ? 520 : count >= 2 ? 65 + often : 0;
    else {
      const pattern = patternOf(key, whole);
      if (pattern)
        score =
          pattern +
          (name.includes(typed) ? 180 : 0) +
          often +
          (unitPrice >= 10_000 ? 15 : 0) +
          (isSameClient ? 450 : 0);
    }
    // Zero means no match. Names the inner list already offers are skipped, so that they take none
    // of the eight places.
    if (score && !known.has(key)) best.offer({ item, isSameClient, score });
  }
  return best.list;
}

function candidateOf(
  { item, isSameClient, score }: Found,
  priceBasis: QuoteItemCandidate['priceBasis'],
): QuoteItemCandidate {
  // category and isHistoricalQuote are taken out so that they don't travel on in the candidate;
  // the category appears only in its tag.
  const { category, isHistoricalQuote, ...facts } = item;
  const inBasis = ({ supply, gross }: { supply: number; gross: number }) =>
    priceBasis === 'gross' ? gross : supply;
  // The main price and the samples go through the same choice, so they can't mix prices with and
  // without VAT.
  const unitPrice = inBasis({ supply: item.supplyPrice, gross: item.grossPrice });
  return {
    ...facts,
    unitPrice,
    priceBasis,
    priceSamples: item.priceSamples
      .toSorted((a, b) => newestFirst(a.date, b.date))
      .slice(0, SHOWN_SAMPLES)
      .map((sample) => ({ ...sample, price: inBasis(sample) })),
    isSameClient,
    isPatternRecommend: true,
    patternTag: `과거견적·${category}`,
    clientMatchedCount: isSameClient ? item.count : 0,
    clientMatchedPrice: isSameClient ? unitPrice : 0,
    clientMatchedSupply: isSameClient ? item.supplyPrice : 0,
    clientMatchedGross: isSameClient ? item.grossPrice : 0,
    clientMatchedDate: item.lastDate,
    clientMatchedSpec: isSameClient ? item.spec : '',
    isFav: false,
    isPreset: false,
    costRef: undefined,
    score,
  };
}

export const offerPastItems = () =>
  buildQuoteItemAutocompleteCandidates.wrap('past-quotes', (inner, query, party = '', options = {}) => {
    // The inner list is built first, because its names decide which past items are still news.
    // Modes other than the two quote editors get it back unchanged.
    const base = inner(query, party, options);
    const { mode = 'qsm', priceBasis = 'supply' } = options;
    if (mode !== 'qsm' && mode !== 'evt') return base;
    const past = bestPastItems(query, party, new Set(base.map(({ name }) => compactName(name))));
    if (!past.length) return base;
    // Sorting works on a fresh array, so the inner list isn't altered. The sort is stable: at
    // equal scores the inner candidates stay ahead of past ones.
    return [...base, ...past.map((found) => candidateOf(found, priceBasis))]
      .sort((a, b) => b.score - a.score)
      .slice(0, MOST_ITEMS);
  });
