/** What the giro centre lists: its filters, and the bills and issuers that pass them. */

import { _getCachedGiroBills, type GiroBillDetails, isUrgent, totalOf } from '../books/documents/giro-bill';
import { command } from '../core/command';
import { observable, pageValues } from '../core/observable';
import { state } from '../core/state';
import { holds } from '../core/user/desk';
import { formatDateYMD } from '../core/values/dates';
import { groupBy } from '../core/values/groups';

export const GIRO_MODAL = 'giro-bill-manager-modal';

export const PERIODS = [
  { value: 'this_month', label: '이번 달' },
  { value: 'last_month', label: '지난 달' },
  { value: 'this_year', label: '올해 전체' },
  { value: 'all', label: '전체 기간 (누적 미납 포함)' },
];

/**
 * Each option carries its own test, so the list function needs no switch: it looks the option up
 * by value and runs its keeps.
 */
export const PAY_FILTERS = [
  { value: 'all', label: '전체 납부상태 (미납+납부완료)', keeps: () => true },
  { value: 'unpaid', label: '🚨 미납 고지서만 보기', keeps: (bill: GiroBillDetails) => !bill.isPaid },
  { value: 'overdue_soon', label: '🔥 기한경과 · 마감임박(D-5 이내)', keeps: isUrgent },
  { value: 'paid', label: '✅ 납부완료만 보기', keeps: (bill: GiroBillDetails) => bill.isPaid },
];

/**
 * One shared Set stands for "nothing ticked". It is spread into patches and must be replaced, not
 * added to, or the ticks would survive a reset.
 */
export const NO_TICKS = { gbmSelectedBillIds: new Set() as ReadonlySet<string> };

export const INITIAL_GIRO_VIEW = {
  gbmSelectedIssuer: '',
  gbmSelectedCategory: 'all',
  ...NO_TICKS,
  period: 'all',
  payFilter: 'all',
  plate: '',
  search: '',
};

export const giroView = observable(INITIAL_GIRO_VIEW);
holds([giroView.keep]);
for (const key of ['gbmSelectedIssuer', 'gbmSelectedCategory', 'gbmSelectedBillIds'] as const)
  pageValues(giroView, { [key]: key });

/**
 * A bill without a plate yields an empty array, which flatMap flattens to nothing; the Set then
 * drops repeated plates.
 */
export const listPlates = () =>
  [...new Set(_getCachedGiroBills().flatMap(({ vehicleNo }) => vehicleNo || []))].sort();

/** A plate whose last bill is gone filters nothing. */
export function chosenPlate(): string {
  const { plate } = giroView.get();
  // The stored plate itself is left alone, so the filter works again once a bill with that plate
  // is back.
  return plate && listPlates().includes(plate) ? plate : '';
}

/** "This month" is the one that the calendar shows. */
function datePrefixOf(period: string): string {
  // Every string starts with the empty prefix, so bills without a date pass as well.
  if (period === 'all') return '';
  // currentMonth counts from 0, and Date rolls a month of -1 back into the year before: January
  // 2026 with 'last_month' gives December 2025.
  const month = new Date(state.currentYear, state.currentMonth - (period === 'last_month' ? 1 : 0), 1);
  // Cutting a YYYY-MM-DD day to 4 characters leaves the year, to 7 the year and month: '2026' or
  // '2026-01'.
  return formatDateYMD(month).slice(0, period === 'this_year' ? 4 : 7);
}

/**
 * The dues_maint tab takes in other_giro bills too. It does not work the other way round: an
 * other_giro tab would list its own bills alone.
 */
const isInCategory = ({ giroCategory }: GiroBillDetails, tab: string) =>
  tab === 'all' || tab === giroCategory || (tab === 'dues_maint' && giroCategory === 'other_giro');

/**
 * The amount goes in as plain digits, so a search for 77000 finds a bill of 77,000 won.
 */
const searchTextOf = (bill: GiroBillDetails) =>
  [
    bill.issuerName,
    bill.catMeta.label,
    bill.vehicleNo,
    bill.electronicPayNo,
    bill.virtualAccount,
    bill.projectMemo,
    bill.totalAmount,
  ]
    .join(' ')
    .toLowerCase();

/**
 * Unpaid bills come before paid ones, then earlier due dates first. Dates are compared as text,
 * which puts an empty one at the front of its group.
 */
const byUrgency = (a: GiroBillDetails, b: GiroBillDetails) =>
  Number(a.isPaid) - Number(b.isPaid) || Number(a.dueDate > b.dueDate) - Number(a.dueDate < b.dueDate);

export const getFilteredGbmBills = command('getFilteredGbmBills', (ignoreIssuer: boolean = false) => {
  const view = giroView.get();
  // A caller that brings its own issuer, such as settleAllUnpaidForGiroIssuer, skips this filter
  // but keeps the others.
  const issuer = ignoreIssuer ? '' : view.gbmSelectedIssuer;
  const prefix = datePrefixOf(view.period);
  // payFilter has to be a value listed in PAY_FILTERS; for another one find returns undefined and
  // the destructuring throws.
  const { keeps } = PAY_FILTERS.find(({ value }) => value === view.payFilter)!;
  const plate = chosenPlate();
  const query = view.search.trim().toLowerCase();
  // filter returns a new array, so the sort below leaves the order of the cached bills untouched.
  return _getCachedGiroBills()
    .filter(
      (bill) =>
        (bill.dueDate || bill.issueDate).startsWith(prefix) &&
        isInCategory(bill, view.gbmSelectedCategory) &&
        (!issuer || bill.issuerName === issuer) &&
        keeps(bill) &&
        (!plate || bill.vehicleNo === plate) &&
        (!query || searchTextOf(bill).includes(query)),
    )
    .sort(byUrgency);
});

/** Of all bills, whatever the filters; the most urgent first. */
export const urgentBills = () => _getCachedGiroBills().filter(isUrgent).sort(byUrgency);

export const unpaidOf = (bills: readonly GiroBillDetails[]) => bills.filter(({ isPaid }) => !isPaid);

/**
 * Category fields come from the group's first bill and virtualAccount from the first bill that has
 * one, so the order of the bills passed in decides them.
 */
export interface IssuerGroup extends Pick<GiroBillDetails, 'catMeta' | 'giroCategory' | 'virtualAccount'> {
  name: string;
  count: number;
  totalAmount: number;
  unpaidAmount: number;
}

/** Whoever is owed most comes first. */
export const groupByIssuer = (bills: readonly GiroBillDetails[]): IssuerGroup[] =>
  Array.from(
    groupBy(bills, ({ issuerName }) => issuerName),
    ([name, own]) => ({
      name,
      catMeta: own[0]!.catMeta,
      giroCategory: own[0]!.giroCategory,
      virtualAccount: own.find((bill) => bill.virtualAccount)?.virtualAccount ?? '',
      count: own.length,
      totalAmount: totalOf(own),
      unpaidAmount: totalOf(unpaidOf(own)),
    }),
  ).sort(
    (a, b) =>
      b.unpaidAmount - a.unpaidAmount || b.totalAmount - a.totalAmount || a.name.localeCompare(b.name, 'ko'),
  );
