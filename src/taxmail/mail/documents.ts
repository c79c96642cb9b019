/** The documents that a statement mail can bring. */

import type { LedgerSide } from '../../books/rules/types';
import { safeFileName } from '../../core/values/file-names';

export type DocType =
  'combined_ledger_statement' | 'consolidated_statement' | 'ledger_detail' | 'payment_request';

/**
 * A purchase has no payment request: that kind reads 매입명세표 there, just like
 * `consolidated_statement`, in line with `isPaymentRequest`, which holds for sales alone.
 */
const LABELS: Record<LedgerSide, Record<DocType, string>> = {
  sales: {
    combined_ledger_statement: '거래원장·거래명세표',
    consolidated_statement: '거래명세표',
    ledger_detail: '기간별 거래원장',
    payment_request: '대금청구서',
  },
  purchase: {
    combined_ledger_statement: '매입원장·매입명세표',
    consolidated_statement: '매입명세표',
    ledger_detail: '기간별 매입원장',
    payment_request: '매입명세표',
  },
};
export const DEFAULT_DOC_TYPE: DocType = 'combined_ledger_statement';

/**
 * The fallback is for a kind that the type doesn't know at run time: it gets the plain statement's
 * name instead of "undefined" in a mail or file name.
 */
export const docLabelOf = (kind: DocType, side: LedgerSide) =>
  LABELS[side][kind] ?? LABELS[side].consolidated_statement;

/** In words that nobody takes for the other side's. */
export const tellPaper = (kind: DocType, side: LedgerSide) =>
  `우리가 ${side === 'sales' ? '판' : '산'} 내역의 ${docLabelOf(kind, side)}`;

/** It goes only to whoever owes something. */
export const isPaymentRequest = (kind: DocType, side: LedgerSide) =>
  kind === 'payment_request' && side === 'sales';

/**
 * For a sales `ledger_detail` of "2024년 3월" the name starts with 기간별 거래원장_ and ends in
 * _2024년3월.pdf: only the period loses its spaces here.
 */
export const statementFileName = (kind: DocType, side: LedgerSide, party: string, periodLabel: string) =>
  `${docLabelOf(kind, side)}_${safeFileName(party)}_${periodLabel.replace(/\s/g, '')}.pdf`;
