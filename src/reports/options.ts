/** The print modal's choices, which also stand in for whatever a caller's options leave out. */

import { followRenames, whenRenamed } from '../books/party/rename';
import { getQuoteSupplierConfig } from '../books/profile';
import { buildAllEnrichedPsmStatements, getDatedLedger, getDatedRows } from '../books/rules/ledger/ledgers';
import { command } from '../core/command';
import { readLocal, writeLocal } from '../core/device/local-storage';
import { holds } from '../core/user/desk';
import { financeCommands } from '../core/user/rights';
import { today } from '../core/values/dates';
import { ledgerView } from '../ledger/view-state';
import { createDraft } from '../ui';
import { buildPrintContext, type ErpPrintContext, type ReportRequest, type ReportScope } from './context';

export const reportCommand = financeCommands('거래 보고서 출력');

/** A field that is left out is the modal's; one that is empty means "open" or "no party". */
export type ErpReportOptions = Partial<ReportRequest>;

const THEME_KEY = 'erp_print_theme';

export const printForm = createDraft({
  /** Undefined until the modal has been opened: the statement manager's selection counts then. */
  scope: undefined as ReportScope | undefined,
  party: undefined as string | undefined,
  startDate: '',
  endDate: '',
  /** Empty for today, whichever day that is. */
  issueDate: '',
  includeCarry: true,
  includeMemo: true,
  includeLogo: true,
  includeStamp: true,
  /** Empty until one is chosen. */
  theme: '',
  /** The period button that is marked. */
  preset: '',
  /** The party that the modal's title names: chosen, not half typed. */
  namedParty: '',
});
holds([printForm.keep]);
followRenames(printForm, 'namedParty');
whenRenamed(
  () => printForm.get().party ?? '',
  (party) => printForm.set({ party }, printForm.originOf('party')),
);

export const getSavedErpPrintTheme = command(
  'getSavedErpPrintTheme',
  () => readLocal(THEME_KEY) || getQuoteSupplierConfig().defaultTheme || 'orange',
);

export const setErpPrintTheme = command('setErpPrintTheme', (key: string = '') => {
  const theme = key.trim() || 'orange';
  writeLocal(THEME_KEY, theme);
  printForm.set({ theme });
});

export function completeOptions(options?: ErpReportOptions | null): ReportRequest {
  const given = options ?? {};
  const form = printForm.get();
  const view = ledgerView.get();
  // What was switched off in the modal once must not be missing on other documents.
  const flag = (key: Extract<keyof typeof form, `include${string}`>) =>
    given[key] ?? (options ? true : form[key]);
  return {
    mode: given.mode || view.psmActiveLedgerMode,
    scope: given.scope || form.scope || (view.psmSelectedVendor ? 'vendor' : 'all'),
    party: (given.party ?? form.party ?? view.psmSelectedVendor).trim(),
    selectedIds: given.selectedIds ?? view.psmSelectedStatementIds,
    startDate: (given.startDate ?? form.startDate).trim(),
    endDate: (given.endDate ?? form.endDate).trim(),
    issueDate: (given.issueDate || (!options && form.issueDate) || today()).trim(),
    includeCarry: flag('includeCarry'),
    includeMemo: flag('includeMemo'),
    includeStamp: flag('includeStamp'),
    includeLogo: flag('includeLogo'),
    unpaidOnly: Boolean(given.unpaidOnly),
    theme: given.theme || form.theme || getSavedErpPrintTheme(),
  };
}

export const collectErpPrintContext = command(
  'collectErpPrintContext',
  (options?: ErpReportOptions | null): ErpPrintContext => {
    const request = completeOptions(options);
    const isSales = request.mode === 'sales';
    const allRows = () => getDatedRows(isSales);
    // What was paid of a ticked row belongs to it, whenever it came.
    if (request.scope === 'selected')
      return {
        ...buildPrintContext(request, buildAllEnrichedPsmStatements(isSales)),
        allModeStatements: allRows(),
      };
    if (request.scope !== 'vendor' || !request.party) return buildPrintContext(request, allRows());
    const context = buildPrintContext(request, getDatedLedger(request.party, isSales));
    // Only the overview reads them, and a side can be years long.
    return Object.defineProperty(context, 'allModeStatements', { get: allRows, enumerable: true });
  },
);
