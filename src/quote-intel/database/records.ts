/** Stored files and backups are outside input: a record is brought into its shape here, or left out. */
import { isRecord } from '../../core/values/json';
import { textOf } from '../../core/values/text';
import type { LearnedQuote, LearnedQuoteItem, LearnHistoryEntry, SubcontractRecord } from './types';

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const texts = (value: unknown) =>
  listOf(value).filter((each) => typeof each === 'string' && each) as string[];
const amount = (value: unknown) => {
  const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : 0;
};

const textsOf = <K extends string>(raw: Record<string, unknown>, ...keys: K[]) =>
  Object.fromEntries(keys.map((key) => [key, textOf(raw[key])])) as Record<K, string>;

function itemOf(raw: unknown): LearnedQuoteItem[] {
  if (!isRecord(raw) || !textOf(raw['name']).trim()) return [];
  const qty = amount(raw['qty']) || 1;
  const unit_price = amount(raw['unit_price']);
  return [
    {
      name: textOf(raw['name']),
      // Some older files hold a list of them.
      specs: textOf(raw['specs']) || texts(raw['specs']).join(', '),
      qty,
      unit_price,
      amount: amount(raw['amount']) || qty * unit_price,
      category: textOf(raw['category']),
    },
  ];
}

function quoteOf(raw: unknown): LearnedQuote[] {
  const items = isRecord(raw) ? listOf(raw['items']).flatMap(itemOf) : [];
  // All prices of a file may still be in doubt.
  if (!isRecord(raw) || !(items.length || textOf(raw['client']))) return [];
  return [
    {
      ...textsOf(raw, 'quote_no', 'date', 'client', 'file_name', 'source_hash', 'source_type'),
      total_supply_amount: amount(raw['total_supply_amount']),
      items,
    },
  ];
}

function caseOf(raw: unknown): SubcontractRecord[] {
  if (!isRecord(raw) || !textOf(raw['vendor_reply'])) return [];
  return [
    {
      ...textsOf(raw, 'date', 'vendor', 'category', 'request_context', 'vendor_reply'),
      sizes: texts(raw['sizes']),
      thickness: texts(raw['thickness']),
      ...(textOf(raw['source_hash']) && { source_hash: textOf(raw['source_hash']) }),
    },
  ];
}

export const readQuotes = (value: unknown) => listOf(value).flatMap(quoteOf);

export const wrapCases = (records: readonly SubcontractRecord[], vendor = '하청/카톡학습') => ({
  vendor,
  total_quote_cases: records.length,
  all_records: [...records],
});

/** The host's files wrap the list in a record, the browser's storage doesn't. */
export const readCases = (value: unknown) =>
  listOf(isRecord(value) ? value['all_records'] : value).flatMap(caseOf);

export const readHistory = (value: unknown): [string, LearnHistoryEntry][] =>
  isRecord(value)
    ? (Object.entries(value).filter(([key, entry]) => key && isRecord(entry) && textOf(entry['status'])) as [
        string,
        LearnHistoryEntry,
      ][])
    : [];

/** As the host's files, the browser's storage and the backups hold it. */
export const readLearned = ({ history, quotesMaster, subcontract }: Record<string, unknown>) => ({
  history: readHistory(history),
  quotes: readQuotes(quotesMaster),
  cases: readCases(subcontract),
});

export const quoteKeyOf = ({ source_hash, file_name, date, client, total_supply_amount }: LearnedQuote) =>
  source_hash ? `h:${source_hash}` : [file_name, date, client, total_supply_amount].join('|');

export const caseKeyOf = ({ date, vendor, vendor_reply, request_context }: SubcontractRecord) =>
  [date, vendor, vendor_reply, request_context.slice(0, 40)].join('|');

/** The records whose key isn't among the known ones, each once. */
export function newOnes<T>(
  records: readonly T[],
  keyOf: (record: T) => string,
  known: readonly T[] = [],
): T[] {
  const keys = new Set(known.map(keyOf));
  return records.filter((record) => {
    const key = keyOf(record);
    return !keys.has(key) && keys.add(key);
  });
}
