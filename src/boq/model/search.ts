/** One search over everything that has a price: by name, by words, or by initial consonants alone. */

import { withoutSpaces } from '../../core/values/text';
import { pricesIn, totalOf } from './engine';
import { toChoseong } from './numbers';
import type { BoqMasterDb, PpsPriceItem, Priced, UnitPrices } from './types';

type CatalogSource = '일위대가' | '단가대비표' | '조달청';

type Entry = UnitPrices & Partial<Priced> & { id?: string; code?: string };

const BADGES: Record<CatalogSource, { color: string; bonus: number }> = {
  일위대가: { color: '#10b981', bonus: 5 },
  단가대비표: { color: '#3b82f6', bonus: 0 },
  조달청: { color: '#d97706', bonus: -2 },
};

/** The first rule that holds decides, also where a later one would score higher. */
function scorer(query: string): (entry: Entry) => number {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return () => 10;
  const compact = withoutSpaces(wanted);
  const initials = withoutSpaces(toChoseong(wanted));
  const words = wanted.split(/\s+/).map((word) => ({ word, initials: toChoseong(word) }));
  return ({ name, spec, code }) => {
    if ((name ?? '').toLowerCase().startsWith(wanted)) return 120;
    const text = `${name ?? ''} ${spec ?? ''} ${code ?? ''}`.toLowerCase();
    if (text.includes(wanted) || withoutSpaces(text).includes(compact)) return 90;
    const textInitials = withoutSpaces(toChoseong(`${name ?? ''} ${spec ?? ''}`));
    if (textInitials.startsWith(initials)) return 85;
    if (textInitials.includes(initials)) return 65;
    const hasAll = words.every((each) => text.includes(each.word) || textInitials.includes(each.initials));
    return words.length > 1 && hasAll ? 75 : 0;
  };
}

/** The best hits first; of equal ones, analyses before materials before procurement items. */
export function searchCatalog(
  query: string,
  { unitCosts, materials }: BoqMasterDb,
  ppsItems: readonly PpsPriceItem[],
  limit = 30,
) {
  const scoreOf = scorer(query ?? '');
  const found: { entry: Entry; source: CatalogSource; score: number }[] = [];
  const collect = (source: CatalogSource, entries: readonly Entry[]) => {
    for (const entry of entries) {
      const score = scoreOf(entry);
      if (score > 0) found.push({ entry, source, score: score + BADGES[source].bonus });
    }
  };
  collect('일위대가', unitCosts);
  collect('단가대비표', materials);
  collect('조달청', ppsItems);
  found.sort((a, b) => b.score - a.score);
  return found.slice(0, limit).map(({ entry, source, score }) => ({
    source,
    badgeColor: BADGES[source].color,
    /** Empty for a procurement item, which the master database doesn't hold. */
    id: source === '조달청' ? '' : (entry.id ?? ''),
    code: entry.code ?? '',
    name: entry.name ?? '',
    spec: entry.spec ?? '',
    unit: entry.unit ?? '',
    ...pricesIn(entry),
    totalUnit: totalOf(entry),
    score,
  }));
}

/** The filter above the analyses and above the comparison table. */
export function matchesFilter(filter: string): (entry: Entry) => boolean {
  const wanted = filter.toLowerCase();
  const initials = toChoseong(wanted);
  return ({ name, spec, code }) =>
    `${name ?? ''} ${spec ?? ''} ${code ?? ''}`.toLowerCase().includes(wanted) ||
    toChoseong(`${name ?? ''} ${spec ?? ''}`).includes(initials);
}

export type CatalogHit = ReturnType<typeof searchCatalog>[number];
