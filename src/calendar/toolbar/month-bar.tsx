/** The displayed month in figures; its pills filter the calendar or open the books. */
import type { ComponentChildren } from 'preact';
import { useMemo } from 'preact/hooks';
import { workItemsChanged } from '../../books/work-items';
import { callCommand, command } from '../../core/command';
import { calendarView, state } from '../../core/state';
import { financePrompt, hasFinancePermission } from '../../core/user/rights';
import { safeColor } from '../../core/values/colors';
import { formatKRWShort } from '../../core/values/money';
import { cx, Icon, quietEmoji, scrollSideways, useAfterPaint, useEmitter } from '../../ui';
import { openWorkItemsModal } from '../work-items/work-items-modal';
import { monthStats, prepareMonthStats } from './month-stats';

/** A second call with the same name, or an empty name, clears the search. */
const filterByWorkItem = command('filterByWorkItem', (name: string) => {
  // The comparison is with the search text, so a name that was typed by hand is cleared by the
  // first click on its pill. With '시공/설치' in the search, clicking that pill leaves both fields
  // empty.
  const chosenKind = state.searchQuery === name ? '' : name;
  calendarView.patch({ chosenKind, searchQuery: chosenKind });
});

interface PillProps {
  title: string;
  class?: string;
  color?: string;
  onClick: () => unknown;
  children: ComponentChildren;
}

/**
 * The handler is called without the mouse event, so a function such as openWorkItemsModal can be
 * passed as it is and gets no stray argument. A colour reaches the stylesheet through the --event
 * property, after safeColor; without one no style is set.
 */
const Pill = ({ title, color, onClick, children, ...props }: PillProps) => (
  <button
    class={cx('stat-pill', props.class)}
    style={color && `--event:${safeColor(color)}`}
    title={title}
    onClick={() => onClick()}
  >
    {quietEmoji(children)}
  </button>
);

type Stats = ReturnType<typeof monthStats>;

/**
 * Bar shows these only to a member with finance permission. The first three pills disappear when
 * their figure is 0, while the one for quotes and statements stays.
 */
function MoneyPills({ unpaidCount, unpaidSum, sales, urgentBills }: Stats) {
  return (
    <>
      {unpaidCount > 0 && (
        <Pill
          class="told-by-cards tone-danger"
          title="클릭하여 미수금 정산소 열기"
          onClick={() => callCommand('openSettlementModal')}
        >
          🚨 월 미수금 {unpaidCount}건 ({formatKRWShort(unpaidSum)})
        </Pill>
      )}
      {urgentBills > 0 && (
        <Pill
          class="urgent-bills tone-warn"
          title="납부기한이 임박하거나 경과한 지로·통행료·범칙금·세금 고지서 확인"
          onClick={() => callCommand('openGiroBillManagerModal')}
        >
          🏛️ 지로 납기임박 {urgentBills}건
        </Pill>
      )}
      {sales > 0 && (
        <Pill
          class="told-by-cards tone-success"
          title="클릭하여 통합 장부·정산소 열기"
          onClick={() => callCommand('openSettlementModal')}
        >
          💰 월 매출 {formatKRWShort(sales)}
        </Pill>
      )}
      <Pill
        class="told-by-cards"
        title="견적서·거래명세서 3초 작성 및 다건 합산 발행 센터 열기"
        onClick={() => callCommand('openQuoteStatementManagerModal')}
      >
        🧾 견적·거래명세서
      </Pill>
    </>
  );
}

interface BarProps {
  stats: Stats;
  filter: string | undefined;
  showsMoney: boolean;
}

/**
 * The first pill clears the filter by passing an empty name. Its total counts the month's jobs,
 * also those of no listed kind, so it can be higher than the sum of the item pills. The width of
 * the progress track is the same rounded percentage that the text shows.
 */
const Bar = ({ stats, filter, showsMoney }: BarProps) => (
  <div id="month-stats-bar">
    <div class="month-pills" onWheel={scrollSideways}>
      <Pill title="전체 보기" onClick={() => filterByWorkItem('')}>
        📅 이번달 <b>{stats.total}건</b>
      </Pill>
      {stats.workItems.map(({ id, icon, name, color, count }) => (
        <Pill
          key={id}
          class={cx('work-item', name === filter && 'active')}
          color={color}
          title={`클릭하여 '${name}' 일정만 필터링 보기`}
          onClick={() => filterByWorkItem(name)}
        >
          {icon} {name} <b>{count}</b>
        </Pill>
      ))}
      {showsMoney ? (
        <MoneyPills {...stats} />
      ) : (
        <Pill
          class="told-by-cards"
          title="현재 직원 공유 모드로 견적·거래명세서·매출이 숨겨져 있습니다. 클릭하여 대표/관리자 PIN으로 잠금 해제"
          onClick={() => financePrompt('매출·견적·거래명세서 열람 잠금 해제')}
        >
          🔒 매출·견적 숨김중 (🔑권한해제)
        </Pill>
      )}
      <Pill
        class="told-by-cards"
        title="무료폰트·투명 PNG·AI 벡터·필수 디자인 사이트 및 나만의 북마크"
        onClick={() => callCommand('openDesignerPelmoHubModal')}
      >
        🎨 디자인소스·필수사이트
      </Pill>
      <div class="month-progress told-by-cards">
        <Icon emoji="✅" /> 완료 {stats.done}/{stats.total}건 ({stats.percent}%)
        <span class="month-progress-track">
          <span style={{ width: `${stats.percent}%` }} />
        </span>
      </div>
    </div>
    <Pill class="quiet" title="업무항목 직접 추가·수정·삭제" onClick={openWorkItemsModal}>
      ⚙️ <span class="pill-word">항목편집</span>
    </Pill>
  </div>
);

export function MonthStatsBar() {
  // Renders again after an edit of the work items, whose names, icons and colours stand on the
  // pills.
  useEmitter(workItemsChanged);
  // prepareMonthStats works through one client's ledger per step, so the slow first calculation
  // can be spread out before monthStats asks for the result.
  const stats = useAfterPaint(monthStats, prepareMonthStats);
  // Only a search text that equals an item's name marks a pill as active; any other text gives
  // undefined.
  const filter = stats.workItems.find(({ name }) => name === state.searchQuery)?.name;
  const showsMoney = hasFinancePermission();
  // monthStats returns the same record while its figures are equal, so the memo holds and Preact
  // skips the whole bar. A fresh object on each call would defeat this.
  return useMemo(() => <Bar {...{ stats, filter, showsMoney }} />, [stats, filter, showsMoney]);
}
