/** The bill of quantities and the summary of its sections. */
import { type BoqCostResult, type BoqSectionSummary, typeOf } from '../model/engine';
import type { BoqItem, SectionType } from '../model/types';
import {
  costCells,
  formula,
  heightFor,
  quantity,
  row,
  type SheetContent,
  subtotalCells,
  text,
  value,
} from './cells';
import type { RowsById } from './price-sheets';
import { make13ColHeaderRows, type XlsxCell } from './sheet';

/** Formats of texts, centred cells and numbers in a section's colour. */
const COLOURS: Record<SectionType, [text: number, centre: number, number: number]> = {
  normal: [8, 9, 10],
  safety: [8, 9, 10],
  gov_mat: [28, 29, 30],
  waste: [31, 32, 33],
  byproduct: [34, 35, 36],
};
const BANNER = 25;

/** Where an item's three prices come from, in the engine's order; nothing when they are its own. */
function priceSources(item: BoqItem, unitCostRows: RowsById, materialRows: RowsById): string[] {
  if (item.manualOverride === true) return [];
  const unitCost = unitCostRows.get(item.refUcId);
  if (unitCost) return ['E', 'F', 'G'].map((column) => `TRUNC(일위대가목록!${column}${unitCost},0)`);
  const material = materialRows.get(item.refMatId);
  return material ? ['J', 'K', 'L'].map((column) => `TRUNC(단가대비표!${column}${material},0)`) : [];
}

function itemRow(r: number, item: BoqItem, sources: string[], calc: BoqSectionSummary['itemCalcs'][number]) {
  const prices: [XlsxCell, XlsxCell, XlsxCell] = [
    formula(5, sources[0], item.matUnit, 10),
    formula(7, sources[1], item.labUnit, 10),
    formula(9, sources[2], item.expUnit, 10),
  ];
  return row(
    r,
    heightFor(18, [item.name, 28], [item.spec, 22]),
    [
      text(1, item.name, 8),
      text(2, item.spec, 8),
      text(3, item.unit, 9),
      quantity(4, item.qty),
      ...costCells(r, prices, [calc.mAmt, calc.lAmt, calc.eAmt], 0),
    ],
    8,
  );
}

/** The sheet, and in which row each section's subtotal stands. */
export function billSheet(
  sections: readonly BoqSectionSummary[],
  unitCostRows: RowsById,
  materialRows: RowsById,
  subtitle: string,
): SheetContent & { subtotals: number[] } {
  const { rows, merges } = make13ColHeaderRows('공  종  별  내  역  서', subtitle);
  const subtotals: number[] = [];
  let next = 5;
  for (const { sec, sMat, sLab, sExp, itemCalcs } of sections) {
    const type = typeOf(sec);
    const banner = type === 'normal' || type === 'safety' ? BANNER : COLOURS[type][0];
    const first = next + 1;
    const subtotal = first + itemCalcs.length;
    const sum = (column: string) =>
      itemCalcs.length ? `SUM(${column}${first}:${column}${subtotal - 1})` : '0';
    rows.push(
      row(next, 21, [text(1, `${sec.code ?? ''}   ${sec.name ?? ''}`, banner)], banner),
      ...itemCalcs.map((calc, index) => {
        const item = sec.items[index]!;
        return itemRow(first + index, item, priceSources(item, unitCostRows, materialRows), calc);
      }),
      row(
        subtotal,
        20,
        [
          text(1, '[ 합        계 ]', 23),
          text(2, sec.name, 22),
          text(3, '', 23),
          text(4, '', 23),
          ...subtotalCells(
            subtotal,
            [
              [sum('F'), sMat],
              [sum('H'), sLab],
              [sum('J'), sExp],
            ],
            24,
          ),
        ],
        22,
      ),
    );
    subtotals.push(subtotal);
    next = subtotal + 2;
  }
  return { rows, merges, subtotals };
}

export type RowsOfType = (type: SectionType) => number[];

/** The sheet, and the rows of the sections of each type, which the cost statement adds up. */
export function summarySheet(
  result: BoqCostResult,
  subtotals: readonly number[],
  title: string,
  subtitle: string,
): SheetContent & { rowsOfType: RowsOfType } {
  const { rows, merges } = make13ColHeaderRows('공  종  별  집  계  표', subtitle);
  const { sectionSummaries, directMat, directLab, directExp, directTotal } = result;
  const rowsOfType: RowsOfType = (type) =>
    sectionSummaries.flatMap(({ sec }, index) => (typeOf(sec) === type ? 7 + index : []));

  const columns = ['E', 'F', 'G', 'H', 'I', 'J', 'K', 'L'];
  /** Each amount twice: the quantity is 1, so the unit price is the same. */
  const pairs = (formulas: readonly string[], amounts: readonly number[], format: number) =>
    formulas.map((f, index) => formula(5 + index, f, amounts[index >> 1], format));
  const direct = [directMat, directLab, directExp, directTotal];
  const directSum = (column: string) =>
    rowsOfType('normal')
      .map((r) => column + r)
      .join('+') || '0';

  rows.push(
    row(
      5,
      heightFor(20, [`01  ${title}`, 32]),
      [
        text(1, `01  ${title}`, 8),
        text(3, '', 9),
        value(4, 1, 9),
        ...pairs(
          columns.map((column) => `${column}6`),
          direct,
          10,
        ),
      ],
      8,
    ),
    row(
      6,
      21,
      [
        text(1, '0101  ▣ 건축공사 (순공사 직접비)', 25),
        text(3, '', 26),
        value(4, 1, 26),
        ...pairs([...columns.slice(0, 6).map(directSum), 'E6+G6+I6', 'F6+H6+J6'], direct, 27),
      ],
      25,
    ),
  );
  for (const [index, { sec, sMat, sLab, sExp, sTot }] of sectionSummaries.entries()) {
    const r = 7 + index;
    const [asText, asCentred, asNumber] = COLOURS[typeOf(sec)];
    const link = (column: string) => `공종별내역서!${column}${subtotals[index]}`;
    const formulas = ['F', 'F', 'H', 'H', 'J', 'J'].map(link);
    rows.push(
      row(
        r,
        19,
        [
          text(1, `${sec.code ?? ''}  ${sec.name ?? ''}`, asText),
          text(3, '', asCentred),
          value(4, 1, asCentred),
          ...pairs(
            [...formulas, `E${r}+G${r}+I${r}`, `F${r}+H${r}+J${r}`],
            [sMat, sLab, sExp, sTot],
            asNumber,
          ),
        ],
        asText,
      ),
    );
  }
  const spacer = 7 + sectionSummaries.length;
  rows.push(
    row(spacer, 18, [], 8),
    row(
      spacer + 1,
      22,
      [
        text(1, '[ 순공사 직접비 합계 ]', 37),
        ...[5, 7, 9, 11].map((column) => value(column, 0, 38)),
        ...['F6', 'H6', 'J6', 'L6'].map((f, index) => formula(6 + 2 * index, f, direct[index], 38)),
      ],
      37,
    ),
  );
  return { rows, merges, rowsOfType };
}
