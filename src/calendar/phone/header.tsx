/*
 * Draws the top bar of the phone layout: workspace and user, the shown period with its stepping
 * buttons, a search toggle and a sheet of tools. Whether the search and the tool sheet are open is
 * held in two module-level observables, while the query and the scope live in the shared `state`.
 * `Header` holds the subscriptions to the frame and the calendar view, and the small parts below
 * it read `state` afresh whenever it renders.
 */
import { useLayoutEffect } from 'preact/hooks';
import { callCommand } from '../../core/command';
import { calendarView, state } from '../../core/state';
import { manualCloudSyncNow } from '../../core/sync';
import { connectionStatus } from '../../core/sync/transfer/status';
import { showToast } from '../../core/toast';
import { hasFinancePermission } from '../../core/user/rights';
import { safeColor } from '../../core/values/colors';
import { Chips, contributed } from '../../shell/contributions';
import { addedButtons } from '../../shell/frame/title-bar';
import { useFrame } from '../../shell/frame/use-frame';
import { openMobileThemeSheet } from '../../shell/look/theme-sheet';
import { menuActionOf, switchTab, tabOf } from '../../shell/navigation';
import {
  Button,
  cx,
  Icon,
  observable,
  quietEmoji,
  SmallButton,
  useClosing,
  useObservable,
  usePhoneLayout,
} from '../../ui';
import { chooseScope } from '../toolbar/toolbar';
import { movePeriod, shownPeriodLabel, showToday } from '../views';

const isSearchOpen = observable(false);

/**
 * The search field isn't part of this button: it is found by its id, and a class on the body tells
 * the rest of the page that the search is open.
 */
function SearchButton() {
  const isOpen = useObservable(isSearchOpen);
  useClosing(() => isSearchOpen.set(false), isOpen);
  useLayoutEffect(() => {
    document.body.classList.toggle('m-search-open', isOpen);
    // Comes after the class is set, since a field that isn't displayed can't take the focus. On a
    // page without the field nothing happens.
    if (isOpen) document.getElementById('calendar-search')?.focus();
  }, [isOpen]);
  return <Button id="m-btn-toggle-search" icon="🔍" title="검색" onClick={() => isSearchOpen.set(!isOpen)} />;
}

/**
 * The query is emptied before `chooseScope` runs, so whatever that call draws already sees neither
 * filter.
 */
function clearFilter() {
  state.searchQuery = '';
  chooseScope('all');
  showToast('🔍 검색/분류 필터가 해제되어 전체 일정이 표시됩니다.');
}

/** Where larger letters leave no room for both, the year makes way for the month. */
function PeriodLabel() {
  // '2026년 3월' splits into '2026년 ' and '3월'; a label without a year leaves `year` undefined and
  // goes whole into `period`. Both groups may be empty, so any label of one line matches and the
  // `!` holds.
  const [, year, period] = /^(\d+년 )?(.*)$/.exec(shownPeriodLabel())!;
  return (
    <span id="m-current-month-label">
      {year && <span>{year}</span>}
      <span>{period}</span>
    </span>
  );
}

const ClearFilterButton = () => {
  // A query of nothing but blanks counts as none. With both filters set the chip names the query,
  // yet pressing it clears the scope too.
  const query = state.searchQuery.trim();
  if (!query && state.scopeFilter === 'all') return null;
  return (
    <button id="m-btn-clear-filter" class="chip" onClick={clearFilter}>
      {query ? `'${query}' 해제 ✕` : '필터해제 ✕'}
    </button>
  );
};

/** `key` is a key of the menu: a tool is there as soon as a feature supplies it. */
const TOOLS = [
  { key: 'briefing', label: '☀️ 오늘요약', id: 'm-btn-daily-briefing' },
  { key: 'calendar_pdf', label: '💬 달력PDF' },
  { key: 'ocr', label: '📸 명세표·지로OCR', isFinance: true },
  { key: 'settlement', label: '📒 매출처·명세표', isFinance: true },
  { key: 'giro', label: '🏛️ 지로·공과금', isFinance: true },
  { key: 'design_proof', label: '🎨 시안카드' },
  { key: 'photo_report', label: '📸 사진대지3초' },
  { key: 'mesuro', label: '📐 사진 실측기' },
  { key: 'sign_calc', label: '🧮 자재·허가만기' },
  { key: 'quote', label: '🧾 견적·명세서', isFinance: true },
  { key: 'settlement', label: '💰 장부·미수', isFinance: true },
  { key: 'designer_hub', label: '🎨 디자인소스' },
  { key: 'settings', label: '⚙️ 설정' },
  { key: 'audit', label: '🛡️ 백업·변경이력' },
  { key: 'manual', label: '📘 설명서' },
];

/**
 * The chips are keyed by label, because 'settlement' stands twice in `TOOLS` and a repeated key
 * would confuse the rendering.
 */
const Tools = () => (
  <div class="m-tools">
    <button id="m-btn-theme-picker" class="chip" onClick={() => openMobileThemeSheet()}>
      <Icon emoji="🎨" /> 테마
    </button>
    {TOOLS.map(({ key, label, id, isFinance }) => {
      // A tab goes before a menu action of the same key. A tool that has neither gets no chip, and
      // finance tools also need the permission.
      const open = tabOf(key) ? () => switchTab(key) : menuActionOf(key);
      if (!open || (isFinance && !hasFinancePermission())) return null;
      return (
        <button
          key={label}
          id={id}
          class={cx('chip', isFinance && 'm-finance-only-btn')}
          onClick={() => open()}
        >
          {quietEmoji(label)}
        </button>
      );
    })}
    {addedButtons.map(({ id, text, press }) => (
      <button key={id} class="chip" onClick={press}>
        {quietEmoji(text())}
      </button>
    ))}
    <button id="m-btn-cloud-sync" class="chip" onClick={() => void manualCloudSyncNow()}>
      {quietEmoji(connectionStatus().isSyncingByHand ? '⏳ 동기화...' : '🔄 동기화')}
    </button>
  </div>
);

const isSheetOpen = observable(false);
const closeSheet = () => isSheetOpen.set(false);

/** Whatever is pressed in it closes it. */
function ToolSheet() {
  const isOpen = useObservable(isSheetOpen);
  useClosing(closeSheet, isOpen);
  // Must stay below the hooks, which have to run in the same order whether the sheet is open or
  // not.
  if (!isOpen) return null;
  // A press bubbles up to this element after the pressed chip's own handler has run. That is why
  // the ✕ has no handler, and why a tool that stopped the event would leave the sheet open.
  return (
    <div class="bottom-sheet" onClick={closeSheet}>
      <section class="sheet-card" role="dialog" aria-labelledby="m-tools-title">
        <header>
          <h2 id="m-tools-title">도구</h2>
          <button class="icon-btn" aria-label="닫기">
            ✕
          </button>
        </header>
        <Tools />
      </section>
    </div>
  );
}

/**
 * The label falls back from the workspace's name to its id and then to fixed words; `||` passes
 * over empty strings as well. Both dialogs are called by command name, so their modules needn't be
 * imported here.
 */
const Identity = () => (
  <div class="m-row m-identity">
    <button
      id="m-btn-workspace-switch"
      title="회사 캘린더 전환"
      onClick={() => callCommand('openWorkspaceModal')}
    >
      <Icon emoji="🏠" />{' '}
      <span id="m-workspace-short-name">{state.workspaceName || state.workspaceId || '회사 전용코드'}</span>
    </button>
    <button
      id="m-btn-user-switch"
      class="chip"
      title="사용자 전환"
      onClick={() => callCommand('openLoginModal')}
    >
      <i id="m-user-dot" class="dot" style={{ background: safeColor(state.currentUser?.color, '#38bdf8') }} />
      <span id="m-user-short-name">{state.currentUser?.name}</span>
    </button>
    <Chips chips={contributed(({ phoneChips }) => phoneChips)} />
  </div>
);

/**
 * The two subscriptions serve the parts below as well: the clear button, for one, reads `state`
 * without subscribing to anything itself.
 */
function Header() {
  useFrame();
  useObservable(calendarView);
  return (
    <>
      <Identity />
      <div class="m-row m-period">
        <button id="m-month-label-btn" onClick={showToday}>
          <PeriodLabel />
        </button>
        <Button id="m-btn-prev" icon="‹" title="이전 기간" onClick={() => movePeriod(-1)} />
        <SmallButton id="m-btn-today" onClick={showToday}>
          오늘
        </SmallButton>
        <Button id="m-btn-next" icon="›" title="다음 기간" onClick={() => movePeriod(1)} />
        <SearchButton />
        <button id="m-btn-tools" class="chip" onClick={() => isSheetOpen.set(true)}>
          ☰ 도구
        </button>
      </div>
      <ClearFilterButton />
      <ToolSheet />
    </>
  );
}

/**
 * The frame element is there in every layout. `Header` is a component of its own, so its hooks run
 * only in the phone layout.
 */
export const PhoneHeader = () => (
  <header id="mobile-top-header" class="mobile-top-header">
    {usePhoneLayout() && <Header />}
  </header>
);
