/** What the screen, the prints and the workbook of a bill say alike. */
import { page } from '../page';
import type { BoqCostResult } from './engine';
import type { BoqProject } from './types';

/** Projects that were begun before the firm had filled in its name hold the studio's, and so does the sample. */
const STUDIO_COMPANY = '주식회사 누브라';

/** A calendar that nobody has named yet. */
const UNNAMED = '내 달력';

/** Who offers the work, as every sheet names him. */
export function companyOf({ companyName }: Pick<BoqProject, 'companyName'>): string {
  if (companyName && companyName !== STUDIO_COMPANY) return companyName;
  const calendar = page.state?.workspaceName ?? '';
  return page.getQuoteSupplierConfig?.().companyName || (calendar === UNNAMED ? '' : calendar);
}

/** 2026-03-05 as 2026년 03월. */
export const yearAndMonth = (date: string) => `${date.slice(0, 7).replace('-', '년 ')}월`;

export const vatBasisOf = (rate: number) => `[계-3]*${rate}%`;

export const RETIREMENT_FROM = 100_000_000;
export const RETIREMENT_NOTE = '(1억이상시적용)';
/** Smaller works owe no retirement dues; the note would deny the amount beside it. */
export const retirementNoteOf = ({ contractPrice }: BoqCostResult) =>
  contractPrice >= RETIREMENT_FROM ? RETIREMENT_NOTE : '';
