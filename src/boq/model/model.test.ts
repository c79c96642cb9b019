/*
 * Checks the bill's arithmetic and the keeping of its records with small made-up projects. The
 * first tests call the rounding, the cost statement and the search directly, on data built by the
 * helpers below, and expect amounts that can be recomputed by hand. The later ones go through
 * loading and saving, where the page's record functions and localStorage are replaced by maps in
 * memory. Those maps, the full-storage switch and the list of messages are shared, so they are set
 * anew before every test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from '../page';
import { computeProject, profitRateFor } from './engine';
import { intFloor, num, numberToKoreanWon, toChoseong, trunc } from './numbers';
import { createBlankProject, isKept } from './projects';
import { atPresentPrices, holdSavedPrices, rowsWithPriceOnly, takePresentPrices } from './saved-prices';
import { searchCatalog } from './search';
import {
  LS_ACTIVE_KEY,
  LS_MASTER_KEY,
  loadActiveProject,
  loadMasterDb,
  saveActiveProject,
  withProject,
} from './storage';
import type {
  BoqItem,
  BoqMasterDb,
  BoqMaterial,
  BoqProject,
  BoqUnitCost,
  PpsPriceItem,
  SectionType,
} from './types';

const NO_PRICES = { matUnit: 0, labUnit: 0, expUnit: 0 };
/**
 * A row of quantity 1 without links, so an amount equals the unit price that a test gives it. The
 * given fields come last and win over these.
 */
const anItem = (fields: Partial<BoqItem>): BoqItem => ({
  name: '품목',
  spec: '',
  unit: '식',
  qty: 1,
  ...NO_PRICES,
  refUcId: '',
  refMatId: '',
  ...fields,
});
/**
 * Built anew for each call, because computing a statement writes prices into the database that it
 * is given.
 */
const emptyDb = (): BoqMasterDb => ({ materials: [], unitCosts: [] });

/**
 * Puts one section in place of the nine of a blank project and leaves the default rates, on which
 * the expected overheads depend.
 */
function aProject(items: BoqItem[], secType: SectionType = 'normal') {
  const project = createBlankProject();
  project.sections = [{ code: '01', name: '공종', secType, items }];
  return project;
}

const aUnitCost = (fields: Partial<BoqUnitCost>): BoqUnitCost => ({
  id: 'U1',
  code: '',
  name: '벽체',
  spec: '',
  unit: 'M2',
  ...NO_PRICES,
  totalUnit: 0,
  components: [],
  ...fields,
});

// 450,000,000 × 2.3 comes out about 0.0000001 below the whole number, more than a fixed
// 0.000000001 would forgive, so this row needs the tolerance that grows with the value. The
// negative rows tell the two apart: trunc cuts -7.25 towards zero to -7.2, intFloor goes down to
// -8.
test.each([
  [trunc(0.29, 2), 0.29],
  [trunc(-7.25, 1), -7.2],
  [trunc(4_500_000 * 2.3), 10_350_000],
  [trunc(450_000_000 * 2.3), 1_035_000_000],
  [trunc('none'), 0],
  [intFloor(-7.25), -8],
  [intFloor(0.29 * 100), 29],
  [num('1e999'), 0],
])('rounding gives %d for %d', (found, wanted) => {
  expect(found).toBe(wanted);
});

// Groups of four zeros must leave out their 만 or 억, as the rows of 100,010,000 and of a trillion
// show. An amount of -0.4 has no whole won, so it reads as zero and gets no minus sign.
test.each([
  [0, '일금영원정'],
  [-0.4, '일금영원정'],
  [12_345, '일금일만이천삼백사십오원정'],
  [100_010_000, '일금일억일만원정'],
  [1_000_000_000_000, '일금일조원정'],
  [-5000, '일금(-) 오천원정'],
])('%d in words is %s', (amount, words) => {
  expect(numberToKoreanWon(amount)).toBe(words);
});

test('a statement with labour alone, line by line', () => {
  const project = aProject([anItem({ labUnit: 1_000_000 })]);
  // Each line is cut to whole won before the next builds on it. Labour of 1,000,000 and 17.5 %
  // indirect labour make 1,175,000; 1.01 % of that is 11,867.5, entered as 11,867. Care insurance
  // takes 13.14 % of the health insurance, 35,950, not of the labour: 4723. Profit is 15 % of
  // 1,434,847 + 114,787, as there is no material to deduct.
  expect(computeProject(emptyDb(), project)).toMatchObject({
    indirectLabor: 175_000,
    industrialAccident: 41_830,
    employmentIns: 11_867,
    healthIns: 35_950,
    longTermCare: 4723,
    pension: 47_500,
    occSafety: 31_100,
    envPreserve: 3000,
    retirement: 23_000,
    asbestos: 70,
    wageClaim: 1057,
    equipGuar: 1000,
    otherExp: 58_750,
    overheadSubtotal: 434_847,
    sub1: 1_434_847,
    generalAdmin: 114_787,
    profit: 232_445,
    sub3: 1_782_079,
    vat: 178_207,
    contractPrice: 1_960_286,
  });
  // Rates that are missing here come from the defaults. A VAT of 0 counts as 10, a rate that is no
  // number as 0, and the fixed 10,000.5 is rounded to 10,001, from which care insurance then
  // follows: 13.14 % is 1314.
  project.rates = {
    roundDownThousand: true,
    vat: 0,
    pension: 'none' as never,
    healthInsFixed: true,
    healthInsFixedVal: 10_000.5,
  };
  const other = computeProject(emptyDb(), project);
  expect(other).toMatchObject({ pension: 0, healthIns: 10_001, longTermCare: 1314 });
  expect([other.vat, other.contractPrice]).toEqual([
    Math.floor(other.sub3 / 10),
    Math.floor(other.contractRaw / 1000) * 1000,
  ]);
});

test('each section type enters the statement at its own place', () => {
  const types = ['normal', 'safety', 'gov_mat', 'waste', 'byproduct', 'unknown'] as SectionType[];
  const project = aProject([]);
  // Every section gets its own power of ten, so a sum shows which sections went into it: 100,001
  // is the ordinary one plus the unknown type, which counts as ordinary.
  project.sections = types.map((secType, n) => ({
    code: '',
    name: secType,
    secType,
    items: [anItem({ matUnit: 10 ** n, qty: secType === 'byproduct' ? -1 : 1 })],
  }));
  const result = computeProject(emptyDb(), project);
  expect(result).toMatchObject({
    directTotal: 100_001,
    safetyPlan: 10,
    govMatAmt: 100,
    wasteAmt: 1000,
    byproductAmt: -10_000,
    grandTotal: result.contractPrice + 100,
  });
});

test('prices follow links: the analysis before the material, an edited analysis its components', () => {
  const component = { name: '', spec: '', unit: '', qty: 1, ...NO_PRICES, refMatId: '', refUcId: '' };
  // The outer analysis stands before the inner one that it uses, so it gets its price only in the
  // second pass. Inner: 0.333 × 1000.7 is cut to 333.2, the labour of 50 joins it, the transfer
  // row moves 383.2 into the expenses, and the 7 after it stays material. In whole won that is 7
  // and 383, and the outer one doubles both.
  const db: BoqMasterDb = {
    materials: [{ id: 'M1', name: '석고', matUnit: 1000.7, labUnit: 0, expUnit: 0 } as never],
    unitCosts: [
      aUnitCost({ id: 'outer', _dirty: true, components: [{ ...component, qty: 2, refUcId: 'inner' }] }),
      aUnitCost({
        id: 'inner',
        _dirty: true,
        components: [
          { ...component, qty: 0.333, refMatId: 'M1' },
          { ...component, labUnit: 50 },
          { ...component, name: '경비로  적용' },
          { ...component, matUnit: 7 },
        ],
      }),
      aUnitCost({ id: 'learned', matUnit: 900, components: [{ ...component, matUnit: 5 }] }),
    ],
  };
  // The second row falls back on its material, since its analysis is gone: 1000.7 is cut to 1000
  // before it is multiplied by 3. The third keeps its typed price, 3703.68 cut to 3703. The fourth
  // takes 900 and not its component's 5, because an unedited analysis isn't added up again.
  const project = aProject([
    anItem({ refUcId: 'inner', refMatId: 'M1' }),
    anItem({ refUcId: 'gone', refMatId: 'M1', qty: 3 }),
    anItem({ refUcId: 'inner', manualOverride: true, matUnit: 1234.56, qty: 3 }),
    anItem({ refUcId: 'learned' }),
    anItem({ refUcId: 'outer' }),
  ]);
  const [summary] = computeProject(db, project).sectionSummaries;
  expect(summary!.itemCalcs.map(({ mAmt, eAmt }) => [mAmt, eAmt])).toEqual([
    [7, 383],
    [3000, 0],
    [3703, 0],
    [900, 0],
    [14, 766],
  ]);
});

test('a wanted contract price is met, or the next lower one that there is', () => {
  const project = aProject([anItem({ matUnit: 31_234_567, labUnit: 45_678_901 })]);
  const target = 130_000_000;
  // Writes the found rate into the project and computes again, so the rate itself is tested with
  // all its rounding. The rate left by the call before doesn't matter, as the search starts from
  // the sums before profit.
  const priceFor = (wanted: number) => {
    project.rates.profit = profitRateFor(wanted, computeProject(emptyDb(), project))!;
    return computeProject(emptyDb(), project).contractPrice;
  };
  // Steps of 1000 lower the remainder by 11 by one each time, so twenty prices pass through every
  // remainder. The one that can't be met is 130,010,000, which gives 130,009,999.
  const wanted = Array.from({ length: 20 }, (_, n) => target + n * 1000);
  // With 10 % VAT in whole won, no price leaves 10 when it is divided by 11.
  expect(wanted.map(priceFor)).toEqual(wanted.map((price) => (price % 11 === 10 ? price - 1 : price)));
  project.rates.roundDownThousand = true;
  expect(wanted.map(priceFor)).toEqual(wanted);
  // Prices now come in whole thousands, so 130,000,999 can't be met and the next lower one is.
  expect(priceFor(target + 999)).toBe(target);
  // The costs alone exceed 1000, and the rate stops at 0 instead of going negative.
  expect(profitRateFor(1000, computeProject(emptyDb(), project))).toBe(0);
  expect(profitRateFor(target, computeProject(emptyDb(), aProject([])))).toBeUndefined();
});

test('the search ranks names before texts before initial consonants', () => {
  const named = (name: string, fields = {}) => ({
    id: name,
    code: '',
    name,
    spec: '',
    unit: '',
    ...NO_PRICES,
    ...fields,
  });
  const db = {
    unitCosts: [named('벽 석고보드'), named('수국'), named('미장')],
    materials: [named('석고보드', { matUnit: 5 }), named('타일', { code: 'DW석고' }), named('이사가구')],
  } as never;
  const cached = [named('석고')] as unknown as PpsPriceItem[];
  const names = (query: string, limit?: number) =>
    searchCatalog(query, db, cached, limit).map(({ name, score }) => `${name} ${score}`);
  // 수국 and 이사가구 are found by initials: 석고 is ㅅㄱ, as is 수국, and ㅇㅅㄱㄱ contains it. 타일 has the word
  // in its code alone, and 미장, ㅁㅈ, stays out.
  expect(names('석고')).toEqual([
    '석고보드 120',
    '석고 118',
    '벽 석고보드 95',
    '수국 90',
    '타일 90',
    '이사가구 65',
  ]);
  expect(names('보드 석고')).toEqual(['벽 석고보드 80', '석고보드 75']);
  expect(names('', 4)).toEqual(['벽 석고보드 15', '수국 15', '미장 15', '석고보드 10']);
  expect(searchCatalog('dw', db, cached)).toMatchObject([{ name: '타일', source: '단가대비표' }]);
  expect(toChoseong('석고보드 9.5T')).toBe('ㅅㄱㅂㄷ 9.5t');
});

let stored: Map<string, unknown>;
let isFull: boolean;
const toasts: string[] = [];

beforeEach(() => {
  stored = new Map();
  isFull = false;
  toasts.length = 0;
  page.showToast = (message) => void toasts.push(message);
  page.readWorkRecord = async (_workspace, name) => stored.get(name);
  page.saveWorkRecord = async (_workspace, name, value) => {
    // Thrown before anything is stored, so a failed save leaves the earlier record as it was.
    if (isFull) throw new Error('공간이 부족합니다.');
    stored.set(name, value);
  };
  const local = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => local.get(key) ?? null,
    setItem: (key: string, text: string) => local.set(key, text),
  });
});
afterEach(() => vi.unstubAllGlobals());

test('damaged records are laid aside, not written over', async () => {
  // One record has the wrong shape, the other is JSON without its closing brace. Loading must give
  // blank ones, yet both originals must still be found among the stored values, under whatever
  // name.
  const prices = { materials: ['price'], unitCosts: null };
  stored.set(LS_MASTER_KEY, prices);
  stored.set(LS_ACTIVE_KEY, '{"title":"학교 공사"');
  expect(await loadMasterDb()).toMatchObject({ materials: [], unitCosts: [] });
  expect(await loadActiveProject()).toMatchObject({ title: '', sections: { length: 9 } });
  expect([...stored.values()]).toEqual(expect.arrayContaining([prices, '{"title":"학교 공사"']));
});

test('edits that can’t be saved are told once until saving works again', async () => {
  const project = createBlankProject('시청');
  isFull = true;
  await saveActiveProject(project);
  await saveActiveProject(project);
  expect(toasts).toHaveLength(1);
  isFull = false;
  // A save that works ends the silence, so the next failure is told again.
  await saveActiveProject(project);
  isFull = true;
  await saveActiveProject(project);
  expect(toasts).toHaveLength(2);
});

test('the vault keeps a project in its place, and forty of them', () => {
  // Ids from the clock could be equal for projects made within one millisecond, and they would
  // then replace one another.
  const projects = Array.from({ length: 41 }, (_, n) => ({
    ...createBlankProject(`공사 ${n}`),
    id: `p${n}`,
  }));
  let vault: BoqProject[] = [];
  for (const project of projects) vault = withProject(vault, project, undefined);
  vault = withProject(vault, { ...projects[20]!, title: '고친 공사' }, undefined);
  // The newest comes first, so number 20 stands at index 20 and stays there when it is saved
  // again; number 0 has dropped out.
  expect([vault.length, vault[0]!.title, vault[20]!.title]).toEqual([40, '공사 40', '고친 공사']);
});

test('the sample that an earlier version opened by itself gives way once', async () => {
  const sample = { ...createBlankProject('샘플'), id: 'zodaz_proj_sample' };
  stored.set(LS_ACTIVE_KEY, sample);
  localStorage.setItem(LS_ACTIVE_KEY, '');
  expect((await loadActiveProject()).title).toBe('');
  stored.set(LS_ACTIVE_KEY, sample);
  const kept = await loadActiveProject();
  expect(kept.title).toBe('샘플');
  // Under its old id it would replace the sample that was saved before it.
  expect(kept.id).not.toBe('zodaz_proj_sample');
});

test('a bill that was saved without its analyses keeps its prices until it is given the present ones', () => {
  const material = { id: 'M1', name: '합판', matUnit: 1000, labUnit: 0, expUnit: 0 } as BoqMaterial;
  const master: BoqMasterDb = { materials: [material], unitCosts: [] };
  const row = { name: '합판', spec: '', unit: '매', qty: 10, matUnit: 1000, labUnit: 0, expUnit: 0 };
  const bill = createBlankProject('학교');
  bill.sections[0]!.items.push(
    { ...row, refMatId: 'M1', refUcId: '' },
    { ...row, refMatId: 'M1', refUcId: '', matUnit: 700, manualOverride: true },
  );
  const submitted = computeProject(master, bill).grandTotal;
  material.matUnit = 2000;
  // Must come before the next computation, which would otherwise write the new 2000 into the
  // linked row and lose the submitted price.
  holdSavedPrices(master, bill);
  expect(computeProject(master, bill).grandTotal).toBe(submitted);
  // The row with the typed price isn't counted, since present prices wouldn't change it.
  expect(rowsWithPriceOnly(bill)).toHaveLength(1);
  const offered = computeProject(master, atPresentPrices(bill)).grandTotal;
  expect(offered).toBeGreaterThan(submitted);
  takePresentPrices(master, bill);
  expect(computeProject(master, bill).grandTotal).toBe(offered);
  // The price that was typed in stays.
  expect(bill.sections[0]!.items[1]!.matUnit).toBe(700);
});

test('a bill may go when the vault has it as it is, or when it has no rows', () => {
  const bill = { ...createBlankProject('학교'), id: 'a' };
  expect(isKept(bill, [])).toBe(true);
  bill.sections[0]!.items.push(anItem({ name: '비계' }));
  expect(isKept(bill, [])).toBe(false);
  const vault = withProject([], bill, undefined);
  expect(isKept(bill, vault)).toBe(true);
  // The vault has to hold a copy of its own; if it shared this row, the edit would change both and
  // go unnoticed.
  bill.sections[0]!.items[0]!.qty = 2;
  expect(isKept(bill, vault)).toBe(false);
});
