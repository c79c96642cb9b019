/** What a model has read from a document, and the quote and subcontract prices that this means. */
import { today } from '../../core/values/dates';
import { isRecord } from '../../core/values/json';
import { formatWon, splitVat } from '../../core/values/money';
import { isSumLabel } from '../../korean/money/amounts';
import { readMoneyField } from '../../korean/money/money';
import { inferCategoryUniversal, inferSubCatUniversal } from '../database/categories';
import {
  isUnitPrice,
  type LearnedQuote,
  type LearnedQuoteItem,
  type SubcontractRecord,
} from '../database/types';
import { sumOfAmounts, withoutVat } from './amounts';
import { sizesIn, thicknessIn } from './chat-log';

/** The record that a model is asked for. What it really sends may lack any of it. */
export type QuoteExtraction = Record<string, unknown>;

const DOC_TYPES = ['customer_quote', 'subcontract_quote'] as const;
export type DocType = (typeof DOC_TYPES)[number];

export interface ReadDocument {
  /** Nothing where the document doesn't say whose prices they are. */
  docType: DocType | undefined;
  /** Empty when the document names none. */
  client: string;
  date: string;
  total: number;
  /** The price is 0 where none was read. */
  items: LearnedQuoteItem[];
  /** Whether the document's prices held VAT, which the items' no longer do. */
  hadVat: boolean;
}

const LONGEST_TEXT = 64;

const textOf = (value: unknown) =>
  (typeof value === 'string' || typeof value === 'number' ? `${value}` : '').trim();
const wholeOf = (value: unknown) => {
  const number = typeof value === 'string' ? (readMoneyField(value) ?? 0) : Math.round(Number(value));
  return Number.isFinite(number) ? number : 0;
};

export const isDocumentDate = (text: string) => /^20\d{2}-\d{2}-\d{2}$/.test(text);

export function itemOf(raw: unknown): LearnedQuoteItem {
  const item = isRecord(raw) ? raw : {};
  const qty = Math.max(1, Number.parseFloat(textOf(item['qty']).replaceAll(',', '')) || 1);
  const price = wholeOf(item['unit_price']);
  const amount = wholeOf(item['amount']);
  const unit_price = price || Math.round(amount / qty);
  const name = textOf(item['name']).replace(/\s+/g, ' ').slice(0, LONGEST_TEXT);
  return {
    name,
    specs: textOf(item['specs']).slice(0, LONGEST_TEXT),
    qty,
    unit_price,
    amount: amount || Math.round(unit_price * qty),
    category: inferCategoryUniversal(name, textOf(item['category'])),
  };
}

export function readExtraction(answer: QuoteExtraction | undefined): ReadDocument {
  const { is_quote, items, doc_type, client, date, total_supply_amount, vat_included } = answer ?? {};
  const rows = is_quote !== false && Array.isArray(items) ? items.map(itemOf) : [];
  const read = rows.filter(({ name }) => !isSumLabel(name));
  const named = wholeOf(total_supply_amount);
  const sum = sumOfAmounts(read);
  // The paper says so, or the supply total is what remains of the items' sum without VAT.
  const hadVat = vat_included === true || (named > 0 && Math.abs(splitVat(sum).supply - named) <= 1);
  const total = hadVat && named === sum ? splitVat(sum).supply : named;
  return {
    docType: DOC_TYPES.find((type) => type === doc_type),
    client: textOf(client),
    date: isDocumentDate(textOf(date)) ? textOf(date) : today(),
    total,
    items: hadVat ? withoutVat(read) : read,
    hadVat,
  };
}

export interface Source {
  fileName: string;
  /** Its key in the history. */
  hash: string;
  type: string;
}

export const quoteOf = (
  { client, date, total }: Pick<ReadDocument, 'client' | 'date'> & { total?: number },
  items: LearnedQuoteItem[],
  source: Source,
): LearnedQuote => ({
  quote_no: '',
  date,
  client,
  file_name: source.fileName,
  source_hash: source.hash,
  source_type: source.type,
  total_supply_amount: total || sumOfAmounts(items),
  items,
});

export const casesOf = (
  { client, date }: Pick<ReadDocument, 'client' | 'date'>,
  items: readonly LearnedQuoteItem[],
  hash: string,
): SubcontractRecord[] =>
  items.map(({ name, specs, qty, unit_price }) => ({
    date,
    vendor: client,
    category: inferSubCatUniversal(`${name} ${specs}`),
    request_context: `${name} ${specs} (수량 ${qty})`.trim().slice(0, 260),
    sizes: sizesIn(specs, 2),
    thickness: thicknessIn(specs, 2),
    vendor_reply: formatWon(unit_price),
    source_hash: hash,
  }));

/** The prices that a model has read, and whether they are what the firm pays; nothing where the document doesn't say it. */
export function normalizeAiQuoteToMaster(answer: QuoteExtraction | undefined, source: Source) {
  const document = readExtraction(answer);
  const items = document.items.filter(({ name, unit_price }) => name && isUnitPrice(unit_price));
  if (!items.length) return {};
  const client = document.client || source.fileName.replace(/\.[^.]*$/, '').trim() || '학습견적';
  return {
    quote: quoteOf({ ...document, client }, items, source),
    isCost: document.docType && document.docType === 'subcontract_quote',
  };
}
