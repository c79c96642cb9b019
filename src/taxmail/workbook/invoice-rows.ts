/** Invoices as the rows of the upload form, in the order of `COLUMNS`. */

import { realBizType } from '../../books/party/client-record';
import { nameOnPapers } from '../../books/party/namesakes';
import type { PricedLine } from '../../core/types';
import { today } from '../../core/values/dates';
import { digitsOf, formatBizNumber } from '../../core/values/text';
import { isValidKoreanBizNoChecksum } from '../../korean/codes';
import type { XlsCell } from './biff8';
import { MAX_ITEMS } from './columns';
import { XF } from './styles';

export interface HometaxItemLine extends Partial<PricedLine> {
  /** The day of the month; without it, the invoice's. */
  dd?: string;
  supply: number;
  vat: number;
}

/** What the form needs of each side. */
export type InvoiceSupplier = Partial<
  Record<'bizNo' | 'companyName' | 'ceoName' | 'address' | 'bizType' | 'email', string>
>;

/** One invoice. The fields that begin with `c` describe its recipient. */
export interface HometaxExportRow {
  vendorName: string;
  cBizNo?: string;
  cManager?: string;
  cAddr?: string;
  cEmail?: string;
  cBizType?: string;
  /** Its date, with or without marks between the digits. */
  ymd: string;
  /** Its day of the month, where that isn't the date's. */
  dd?: string;
  supply: number;
  vat: number;
  /** Names the single item that stands in when `itemLines` are missing, too many or don't add up. */
  itemLabel?: string;
  itemLines?: readonly HometaxItemLine[];
  /** "01" is a receipt (already paid), "02" a claim. */
  receiptOrClaim: '01' | '02';
  note?: string;
}

/** The portal takes this many invoices per upload. The user is warned; every row is written. */
export const PORTAL_ROW_LIMIT = 100;
export const DEFAULT_ITEM_LABEL = '용역/물품 대금';
const GENERAL_INVOICE = '01';
const MAX_LENGTH = { cell: 120, name: 45, spec: 25, note: 40 };
const NO_ITEM: XlsCell[] = Array(8).fill('');
/** Cash, cheque, bill and credit. */
const NO_PAYMENT_SPLIT: XlsCell[] = Array(4).fill('');

export const isBizNumber = (value: unknown) => digitsOf(value).length === 10;
/** Its last digit doesn't follow from the others: the portal refuses it, or it is somebody else's. */
export const isMistyped = (bizNo: unknown) => isBizNumber(bizNo) && !isValidKoreanBizNoChecksum(bizNo);

/** "우리 회사 123-45-67890, 하늘카페 123-45-67890": each once. */
export function tellMistyped(ownNumber = '', clients: readonly [name: string, bizNo?: string][]): string {
  const mistyped = [['우리 회사', ownNumber] as const, ...clients].filter(([, bizNo]) => isMistyped(bizNo));
  return [...new Set(mistyped.map(([name, bizNo]) => `${name} ${formatBizNumber(bizNo!)}`))].join(', ');
}

/** "제조 / 간판, 광고물" is the business type (업태) 제조 and the business items (종목) "간판, 광고물". */
function splitBizType(text: string | undefined): [type: string, items: string] {
  const pieces = (text ?? '').split(/[/|·,]+/).map((piece) => piece.trim());
  const [type = '', ...items] = pieces.filter(Boolean);
  return [type, items.join(', ')];
}

/** A client record keeps its business type behind "||" in the same field. */
const emailAddresses = (text: string | undefined) =>
  (text?.split('||')[0] ?? '').split(/[,;\s]+/).filter((piece) => piece.includes('@'));

/** One line without tabs, since the rows are also pasted as text. */
function clean(text: string | undefined, maxLength = MAX_LENGTH.cell): string {
  if (!text) return '';
  const line = text.replace(/\s{2,}|[\r\n\t]/g, ' ').trim();
  if (line.length <= maxLength) return line;
  // The cut may leave half an emoji.
  return line.slice(0, maxLength).replace(/[\s\ud800-\udbff]$/, '');
}

const won = (amount: number | undefined) => Math.round(amount || 0);

const bizNumberCell = (bizNo: string | undefined): XlsCell =>
  isBizNumber(bizNo) ? digitsOf(bizNo) : { v: clean(digitsOf(bizNo)), xf: XF.warning };

/** The eight columns that supplier and recipient have in common. */
const partyCells = (party: InvoiceSupplier): XlsCell[] => [
  bizNumberCell(party.bizNo),
  '',
  clean(party.companyName),
  clean(party.ceoName),
  clean(party.address),
  ...splitBizType(party.bizType).map((part) => clean(part)),
  clean(emailAddresses(party.email)[0]),
];

/** The portal refuses an invoice whose items don't add up to its totals. */
function itemLinesOf(row: HometaxExportRow): readonly HometaxItemLine[] {
  const lines = row.itemLines ?? [];
  const addsUp = (field: 'supply' | 'vat') =>
    lines.reduce((sum, line) => sum + won(line[field]), 0) === won(row[field]);
  const usable = lines.length > 0 && lines.length <= MAX_ITEMS && addsUp('supply') && addsUp('vat');
  return usable ? lines : [{ supply: row.supply, vat: row.vat }];
}

const itemName = ({ name }: HometaxItemLine, label: string | undefined) =>
  clean(name || label || DEFAULT_ITEM_LABEL, MAX_LENGTH.name);

/** As the invoice will call them. */
export const itemNamesOf = (row: HometaxExportRow): string[] =>
  itemLinesOf(row).map((line) => itemName(line, row.itemLabel));

function itemCells(line: HometaxItemLine, day: string, label: string | undefined): XlsCell[] {
  const qty = line.qty || 1;
  return [
    day,
    itemName(line, label),
    clean(line.spec, MAX_LENGTH.spec),
    Number.isFinite(qty) ? qty : '',
    won(line.unitPrice || line.supply) || '',
    won(line.supply),
    won(line.vat),
    clean(line.note, MAX_LENGTH.note),
  ];
}

const dayOr = (dd: string | undefined, other: string) => (digitsOf(dd) || other).padStart(2, '0').slice(-2);

function invoiceCells(row: HometaxExportRow, supplierCells: XlsCell[], present: string): XlsCell[] {
  const given = digitsOf(row.ymd).slice(0, 8) || present;
  // An invoice can't be dated in the future.
  const isLater = given > present;
  const date = isLater ? present : given;
  const day = dayOr(isLater ? '' : row.dd, date.slice(6) || '01');
  const dayOf = ({ dd }: HometaxItemLine) => (isLater && dayOr(dd, day) > day ? day : dayOr(dd, day));
  const cells: XlsCell[] = [
    GENERAL_INVOICE,
    date,
    ...supplierCells,
    ...partyCells({
      bizNo: row.cBizNo,
      companyName: row.vendorName && nameOnPapers(row.vendorName),
      ceoName: row.cManager,
      address: row.cAddr,
      bizType: realBizType(row.cBizType),
      email: row.cEmail,
    }),
    clean(emailAddresses(row.cEmail)[1]),
    won(row.supply),
    won(row.vat),
    clean(row.note),
  ];
  const lines = itemLinesOf(row);
  for (let place = 0; place < MAX_ITEMS; place++) {
    const line = lines[place];
    cells.push(...(line ? itemCells(line, dayOf(line), row.itemLabel) : NO_ITEM));
  }
  cells.push(...NO_PAYMENT_SPLIT, row.receiptOrClaim);
  return cells;
}

export const cellValue = (cell: XlsCell) => (typeof cell === 'object' ? cell?.v : cell);

export function buildRowsMatrix(exportRows: readonly HometaxExportRow[], supplier: InvoiceSupplier) {
  const supplierCells = partyCells(supplier);
  const present = digitsOf(today());
  const dataRows = exportRows.map((row) => invoiceCells(row, supplierCells, present));
  return {
    dataRows,
    /** For pasting at A7 of the portal's own form. */
    tsvText: dataRows.map((cells) => cells.map(cellValue).join('\t')).join('\r\n'),
    missingBizCount: exportRows.filter((row) => !isBizNumber(row.cBizNo)).length,
    missingSupBiz: !isBizNumber(supplier.bizNo),
  };
}

/** What the user has to see to before uploading. Only the workbook marks the numbers that are missing. */
export function exportWarnings(
  rows: readonly HometaxExportRow[],
  supplier: InvoiceSupplier,
  isWorkbook: boolean,
): string[] {
  const numbered = rows.filter((row) => isBizNumber(row.cBizNo));
  const unnumbered = rows.length - numbered.length;
  const unnamed = numbered.filter((row) => !clean(row.cManager)).length;
  const unplaced = numbered.filter((row) => !clean(row.cAddr)).length;
  const mistyped = tellMistyped(
    supplier.bizNo,
    rows.map(({ vendorName, cBizNo }) => [vendorName, cBizNo]),
  );
  return [
    !isBizNumber(supplier.bizNo) && `공급자 사업자번호 ${isWorkbook ? '미등록' : '확인필요'}`,
    mistyped !== '' && `잘못 적힌 사업자번호: ${mistyped}`,
    unnumbered && `거래처 사업자번호 미등록 ${unnumbered}건${isWorkbook ? ' 노란색 표시' : ''}`,
    unnamed && `거래처 대표자명 미등록 ${unnamed}건, 채워서 올리세요`,
    unplaced && `거래처 사업장 주소 미등록 ${unplaced}건`,
    rows.length > PORTAL_ROW_LIMIT && `홈택스 1회 최대 ${PORTAL_ROW_LIMIT}건 제한 주의`,
  ].filter((warning) => typeof warning === 'string');
}
