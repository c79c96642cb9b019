/*
 * Opens the print modal and fills the shared `printForm` from what the statement manager shows.
 * Scope and party are stored before the period, because the preset `all` takes its dates from the
 * rows of the scope that the form then holds. The preset buttons write to the same form later on.
 */
import { getDatedLedger, getDatedRows } from '../../books/rules/ledger/ledgers';
import { command } from '../../core/command';
import { today } from '../../core/values/dates';
import { getPsmDateWindow } from '../../ledger/view-rows';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import { showModal } from '../../ui';
import type { ReportScope } from '../context';
import { completeOptions, getSavedErpPrintTheme, printForm, reportCommand } from '../options';
import { periodOfWindow, presetPeriod } from '../periods';

export const PRINT_MODAL_ID = 'erp-print-modal';

/** The summary follows the form by itself; this keeps the party in step with the scope. */
export const onErpPrintFilterChange = command('onErpPrintFilterChange', () => {
  if (printForm.get().scope === 'all') printForm.set({ party: '', namedParty: '' });
});

function datesInScope(): string[] {
  const { scope, party } = completeOptions();
  const isSales = isSalesSideShown();
  // Without a party, and for ticked rows or a payment book, the dates are those of the whole side.
  const rows = scope === 'vendor' && party ? getDatedLedger(party, isSales) : getDatedRows(isSales);
  return rows.map((row) => row.date);
}

export const applyErpPrintPeriodPreset = command('applyErpPrintPeriodPreset', (preset: string) => {
  // `datesInScope` is handed over uncalled, so the ledger is read only for the preset that needs
  // it.
  const period = presetPeriod(preset, { ...printForm.get(), today: today(), dates: datesInScope });
  printForm.set({ ...period, preset });
});

/** What the statement manager has narrowed its list to. */
export function scopeOfView(party = ledgerView.get().psmSelectedVendor): ReportScope {
  return party ? 'vendor' : ledgerView.get().psmSelectedBook ? 'book' : 'all';
}

export const openErpPrintModal = reportCommand(
  'openErpPrintModal',
  (preferredScope: ReportScope | '' = '', explicitParty: string = '') => {
    const view = ledgerView.get();
    const party = (explicitParty || view.psmSelectedVendor).trim();
    const hasTicks = view.psmSelectedStatementIds.size > 0;
    let scope = preferredScope || (hasTicks ? 'selected' : scopeOfView(party));
    // With nothing ticked, `selected` would cover no rows.
    if (scope === 'selected' && !hasTicks) scope = party ? 'vendor' : 'all';
    const theme = getSavedErpPrintTheme();
    printForm.set({
      scope,
      party: scope === 'book' ? view.psmSelectedBook : party,
      namedParty: party,
      // A day that was chosen for one client's paper is no other's.
      issueDate: '',
      theme,
    });
    const period = periodOfWindow(getPsmDateWindow());
    // An open-ended window gives no period: a party then gets its whole history, everybody
    // together just this month.
    if (period) printForm.set({ ...period, preset: '' });
    else applyErpPrintPeriodPreset(party ? 'all' : 'this_month');
    // Comes after the form is filled, since it blanks the party again when the scope is `all`.
    onErpPrintFilterChange();
    showModal(PRINT_MODAL_ID);
  },
);
