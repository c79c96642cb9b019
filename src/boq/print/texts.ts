import type { BoqCostResult } from '../model/engine';
import { num } from '../model/numbers';

/** 2026-03-05 as 2026년 03월. */
export const yearAndMonth = (date: string) => `${date.slice(0, 7).replace('-', '년 ')}월`;

/** What the safety line is a share of. Most bills count no government-supplied materials for it. */
export const safetyBasisOf = ({ rates }: BoqCostResult) =>
  num(rates.govMatSafetyTarget) > 0
    ? '[직.재+직.노+관.재]*요율 (비교후 작은값)'
    : '[직접재료비+직접노무비]*요율';

export const vatBasisOf = (rate: number) => `[계-3]*${rate}%`;

export const RETIREMENT_FROM = 100_000_000;
export const RETIREMENT_NOTE = '(1억이상시적용)';
/** Smaller works owe no retirement dues; the note would deny the amount beside it. */
export const retirementNoteOf = ({ contractPrice }: BoqCostResult) =>
  contractPrice >= RETIREMENT_FROM ? RETIREMENT_NOTE : '';
