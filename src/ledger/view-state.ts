/** What the statement manager shows. Forms, reports and exports take their defaults from it. Never stored. */

import { keepShowing } from '../books/party/rename';
import type { PayFilter, PeriodChoice, TaxFilter } from '../books/rules/ledger/filters';
import type { LedgerSide } from '../books/rules/types';
import { observable, pageValues } from '../core/observable';
import { holds } from '../core/user/desk';
import { today } from '../core/values/dates';

export const NO_TICKS: ReadonlySet<string> = new Set();

export const INITIAL_LEDGER_VIEW = {
  psmActiveLedgerMode: 'purchase' as LedgerSide,
  /** Empty for all parties. */
  psmSelectedVendor: '',
  /** "all", "today", "daily", "period", or "book:" and a book's name. */
  psmTreeNode: 'all',
  /** Set and cleared together with a book node. */
  psmSelectedBook: '',
  /** The ticked rows, in the order in which they were ticked. */
  psmSelectedStatementIds: NO_TICKS,
  /** The row last opened or saved. */
  psmFocusedStatementId: '',
  psmTableSortAsc: true,
  psmViewStyle: 'table' as 'table' | 'cards',
  psmSortMode: 'alpha' as 'alpha' | 'unpaid',
  psmLedgerGroupOpen: false,
  psmPartyGroupOpen: true,
  period: 'all' as PeriodChoice['period'],
  year: 'all',
  month: 'all',
  rangeStart: '',
  rangeEnd: '',
  payFilter: 'all' as PayFilter,
  taxFilter: 'all' as TaxFilter,
  search: '',
};
export type LedgerView = typeof INITIAL_LEDGER_VIEW;

export const ledgerView = observable(INITIAL_LEDGER_VIEW);
holds([ledgerView.keep]);
keepShowing(ledgerView, 'psmSelectedVendor');

for (const key of Object.keys(INITIAL_LEDGER_VIEW) as (keyof LedgerView)[]) {
  if (key.startsWith('psm')) pageValues(ledgerView, { [key]: key });
}

export const isSalesSideShown = () => ledgerView.get().psmActiveLedgerMode === 'sales';

/** Money is booked on the day on which it moves. Only a list of one day says that another one is meant. */
export function bookingDay(): string {
  const { psmTreeNode, rangeStart } = ledgerView.get();
  return (psmTreeNode === 'daily' && rangeStart) || today();
}

/** Turns the manager to a party that was just saved or booked, so that its row is in sight. */
export function showParty(party: string, side: LedgerSide, focusedId?: string): void {
  const view = ledgerView.get();
  const isSameList = view.psmActiveLedgerMode === side && view.psmSelectedVendor === party;
  ledgerView.patch({
    psmActiveLedgerMode: side,
    psmSelectedVendor: party,
    psmFocusedStatementId: focusedId ?? view.psmFocusedStatementId,
    // A batch button must never act on ticked rows that are out of sight.
    ...(!isSameList && { psmSelectedStatementIds: NO_TICKS }),
    ...(view.psmSelectedBook && { psmTreeNode: 'all', psmSelectedBook: '' }),
  });
}
