/*
 * Exports projects to a workbook, reads the file back and lets a spreadsheet library recalculate
 * its formulas, to prove that they give the same figures as the engine. The figures written into
 * the file are the expectation: they are collected first, then deleted, recalculated and compared.
 * One test does this for random projects, others for the sample project with changed, saved or
 * replaced prices. The remaining ones check which prices a client gets to see and how an amount is
 * put into words.
 */
import { type CellObject, read, utils, type WorkBook } from '@e965/xlsx';
import { expect, test } from 'vitest';
import calculate from 'xlsx-calc';
import { computeProject } from '../model/engine';
import { numberToKoreanWon } from '../model/numbers';
import { clone, createBlankProject } from '../model/projects';
import { atPresentPrices, holdSavedPrices, takePresentPrices, withPrices } from '../model/saved-prices';
import type {
  BoqComponent,
  BoqItem,
  BoqMasterDb,
  BoqProject,
  FixableLine,
  SectionType,
} from '../model/types';
import { buildSeed } from '../seed';
import { wonInWords } from './won-words';
import { buildSheets, writeWorkbook } from './workbook';

/** Spreadsheets take 15 digits of a number before they cut it: 0.29 × 100 is 29 to them. */
const digits15 = (value: number) => Number(value.toPrecision(15));
/**
 * Cuts towards zero. Negative places work as well: with -3 the scale is 0.001, so 1,274,900
 * becomes 1274.9, then 1274, then 1,274,000.
 */
const truncate = (value: number, places = 0) => {
  const scale = 10 ** places;
  return Math.trunc(digits15(value * scale)) / scale;
};
// Replaces the library's own functions for every test below, with just as much behaviour as the
// workbook's formulas need.
calculate.import_functions(
  {
    // Rounds down, not towards zero: -2.5 gives -3, where `truncate` gives -2.
    INT: (value: number) => Math.floor(digits15(value)),
    TRUNC: truncate,
    ROUNDDOWN: truncate,
    // The library adds from the last cell up; what a transfer row takes off then leaves a remainder.
    MID: (text: string, start: number, length: number) => String(text).slice(start - 1, start - 1 + length),
    // Covers only formats made of zeros, applied to whole numbers that aren't negative, which is
    // how `wonInWords` uses it: 12345 is padded on the left to sixteen digits.
    TEXT: (value: number, format: string) => String(value).padStart(format.length, '0'),
    // A range arrives as rows of cells, hence the flattening. Blank cells and text count as zero.
    SUM: (range: unknown[]) => range.flat().reduce<number>((sum, cell) => sum + (Number(cell) || 0), 0),
  },
  { override: true },
);

/**
 * Goes through the bytes of the finished file, so the writing of the package is tested along with
 * the formulas.
 */
async function exported(db: BoqMasterDb, project: BoqProject) {
  const result = computeProject(db, project);
  const blob = writeWorkbook(buildSheets(db, project, result), 'navy_modern');
  const book = read(await blob.arrayBuffer(), { cellFormula: true });
  return { result, book };
}

/**
 * Without the deletion, a formula that the library left alone would keep the studio's figure and
 * seem to agree.
 */
function recalculate(book: WorkBook) {
  for (const { cell } of formulaCells(book)) delete cell.v;
  calculate(book);
}

/** Every formula cell with its address and the value that the studio wrote into it. */
function formulaCells(book: WorkBook) {
  // Keys that begin with an exclamation mark, such as `!ref`, describe the sheet and aren't cells.
  return Object.entries(book.Sheets).flatMap(([sheet, cells]) =>
    Object.entries(cells)
      .filter(([address, cell]) => !address.startsWith('!') && (cell as CellObject).f)
      .map(([address, cell]) => ({
        at: `${sheet}!${address}`,
        cell: cell as CellObject,
        studio: cell.v,
      })),
  );
}

/** Recalculates from nothing; returns the cells that don't come out as the studio had them. */
function differences(book: WorkBook) {
  // Must come before the recalculation, which changes the same cell objects; `studio` keeps the
  // value from before.
  const cells = formulaCells(book);
  recalculate(book);
  // The negated comparison also catches NaN and a cell without a value, for which `> 1e-6` would
  // be false. Text has to match exactly, and a formula stored without a value should give the
  // empty string.
  const wrong = cells.filter(({ cell, studio }) =>
    typeof studio === 'number' ? !(Math.abs((cell.v as number) - studio) < 1e-6) : cell.v !== (studio ?? ''),
  );
  return {
    count: cells.length,
    wrong: wrong.map(({ at, cell, studio }) => ({ at, f: cell.f, v: cell.v, studio })),
  };
}

/** Numbers that come out the same at each run. */
function random(seed: number) {
  let state = seed;
  // A linear congruential generator in 32 bits; `>>> 0` keeps the state unsigned, so the result is
  // at least 0 and below 1.
  const next = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
  // Both ends can occur: `upTo(5)` gives whole numbers from 0 to 5, and `upTo(30, 1)` steps in
  // tenths.
  const upTo = (most: number, decimals = 0) => Math.round(next() * most * 10 ** decimals) / 10 ** decimals;
  const pick = <T>(list: readonly T[]) => list[Math.floor(next() * list.length)]!;
  return { upTo, pick, chance: (share: number) => next() < share };
}

const TYPES: SectionType[] = ['normal', 'safety', 'gov_mat', 'waste', 'byproduct'];
/**
 * The names are also the stems of the rate fields `…Fixed` and `…FixedVal` that `randomProject`
 * fills.
 */
const FIXABLE: FixableLine[] = [
  'healthIns',
  'longTermCare',
  'pension',
  'occSafety',
  'retirement',
  'safetyPlan',
];

/**
 * The order of the draws decides what a seed produces, so one more or one fewer draw anywhere
 * changes the rest of that project and those of the other seeds.
 */
function randomProject(seed: number): [BoqMasterDb, BoqProject] {
  const { upTo, pick, chance } = random(seed);
  const prices = (most: number) => ({
    matUnit: chance(0.7) ? upTo(most, pick([0, 1, 4])) : 0,
    labUnit: chance(0.6) ? upTo(most, pick([0, 2])) : 0,
    expUnit: chance(0.3) ? upTo(most, 1) : 0,
  });
  const { materials } = clone(buildSeed());
  for (const material of materials) Object.assign(material, prices(300_000));
  const db: BoqMasterDb = { materials: materials.slice(0, 40), unitCosts: [] };
  // A component can refer only to an analysis that is already in the list, so the references never
  // form a circle.
  for (let n = 0; n < 25; n++) {
    const component = (): BoqComponent => ({
      name: chance(0.12) ? '경비로 적용' : '구성품',
      spec: '',
      unit: 'EA',
      qty: upTo(12, pick([0, 1, 3])),
      ...prices(90_000),
      refMatId: chance(0.6) ? pick(db.materials).id : '',
      refUcId: chance(0.2) && n > 0 ? pick(db.unitCosts).id : '',
    });
    db.unitCosts.push({
      id: `U${n}`,
      code: '',
      name: `일위대가 ${n}`,
      spec: '',
      unit: 'M2',
      ...prices(200_000),
      totalUnit: 0,
      components: Array.from({ length: upTo(5) }, component),
      // One that came with a past statement keeps that statement's prices.
      _dirty: chance(0.7),
    });
  }
  // The analyses are U0 to U24, but the reference is drawn up to U30, so some items point to an
  // analysis that doesn't exist. One quantity in ten is drawn as zero or less, and the name holds
  // characters that XML must escape.
  const item = (): BoqItem => ({
    name: '품목 <&>',
    spec: '',
    unit: 'M2',
    qty: chance(0.1) ? -upTo(30, 1) : upTo(pick([20, 9000]), pick([0, 1, 2, 3])),
    ...prices(800_000),
    refUcId: chance(0.5) ? `U${upTo(30)}` : '',
    refMatId: chance(0.4) ? pick(db.materials).id : '',
    manualOverride: chance(0.25),
  });
  const project = createBlankProject(`공사 ${seed}`);
  // Both lengths may come out as 0, which covers a bill without sections and sections without
  // items.
  project.sections = Array.from({ length: upTo(9) }, (_, n) => ({
    code: `01${n}`,
    name: `공종 ${n}`,
    secType: pick(TYPES),
    items: Array.from({ length: upTo(8) }, item),
  }));
  for (const line of FIXABLE) {
    project.rates[`${line}Fixed`] = chance(0.25);
    project.rates[`${line}FixedVal`] = upTo(5_000_000, 1);
  }
  project.rates.roundDownThousand = chance(0.5);
  project.rates.profit = upTo(15, 5);
  if (chance(0.3)) project.rates.vat = 0;
  if (chance(0.3)) project.rates.govMatSafetyTarget = upTo(90_000_000);
  return [db, project];
}

test('a recalculation finds the studio’s figure in every formula cell', async () => {
  for (let seed = 1; seed <= 60; seed++) {
    const { book } = await exported(...randomProject(seed));
    const { count, wrong } = differences(book);
    // Keeps the test from passing on a workbook in which hardly any formulas were found.
    expect(count).toBeGreaterThan(30);
    expect(wrong, `project ${seed}`).toEqual([]);
  }
});

test('the sample statement: seven sheets in order, whose cover follows a changed price', async () => {
  const { materials, unitCosts, sampleProject } = clone(buildSeed());
  const { book, result } = await exported({ materials, unitCosts }, sampleProject);
  expect(book.SheetNames).toEqual([
    '표지',
    '원가계산서',
    '공종별집계표',
    '공종별내역서',
    '일위대가목록',
    '일위대가',
    '단가대비표',
  ]);
  expect(differences(book).wrong).toEqual([]);
  expect(book.Sheets['표지']!['I14'].v).toBe(result.contractPrice);

  // Finds the material's row by its code in column A, then sets the price in column J of that row
  // and in the model at once, so both sides start from the same change.
  const flooring = materials.find(({ name }) => name === '강마루')!;
  const prices = book.Sheets['단가대비표']!;
  const cell = Object.keys(prices).find((address) => prices[address].v === flooring.code)!;
  prices[cell.replace('A', 'J')].v = flooring.matUnit = 41_000;
  // Marks the analyses so that the engine works out their prices anew; an unmarked one may keep
  // the prices of an earlier statement.
  for (const unitCost of unitCosts) unitCost._dirty = true;
  recalculate(book);
  const changed = computeProject({ materials, unitCosts }, sampleProject);
  expect(changed.contractPrice).toBeGreaterThan(result.contractPrice);
  expect(book.Sheets['표지']!['I14'].v).toBe(changed.contractPrice);
  expect(book.Sheets['표지']!['B14'].v).toBe(`공사금액 :  ${changed.koreanContract}`);
  expect(utils.sheet_to_csv(book.Sheets['표지']!)).toContain(sampleProject.title);
});

test('a bill that is opened again exports what was saved, whatever has become of the firm’s prices', async () => {
  const sample = clone(buildSeed());
  const { sampleProject: project } = sample;
  project.sections[0]!.items[0]!.name = '다른 이름으로 낸 품목';
  const submitted = await exported(sample, project);
  // The copy shares no objects with the project, so nothing done below can reach the saved state.
  const saved = clone(withPrices(sample, project));
  const sheetsOf = ({ book }: typeof submitted) =>
    Object.entries(book.Sheets).map(([name, sheet]) => [name, utils.sheet_to_formulae(sheet)]);

  // Five states of the firm's prices are tried: unchanged, material prices doubled, analyses
  // renamed, nothing there at all, and analyses without materials.
  const dearer = clone(sample);
  for (const material of dearer.materials) material.matUnit *= 2;
  for (const unitCost of dearer.unitCosts) unitCost._dirty = true;
  const renamed = clone(sample);
  for (const unitCost of renamed.unitCosts) unitCost.name += ' (구)';
  const onOtherDevice: BoqMasterDb = { materials: [], unitCosts: [] };
  const withoutMaterials = { ...clone(sample), materials: [] };
  for (const db of [sample, dearer, renamed, onOtherDevice, withoutMaterials]) {
    // A fresh copy for each state, since taking over present prices at the end of a round must not
    // carry into the next.
    const opened = clone(saved);
    holdSavedPrices(db, opened);
    // The screen's offer of today's price leaves the bill as it is.
    const offered = computeProject(db, atPresentPrices(opened)).contractPrice;
    const again = await exported(db, opened);
    expect(sheetsOf(again)).toEqual(sheetsOf(submitted));
    expect(differences(again.book).wrong).toEqual([]);

    // Only now does the bill move to today's prices. Its contract price must be the one offered
    // before, and the list of analyses must cover the same range as in the submitted workbook.
    takePresentPrices(db, opened);
    const today = await exported(db, opened);
    expect(today.result.contractPrice).toBe(offered);
    expect(differences(today.book).wrong).toEqual([]);
    expect(today.book.Sheets['일위대가목록']!['!ref']).toBe(submitted.book.Sheets['일위대가목록']!['!ref']);
  }
});

test('a bill for one client shows no price that another client’s work has taught', async () => {
  const { materials, unitCosts } = clone(buildSeed());
  const floor = unitCosts.find(({ name }) => name === '강마루 깔기')!;
  const flooring = materials.find(({ name }) => name === '강마루')!;
  // Plants the name of another client's file on a material that the bill does use, so the last
  // check shows that notes stay out of the price sheet.
  flooring.note = '바다시청 청사 보수_2025.xlsx';
  const project = createBlankProject('도서관 공사');
  // The bill's only item refers to one analysis, so the four names expected below are the
  // materials inside it.
  project.sections[0]!.items.push({ ...floor, qty: 3, refUcId: floor.id, refMatId: '' });
  const { book } = await exported({ materials, unitCosts }, project);
  // Starts at the fifth row, below the headings, and takes the second column, which holds the
  // names.
  const names = (sheet: string) =>
    utils.sheet_to_json<string[]>(book.Sheets[sheet]!, { header: 1, range: 4 }).map(([, name]) => name);
  expect(names('일위대가목록')).toEqual(['강마루 깔기']);
  expect(names('단가대비표')).toEqual(['강마루', '바닥재 접착제', '보통인부', '내장공']);
  expect(utils.sheet_to_csv(book.Sheets['단가대비표']!)).not.toContain('바다시청');
});

test('a sum is written out as the studio does it, whatever it becomes', () => {
  // Covers amounts below one, groups of four digits that are all zero, as in 100,000,000, zeros
  // inside a group, and a negative amount.
  const sums = [
    0, 0.4, 7, 10, 12_345, 20_000, 100_000_000, 117_404_315, 1_000_010_000, 90_807_060_504_030, -5000,
  ];
  const sheet = Object.fromEntries(
    sums.flatMap((v, at) => [
      [`A${at + 1}`, { t: 'n', v }],
      [`B${at + 1}`, { t: 's', f: wonInWords(`A${at + 1}`) }],
    ]),
  );
  // A workbook made by hand, with amounts in column A and their wording in column B, is enough for
  // the library. It writes the results into the same cell objects, which the next line reads.
  calculate({ SheetNames: ['a'], Sheets: { a: { ...sheet, '!ref': 'A1:B99' } } });
  expect(sums.map((_, at) => sheet[`B${at + 1}`]!.v)).toEqual(sums.map(numberToKoreanWon));
});
