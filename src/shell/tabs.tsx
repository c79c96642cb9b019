/*
 * Shows one of several screens at a time and keeps users out of those meant for administrators.
 * `TabbedScreens` stores the given tabs in this module and draws all their screens at once;
 * afterwards a switch only moves the `active` class between the elements. The key of the open tab
 * is kept here too, and `drawActiveTab` uses it to fill that tab alone.
 */
import type { ComponentType } from 'preact';
import { command } from '../core/command';
import { renderAll } from '../core/redraw';
import { state } from '../core/state';
import { showToast } from '../core/toast';

export interface Tab {
  key: string;
  label: string;
  Screen: ComponentType;
  /** Fills the tab's tables: when it is opened, and after every change of the data while it is open. */
  draw?: () => void;
  adminOnly?: boolean;
}

/**
 * Empty until `TabbedScreens` has been drawn; until then `switchTab` finds no tab and does
 * nothing.
 */
let tabs: readonly Tab[] = [];
let active = 'calendar';

/**
 * Without a current user an `adminOnly` tab is refused, as there is no role to compare.
 */
const isAllowed = (tab: Tab) => !tab.adminOnly || state.currentUser?.role === 'admin';

export const drawActiveTab = () => tabs.find(({ key }) => key === active)?.draw?.();

/**
 * Changes the classes in the document directly and checks no rights; `switchTab` does that before
 * it calls this.
 */
function showTab(key: string) {
  active = key;
  for (const button of document.querySelectorAll<HTMLElement>('.tab-btn')) {
    button.classList.toggle('active', button.dataset.tab === key);
  }
  for (const panel of document.querySelectorAll('.tab-panel')) {
    panel.classList.toggle('active', panel.id === `tab-${key}`);
  }
}

export const switchTab = command('switchTab', (key: string) => {
  const tab = tabs.find((each) => each.key === key);
  if (!tab) return;
  if (!isAllowed(tab)) {
    showToast('👑 관리자(Admin) 전용 메뉴입니다.', 'warn');
    return;
  }
  // The key must change before the redraw, for `drawActiveTab` looks up whichever tab is active at
  // that moment.
  showTab(key);
  renderAll();
});

/** Hides what the current user may not open, and leaves it when it is open. */
export function applyTabRights() {
  for (const tab of tabs) {
    const button = document.querySelector<HTMLElement>(`.tab-btn[data-tab="${tab.key}"]`);
    if (button) button.hidden = !isAllowed(tab);
    // If an administrator's tab is open when the user becomes somebody without that role, the
    // calendar takes its place.
    if (tab.key === active && !isAllowed(tab)) showTab('calendar');
  }
}

const activeClass = (name: string, key: string) => (key === active ? `${name} active` : name);

/** Drawn once. A single screen needs no tabs. */
export function TabbedScreens({ tabs: given }: { tabs: readonly Tab[] }) {
  tabs = given;
  return (
    <>
      {tabs.length > 1 && (
        <nav class="main-tabs">
          {tabs.map(({ key, label }) => (
            <button
              key={key}
              type="button"
              class={activeClass('tab-btn', key)}
              data-tab={key}
              onClick={() => switchTab(key)}
            >
              {label}
            </button>
          ))}
        </nav>
      )}
      {tabs.map(({ key, Screen }) => (
        <section key={key} id={`tab-${key}`} class={activeClass('tab-panel', key)}>
          <Screen />
        </section>
      ))}
    </>
  );
}
