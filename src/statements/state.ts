/** What only the statement manager's own screen needs. What other features read too is in `ledgerView`. */
import { holds } from '../core/user/desk';
import { observable } from '../ui';

export const MANAGER_ID = 'purchase-statement-manager-modal';
export const UNPAID_MODAL_ID = 'psm-unpaid-vendors-modal';

export const partyQuery = observable('');
holds([partyQuery.keep]);

/** Once the user has asked for all rows, they stay unfolded until the page is reloaded. */
export const expandAllRows = observable(false);

const FIRST_YEAR = 2023;

/** Years outside of the usual ones that a step or a period has needed. */
export const addedYears = observable<readonly string[]>([]);

/** From this year back, then the added ones. */
export function offeredYears(): string[] {
  const thisYear = new Date().getFullYear();
  const usual = Array.from({ length: thisYear - FIRST_YEAR + 1 }, (_, ago) => `${thisYear - ago}`);
  return [...new Set([...usual, ...addedYears.get()])];
}

export const QUICK_DOC_TYPES = [
  { value: 'combined_ledger_statement', label: '📑 원장+명세표 합본' },
  { value: 'consolidated_statement', label: '🧾 거래명세표' },
  { value: 'ledger_detail', label: '📄 거래원장' },
  { value: 'payment_request', label: '💳 대금청구서' },
] as const;

/** The kind of document that is shared as a PDF or copied as an image. */
export const quickDocType = observable<string>(QUICK_DOC_TYPES[0].value);
