/** The statements that can be invoiced or mailed, month by month. A month is a `YYYY-MM` text. */

import type { Ledger } from '../books/rules/ledger/ledgers';
import type { StatementDetails } from '../books/rules/types';
import { perInputs } from '../core/data/event-views';
import { isMonth, monthOf, today } from '../core/values/dates';
import { methodIn } from '../korean/money/payment-methods';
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

/** The sales that a card has paid: its slip is their proof, unless they were invoiced before. */
export function paidByCard(ledger: Ledger): ReadonlySet<string> {
  const byCard = ledger.filter(
    ({ paymentMethod, paidAmount }) => paidAmount > 0 && methodIn(paymentMethod) === '카드',
  );
  return new Set(
    byCard.flatMap((row) => (row.isSettlementHistory ? row._paidStatements.map(({ id }) => id) : row.id)),
  );
}

export interface MonthSum {
  ym: string;
  count: number;
  total: number;
}

function sumUp(rows: readonly StatementDetails[], lessReturns = false): MonthSum[] {
  const months = new Map<string, MonthSum>();
  let month: MonthSum | undefined;
  for (const row of rows) {
    const isReturned = lessReturns && row.totalAmount < 0 && row.date <= today();
    if (!isBillable(row) && !isReturned) continue;
    // In ledger order a month's rows follow one another.
    if (!month || !row.date.startsWith(month.ym)) {
      const ym = monthOf(row.date);
      if (!isMonth(ym)) continue;
      month = months.get(ym) ?? { ym, count: 0, total: 0 };
      months.set(ym, month);
    }
    if (!isReturned) month.count++;
    month.total += row.totalAmount;
  }
  return [...months.values()].sort((a, b) => b.ym.localeCompare(a.ym));
}

const lastMonths = perInputs<string, readonly MonthSum[]>();

/** Newest first. A window asks for them when it opens and again when it is drawn. */
export const listMonths = (rows: readonly StatementDetails[]): readonly MonthSum[] =>
  lastMonths('', [rows, today()], () => sumUp(rows));

/** The same less what came back in each month, as the statements of that month say. */
export const listTurnover = (rows: readonly StatementDetails[]): readonly MonthSum[] =>
  lastMonths('turnover', [rows, today()], () => sumUp(rows, true));

/** The month that the statement manager is filtered to, if it is one of these. */
export function managerMonthIn(months: readonly MonthSum[]): string | undefined {
  const { year, month } = ledgerView.get();
  return months.find(({ ym }) => ym === `${year}-${month}`)?.ym;
}
