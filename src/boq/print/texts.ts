import type { BoqCostResult } from '../model/engine';

/** 2026-03-05 as 2026년 03월. */
export const yearAndMonth = (date: string) => `${date.slice(0, 7).replace('-', '년 ')}월`;

export const vatBasisOf = (rate: number) => `[계-3]*${rate}%`;

export const RETIREMENT_FROM = 100_000_000;
export const RETIREMENT_NOTE = '(1억이상시적용)';
/** Smaller works owe no retirement dues; the note would deny the amount beside it. */
export const retirementNoteOf = ({ contractPrice }: BoqCostResult) =>
  contractPrice >= RETIREMENT_FROM ? RETIREMENT_NOTE : '';
