/** Writes one worksheet as XML. It knows nothing of costs. */
import { escXml, MAIN_NAMESPACE, XML_DECLARATION } from './xml';

export interface XlsxCell {
  /** The column, from 1. */
  c: number;
  v?: number | string;
  /** A formula without its equals sign; `v` is then the value that it had when it was written. */
  f?: string;
  /** One of the style sheet's cell formats. */
  s?: number;
}

export interface XlsxRow {
  r: number;
  ht?: number;
  /** In ascending order of columns. */
  cells: XlsxCell[];
}

export interface XlsxSheetOptions {
  merges?: string[];
  orientation?: 'landscape' | 'portrait';
  fitToWidth?: number;
  /** 0 means as many pages as it takes. */
  fitToHeight?: number;
  showGridLines?: boolean;
  showPageFooter?: boolean;
}

/** 1 is A, 27 is AA. */
export function colLetter(column: number): string {
  let letters = '';
  for (let rest = column; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters;
  }
  return letters;
}

const LETTERS = Array.from({ length: 27 }, (_, column) => colLetter(column));

function writeCell({ c, v, f, s }: XlsxCell, row: number): string {
  const start = `<c r="${LETTERS[c] ?? colLetter(c)}${row}"`;
  const format = s ? ` s="${s}"` : '';
  const isEmpty = v === undefined || v === '';
  if (f) {
    const type = typeof v === 'string' && !isEmpty ? ' t="str"' : '';
    return `${start}${type}${format}><f>${escXml(f)}</f>${isEmpty ? '' : `<v>${escXml(v)}</v>`}</c>`;
  }
  if (isEmpty) return `${start}${format}/>`;
  if (typeof v === 'number' && Number.isFinite(v)) return `${start}${format}><v>${v}</v></c>`;
  return `${start} t="inlineStr"${format}><is><t>${escXml(v)}</t></is></c>`;
}

function writeRow({ r, ht, cells }: XlsxRow): string {
  let xml = `    <row r="${r}"${ht ? ` ht="${ht}" customHeight="1"` : ''}>`;
  for (const cell of cells) xml += writeCell(cell, r);
  return `${xml}</row>\n`;
}

export function makeSheetXml(
  rows: readonly XlsxRow[],
  widths: readonly number[] = [],
  options: XlsxSheetOptions = {},
): string {
  const { merges = [], orientation = 'landscape', fitToWidth = 1, fitToHeight = 0 } = options;
  const { showGridLines = true, showPageFooter = true } = options;
  const columns = widths.map(
    (width, index) => `    <col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>\n`,
  );
  return [
    `${XML_DECLARATION}<worksheet xmlns="${MAIN_NAMESPACE}">\n`,
    '  <sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>\n',
    `  <sheetViews><sheetView showGridLines="${showGridLines ? 1 : 0}" workbookViewId="0"/></sheetViews>\n`,
    '  <sheetFormatPr defaultRowHeight="18"/>\n',
    ...(columns.length ? ['  <cols>\n', ...columns, '  </cols>\n'] : []),
    '  <sheetData>\n',
    ...rows.map(writeRow),
    '  </sheetData>\n',
    ...(merges.length
      ? [
          `  <mergeCells count="${merges.length}">\n`,
          ...merges.map((range) => `    <mergeCell ref="${range}"/>\n`),
          '  </mergeCells>\n',
        ]
      : []),
    '  <printOptions horizontalCentered="1"/>\n',
    '  <pageMargins left="0.32" right="0.32" top="0.45" bottom="0.45" header="0.2" footer="0.22"/>\n',
    `  <pageSetup paperSize="9" orientation="${orientation}" fitToWidth="${fitToWidth}" fitToHeight="${fitToHeight}"/>\n`,
    showPageFooter ? '  <headerFooter><oddFooter>&amp;C- &amp;P / &amp;N -</oddFooter></headerFooter>\n' : '',
    '</worksheet>',
  ].join('');
}

/** Completes a row with empty cells of one format, so that borders and fills run on across it. */
export function fillRow(cells: XlsxCell[], columns: number, format: number): XlsxCell[] {
  const given = cells.length;
  for (let c = 1; c <= columns; c++) {
    let at = 0;
    while (at < given && cells[at]!.c !== c) at++;
    if (at === given) cells.push({ c, v: '', s: format });
  }
  return cells.sort((a, b) => a.c - b.c);
}

/** One bordered row of thirteen column heads, given by their columns. */
export const headRow = (r: number, ht: number, heads: Record<number, string>, columns = 13): XlsxRow => ({
  r,
  ht,
  cells: fillRow(
    Object.entries(heads).map(([column, v]) => ({ c: Number(column), v, s: 7 })),
    columns,
    7,
  ),
});

export const titleRows = (title: string, subtitle: string): XlsxRow[] => [
  { r: 1, ht: 28, cells: [{ c: 1, v: title, s: 1 }] },
  { r: 2, ht: 19, cells: [{ c: 1, v: subtitle, s: 39 }] },
];

export const COST_HEADS = {
  1: '품        명',
  2: '규    격',
  3: '단위',
  4: '수량',
  5: '재  료  비',
  7: '노  무  비',
  9: '경    비',
  11: '합    계',
  13: '비  고',
};

/** Under each of the four sums, its unit price and what the amount beside that is called. */
export const amountHeads = (r: number, ht: number, amounts: readonly string[]) =>
  headRow(
    r,
    ht,
    Object.fromEntries(amounts.flatMap((name) => ['단  가', name]).map((head, at) => [5 + at, head])),
  );

/** Title, subtitle and the two rows of column heads of a cost sheet, with their merged ranges. */
export function make13ColHeaderRows(title: string, subtitle: string) {
  const rows = [
    ...titleRows(title, subtitle),
    headRow(3, 20, COST_HEADS),
    amountHeads(4, 19, Array(4).fill('금  액')),
  ];
  const merges = [
    ...['A1:M1', 'A2:M2', 'E3:F3', 'G3:H3', 'I3:J3', 'K3:L3'],
    ...['A', 'B', 'C', 'D', 'M'].map((column) => `${column}3:${column}4`),
  ];
  return { rows, merges };
}
