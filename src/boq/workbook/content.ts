/** What the workbook of a past statement has to teach, and the bill in it. */
import { PARTS, totalOf } from '../model/engine';
import { num, trunc } from '../model/numbers';
import { FIRST_OVERHEAD, OVERHEAD_KEYS } from '../model/overheads';
import type {
  BoqComponent,
  BoqItem,
  BoqMaterial,
  BoqRates,
  BoqSection,
  BoqUnitCost,
  SectionType,
} from '../model/types';
import { COLUMNS_OF_LIST, type Columns, columnsOf, USUAL_COLUMNS } from './bill-columns';
import { type Contradiction, sumsOfSheet } from './bill-sums';
import { openPackage, type SheetRows } from './package-reader';

export interface WorkbookContent {
  materials: BoqMaterial[];
  unitCosts: BoqUnitCost[];
  /** The bill, if it was asked for; without sections there is none. */
  sections: BoqSection[];
  rates?: Partial<BoqRates>;
  /** What the bill calls the work. */
  title?: string;
  /** Whom the cover is addressed to. */
  client?: string;
  /** A sum that the bill's sheet names, where its rows come to another one. */
  contradiction?: Contradiction;
}

/** A longer one is no name, and would be saved with every change. */
const LONGEST_TEXT = 500;

interface SourceRow {
  number: number;
  /** The row of that sheet from which a cell takes its value. */
  source: (column: string, sheet: string) => number;
  text: (column: string) => string;
  value: (column: string) => number;
}

function rowsFrom(rows: SheetRows | undefined, first: number): SourceRow[] {
  return [...(rows ?? [])]
    .filter(([number]) => number >= first)
    .sort(([a], [b]) => a - b)
    .map(([number, cells]) => {
      const text = (column: string) => cells.get(column)?.trim().slice(0, LONGEST_TEXT) ?? '';
      // A client's list may hold its numbers as texts: 1,200.
      return {
        number,
        text,
        value: (column) => num(text(column).replaceAll(',', '')),
        source: (column, sheet) =>
          Number(new RegExp(`(?:^|[^가-힣])${sheet}'?!\\$?[A-Z]+\\$?(\\d+)`).exec(text(`${column}=`))?.[1]),
      };
    });
}

const stamp = () => Date.now().toString(36);

/** The studio's own workbooks have other columns in this sheet than the statements of the past. */
function isOwnLayout(rows: SheetRows | undefined): boolean {
  const header = rows?.get(4);
  const heads = ['J', 'K', 'L'].map((column) => header?.get(column)?.trim());
  return heads.join() === '재료 적용단가,노무비 단가,경비 단가';
}

function readMaterials(rows: SheetRows | undefined, fileName: string): BoqMaterial[] {
  const isOwn = isOwnLayout(rows);
  return rowsFrom(rows, 5).map(({ number, text, value }) => ({
    id: `MI_${stamp()}_${number}`,
    code: text('A') || `MAT-${number}`,
    name: text('B'),
    spec: text('C'),
    unit: text('D') || 'EA',
    matPps: value('E'),
    matTrade: value(isOwn ? 'F' : 'G'),
    matDist: value(isOwn ? 'G' : 'I'),
    matInfo: value(isOwn ? 'H' : 'K'),
    matSurvey: value(isOwn ? 'I' : 'M'),
    matUnit: value(isOwn ? 'J' : 'O'),
    labUnit: value(isOwn ? 'K' : 'P'),
    expUnit: isOwn ? value('L') : value('V') || value('Q'),
    note: fileName,
    kind: (!isOwn && text('Y')) || '자재',
  }));
}

const pricesAt = (value: SourceRow['value'], columns: Columns) => ({
  matUnit: value(columns.matUnit),
  labUnit: value(columns.labUnit),
  expUnit: value(columns.expUnit),
});

function readUnitCosts(rows: SheetRows | undefined): BoqUnitCost[] {
  const columns = columnsOf(rows, COLUMNS_OF_LIST);
  return rowsFrom(rows, 4).map(({ number, text, value }) => {
    const prices = pricesAt(value, columns);
    return {
      id: `UI_${stamp()}_${number}`,
      code: text('A') || `UC-${number}`,
      name: text('B'),
      spec: text('C'),
      unit: text('D') || '식',
      ...prices,
      totalUnit: totalOf(prices),
      components: [],
    };
  });
}

/** The record of each row of a sheet, as the readers above number them. */
const byRow = <T extends { id: string }>(records: readonly T[]) =>
  new Map(records.map((record) => [Number(record.id.split('_').at(-1)), record]));

const goodsIn = ({ text, value }: SourceRow, columns: Columns = USUAL_COLUMNS) => ({
  name: text(columns.name),
  spec: text(columns.spec),
  unit: text(columns.unit),
  qty: value(columns.qty),
  ...pricesAt(value, columns),
  refMatId: '',
  refUcId: '',
});

/** The studio's own workbooks hold what each analysis is made of, in a block that ends with its sum. */
function readComponents(
  blocks: SheetRows | undefined,
  list: SheetRows | undefined,
  unitCosts: readonly BoqUnitCost[],
  materials: readonly BoqMaterial[],
): void {
  const materialOf = byRow(materials);
  const components = new Map<number, BoqComponent[]>();
  let block: BoqComponent[] = [];
  for (const row of rowsFrom(blocks, 5)) {
    const name = row.text('A');
    if (name.startsWith('▣')) block = [];
    else if (name.startsWith('[ 합')) components.set(row.number, block);
    else block.push({ ...goodsIn(row), refMatId: materialOf.get(row.source('E', '단가대비표'))?.id ?? '' });
  }
  const unitCostOf = byRow(unitCosts);
  for (const { number, source } of rowsFrom(list, 5)) {
    const unitCost = unitCostOf.get(number);
    if (unitCost) unitCost.components = components.get(source('E', '일위대가')) ?? [];
  }
}

const TYPE_WORDS: [word: string, type: SectionType][] = [
  ['관급', 'gov_mat'],
  ['폐기물', 'waste'],
  ['부산물', 'byproduct'],
];

function sectionOf(heading: string): BoqSection | undefined {
  const match = /^(\d{4,6})\s+(.+)$/s.exec(heading);
  if (!match) return undefined;
  const name = match[2]!.replace(/\s+/g, ' ').trim();
  const secType = name.replaceAll(' ', '').includes('안전관리비')
    ? 'safety'
    : (TYPE_WORDS.find(([word]) => name.includes(word))?.[1] ?? 'normal');
  return { code: match[1]!, name, secType, items: [] };
}

const printedAmount = ({ text, value }: SourceRow, columns: Columns) =>
  text(columns.totalAmount)
    ? value(columns.totalAmount)
    : value(columns.matAmount) + value(columns.labAmount) + value(columns.expAmount);

const IS_SUM = /^\[?(?:소|합|총)?계\]?$/;

function readBill(
  rows: SheetRows | undefined,
  isOwn: boolean,
  unitCosts: readonly BoqUnitCost[],
  materials: readonly BoqMaterial[],
): Pick<WorkbookContent, 'sections' | 'contradiction'> {
  const [unitCostOf, materialOf] = [byRow(unitCosts), byRow(materials)];
  const columns = columnsOf(rows);
  const sums = sumsOfSheet();
  const sections: BoqSection[] = [];
  for (const row of rowsFrom(rows, 4)) {
    const { text, source } = row;
    const name = text(columns.name);
    if (!name) continue;
    if (name.includes('[ 소') || name.includes('[ 합') || IS_SUM.test(name.replace(/\s/g, ''))) {
      sums.close(printedAmount(row, columns));
      continue;
    }
    // An item may be called "1200 강화유리문". In the studio's own bill only items have a quantity.
    const section = isOwn && text(columns.qty) ? undefined : sectionOf(name);
    if (section) {
      sections.push(section);
      continue;
    }
    const item: BoqItem = goodsIn(row, columns);
    const unitCost = unitCostOf.get(source(columns.matUnit, '일위대가목록'));
    const material = materialOf.get(source(columns.matUnit, '단가대비표'));
    const origin = unitCost ?? material;
    // Somebody may have typed another price into the sheet.
    const isItsPrice = isOwn && origin && PARTS.every((part) => trunc(origin[part]) === item[part]);
    if (isItsPrice) Object.assign(item, unitCost ? { refUcId: unitCost.id } : { refMatId: material!.id });
    if (!sections.length || !(item.qty || item.unit)) continue;
    sections.at(-1)!.items.push(item);
    const amounts = PARTS.map((part) => trunc(item[part] * item.qty));
    sums.add(amounts, printedAmount(row, columns));
  }
  const contradiction = sums.contradiction();
  return { sections, ...(contradiction && { contradiction }) };
}

/** Under its heading a bill names the work in brackets: [ 도서관 리모델링 공사 ] */
const readTitle = (rows: SheetRows | undefined) =>
  /^\[\s*(.+?)\s*\]$/s.exec(rows?.get(2)?.get('A')?.trim() ?? '')?.[1]?.slice(0, LONGEST_TEXT);

/** The cover ends with "성동구청   귀하"; "발주처" stands for nobody. */
function readClient(rows: SheetRows | undefined): string {
  const cells = [...(rows ?? [])].flatMap(([, row]) => [...row.values()]);
  const named = cells.map((cell) => /^(.+?)\s+귀하$/s.exec(cell.trim())?.[1]).find(Boolean) ?? '';
  return named === '발주처' ? '' : named.slice(0, LONGEST_TEXT);
}

/** Where the studio's own cost statement has its lines. */
const STATEMENT_ROWS = {
  ...Object.fromEntries(OVERHEAD_KEYS.map((key, at) => [key, FIRST_OVERHEAD + at])),
  ...{ generalAdmin: 28, profit: 29, vat: 33 },
};

/** Without its rates, a bill would come back with another contract price. */
function readRates(rows: SheetRows): Partial<BoqRates> {
  const text = (row: number, column: string) => rows.get(row)?.get(column)?.trim() ?? '';
  const rates: Record<string, number | boolean> = { roundDownThousand: text(35, 'J') === '천원아래절사' };
  for (const [key, row] of Object.entries(STATEMENT_ROWS)) {
    if (key !== 'safetyPlan') rates[key] = num(text(row, 'D'));
    if (text(row, 'M') !== '금액고정') continue;
    rates[`${key}Fixed`] = true;
    rates[`${key}FixedVal`] = num(text(row, 'L'));
  }
  return rates;
}

export async function readContent(
  file: File,
  withBill: boolean,
  report?: (rows: number) => void,
): Promise<WorkbookContent> {
  const sheet = await openPackage(await file.arrayBuffer(), report);
  const comparison = await sheet('단가대비표');
  const isOwn = isOwnLayout(comparison);
  const statement = withBill && isOwn ? await sheet('원가계산서') : undefined;
  const materials = readMaterials(comparison, file.name);
  const list = await sheet('일위대가목록');
  const unitCosts = readUnitCosts(list);
  if (isOwn) readComponents(await sheet('일위대가'), list, unitCosts, materials);
  const bill = withBill ? await sheet('공종별내역서') : undefined;
  return {
    materials,
    unitCosts,
    ...readBill(bill, isOwn, unitCosts, materials),
    title: readTitle(bill),
    client: withBill && isOwn ? readClient(await sheet('표지')) : '',
    ...(statement && { rates: readRates(statement) }),
  };
}
