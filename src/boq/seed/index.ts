/** The prices that a new device starts with. They are samples, and the studio says so. */

import { NO_PRICES, pricesIn, rollUp, totalOf } from '../model/engine';
import { trunc } from '../model/numbers';
import { createBlankProject, newMaterial } from '../model/projects';
import type { BoqComponent, BoqItem, BoqMaterial, BoqProject, BoqUnitCost } from '../model/types';
import { ANALYSES } from './analyses';
import { EXPENSES, MATERIALS, TRADES } from './materials';
import { SAMPLE } from './sample';

/**
 * Turns a table into rows of fields: one record a line, with '|' between the fields. Lines that
 * are blank or have an empty first field are dropped, so the tables may start and end with a line
 * break.
 */
const lines = (table: string) =>
  table
    .trim()
    .split('\n')
    .map((line) => line.trim().split('|'))
    .filter(([first]) => first);

/**
 * Rounds to the nearest ten: 1,234 becomes 1,230 and 1,235 becomes 1,240.
 */
const toTens = (price: number) => Math.round(price / 10) * 10;

/**
 * Numbers the records by the size of the map, in the order of materials, trades and expenses. Keys
 * must be unique across all three tables: a repeated one would replace the earlier record without
 * enlarging the map, and the next record would get the same id.
 */
function buildMaterials() {
  const byKey = new Map<string, BoqMaterial>();
  // The fields given come last and win over the defaults. A trade gives only its wage, so it keeps
  // its key as the name and '인' as the unit.
  const add = (key: string, kind: string, fields: Partial<BoqMaterial>) => {
    const number = byKey.size + 1;
    const id = `M${String(number).padStart(4, '0')}`;
    const own = { id, code: `S-${1000 + number}`, name: key, spec: '', unit: '인', note: '', kind };
    byKey.set(key, newMaterial({ ...own, expPps: 0, expTrade: 0, ...fields }));
  };
  // A price of 10,000 yields quotes of 10,600, 10,000, 10,900 and 10,400, with 10,000 applied.
  for (const [key, name, spec, unit, price] of lines(MATERIALS)) {
    const matUnit = Number(price);
    // The lowest quoted price is the applied one.
    const quotes = {
      matPps: toTens(matUnit * 1.06),
      matTrade: matUnit,
      matDist: toTens(matUnit * 1.09),
      matInfo: toTens(matUnit * 1.04),
    };
    add(key!, '자재', { name, spec, unit, matUnit, ...quotes });
  }
  for (const [key, wage] of lines(TRADES)) add(key!, 'B', { labUnit: Number(wage) });
  for (const [key, name, spec, unit, price] of lines(EXPENSES)) {
    add(key!, 'C', { name, spec, unit, expUnit: Number(price) });
  }
  return byKey;
}

/**
 * The key under which analyses are stored and looked up, so a reference has to repeat name and
 * specification to the letter.
 */
const fullName = ({ name, spec }: { name: string; spec: string }) => `${name}/${spec}`;

const TRANSFER: BoqComponent = {
  name: '경비로 적용',
  spec: '합계의 100%',
  unit: '식',
  qty: 1,
  ...NO_PRICES,
  refMatId: '',
  refUcId: '',
};

/** Splits at the space before the quantity: names have spaces too. */
function splitQuantity(entry: string): [name: string, qty: number] {
  // '석고보드 천장/경량틀 포함, 1겹 96' gives the name up to '1겹' and the quantity 96.
  const at = entry.lastIndexOf(' ');
  return [entry.slice(0, at).trim(), Number(entry.slice(at + 1))];
}

/**
 * A misspelt reference stops the build of the seed with the missing name, where it would otherwise
 * surface later as a row without a price.
 */
function found<T>(record: T | undefined, name: string): T {
  if (!record) throw new Error(`The seed has no "${name}"`);
  return record;
}

/**
 * What an analysis takes, with those that it names taken apart: so each price follows its materials, here and
 * in the workbook, whose formulas reach no further than one analysis.
 */
function componentsOf(
  parts: string,
  materials: ReadonlyMap<string, BoqMaterial>,
  analyses: ReadonlyMap<string, BoqUnitCost>,
): BoqComponent[] {
  // These are copies made for this analysis, so adding to a quantity below leaves the analysis
  // that a component came from as it was.
  const components: BoqComponent[] = [];
  const add = (component: BoqComponent, times = 1) => {
    // Four decimals remove the noise of floating point: 0.1 × 3 is stored as 0.3, not
    // 0.30000000000000004.
    const qty = Math.round(component.qty * times * 1e4) / 1e4;
    // The same material from two sources becomes one row with the quantities added. Transfers have
    // no material id and are never merged.
    const same = components.find(({ refMatId }) => refMatId && refMatId === component.refMatId);
    if (same) same.qty = Math.round((same.qty + qty) * 1e4) / 1e4;
    else components.push({ ...component, qty });
  };
  // A comma inside a specification is followed by more text, one between components by the next of them.
  for (const entry of parts.match(/경비로|@?[^\s,].*? [\d.]+(?=, |$)/g) ?? []) {
    // The transfer is the one entry without a quantity, so it must be caught before splitQuantity
    // looks for one.
    if (entry === '경비로') {
      components.push({ ...TRANSFER });
      continue;
    }
    const [key, qty] = splitQuantity(entry);
    if (key.startsWith('@')) {
      // A quantity of 2 for an analysis that takes 1.05 of a material adds 2.1 of that material.
      for (const component of found(analyses.get(key.slice(1)), key).components) add(component, qty);
      continue;
    }
    const { id, name, spec, unit, matUnit, labUnit, expUnit } = found(materials.get(key), key);
    add({ name, spec, unit, qty, matUnit, labUnit, expUnit, refMatId: id, refUcId: '' });
  }
  return components;
}

/**
 * The map is filled while it is being read: an analysis can name only those that stand above it in
 * the table, and a reference to a later one makes found throw.
 */
function buildAnalyses(materials: ReadonlyMap<string, BoqMaterial>) {
  const byName = new Map<string, BoqUnitCost>();
  for (const [name, spec, unit, parts] of lines(ANALYSES)) {
    const components = componentsOf(parts!, materials, byName);
    const number = byName.size + 1;
    const prices = pricesIn(rollUp(components), trunc);
    const unitCost: BoqUnitCost = {
      id: `U${String(number).padStart(4, '0')}`,
      code: `S-${String(5000 + number)}`,
      name: name!,
      spec: spec!,
      unit: unit!,
      ...prices,
      totalUnit: totalOf(prices),
      components,
    };
    byName.set(fullName(unitCost), unitCost);
  }
  return byName;
}

function buildSample(
  materials: Iterable<BoqMaterial>,
  analyses: ReadonlyMap<string, BoqUnitCost>,
): BoqProject {
  const byName = new Map([...materials].map((material) => [fullName(material), material]));
  const item = (entry: string): BoqItem => {
    const [key, qty] = splitQuantity(entry);
    // Analyses are asked first, so a name that is both an analysis and a material means the
    // analysis. The link then sets one of the two ids and leaves the other empty.
    const unitCost = analyses.get(key);
    const { id, name, spec, unit, matUnit, labUnit, expUnit } = found(unitCost ?? byName.get(key), key);
    const link = unitCost ? { refUcId: id, refMatId: '' } : { refUcId: '', refMatId: id };
    return { name, spec, unit, qty, matUnit, labUnit, expUnit, ...link, manualOverride: false };
  };
  const blank = createBlankProject('햇살어린이집 리모델링 공사', { companyName: '주식회사 누브라' });
  return {
    ...blank,
    id: 'zodaz_proj_sample',
    client: '햇살시청',
    date: '2026-03-02',
    sections: blank.sections.map((section) => ({
      ...section,
      items: lines(SAMPLE[section.code] ?? '').map(([entry]) => item(entry!)),
    })),
  };
}

/**
 * Materials, analyses and project depend on each other in this order. Each call makes new records,
 * so a caller may change what it gets without touching another's.
 */
export function buildSeed() {
  const materials = buildMaterials();
  const analyses = buildAnalyses(materials);
  const sampleProject = buildSample(materials.values(), analyses);
  return {
    meta: {
      sourceFile: '예시 단가 (기본 탑재)',
      projectTitle: sampleProject.title,
      clientName: sampleProject.client,
      companyName: '주식회사 누브라',
      address: '',
    },
    materials: [...materials.values()],
    unitCosts: [...analyses.values()],
    sampleProject,
  };
}

let seed: ReturnType<typeof buildSeed> | undefined;

/** Built at the first use: most starts of the page never need it. */
Object.defineProperty(globalThis, '__ZODAZ_SEED_DB__', {
  configurable: true,
  get: () => {
    // Every read gets the same object. If the build throws, nothing is kept and the next read
    // tries again.
    seed ??= buildSeed();
    return seed;
  },
});
