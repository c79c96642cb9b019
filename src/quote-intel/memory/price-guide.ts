/** What the firm usually charges for an item, and what a quote for a sign usually has besides. */

import { priceInQuote } from '../../books/documents/supply-price';
import type { VatMode } from '../../core/types';
import { formatAmount } from '../../core/values/money';
import { compactName, searchWords } from '../../core/values/text';
import { sizeUnitOf } from '../../korean/units';
import { fromPublished, getPricingSummary } from '../database/published';
import { type CategoryPrices, pricesOf } from '../database/summary';
import { EQUIPMENT, inferQuoteCategory, LABOUR, OTHER_ITEMS } from './categories';
import { getFlatHistoricalItems } from './quotes';

export const SIMILAR_ITEMS = '비슷한 품목';

/** Typing a price asks for the same name again and again. */
const similarPrices = fromPublished(() => new Map<string, number[]>());
const lowerNames = fromPublished(() => getFlatHistoricalItems().map(({ name }) => name.toLowerCase()));
const itemsByKey = fromPublished(
  () => new Map(getFlatHistoricalItems().map((item) => [compactName(item.name), item])),
);

/** Of the past items that have a word in common. */
function pricesLike(name: string): readonly number[] {
  const known = similarPrices().get(name);
  if (known) return known;
  const words = searchWords(name);
  const items = getFlatHistoricalItems();
  const prices = lowerNames().flatMap((past, at) =>
    words.some((word) => past.includes(word)) ? items[at]!.unitPrice : [],
  );
  similarPrices().set(name, prices);
  return prices;
}

/** Work of any trade: 조명 교체 tells nothing of 방문 교체. */
const ANY_WORK = /^(?:시공|교체|공사|제작|설치|철거|작업|보수|수리|납품|추가|기타|신규|기존)$/;

/** Also of "사각간판 2": signs are numbered where several were measured. */
const findItem = (name: string) =>
  [name, name.replace(/ \d{1,2}$/, '')].map((each) => itemsByKey().get(compactName(each))).find(Boolean);

/** A price per ㎡ is none for a piece, as long as the item was ever sold by the piece. */
function samplesOf(name: string, spec: string) {
  const all = findItem(name)?.priceSamples ?? [];
  const comparable = all.filter((sample) => sizeUnitOf(sample.spec) === sizeUnitOf(spec));
  return comparable.length ? comparable : all;
}

/** Where an item was sold in the row's own size, its prices in other sizes say nothing. */
function samplesInSize(name: string, spec: string) {
  const samples = samplesOf(name, spec);
  const size = compactName(spec);
  const inSize = samples.filter((sample) => compactName(sample.spec) === size);
  return inSize.length ? inSize : samples;
}

const lastSample = (name: string, spec: string) =>
  samplesInSize(name, spec).toSorted((a, b) => b.date.localeCompare(a.date))[0];

/** What the firm has asked for this very item; for what fits no group, whose average would say nothing, for the like. */
function ownPrices(name: string, spec: string, category: string): readonly number[] {
  const same = samplesInSize(name, spec);
  if (same.length) return same.map(({ price }) => price);
  if (category !== OTHER_ITEMS) return [];
  return pricesLike(
    searchWords(name)
      .filter((word) => !ANY_WORK.test(word))
      .join(' '),
  );
}

function pricesOfCategory(category: string): CategoryPrices | undefined {
  const prices = Object.hasOwn(getPricingSummary(), category) ? getPricingSummary()[category] : undefined;
  return category === OTHER_ITEMS || !prices?.count ? undefined : prices;
}

/** By how many per cent the entered price is off. */
function deviation(
  entered: number,
  reference: number,
): { devPct?: number; devStatus: 'none' | 'ok' | 'high' | 'low' } {
  if (entered <= 0 || reference <= 0) return { devStatus: 'none' };
  const devPct = Math.round(((entered - reference) / reference) * 100);
  return { devPct, devStatus: devPct >= 20 ? 'high' : devPct <= -20 ? 'low' : 'ok' };
}

export type PricingGuide = NonNullable<ReturnType<typeof getItemPricingGuide>>;

/** All prices are with VAT for a quote whose prices hold it. */
export function getItemPricingGuide(
  itemName: string,
  price: unknown,
  vatMode: VatMode = 'exclusive',
  spec = '',
) {
  const name = itemName.trim();
  if (name.length < 2) return undefined;
  const cat = inferQuoteCategory(name);
  const own = ownPrices(name, spec, cat);
  const usual = own.length ? pricesOf(own, []) : pricesOfCategory(cat);
  if (!usual) return undefined;
  const inQuote = (learned: number) => priceInQuote(learned, vatMode);
  const entered = Number(price) || 0;
  const avg = inQuote(usual.avg_unit_price);
  const med = inQuote(usual.median_unit_price || usual.avg_unit_price);
  const similar = own.length ? [] : pricesLike(name);
  const last = lastSample(name, spec);
  const lastPer = last && sizeUnitOf(last.spec);
  return {
    cat,
    /** Whose prices these are, where the item itself was never sold: those of similar ones, or of its whole group. */
    basis: last ? '' : own.length ? SIMILAR_ITEMS : cat,
    avg,
    med,
    min: inQuote(usual.min_unit_price),
    max: inQuote(usual.max_unit_price),
    cnt: usual.count,
    recent1YrAvg: inQuote(usual.recent_1yr_avg),
    recent1YrCnt: usual.recent_1yr_count,
    /** What was asked last for an item of this name; 0 for a new one. */
    last: inQuote(last?.price ?? 0),
    /** What of a size that price is for, where the row itself is counted otherwise. */
    lastPer: lastPer === sizeUnitOf(spec) ? undefined : lastPer,
    /** Of past items with a word in common; 0 when there are fewer than two. */
    kwAvg: similar.length >= 2 ? inQuote(pricesOf(similar, []).avg_unit_price) : 0,
    kwCnt: similar.length,
    entered,
    ...deviation(entered, avg || med),
  };
}

export const signed = (percent: number) => `${percent >= 0 ? '+' : ''}${percent}%`;

/** "5,000원", "1,200만" */
export const shortWon = (amount: number) =>
  amount >= 10_000_000
    ? `${(amount / 10_000).toLocaleString('ko-KR', { maximumFractionDigits: 3 })}만`
    : `${formatAmount(amount)}원`;

interface NamedItem {
  name: string;
  spec?: string | undefined;
  note?: string | undefined;
}

/** What hangs outside on a wall. Acrylic, LEDs and front walls are in rooms as well, where nobody needs a crane. */
const SIGN_WORK = /간판|채널|화면교체|스카시|어닝|플렉스|후렉스|백라이트|옥외/;
const HAS_EQUIPMENT = /크레인|스카이|고소|사다리차|장비|리프트|바가지/;
const HAS_LABOUR = /인건비|시공|설치|철거|기능공|기공|작업비|출장/;

export function analyzeMissingIncidentalCosts(items: readonly NamedItem[]) {
  const text = items
    .filter(({ name }) => name?.trim())
    .map(({ name, spec, note }) => `${name} ${spec ?? ''} ${note ?? ''}`)
    .join('\n');
  const hasSignWork = SIGN_WORK.test(text);
  return {
    hasSignWork,
    missingCrane: hasSignWork && !HAS_EQUIPMENT.test(text),
    missingLabor: hasSignWork && !HAS_LABOUR.test(text),
  };
}

function usualPrice(category: string, guess: number, vatMode: VatMode) {
  const { median_unit_price = 0, avg_unit_price = 0 } = getPricingSummary()[category] ?? {};
  const price = median_unit_price || avg_unit_price;
  // Recorded is the firm's own price, and no guess.
  return { price: price ? priceInQuote(price, vatMode) : guess, isRecorded: price > 0 };
}

/** What is often forgotten, at the firm's own price. */
export function missingCosts(items: readonly NamedItem[], vatMode: VatMode = 'exclusive') {
  const { missingCrane, missingLabor } = analyzeMissingIncidentalCosts(items);
  const crane = { category: EQUIPMENT, name: '크레인/스카이 장비비', label: '크레인' };
  const labour = { category: LABOUR, name: '시공 인건비', label: '시공비' };
  return [
    ...(missingCrane ? [{ ...crane, ...usualPrice(EQUIPMENT, 450_000, vatMode) }] : []),
    ...(missingLabor ? [{ ...labour, ...usualPrice(LABOUR, 200_000, vatMode) }] : []),
  ];
}
