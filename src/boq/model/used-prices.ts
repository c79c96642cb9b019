import type { BoqItem, BoqMasterDb, BoqProject } from './types';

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
