import { render } from 'preact';
import { safeColor } from '../../core/colors';
import { state } from '../../core/state';
import { manualCloudSyncNow } from '../../core/sync';
import { showToast } from '../../core/toast';
import { Chip } from '../../shell/frame';
import { isPhoneLayout } from '../../shell/layout';
import { loginOpener, workspaceOpener } from '../../shell/slots';
import { openMobileThemeSheet } from '../../shell/theme-sheet';
import { chooseScope, showToday, stepPeriod } from '../toolbar';

function toggleSearch() {
  if (!document.body.classList.toggle('m-search-open')) return;
  setTimeout(() => document.getElementById('calendar-search')?.focus(), 60);
}

function clearFilter() {
  state.searchQuery = '';
  chooseScope('all');
  showToast('🔍 검색/분류 필터가 해제되어 전체 일정이 표시됩니다.');
}

const ClearFilterButton = () => {
  const query = state.searchQuery.trim();
  if (!query && state.scopeFilter === 'all') return null;
  return (
    <button id="m-btn-clear-filter" type="button" class="chip" onClick={clearFilter}>
      {query ? `'${query}' 해제 ✕` : '필터해제 ✕'}
    </button>
  );
};

/** The frame of the phone's header; the calendar fills it, for it names the period shown. */
export const PhoneHeader = () => <header class="mobile-top-header" />;

export function renderPhoneHeader(label: string) {
  const header = document.querySelector('.mobile-top-header');
  if (!header || !isPhoneLayout()) return;
  const user = state.currentUser;
  render(
    <>
      <div class="m-row">
        <button
          id="m-btn-prev"
          type="button"
          class="icon-btn"
          title="이전 기간"
          onClick={() => stepPeriod(-1)}
        >
          ‹
        </button>
        <button id="m-month-label-btn" type="button" onClick={showToday}>
          <span id="m-current-month-label">{label}</span>
        </button>
        <button
          id="m-btn-next"
          type="button"
          class="icon-btn"
          title="다음 기간"
          onClick={() => stepPeriod(1)}
        >
          ›
        </button>
        <span class="m-spacer" />
        <button id="m-btn-today" type="button" class="btn" onClick={showToday}>
          오늘
        </button>
        <button id="m-btn-toggle-search" type="button" class="icon-btn" title="검색" onClick={toggleSearch}>
          🔍
        </button>
      </div>
      <div class="m-row m-tools">
        <ClearFilterButton />
        <Chip id="m-btn-workspace-switch" class="chip" title="회사 캘린더 전환" opens={workspaceOpener}>
          🏠 <span id="m-workspace-short-name">{state.workspaceName}</span>
        </Chip>
        <Chip id="m-btn-user-switch" class="chip" title="사용자 전환" opens={loginOpener}>
          <i id="m-user-dot" class="dot" style={`background:${safeColor(user?.color, '#38bdf8')}`} />
          <span id="m-user-short-name">{user?.name}</span>
        </Chip>
        <button id="m-btn-theme-picker" type="button" class="chip" onClick={openMobileThemeSheet}>
          🎨 테마
        </button>

        <button id="m-btn-cloud-sync" type="button" class="chip" onClick={() => manualCloudSyncNow()}>
          🔄 동기화
        </button>
      </div>
    </>,
    header,
  );
}
