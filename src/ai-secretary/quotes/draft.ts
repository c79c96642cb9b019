/** A quote that a model has drafted, as it is given or hidden in the prose of its answer. */

import { DEFAULT_SPEC } from '../../books/documents/totals';
import { command } from '../../core/command';
import type { PricedLine, VatMode } from '../../core/types';
import { isRecord } from '../../core/values/json';
import { plainText } from '../../core/values/text';
import { isSumLabel } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { readWon } from '../language/values';

/**
 * A draft in the one shape the studio is given. Texts that the model left out are empty strings,
 * not undefined.
 */
export interface AiQuoteDraft {
  client: string;
  title: string;
  /** `YYYY-MM-DD`, or empty. */
  date: string;
  /** Empty leaves the studio's mode. */
  vatMode: VatMode | '';
  memo: string;
  /** The data on which the prices rest. */
  basis: string;
  /** At least one. */
  items: PricedLine[];
}

/**
 * Gives the first non-empty text among several keys, as models name the same field differently;
 * empty when none has one.
 */
const reader = (record: Record<string, unknown>) => {
  return (...keys: string[]) => keys.map((key) => plainText(record[key])).find(Boolean) ?? '';
};

/** A discount keeps its minus. */
function readPrice(text: string): number {
  // The sign is taken off before the amount is read and put back afterwards, so "-20,000" becomes
  // -20000.
  const price = readWon(text.replace(/^\s*[-−–]\s*/, ''));
  return /^\s*[-−–]/.test(text) ? -price : price;
}

/** Also "40㎡" and "1,200장". */
const readCount = (text: string) => Number(/\d[\d,]*(?:\.\d+)?/.exec(text)?.[0].replaceAll(',', '')) || 1;

function readItem(value: unknown): PricedLine | undefined {
  if (!isRecord(value)) return undefined;
  const first = reader(value);
  // At least 1, which also keeps the division below from dividing by zero.
  const qty = Math.max(1, readCount(first('qty', 'quantity')));
  // A unit price wins. Without one, or when it reads as 0, the row's amount is split over the
  // quantity: 300,000 for 2 gives 150,000.
  const price = readPrice(first('unitPrice', 'unit_price', 'price')) || readPrice(first('amount')) / qty;
  const name = first('name', 'item', 'title');
  // Either one is enough: a price without a name is kept under a general label.
  if (!name && !price) return undefined;
  return {
    name: name || '품목',
    spec: first('spec', 'specs', 'size') || DEFAULT_SPEC,
    qty,
    unitPrice: Math.round(price),
    note: first('note', 'memo', 'reason'),
  };
}

const VAT_MODES = ['exclusive', 'inclusive', 'none'] as const;

/** Null when no item can be used. */
export const normalizeAiQuoteDraft = command('normalizeAiQuoteDraft', (raw: unknown): AiQuoteDraft | null => {
  if (!isRecord(raw)) return null;
  const first = reader(raw);
  const given = Array.isArray(raw['items']) ? raw['items'] : [];
  const rows = given.map(readItem).filter((item) => item !== undefined);
  if (!rows.length) return null;
  // A row called "합계" would count the others a second time; alone it is the whole price.
  const goods = rows.filter(({ name, unitPrice }) => unitPrice < 0 || !isSumLabel(name));
  const items = goods.length ? goods : rows;
  // Lower-cased so that "EXCLUSIVE" is recognised too; an unknown mode becomes empty.
  const vatMode = first('vatMode', 'vat_mode').toLowerCase();
  const date = first('date');
  return {
    client: first('client', 'vendorName', 'client_name'),
    title: first('title', 'subject'),
    date: /^\d{4}-\d{2}-\d{2}$/.test(date) ? date : '',
    vatMode: VAT_MODES.find((mode) => mode === vatMode) ?? '',
    memo: first('memo', 'notes'),
    basis: first('basis', 'reference'),
    items,
  };
});

// ---- from prose

const NOTE = 'AI 자동추출';
/**
 * The group does not capture, so group numbers in the patterns built from it do not shift.
 */
const BULLET = String.raw`(?:[-•*·]|\d+[.)])`;

/** Written with commas or in full it stands as it is; with 만 it is that many ten thousands. */
function amountOf(text: string): number {
  // The lookaheads leave "1,200만" to the second pattern, which makes it 12,000,000. The check for
  // a further digit stops the match from shrinking to part of a number.
  const full = /\d{1,3}(?:,\d{3})+(?!\d|\s*만)|\d{4,}(?!\d|\s*만)/.exec(text);
  if (full) return Number(full[0].replaceAll(',', ''));
  // "10만원" gives 100,000. A number below four digits without 만 is not taken as a price and gives
  // 0.
  const short = /(\d[\d,]*(?:\.\d+)?)\s*만/.exec(text);
  return short ? Math.round(Number(short[1]!.replaceAll(',', '')) * 10_000) : 0;
}

/** Takes the first part in parentheses out of a name: it is the size. */
function splitSpec(text: string, longest: number): { name: string; spec: string } {
  // Parentheses with more than `longest` characters stay in the name, as they are more likely a
  // remark than a size.
  const part = new RegExp(`\\(([^()]{2,${longest}})\\)`).exec(text);
  if (!part) return { name: text.trim(), spec: DEFAULT_SPEC };
  return { name: text.replace(part[0], ' ').replace(/\s+/g, ' ').trim(), spec: part[1]!.trim() };
}

/**
 * The label is required, so a plain bulleted line opens no block.
 */
const BLOCK_START = new RegExp(`^${BULLET}\\s*(?:품목명?|항목|제품명?)\\s*[:：]\\s*(.+)$`);
const BLOCK_FIELDS = {
  spec: /^[-•*·]\s*(?:규격|사양|크기|사이즈)\s*[:：]\s*(.+)$/,
  qty: /^[-•*·]\s*수량\s*[:：]\s*(\d+)/,
  unitPrice: /^[-•*·]\s*(?:개당\s*단가|청구\s*단가|단가)\s*[:：]\s*(.+)$/,
  total: /^[-•*·]\s*(?:견적가|견적\s*금액|합계|금액|공급가액?)\s*[:：]\s*(.+)$/,
};

/** Items that are each told in several lines: name, size, count, price. */
function itemsInBlocks(lines: readonly string[]): PricedLine[] {
  // The total is kept apart until all lines are read, because the count may follow it.
  const blocks: { name: string; spec: string; qty: number; unitPrice: number; total: number }[] = [];
  for (const line of lines) {
    const start = BLOCK_START.exec(line);
    if (start) blocks.push({ ...splitSpec(start[1]!, 36), qty: 1, unitPrice: 0, total: 0 });
    // Fields belong to the block opened last; lines before the first block are passed over.
    const open = blocks.at(-1);
    if (start || !open) continue;
    const read = (field: keyof typeof BLOCK_FIELDS) => BLOCK_FIELDS[field].exec(line)?.[1];
    const [spec, qty, price, total] = [read('spec'), read('qty'), read('unitPrice'), read('total')];
    // A line fills one field at most. A price that cannot be read leaves the earlier one in place.
    if (spec) open.spec = spec.trim();
    else if (qty) open.qty = Math.max(1, Number(qty));
    else if (price) open.unitPrice = amountOf(price) || open.unitPrice;
    else if (total) open.total = amountOf(total) || open.total;
  }
  // Blocks without a price go. A stated unit price wins over the total divided by the count.
  return blocks
    .filter(({ name, unitPrice, total }) => name && (unitPrice || total))
    .map(({ name, spec, qty, unitPrice, total }) => ({
      ...{ name, spec, qty, note: NOTE },
      unitPrice: unitPrice || Math.round(total / qty),
    }));
}

/**
 * One of these words anywhere in a line rules it out as a row, so "합계: 1,800,000원" is not counted
 * as an item.
 */
const NO_ITEM = /합계|총액|총\s*견적|부가세|공급가액|유의|참고|안내|문의|감사/;
/**
 * A bullet, a name of 2 to 45 characters, a separator, then an amount followed by 원. The amount
 * needs four digits or commas, or 만.
 */
const ROW = new RegExp(
  `^${BULLET}\\s*([^:：\\n]{2,45}?)\\s*[:：–\\s-]\\s*([\\d,]{4,}|\\d+(?:\\.\\d+)?\\s*만)\\s*원`,
);
/**
 * Matches at the end of the name: "돌출간판 2개" holds a count, "채널간판 4m" does not.
 */
const COUNT = /\s*(\d+)\s*(?:개|식|ea|세트|장|본|대)$/i;

/** Items of one line each: name, then price. */
function itemsInRows(lines: readonly string[]): PricedLine[] {
  return lines.flatMap((line) => {
    const row = NO_ITEM.test(line) ? null : ROW.exec(line);
    if (!row) return [];
    // The size has to come out first, or a count before it, as in "현판 2개 (500x700)", would not
    // stand at the end.
    const { name: counted, spec } = splitSpec(row[1]!, 32);
    const qty = Math.max(1, Number(COUNT.exec(counted)?.[1] ?? 1));
    const name = counted.replace(COUNT, '').trim();
    const amount = amountOf(row[2]!);
    if (name.length < 2 || !amount) return [];
    // With a count, the price is taken for the whole row: 600,000 for 2 becomes 300,000 each. The
    // words 개당 or 단가 mark it as the price of one piece.
    const isPerPiece = qty === 1 || /개당|단가/.test(line);
    return [{ name, spec, qty, unitPrice: isPerPiece ? amount : Math.round(amount / qty), note: NOTE }];
  });
}

const ADDRESSEE = /(?:거래처|수신처|수신|업체명|고객명)\s*[:：]\s*([^\n,(]{2,24})/;
/**
 * The name ends at the first of these trade words, which keeps the rest of the sentence out of it.
 */
const GREETED =
  /안녕하세요[,\s]+([가-힣A-Za-z0-9()\s]{2,18}?)\s(?:아크릴|간판|현판|시공|견적|납품|제작|출력|품목)/;

function clientIn(asked: string, text: string, clients: readonly string[]): string {
  // Known clients come before any guess from the prose, the longest name first, so a name that
  // contains another one wins. `filter` makes a new array, so sorting leaves the caller's list
  // alone.
  const known = clients
    .filter((name) => name.length >= 2 && (asked.includes(name) || text.includes(name)))
    .sort((a, b) => b.length - a.length)[0];
  const found = known ?? ADDRESSEE.exec(text)?.[1] ?? GREETED.exec(text)?.[1] ?? '';
  // Forms of address go, so "하늘카페 대표님" becomes "하늘카페".
  return found.trim().replace(/\s*(?:대표님|사장님|님|귀하)$/, '');
}

function vatModeIn(text: string): VatMode | '' {
  const modes = findVat(text).map(({ mode }) => mode);
  // When the text names several modes, `exclusive` wins; when it names none, the result is empty.
  return modes.find((mode) => mode === 'exclusive') ?? modes[0] ?? '';
}

/** A draft from a model's prose, for `normalizeAiQuoteDraft`; null when it names no priced item. */
export const extractQuoteDraftFromAiFallback = command(
  'extractQuoteDraftFromAiFallback',
  (asked: string, reply: string, copyText: string, clients: readonly string[]) => {
    const text = [copyText, reply].filter((part) => part?.trim()).join('\n');
    const lines = text
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean);
    const blocks = itemsInBlocks(lines);
    // Rows are tried when no block has a price, so the two readers never mix their items.
    const items = blocks.length ? blocks : itemsInRows(lines);
    if (!items.length) return null;
    const client = clientIn(asked, text, clients);
    // Two items for a known client give "하늘카페 아크릴 현판 외 1건 견적"; without a client the title names
    // just the first item.
    const others = items.length > 1 ? ` 외 ${items.length - 1}건` : '';
    return {
      client,
      title: `${client ? `${client} ` : ''}${items[0]!.name}${client ? others : ''} 견적`,
      vatMode: vatModeIn(text),
      memo: '',
      basis: 'AI 답변 내 기존 데이터 기반 산출 단가 자동 반영',
      items,
    };
  },
);
