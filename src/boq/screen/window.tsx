/** The studio's window: header, figures, tabs, and the tab that is open. */
import { type ComponentType, render } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { cx } from '../../ui/classes';
import { isComposing } from '../../ui/forms/keys';
import { useFocusTrap } from '../../ui/modal/focus-trap';
import { Icon, quietEmoji } from '../../ui/quiet-emoji';
import type { BoqCostResult } from '../model/engine';
import { won } from '../model/numbers';
import { onOtherWindowsWrite } from '../model/storage';
import { page, toast } from '../page';
import { BillTab } from './bill-tab';
import { CostTab } from './cost-tab';
import { cancelQuestions } from './dialogs';
import { Button } from './fields';
import { Header } from './header';
import { PriceTab } from './price-tab';
import { ProcurementTab } from './procurement-tab';
import { SavedPrices } from './saved-prices';
import {
  drawWith,
  getStudioUiTheme,
  lastRemoval,
  reloadRecords,
  renderStudioBody,
  showTab,
  studio,
  type TabKey,
} from './studio';
import css from './studio.css?inline';
import { jumpToSection, SummaryTab } from './summary-tab';
import { UnitCostTab } from './unit-cost-tab';
import { VaultTab } from './vault-tab';

/**
 * The element is looked up by this id wherever the window is drawn, closed or checked for being
 * open. The selector in bringToFront spells the same id out, so the two must change together.
 */
const MODAL = 'zodaz-boq-modal';

/**
 * The order of these entries is the order of the buttons in TabBar, and their keys are the tab
 * names that isTab lets through.
 */
const TABS: Record<TabKey, [label: string, Tab: ComponentType]> = {
  boq: ['📋 공종별내역서 (작성)', BillTab],
  ilwi: ['🧩 일위대가 & 목록', UnitCostTab],
  danga: ['💰 단가대비표', PriceTab],
  pps: ['🌐 조달청 실시간 API', ProcurementTab],
  summary: ['📊 공종별집계표', SummaryTab],
  cost: ['🧮 원가계산서 & 표지', CostTab],
  io: ['📥 엑셀학습 · 보관함', VaultTab],
};

/**
 * KpiBar uses the label as the key of its box, so no two labels may be alike. The accent is the
 * name of a CSS variable: 'blue' becomes var(--blue).
 */
const figures = (result: BoqCostResult): [label: string, amount: number, accent: string][] => [
  ['직접공사비 (재료+노무+경비)', result.directTotal, 'blue'],
  ['제경비 + 일반관리비 + 이윤', result.overheadSubtotal + result.generalAdmin + result.profit, 'violet'],
  ['순공사비 합계 (도급액 · VAT포함)', result.contractPrice, 'green'],
  ['관급자재비', result.govMatAmt, 'amber'],
  ['총 공사비 (표지 기준)', result.grandTotal, 'gold'],
];

const KpiBar = () => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls sideways on a phone
  <div id="nb-kpi-bar" tabIndex={0}>
    {figures(studio.computed).map(([label, amount, accent]) => (
      <div key={label} class="nb-kpi" style={{ '--figure': `var(--${accent})` }}>
        <span>{label}</span>
        <b class="nb-num">{won(amount)}</b>
      </div>
    ))}
  </div>
);

const TabBar = () => (
  <div id="nb-tabs-bar">
    {Object.entries(TABS).map(([key, [label]]) => (
      <button
        key={key}
        class={cx('nb-tab', key === studio.activeTab && 'active')}
        aria-pressed={key === studio.activeTab}
        data-nbtab={key}
        onClick={() => showTab(key as TabKey)}
      >
        {quietEmoji(label)}
      </button>
    ))}
    <span class="nb-hint">
      <Icon emoji="💡" /> A4 가로 자동 맞춤 · 매 페이지 제목 반복 인쇄 지원
    </span>
  </div>
);

/**
 * Drops exactly this removal, by identity, so that others of the same name can still be undone,
 * and then runs its own undo before the redraw.
 */
function putBack(removal: NonNullable<ReturnType<typeof lastRemoval>>) {
  studio.removals = studio.removals.filter((each) => each !== removal);
  removal.putBack();
  renderStudioBody();
}

function Removed() {
  const removal = lastRemoval();
  if (!removal) return null;
  return (
    <p class="nb-notice nb-saved-prices" role="status">
      <span>[{removal.name || '이름 없는 품목'}] 삭제했습니다.</span>
      <Button onClick={() => putBack(removal)}>↩️ 되돌리기</Button>
    </p>
  );
}

function Studio() {
  const box = useRef<HTMLDivElement>(null);
  useFocusTrap(box);
  // Registered once for each mounting of the window. If closeOnBack returns a function, Preact
  // runs it when clear unmounts the tree.
  useLayoutEffect(() => page.closeOnBack?.(close), []);
  const [, Tab] = TABS[studio.activeTab];
  return (
    <div
      ref={box}
      class="nb-box"
      role="dialog"
      aria-modal="true"
      aria-labelledby="nb-title"
      tabIndex={-1}
      onKeyDown={(event) => {
        // An Escape that something inside the window has already used, or that belongs to a
        // syllable still being composed, must not close the whole studio.
        if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return;
        // The page would take it for a modal of its own underneath.
        event.preventDefault();
        close();
      }}
    >
      <Header onClose={close} />
      <KpiBar />
      <TabBar />
      <SavedPrices />
      <Removed />
      <div id="nb-body">
        <Tab key={studio.activeTab} />
      </div>
    </div>
  );
}

/**
 * Builds the window at the first call and returns the same element afterwards, so the styles and
 * the observer are added once. It starts hidden, and drawWindow draws nothing until the class is
 * taken off.
 */
function ensureStudioModal(): HTMLElement {
  const existing = document.getElementById(MODAL);
  if (existing) return existing;
  const style = document.createElement('style');
  style.id = 'zodaz-boq-studio-css';
  style.textContent = css;
  document.head.append(style);
  const modal = document.createElement('div');
  modal.id = MODAL;
  modal.className = 'hidden';
  // The window and the questions over it are drawn apart.
  modal.append(document.createElement('div'));
  document.body.append(modal);
  // The page hides it too, when another firm or user takes over the window.
  new MutationObserver(() => void (modal.classList.contains('hidden') && clear(modal))).observe(modal, {
    attributeFilter: ['class'],
  });
  return modal;
}

const LEVEL = 8650;
const BELOW_THE_VIEWER = 99_989;

/** In front of the modals that the page has open; those that it opens later come in front of the studio. */
function bringToFront(modal: HTMLElement): void {
  // Only levels written in an element's own style are found. One without a usable number counts as
  // 0.
  const open = document.querySelectorAll<HTMLElement>('[style*="z-index"]:not(.hidden, #zodaz-boq-modal)');
  const levels = [...open].map(({ style }) => Number(style.zIndex) || 0);
  const level = Math.max(LEVEL, ...levels.map((each) => each + 1));
  // With a page modal open at 9000 the studio gets 9001; with none above 8649 it gets 8650. The
  // cap wins over both.
  modal.style.zIndex = String(Math.min(level, BELOW_THE_VIEWER));
}

/**
 * A redraw that arrives after closing ends here; otherwise it would fill the hidden window again
 * after clear had emptied it.
 */
function drawWindow(): void {
  const modal = document.getElementById(MODAL);
  if (!modal || modal.classList.contains('hidden')) return;
  modal.classList.toggle('nb-light', getStudioUiTheme() === 'light');
  render(<Studio />, modal.firstElementChild!);
}

/**
 * Hiding is all that closing does itself: the observer on the class then calls clear, just as it
 * does when the page hides the window.
 */
const close = () => ensureStudioModal().classList.add('hidden');

/**
 * Unmounting lets the tabs run their cleanups and drops their local state, so the next opening
 * mounts them anew.
 */
function clear(modal: HTMLElement): void {
  cancelQuestions();
  render(null, modal.firstElementChild!);
}

onOtherWindowsWrite(() => {
  // A closed studio needs no reload here, because opening it reads the records anyway.
  const isOpen = document.getElementById(MODAL)?.matches(':not(.hidden)');
  if (isOpen) reloadRecords().then(renderStudioBody, (error) => console.warn('[boq]', error));
});

/**
 * Asks for own keys only, so that a word such as 'toString' isn't taken for a tab.
 */
const isTab = (key: unknown): key is TabKey => typeof key === 'string' && Object.hasOwn(TABS, key);

export async function openZodazBoqStudioModal(tab?: string): Promise<void> {
  // Only an explicit false stops here; a page without this check goes on. The callback keeps the
  // tab that was asked for.
  if (page.hasFinancePermission?.() === false) {
    page.promptFinanceUnlock?.('내역서·일위대가·단가대비표 열람', () => openZodazBoqStudioModal(tab));
    return;
  }
  drawWith(drawWindow);
  try {
    // The records come before the window: if reading them fails, the user gets the message and no
    // window is shown or brought forward.
    await reloadRecords();
  } catch (error) {
    toast(`저장된 내역서를 읽지 못했습니다. 잠시 후 다시 열어 주세요. ${(error as Error).message}`, 'error');
    return;
  }
  const modal = ensureStudioModal();
  bringToFront(modal);
  modal.classList.remove('hidden');
  // An unknown or omitted tab leaves the studio on the one it had.
  if (isTab(tab)) studio.activeTab = tab;
  renderStudioBody();
}

export { jumpToSection };
