/** The documents that a statement mail can bring. */

import type { LedgerSide } from '../../books/rules/types';

const LABELS = {
  combined_ledger_statement: '거래원장·거래명세표',
  consolidated_statement: '거래명세표',
  ledger_detail: '기간별 거래원장',
  payment_request: '대금청구서',
};
export type DocType = keyof typeof LABELS;
export const DEFAULT_DOC_TYPE: DocType = 'combined_ledger_statement';

/** A supplier isn't asked to pay, but told what it will be paid. */
export const docLabelOf = (kind: DocType, side: LedgerSide = 'sales') =>
  kind === 'payment_request' && side === 'purchase'
    ? '지급예정서'
    : (LABELS[kind] ?? LABELS.consolidated_statement);
