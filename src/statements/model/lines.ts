/** The lines of the ledger table, from top to bottom. */
import type { CarryOverSummary } from '../../books/rules/ledger/chronology';
import type { EnrichedStatement } from '../../books/rules/types';
import { type Listing, newestRows } from './listing';
import { monthOf, type PsmMonthGroup } from './sums';

export type Line = { id: string } & (
  | { kind: 'document'; row: EnrichedStatement }
  | { kind: 'month'; month: PsmMonthGroup }
  | { kind: 'carry'; carryOver: CarryOverSummary }
  | { kind: 'folded'; count: number }
);

/** The carry-over stands first in both orders. Rows beyond `limit` are folded, the oldest first. */
export function tableLines(
  { rows, months, carryOver }: Listing,
  limit: number,
  isOldestFirst: boolean,
): Line[] {
  const lines: Line[] = [];
  let lastMonth = '';
  for (const row of newestRows(rows, limit, isOldestFirst)) {
    const month = months.get(monthOf(row));
    if (month && month.ym !== lastMonth) {
      lines.push({ id: `month:${month.ym}`, kind: 'month', month });
      lastMonth = month.ym;
    }
    lines.push({ id: row.id, kind: 'document', row });
  }
  if (rows.length > limit)
    lines.splice(isOldestFirst ? 0 : lines.length, 0, {
      id: 'folded',
      kind: 'folded',
      count: rows.length - limit,
    });
  if (carryOver) lines.unshift({ id: 'carry', kind: 'carry', carryOver });
  return lines;
}
