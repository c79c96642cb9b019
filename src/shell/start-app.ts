import { redrawRequested } from '../core/app-events';
import { command } from '../core/command';
import { renderAll } from '../core/redraw';
import { emptySlots } from '../core/slot';
import { listenToOtherWindows, loadStoreLocally } from '../core/store';
import { initSupabaseConnection, learnCloudVersions, setupMobileSyncLifecycle } from '../core/sync';
import type { Feature, Shortcut } from './feature';
import { drawFrame } from './frame';
import { keepBadgeAway } from './hosting-badge';
import { restoreLayout } from './layout';
import { readHostConfig, reportReady, restoreViewSettings, startUp } from './start-up';
import { drawActiveTab } from './tabs';
import { MobileThemeSheet } from './theme-sheet';
import { restoreLook } from './themes';
import { restoreWindowState } from './window-controls';

command('emptySlots', emptySlots);

function listenForShortcuts(shortcuts: readonly Shortcut[]) {
  document.addEventListener('keydown', (event) => {
    const modifiers = [
      (event.ctrlKey || event.metaKey) && 'Ctrl',
      event.altKey && 'Alt',
      event.shiftKey && 'Shift',
    ];
    const pressed = [...modifiers.filter(Boolean), event.code].join('+');
    const shortcut = shortcuts.find(({ keys }) => keys === pressed);
    if (!shortcut) return;
    event.preventDefault();
    shortcut.run();
  });
}

/** The firm's month stands before the cloud is asked: a slow network delays nothing but the sync. */
export async function startApp(features: readonly Feature[]): Promise<void> {
  const all = <T>(pick: (feature: Feature) => readonly T[] | undefined) =>
    features.flatMap((feature) => pick(feature) ?? []);
  for (const feature of features) feature.wrap?.();
  redrawRequested.on(drawActiveTab);

  // Before anything is drawn, so that the window doesn't change its colours before the user's eyes.
  restoreLook();
  drawFrame({
    tabs: all(({ tabs }) => tabs),
    titleBarButtons: all(({ titleBarButtons }) => titleBarButtons),
    PhoneHeader: features.find(({ PhoneHeader }) => PhoneHeader)?.PhoneHeader ?? (() => null),
    layers: [MobileThemeSheet, ...all(({ layers }) => layers)],
  });
  await startUp([
    keepBadgeAway,
    readHostConfig,
    restoreLook,
    restoreLayout,
    restoreWindowState,
    restoreViewSettings,
    ...all(({ prepare }) => prepare),
    loadStoreLocally,
    learnCloudVersions,
    renderAll,
    ...all(({ start }) => start),
    () => listenForShortcuts(all(({ shortcuts }) => shortcuts)),
    listenToOtherWindows,
    reportReady,
    ...all(({ beforeConnect }) => beforeConnect),
    initSupabaseConnection,
    setupMobileSyncLifecycle,
    ...all(({ afterConnect }) => afterConnect),
  ]);
}
