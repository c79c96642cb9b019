/** Which tab and which workspace modal is in front. */

import { command } from '../core/command';
import { renderAll } from '../core/data/redraw';
import { pageValue } from '../core/observable';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import { closeModal, isModalOpen, modalClosed, modalOpening, openModals } from '../ui';
import { contributed } from './contributions';
import type { Tab } from './feature';
import { frameChanged } from './frame/use-frame';
import { syncStudioSidebarModalOffset } from './look/docking';

export const HOME_TAB = 'calendar';

/** When the last of these closes, the menu returns to the tab beneath. */
const FULL_AREA_MODALS = [
  'ocr-receipt-modal',
  'purchase-statement-manager-modal',
  'giro-bill-manager-modal',
  'quote-statement-manager-modal',
  'settlement-modal',
  'client-history-modal',
  'trash-modal',
  'route-modal',
  'work-items-modal',
  'user-manual-modal',
  'mesuro-modal',
  'design-proof-studio-modal',
  'sign-calc-permit-modal',
];
const WORKSPACE_MODALS = [
  ...FULL_AREA_MODALS,
  'designer-pelmo-hub-modal',
  'photo-report-modal',
  'photo-card-studio-modal',
];

let activeTab = HOME_TAB;
let activeMenu = HOME_TAB;

export const allTabs = () => contributed(({ tabs }) => tabs);
export const tabOf = (key: string) => allTabs().find((tab) => tab.key === key);
export const menuActionOf = (key: string) => contributed(({ menu }) => menu?.[key])[0];
export const menuPillOf = (key: string) => contributed(({ menuPills }) => menuPills?.[key])[0]?.();
export const isOnMenu = (key: string) => Boolean(tabOf(key) ?? menuActionOf(key));

export const activeTabKey = () => activeTab;

/** The entries of modals that a command opens too. The others name theirs with `setActiveStudioMenu`. */
const ENTRY_OF_MODAL: Record<string, string | undefined> = {
  'ocr-receipt-modal': 'ocr',
  'settlement-modal': 'settlement',
  'photo-report-modal': 'photo_report',
  'photo-card-studio-modal': 'photo_report',
  'designer-pelmo-hub-modal': 'designer_hub',
};

/** The entry to highlight. A module that didn't open, for want of the PIN, isn't in front. */
export function menuInFront(): string {
  const front = openModals.get().findLast((id) => WORKSPACE_MODALS.includes(id));
  return front ? (ENTRY_OF_MODAL[front] ?? activeMenu) : activeTab;
}

/** For a screen that changes what it shows, as the statement manager does between its two sides. */
export function setActiveStudioMenu(key: string) {
  activeMenu = key;
  frameChanged.emit();
}

pageValue('activeStudioMenu', () => activeMenu, setActiveStudioMenu);

export function followModals() {
  openModals.on(() => frameChanged.emit());
  modalOpening.on(() => syncStudioSidebarModalOffset());
  modalClosed.on((id) => {
    if (FULL_AREA_MODALS.includes(id) && !FULL_AREA_MODALS.some(isModalOpen)) setActiveStudioMenu(activeTab);
  });
}

export const closeStudioWorkspaceModals = command('closeStudioWorkspaceModals', () => {
  for (const id of WORKSPACE_MODALS) closeModal(id);
});

const isAllowed = (tab: Tab) => !tab.adminOnly || state.currentUser?.role === 'admin';

export const switchTab = command('switchTab', (key: string) => {
  const tab = tabOf(key);
  if (!tab) return;
  if (!isAllowed(tab)) return showToast('👑 관리자(Admin) 전용 메뉴입니다.', 'warn');
  closeStudioWorkspaceModals();
  activeTab = key;
  setActiveStudioMenu(key);
  renderAll();
});

/** A screen that only administrators see is left when another user logs in. */
export function leaveForbiddenTab() {
  const tab = tabOf(activeTab);
  if (tab && !isAllowed(tab)) switchTab(HOME_TAB);
}

export const studioSidebarNav = command('studioSidebarNav', (key: string, party?: string) => {
  if (tabOf(key)) {
    switchTab(key);
    return;
  }
  closeStudioWorkspaceModals();
  setActiveStudioMenu(key);
  menuActionOf(key)?.(party);
  syncStudioSidebarModalOffset();
});
