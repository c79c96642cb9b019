/*
 * Draws the controls that narrow the listed statements, with the text search as a component of its
 * own that a caller may pass in as a child. The selects and date fields show what `ledgerView`
 * holds: a choice goes out through a handler and comes back through the observable, so nothing is
 * kept twice. Only the search field has state of its own, because its text runs ahead of the view
 * until the typing pauses. The wording of the payment and tax options follows the side of the
 * ledger.
 */
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import type { PayFilter, TaxFilter } from '../../books/rules/ledger/filters';
import { ledgerView } from '../../ledger/view-state';
import {
  Button,
  DateInput,
  type Option,
  Select,
  SmallButton,
  TextInput,
  Toolbar,
  useObservable,
} from '../../ui';
import { onPsmPayFilterChange } from '../manager';
import { nounsOf } from '../nouns';
import {
  onPsmPeriodChange,
  onPsmYearMonthSelectChange,
  resetPsmYearMonthAll,
  setRange,
  stepPsmYearMonth,
} from '../period';
import { addedYears, offeredYears } from '../state';

/**
 * Each keystroke starts this wait again, so a quickly typed word leads to one search and not to
 * one per letter.
 */
const SEARCH_DELAY_MS = 130;

const PERIODS = {
  all: '전체 기간 (누적 외상/미수 포함)',
  year_month: '📆 연도 · 월별 선택',
  this_month: '이번 달',
  last_month: '지난 달',
  this_year: '올해 전체',
  custom_range: '📅 일일 / 기간 직접지정',
};

/**
 * The values have two digits and the labels do not: index 0 gives '01' with 1월, index 11 gives
 * '12' with 12월.
 */
const MONTHS = [
  { value: 'all', label: '전체월' },
  ...Array.from({ length: 12 }, (_, i) => ({ value: String(i + 1).padStart(2, '0'), label: `${i + 1}월` })),
];

/**
 * Both sides share the filter values and differ only in wording. FilterBar takes the second or
 * third element by side, and builds the option's id from the first.
 */
const PAY_FILTERS: [PayFilter, sales: string, purchase: string][] = [
  ['all', '전체 수금상태 (미수금+선입+수금완료)', '전체 결제상태 (미지급+선지급+지급완료)'],
  ['unpaid', '🚨 미수금 (외상매출 받을 돈 남음)', '🚨 미지급 (외상 잔액 있는 명세표만)'],
  ['paid', '✅ 수금완료 (입금 끝난 전표만)', '✅ 지급완료 (결제 끝난 명세표만)'],
  ['prepaid', '💰 선입금 (선금·선수금 내역만)', '💸 선지급 (선급금 내역만)'],
];

const taxFilters = (invoice: string): Option<TaxFilter>[] => [
  { value: 'all', label: '전체 증빙상태' },
  { value: 'unissued', id: 'opt-psm-tax-unissued', label: `⏳ 세금계산서 미${invoice}` },
  { value: 'issued', id: 'opt-psm-tax-issued', label: `🧾 세금계산서 ${invoice}/카드 완료` },
];

/** The rows are searched once the typing pauses. */
export function RowSearch() {
  const search = useObservable(ledgerView, (view) => view.search);
  // The initial value counts for the first render only. The effect below copies later changes of
  // the search made elsewhere into the field.
  const [typed, setTyped] = useState(search);
  useLayoutEffect(() => setTyped(search), [search]);
  useLayoutEffect(() => {
    // Equal texts mean that the search has caught up or was just copied in, so there is nothing to
    // write.
    if (typed === search) return;
    const timer = setTimeout(() => ledgerView.patch({ search: typed }), SEARCH_DELAY_MS);
    // Runs before the next effect and when the field goes away, so a timer never writes a text
    // that has since been replaced.
    return () => clearTimeout(timer);
  }, [typed, search]);
  return (
    <TextInput
      type="search"
      id="psm-search-input"
      placeholder="🔍 품목·적요·금액"
      aria-label="품목·적요·금액 검색"
      value={typed}
      onChange={setTyped}
    />
  );
}

export function FilterBar({ isSales, children }: { isSales: boolean; children?: ComponentChildren }) {
  const view = useObservable(ledgerView);
  // The value is not needed, only the subscription: a change to the added years draws the bar
  // again, and `offeredYears` is then called afresh.
  useObservable(addedYears);
  const years = offeredYears().map((year) => ({ value: year, label: `${year}년` }));
  return (
    <Toolbar class="psm-filters">
      <Select
        id="psm-period-filter"
        aria-label="기간"
        value={view.period}
        options={PERIODS}
        onChange={onPsmPeriodChange}
      />
      <span class="psm-month-steps">
        <Button icon="◀" title="이전 달로 이동" onClick={() => stepPsmYearMonth(-1)} />
        <Select
          id="psm-year-select"
          aria-label="연도"
          value={view.year}
          options={[{ value: 'all', label: '전체연도' }, ...years]}
          onChange={(year) => onPsmYearMonthSelectChange({ year })}
        />
        <Select
          id="psm-month-select"
          aria-label="월"
          value={view.month}
          options={MONTHS}
          onChange={(month) => onPsmYearMonthSelectChange({ month })}
        />
        <Button icon="▶" title="다음 달로 이동" onClick={() => stepPsmYearMonth(1)} />
        <SmallButton variant="ghost" title="전체 기간 보기" onClick={resetPsmYearMonthAll}>
          전체
        </SmallButton>
      </span>
      {view.period === 'custom_range' && (
        <span id="psm-custom-range-wrap">
          <DateInput
            id="psm-range-start"
            aria-label="시작일"
            value={view.rangeStart}
            onChange={(rangeStart) => setRange({ rangeStart })}
          />
          ~
          <DateInput
            id="psm-range-end"
            aria-label="종료일"
            value={view.rangeEnd}
            onChange={(rangeEnd) => setRange({ rangeEnd })}
          />
        </span>
      )}
      <Select
        id="psm-pay-filter"
        aria-label="결제상태"
        value={view.payFilter}
        options={PAY_FILTERS.map(([value, sales, purchase]) => ({
          value,
          id: `opt-psm-pay-${value}`,
          label: isSales ? sales : purchase,
        }))}
        onChange={onPsmPayFilterChange}
      />
      <Select
        id="psm-tax-filter"
        aria-label="증빙상태"
        value={view.taxFilter}
        options={taxFilters(nounsOf(isSales).invoice)}
        onChange={(taxFilter) => ledgerView.patch({ taxFilter })}
      />
      {children}
    </Toolbar>
  );
}
