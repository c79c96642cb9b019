import { perRecord } from '../../core/data/event-views';
import { atOnce, type Steps } from '../../core/values/slices';
import { sizeUnitOf } from '../../korean/units';
import { inferCategoryUniversal } from './categories';
import { isUnitPrice, type LearnedQuote } from './types';

const YEAR_MS = 365 * 24 * 3_600_000;

/** Local midnight of a stored date; NaN for what is no day of the calendar. */
function momentOf(date: string): number {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})/.exec(date) ?? [];
  const moment = new Date(Number(year), Number(month) - 1, Number(day));
  return moment.getMonth() === Number(month) - 1 ? moment.getTime() : Number.NaN;
}

const average = (prices: readonly number[]) =>
  prices.length ? Math.round(prices.reduce((sum, price) => sum + price, 0) / prices.length) : 0;

function median(sorted: readonly number[]): number {
  const middle = sorted.length >> 1;
  if (sorted.length % 2) return sorted[middle]!;
  return sorted.length ? Math.round((sorted[middle - 1]! + sorted[middle]!) / 2) : 0;
}

/** A group may have tens of thousands of prices, but few different ones: only these are sorted. */
function ascending(prices: readonly number[]): number[] {
  const counts = new Map<number, number>();
  for (const price of prices) counts.set(price, (counts.get(price) ?? 0) + 1);
  const sorted: number[] = [];
  for (const [price, count] of [...counts].sort(([one], [other]) => one - other))
    for (let i = 0; i < count; i++) sorted.push(price);
  return sorted;
}

export function pricesOf(prices: readonly number[], recentPrices: readonly number[]) {
  const [all, recent] = [ascending(prices), ascending(recentPrices)];
  return {
    count: all.length,
    avg_unit_price: average(all),
    median_unit_price: median(all),
    min_unit_price: all[0]!,
    max_unit_price: all.at(-1)!,
    recent_1yr_avg: average(recent),
    recent_1yr_median: median(recent),
    recent_1yr_count: recent.length,
  };
}

export type CategoryPrices = ReturnType<typeof pricesOf>;
/** By category, in the order in which the quotes name them first. */
export type PricingSummary = Record<string, CategoryPrices>;

/** While files are learned, the summary is made again after each, and reading all names and sizes takes the longest. */
const readPrices = perRecord(({ date, items }: LearnedQuote) => ({
  moment: momentOf(date),
  prices: items
    .filter(({ unit_price, specs }) => isUnitPrice(unit_price) && !sizeUnitOf(specs))
    .map(({ name, category, unit_price }) => [inferCategoryUniversal(name, category), unit_price] as const),
}));

/** They take a few milliseconds. */
const QUOTES_AT_ONCE = 200;

/** What each group of items usually costs by the piece. A line counts once, whatever its quantity. */
export function* summarize(quotes: readonly LearnedQuote[]): Steps<PricingSummary> {
  const since = Date.now() - YEAR_MS;
  const groups = new Map<string, { all: number[]; recent: number[] }>();
  for (const [at, quote] of quotes.entries()) {
    if (at % QUOTES_AT_ONCE === 0) yield;
    const { moment, prices } = readPrices(quote);
    for (const [key, price] of prices) {
      let group = groups.get(key);
      if (!group) {
        group = { all: [], recent: [] };
        groups.set(key, group);
      }
      group.all.push(price);
      if (moment >= since) group.recent.push(price);
    }
  }
  const summary: PricingSummary = {};
  for (const [key, { all, recent }] of groups) {
    summary[key] = pricesOf(all, recent);
    yield;
  }
  return summary;
}

export const computePricingSummaryWithRecent1Yr = (quotes: readonly LearnedQuote[]) =>
  atOnce(summarize(quotes));
