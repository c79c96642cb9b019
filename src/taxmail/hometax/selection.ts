/** Which statements and parties the export takes. The modal floats, so this follows the statement manager. */

import { getClientDirectoryMap } from '../../books/party/directory';
import { onPartyRenamed } from '../../books/party/rename';
import { isUnfinished } from '../../books/rules/claims/instalments';
import { invoiceToCorrect, isInvoiceable } from '../../books/rules/issued-papers';
import { isReturn } from '../../books/rules/ledger/details';
import { buildAllEnrichedPsmStatements, type Ledger } from '../../books/rules/ledger/ledgers';
import { withoutReductions } from '../../books/rules/reductions';
import { provesPayment } from '../../books/rules/settlement/payment';
import { onInvoiceDay } from '../../books/rules/tax-periods';
import type { EnrichedStatement } from '../../books/rules/types';
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { perInputs } from '../../core/data/event-views';
import { observable } from '../../core/observable';
import { holds } from '../../core/user/desk';
import { addMonths, monthOf, thisMonth, today } from '../../core/values/dates';
import { matchesKoreanChosungSearch } from '../../core/values/hangul';
import { compareNames } from '../../core/values/text';
import { getFilteredPsmStatements } from '../../ledger/view-rows';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import { isBillable, isInvoiced, listMonths, type MonthSum, managerMonthIn, paidByCard } from '../months';
import { isBizNumber, isMistyped } from '../workbook/invoice-rows';
import { invoiceGroupOf, registrationOf } from './invoices';

export type ExportScope = 'month' | 'all' | 'selected' | 'current';

const INITIAL = {
  scope: 'month' as ExportScope,
  month: '',
  groupByVendor: true,
  mergeAllMonths: false,
  onlyUnpaid: false,
  onlyUnissued: true,
  markIssued: false,
  search: '',
  /** Party names, in the order in which they were ticked. */
  ticked: new Set() as ReadonlySet<string>,
};
export type ExportChoice = typeof INITIAL;

export const exportChoice = observable(INITIAL);
holds([exportChoice.keep]);
onPartyRenamed((former, name) => {
  const { ticked } = exportChoice.get();
  if (ticked.has(former))
    exportChoice.patch({ ticked: new Set([...ticked].map((party) => (party === former ? name : party))) });
});

const onInvoiceDays = perInputs<string, Ledger>();
/** Each on the day of its invoice. Also while the manager shows the purchases, whose invoices are the suppliers'. */
export function allSales(): Ledger {
  const sales = withoutReductions(buildAllEnrichedPsmStatements(true));
  return onInvoiceDays('', [sales, today()], () => sales.map(onInvoiceDay));
}

/** Where sales still wait for an invoice, newest first. */
export function monthsToInvoice() {
  const sales = allSales();
  const byCard = paidByCard(sales);
  return listMonths(sales.filter((row) => !isInvoiced(row) && !byCard.has(row.id)));
}

/** The statements that are ticked in the manager. */
export const tickedSales = () =>
  isSalesSideShown() ? ledgerView.get().psmSelectedStatementIds : new Set<string>();

function statementsInScope({ scope, month }: ExportChoice): Ledger {
  const ids = tickedSales();
  if (scope === 'all') return allSales();
  if (scope === 'current') {
    const shown = new Set(isSalesSideShown() ? getFilteredPsmStatements().map(({ id }) => id) : []);
    return allSales().filter(({ id }) => shown.has(id));
  }
  if (scope === 'selected' && ids.size) return allSales().filter(({ id }) => ids.has(id));
  return allSales().filter(({ date }) => date.startsWith(month));
}

type Choice = Pick<ExportChoice, 'onlyUnpaid' | 'onlyUnissued'>;

/** Why a sale isn't listed. */
function reasonAgainst(row: EnrichedStatement, { onlyUnpaid, onlyUnissued }: Choice): string | undefined {
  // An upload makes new invoices only: the whole price would be taxed once more.
  if (invoiceToCorrect(row.rawEvent)) return '수정세금계산서 대상';
  if (onlyUnissued && isInvoiced(row))
    return provesPayment(row.taxStatus) ? '카드·현금영수증' : '이미 발행한 계산서';
  return onlyUnpaid && row.isPaid ? '입금완료' : undefined;
}

export const baseStatements = (choice = exportChoice.get()): Ledger =>
  statementsInScope(choice).filter((row) => isBillable(row) && !reasonAgainst(row, choice));

/** The months of all sales, each with what the list takes of it. */
export function monthsListed(choice: Choice): readonly MonthSum[] {
  const listed = new Map(
    listMonths(allSales().filter((row) => !reasonAgainst(row, choice))).map((month) => [month.ym, month]),
  );
  return listMonths(allSales()).map(({ ym }) => listed.get(ym) ?? { ym, count: 0, total: 0 });
}

/** What the list leaves out of the sales in its scope, by reason. */
export function salesLeftOut(choice: ExportChoice): { reason: string; count: number; total: number }[] {
  const groups = new Map<string, { reason: string; count: number; total: number }>();
  for (const row of statementsInScope(choice)) {
    // It is deducted with a correction of its own.
    const reason = isReturn(row) ? '반품' : isBillable(row) && reasonAgainst(row, choice);
    if (!reason) continue;
    const group = groups.get(reason) ?? { reason, count: 0, total: 0 };
    group.count++;
    group.total += row.totalAmount;
    groups.set(reason, group);
  }
  return [...groups.values()];
}

export type HtxVendorEntry = ReturnType<typeof newEntry>;

function newEntry(name: string) {
  const bizNo = getClientDirectoryMap().get(name)?.bizNumber;
  const hasBizNo = isBizNumber(bizNo);
  const { ceoName, address } = registrationOf(name);
  return {
    name,
    count: 0,
    total: 0,
    /** Statements that have their invoice already. */
    invoicedCount: 0,
    /** Statements without one that a card has paid. */
    cardCount: 0,
    /** Sold without VAT: exempt sales get another kind of invoice, which this form can't hold. */
    freeCount: 0,
    /** Work that goes on after today, or is paid part by part: its invoice may be for a stage alone. */
    unfinishedCount: 0,
    /** Ascending. */
    monthList: [] as string[],
    /** One for each of its invoices. */
    invoiceGroups: new Set<string>(),
    bizNo,
    hasBizNo,
    hasTypo: isMistyped(bizNo),
    /** It has its number, but the portal asks for the owner's name too. */
    lacksOwner: hasBizNo && !ceoName,
    lacksAddress: hasBizNo && !address,
    isCurrent: name === ledgerView.get().psmSelectedVendor,
  };
}

function buildCatalog(): readonly HtxVendorEntry[] {
  const now = today();
  const entries = new Map<string, HtxVendorEntry>();
  const choice = exportChoice.get();
  const byCard = paidByCard(allSales());
  for (const row of baseStatements()) {
    const { vendorName: name, date } = row;
    const entry = entries.get(name) ?? newEntry(name);
    entry.count++;
    entry.total += row.totalAmount;
    entry.invoiceGroups.add(invoiceGroupOf(row, choice));
    if (isInvoiced(row)) entry.invoicedCount++;
    else if (byCard.has(row.id)) entry.cardCount++;
    if (row.supplyAmount && !row.vatAmount) entry.freeCount++;
    if (isUnfinished(row, now)) entry.unfinishedCount++;
    if (date && entry.monthList.at(-1) !== monthOf(date)) entry.monthList.push(monthOf(date));
    entries.set(name, entry);
  }
  return [...entries.values()].sort(
    (a, b) => Number(b.isCurrent) - Number(a.isCurrent) || b.total - a.total || compareNames(a.name, b.name),
  );
}

/** The manager's party first, then the largest. Ticking and searching leave it as it is. */
export const vendorCatalog = derived([allSales, getClientDirectoryMap, ledgerView.get], buildCatalog, () =>
  JSON.stringify({ ...exportChoice.get(), search: '', ticked: [], day: today() }),
);

export const searchVendors = (catalog: readonly HtxVendorEntry[], query: string) =>
  catalog.filter(({ name }) => matchesKoreanChosungSearch(name, query));

const namesOf = (entries: readonly HtxVendorEntry[]) => entries.map(({ name }) => name);
const tick = (names: Iterable<string>) => exportChoice.patch({ ticked: new Set(names) });

/** The ticked parties that the catalogue holds. */
export function tickedVendors(catalog = vendorCatalog()): string[] {
  const listed = new Set(namesOf(catalog));
  return [...exportChoice.get().ticked].filter((name) => listed.has(name));
}

const refreshVendorChecklist = command(
  '_refreshHtxVendorChecklist',
  (mode: 'init' | 'preserve' = 'preserve') => {
    if (mode === 'preserve') return tick(tickedVendors());
    const takesAll = exportChoice.get().scope === 'selected';
    tick(namesOf(vendorCatalog().filter(({ isCurrent }) => takesAll || isCurrent)));
  },
);

export function narrowExport(fields: Partial<ExportChoice>): void {
  exportChoice.patch(fields);
  refreshVendorChecklist();
}

function monthDue(): string | undefined {
  const former = addMonths(thisMonth(), -1);
  const isOpen = isInvoiceable(former) && monthsToInvoice().some(({ ym }) => ym === former);
  return isOpen ? former : undefined;
}

/** For a month that was asked for, if anything was sold in it. */
export function resetExportChoice(asked = ''): void {
  const months = listMonths(allSales());
  const has = (month: string) => months.find(({ ym }) => ym === month)?.ym;
  exportChoice.set({
    ...INITIAL,
    scope: tickedSales().size && !has(asked) ? 'selected' : 'month',
    month:
      has(asked) ?? managerMonthIn(months) ?? monthDue() ?? has(thisMonth()) ?? months[0]?.ym ?? thisMonth(),
  });
  refreshVendorChecklist('init');
}

function setTicked(names: readonly string[], isTicked: boolean): void {
  const ticked = new Set(exportChoice.get().ticked);
  for (const name of names) isTicked ? ticked.add(name) : ticked.delete(name);
  tick(ticked);
}

export const toggleVendorAt = command('_toggleHtxVendorIdx', (index: number, isTicked: boolean) => {
  const entry = vendorCatalog()[index];
  if (entry) setTicked([entry.name], isTicked);
});

/** All but `currentOnly` act on the entries that the search has found. */
export const bulkSelectVendors = command(
  '_bulkSelectHtxVendors',
  (mode: 'all' | 'none' | 'bizOnly' | 'currentOnly') => {
    const catalog = vendorCatalog();
    const found = searchVendors(catalog, exportChoice.get().search);
    if (mode === 'currentOnly') tick(namesOf(catalog.filter(({ isCurrent }) => isCurrent)));
    else if (mode === 'bizOnly') tick(namesOf(found.filter(({ hasBizNo, hasTypo }) => hasBizNo && !hasTypo)));
    else setTicked(namesOf(found), mode === 'all');
  },
);
