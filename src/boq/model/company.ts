import { page } from '../page';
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
