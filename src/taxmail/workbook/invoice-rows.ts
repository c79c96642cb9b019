/** Invoices as the rows of the upload form, in the order of `COLUMNS`. */

import { realBizType } from '../../books/party/master';
import { nameOnPapers } from '../../books/party/namesakes';
import { today } from '../../core/values/dates';
import { digitsOf } from '../../core/values/text';
import type { XlsCell } from './biff8';
import { MAX_ITEMS } from './columns';
import { XF } from './styles';

export interface HometaxItemLine {
  dd?: string;
  name?: string;
  spec?: string;
  qty?: number;
  unitPrice?: number;
  supply: number;
  vat: number;
  note?: string;
}

/** One invoice. The fields that begin with `c` describe its recipient. */
export interface HometaxExportRow {
  vendorName: string;
  cBizNo?: string;
  cManager?: string;
  cAddr?: string;
  cEmail?: string;
  cBizType?: string;
  /** The date, with or without hyphens. */
  ymd?: string;
  /** The items' day of the month; that of `ymd` when missing. */
  dd?: string;
  supply: number;
  vat: number;
  /** Names the single item that stands in when `itemLines` are missing, too many or don't add up. */
  itemLabel?: string;
  itemLines?: readonly HometaxItemLine[];
  /** "01" is a receipt (already paid), anything else a claim. */
  receiptOrClaim?: string;
  note?: string;
}

/** What the form needs of the firm's profile. */
export type InvoiceSupplier = Partial<
  Record<'bizNo' | 'companyName' | 'ceoName' | 'address' | 'bizType' | 'email', string>
>;

export const DEFAULT_ITEM_LABEL = '용역/물품 대금';
const GENERAL_INVOICE = '01';
const MAX_LENGTH = { cell: 120, name: 45, spec: 25, note: 40 };
const NO_ITEM: XlsCell[] = Array(8).fill('');
/** Cash, cheque, bill and credit. */
const NO_PAYMENT_SPLIT: XlsCell[] = Array(4).fill('');

export const isBizNumber = (value: unknown) => digitsOf(value).length === 10;

const CHECK_WEIGHTS = [1, 3, 7, 1, 3, 7, 1, 3, 5];

/** The last digit of a registration number follows from the others, so that most typing errors show. */
export function hasCheckDigit(value: unknown): boolean {
  const digits = [...digitsOf(value)].map(Number);
  const sum = CHECK_WEIGHTS.reduce((sum, weight, at) => sum + weight * digits[at]!, 0);
  return (sum + Math.floor((digits[8]! * 5) / 10) + digits[9]!) % 10 === 0;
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
const twoDigitDay = (digits: string) => digits.padStart(2, '0').slice(-2);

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

function invoiceCells(row: HometaxExportRow, supplierCells: XlsCell[], todayDigits: string): XlsCell[] {
  const givenDate = digitsOf(row.ymd).slice(0, 8) || todayDigits;
  // An invoice can't be dated in the future, nor can its items.
  const isPulledBack = givenDate.length === 8 && givenDate > todayDigits;
  const date = isPulledBack ? todayDigits : givenDate;
  const day = twoDigitDay((isPulledBack ? '' : digitsOf(row.dd)) || date.slice(6) || '01');
  const dayOf = (line: HometaxItemLine) => {
    const own = twoDigitDay(digitsOf(line.dd) || day);
    return isPulledBack && own > day ? day : own;
  };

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
  cells.push(...NO_PAYMENT_SPLIT, row.receiptOrClaim === '01' ? '01' : '02');
  return cells;
}

export const cellValue = (cell: XlsCell) => (typeof cell === 'object' ? cell?.v : cell);

export function buildRowsMatrix(exportRows: readonly HometaxExportRow[], supplier: InvoiceSupplier) {
  const supplierCells = partyCells(supplier);
  const todayDigits = digitsOf(today());
  const dataRows = exportRows.map((row) => invoiceCells(row, supplierCells, todayDigits));
  return {
    dataRows,
    /** The same rows for pasting at A7 of the portal's own form. Made only when it is read. */
    get tsvText() {
      return dataRows.map((cells) => cells.map(cellValue).join('\t')).join('\r\n');
    },
    missingBizCount: exportRows.filter((row) => !isBizNumber(row.cBizNo)).length,
    /** The portal refuses them as well. */
    missingOwnerCount: exportRows.filter((row) => isBizNumber(row.cBizNo) && !clean(row.cManager)).length,
    /** It takes them without an address, which the buyer may need. */
    missingAddressCount: exportRows.filter((row) => isBizNumber(row.cBizNo) && !clean(row.cAddr)).length,
    missingSupBiz: !isBizNumber(supplier.bizNo),
  };
}
