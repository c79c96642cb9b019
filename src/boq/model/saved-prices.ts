/** A saved bill keeps the prices that it was submitted with, whatever its materials cost by now. */
import { computeMasterPrices, pricesFor } from './engine';
import type { BoqItem, BoqMasterDb, BoqProject } from './types';

const rowsOf = ({ sections }: BoqProject): BoqItem[] => sections.flatMap(({ items }) => items);

export const rowsAtSavedPrices = (project: BoqProject) =>
  rowsOf(project).filter(({ hasSavedPrices }) => hasSavedPrices);

/** Lets the rows follow their materials and analyses again. */
export function takePresentPrices(project: BoqProject): void {
  for (const item of rowsAtSavedPrices(project)) {
    item.manualOverride = false;
    delete item.hasSavedPrices;
  }
}

/** For a bill that is opened again: holds the rows whose price has changed since it was saved. */
export function holdSavedPrices(db: BoqMasterDb, project: BoqProject): void {
  const prices = computeMasterPrices(db);
  takePresentPrices(project);
  for (const item of rowsOf(project)) {
    const present = pricesFor(item, prices);
    if (!present || item.manualOverride) continue;
    const isSame = (['matUnit', 'labUnit', 'expUnit'] as const).every((part) => present[part] === item[part]);
    if (!isSame) Object.assign(item, { manualOverride: true, hasSavedPrices: true });
  }
}

/** The same bill at today's prices. */
export const atPresentPrices = (project: BoqProject): BoqProject => ({
  ...project,
  sections: project.sections.map((section) => ({
    ...section,
    items: section.items.map((item) => (item.hasSavedPrices ? { ...item, manualOverride: false } : item)),
  })),
});
