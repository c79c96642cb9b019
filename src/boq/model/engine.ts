/**
 * Computes a whole cost statement, sheet by sheet in the order in which each feeds the next. It rounds like
 * the formulas of the exported workbook, so that a recalculation there gives the same won.
 */
import { intFloor, num, numberToKoreanWon, trunc } from './numbers';
import { defaultRates } from './projects';
import type {
  BoqComponent,
  BoqItem,
  BoqMasterDb,
  BoqMaterial,
  BoqProject,
  BoqRates,
  BoqSection,
  BoqUnitCost,
  FixableLine,
  RateKey,
  SectionType,
  UnitPrices,
} from './types';

export interface MasterPrices {
  materials: Map<string, BoqMaterial>;
  unitCosts: Map<string, BoqUnitCost>;
}

/** A row that moves what stands above it, material and labour, into the expenses. */
export const isExpenseTransfer = ({ name, spec }: Pick<BoqComponent, 'name' | 'spec'>) =>
  /경비로\s*적용/.test(name ?? '') || /합계의\s*100%/.test(spec ?? '');

export const PARTS = ['matUnit', 'labUnit', 'expUnit'] as const;
export const NO_PRICES: Readonly<UnitPrices> = { matUnit: 0, labUnit: 0, expUnit: 0 };

export const totalOf = (prices: UnitPrices) =>
  num(prices.matUnit) + num(prices.labUnit) + num(prices.expUnit);

/** The prices of something, without the rest of its record. */
export const pricesIn = (
  { matUnit, labUnit, expUnit }: UnitPrices,
  round: (price: number) => number = num,
): UnitPrices => ({ matUnit: round(matUnit), labUnit: round(labUnit), expUnit: round(expUnit) });

/** What an analysis's components add up to, in the tenths of a won that the analysis sheet shows. */
export function rollUp(components: readonly BoqComponent[]): UnitPrices {
  const sum = { ...NO_PRICES };
  for (const component of components) {
    if (isExpenseTransfer(component)) {
      sum.expUnit += sum.matUnit + sum.labUnit;
      sum.matUnit = sum.labUnit = 0;
      continue;
    }
    for (const part of PARTS) sum[part] += trunc(num(component[part]) * num(component.qty), 1);
  }
  return sum;
}

/** Brings the prices of linked components up to date, and those of the edited analyses. */
export function computeMasterPrices(db: BoqMasterDb): MasterPrices {
  const materials = new Map(db.materials.map((material) => [material.id, material]));
  const unitCosts = new Map(db.unitCosts.map((unitCost) => [unitCost.id, unitCost]));
  // The second pass settles links to an analysis further down the list.
  for (let pass = 0; pass < 2; pass++) {
    for (const unitCost of db.unitCosts) {
      if (!unitCost.components?.length) continue;
      for (const component of unitCost.components) {
        const source = materials.get(component.refMatId) ?? unitCosts.get(component.refUcId);
        if (source) Object.assign(component, pricesIn(source));
      }
      // The others keep the prices of the statement that they came from.
      if (!unitCost._dirty) continue;
      Object.assign(unitCost, pricesIn(rollUp(unitCost.components), trunc));
      unitCost.totalUnit = totalOf(unitCost);
    }
  }
  return { materials, unitCosts };
}

/** In whole won, as the bill has them; nothing for a row that is linked to neither. */
export function pricesFor(
  { refUcId, refMatId }: BoqItem,
  { materials, unitCosts }: MasterPrices,
): UnitPrices | undefined {
  const source = unitCosts.get(refUcId) ?? materials.get(refMatId);
  return source && pricesIn(source, trunc);
}

function priceItem(item: BoqItem, prices: MasterPrices) {
  if (item.manualOverride !== true) Object.assign(item, pricesFor(item, prices));
  const qty = num(item.qty);
  const mAmt = trunc(num(item.matUnit) * qty);
  const lAmt = trunc(num(item.labUnit) * qty);
  const eAmt = trunc(num(item.expUnit) * qty);
  return { mAmt, lAmt, eAmt, tUnit: totalOf(item), tAmt: mAmt + lAmt + eAmt };
}

export type BoqSectionSummary = ReturnType<typeof summarize>;

function summarize(sec: BoqSection, prices: MasterPrices) {
  const summary = {
    sec,
    sMat: 0,
    sLab: 0,
    sExp: 0,
    sTot: 0,
    itemCalcs: [] as ReturnType<typeof priceItem>[],
  };
  for (const item of sec.items ?? []) {
    const calc = priceItem(item, prices);
    summary.itemCalcs.push(calc);
    summary.sMat += calc.mAmt;
    summary.sLab += calc.lAmt;
    summary.sExp += calc.eAmt;
  }
  summary.sTot = summary.sMat + summary.sLab + summary.sExp;
  return summary;
}

const SPECIAL_TYPES: readonly SectionType[] = ['safety', 'gov_mat', 'waste', 'byproduct'];

/** A type that nobody knows is ordinary work. */
export const typeOf = ({ secType }: Pick<BoqSection, 'secType'>): SectionType =>
  SPECIAL_TYPES.includes(secType) ? secType : 'normal';

/** A VAT rate of 0 or none is the usual one. */
export const effectiveVat = (rates: Partial<BoqRates>) => num(rates.vat) || 10;

function contractPriceOf(sub3: number, rates: BoqRates) {
  const vat = intFloor((sub3 * effectiveVat(rates)) / 100);
  const contractRaw = sub3 + vat;
  const contractPrice = rates.roundDownThousand ? intFloor(contractRaw / 1000) * 1000 : contractRaw;
  return { vat, contractRaw, contractPrice };
}

export type BoqCostResult = ReturnType<typeof computeProject>;

export function computeProject(db: BoqMasterDb, project: BoqProject) {
  const present = computeMasterPrices(db);
  const prices = project.prices ? computeMasterPrices(project.prices) : present;
  const sectionSummaries = project.sections.map((section) => summarize(section, prices));

  const pools = { normal: 0, safety: 0, gov_mat: 0, waste: 0, byproduct: 0 };
  let [directMat, directLab, directExp] = [0, 0, 0];
  for (const { sec, sMat, sLab, sExp, sTot } of sectionSummaries) {
    const type = typeOf(sec);
    pools[type] += sTot;
    if (type !== 'normal') continue;
    directMat += sMat;
    directLab += sLab;
    directExp += sExp;
  }
  const directTotal = pools.normal;

  const rates: BoqRates = { ...defaultRates(), ...project.rates };
  // In this order of multiplying and dividing, as the workbook's formulas do.
  const share = (base: number, rate: RateKey) => intFloor((base * num(rates[rate])) / 100);
  const unlessFixed = (line: FixableLine, computed: number) =>
    rates[`${line}Fixed`] ? Math.round(num(rates[`${line}FixedVal`])) : computed;

  const indirectLabor = share(directLab, 'indirectLabor');
  const totalLabor = directLab + indirectLabor;
  const healthIns = unlessFixed('healthIns', share(directLab, 'healthIns'));
  const occSafetyOptA = share(directMat + directLab + num(rates.govMatSafetyTarget), 'occSafety');
  const occSafetyOptB = intFloor(share(directMat + directLab, 'occSafety') * 1.2);
  const overheads = {
    indirectLabor,
    industrialAccident: share(totalLabor, 'industrialAccident'),
    employmentIns: share(totalLabor, 'employmentIns'),
    healthIns,
    longTermCare: unlessFixed('longTermCare', share(healthIns, 'longTermCare')),
    pension: unlessFixed('pension', share(directLab, 'pension')),
    occSafety: unlessFixed('occSafety', Math.min(occSafetyOptA, occSafetyOptB)),
    envPreserve: share(directTotal, 'envPreserve'),
    retirement: unlessFixed('retirement', share(directLab, 'retirement')),
    asbestos: share(totalLabor, 'asbestos'),
    wageClaim: share(totalLabor, 'wageClaim'),
    subcontractGuar: share(directTotal, 'subcontractGuar'),
    equipGuar: share(directTotal, 'equipGuar'),
    otherExp: share(directMat + totalLabor, 'otherExp'),
    safetyPlan: unlessFixed('safetyPlan', pools.safety),
  };
  const overheadSubtotal = Object.values(overheads).reduce((sum, amount) => sum + amount, 0);

  const sub1 = directTotal + overheadSubtotal;
  const generalAdmin = share(sub1, 'generalAdmin');
  const profit = share(sub1 + generalAdmin - directMat, 'profit');
  const sub3 = sub1 + generalAdmin + profit + pools.waste + pools.byproduct;
  const { vat, contractRaw, contractPrice } = contractPriceOf(sub3, rates);
  const grandTotal = contractPrice + pools.gov_mat;

  return {
    sectionSummaries,
    directMat,
    directLab,
    directExp,
    directTotal,
    totalLabor,
    ...overheads,
    occSafetyOptA,
    occSafetyOptB,
    overheadSubtotal,
    sub1,
    generalAdmin,
    profit,
    wasteAmt: pools.waste,
    byproductAmt: pools.byproduct,
    sub3,
    vat,
    contractRaw,
    contractPrice,
    govMatAmt: pools.gov_mat,
    grandTotal,
    koreanContract: numberToKoreanWon(contractPrice),
    koreanGrand: numberToKoreanWon(grandTotal),
    rates,
  };
}

/**
 * The profit rate that brings the contract price to a wanted one, VAT inside; undefined when there is nothing
 * to take a profit on. Where rounding skips the wanted price, the next lower one is met.
 */
export function profitRateFor(target: number, result: BoqCostResult): number | undefined {
  const { sub1, generalAdmin, wasteAmt, byproductAmt, directMat, rates } = result;
  const base = sub1 + generalAdmin - directMat;
  if (base <= 0) return undefined;
  const others = sub1 + generalAdmin + wasteAmt + byproductAmt;
  const priceWith = (profit: number) => contractPriceOf(others + profit, rates).contractPrice;
  let profit = Math.max(0, Math.floor(target / (1 + effectiveVat(rates) / 100)) - others - 2);
  while (priceWith(profit) < target) profit++;
  if (priceWith(profit) > target && profit > 0) profit--;
  // The shortest rate that comes to just this profit.
  for (let scale = 1e5; ; scale *= 10) {
    const rate = Math.ceil(((profit * 100) / base) * scale) / scale;
    if (intFloor((base * rate) / 100) === profit || scale >= 1e12) return rate;
  }
}
