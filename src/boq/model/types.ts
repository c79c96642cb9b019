/** The studio's records as they are stored. Money is won; unit prices and quantities may have decimals. */

export interface UnitPrices {
  matUnit: number;
  labUnit: number;
  expUnit: number;
}

/** What has a price: for one unit of it. */
export interface Priced extends UnitPrices {
  name: string;
  spec: string;
  unit: string;
}

/** A row of the unit-price comparison table: a material, a labour trade or an expense. */
export interface BoqMaterial extends Priced {
  id: string;
  code: string;
  /** Quoted prices, shown beside the applied one: nothing is computed from them. */
  matPps: number;
  matTrade: number;
  matDist: number;
  matInfo: number;
  matSurvey: number;
  expPps?: number;
  expTrade?: number;
  note: string;
  kind: string;
}

export interface BoqComponent extends Priced {
  qty: number;
  /** The material, or else the analysis, that the prices follow. */
  refMatId: string;
  refUcId: string;
}

/** A unit-cost analysis: what one unit of a work item costs. */
export interface BoqUnitCost extends Priced {
  id: string;
  code: string;
  totalUnit: number;
  components: BoqComponent[];
  /** Its components were edited: from then on its prices are their sum. */
  _dirty?: boolean;
}

export interface BoqMasterDb {
  materials: BoqMaterial[];
  unitCosts: BoqUnitCost[];
  /** Names of the workbooks that it learned from. */
  sources?: string[];
}

export interface BoqItem extends Priced {
  qty: number;
  refUcId: string;
  refMatId: string;
  /** Keeps its own prices although it is linked. */
  manualOverride?: boolean;
  /** From a saved bill that has no analyses: what it is linked to costs something else by now. */
  hasSavedPrices?: boolean;
}

export type SectionType = 'normal' | 'safety' | 'gov_mat' | 'waste' | 'byproduct';

export interface BoqSection {
  code: string;
  name: string;
  secType: SectionType;
  items: BoqItem[];
}

/** The lines whose computed amount a fixed one can replace. */
export type FixableLine =
  'healthIns' | 'longTermCare' | 'pension' | 'occSafety' | 'retirement' | 'safetyPlan';

export type RateKey =
  | Exclude<FixableLine, 'safetyPlan'>
  | 'indirectLabor'
  | 'industrialAccident'
  | 'employmentIns'
  | 'envPreserve'
  | 'asbestos'
  | 'wageClaim'
  | 'subcontractGuar'
  | 'equipGuar'
  | 'otherExp'
  | 'generalAdmin'
  | 'profit'
  | 'vat';

export type BoqRates = Record<RateKey, number> &
  Record<`${FixableLine}Fixed`, boolean> &
  Record<`${FixableLine}FixedVal`, number> & {
    roundDownThousand: boolean;
    /** Government-supplied materials that count for the safety line. No screen sets it. */
    govMatSafetyTarget?: number;
  };

export interface BoqProject {
  id: string;
  title: string;
  client: string;
  docType: string;
  date: string;
  companyName: string;
  address: string;
  ceoName: string;
  tel: string;
  sections: BoqSection[];
  rates: Partial<BoqRates>;
  /** What its rows are linked to, as it was when the bill was saved. Without it they follow the firm's prices. */
  prices?: BoqMasterDb;
  savedAt?: string;
  computedSummary?: Record<'directTotal' | 'contractPrice' | 'grandTotal', number>;
}

/** A row of the public procurement price service. */
export interface PpsPriceItem extends Priced {
  code: string;
  prce: number;
  date: string;
  divNm: string;
  region: string;
}
