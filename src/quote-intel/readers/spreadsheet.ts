/** Finds the price table of a quote that was written in a spreadsheet. */
import { today } from '../../core/values/dates';
import { inferCategoryUniversal } from '../database/categories';
import { isUnitPrice, type LearnedQuote, type LearnedQuoteItem } from '../database/types';
import { openWorkbook } from './open-workbook';
import type { Cell, Sheet } from './workbook';

const HEAD_ROWS = 35;
const ITEM_ROWS = 79;
const PREVIEW_LINES = 45;

const textOf = (cell: Cell | undefined) => String(cell ?? '').trim();

function numberOf(cell: Cell | undefined): number {
  const number = typeof cell === 'number' ? cell : Number(textOf(cell).replace(/[^\d.-]/g, ''));
  return Number.isFinite(number) ? Math.round(number) : 0;
}

const lineOf = (row: readonly Cell[]) => row.map(textOf).filter(Boolean).join(' | ');

const two = (digits: string) => digits.padStart(2, '0');

function dateIn(line: string): string {
  const found = /(20\d{2})[-./년월\s]+(1[0-2]|0?[1-9])[-./년월\s]+(3[01]|[12]\d|0?[1-9])(?!\d)/.exec(line);
  return found ? `${found[1]}-${two(found[2]!)}-${two(found[3]!)}` : '';
}

function dateInName(fileName: string): string {
  const found = /(20\d{2})[-_.\s]?(\d{2})[-_.\s]?(\d{2})/.exec(fileName);
  return found ? `${found[1]}-${found[2]}-${found[3]}` : '';
}

const nameAfter = (label: RegExp, line: string) =>
  new RegExp(`(?:${label.source})[:：\\s|]*([가-힣A-Za-z0-9()\\s]{2,24})`)
    .exec(line)?.[1]
    ?.replaceAll('귀하', '')
    .trim()
    .replace(/님$/, '')
    .trim();

/** "상호" comes last: in the same line it is often the firm's own. */
const clientIn = (line: string) =>
  nameAfter(/수\s*신|거\s*래\s*처|고객명|발주처/, line) ||
  /([가-힣A-Za-z0-9()]{2,20})\s*귀하/.exec(line)?.[1] ||
  nameAfter(/상\s*호/, line) ||
  '';

const clientInName = (fileName: string) =>
  fileName
    .replace(/\.(?:xlsx?|csv)$/i, '')
    .replace(/^(?:20\d{2}[-_.\s]?\d{2}[-_.\s]?\d{2}|\d{6,8})[-_.\s]*/, '')
    .replaceAll('견적서', '')
    .trim() || '엑셀견적';

interface Columns {
  name: number;
  specs: number;
  qty: number;
  price: number;
  amount: number;
}

/** Forms spread short words over the width of a cell: "단   가". */
const solid = (cell: Cell | undefined) => textOf(cell).replace(/\s+/g, '');
const columnIn = (row: readonly Cell[], words: RegExp) => row.findIndex((cell) => words.test(solid(cell)));

function columnsOf(row: readonly Cell[]): Columns | undefined {
  const columns = {
    name: columnIn(row, /품목|품명|내역|항목|내용/),
    specs: columnIn(row, /규격|사양|사이즈|단위/),
    qty: columnIn(row, /수량|개수/),
    price: columnIn(row, /단가/),
    amount: columnIn(row, /금액|공급가|합계/),
  };
  return columns.name >= 0 && (columns.price >= 0 || columns.amount >= 0) ? columns : undefined;
}

/** A sum or a remark under the items. */
const NO_ITEM = /^(?:합계|총계|소계|총합계|총액|총금액|공급가|세액|부가세|V\.?A\.?T|비고|특이사항)|^계$/i;

function itemOf(row: readonly Cell[], columns: Columns): LearnedQuoteItem[] {
  const name = textOf(row[columns.name]).replace(/\s+/g, ' ');
  if (!name || NO_ITEM.test(solid(name))) return [];
  const qty = numberOf(row[columns.qty]) || 1;
  const price = numberOf(row[columns.price]);
  const amount = numberOf(row[columns.amount]);
  const unit_price = price || (qty > 0 ? Math.round(amount / qty) : 0);
  if (!isUnitPrice(unit_price)) return [];
  return [
    {
      name: name.slice(0, 60),
      specs: textOf(row[columns.specs]).slice(0, 60),
      qty,
      unit_price,
      amount: amount || unit_price * qty,
      category: inferCategoryUniversal(name),
    },
  ];
}

function itemsOf(sheet: Sheet): LearnedQuoteItem[] {
  for (const [at, row] of sheet.slice(0, HEAD_ROWS).entries()) {
    const columns = columnsOf(row);
    if (columns) return sheet.slice(at + 1, at + 1 + ITEM_ROWS).flatMap((each) => itemOf(each, columns));
  }
  return [];
}

interface SpreadsheetQuote {
  quote?: LearnedQuote;
  /** What a model can read when no price table was found. */
  fallbackText: string;
}

export function quoteInSheets(sheets: readonly Sheet[], fileName: string, isCsv: boolean): SpreadsheetQuote {
  const lines = sheets.flatMap((sheet) => sheet.slice(0, HEAD_ROWS).map(lineOf)).filter(Boolean);
  const items = sheets.flatMap(itemsOf);
  if (!items.length) {
    const preview = lines.slice(0, PREVIEW_LINES).map((line) => line.slice(0, 140));
    return { fallbackText: preview.join('\n') };
  }
  const firstIn = (find: (line: string) => string) => {
    for (const line of lines) {
      const found = find(line);
      if (found) return found;
    }
    return '';
  };
  return {
    quote: {
      quote_no: '',
      date: firstIn(dateIn) || dateInName(fileName) || today(),
      client: firstIn(clientIn) || clientInName(fileName),
      file_name: fileName,
      source_hash: '',
      source_type: isCsv ? 'csv' : 'excel',
      total_supply_amount: items.reduce((sum, { amount }) => sum + amount, 0),
      items,
    },
    fallbackText: '',
  };
}

const bytesOf = (base64: string) => Uint8Array.from(atob(base64), (char) => char.charCodeAt(0)).buffer;

/** Takes a workbook in base64 or the text of a CSV file. Rejects when it can't be opened. */
export async function parseExcelQuoteLocally(content: string, fileName: string, isCsv: boolean) {
  return quoteInSheets(await openWorkbook(isCsv ? content : bytesOf(content)), fileName, isCsv);
}
