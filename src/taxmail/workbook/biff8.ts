/** Writes sheets of plain values as an Excel 97-2003 workbook (BIFF8, [MS-XLS]). */
import { BinWriter, RECORD_HEADER_BYTES } from './bin-writer';
import { buildCompoundFile, MAX_STREAM_BYTES } from './compound-file';
import { RECORD, UTF16_TEXT } from './records';
import { writeSharedStrings } from './shared-strings';
import { writeStyles, XF } from './styles';

type XlsValue = string | number | null | undefined;
/** A plain empty text is no cell, but `{ v: '' }` is one, so that its style shows. `t: 'n'` marks a number. */
export type XlsCell = XlsValue | { v: XlsValue; t?: 'n'; xf?: number };

export interface XlsSheetSpec {
  name?: string;
  /** In characters, by column. */
  colWidths?: readonly (number | undefined)[];
  /** In twentieths of a point, by row. */
  rowHeights?: Record<number, number>;
  rows: readonly (readonly XlsCell[] | undefined)[];
}

/** The sheets don't fit the format. The message is for the user. */
export class WorkbookTooLargeError extends Error {
  constructor(limit: string) {
    super(`엑셀(.xls) 파일의 한도(${limit})를 넘었습니다. 기간이나 거래처를 나누어 내보내 주세요.`);
  }
}

const MAX_ROWS = 65_536;
const MAX_COLUMNS = 256;
const MAX_TEXT_LENGTH = 32_767;
const MAX_SHEET_NAME_LENGTH = 31;
const MAX_COLUMN_WIDTH = 65_000;
const DEFAULT_ROW_HEIGHT = 300;
/** The first sheet opens with the cursor on A7, where the upload form's invoices begin. */
const FIRST_SHEET_CURSOR_ROW = 6;

const SUBSTREAM = { globals: 0x0005, worksheet: 0x0010 };
const CODEPAGE_UTF16 = 1200;
const COUNTRY_KOREA = 82;

interface SharedStrings {
  indexByText: Map<string, number>;
  cellCount: number;
}

function intern(strings: SharedStrings, text: string): number {
  strings.cellCount++;
  const known = strings.indexByText.get(text);
  if (known !== undefined) return known;
  if (text.length > MAX_TEXT_LENGTH) throw new WorkbookTooLargeError('한 칸 32,767자');
  const index = strings.indexByText.size;
  strings.indexByText.set(text, index);
  return index;
}

/** Writes a cell's record; false when there is no cell. */
function writeCell(
  out: BinWriter,
  strings: SharedStrings,
  row: number,
  column: number,
  cell: XlsCell,
): boolean {
  if (cell == null || cell === '') return false;
  const isPlain = typeof cell !== 'object';
  const value = isPlain ? cell : cell.v;
  if (value == null) return false;
  const asNumber = isPlain ? Number.isFinite(value) : cell.t === 'n';
  const isNumber = asNumber && Number.isFinite(value);
  const xf = (isPlain ? undefined : cell.xf) ?? (asNumber ? XF.number : XF.text);

  const record = out.openRecord(isNumber ? RECORD.NUMBER : RECORD.LABELSST);
  out.u16(row).u16(column).u16(xf);
  if (isNumber) out.f64(Number(value));
  else out.u32(intern(strings, String(value)));
  out.closeRecord(record);
  return true;
}

/** The records of a sheet's rows and cells. They are made first, since the globals list their texts. */
function prepareSheet(sheet: XlsSheetSpec, strings: SharedStrings) {
  if (sheet.rows.length > MAX_ROWS) throw new WorkbookTooLargeError('65,536행');
  const rowRecords = new BinWriter();
  const cellRecords = new BinWriter();
  let columnCount = 0;
  sheet.rows.forEach((cells = [], row) => {
    let first = -1;
    let end = 0;
    for (let column = 0; column < cells.length; column++) {
      if (!writeCell(cellRecords, strings, row, column, cells[column])) continue;
      if (first < 0) first = column;
      end = column + 1;
    }
    if (first < 0) return;
    columnCount = Math.max(columnCount, end);
    const height = sheet.rowHeights?.[row] ?? DEFAULT_ROW_HEIGHT;
    rowRecords.words(RECORD.ROW, row, first, end, height, 0, 0, 0x0140, XF.default); // height set by hand
  });
  if (columnCount > MAX_COLUMNS) throw new WorkbookTooLargeError('256열');
  return {
    name: (sheet.name || 'Sheet1').slice(0, MAX_SHEET_NAME_LENGTH),
    colWidths: sheet.colWidths ?? [],
    rowCount: sheet.rows.length,
    columnCount,
    rowRecords: rowRecords.toUint8Array(),
    cellRecords: cellRecords.toUint8Array(),
  };
}

type PreparedSheet = ReturnType<typeof prepareSheet>;

function writeBof(out: BinWriter, substream: number): void {
  // BIFF8; the build, year, history flags and lowest version of Excel 97.
  out.rec(RECORD.BOF, () => out.u16(0x0600).u16(substream).u16(0x0dbb).u16(0x07cc).u32(0x41).u32(6));
}

/** Returns, for each sheet, the offset at which its position in the stream has to be filled in. */
function writeGlobals(out: BinWriter, sheets: PreparedSheet[], strings: SharedStrings): number[] {
  writeBof(out, SUBSTREAM.globals);
  out.words(RECORD.INTERFACEHDR, CODEPAGE_UTF16);
  out.words(RECORD.MMS, 0);
  out.words(RECORD.INTERFACEEND);
  out.words(RECORD.CODEPAGE, CODEPAGE_UTF16);
  out.words(RECORD.DSF, 0);
  out.words(RECORD.TABID, ...sheets.map((_, index) => index + 1));
  out.words(RECORD.FNGROUPCOUNT, 14);
  out.words(RECORD.WINDOWPROTECT, 0);
  out.words(RECORD.PROTECT, 0);
  out.words(RECORD.PASSWORD, 0);
  out.words(RECORD.PROT4REV, 0);
  out.words(RECORD.PROT4REVPASS, 0);
  // Position and size; scroll bars and tabs shown; the first sheet active; the tab bar's share of the width.
  out.words(RECORD.WINDOW1, 0, 0, 0x3a30, 0x2088, 0x0038, 0, 0, 1, 0x0258);
  out.words(RECORD.BACKUP, 0);
  out.words(RECORD.HIDEOBJ, 0);
  out.words(RECORD.DATEMODE, 0);
  out.words(RECORD.PRECISION, 1);
  out.words(RECORD.BOOKBOOL, 0);
  writeStyles(out);
  out.words(RECORD.USESELFS, 0);
  const positionFields = sheets.map(({ name }) => {
    const body = () => out.u32(0).u8(0).u8(0).u8(name.length).u8(UTF16_TEXT).utf16le(name);
    return out.rec(RECORD.BOUNDSHEET, body) + RECORD_HEADER_BYTES;
  });
  out.words(RECORD.COUNTRY, COUNTRY_KOREA, COUNTRY_KOREA);
  writeSharedStrings(out, [...strings.indexByText.keys()], strings.cellCount);
  out.words(RECORD.EOF);
  return positionFields;
}

function writeSheet(out: BinWriter, sheet: PreparedSheet, isFirst: boolean): void {
  writeBof(out, SUBSTREAM.worksheet);
  out.words(RECORD.CALCMODE, 1);
  out.words(RECORD.CALCCOUNT, 100);
  out.words(RECORD.REFMODE, 1);
  out.words(RECORD.ITERATION, 0);
  out.rec(RECORD.DELTA, () => out.f64(0.001));
  out.words(RECORD.SAVERECALC, 1);
  out.words(RECORD.DEFCOLWIDTH, 12);
  sheet.colWidths.forEach((characters, column) => {
    if (!characters) return;
    const width = Math.min(MAX_COLUMN_WIDTH, Math.round(characters * 256));
    out.words(RECORD.COLINFO, column, column, width, XF.default, 0, 0);
  });
  out.rec(RECORD.DIMENSIONS, () => out.u32(0).u32(sheet.rowCount).u16(0).u16(sheet.columnCount).u16(0));
  out.bytes(sheet.rowRecords).bytes(sheet.cellRecords);

  // Grid and headings shown; the first sheet is also the selected and visible one.
  const view = isFirst ? 0x06b6 : 0x00b6;
  out.rec(RECORD.WINDOW2, () => out.u16(view).u16(0).u16(0).u32(0x40).u16(0).u16(0).u32(0));
  const cursorRow = isFirst ? FIRST_SHEET_CURSOR_ROW : 0;
  out.rec(RECORD.SELECTION, () => {
    out.u8(3).u16(cursorRow).u16(0).u16(0); // the only pane and its active cell
    out.u16(1).u16(cursorRow).u16(cursorRow).u8(0).u8(0); // one selected range
  });
  out.words(RECORD.EOF);
}

/** The whole .xls file. Throws a `WorkbookTooLargeError` rather than write one that no reader opens. */
export function buildBiff8XlsBytes(specs: readonly XlsSheetSpec[]): Uint8Array<ArrayBuffer> {
  const strings: SharedStrings = { indexByText: new Map(), cellCount: 0 };
  const sheets = specs.map((sheet) => prepareSheet(sheet, strings));

  const out = new BinWriter(16_384);
  writeGlobals(out, sheets, strings).forEach((positionField, index) => {
    out.patchU32(positionField, out.len);
    writeSheet(out, sheets[index]!, index === 0);
  });
  if (out.len > MAX_STREAM_BYTES) throw new WorkbookTooLargeError('약 7MB');
  return buildCompoundFile('Workbook', out.toUint8Array());
}
