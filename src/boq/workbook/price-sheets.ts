/** The sheets that prices come from: the comparison table, the analyses and their list. */

import { isExpenseTransfer, rollUp } from '../model/engine';
import { num, trunc } from '../model/numbers';
import type { BoqComponent, BoqMasterDb, BoqMaterial, BoqUnitCost, UnitPrices } from '../model/types';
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
import { headRow, make13ColHeaderRows, titleRows, type XlsxCell, type XlsxRow } from './sheet';

/**
 * Two title rows and two rows of heads stand above it on every sheet built here. Formulas find
 * their rows by it, so it has to move with the heads.
 */
const FIRST_ROW = 5;

/** Which row of its sheet a record stands in. For a repeated id the later one counts, as in the engine. */
export const rowsById = (records: readonly { id: string }[]) =>
  new Map(records.map(({ id }, index) => [id, FIRST_ROW + index]));

export type RowsById = ReadonlyMap<string, number>;

/** Where else a price comes from, such as the file of another client's bill, is the firm's own note. */
const isPublicSource = ({ note }: BoqMaterial) => /^조달청 /.test(note ?? '');

/**
 * Material number `index` stands in row 5 + `index`, which is also what `rowsById` works out. Both
 * need the same list in the same order, or the analyses would link to another material's prices.
 * Their formulas read the applied prices from columns J, K and L, so those three can't move alone
 * either.
 */
export function comparisonSheet(materials: readonly BoqMaterial[], subtitle: string): SheetContent {
  const rows = materials.map((material, index) =>
    row(FIRST_ROW + index, heightFor(18, [material.name, 24], [material.spec, 24]), [
      text(1, material.code || material.id, 9),
      text(2, material.name, 8),
      text(3, material.spec, 8),
      text(4, material.unit, 9),
      value(5, material.matPps, 10),
      value(6, material.matTrade, 10),
      value(7, material.matDist, 10),
      value(8, material.matInfo, 10),
      value(9, material.matSurvey, 10),
      value(10, material.matUnit, 27),
      value(11, material.labUnit, 10),
      value(12, material.expUnit, 10),
      text(13, isPublicSource(material) ? material.note : '', 8),
    ]),
  );
  return {
    rows: [
      ...titleRows('단  가  대  비  표', subtitle),
      headRow(3, 20, {
        1: '코드',
        2: '품    명',
        3: '규    격',
        4: '단위',
        5: '조  사  가  격  비  교',
        10: '적  용  단  가',
        13: '비  고',
      }),
      headRow(4, 19, {
        5: '조달청가격',
        6: '거래가격',
        7: '유통물가',
        8: '물가자료',
        9: '조사가격',
        10: '재료 적용단가',
        11: '노무비 단가',
        12: '경비 단가',
      }),
      ...rows,
    ],
    merges: ['A1:M1', 'A2:M2', 'A3:A4', 'B3:B4', 'C3:C4', 'D3:D4', 'E3:I3', 'J3:L3', 'M3:M4'],
  };
}

/**
 * The unit prices for material, labour and expenses go to columns E, G and I; the amounts stand in
 * the columns between. `source` gets the column of the comparison table that holds the same price
 * and answers with a reference to it, or undefined where there is none.
 */
const priceCells = (
  prices: UnitPrices,
  source: (column: 'J' | 'K' | 'L') => string | undefined,
): [XlsxCell, XlsxCell, XlsxCell] => [
  formula(5, source('J'), prices.matUnit, 10),
  formula(7, source('K'), prices.labUnit, 10),
  formula(9, source('L'), prices.expUnit, 10),
];

/** What stands above the row in a column of amounts, moved to the expenses. */
function transferCells(r: number, first: number, above: readonly BoqComponent[]): XlsxCell[] {
  // With components from row 6 and the transfer in row 9, F9 is `-SUM(F6:F8)`, H9 is `-SUM(H6:H8)`
  // and J9 adds both sums, so L9 comes to 0. A second transfer further down has the first one's
  // negative amounts in its range and so moves only what came after it.
  const { matUnit, labUnit } = rollUp(above);
  const sum = (column: string) => `SUM(${column}${first}:${column}${r - 1})`;
  // With nothing above, the range would run backwards, as in `F6:F5`. A spreadsheet reads that as
  // F5:F6, which includes the cell itself and makes the formula circular.
  const isFirst = r === first;
  // `|| 0` turns the -0 of an empty sum into a plain 0.
  return [
    formula(6, isFirst ? '0' : `-${sum('F')}`, -matUnit || 0, 10),
    formula(8, isFirst ? '0' : `-${sum('H')}`, -labUnit || 0, 10),
    formula(10, isFirst ? '0' : `${sum('F')}+${sum('H')}`, matUnit + labUnit, 10),
    formula(12, `F${r}+H${r}+J${r}`, 0, 10),
  ];
}

function componentRow(
  r: number,
  first: number,
  index: number,
  unitCost: BoqUnitCost,
  materialRows: RowsById,
) {
  // The index comes from mapping over these same components, so there is always an entry.
  const component = unitCost.components[index]!;
  // Undefined for a component that refers to no material of the list; its prices then get no
  // reference. A row found is at least 5, so testing it for truth is enough.
  const source = materialRows.get(component.refMatId);
  const prices = priceCells(component, (column) => (source ? `단가대비표!${column}${source}` : undefined));
  const amounts = rollUp([component]);
  const numbers = costCells(r, prices, [amounts.matUnit, amounts.labUnit, amounts.expUnit], 1);
  // Only the components before this one count; the transfer's own amounts must not enter what it
  // moves.
  const transfer = isExpenseTransfer(component)
    ? transferCells(r, first, unitCost.components.slice(0, index))
    : [];
  // A transfer brings its own cells for the amounts in F, H, J and L. The ordinary ones for those
  // columns are dropped, because a row may hold each address only once.
  const replaced = new Set(transfer.map(({ c }) => c));
  return row(
    r,
    heightFor(18, [component.name, 28], [component.spec, 22]),
    [
      text(1, component.name, 8),
      text(2, component.spec, 8),
      text(3, component.unit, 9),
      quantity(4, component.qty),
      ...numbers.filter(({ c }) => !replaced.has(c)),
      ...transfer,
    ],
    8,
  );
}

/**
 * `r` must be the row right below the last component, as the sums run from `first` to `r - 1`.
 * Each column is decided for itself. If F6:F7 hold 600.5 and 634.2, the formula gives 1234: a
 * stored price of 1234 gets the formula, a stored 1300 stays a bare number, and labour may still
 * have its formula beside it.
 */
function totalRow(r: number, first: number, unitCost: BoqUnitCost): XlsxRow {
  const sums = rollUp(unitCost.components);
  // An analysis that nobody has edited keeps the prices of the statement that it came from. Where its rows
  // add up to something else, a formula would change the bid at the first recalculation.
  const amount = (column: string, price: number, sum: number): [string | undefined, number] => [
    num(price) === trunc(sum) ? `TRUNC(SUM(${column}${first}:${column}${r - 1}),0)` : undefined,
    num(price),
  ];
  return row(
    r,
    19,
    [
      text(1, '[ 합      계 ]', 23),
      text(3, unitCost.unit, 23),
      value(4, 1, 23),
      ...subtotalCells(
        r,
        [
          amount('F', unitCost.matUnit, sums.matUnit),
          amount('H', unitCost.labUnit, sums.labUnit),
          amount('J', unitCost.expUnit, sums.expUnit),
        ],
        24,
      ),
    ],
    22,
  );
}

/** Both sheets of the analyses: the blocks with their components, and the list of their prices. */
export function analysisSheets(db: BoqMasterDb, materialRows: RowsById, subtitle: string) {
  // Each analysis is written to both sheets in one pass, since its line in the list links to the
  // total row that its block has just been given. The header's arrays are filled further as the
  // block sheet's own; they are made anew for each call.
  const header = make13ColHeaderRows('일  위  대  가', subtitle);
  const blocks: SheetContent = { rows: header.rows, merges: header.merges };
  const list: SheetContent = {
    rows: [
      ...titleRows('일  위  대  가  목  록', subtitle),
      headRow(
        3,
        20,
        { 1: '코드', 2: '품    명', 3: '규    격', 4: '단위', 5: '일  위  대  가  단  가', 9: '비고' },
        9,
      ),
      headRow(4, 19, { 5: '재료비', 6: '노무비', 7: '경  비', 8: '합  계' }, 9),
    ],
    merges: ['A1:I1', 'A2:I2', 'A3:A4', 'B3:B4', 'C3:C4', 'D3:D4', 'E3:H3', 'I3:I4'],
  };
  // The row where the next block starts. A block with three components has its name in row 5, the
  // components in rows 6 to 8 and its total in row 9; the next block starts in row 11, which
  // leaves row 10 blank.
  let next = FIRST_ROW;
  for (const [position, unitCost] of db.unitCosts.entries()) {
    // Stays 0 for an analysis without components. It gets no block, and `next` doesn't move.
    let total = 0;
    if (unitCost.components?.length) {
      const first = next + 1;
      total = first + unitCost.components.length;
      blocks.rows.push(
        row(
          next,
          heightFor(20, [`▣ ${unitCost.name ?? ''}`, 28], [unitCost.spec, 22]),
          [
            text(1, `▣ ${unitCost.name ?? ''}`, 25),
            text(2, unitCost.spec, 25),
            text(3, unitCost.unit, 26),
            value(4, 1, 26),
          ],
          25,
        ),
        ...unitCost.components.map((_, index) =>
          componentRow(first + index, first, index, unitCost, materialRows),
        ),
        totalRow(total, first, unitCost),
      );
      next = total + 2;
    }
    // Counted by position, not by block, so that an analysis without components keeps its line and
    // the rows agree with `rowsById` for the same list.
    const r = FIRST_ROW + position;
    // F, H and J of the block's total row hold the three prices. Without a block there is nothing
    // to link to, and the list shows the stored price alone. The sheet of the blocks has to bear
    // exactly the name written here.
    const link = (column: string) => (total ? `일위대가!${column}${total}` : undefined);
    const { matUnit, labUnit, expUnit } = unitCost;
    list.rows.push(
      row(
        r,
        heightFor(18, [unitCost.name, 30], [unitCost.spec, 26]),
        [
          text(1, unitCost.code || unitCost.id, 9),
          text(2, unitCost.name, 8),
          text(3, unitCost.spec, 8),
          text(4, unitCost.unit, 9),
          formula(5, link('F'), matUnit, 10),
          formula(6, link('H'), labUnit, 10),
          formula(7, link('J'), expUnit, 10),
          formula(8, `E${r}+F${r}+G${r}`, num(matUnit) + num(labUnit) + num(expUnit), 27),
        ],
        8,
        9,
      ),
    );
  }
  return { blocks, list };
}
