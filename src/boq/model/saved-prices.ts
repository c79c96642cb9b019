/**
 * A saved bill keeps the prices that it was submitted with, and the analyses that they came from, whatever its
 * materials cost by now.
 */
import { computeMasterPrices, PARTS, pricesFor } from './engine';
import { clone } from './projects';
import type { BoqItem, BoqMasterDb, BoqMaterial, BoqProject, UnitPrices } from './types';

export const rowsOf = ({ sections }: Pick<BoqProject, 'sections'>): BoqItem[] =>
  sections.flatMap(({ items }) => items ?? []);

/**
 * The materials and analyses that the rows' prices come from, those inside other analyses included. The rest of the
 * firm's prices, some of them learned from other clients' bills, are nothing for this client.
 */
export function usedPrices(db: BoqMasterDb, items: readonly BoqItem[]): BoqMasterDb {
  const unitCosts = new Map(db.unitCosts.map((unitCost) => [unitCost.id, unitCost]));
  const used = { materials: new Set<string>(), unitCosts: new Set<string>() };
  function use({ refMatId, refUcId }: { refMatId: string; refUcId: string }): void {
    used.materials.add(refMatId);
    if (used.unitCosts.has(refUcId)) return;
    used.unitCosts.add(refUcId);
    unitCosts.get(refUcId)?.components?.forEach(use);
  }
  for (const item of items) if (!item.manualOverride) use(item);
  return {
    materials: db.materials.filter(({ id }) => used.materials.has(id)),
    unitCosts: db.unitCosts.filter(({ id }) => used.unitCosts.has(id)),
  };
}

const costsTheSame = (one: UnitPrices, other: UnitPrices) => PARTS.every((part) => one[part] === other[part]);

const pricesOf = (db: BoqMasterDb, project: BoqProject) => usedPrices(project.prices ?? db, rowsOf(project));

/** As it goes into the vault. */
export const withPrices = (db: BoqMasterDb, project: BoqProject): BoqProject => ({
  ...project,
  prices: pricesOf(db, project),
});

/** A row that was added has its analysis and materials beside the bill's: one price for each in one bill. */
export function takePricesFor(db: BoqMasterDb, { prices }: BoqProject, item: BoqItem): void {
  if (!prices) return;
  const { materials, unitCosts } = clone(usedPrices(db, [item]));
  addMissing(prices.materials, materials);
  addMissing(prices.unitCosts, unitCosts);
}

function addMissing<T extends { id: string }>(list: T[], records: readonly T[]): void {
  const known = new Set(list.map(({ id }) => id));
  list.push(...records.filter(({ id }) => !known.has(id)));
}

/** Bills of earlier versions were saved without their analyses: of a price that has changed only the sum is left. */
export const rowsWithPriceOnly = (project: BoqProject) =>
  rowsOf(project).filter(({ hasSavedPrices }) => hasSavedPrices);

export const isAtSavedPrices = (project: BoqProject) =>
  project.prices !== undefined || rowsWithPriceOnly(project).length > 0;

function release(items: readonly BoqItem[]): void {
  for (const item of items) {
    if (!item.hasSavedPrices) continue;
    item.manualOverride = false;
    delete item.hasSavedPrices;
  }
}

/** Lets the rows follow the firm's materials and analyses again. Those of another device become the firm's. */
export function takePresentPrices(db: BoqMasterDb, project: BoqProject): void {
  addMissing(db.materials, project.prices?.materials ?? []);
  addMissing(db.unitCosts, project.prices?.unitCosts ?? []);
  delete project.prices;
  release(rowsOf(project));
}

const withoutMarks = (key: string, value: unknown) => (key === '_dirty' ? undefined : value);
const isSame = (one: BoqMasterDb, other: BoqMasterDb) =>
  JSON.stringify([one.materials, one.unitCosts], withoutMarks) ===
  JSON.stringify([other.materials, other.unitCosts], withoutMarks);

/** For a bill that is opened again: it keeps its own prices where the firm's have changed since it was saved. */
export function holdSavedPrices(db: BoqMasterDb, project: BoqProject): void {
  const present = computeMasterPrices(db);
  const items = rowsOf(project);
  if (project.prices) {
    project.prices = pricesOf(db, project);
    if (!isSame(project.prices, usedPrices(db, items))) return;
    delete project.prices;
  }
  release(items);
  for (const item of items) {
    if (item.manualOverride || !(item.refUcId || item.refMatId)) continue;
    const price = pricesFor(item, present);
    if (!price || !costsTheSame(price, item))
      Object.assign(item, { manualOverride: true, hasSavedPrices: true });
  }
}

/** The same bill at today's prices, to be computed. */
export function atPresentPrices({ prices: _, ...project }: BoqProject): BoqProject {
  const copy = { ...project, sections: clone(project.sections) };
  release(rowsOf(copy));
  return copy;
}

export function countChanged(project: BoqProject, other: BoqProject): number {
  const others = rowsOf(other);
  return rowsOf(project).filter((item, index) => !costsTheSame(item, others[index]!)).length;
}

/** The rows that name a price and nothing that it comes from, although nobody has typed it. */
export function rowsWithoutSource(db: BoqMasterDb, project: BoqProject): BoqItem[] {
  const { materials, unitCosts } = pricesOf(db, project);
  const sources = new Set([...materials, ...unitCosts].map(({ id }) => id));
  return rowsOf(project).filter(
    ({ hasSavedPrices, manualOverride, refUcId, refMatId }) =>
      hasSavedPrices || !(manualOverride || sources.has(refUcId) || sources.has(refMatId)),
  );
}

const QUOTES = ['matPps', 'matTrade', 'matDist', 'matInfo', 'matUnit', 'labUnit', 'expUnit'] as const;

/** The materials in a bill that have a price which came with the studio: nobody has asked for it. */
export function materialsAtSamplePrices(
  db: BoqMasterDb,
  project: BoqProject,
  samples: readonly BoqMaterial[],
): BoqMaterial[] {
  const sampleOf = new Map(samples.map((sample) => [`${sample.name}|${sample.spec}`, sample]));
  return pricesOf(db, project).materials.filter((material) => {
    const sample = sampleOf.get(`${material.name}|${material.spec}`);
    return sample && QUOTES.some((quote) => sample[quote] > 0 && sample[quote] === material[quote]);
  });
}
