/** The documents that a statement mail can bring. */

import type { LedgerSide } from '../../books/rules/types';
import { kindOnSide } from '../../reports/documents/report';

const LABELS = {
  combined_ledger_statement: '거래원장·거래명세표',
  consolidated_statement: '거래명세표',
  ledger_detail: '기간별 거래원장',
  payment_request: '대금청구서',
};
export type DocType = keyof typeof LABELS;
export const DEFAULT_DOC_TYPE: DocType = 'combined_ledger_statement';

export const docLabelOf = (kind: DocType, side: LedgerSide) =>
  LABELS[kindOnSide(kind, side === 'sales') as DocType] ?? LABELS.consolidated_statement;
