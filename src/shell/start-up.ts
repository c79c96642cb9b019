/** The steps that bring the page to life. `startApp` has their order. */

import { areRestoredLate, keepSettingsCopied } from '../core/device/settings-copy';
import { hostBridge } from '../core/host';
import { type State, state, type ViewMode } from '../core/state';
import { messageOf } from '../core/sync';
import { showToast } from '../core/toast';
import { textSetting } from './device-settings';
import type { StartStep } from './feature';

/**
 * Runs one step after the other. One that fails is reported, and the rest of the page still starts.
 * Only a step that takes time is awaited: each pause would redraw the frame with what has changed so far.
 */
export async function startUp(steps: readonly StartStep[]): Promise<void> {
  for (const step of steps) {
    try {
      const outcome = step();
      if (outcome instanceof Promise) await outcome;
    } catch (error) {
      console.error(`[start] ${step.name}`, error);
      showToast(`시작 중 문제가 생겼습니다: ${messageOf(error)}`, 'error');
    }
  }
}

/** Much of the page has read its settings by now, so it starts again with those that were lost. */
export async function restoreSettings() {
  try {
    const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    // Once only: a browser that loses them at each start would never show the calendar.
    if ((await areRestoredLate()) && start?.type !== 'reload') {
      location.reload();
      await new Promise(() => {});
    }
    keepSettingsCopied();
  } catch (error) {
    // A copy that can't be read now mustn't be replaced either.
    console.warn('[settings] copy not read:', error);
  }
}

export async function readHostConfig() {
  state.config = (await hostBridge()?.getConfig?.()) ?? {};
}

let endStart: () => void;
/** Runs a step without holding up the start. */
export const started = new Promise<void>((resolve) => {
  endStart = resolve;
});

const awaited: Promise<void>[] = [];
/** What must be done before input is taken. The start goes on meanwhile, and the page draws. */
export const holdInputUntil = (done: Promise<void>) => void awaited.push(done);

/** `aria-busy` tells screen readers and automation that the rows weren't loaded yet. */
export async function reportReady() {
  await Promise.all(awaited);
  document.getElementById('app-root')!.removeAttribute('aria-busy');
  endStart();
}

const VIEWS: readonly ViewMode[] = ['month', '2weeks', 'week', 'day'];
const SCOPES: readonly State['scopeFilter'][] = ['all', 'shared', 'personal'];
const oneOf = <T extends string>(known: readonly T[], text: string): T =>
  known.find((each) => each === text) ?? known[0]!;

export function restoreViewSettings() {
  state.viewMode = oneOf(VIEWS, textSetting('zodaz_view_mode', 'viewMode', ''));
  state.scopeFilter = oneOf(SCOPES, textSetting('zodaz_scope_filter', 'scopeFilter', ''));
  const memoScope = textSetting('zodaz_memo_scope', 'memoScope', 'work');
  state.memoScope = memoScope === 'trash' ? 'work' : memoScope;
  state.selectedPostitColor = textSetting('zodaz_postit_color', 'selectedPostitColor', '#fef08a');
}
