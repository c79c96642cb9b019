/** The cost statement, on one page, and the cover that names its total. */

import { type BoqCostResult, effectiveVat } from '../model/engine';
import { num } from '../model/numbers';
import { FIRST_OVERHEAD, type Overhead, overheadsOf } from '../model/overheads';
import { RETIREMENT_FROM, RETIREMENT_NOTE, retirementNoteOf, vatBasisOf, yearAndMonth } from '../model/texts';
import type { BoqProject, SectionType } from '../model/types';
import type { RowsOfType } from './bill-sheets';
import { formula, heightFor, row, type SheetContent, text, textFormula, value } from './cells';
import { amountHeads, COST_HEADS, headRow, type XlsxRow } from './sheet';
import { wonInWords } from './won-words';

/**
 * What one row of the statement shows, apart from its row number. `rate` goes to column D, `basis`
 * to E, `extraNote` to H and `amount` to L. Where a text has a formula beside it, the text is the
 * value stored with that formula, so the two must say the same.
 */
interface CostLine {
  name: string;
  unit: '%' | '식';
  rate: number;
  basis: string;
  basisFormula?: string;
  /** None: the amount is written as a value. */
  formula?: string;
  /**
   * Written beside the formula as its stored result, so it has to equal what the formula computes
   * from the other cells.
   */
  amount: number;
  isFixed?: boolean;
  isYellow?: boolean;
  extraNote?: string;
  extraNoteFormula?: string;
}

/** One line of the statement; its two merged ranges are added to `merges`. */
function makeCostLine(r: number, line: CostLine, merges: string[]): XlsxRow {
  const { name, unit, rate, basis, amount, isFixed, isYellow, extraNote = '' } = line;
  const { basisFormula, extraNoteFormula } = line;
  // The basis spans E to G. A plain extra note spans H to J; with no note, or one made by a
  // formula, the range runs on to K.
  merges.push(`E${r}:G${r}`, `H${r}:${extraNote && !extraNoteFormula ? 'J' : 'K'}${r}`);
  // Formats 17 to 20 are 12 to 15 with the peach fill, so a fixed line stands out while its
  // alignment and number format stay the same.
  const asText = isFixed ? 17 : 12;
  const asCentred = isFixed ? 18 : 13;
  // A percentage is right-aligned with all its digits, while the count of a lump-sum line is
  // centred like its unit.
  const asRate = isFixed ? 19 : 14;
  return row(
    r,
    heightFor(17.5, [name, 20]),
    [
      text(1, name, asText),
      text(3, unit, asCentred),
      value(4, rate, unit === '%' ? asRate : asCentred),
      { ...text(5, basis, isFixed ? 17 : 16), f: basisFormula },
      { ...text(8, extraNote, isFixed ? 18 : 16), f: extraNoteFormula },
      formula(12, line.formula, amount, isYellow ? 21 : isFixed ? 20 : 15),
      text(13, isFixed ? '금액고정' : '', isFixed ? 43 : 16),
    ],
    asText,
  );
}

/**
 * Pairs the overheads with formulas that name fixed rows: D11 is the rate of the first, D12 of the
 * second, down to D24, and the caller sums L11:L25. The order of `overheadsOf` and the row of the
 * first overhead must therefore agree with these numbers. A new overhead moves every row below it,
 * here, in the statement and in the cover's links.
 */
function overheadLines(result: BoqCostResult, safetyLink: string | undefined): CostLine[] {
  const target = num(result.rates.govMatSafetyTarget);
  // With a target above zero, the safety cost is the smaller of two sums: the rate on the base
  // with the target, and 1.2 times the rate on the base without it. For a base of 100,000,000, a
  // target of 50,000,000 and a rate of 2, that is the smaller of 3,000,000 and 2,400,000, so
  // 2,400,000.
  const safetyBase = target > 0 ? `F10+H10+${target}` : 'F10+H10';
  // Direct labour plus the indirect labour worked out in row 11, which several of the lines below
  // take as their base.
  const labour = '(H10+L11)';
  const formulas: Record<Overhead, string | undefined> = {
    indirectLabor: 'INT(H10*D11/100)',
    industrialAccident: `INT(${labour}*D12/100)`,
    employmentIns: `INT(${labour}*D13/100)`,
    healthIns: 'INT(H10*D14/100)',
    longTermCare: 'INT(L14*D15/100)',
    pension: 'INT(H10*D16/100)',
    occSafety: `MIN(INT((${safetyBase})*D17/100),INT(INT((F10+H10)*D17/100)*1.2))`,
    envPreserve: 'INT(L10*D18/100)',
    retirement: 'INT(H10*D19/100)',
    asbestos: `INT(${labour}*D20/100)`,
    wageClaim: `INT(${labour}*D21/100)`,
    subcontractGuar: 'INT(L10*D22/100)',
    equipGuar: 'INT(L10*D23/100)',
    otherExp: 'INT((F10+H10+L11)*D24/100)',
    safetyPlan: safetyLink,
  };
  // The retirement note depends on the contract price in L35, so it is a formula and appears or
  // goes when a price is edited in the spreadsheet.
  const notes: Partial<Record<Overhead, Partial<CostLine>>> = {
    occSafety: { extraNote: target > 0 ? '비교후 작은값 적용' : undefined },
    retirement: {
      extraNote: retirementNoteOf(result),
      extraNoteFormula: `IF(L35>=${RETIREMENT_FROM},"${RETIREMENT_NOTE}","")`,
    },
  };
  // A fixed line loses its formula, so a recalculation can't replace the amount that was set for
  // it. The `key` only picks the formula and the notes and isn't part of the line.
  return overheadsOf(result).map(({ key, ...line }) => ({
    ...line,
    formula: line.isFixed ? undefined : formulas[key],
    ...notes[key],
  }));
}

/**
 * Builds rows 1 to 37 at fixed positions, because the formulas name each other's rows and the
 * cover reads L35 and L37. Amounts come from `result` and the formulas repeat the same
 * calculation, so a change to one needs the same change in the other.
 */
export function statementSheet(
  result: BoqCostResult,
  rowsOfType: RowsOfType,
  { title, date, firm }: { title: string; date: string; firm: string },
): SheetContent {
  const { rates, directMat, directLab, directExp, directTotal } = result;
  const merges = ['A1:M1', 'B2:I2', 'K2:M2', 'B3:E3', 'K3:M3', 'A7:A8', 'B7:B8', 'C7:C8', 'D7:D8'];
  merges.push('M7:M8', 'E7:F7', 'G7:H7', 'I7:J7', 'K7:L7');
  // Adds up the summary rows of one section type: rows 12 and 15 give `공종별집계표!L12+공종별집계표!L15`.
  // Without such rows the empty string becomes undefined, and the amount is written as a plain
  // value instead of an empty formula.
  const linkTo = (type: SectionType) =>
    rowsOfType(type)
      .map((r) => `공종별집계표!L${r}`)
      .join('+') || undefined;
  // Adds its ranges to `merges` while the rows are being built, so `merges` is complete only once
  // `rows` is.
  const line = (r: number, content: CostLine) => makeCostLine(r, content, merges);
  const total = (r: number, label: string, f: string, amount: number) =>
    row(r, 19, [text(1, label, 23), formula(12, f, amount, 24)], 22);
  const percentLine = (r: number, name: string, rate: number, basis: string, f: string, amount: number) =>
    line(r, { name, unit: '%', rate, basis, formula: f, amount });
  const linkedLine = (r: number, name: string, type: SectionType, amount: number) =>
    line(r, { name, unit: '식', rate: 1, basis: '공종별집계표 연동', formula: linkTo(type), amount });
  // In the order of columns F, H and J, which rows 9 and 10 rely on when they turn an index into
  // column 6, 8 or 10.
  const direct = [directMat, directLab, directExp] as const;

  // From row 27 the amounts build on each other. With 소계① at 1,000,000, direct materials of
  // 400,000, 6% administration and 15% profit, L28 is 60,000 and L29 is 99,000. Without waste or
  // by-products L32 is 1,159,000, and 10% VAT adds 115,900. L34 is then 1,274,900, which L35 cuts
  // to 1,274,000 if thousands are rounded down.
  const rows: XlsxRow[] = [
    row(1, 28, [text(1, '공   사   원   가   계   산   서', 2)], 2),
    {
      r: 2,
      ht: heightFor(18, [title, 85]),
      cells: [
        text(1, '공   사   명  :', 39),
        text(2, title, 44),
        text(10, '작   성   일  :', 39),
        text(11, date, 39),
      ],
    },
    {
      r: 3,
      ht: heightFor(19, [firm, 33]),
      cells: [
        text(1, '총 공 사 비  :', 39),
        textFormula(2, wonInWords('L37'), result.koreanGrand, 40),
        formula(6, 'L37', result.grandTotal, 40),
        text(10, '작   성   자  :', 39),
        text(11, firm, 44),
      ],
    },
    { r: 4, ht: 17, cells: [text(5, '순 공 사 비', 39), formula(6, 'L35', result.contractPrice, 41)] },
    { r: 5, ht: 17, cells: [text(5, '관급자재비', 39), formula(6, 'L36', result.govMatAmt, 41)] },
    { r: 6, ht: 6, cells: [] },
    headRow(7, 19, { ...COST_HEADS, 1: '품    명', 13: '비고' }),
    amountHeads(8, 18, ['재료비', '노무비', '경  비', '계']),
    row(
      9,
      19,
      [
        text(1, '1-1 건축공사', 12),
        text(2, '', 12),
        text(3, '식', 13),
        value(4, 1, 13),
        ...['F', 'H', 'J'].map((column, index) =>
          formula(6 + 2 * index, `공종별집계표!${column}6`, direct[index], 15),
        ),
        value(11, 0, 15),
        formula(12, 'F9+H9+J9', directTotal, 15),
        text(13, '', 13),
      ],
      15,
    ),
    row(
      10,
      20,
      [
        text(1, '소   계', 23),
        text(2, '', 22),
        text(3, '', 23),
        text(4, '', 23),
        value(7, 0, 24),
        value(9, 0, 24),
        ...['F9', 'H9', 'J9'].map((f, index) => formula(6 + 2 * index, f, direct[index], 24)),
        formula(12, 'F10+H10+J10', directTotal, 24),
        text(13, '', 23),
      ],
      24,
    ),
    ...overheadLines(result, linkTo('safety')).map((each, index) => line(FIRST_OVERHEAD + index, each)),
    total(26, '소   계', 'SUM(L11:L25)', result.overheadSubtotal),
    total(27, '소계①', 'L10+L26', result.sub1),
    percentLine(
      28,
      '일반관리비',
      num(rates.generalAdmin),
      '[소계①]*요율',
      'INT(L27*D28/100)',
      result.generalAdmin,
    ),
    percentLine(
      29,
      '이   윤',
      num(rates.profit),
      '[소계①+일반관리비-직접재료비]*요율',
      'INT((L27+L28-F10)*D29/100)',
      result.profit,
    ),
    linkedLine(30, '건설폐기물처리', 'waste', result.wasteAmt),
    linkedLine(31, '작업부산물', 'byproduct', result.byproductAmt),
    total(32, '[ 계 - 3 ]', 'SUM(L27:L31)', result.sub3),
    line(33, {
      name: '부가가치세',
      unit: '%',
      rate: effectiveVat(rates),
      basis: vatBasisOf(effectiveVat(rates)),
      basisFormula: '"[계-3]*"&D33&"%"',
      formula: 'INT(L32*D33/100)',
      amount: result.vat,
    }),
    total(34, '[ 합   계 ]', 'L32+L33', result.contractRaw),
    row(
      35,
      19,
      [
        text(10, rates.roundDownThousand ? '천원아래절사' : '순공사비확정', 13),
        text(11, '≒', 13),
        formula(12, rates.roundDownThousand ? 'ROUNDDOWN(L34,-3)' : 'L34', result.contractPrice, 24),
      ],
      12,
    ),
    row(
      36,
      20,
      [
        text(1, '관급자재비', 26),
        text(2, '관급자관급(건축)', 26),
        text(3, '식', 26),
        value(4, 1, 26),
        formula(12, linkTo('gov_mat'), result.govMatAmt, 27),
      ],
      25,
    ),
    row(37, 23, [text(1, '[ 총 공 사 비 ]', 37), formula(12, 'L35+L36', result.grandTotal, 38)], 37),
  ];
  return { rows, merges };
}

/**
 * Repeats the statement's totals by linking to the sheet 원가계산서, so a new name for that sheet or a
 * moved total row has to be carried over here. The row with government-supplied materials appears
 * only when their amount is above zero.
 */
export function coverSheet(
  result: BoqCostResult,
  project: BoqProject,
  { title, date, firm }: { title: string; date: string; firm: string },
): SheetContent {
  const single = (r: number, ht: number, column: number, content: string, format: number): XlsxRow => ({
    r,
    ht,
    cells: [text(column, content, format)],
  });
  /** What the user has typed takes as many lines as it needs. Its letters are larger than those of the widths. */
  const typed = (r: number, ht: number, column: number, content: string, width: number): XlsxRow => {
    // Column 2 gets the 12-point format and other columns the 10-point one. The sizes repeat the
    // fonts of formats 4 and 6 in the style sheet and must change with them.
    const [format, size] = column === 2 ? [4, 12] : [6, 10];
    // Widths are counted in 9-point letters, so a width of 120 holds only 90 letters of 12 points.
    // The height found for those lines is then scaled up by 12/9, and `ht` remains the least
    // height.
    const lines = heightFor(0, [content, (width * 9) / size]);
    return single(r, Math.max(ht, (lines * size) / 9), column, content, format);
  };
  const rows = [
    single(2, 22, 1, yearAndMonth(date), 6),
    single(5, 48, 1, [...(project.docType || '착공내역서')].join('   '), 3),
    typed(10, 26, 2, `공 사 명 :  ${title}`, 120),
    {
      r: 14,
      ht: 30,
      cells: [
        textFormula(
          2,
          `"공사금액 :  "&${wonInWords('원가계산서!L35')}`,
          `공사금액 :  ${result.koreanContract}`,
          42,
        ),
        formula(9, '원가계산서!L35', result.contractPrice, 5),
      ],
    },
    ...(result.govMatAmt > 0
      ? [
          {
            r: 16,
            ht: 24,
            cells: [
              textFormula(
                2,
                `"총공사비(관급포함) :  "&${wonInWords('원가계산서!L37')}`,
                `총공사비(관급포함) :  ${result.koreanGrand}`,
                6,
              ),
              formula(9, '원가계산서!L37', result.grandTotal, 41),
            ],
          },
        ]
      : []),
    typed(21, 22, 7, `주   소 :  ${project.address ?? ''}`, 60),
    typed(22, 22, 7, `상   호 :  ${firm}`, 60),
    typed(23, 22, 7, `대표자 :  ${project.ceoName ?? ''}   (인)`, 60),
    typed(24, 22, 7, `전   화 :  ${project.tel ?? ''}`, 60),
    typed(27, 28, 2, `${project.client || '발주처'}   귀하`, 72),
  ];
  // The ranges of row 16 are listed even when that row isn't written.
  const merges = ['A2:C2', 'A5:L7', 'B10:K10', 'B14:H14', 'I14:K14', 'B16:H16', 'I16:K16'];
  merges.push('G21:K21', 'G22:K22', 'G23:K23', 'G24:K24', 'B27:G27');
  return { rows, merges };
}
