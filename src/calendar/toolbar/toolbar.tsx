/*
 * Renders the calendar's top bar: period, view mode, new event, search, scope and tools. Choices
 * are written to the shared state, and Toolbar reads them back through calendarView, so a change
 * made elsewhere, such as a click on a work item's pill, shows here too. View and scope are also
 * kept as device settings; the search text is not.
 */
import { callCommand } from '../../core/command';
import './toolbar.css';
import { hostBridge } from '../../core/host';
import { type CalendarView, calendarView, state, type ViewMode } from '../../core/state';
import { keepSetting } from '../../shell/device-settings';
import { menuActionOf } from '../../shell/navigation';
import { Button, cx, TextInput, useObservable, useRows } from '../../ui';
import { openDailyBriefingModal } from '../briefing/briefing-modal';
import { openEventModal } from '../event-modal/open';
import { trashCount } from '../trash/trash';
import { openTrashModal } from '../trash/trash-modal';
import { movePeriod, shownPeriodLabel, showToday, VIEW_MODES } from '../views';
import { exportCurrentMonthCsv } from './month-csv';

/**
 * The order of the keys is the order of the filter's buttons, and the Record type demands a label
 * for every scope.
 */
const SCOPES: Record<CalendarView['scopeFilter'], string> = {
  all: '전체 보기',
  shared: '공용',
  personal: '개인',
};

/**
 * Changes the view at once, then keeps the choice as a device setting.
 */
function chooseView(mode: ViewMode) {
  state.viewMode = mode;
  keepSetting('zodaz_view_mode', 'viewMode', mode);
}

export function chooseScope(scope: CalendarView['scopeFilter']) {
  state.scopeFilter = scope;
  keepSetting('zodaz_scope_filter', 'scopeFilter', scope);
}

/**
 * A double click on a free part of the bar maximizes the window, as on a title bar. Two quick
 * clicks on a control, or on an icon inside it, must not do so, hence closest. Without a host
 * bridge nothing happens.
 */
function onDoubleClick(event: MouseEvent) {
  if (!(event.target as Element).closest('button, input, label, select')) void hostBridge()?.maximize?.();
}

/**
 * Built once, as nothing in it depends on state; Preact can skip the same element when Toolbar
 * renders again.
 */
const periodButtons = (
  <>
    <Button id="btn-prev-month" icon="◀" title="이전 기간" onClick={() => movePeriod(-1)} />
    <Button id="btn-today" onClick={showToday}>
      오늘
    </Button>
    <Button id="btn-next-month" icon="▶" title="다음 기간" onClick={() => movePeriod(1)} />
  </>
);

/**
 * A component of its own, so that a change of events or memos renders this number again and not
 * the whole toolbar.
 */
function TrashCount() {
  useRows('cal_events', 'cal_memos');
  return <span id="trash-count-badge">{trashCount()}</span>;
}

/**
 * Takes no props and reads no state itself; TrashCount follows the rows on its own. The photo
 * button does nothing when the menu has no 'ocr' action. The aria-labels name the buttons
 * independently of the words in their spans.
 */
const Tools = () => (
  <div class="calendar-tools">
    <Button
      id="btn-daily-briefing"
      aria-label="오늘요약"
      variant="ghost"
      title="오늘 일정·미수금·할일 1초 브리핑 (Alt+B)"
      onClick={() => openDailyBriefingModal()}
    >
      ☀️<span class="summary-word"> 오늘요약</span>
    </Button>
    <Button
      aria-label="명세표 사진 등록"
      variant="ghost"
      title="거래명세표·영수증·고지서 사진을 읽어 장부에 등록"
      onClick={() => menuActionOf('ocr')?.()}
    >
      📸<span class="tool-word"> 명세표 사진 등록</span>
    </Button>
    <Button
      id="btn-export-csv"
      aria-label="엑셀저장"
      variant="ghost"
      title="현재 월 일정을 엑셀(CSV)로 다운로드"
      onClick={() => exportCurrentMonthCsv()}
    >
      📊<span class="tool-word"> 엑셀저장</span>
    </Button>
    <Button
      id="btn-share-calendar-pdf"
      aria-label="달력 PDF"
      variant="ghost"
      title="지금 보는 달력을 PDF로 만들어 카톡으로 공유"
      onClick={() => callCommand('shareMonthlyCalendarKakaoPdf')}
    >
      💬<span class="tool-word"> 달력 PDF</span>
    </Button>
    <Button
      id="btn-print-calendar"
      aria-label="인쇄"
      variant="ghost"
      title="달력 인쇄"
      onClick={() => window.print()}
    >
      🖨️<span class="tool-word"> 인쇄</span>
    </Button>
    <Button
      id="btn-open-trash"
      variant="ghost"
      title="실수로 삭제한 일정 및 포스트잇 1초 복구"
      onClick={() => openTrashModal()}
    >
      🗑️<span class="tool-word"> 휴지통</span> <TrashCount />
    </Button>
  </div>
);

/**
 * The view buttons come from the keys of VIEW_MODES, so a new mode appears here without further
 * code. The button for a new event reads the selected date at the click, not at the render, and so
 * gets the current one even if the toolbar hasn't rendered since.
 */
export const Toolbar = () => {
  const { viewMode, scopeFilter, searchQuery } = useObservable(calendarView);
  return (
    <div class="calendar-toolbar" onDblClick={onDoubleClick}>
      <div class="period-nav">
        <h1 id="current-month-label">{shownPeriodLabel()}</h1>
        {periodButtons}
      </div>
      <div class="segmented">
        {(Object.keys(VIEW_MODES) as ViewMode[]).map((mode) => (
          <button
            key={mode}
            class={cx('view-mode-btn', mode === viewMode && 'active')}
            data-view={mode}
            onClick={() => chooseView(mode)}
          >
            {VIEW_MODES[mode].label}
          </button>
        ))}
      </div>
      <Button id="btn-new-event" variant="primary" onClick={() => openEventModal(null, state.selectedDate)}>
        + 새 일정
      </Button>
      <div class="calendar-filters">
        <TextInput
          id="calendar-search"
          type="search"
          placeholder="일정 · 거래처 · 장소 검색"
          value={searchQuery}
          onChange={(text) => {
            // Only the state is written; the field gets its text back as searchQuery, which is how
            // it empties when a pill clears the search.
            state.searchQuery = text;
          }}
        />
        <div class="segmented">
          {(Object.keys(SCOPES) as CalendarView['scopeFilter'][]).map((scope) => (
            <label key={scope} class={cx('filter-pill', scope === scopeFilter && 'active')}>
              <input
                type="radio"
                name="scope-filter"
                value={scope}
                checked={scope === scopeFilter}
                onChange={() => chooseScope(scope)}
              />
              {SCOPES[scope]}
            </label>
          ))}
        </div>
        <Tools />
      </div>
    </div>
  );
};
