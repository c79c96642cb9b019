/*
 * Builds the base name of a report from a Korean label, the party and the period, joined by
 * underscores. The outlet picks the table of labels, and the kind that was asked for first goes
 * through `kindOnSide`, so the label fits the sales or purchase side that the context is on.
 */
import type { ErpPrintContext } from './context';
import { kindOnSide } from './documents/report';

/** The ways in which a report leaves the program; each has its own words for the kinds. */
export type Outlet = 'modal' | 'pdf' | 'image' | 'month';

const LABELS: Record<Outlet, Record<string, string>> = {
  modal: {
    ledger_detail: '기간별거래보고_자세히',
    ledger_simple: '거래원장_간단히',
    combined_ledger_statement: '거래원장_거래명세표_합본',
    consolidated_statement: '기간합산_거래명세표',
    payment_request: '청구서_PaymentRequest',
    item_summary: '품목별거래집계',
    tax_invoice_summary: '합산세금계산서집계표',
    other: '장부보고서',
  },
  pdf: {
    combined_ledger_statement: '거래원장_거래명세표',
    ledger_detail: '기간별거래보고_상세',
    ledger_simple: '거래처장부_요약',
    consolidated_statement: '합산거래명세표',
    payment_request: '공식대금청구서',
    item_summary: '품목별거래집계',
    tax_invoice_summary: '합산세금계산서명세표',
    other: '거래보고서',
  },
  image: {
    combined_ledger_statement: '거래원장_거래명세표',
    ledger_detail: '기간별거래원장',
    ledger_simple: '거래처장부요약',
    consolidated_statement: '합산거래명세표',
    payment_request: '공식대금청구서',
    other: '거래보고서',
  },
  month: {
    combined_ledger_statement: '거래원장_거래명세표',
    consolidated_statement: '거래명세표',
    payment_request: '대금청구서',
    other: '거래원장',
  },
};

/** Without an extension. */
export function reportFileName(outlet: Outlet, asked: string, context: ErpPrintContext): string {
  const { isSales, resolvedParty, startDate, endDate } = context;
  const kind = kindOnSide(asked, isSales);
  const overview = isSales ? '미수금총괄잔액표' : '미지급금총괄잔액표';
  // No table lists `balance_overview`, since its label depends on the side; under `month` it ends
  // up at `other`. So does a kind that its own table lacks, such as `item_summary` under `image`,
  // which is why each table needs an `other`.
  const label =
    kind === 'balance_overview' && outlet !== 'month'
      ? overview
      : (LABELS[outlet][kind] ?? LABELS[outlet]['other']);
  const party = resolvedParty || (isSales ? '전체매출처' : '전체매입처');
  // For the month outlet 2026-04-01 is cut to `2026-04`, and the end date isn't used.
  return `${label}_${party}_${outlet === 'month' ? startDate.slice(0, 7) : `${startDate}~${endDate}`}`;
}
