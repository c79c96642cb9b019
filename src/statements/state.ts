/** What only the statement manager's own screen needs. What other features read too is in `ledgerView`. */
import { observable } from '../ui';

export const MANAGER_ID = 'purchase-statement-manager-modal';
export const UNPAID_MODAL_ID = 'psm-unpaid-vendors-modal';

export const partyQuery = observable('');

/** Once the user has asked for all rows, they stay unfolded until the page is reloaded. */
export const expandAllRows = observable(false);

/** The years on offer. One that a step or a period needs is added at the end. */
export const offeredYears = observable<readonly string[]>(['2026', '2025', '2024', '2023']);

export const QUICK_DOC_TYPES = [
  { value: 'combined_ledger_statement', label: '📑 원장+명세표 합본' },
  { value: 'consolidated_statement', label: '🧾 거래명세표' },
  { value: 'ledger_detail', label: '📄 거래원장' },
  { value: 'payment_request', label: '💳 대금청구서' },
] as const;

/** The kind of document that is shared as a PDF or copied as an image. */
export const quickDocType = observable<string>(QUICK_DOC_TYPES[0].value);
