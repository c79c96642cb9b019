import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from '../page';
import { computeProject, profitRateFor } from './engine';
import { intFloor, num, numberToKoreanWon, toChoseong, trunc } from './numbers';
import { createBlankProject, defaultRates } from './projects';
import { searchCatalog } from './search';
import {
  LS_ACTIVE_KEY,
  LS_MASTER_KEY,
  loadActiveProject,
  loadMasterDb,
  loadSavedProjects,
  saveActiveProject,
  saveProjectToVault,
} from './storage';
import type { BoqItem, BoqMasterDb, BoqUnitCost, PpsPriceItem, SectionType } from './types';

const NO_PRICES = { matUnit: 0, labUnit: 0, expUnit: 0 };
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
const emptyDb = (): BoqMasterDb => ({ materials: [], unitCosts: [] });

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

test('the profit rate for a wanted contract price meets it within a few won', () => {
  const project = aProject([anItem({ matUnit: 31_234_567, labUnit: 45_678_901 })]);
  const target = 130_000_000;
  project.rates.profit = profitRateFor(target, computeProject(emptyDb(), project))!;
  const { contractPrice } = computeProject(emptyDb(), project);
  expect(target - contractPrice).toBeGreaterThanOrEqual(0);
  expect(target - contractPrice).toBeLessThan(1000);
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

let stored: Map<string, string>;
let room: number;
const toasts: string[] = [];

beforeEach(() => {
  stored = new Map();
  room = Number.POSITIVE_INFINITY;
  toasts.length = 0;
  page.showToast = (message) => void toasts.push(message);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    removeItem: (key: string) => stored.delete(key),
    setItem(key: string, text: string) {
      const others = [...stored].reduce((sum, [name, each]) => sum + (name === key ? 0 : each.length), 0);
      if (others + text.length > room) throw new Error('full');
      stored.set(key, text);
    },
  });
});
afterEach(() => vi.unstubAllGlobals());

test('damaged records are laid aside, not written over, even where there is no room for both', () => {
  const prices = JSON.stringify({ materials: Array(50).fill('price'), unitCosts: null });
  stored.set(LS_MASTER_KEY, prices);
  stored.set(LS_ACTIVE_KEY, '{"title":"학교 공사"');
  room = prices.length + 100;
  expect(loadMasterDb()).toMatchObject({ materials: [], unitCosts: [] });
  room = Number.POSITIVE_INFINITY;
  expect(loadActiveProject()).toMatchObject({ title: '', sections: { length: 9 } });
  expect([...stored.values()]).toEqual(expect.arrayContaining([prices, '{"title":"학교 공사"']));
});

test('a full device says so once until saving works again, and refuses the vault', () => {
  const project = createBlankProject('시청');
  room = 10;
  expect([saveActiveProject(project), saveActiveProject(project)]).toEqual([false, false]);
  expect(toasts).toHaveLength(1);
  expect(saveProjectToVault(project, undefined)).toBe(false);
  room = Number.POSITIVE_INFINITY;
  saveActiveProject(project);
  room = 10;
  saveActiveProject(project);
  expect(toasts).toHaveLength(2);
});

test('the vault keeps a project in its place, and forty of them', () => {
  const projects = Array.from({ length: 41 }, (_, n) => ({
    ...createBlankProject(`공사 ${n}`),
    id: `p${n}`,
  }));
  for (const project of projects) saveProjectToVault(project, undefined);
  saveProjectToVault({ ...projects[20]!, title: '고친 공사' }, undefined);
  const saved = loadSavedProjects();
  expect([saved.length, saved[0]!.title, saved[20]!.title]).toEqual([40, '공사 40', '고친 공사']);
});

test('the sample that an earlier version opened by itself gives way once', () => {
  const sample = JSON.stringify({ ...createBlankProject('샘플'), id: 'zodaz_proj_sample' });
  stored.set(LS_ACTIVE_KEY, sample);
  expect(loadActiveProject().title).toBe('');
  stored.set(LS_ACTIVE_KEY, sample);
  expect(loadActiveProject().title).toBe('샘플');
  expect(loadActiveProject().rates).toEqual(defaultRates());
});
