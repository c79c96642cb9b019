/** The cells of a workbook's sheets, read piece by piece: a price list can be larger than the memory. */
import { SaxesParser } from 'saxes';
import { openZip, type ReadEntry } from '../../core/values/unzip';

/** Texts by row number and column letters; a formula that reads another sheet stands under its column and `=`. */
export type SheetRows = Map<number, Map<string, string>>;

/** What the studio can compute and save with every keystroke. */
export const MOST_ROWS = 20_000;

const DEEPEST = 200;

/** An element's name without its prefix. */
const localName = (name: string) => name.slice(name.indexOf(':') + 1);

interface Reader {
  open?(name: string, attributes: Record<string, string>): void;
  text?(text: string): void;
  close?(name: string): void;
}

async function parse(read: ReadEntry | undefined, { open, text, close }: Reader): Promise<void> {
  const parser = new SaxesParser();
  // What is sound in a damaged part still counts.
  parser.on('error', () => {});
  let depth = 0;
  parser.on('opentag', ({ name, attributes }) => {
    // The parser remembers every element that is open: millions would take all memory.
    if (++depth > DEEPEST) throw new Error('손상된 엑셀 파일입니다.');
    open?.(localName(name), attributes);
  });
  parser.on('closetag', ({ name }) => {
    depth--;
    close?.(localName(name));
  });
  if (text) {
    parser.on('text', text);
    parser.on('cdata', text);
  }
  const decoder = new TextDecoder();
  await read?.((bytes) => void parser.write(decoder.decode(bytes, { stream: true })));
  parser.close();
}

async function readSharedStrings(read: ReadEntry | undefined): Promise<string[]> {
  const strings: string[] = [];
  let isText = false;
  await parse(read, {
    open(name) {
      if (name === 'si') strings.push('');
      isText = name === 't';
    },
    text(text) {
      if (isText && strings.length) strings[strings.length - 1] += text;
    },
    close() {
      isText = false;
    },
  });
  return strings;
}

/** Rows in which something stands: forms are often formatted far below their last row. */
async function readRows(
  read: ReadEntry,
  sharedStrings: readonly string[],
  report: (rows: number) => void = () => {},
): Promise<SheetRows> {
  const rows: SheetRows = new Map();
  let isInData = false;
  let rowNumber = 0;
  let row = new Map<string, string>();
  let cell:
    | { column: string; type: string | undefined; value: string; hasValue: boolean; formula: string }
    | undefined;
  let [isValue, isFormula] = [false, false];
  await parse(read, {
    open(name, attributes) {
      if (name === 'sheetData') isInData = true;
      else if (!isInData) return;
      else if (name === 'row') {
        rowNumber = Number(attributes['r']);
        row = new Map();
      } else if (name === 'c') {
        const column = (attributes['r'] ?? '').replace(/\d/g, '');
        cell = { column, type: attributes['t'], value: '', hasValue: false, formula: '' };
      } else if (name === 'v') isValue = !cell?.hasValue;
      else if (name === 'f') isFormula = true;
    },
    text(text) {
      if (cell && isFormula) cell.formula += text;
      else if (cell && (isValue || cell.type === 'inlineStr')) cell.value += text;
    },
    close(name) {
      if (name === 'sheetData') isInData = false;
      else if (name === 'f') isFormula = false;
      else if (name === 'v') {
        isValue = false;
        if (cell) cell.hasValue = true;
      } else if (name === 'c' && cell) {
        const { column, type, value, formula } = cell;
        if (formula.includes('!')) row.set(`${column}=`, formula);
        const text = type === 's' && value ? (sharedStrings[Number(value)] ?? '') : value;
        if (text.trim()) row.set(column, text);
        cell = undefined;
      } else if (name === 'row' && isInData && row.size) {
        rows.set(rowNumber, row);
        if (rows.size > MOST_ROWS)
          throw new Error(
            `${MOST_ROWS.toLocaleString()}행이 넘는 시트는 읽을 수 없습니다. 파일을 나누어 주세요.`,
          );
        if (rows.size % 1000 === 0) report(rows.size);
      }
    },
  });
  return rows;
}

function partName(target: string): string {
  if (target.startsWith('/')) return target.slice(1);
  return target.startsWith('xl/') ? target : `xl/${target}`;
}

/** The package's sheets by name; undefined for a name that it doesn't have. */
export async function openPackage(buffer: ArrayBuffer, report?: (rows: number) => void) {
  const entries = openZip(buffer);
  const targets = new Map<string, string>();
  await parse(entries.get('xl/_rels/workbook.xml.rels'), {
    open(name, { Id = '', Target = '' }) {
      if (name === 'Relationship') targets.set(Id, Target);
    },
  });
  const sheets = new Map<string, ReadEntry | undefined>();
  await parse(entries.get('xl/workbook.xml'), {
    open(element, attributes) {
      if (element !== 'sheet') return;
      const [, id = ''] = Object.entries(attributes).find(([name]) => name.endsWith(':id')) ?? [];
      sheets.set(attributes['name']?.trim() ?? '', entries.get(partName(targets.get(id) ?? '')));
    },
  });
  const sharedStrings = await readSharedStrings(entries.get('xl/sharedStrings.xml'));
  return async (name: string): Promise<SheetRows | undefined> => {
    const read = sheets.get(name);
    return read && readRows(read, sharedStrings, report);
  };
}
