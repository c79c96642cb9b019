/** The statements that can be invoiced or mailed, month by month. A month is a `YYYY-MM` text. */

import type { StatementDetails } from '../books/rules/types';
import { isMonth, monthOf, today } from '../core/values/dates';
import { ledgerView } from '../ledger/view-state';

/** Not a memo line, a payment or an opening balance, nor work that is planned for a later day. */
export const isBillable = (row: StatementDetails) =>
  row.date <= today() &&
  !row.isZeroMemo &&
  !row.isSettlementHistory &&
  row.voucherType !== 'opening_balance' &&
  row.totalAmount > 0;

/** Its proof exists, so that an invoice would tax it twice. */
export const isInvoiced = ({ taxStatus }: StatementDetails) =>
  ['issued', 'card', 'cash_receipt'].includes(taxStatus);

export interface MonthSum {
  ym: string;
  count: number;
  total: number;
}

/** Newest first. */
export function listMonths(rows: readonly StatementDetails[]): MonthSum[] {
  const months = new Map<string, MonthSum>();
  for (const row of rows) {
    const ym = monthOf(row.date);
    if (!isBillable(row) || !isMonth(ym)) continue;
    const month = months.get(ym) ?? { ym, count: 0, total: 0 };
    month.count++;
    month.total += row.totalAmount;
    months.set(ym, month);
  }
  return [...months.values()].sort((a, b) => b.ym.localeCompare(a.ym));
}

/** The month that the statement manager is filtered to, if it is one of these. */
export function managerMonthIn(months: readonly MonthSum[]): string | undefined {
  const { year, month } = ledgerView.get();
  return months.find(({ ym }) => ym === `${year}-${month}`)?.ym;
}
