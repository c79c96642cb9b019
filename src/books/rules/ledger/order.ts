/*
 * Compares two statements of a ledger for sorting, from the date down to the id, so that ties end
 * in a fixed order.
 */
import type { StatementDetails } from '../types';

const compareText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

/** The order in which a ledger lists its rows. */
export function comparePsmStatementChrono(a: StatementDetails, b: StatementDetails): number {
  if (a.date !== b.date) return a.date < b.date ? -1 : 1;
  // An opening balance heads its day. Row numbers count only if both are non-zero; otherwise the
  // creation time decides.
  return (
    Number(b.voucherType === 'opening_balance') - Number(a.voucherType === 'opening_balance') ||
    (a.sourceRow && b.sourceRow && a.sourceRow - b.sourceRow) ||
    a.createdAt - b.createdAt ||
    compareText(a.id, b.id)
  );
}
