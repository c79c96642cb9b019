import type { CalendarApp } from '../../main/channels';

/**
 * The desktop host's bridge; none in a browser or on a phone. An update can bring a page that is newer
 * than the host it runs in, so every method may be missing.
 */
export const hostBridge = (): Partial<CalendarApp> | undefined =>
  (globalThis as { calendarApp?: Partial<CalendarApp> }).calendarApp;

export const isDesktop = () => hostBridge() !== undefined;
