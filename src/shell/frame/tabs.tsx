import { useMemo } from 'preact/hooks';
import { cx, ErrorBoundary } from '../../ui';
import type { Tab } from '../feature';
import { Label } from '../label';
import { hasSidebar } from '../look/themes';
import { isEntryLocked, MENU_ENTRIES, type MenuEntry } from '../menu';
import {
  activeTabKey,
  allTabs,
  HOME_TAB,
  isOnMenu,
  menuInFront,
  studioSidebarNav,
  tabOf,
} from '../navigation';
import { useFrame } from './use-frame';

/** A redraw of the frame leaves the screen alone: it follows its own data. */
const OpenScreen = ({ tab: { Screen } }: { tab: Tab }) =>
  useMemo(
    () => (
      <ErrorBoundary>
        <Screen />
      </ErrorBoundary>
    ),
    [Screen],
  );

/** The calendar stays mounted behind the other tabs: returning to it is instant, and it keeps its scroll position. */
export function TabPanels() {
  useFrame();
  return (
    <>
      {allTabs().map((tab) => {
        const isActive = tab.key === activeTabKey();
        return (
          <section
            key={tab.key}
            id={`tab-${tab.key}`}
            class={isActive ? 'tab-panel active' : 'tab-panel'}
            aria-label={tab.label}
          >
            {(isActive || tab.key === HOME_TAB) && <OpenScreen tab={tab} />}
          </section>
        );
      })}
    </>
  );
}

function StripButton({ entry: { key, label, short } }: { entry: MenuEntry }) {
  const isActive = key === menuInFront();
  const isLocked = isEntryLocked(key);
  const tab = tabOf(key);
  return (
    <button
      class={cx('tab-btn', isActive && 'active', isLocked && 'entry-locked')}
      data-tab={tab?.key}
      aria-current={isActive ? 'page' : undefined}
      title={isLocked ? `${label} (대표·관리자 전용)` : label}
      onClick={() => studioSidebarNav(key)}
    >
      <Label text={`${label.split(' ')[0]} ${short}`} />
      {tab?.Counter && <tab.Counter />}
    </button>
  );
}

/** The menu of the looks that have no sidebar. */
export function TabStrip() {
  useFrame();
  if (hasSidebar()) return null;
  return (
    <nav class="main-tabs" aria-label="메뉴">
      {[...MENU_ENTRIES.values()]
        .filter(({ key }) => isOnMenu(key))
        .map((entry) => (
          <StripButton key={entry.key} entry={entry} />
        ))}
    </nav>
  );
}
