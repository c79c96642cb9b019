/** Everything that the statement manager shows for its current view. */

import { sumOf } from '../../books/rules/amounts';
import type { CarryOverSummary } from '../../books/rules/ledger/chronology';
import { filterStatements, isInWindow, type PsmDateWindow } from '../../books/rules/ledger/filters';
import { buildAllEnrichedPsmStatements, type Ledger } from '../../books/rules/ledger/ledgers';
import { taxedOf } from '../../books/rules/tax-periods';
import type { EnrichedStatement } from '../../books/rules/types';
import { today } from '../../core/values/dates';
import { computePsmCarryOver, getFilteredPsmStatements, getPsmDateWindow } from '../../ledger/view-rows';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import { ensureVendorEntry, getSideOverview, type PsmPartyEntry, type SideOverview } from './parties';
import type { PeriodFilter } from './party-figures';
import { countUnissued, groupByMonth, monthOf, type PsmMonthGroup, type RowSums, sumRows } from './sums';

type Open = Pick<Listing, 'balance' | 'planned'>;

export interface Listing {
  isSales: boolean;
  overview: SideOverview;
  window: PsmDateWindow;
  party?: PsmPartyEntry;
  book: string;
  /** Oldest first. */
  rows: Ledger;
  sums: RowSums;
  unissuedCount: number;
  months: ReadonlyMap<string, PsmMonthGroup>;
  /** Only for a period with a first day. */
  carryOver?: CarryOverSummary;
  /** The selection's balance, or all parties' while nothing is open or planned for it. Negative is credit. */
  balance: number;
  /** What is listed for later days, and in no balance. */
  planned: number;
  /** In a list of all parties: what some have paid ahead. The carry-over is less by it, and the balance isn't. */
  credit: number;
  /** What is taxed of the whole period, where returns and corrected invoices make that another sum. */
  taxed?: Pick<RowSums, 'supply' | 'vat'>;
  /** What is open of the selected party or book, or of the rows that a search found, such as those of one site. */
  selected?: Open;
}

function periodFilter(): PeriodFilter {
  const { payFilter, taxFilter } = ledgerView.get();
  return { window: getPsmDateWindow(), pay: payFilter, tax: taxFilter };
}

export const getOverview = () => getSideOverview(isSalesSideShown(), periodFilter());

function openOf(rows: Ledger): Open {
  const day = today();
  const sumIf = (isPlanned: boolean) =>
    sumOf(rows, ({ date, unpaidAmount }) => (date > day === isPlanned ? unpaidAmount : 0));
  return { balance: sumIf(false), planned: sumIf(true) };
}

function openOfBook(book: string, isSales: boolean, window: PsmDateWindow): Open {
  const filter = { book, window: { ...window, monthOnly: '' } };
  return openOf(filterStatements(buildAllEnrichedPsmStatements(isSales), filter));
}

export function getListing(): Listing {
  const { psmSelectedVendor, psmSelectedBook: book, search, payFilter, taxFilter } = ledgerView.get();
  const isSales = isSalesSideShown();
  const filter = periodFilter();
  const { window } = filter;
  const overview = getSideOverview(isSales, filter);
  const party = psmSelectedVendor ? ensureVendorEntry(psmSelectedVendor, isSales, filter) : undefined;
  const rows = getFilteredPsmStatements();
  const sums = sumRows(rows);
  const taxed = taxedOf(rows, isSales, (day) => isInWindow(day, window));
  const ofBook = book ? openOfBook(book, isSales, window) : undefined;
  const selected = party ? { balance: party.rawNetBalance, planned: party.planned } : ofBook;
  const isNarrowed = party || book || search.trim() || payFilter !== 'all' || taxFilter !== 'all';
  return {
    ...{ isSales, overview, window, party, book, rows },
    sums,
    taxed: isNarrowed || taxed.vat === sums.vat ? undefined : taxed,
    unissuedCount: countUnissued(rows),
    months: groupByMonth(rows),
    carryOver: window.startDate ? computePsmCarryOver(window.startDate, isSales) : undefined,
    ...(selected?.balance || selected?.planned
      ? selected
      : { balance: overview.totalUnpaid, planned: overview.planned }),
    credit: isNarrowed ? 0 : overview.totalCredit,
    selected: search.trim() ? openOf(rows) : selected,
  };
}

/** The newest `limit` rows of a list in ledger order, in the order in which they are shown. */
export function newestRows(rows: Ledger, limit: number, isOldestFirst: boolean): Ledger {
  const newest = rows.slice(Math.max(0, rows.length - limit));
  return isOldestFirst ? newest : newest.reverse();
}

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
