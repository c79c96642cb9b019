/** What one party's rows add to the party list and the book list of a period. */

import { awaitedSince, claimOfLedger, type Share, sumOfShares } from '../../books/rules/claims/claims';
import {
  filterStatements,
  isInWindow,
  type LedgerFilter,
  type PsmDateWindow,
} from '../../books/rules/ledger/filters';
import type { Ledger } from '../../books/rules/ledger/ledgers';
import type { EnrichedStatement } from '../../books/rules/types';
import { sumRows } from './sums';

export type PeriodFilter = Pick<LedgerFilter, 'pay' | 'tax'> & { window: PsmDateWindow };

export interface PsmBookStat {
  name: string;
  count: number;
  total: number;
}

export interface PartyFigures {
  /** The party has a row in the period, or money that is still open from before it. */
  isActive: boolean;
  periodRowCount: number;
  statementCount: number;
  totalAmount: number;
  paidAmount: number;
  /** What is owed today for the time up to the period's end. Negative is credit. */
  rawNetBalance: number;
  unpaidAmount: number;
  /** What is still to come for work of the period's days after today. */
  planned: number;
  prepaidCredit: number;
  unpaidCount: number;
  oldestUnpaidDate: string;
  lastDate: string;
  sampleItem: string;
  bankAccount: string;
  books: readonly PsmBookStat[];
}

/** An opening balance counts only as the party's first row. */
const countStatements = (rows: Ledger) =>
  rows
    .filter((row) => !row.isZeroMemo)
    .filter((row, index) => index === 0 || row.voucherType !== 'opening_balance').length;

export function mergeBookStats(stats: Iterable<PsmBookStat>): PsmBookStat[] {
  const books = new Map<string, PsmBookStat>();
  for (const { name, count, total } of stats) {
    const book = books.get(name) ?? { name, count: 0, total: 0 };
    book.count += count;
    book.total += total;
    books.set(name, book);
  }
  return [...books.values()];
}

const bookEntry = (row: EnrichedStatement): PsmBookStat => ({
  name: row.ledgerBook,
  count: 1,
  total: row.totalAmount || row.paidAmount,
});

const sampleOf = (row: EnrichedStatement) =>
  (row.items[0]?.name || row.projectMemo || row.title).replace(/^\[[^\]]*\]\s*/, '');

/** Only the date window cuts a balance; the pay and tax filters narrow the counts and sums. */
export function partyFigures(ledger: Ledger, filter: PeriodFilter): PartyFigures {
  const { window } = filter;
  const periodRows = filterStatements(ledger, filter);
  const isInside = ({ row }: Share) => isInWindow(row.date, window);
  const isEarlier = ({ row }: Share) => row.date !== '' && row.date < window.startDate;
  const isLater = ({ row }: Share) => window.endDate !== '' && row.date > window.endDate;
  const claim = claimOfLedger(ledger);
  const open = claim.open.filter(isInside).map(({ row }) => row);
  const owed = claim.open.filter((share) => isInside(share) || isEarlier(share));
  // Money counts whenever it came in.
  const credits = claim.credits.filter((share) => isInside(share) || isEarlier(share) || isLater(share));
  const net = sumOfShares(owed) - sumOfShares(credits);
  const { total, paid } = sumRows(periodRows);
  return {
    isActive: periodRows.length > 0 || owed.length > 0 || credits.length > 0,
    planned: sumOfShares(claim.later.filter(isInside)),
    periodRowCount: periodRows.length,
    statementCount: countStatements(periodRows),
    totalAmount: total,
    paidAmount: paid,
    rawNetBalance: net,
    unpaidAmount: Math.max(0, net),
    prepaidCredit: Math.max(0, -net),
    unpaidCount: open.length || Number(net > 0),
    oldestUnpaidDate: awaitedSince(open),
    lastDate: [periodRows.at(-1)?.date ?? '', open.at(-1)?.date ?? ''].sort()[1]!,
    sampleItem: open[0] ? sampleOf(open[0]) : '',
    bankAccount: periodRows.find((row) => row.bankAccount)?.bankAccount ?? '',
    books: mergeBookStats(periodRows.filter((row) => !row.isZeroMemo).map(bookEntry)),
  };
}
