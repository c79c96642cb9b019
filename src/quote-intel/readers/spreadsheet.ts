/** Finds the price table of a quote that was written in a spreadsheet. */

import { withFormsInRows } from '../../books/tables/forms';
import { type Role, readHeading } from '../../books/tables/headings';
import { findHeads } from '../../books/tables/heads';
import { type Good, type ReadTable, readTables, withoutCovers } from '../../books/tables/read-tables';
import { withMoneyInWon } from '../../books/tables/won';
import { today } from '../../core/values/dates';
import { inSlices, nextTask, type Steps } from '../../core/values/slices';
import { plainText, withoutSpaces } from '../../core/values/text';
import { findAmounts } from '../../korean/money/amounts';
import { parseKoreanMoneyValue } from '../../korean/money/money';
import { findVat } from '../../korean/money/vat';
import { inferCategoryUniversal } from '../database/categories';
import { isUnitPrice, type LearnedQuote, type LearnedQuoteItem } from '../database/types';
import { sumOfAmounts, withoutVat } from './amounts';
import { quoteOf } from './extraction';
import { openWorkbook } from './open-workbook';
import { isCostSheet, isOrder, type WhosePrices, whosePrices } from './whose-prices';
import type { Cell, Sheet, Workbook } from './workbook';

const HEAD_ROWS = 35;
const PREVIEW_LINES = 45;

/** Also "3만 5천원" and "30,000원/m2". */
function wonOf(cell: Cell | undefined): number {
  if (typeof cell === 'number') return Math.round(cell);
  const text = plainText(cell);
  return parseKoreanMoneyValue(text) || (findAmounts(text).find(({ role }) => role !== 'vat')?.value ?? 0);
}

const lineOf = (row: readonly Cell[]) => row.map(plainText).filter(Boolean).join(' | ');

const DATE = /(20\d{2})[-./년월\s]+(1[0-2]|0?[1-9])[-./년월\s]+(3[01]|[12]\d|0?[1-9])(?!\d)/;
const DATE_IN_NAME = /(20\d{2})[-_.\s]?(\d{2})[-_.\s]?(\d{2})/;
const dateIn = (text: string, pattern: RegExp) =>
  (pattern.exec(text) ?? [])
    .slice(1)
    .map((digits) => digits.padStart(2, '0'))
    .join('-');

const clientInName = (fileName: string) =>
  fileName
    .replace(/\.(?:xlsx?|csv)$/i, '')
    .replace(/^(?:20\d{2}[-_.\s]?\d{2}[-_.\s]?\d{2}|\d{6,8})[-_.\s]*/, '')
    .replaceAll('견적서', '')
    .trim() || '엑셀견적';

/** Forms spread short words over the width of a cell: "단   가". */
const solid = (cell: Cell | undefined) => withoutSpaces(plainText(cell));
const columnIn = (row: readonly Cell[], words: RegExp) => row.findIndex((cell) => words.test(solid(cell)));

/** A smaller figure may be a size. */
const LEAST_PRICE = 1000;
const REMARK = /^\W*(?:비고|특이사항)/;

const itemOf = (
  good: Pick<Good, 'name' | 'spec' | 'unit' | 'qty' | 'unitPrice' | 'amount'>,
): LearnedQuoteItem => ({
  name: good.name.slice(0, 60),
  specs: (good.spec || good.unit).slice(0, 60),
  qty: good.qty,
  unit_price: Math.round(good.unitPrice),
  amount: Math.round(good.amount),
  category: inferCategoryUniversal(good.name),
});

interface ReadItems {
  items: LearnedQuoteItem[];
  /** Rows that name something and a sum, of which the sums don't say that it is the price. */
  leftOut: LearnedQuoteItem[];
}

/** "기본 150,000원", in whatever column. */
function pricesAside(sheet: Sheet, { unread }: ReadTable): LearnedQuoteItem[] {
  return unread.flatMap(({ at, name }) => {
    const unitPrice = Math.max(0, ...sheet[at]!.filter((cell) => plainText(cell) !== name).map(wonOf));
    const isPrice = unitPrice >= LEAST_PRICE && isUnitPrice(unitPrice) && !REMARK.test(name);
    return isPrice ? [itemOf({ name, spec: '', unit: '', qty: 1, unitPrice, amount: unitPrice })] : [];
  });
}

function itemsOf(sheet: Sheet, table: ReadTable): ReadItems {
  const goods = [...table.goods, ...table.offers].filter(
    ({ name, unitPrice }) => unitPrice > 0 && !REMARK.test(name),
  );
  // Where it is open what the rows come to, their sum may be taken for one of them.
  const isOpen = goods.some(({ isVague, qty }) => isVague && qty !== 1);
  const isSure = ({ qty, unitPrice, contradicting, isVague, isBare, isUncounted, isShared }: Good) =>
    !(isVague && qty !== 1) &&
    !(isOpen && isBare) &&
    !isUncounted &&
    !isShared &&
    isUnitPrice(unitPrice) &&
    table.isProven &&
    !table.isCover &&
    contradicting === undefined;
  return {
    items: goods.filter(isSure).map(itemOf),
    leftOut: [...goods.filter((good) => !isSure(good)).map(itemOf), ...pricesAside(sheet, table)],
  };
}

/** "010102 철거공사": the sums of a bill's sections, whose items follow in the next sheet. */
const isListOfSections = ({ goods }: ReadTable) => goods.some(({ name }) => /^0\d{3,}\s/.test(name));

interface SheetItems extends ReadItems {
  sheet: Sheet;
  /** By the table's own headings. */
  holdsVat: boolean;
  isCost: boolean;
}

function tablesIn(sheet: Sheet) {
  const { rows: inWon, openUnit } = withMoneyInWon(withFormsInRows(sheet));
  const rows = inWon as Sheet;
  // Whole won may have been typed under a head that names thousands.
  const tables = readTables(rows).map((table) => (openUnit ? { ...table, isProven: false } : table));
  return (tables[0]?.head.at ?? 0) < HEAD_ROWS ? tables.map((table) => ({ sheet, rows, table })) : [];
}

function* readItems(sheets: readonly Sheet[]): Steps<SheetItems[]> {
  const found: ReturnType<typeof tablesIn> = [];
  for (const sheet of sheets) {
    found.push(...tablesIn(sheet));
    yield;
  }
  const tables = withoutCovers(found.map(({ table }) => table));
  return tables.flatMap((table, at) => {
    const { sheet, rows } = found[at]!;
    return isListOfSections(table)
      ? []
      : { sheet, holdsVat: table.holdsVat, isCost: table.isCost, ...itemsOf(rows, table) };
  });
}

const isWithVat = (text: string) => findVat(text).some(({ mode }) => mode === 'inclusive');
const largestIn = (line: string) => Math.max(...findAmounts(line).map(({ value }) => value));

/** What the headings say of VAT, the table's reader knows: "합계(VAT포함)" may stand beside an amount without it. */
function linesBesideHeads(sheets: readonly Sheet[]): string[] {
  return sheets.flatMap((sheet) => {
    const heads = findHeads(sheet);
    return sheet.filter((_, row) => !heads.some(({ at, end }) => at <= row && row < end)).map(lineOf);
  });
}

/**
 * "합계(VAT 포함) 550,000" where the items come to just that, or a sentence without any amount, such as "상기 금액은
 * 부가세 포함 금액입니다.", unless a sum on the sheet is the items' with the VAT on top.
 */
function areWithVat(sheets: readonly Sheet[], sum: number): boolean {
  const lines = linesBesideHeads(sheets);
  return lines.some((line) => {
    if (!isWithVat(line)) return false;
    if (!findAmounts(line).length && /금액|가격|견적|단가/.test(line))
      return !lines.some((other) => Math.abs(largestIn(other) - sum * 1.1) <= 10);
    return largestIn(line) === sum;
  });
}

/** What one sheet says of its prices says nothing of another customer's, whose sheet has prices of its own. */
function inSupply(read: readonly SheetItems[], sheets: readonly Sheet[]): ReadItems {
  const priced = new Set(read.filter(({ items }) => items.length).map(({ sheet }) => sheet));
  const covers = sheets.filter((sheet) => !priced.has(sheet));
  const all = sumOfAmounts(read.flatMap(({ items }) => items));
  const isCoverWithVat = areWithVat(covers, all);
  const found = sheets.flatMap((sheet) => {
    const tables = read.filter((table) => table.sheet === sheet);
    const isInclusive =
      isCoverWithVat || areWithVat([sheet], sumOfAmounts(tables.flatMap(({ items }) => items)));
    return tables.map(({ items, leftOut, holdsVat }) =>
      isInclusive || holdsVat
        ? { items: withoutVat(items), leftOut: withoutVat(leftOut) }
        : { items, leftOut },
    );
  });
  return { items: found.flatMap(({ items }) => items), leftOut: found.flatMap(({ leftOut }) => leftOut) };
}

const BALANCE = /^(?:누적|이월|거래후|미수)?잔[액고](?:\(.*\))?$/;
const MONEY_MOVED = /^(?:입금|출금|수금|지급|결제|차변|대변|맡기신|찾으신)(?:금)?(?:액|금액)?(?:\(.*\))?$/;

const CLIENT_FIELD =
  /^(?:no|번호|거래처|상호|업체|고객|대표|담당|사업자|전화|연락처|휴대|핸드폰|팩스|이메일|e-?mail|주소|업태|종목|메모|비고)/i;

const isHeadOfAccount = (row: readonly Cell[]) =>
  columnIn(row, BALANCE) >= 0 && columnIn(row, MONEY_MOVED) >= 0;
/** What was spent on which day: 날짜, 내역, 금액, but neither a price nor a quantity. */
function isHeadOfExpenses(row: readonly Cell[]): boolean {
  const headings = row.map((cell) => readHeading(plainText(cell)));
  const has = (...roles: Role[]) => headings.some(({ role }) => roles.includes(role));
  const isCounted = headings.some(({ role, text }) => role === 'count' && text !== '시간');
  return has('day') && has('amount') && !has('price', 'money') && !isCounted;
}
function isHeadOfClients(row: readonly Cell[]): boolean {
  const names = row.map(solid).filter(Boolean);
  return names.length > 2 && names.every((name) => CLIENT_FIELD.test(name));
}

/** A ledger or a bank statement has sums that nobody offered, such as "주유소 70,000", and a list of clients none. */
const isNoQuote = (sheet: Sheet) =>
  sheet
    .slice(0, HEAD_ROWS)
    .some((row) => isHeadOfAccount(row) || isHeadOfExpenses(row) || isHeadOfClients(row));

const NO_QUOTE = '견적서가 아니라 거래처 목록, 원장, 지출 또는 통장 내역으로 보여 단가를 배우지 않았습니다.';
const NO_WON = '금액이 원화가 아니어서 단가를 배우지 않았습니다.';
const refusalOf = (sheet: Sheet) =>
  isNoQuote(sheet) ? NO_QUOTE : withMoneyInWon(sheet).currency ? NO_WON : undefined;

export interface SpreadsheetQuote {
  quote?: LearnedQuote;
  /** Its prices are costs. Nothing where the list doesn't say whose they are. */
  isFromSupplier?: boolean | undefined;
  /** Lines of the price table that no item was made of. */
  leftOut?: LearnedQuoteItem[];
  /** What a model can read when no price table was found. */
  fallbackText: string;
}

const linesOf = (sheets: readonly Sheet[]) =>
  sheets.flatMap((sheet) => sheet.slice(0, HEAD_ROWS).map(lineOf)).filter(Boolean);
const dateOf = (sheets: readonly Sheet[]) =>
  dateIn(linesOf(sheets).find((line) => DATE.test(line)) ?? '', DATE);

function* quoteInSheets(
  sheets: readonly Sheet[],
  fileName: string,
  isCsv: boolean,
  whose?: WhosePrices,
): Steps<SpreadsheetQuote> {
  const read = yield* readItems(sheets);
  const { items, leftOut } = inSupply(read, sheets);
  yield;
  if (!items.length && !leftOut.length) {
    const preview = linesOf(sheets).slice(0, PREVIEW_LINES);
    return { fallbackText: preview.map((line) => line.slice(0, 140)).join('\n') };
  }
  const { party, isFromSupplier } = whose ?? whosePrices(sheets, fileName);
  return {
    quote: quoteOf(
      {
        date: dateOf(sheets) || dateIn(fileName, DATE_IN_NAME) || today(),
        client: party || clientInName(fileName),
      },
      items,
      { fileName, hash: '', type: isCsv ? 'csv' : 'excel' },
    ),
    isFromSupplier: read.every(({ isCost }) => isCost) || isFromSupplier,
    leftOut,
    fallbackText: '',
  };
}

interface Document {
  party: string;
  date: string;
  /** Costs and orders stand apart from what customers were offered. */
  kind: 'quote' | 'costs' | 'order';
  sheets: Sheet[];
  /** Known while there is one sheet. */
  whose?: WhosePrices | undefined;
}

function documentOf(sheet: Sheet, name: string, fileName: string): Document {
  const [title = ''] = linesOf([sheet]);
  const kind = isCostSheet(name, title) ? 'costs' : isOrder(title) ? 'order' : 'quote';
  const whose = whosePrices([sheet], fileName);
  return { party: whose.party, date: dateOf([sheet]), kind, sheets: [sheet], whose };
}

/** A sheet that names another customer or day begins another quote; one that names nobody belongs to that before it. */
function documentsIn(sheets: readonly Document[]): Document[] {
  const found: Document[] = [];
  for (const sheet of sheets) {
    const last = found.findLast(({ kind }) => kind === sheet.kind);
    const isOther = (key: 'party' | 'date') => last?.[key] && sheet[key] && last[key] !== sheet[key];
    if (!last || isOther('party') || (sheet.party && isOther('date'))) found.push({ ...sheet });
    else {
      last.party ||= sheet.party;
      last.date ||= sheet.date;
      last.sheets = [...last.sheets, ...sheet.sheets];
      last.whose = undefined;
    }
  }
  return found;
}

/**
 * A workbook may hold a quote for each customer. Throws a text for the user when there are only accounts, lists of
 * clients and prices in dollars, which no model should read either.
 */
export function* quotesInSheets(
  { sheets: found, names = [] }: Pick<Workbook, 'sheets'> & Partial<Workbook>,
  fileName: string,
  isCsv: boolean,
): Steps<SpreadsheetQuote[]> {
  const documents: Document[] = [];
  const refusals: string[] = [];
  for (const [at, sheet] of found.entries()) {
    const refusal = refusalOf(sheet);
    if (refusal) refusals.push(refusal);
    else documents.push(documentOf(sheet, names[at] ?? '', fileName));
    yield;
  }
  const sheets = documents.flatMap((document) => document.sheets);
  if (refusals[0] && !sheets.flat().some(lineOf)) throw new Error(refusals[0]);
  const quotes: SpreadsheetQuote[] = [];
  for (const { kind, sheets: some, whose } of documentsIn(documents)) {
    const read = yield* quoteInSheets(some, fileName, isCsv, whose);
    if (read.quote) quotes.push({ ...read, ...(kind === 'costs' && { isFromSupplier: true }) });
  }
  return quotes.length ? quotes : [yield* quoteInSheets(sheets, fileName, isCsv)];
}

/** Takes a workbook in base64 or the text of a CSV file. Rejects when it can't be opened. */
export async function readQuotesInWorkbook(content: string, fileName: string, isCsv: boolean) {
  const workbook = await openWorkbook(content, isCsv);
  await nextTask();
  return { quotes: await inSlices(quotesInSheets(workbook, fileName, isCsv)), isCut: workbook.isCut };
}

/** The first of them. */
export const parseExcelQuoteLocally = async (...file: Parameters<typeof readQuotesInWorkbook>) =>
  (await readQuotesInWorkbook(...file)).quotes[0]!;
