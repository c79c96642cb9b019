import { formatDateYMD, monthOf, today } from '../../../core/values/dates';
import { matchesKoreanChosungSearch } from '../../../core/values/hangul';
import { toWon } from '../amounts';
import type { StatementDetails } from '../types';
import { isPayable } from './details';

export type Period = 'all' | 'year_month' | 'this_month' | 'last_month' | 'this_year' | 'custom_range';
export type PayFilter = 'all' | 'unpaid' | 'paid' | 'prepaid';
export type TaxFilter = 'all' | 'unissued' | 'issued';

/** Days are compared as text, so every month may end on "-31". An empty bound is no bound. */
export interface PsmDateWindow {
  startDate: string;
  endDate: string;
  /** "MM": that month of every year. */
  monthOnly: string;
}

export interface PeriodChoice {
  /** "all", "today", "daily", "period", or "book:" and a book's name. */
  treeNode: string;
  period: Period;
  /** "all" or "YYYY". */
  year: string;
  /** "all" or "MM". */
  month: string;
  rangeStart: string;
  rangeEnd: string;
}

/** Where the calendar stands; its month counts from 0. */
interface CalendarPosition {
  currentYear: number;
  currentMonth: number;
  selectedDate: string;
}

/** The periods of the lists outside the ledger. Month and year are those that the calendar shows. */
export type ListPeriod = 'all' | 'current_month' | 'recent_3m' | 'current_year';

/** In January, with December on the calendar, "올해" would be last year. */
export function namesOfShownPeriods({ currentYear, currentMonth }: Omit<CalendarPosition, 'selectedDate'>) {
  const now = today();
  const isThisMonth = monthOf(formatDateYMD(new Date(currentYear, currentMonth))) === monthOf(now);
  return {
    month: isThisMonth ? '이번 달만' : `${currentYear}년 ${currentMonth + 1}월만`,
    year: currentYear === Number(now.slice(0, 4)) ? '올해 전체' : `${currentYear}년 전체`,
  };
}

/** The last three months begin on `recentFrom` and have no end. */
export function listPeriodTest(
  period: ListPeriod,
  { currentYear, currentMonth }: Omit<CalendarPosition, 'selectedDate'>,
  recentFrom: string,
): (day: string) => boolean {
  if (period === 'recent_3m') return (day) => day >= recentFrom;
  const month = monthOf(formatDateYMD(new Date(currentYear, currentMonth)));
  const prefix = { all: '', current_month: month, current_year: `${currentYear}-` }[period];
  return (day) => day.startsWith(prefix);
}

const between = (startDate: string, endDate = startDate): PsmDateWindow => ({
  startDate,
  endDate,
  monthOnly: '',
});
const wholeMonth = (yearMonth: string) => between(`${yearMonth}-01`, `${yearMonth}-31`);
const wholeYear = (year: string | number) => between(`${year}-01-01`, `${year}-12-31`);

export function dateWindow(choice: PeriodChoice, calendar: CalendarPosition): PsmDateWindow {
  const { treeNode, period, year, month, rangeStart, rangeEnd } = choice;
  const shownMonth = (offset: number) =>
    monthOf(formatDateYMD(new Date(calendar.currentYear, calendar.currentMonth + offset)));
  if (treeNode === 'today') return between(today());
  if (treeNode === 'daily') return between(rangeStart || calendar.selectedDate || today());
  if (treeNode === 'period' || period === 'custom_range') return between(rangeStart, rangeEnd || rangeStart);
  if (year !== 'all') return month === 'all' ? wholeYear(year) : wholeMonth(`${year}-${month}`);
  if (month !== 'all') return { ...between(''), monthOnly: month };
  if (period === 'this_month') return wholeMonth(shownMonth(0));
  if (period === 'last_month') return wholeMonth(shownMonth(-1));
  return period === 'this_year' ? wholeYear(calendar.currentYear) : between('');
}

export function isInWindow(date: string, { startDate, endDate, monthOnly }: PsmDateWindow): boolean {
  if (!date) return !startDate && !endDate && !monthOnly;
  return date >= startDate && (!endDate || date <= endDate) && (!monthOnly || date.slice(5, 7) === monthOnly);
}

export const lacksInvoice = (row: StatementDetails) =>
  row.taxStatus === 'unissued' || row.taxStatus === 'none';

const PAY_TESTS: Record<PayFilter, (row: StatementDetails) => boolean> = {
  all: () => true,
  unpaid: (row) => isPayable(row) && !row.isPaid,
  paid: (row) => row.isPaid && !row.isZeroMemo,
  // What was overpaid is kept for the party like an advance.
  prepaid: (row) => row.isPrepaid || row.isPrepaidApplied || toWon(row.unallocatedCredit) > 0,
};

const TAX_TESTS: Record<TaxFilter, (row: StatementDetails) => boolean> = {
  all: () => true,
  unissued: (row) => !row.isNoVat && lacksInvoice(row),
  issued: (row) => !lacksInvoice(row),
};

function searchText(row: StatementDetails): string {
  const items = row.items.map((item) => `${item.name ?? ''} ${item.spec ?? ''}`).join(' ');
  const { vendorName, title, projectMemo, ledgerBook, voucherNo, totalAmount, paidAmount } = row;
  return [vendorName, title, projectMemo, ledgerBook, voucherNo, items, totalAmount, paidAmount].join(' ');
}

/** What is left out or empty doesn't filter. */
export interface LedgerFilter {
  window?: PsmDateWindow;
  vendor?: string;
  book?: string;
  pay?: PayFilter;
  tax?: TaxFilter;
  search?: string;
}

export function filterStatements<T extends StatementDetails>(rows: readonly T[], filter: LedgerFilter): T[] {
  const { window, vendor, book, pay = 'all', tax = 'all' } = filter;
  const search = filter.search?.trim();
  return rows.filter(
    (row) =>
      (!window || isInWindow(row.date, window)) &&
      (!vendor || row.vendorName === vendor) &&
      (!book || row.ledgerBook === book) &&
      PAY_TESTS[pay](row) &&
      TAX_TESTS[tax](row) &&
      (!search || matchesKoreanChosungSearch(searchText(row), search)),
  );
}
