/** The ledger as the statement manager has narrowed it. The rules themselves take their filters as arguments. */

import { type CarryOverSummary, carryOver } from '../books/rules/ledger/chronology';
import { dateWindow, filterStatements, type PsmDateWindow } from '../books/rules/ledger/filters';
import { getDatedLedger, getDatedRows, type Ledger } from '../books/rules/ledger/ledgers';
import type { EnrichedStatement } from '../books/rules/types';
import { command } from '../core/command';
import { state } from '../core/state';
import { isSalesSideShown, ledgerView } from './view-state';

const rowsOf = (party: string | undefined, isSales: boolean): Ledger =>
  party ? getDatedLedger(party, isSales) : getDatedRows(isSales);

export const getPsmDateWindow = command('getPsmDateWindow', (): PsmDateWindow => {
  const view = ledgerView.get();
  return dateWindow({ ...view, treeNode: view.psmTreeNode }, state);
});

/** The listed rows in ledger order. `ignoreVendorOrBook` also ignores the search text. */
export const getFilteredPsmStatements = command(
  'getFilteredPsmStatements',
  (ignoreVendorOrBook: boolean = false, prebuiltAll?: Ledger): EnrichedStatement[] => {
    const view = ledgerView.get();
    const selection = ignoreVendorOrBook
      ? undefined
      : { vendor: view.psmSelectedVendor, book: view.psmSelectedBook, search: view.search };
    return filterStatements(prebuiltAll ?? rowsOf(selection?.vendor, isSalesSideShown()), {
      window: getPsmDateWindow(),
      pay: view.payFilter,
      tax: view.taxFilter,
      ...selection,
    });
  },
);

/** A party or book that is given, even as an empty text, replaces the manager's selection. */
export const computePsmCarryOver = command(
  'computePsmCarryOver',
  (
    startDate: string,
    isSales: boolean,
    scope?: { vendor?: string; book?: string },
    prebuiltAll?: Ledger,
  ): CarryOverSummary => {
    const view = ledgerView.get();
    const { vendor = view.psmSelectedVendor, book = view.psmSelectedBook } = scope ?? {};
    return carryOver(filterStatements(prebuiltAll ?? rowsOf(vendor, isSales), { vendor, book }), startDate);
  },
);
