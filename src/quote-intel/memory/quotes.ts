/** The learned quotes as a quote in the making reads them: with clean names, and as one list of items. */

import { perRecord } from '../../core/data/event-views';
import { withVat } from '../../core/values/money';
import { forEachInSlices } from '../../core/values/slices';
import { compactName } from '../../core/values/text';
import { collapseSpaces } from '../../korean/text';
import type { QuoteItemCandidate } from '../../smartinput/history/item-candidates';
import { fromPublished, published } from '../database/published';
import { isUnitPrice, type LearnedQuote, type LearnedQuoteItem } from '../database/types';
import { inferQuoteCategory, OTHER_ITEMS } from './categories';

/** What stands in the client's place in a form that nobody has filled in. */
const NO_CLIENT = /^(?:번호|공|미상거래처|미지정|견\s*적\s*서)$/i;

export function cleanHistClientName(client: string, fileName = ''): string {
  const name = collapseSpaces(client.replace(/\s+(?:번호|공|공급자|귀하|귀중|님|담당자)\s*$/, ''));
  if (name && !NO_CLIENT.test(name)) return name;
  const fromFile = fileName
    .replace(/\.pdf$/i, '')
    .replace(/^#+/, '')
    .replace(/^(?:20\d{2}[-_.]?\d{2}[-_.]?\d{2}|\d{4,8})[-_\s]*/, '')
    .replace(/[()[\]]/g, ' ')
    .replaceAll('견적서', '');
  return collapseSpaces(fromFile) || '과거견적';
}

/** Text recognition joins a table's number and code to the name: "1LED-001청담 채널". */
export const cleanHistItemName = (name: string) =>
  collapseSpaces(name)
    .replace(/^\d+[A-Z]{2,5}-\d{3}/, '')
    .trim();

function cleanItem({ name, category, specs, qty, unit_price, amount }: LearnedQuoteItem) {
  const clean = cleanHistItemName(name);
  return {
    name: clean || name,
    rawName: name,
    category: category && category !== OTHER_ITEMS ? category : inferQuoteCategory(clean),
    specs: specs.slice(0, 120),
    qty: qty || 1,
    unit_price,
    amount: amount || (qty || 1) * unit_price,
  };
}

function cleanQuote(quote: LearnedQuote) {
  const { quote_no, date, file_name, client: raw_client, total_supply_amount } = quote;
  const client = cleanHistClientName(raw_client, file_name);
  const items = quote.items.filter(({ name, unit_price }) => name && isUnitPrice(unit_price)).map(cleanItem);
  const words = items.map(({ name, category }) => `${name} ${category}`).join(' ');
  return {
    quote_no,
    date,
    file_name,
    raw_client,
    client,
    total_supply_amount: total_supply_amount || items.reduce((sum, { amount }) => sum + amount, 0),
    items,
    searchBlob: `${client} ${raw_client} ${file_name} ${words}`.toLowerCase(),
  };
}

export interface CleanHistoricalQuote extends ReturnType<typeof cleanQuote> {
  /** Its place among the published quotes. */
  idx: number;
}

/** While files are learned the list grows by one quote after the other. */
const cleanOnce = perRecord(cleanQuote);

export const getCleanHistoricalQuotes = fromPublished(({ quotes }): readonly CleanHistoricalQuote[] =>
  quotes.map((quote, idx) => ({ ...cleanOnce(quote), idx })),
);

/** Before the first quote is written, so that its first key doesn't wait for it. */
export async function prepareHistoricalQuotes(): Promise<void> {
  await forEachInSlices(published.get().quotes, cleanOnce);
  getFlatHistoricalItems();
}

/** An item with its latest price, over all quotes. Prices are without VAT where nothing else is said. */
export interface HistoricalItemCandidate
  extends Pick<QuoteItemCandidate, 'normKey' | 'name' | 'spec' | 'unitPrice' | 'supplyPrice' | 'grossPrice'>,
    Pick<QuoteItemCandidate, 'lastDate' | 'lastClient' | 'count' | 'priceSamples'> {
  category: string;
  isHistoricalQuote: true;
}

/** Several columns of a table that were read as one name. */
const LONGEST_NAME = 52;
const KEY_PREFIX = 'hist_';
export const keyOfItem = ({ normKey }: HistoricalItemCandidate) => normKey.slice(KEY_PREFIX.length);

const pricesOf = (price: number) => ({ unitPrice: price, supplyPrice: price, grossPrice: withVat(price) });

export const getFlatHistoricalItems = fromPublished((): readonly HistoricalItemCandidate[] => {
  const entries = new Map<string, HistoricalItemCandidate>();
  for (const { client, date, items } of getCleanHistoricalQuotes()) {
    for (const { name, category, specs, unit_price: price } of items) {
      const key = compactName(name);
      if (name.length > LONGEST_NAME || !key) continue;
      let entry = entries.get(key);
      if (!entry) {
        entry = {
          normKey: KEY_PREFIX + key,
          name,
          category,
          spec: specs.slice(0, 32) || '1식',
          ...pricesOf(price),
          lastDate: date,
          lastClient: client,
          count: 0,
          priceSamples: [],
          isHistoricalQuote: true,
        };
        entries.set(key, entry);
      }
      entry.count++;
      if (date > entry.lastDate)
        Object.assign(entry, pricesOf(price), { lastDate: date, lastClient: client });
      const spec = specs || '1식';
      const known = entry.priceSamples.find(
        (sample) => sample.price === price && sample.client === client && sample.spec === spec,
      );
      if (!known)
        entry.priceSamples.push({ price, supply: price, gross: withVat(price), client, date, spec });
      else if (date > known.date) known.date = date;
    }
  }
  return [...entries.values()];
});
