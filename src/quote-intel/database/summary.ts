import { sizeUnitOf } from '../../korean/units';
import { inferCategoryUniversal } from './categories';
import { type CategoryPrices, isUnitPrice, type LearnedQuote, type PricingSummary } from './types';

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

export function pricesOf(all: number[], recent: number[]): CategoryPrices {
  all.sort((a, b) => a - b);
  recent.sort((a, b) => a - b);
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

/** What each group of items usually costs by the piece. A line counts once, whatever its quantity. */
export function computePricingSummaryWithRecent1Yr(quotes: readonly LearnedQuote[]): PricingSummary {
  const since = Date.now() - YEAR_MS;
  const groups = new Map<string, { all: number[]; recent: number[] }>();
  for (const { date, items } of quotes) {
    const isRecent = momentOf(date) >= since;
    for (const { name, category, specs, unit_price } of items) {
      if (!isUnitPrice(unit_price) || sizeUnitOf(specs)) continue;
      const key = inferCategoryUniversal(name, category);
      let group = groups.get(key);
      if (!group) {
        group = { all: [], recent: [] };
        groups.set(key, group);
      }
      group.all.push(unit_price);
      if (isRecent) group.recent.push(unit_price);
    }
  }
  return Object.fromEntries([...groups].map(([key, { all, recent }]) => [key, pricesOf(all, recent)]));
}
