import type { BoqMasterDb, BoqProject } from '../model/types';

/**
 * The materials and analyses that a bill's prices come from, those inside other analyses included. The rest of the
 * firm's prices, some of them learned from other clients' bills, are nothing for this client.
 */
export function usedPrices(db: BoqMasterDb, { sections }: BoqProject): BoqMasterDb {
  const unitCosts = new Map(db.unitCosts.map((unitCost) => [unitCost.id, unitCost]));
  const used = { materials: new Set<string>(), unitCosts: new Set<string>() };
  function use({ refMatId, refUcId }: { refMatId: string; refUcId: string }): void {
    used.materials.add(refMatId);
    if (used.unitCosts.has(refUcId)) return;
    used.unitCosts.add(refUcId);
    unitCosts.get(refUcId)?.components?.forEach(use);
  }
  for (const { items } of sections) for (const item of items ?? []) if (!item.manualOverride) use(item);
  return {
    materials: db.materials.filter(({ id }) => used.materials.has(id)),
    unitCosts: db.unitCosts.filter(({ id }) => used.unitCosts.has(id)),
  };
}
