import { offerDownload } from './download';

export type CsvCell = string | number | null | undefined;

/** Numbers, telephone numbers and a lone dash begin like a formula, but can call nothing. */
const HARMLESS = /^[+-][\d\s.,()-]*[%원]?$/;

/** A text that a spreadsheet would run as a formula gets a leading apostrophe. */
export function defuseFormula(cell: CsvCell): string {
  const text = String(cell ?? '');
  return typeof cell === 'string' && /^\s*[=+\-@]/.test(text) && !HARMLESS.test(text.trim())
    ? `'${text}`
    : text;
}

export interface CsvFormat {
  /** Every cell; texts but not numbers; or only cells that hold a comma, a quote or a line break. */
  quote?: 'all' | 'texts' | 'needed';
  lineEnd?: '\r\n' | '\n';
}

export function csvLine(cells: readonly CsvCell[], quote: CsvFormat['quote'] = 'all'): string {
  return cells
    .map((cell) => {
      const text = defuseFormula(cell);
      const isQuoted =
        quote === 'all' || (quote === 'texts' && typeof cell === 'string') || /[",\r\n]/.test(text);
      return isQuoted ? `"${text.replaceAll('"', '""')}"` : text;
    })
    .join(',');
}

/** With the byte order mark by which Excel knows UTF-8. */
export const toCsv = (rows: readonly (readonly CsvCell[])[], { quote, lineEnd = '\r\n' }: CsvFormat = {}) =>
  `\uFEFF${rows.map((cells) => csvLine(cells, quote)).join(lineEnd)}`;

export const downloadCsv = (fileName: string, csv: string) =>
  offerDownload(fileName, csv, 'text/csv;charset=utf-8');
