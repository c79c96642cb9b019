/** The cells of a workbook or CSV file. */
import type * as Library from '@e965/xlsx';
import { decodeKorean } from './korean-text';

export type Cell = string | number;
export type Sheet = Cell[][];

/** The page goes through every cell: so much takes it half a second. */
const MOST_ROWS = 3000;
const MOST_SHEETS = 100;
/** No quote has more columns, nor longer texts in one. */
const MOST_COLUMNS = 100;
const LONGEST_TEXT = 2000;

export interface Workbook {
  sheets: Sheet[];
  /** What the sheets are called. */
  names: string[];
  /** It has more rows than are read. */
  isCut: boolean;
}

/** Today's workbooks are ZIP packages. */
export function isPackage(file: ArrayBuffer): boolean {
  const [first, second] = new Uint8Array(file);
  return first === 0x50 && second === 0x4b;
}

/** Accounting programs call a web page or a text ".xls". */
function isWorkbook(file: ArrayBuffer): boolean {
  const [first, second] = new Uint8Array(file);
  return isPackage(file) || (first === 0xd0 && second === 0xcf) || first === 0x09;
}

/** [$$-409]#,##0.00, [$USD] #,##0 and "$"#,##0, but neither [$₩-412] nor [$-412], which names a language. */
const CURRENCY = /\[\$(?!KRW)([^\]\-₩￦원]+)|(?<!\[)([$€£¥])/;

/**
 * Takes a workbook's bytes or the text of a CSV file. Numbers stay exact. Dates, shares and foreign money become
 * texts, which say what they are.
 */
export function readWorkbook(library: typeof Library, file: ArrayBuffer | string): Workbook {
  const { SSF, read } = library;
  const content = typeof file === 'string' || isWorkbook(file) ? file : decodeKorean(file);
  const options = { dense: true, sheetRows: MOST_ROWS, cellNF: true, cellText: false };
  const book =
    typeof content === 'string'
      ? read(content, { ...options, type: 'string', raw: true })
      : read(content, {
          ...options,
          type: 'array',
          sheets: Array.from({ length: MOST_SHEETS }, (_, n) => n),
        });
  const calendar = { date1904: Boolean(book.Workbook?.WBProps?.date1904) };
  const cellValue = ({ t, v, z }: Library.CellObject): Cell => {
    const format = t === 'n' && typeof z === 'string' ? z : '';
    if (format && SSF.is_date(format)) return SSF.format('yyyy-mm-dd', v, calendar);
    if (format.endsWith('%')) return `${Number(((v as number) * 100).toFixed(4))}%`;
    const [, named, sign] = CURRENCY.exec(format) ?? [];
    if (named || sign) return `${(named ?? sign)!.trim()} ${v}`;
    if (t === 'n') return v as number;
    return t === 's' ? String(v ?? '').slice(0, LONGEST_TEXT) : '';
  };
  const sheets: Sheet[] = [];
  let room = MOST_ROWS;
  let isCut = book.SheetNames.length > MOST_SHEETS;
  for (const name of book.SheetNames.slice(0, MOST_SHEETS)) {
    const sheet = book.Sheets[name];
    const rows: (Library.CellObject | undefined)[][] = sheet?.['!data'] ?? [];
    isCut ||= rows.length > room || Boolean(sheet?.['!fullref'] && sheet['!fullref'] !== sheet['!ref']);
    const read = Array.from(rows.slice(0, room), (row) =>
      Array.from((row ?? []).slice(0, MOST_COLUMNS), (cell) => (cell ? cellValue(cell) : '')),
    );
    room -= read.length;
    sheets.push(read);
  }
  return { sheets, names: book.SheetNames, isCut };
}
