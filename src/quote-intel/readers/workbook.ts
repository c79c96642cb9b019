/** The cells of a workbook or CSV file. */
import type * as Library from '@e965/xlsx';

export type Cell = string | number;
export type Sheet = Cell[][];

const MOST_SHEETS = 4;
/** A header in one of the first 35 rows, and the items under it. */
const MOST_ROWS = 35 + 79;

/**
 * Takes a workbook's bytes or the text of a CSV file. Numbers stay exact and dates become texts, whatever the
 * cells' formats show.
 */
export function readSheets(library: typeof Library, content: ArrayBuffer | string): Sheet[] {
  const { SSF, read } = library;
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
    if (t === 'n' && typeof z === 'string' && SSF.is_date(z)) return SSF.format('yyyy-mm-dd', v, calendar);
    if (t === 'n') return v as number;
    return t === 's' ? String(v ?? '') : '';
  };
  return book.SheetNames.slice(0, MOST_SHEETS).map((name) => {
    const rows: (Library.CellObject | undefined)[][] = book.Sheets[name]?.['!data'] ?? [];
    return Array.from(rows, (row) => Array.from(row ?? [], (cell) => (cell ? cellValue(cell) : '')));
  });
}
