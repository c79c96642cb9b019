import { today } from '../../core/dates';
import { hostBridge } from '../../core/host';
import { debounceCall } from '../../core/redraw';
import { type State, state, type ViewMode } from '../../core/state';
import { keepSetting } from '../../shell/device-settings';
import { redrawCalendar, revealSelectedDay } from '../redraw';
import { eventOpener, redrawGrid } from '../slots';
import { movePeriod, showSelectedMonth, VIEW_MODES } from '../views';

const SCOPES: Record<State['scopeFilter'], string> = { all: '전체 보기', shared: '공용', personal: '개인' };

export function stepPeriod(direction: -1 | 1) {
  movePeriod(direction);
  redrawCalendar();
}

export function showToday() {
  state.selectedDate = today();
  showSelectedMonth();
  redrawCalendar();
  revealSelectedDay();
}

function chooseView(mode: ViewMode) {
  state.viewMode = mode;
  keepSetting('zodaz_view_mode', 'viewMode', mode);
  redrawGrid();
}

export function chooseScope(scope: State['scopeFilter']) {
  state.scopeFilter = scope;
  keepSetting('zodaz_scope_filter', 'scopeFilter', scope);
  redrawCalendar();
}

function search(text: string) {
  state.searchQuery = text;
  debounceCall('calendarSearch', redrawCalendar, 120);
}

function onDoubleClick(event: MouseEvent) {
  if (!(event.target as Element).closest('button, input, label, select')) void hostBridge()?.maximize?.();
}

export const Toolbar = ({ label }: { label: string }) => (
  <div class="calendar-toolbar" onDblClick={onDoubleClick}>
    <div class="period-nav">
      <h1 id="current-month-label">{label}</h1>
      <button
        id="btn-prev-month"
        type="button"
        class="icon-btn"
        title="이전 기간"
        onClick={() => stepPeriod(-1)}
      >
        ◀
      </button>
      <button id="btn-today" type="button" class="btn" onClick={showToday}>
        오늘
      </button>
      <button
        id="btn-next-month"
        type="button"
        class="icon-btn"
        title="다음 기간"
        onClick={() => stepPeriod(1)}
      >
        ▶
      </button>
    </div>
    <input
      id="calendar-search"
      type="search"
      placeholder="일정 · 거래처 · 장소 검색"
      value={state.searchQuery}
      onInput={(event) => search(event.currentTarget.value)}
    />
    <div class="segmented">
      {(Object.keys(SCOPES) as State['scopeFilter'][]).map((scope) => (
        <label key={scope} class={scope === state.scopeFilter ? 'filter-pill active' : 'filter-pill'}>
          <input
            type="radio"
            name="scope-filter"
            value={scope}
            checked={scope === state.scopeFilter}
            onChange={() => chooseScope(scope)}
          />
          {SCOPES[scope]}
        </label>
      ))}
    </div>
    <div class="segmented">
      {(Object.keys(VIEW_MODES) as ViewMode[]).map((mode) => (
        <button
          key={mode}
          type="button"
          class={mode === state.viewMode ? 'view-mode-btn active' : 'view-mode-btn'}
          data-view={mode}
          onClick={() => chooseView(mode)}
        >
          {VIEW_MODES[mode].label}
        </button>
      ))}
    </div>
    {eventOpener.isFilled && (
      <button
        id="btn-new-event"
        type="button"
        class="btn btn-primary"
        onClick={() => eventOpener(null, state.selectedDate)}
      >
        + 새 일정
      </button>
    )}
  </div>
);
