/*
 * Starts the page from a list of features, to which it adds its own shell feature. Registration
 * comes first, because menu entries, wraps and start steps are all read from what was contributed.
 * The saved look is then applied and the frame drawn, and the remaining steps go to `startUp`,
 * which runs them one at a time in the order given. Storage is loaded and drawn well before the
 * connection to the cloud is set up.
 */
import { redrawRequested, userChanged } from '../core/app-events';
import { command } from '../core/command';
import { keepReadAhead } from '../core/data/read-ahead';
import { renderAll } from '../core/data/redraw';
import { emptySlots } from '../core/slot';
import { listenToOtherWindows, loadStoreLocally } from '../core/store';
import { initSupabaseConnection, learnCloudVersions, setupMobileSyncLifecycle } from '../core/sync';
import { hasFinancePermission } from '../core/user/rights';
import {
  closeModal,
  followPhoneKeyboard,
  installMobileAccidentalTapShield,
  keepTapsAimed,
  passDatesWithOneTab,
} from '../ui';
import { contributed, registerFeatures } from './contributions';
import { holdEarlyPresses } from './early-presses';
import type { Feature } from './feature';
import { drawFrame } from './frame/frame';
import { keepBadgeAway } from './frame/hosting-badge';
import { restorePanelSwap } from './frame/side-panel';
import { workspaceChips } from './frame/title-bar';
import { restorePageState, restoreWindowState } from './frame/window-controls';
import { evaluatePortraitMode, restoreLayout } from './look/layout';
import { MobileThemeSheet } from './look/theme-sheet';
import { restoreLook } from './look/themes';
import { ensureMenuEntry } from './menu';
import { followModals, leaveForbiddenTab } from './navigation';
import { lookCard, settingsTab } from './settings';
import { listenForShortcuts } from './shortcuts';
import { readHostConfig, reportReady, restoreSettings, restoreViewSettings, startUp } from './start-up';

command('emptySlots', emptySlots);

function closeMoneyModals(): void {
  // With the right to see finances the windows stay open; without it, every window that a feature
  // lists under `moneyModals` is closed.
  if (hasFinancePermission()) return;
  for (const id of contributed(({ moneyModals }) => moneyModals)) closeModal(id);
}

const shell: Feature = {
  name: 'shell',
  tabs: [settingsTab],
  settings: [lookCard],
  layers: [MobileThemeSheet],
  titleBarChips: workspaceChips,
  // Runs once, before the frame is drawn. The open tab is checked after a change of user and also
  // at each requested redraw.
  wrap() {
    followModals();
    userChanged.on(leaveForbiddenTab);
    redrawRequested.on(leaveForbiddenTab);
    window.addEventListener('resize', () => evaluatePortraitMode());
  },
};

/** Draws the month from this device's copy before it asks the cloud, so a slow network delays only the sync. */
export async function startApp(features: readonly Feature[]): Promise<void> {
  // `contributed` is read from the next line on, so the features must be registered by now. The
  // shell stands first in the list.
  registerFeatures([shell, ...features]);
  contributed(({ tabs }) => tabs).forEach(ensureMenuEntry);
  for (const wrap of contributed(({ wrap }) => wrap)) wrap();
  userChanged.on(closeMoneyModals);

  // From localStorage before anything is drawn, so that nothing jumps; again once the host has answered.
  const restoreAppearance = [restoreLook, restoreLayout, restorePanelSwap, restorePageState];
  // These same four functions are listed again in the steps below, after `readHostConfig`, so each
  // must bear being run twice.
  for (const restore of restoreAppearance) restore();
  drawFrame();
  holdEarlyPresses();
  // The contributed steps are spread into the list before the first step runs, so a step can't add
  // another one to this start. A step that throws or rejects doesn't keep the later ones from
  // running.
  await startUp([
    restoreSettings,
    keepBadgeAway,
    () => installMobileAccidentalTapShield(document, window),
    () => keepTapsAimed(document),
    followPhoneKeyboard,
    passDatesWithOneTab,
    readHostConfig,
    ...restoreAppearance,
    restoreWindowState,
    restoreViewSettings,
    ...contributed(({ prepare }) => prepare),
    loadStoreLocally,
    learnCloudVersions,
    renderAll,
    ...contributed(({ start }) => start),
    keepReadAhead,
    listenForShortcuts,
    listenToOtherWindows,
    reportReady,
    ...contributed(({ beforeConnect }) => beforeConnect),
    // First, for without a network the attempt to connect takes half a minute.
    setupMobileSyncLifecycle,
    initSupabaseConnection,
    ...contributed(({ afterConnect }) => afterConnect),
  ]);
}
