/** Sums over listed rows. Money that a voucher paid counts once, on the voucher's row. */

import { sumOf } from '../../books/rules/amounts';
import { isPaymentOnRow } from '../../books/rules/ledger/dated-payments';
import { closingsIn, receivedIn } from '../../books/rules/ledger/details';
import { filterStatements } from '../../books/rules/ledger/filters';
import type { Ledger } from '../../books/rules/ledger/ledgers';
import type { Closing, EnrichedStatement } from '../../books/rules/types';
import { groupBy } from '../../core/values/groups';

export const isOpeningBalance = (row: EnrichedStatement) => row.voucherType === 'opening_balance';

export interface RowSums {
  total: number;
  supply: number;
  vat: number;
  paid: number;
  /** What was closed without money. */
  closings: readonly Closing[];
}

export function sumRows(rows: Ledger): RowSums {
  const own = rows.filter((row) => !isOpeningBalance(row));
  return {
    total: sumOf(own, (row) => row.totalAmount),
    supply: sumOf(own, (row) => row.supplyAmount),
    vat: sumOf(own, (row) => row.vatAmount),
    paid: receivedIn(rows),
    closings: closingsIn(own),
  };
}

export const countUnissued = (rows: Ledger) =>
  filterStatements(rows, { tax: 'unissued' }).filter((row) => row.totalAmount > 0).length;

/** "YYYY-MM"; empty for an opening balance and for a row without a date. */
export const monthOf = (row: EnrichedStatement) =>
  row.date.length >= 7 && !isOpeningBalance(row) ? row.date.slice(0, 7) : '';

/** Of the rows that can be ticked. */
export const entryIds = (rows: Ledger) => rows.flatMap((row) => (isPaymentOnRow(row) ? [] : row.id));

export interface PsmMonthGroup extends RowSums {
  ym: string;
  count: number;
  ids: readonly string[];
}

/** Oldest month first, as the rows are. */
export function groupByMonth(rows: Ledger): ReadonlyMap<string, PsmMonthGroup> {
  const months = groupBy(rows, monthOf);
  months.delete('');
  return new Map(
    Array.from(months, ([ym, own]) => [ym, { ym, count: own.length, ids: entryIds(own), ...sumRows(own) }]),
  );
}
