import type { CalendarApp } from '../../main/channels';
import type { AppConfig } from '../../main/config-types';
import { state } from './state';
import { finishBeforeLeaving } from './user/work-under-way';

/**
 * The desktop host's bridge; none in a browser or on a phone. An update can bring a page that is newer
 * than the host it runs in, so every method may be missing.
 */
export const hostBridge = (): Partial<CalendarApp> | undefined =>
  (globalThis as { calendarApp?: Partial<CalendarApp> }).calendarApp;

export const isDesktop = () => hostBridge() !== undefined;

/** Whether the program has a window of its own. The calendar of a PC without a screen is shown by a browser. */
export const hasOwnWindow = () => hostBridge()?.minimize !== undefined;

/** Keeps settings in the host's file, which outlives the browser's storage. */
export async function saveHostConfig(change: Partial<AppConfig>): Promise<void> {
  const saving = hostBridge()?.saveConfig?.(change);
  if (saving) state.config = (await finishBeforeLeaving(saving)) ?? state.config;
}
