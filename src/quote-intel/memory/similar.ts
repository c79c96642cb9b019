/** Past quotes that are like the one being written, or like a question. */

import { command } from '../../core/command';
import { perRecord } from '../../core/data/event-views';
import { hasFinancePermission } from '../../core/user/rights';
import { newestFirst } from '../../core/values/best';
import { searchWords } from '../../core/values/text';
import { inferQuoteCategory, OTHER_ITEMS } from './categories';
import { type CleanHistoricalQuote, getCleanHistoricalQuotes } from './quotes';
import { bestScored, yearOf } from './subcontract';

/**
 * Left out of the search words, as they would match quotes of any kind. 작년 and its like still
 * count, since yearIn reads the question itself.
 */
const STOPS = new Set(
  (
    '견적 견적서 단가 얼마 보통 알려줘 내역 과거 작년 올해 재작년 지금 작성 중인 적정 적정한지 봐줘 비교 평균 추천 참고 ' +
    '시공 제작 설치 관련'
  ).split(' '),
);

const YEARS_AGO: Record<string, number> = { 올해: 0, 작년: 1, 재작년: 2 };

/** "작년" is also the end of "재작년". */
function yearIn(question: string): string {
  const found = /20\d{2}|재작년|작년|올해/.exec(question)?.[0];
  if (!found) return '';
  // In 2024, 재작년 gives "2022"; a year written in digits is returned as it stands.
  return found in YEARS_AGO ? String(new Date().getFullYear() - YEARS_AGO[found]!) : found;
}

export interface QuoteSearch {
  client?: string;
  title?: string;
  itemNames?: readonly string[];
  /** A question to the assistant. */
  rawQuery?: string;
  limit?: number;
}

/**
 * One name may hold the other, in either direction. An empty client would be contained in any
 * wanted name, but cleanHistClientName falls back to 과거견적.
 */
function clientPoints(wanted: string, client: string): number {
  if (wanted.length < 2) return 0;
  if (client === wanted) return 260;
  return client.includes(wanted) || wanted.includes(client) ? 160 : 0;
}

/** Every keystroke searches all quotes. */
const namesOf = perRecord(({ client, file_name }: CleanHistoricalQuote) => ({
  client: client.toLowerCase(),
  fileName: file_name.toLowerCase(),
}));

export const findSimilarHistoricalQuotes = command(
  'findSimilarHistoricalQuotes',
  ({
    client = '',
    title = '',
    itemNames = [],
    rawQuery = '',
    limit = 3,
  }: QuoteSearch = {}): CleanHistoricalQuote[] => {
    if (!hasFinancePermission()) return [];
    // Both the points for the year and the order of the fallback need a date.
    const dated = getCleanHistoricalQuotes().filter(({ date }) => date);
    const wanted = client.trim().toLowerCase();
    const year = yearIn(rawQuery);
    const tokens = searchWords([client, title, ...itemNames, rawQuery].join(' '), STOPS);
    // Each item name is sorted into a group by itself, the question as a whole. The group of
    // leftovers is then taken out, since two items in it need have nothing in common.
    const categories = new Set([...itemNames, ...(rawQuery ? [rawQuery] : [])].map(inferQuoteCategory));
    categories.delete(OTHER_ITEMS);

    const found = bestScored(
      dated,
      (quote) => {
        const names = namesOf(quote);
        let score = clientPoints(wanted, names.client);
        // A word scores once per quote, at the best place it is found: in the client's name, then
        // the file's name, then anywhere else.
        for (const token of tokens) {
          // The blob holds both names.
          if (!quote.searchBlob.includes(token)) continue;
          score += names.client.includes(token) ? 95 : names.fileName.includes(token) ? 60 : 38;
        }
        const related = categories.size
          ? quote.items.filter(({ category }) => categories.has(category)).length
          : 0;
        // One related item gives 30 points, three give 46, and from four on it stays at 47, so
        // that a long quote doesn't win by its length.
        if (related) score += 22 + Math.min(25, 8 * related);
        // The year alone is worth 15, enough for a question that names nothing else; together with
        // another match it adds 45.
        if (year && quote.date.startsWith(year)) score += score ? 45 : 15;
        // Newer quotes gain a little, 12 points for one of 2025. A score of 0 stays 0, or every
        // quote after 2015 would count as similar.
        return score && score + Math.max(0, (yearOf(quote.date, 2015) - 2015) * 1.2);
      },
      limit,
    );
    // A question that matches nothing gets an empty list. A quote in the making gets the latest
    // ones with at least two items instead.
    if (found.length || rawQuery) return found;
    return dated
      .filter(({ items }) => items.length >= 2)
      .sort((a, b) => newestFirst(a.date, b.date))
      .slice(0, limit);
  },
);
