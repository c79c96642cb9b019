/*
 * Draws the phone's bottom menu and remembers whether the post-it board is in front. The board
 * shares the home tab with the calendar, so a flag beside the active tab tells the two apart. Menu
 * entry, back button and body class all follow that flag.
 */
import { useLayoutEffect } from 'preact/hooks';
import { callCommand } from '../../core/command';
import { isRegionFilled } from '../../shell/contributions';
import { useFrame } from '../../shell/frame/use-frame';
import { Label } from '../../shell/label';
import {
  activeTabKey,
  HOME_TAB,
  isOnMenu,
  menuInFront,
  studioSidebarNav,
  switchTab,
} from '../../shell/navigation';
import { cx, isPhoneLayout, observable, useBackButton, useObservable, usePhoneLayout } from '../../ui';
import { addJob, closeMobileDaySheet } from './day-sheet';

const isPostitMode = observable(false);

/** Brings the board into sight: on a phone it is a tab of its own. */
export function showPostits(): void {
  closeMobileDaySheet();
  switchTab(HOME_TAB);
  // Set after `switchTab`: once `leavePostits` has wrapped it, each switch clears the flag, so the
  // other order would leave the board at once. In a wide layout the flag stays false.
  isPostitMode.set(isPhoneLayout());
}

/** Leaves the post-it board when another part of the phone's screen opens a tab. */
export const leavePostits = () =>
  switchTab.wrap('postits', (inner, key) => {
    isPostitMode.set(false);
    inner(key);
  });

/**
 * Both are functions, so whether an entry exists is asked at each render.
 */
const toMenu = (key: string) => ({ open: () => studioSidebarNav(key), exists: () => isOnMenu(key) });

const ITEMS = [
  { key: 'calendar', label: '🗓️ 달력', ...toMenu('calendar') },
  {
    key: 'postit',
    label: '📌 포스트잇',
    open: showPostits,
    exists: () => isRegionFilled('postit-board'),
  },
  { key: 'agenda', label: '📋 일정목록', ...toMenu('agenda') },
  { key: 'clients', label: '🏢 거래처/동선', ...toMenu('clients') },
  { key: 'users', label: '👤 내정보', open: () => callCommand('openLoginModal'), exists: () => true },
];

function Nav() {
  useFrame();
  const isPostits = useObservable(isPostitMode);
  useLayoutEffect(() => {
    document.body.classList.toggle('m-postit-mode', isPostits);
  }, [isPostits]);
  // The board counts as away although its tab is the home tab, so the back button leads from it to
  // the calendar.
  const isAway = isPostits || activeTabKey() !== HOME_TAB;
  useBackButton(() => {
    isPostitMode.set(false);
    switchTab(HOME_TAB);
  }, isAway);
  const current = isPostits ? 'postit' : menuInFront();
  return (
    <nav id="mobile-bottom-nav" aria-label="메뉴">
      {ITEMS.filter(({ exists }) => exists()).map(({ key, label, open }) => (
        <button
          key={key}
          class={cx('m-nav-item', key === current && 'active')}
          data-mtab={key}
          aria-current={key === current ? 'page' : undefined}
          onClick={() => {
            closeMobileDaySheet();
            // Needed for entries such as 'users', which open a dialog without switching the tab.
            if (key !== 'postit') isPostitMode.set(false);
            open();
          }}
        >
          <Label text={label} />
        </button>
      ))}
      {/* In the menu, because above the month it would lie on the last days. */}
      <button id="mobile-fab-add" aria-label="새 일정" onClick={addJob}>
        +
      </button>
    </nav>
  );
}

export const PhoneNav = () => (usePhoneLayout() ? <Nav /> : null);
