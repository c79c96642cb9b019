/** The overheads of a cost statement, in its order: the paper, the workbook and what is read back from that have the same. */
import type { BoqCostResult } from './engine';
import { num } from './numbers';
import type { FixableLine, RateKey } from './types';

export type Overhead = Exclude<RateKey, 'generalAdmin' | 'profit' | 'vat'> | 'safetyPlan';

const OF_LABOUR = '[직접노무비]*요율';
const OF_ALL_LABOUR = '[노무비]*요율';
const OF_WORK = '[직.재+직.노+경비]*요율';

const OVERHEADS: Record<Overhead, [name: string, basis: string, canBeFixed?: true]> = {
  indirectLabor: ['간접노무비', OF_LABOUR],
  industrialAccident: ['산재보험료', '[직.노+간.노]*요율'],
  employmentIns: ['고용보험료', '[직.노+간.노]*요율'],
  healthIns: ['건강보험료', OF_LABOUR, true],
  longTermCare: ['노인장기요양보험료', '[건강보험료]*요율', true],
  pension: ['연금보험료', OF_LABOUR, true],
  occSafety: ['산업안전보건관리비', '[직접재료비+직접노무비]*요율', true],
  envPreserve: ['환경보전비', OF_WORK],
  retirement: ['퇴직공제부금비', OF_LABOUR, true],
  asbestos: ['석면분담금', OF_ALL_LABOUR],
  wageClaim: ['임금채권부담금', OF_ALL_LABOUR],
  subcontractGuar: ['하도급대금지급보증수수료', OF_WORK],
  equipGuar: ['건설기계대여대금지급보증수수료', OF_WORK],
  otherExp: ['기타경비', '[직접재료비+노무비]*요율'],
  safetyPlan: ['안전관리비', '안전관리계획서', true],
};
export const OVERHEAD_KEYS = Object.keys(OVERHEADS) as Overhead[];
/** Their first row in the workbook's cost statement. */
export const FIRST_OVERHEAD = 11;

export const isFixable = (key: RateKey | Overhead): key is FixableLine =>
  Boolean(key in OVERHEADS && OVERHEADS[key as Overhead][2]);

/** Most bills count no government-supplied materials for the safety line. */
const basisOf = (key: Overhead, { rates }: BoqCostResult) =>
  key === 'occSafety' && num(rates.govMatSafetyTarget) > 0
    ? '[직.재+직.노+관.재]*요율 (비교후 작은값)'
    : OVERHEADS[key][1];

export const overheadsOf = (result: BoqCostResult) =>
  OVERHEAD_KEYS.map((key) => ({
    key,
    name: OVERHEADS[key][0],
    unit: key === 'safetyPlan' ? ('식' as const) : ('%' as const),
    rate: key === 'safetyPlan' ? 1 : num(result.rates[key]),
    basis: basisOf(key, result),
    amount: result[key],
    isFixed: isFixable(key) && result.rates[`${key}Fixed`],
    isYellow: ['occSafety', 'envPreserve', 'safetyPlan'].includes(key),
  }));
