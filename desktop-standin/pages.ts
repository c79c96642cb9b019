/** Pages come from three sides: the program makes one, a page opens one, or another client of the browser does. */
import { spawn } from 'node:child_process';
import crypto from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { app, hasScreen } from './app';
import { type Browser, findChromium, getBrowser } from './browser';
import type { DisplaySettings } from './screen';

/** A page in the browser, held back until everything is set up for it. */
export interface Target {
  targetId: string;
  sessionId: string;
  openerId?: string;
  url: string;
}

/** What the windows do with pages that come and go. */
export interface Watchers {
  /** True when the page was opened by one of the program's own. */
  opened(target: Target): boolean;
  closed(targetId: string): void;
}
let watchers: Watchers;
export function watchPages(by: Watchers): void {
  watchers = by;
}

/** Nobody has asked for these yet. */
const unclaimed = new Map<string, Target>();
let creating = 0;
let watching: Promise<Browser> | undefined;

async function watch(): Promise<Browser> {
  const browser = await getBrowser();
  browser.events.on('', (method, details) => {
    if (method === 'Target.targetDestroyed') watchers.closed(details.targetId);
    if (method !== 'Target.attachedToTarget') return;
    const { targetId, openerId, url } = details.targetInfo;
    const target = { targetId, openerId, url, sessionId: details.sessionId };
    if (watchers.opened(target)) return;
    unclaimed.set(targetId, target);
    if (!creating) void releaseUnclaimed();
  });
  const filter = [{ type: 'page' }];
  await browser.send('Target.setDiscoverTargets', { discover: true, filter });
  const how = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter };
  await browser.send('Target.setAutoAttach', how);
  return browser;
}

/** Another client's pages are none of the program's business. */
async function releaseUnclaimed(): Promise<void> {
  const browser = await getBrowser();
  for (const { targetId, sessionId } of unclaimed.values()) {
    unclaimed.delete(targetId);
    await browser.send('Runtime.runIfWaitingForDebugger', {}, sessionId);
    await browser.send('Target.detachFromTarget', { sessionId });
  }
}

/** A window without tabs and address bar: only a second start of the browser gives one. */
async function openOnScreen({ x, y, width, height }: Electron.Rectangle): Promise<string> {
  const url = `data:text/html,${crypto.randomUUID()}`;
  const place = [`--window-position=${x},${y}`, `--window-size=${width},${height}`];
  const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const profile = `--user-data-dir=${app.getPath('sessionData')}`;
  spawn(findChromium(false), [profile, ...sandbox, `--app=${url}`, ...place], { stdio: 'ignore' });
  for (let waited = 0; waited < 20_000; waited += 10) {
    const target = [...unclaimed.values()].find((each) => each.url === url);
    if (target) return target.targetId;
    await pause(10);
  }
  throw new Error('The browser opened no window');
}

/** The real displays; the browser tells them only to a page. */
export async function readScreens(): Promise<DisplaySettings[]> {
  const browser = await getBrowser();
  const page = { url: 'about:blank', newWindow: true, windowState: 'minimized' };
  const { targetId } = await browser.send('Target.createTarget', page);
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
  const { screenInfos } = await browser.send('Emulation.getScreenInfos', {}, sessionId);
  await browser.send('Target.closeTarget', { targetId });
  return screenInfos.map((info: Record<string, number>) => ({
    bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
    workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    scaleFactor: info.devicePixelRatio,
  }));
}

export async function createPage(bounds: Electron.Rectangle): Promise<Target> {
  creating += 1;
  try {
    watching ??= watch();
    const browser = await watching;
    const { x: left, y: top, width, height } = bounds;
    const page = { url: 'about:blank', newWindow: true, left, top, width, height };
    const targetId = hasScreen()
      ? await openOnScreen(bounds)
      : (await browser.send('Target.createTarget', page)).targetId;
    const target = unclaimed.get(targetId)!;
    unclaimed.delete(targetId);
    return target;
  } finally {
    creating -= 1;
    if (!creating) await releaseUnclaimed();
  }
}
