/** Opening the statement manager, and choosing what it shows. */

import { captureDocument } from '../books/capture';
import type { PayFilter } from '../books/rules/ledger/filters';
import { getPartyLedger } from '../books/rules/ledger/ledgers';
import { command } from '../core/command';
import { emitter } from '../core/emitter';
import { financeCommands } from '../core/user/rights';
import { INITIAL_LEDGER_VIEW, isSalesSideShown, ledgerView, NO_TICKS } from '../ledger/view-state';
import { openErpVoucherModal } from '../ledger/voucher/commands';
import { showModal } from '../ui';
import { getOverview } from './model/listing';
import { byBalance, type PsmPartyEntry, searchParties } from './model/parties';
import { forgetLastLine, LAST_LINE, quickDraft } from './quick-entry/form';
import { newestRequested } from './scrolling';
import { MANAGER_ID, partyQuery } from './state';

export const managerCommand = financeCommands('거래처별 전표 및 외상/미수 정산 센터 열람');

/**
 * Gives an empty patch while no book is selected, so spreading it leaves psmTreeNode as it was.
 * With a book selected it clears the book and puts the node back to 'all', since a party and a
 * book aren't shown together.
 */
const leaveBook = () => (ledgerView.get().psmSelectedBook ? { psmTreeNode: 'all', psmSelectedBook: '' } : {});

export const managerRedrawRequested = emitter();

/** The screen follows the rows and its view by itself; this is for whoever changed something else. */
command(
  'renderPurchaseStatementManager',
  (options: { preserveScroll?: boolean; skipAutoScroll?: boolean } = {}) => {
    managerRedrawRequested.emit();
    // Either option alone is enough to hold back the scroll to the newest row; the redraw goes out
    // regardless.
    if (!options.preserveScroll && !options.skipAutoScroll) newestRequested.emit();
  },
);

/** The side, the view and the orders outlive a visit. */
export const resetPsmSearchAndFilters = command('resetPsmSearchAndFilters', (keepParty: boolean = false) => {
  // Picked by name, because spreading the whole initial view would reset the side and the sort
  // orders too.
  const { period, year, month, rangeStart, rangeEnd, payFilter, taxFilter } = INITIAL_LEDGER_VIEW;
  const filters = { period, year, month, rangeStart, rangeEnd, payFilter, taxFilter };
  // The party list's query lives outside ledgerView, so the patch below can't clear it. Both
  // searches and the ticks go even when keepParty is true.
  partyQuery.set('');
  ledgerView.patch({
    psmSelectedStatementIds: NO_TICKS,
    search: '',
    ...(!keepParty && { psmSelectedVendor: '', psmTreeNode: 'all', psmSelectedBook: '', ...filters }),
  });
});

/** Naming a party keeps the period and the filters; any side but the two keeps the last one. */
export const openPurchaseStatementManagerModal = managerCommand(
  'openPurchaseStatementManagerModal',
  (party: string = '', side: string = '') => {
    // A name of nothing but spaces becomes '', and then counts as no party: the period and the
    // filters are reset too.
    const name = party.trim();
    resetPsmSearchAndFilters(name !== '');
    forgetLastLine();
    ledgerView.patch({
      psmSelectedVendor: name,
      ...leaveBook(),
      ...((side === 'sales' || side === 'purchase') && { psmActiveLedgerMode: side }),
    });
    showModal(MANAGER_ID);
    newestRequested.emit();
  },
);

/**
 * Anything but 'sales' means purchase here, whereas opening the manager with an unknown side keeps
 * the current one. Period and filters stay; keepParty also keeps a selected book.
 */
export const switchPsmLedgerMode = command(
  'switchPsmLedgerMode',
  (side: string = 'purchase', keepParty: boolean = false) =>
    ledgerView.patch({
      psmActiveLedgerMode: side === 'sales' ? 'sales' : 'purchase',
      psmSelectedStatementIds: NO_TICKS,
      ...(!keepParty && { psmSelectedVendor: '', ...leaveBook() }),
    }),
);

/**
 * An empty name selects all parties. Ticks are dropped, so none remains on a row of the party that
 * was left.
 */
export const selectPsmVendor = command('selectPsmVendor', (party: string = '') => {
  const name = party.trim();
  ledgerView.patch({ psmSelectedVendor: name, psmSelectedStatementIds: NO_TICKS, ...leaveBook() });
  // Going back to all parties leaves the party in the draft alone.
  if (name) quickDraft.set({ party: name }, LAST_LINE);
  newestRequested.emit();
});

/** The party list as it is searched and sorted. */
export function visibleParties(parties = getOverview().parties): readonly PsmPartyEntry[] {
  const found = searchParties(parties, partyQuery.get());
  // Sorts a copy: with an empty query searchParties hands back the overview's own array, and
  // sorting that in place would break the name order that later calls and ties in byBalance rely
  // on.
  return ledgerView.get().psmSortMode === 'alpha' ? found : [...found].sort(byBalance);
}

export const filterPsmVendorSidebarFast = command(
  'filterPsmVendorSidebarFast',
  (query: string = partyQuery.get()) => partyQuery.set(query),
);

export const selectFirstVisiblePsmVendor = command('selectFirstVisiblePsmVendor', () => {
  const [first] = visibleParties();
  // A search without a match leaves the selection as it is.
  if (first) selectPsmVendor(first.name);
});

export function selectNeighbouringParty(step: 1 | -1): void {
  const parties = visibleParties();
  // The index is -1 when no party is selected or the search hides it. A step of 1 then lands on
  // index 0, the first party, and a step of -1 on -2, which selects nothing. Stepping past either
  // end does nothing as well; there is no wrapping round.
  const index = parties.findIndex(({ name }) => name === ledgerView.get().psmSelectedVendor);
  const next = parties[index + step];
  if (next) selectPsmVendor(next.name);
}

/**
 * A press at 0 ms followed by its click at 150 ms selects once. After a hold of 600 ms the click
 * selects the same party again.
 */
const CLICK_AFTER_PRESS_MS = 400;
let lastPress = { name: '', time: 0 };

/**
 * A mouse picks when its button goes down, and leaves the focus in the search box: ending a Korean syllable
 * there could change the list under the pointer. Touch and keyboard pick with their click.
 */
export const onPsmVendorItemPointerSelect = command(
  'onPsmVendorItemPointerSelect',
  (name: string, event: MouseEvent, isPress: boolean = false) => {
    if (isPress) {
      // Only the main button picks; other presses aren't recorded in lastPress either.
      if (event.button !== 0) return;
      event.preventDefault();
      lastPress = { name, time: Date.now() };
    } else if (lastPress.name === name && Date.now() - lastPress.time < CLICK_AFTER_PRESS_MS) return;
    selectPsmVendor(name);
  },
);

/** A party with nothing unpaid would leave the list empty, so all parties are shown instead. */
export const onPsmPayFilterChange = command(
  'onPsmPayFilterChange',
  (payFilter: PayFilter = ledgerView.get().payFilter) => {
    const rows = getPartyLedger(ledgerView.get().psmSelectedVendor, isSalesSideShown());
    // Credit has a negative open amount and doesn't count as unpaid. Filters other than 'unpaid'
    // never drop the party.
    const leavesParty = payFilter === 'unpaid' && !rows.some((row) => row.unpaidAmount > 0);
    ledgerView.patch({ payFilter, ...(leavesParty && { psmSelectedVendor: '' }) });
  },
);

export const setPsmViewStyle = command('setPsmViewStyle', (style: string) =>
  ledgerView.patch({ psmViewStyle: style === 'cards' ? 'cards' : 'table' }),
);

export const togglePsmTreeGroup = command('togglePsmTreeGroup', (group: string) => {
  // Any group but 'ledger' toggles the party group.
  const key = group === 'ledger' ? 'psmLedgerGroupOpen' : 'psmPartyGroupOpen';
  ledgerView.patch({ [key]: !ledgerView.get()[key] });
});

export const togglePsmVendorSort = command('togglePsmVendorSort', () =>
  ledgerView.patch({ psmSortMode: ledgerView.get().psmSortMode === 'alpha' ? 'unpaid' : 'alpha' }),
);

export const togglePsmTableDateSort = command('togglePsmTableDateSort', () =>
  ledgerView.patch({ psmTableSortAsc: !ledgerView.get().psmTableSortAsc }),
);

export const onErpRowClick = command('onErpRowClick', (id: string) => {
  ledgerView.patch({ psmFocusedStatementId: id });
  openErpVoucherModal(id);
});

/**
 * Without a selected party the capture starts with an empty party name.
 */
export const openOcrReceiptForSelectedVendor = command('openOcrReceiptForSelectedVendor', () =>
  captureDocument({
    source: isSalesSideShown() ? 'psm_sales' : 'psm',
    party: ledgerView.get().psmSelectedVendor,
  }),
);
