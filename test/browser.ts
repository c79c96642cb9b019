/** The built page in a plain browser, without host or cloud. Tests use it through `openPage` (page.ts). */
import { once } from 'node:events';
import fs from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { type Browser, type BrowserContext, type BrowserContextOptions, chromium } from 'playwright-core';
import { findChromium, LETTERS_AS_ON_SCREEN, TOOLBAR_FEATURES } from '../desktop-standin/browser';
import type { Role, StoreLists } from '../src/core/types';
import { TODAY, USERS, WORKSPACE } from './fixtures';
import { goTo, pageIsReady } from './loading';
import { addOpenPage } from './open-pages';
import { PATIENCE } from './patience';
import { isTestRun, LESS_OVERHEAD, READING_AHEAD } from './switches';
import { recordToasts } from './toasts';

export interface PageOptions extends Partial<StoreLists> {
  /** Who is logged in: the first user with this role. */
  role?: Role;
  /** Where the clock starts; it runs on, and `page.clock` moves it. `real` leaves the clock alone. */
  now?: string | 'real';
  /** 390 × 844 with touch, over plain HTTP: not a secure context. */
  phone?: boolean;
  /** Off by default, because requests that pass through it escape the context's routes. */
  serviceWorker?: boolean;
  workspaceName?: string;
  viewport?: { width: number; height: number };
  /** Entries of localStorage at the first start. */
  storage?: Record<string, string>;
  /** Appended to the page's address, such as `?ws=code`. */
  search?: string;
  /** Runs before the page loads: routes, init scripts, permissions. */
  setUp?: (context: BrowserContext) => Promise<unknown>;
}

/**
 * How Playwright's own runner can hand a context from test to test: everything in it is cleared, but its renderer
 * keeps the compiled script, so that the next page takes half the time. There is one such context in a browser.
 */
interface ReusingBrowser extends Browser {
  _newContextForReuse(options: BrowserContextOptions): Promise<BrowserContext>;
  _disconnectFromReusedContext(reason: string): Promise<void>;
  /** Leads to Playwright's other half, which runs in this process. */
  _connection: { toImpl(context: BrowserContext): { setStorageState(): Promise<void> } };
}

const appDir = path.resolve(import.meta.dirname, '..', process.env['PROGRAM_DIR'] ?? 'build');
const TYPES: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' };
/** A store of more characters than this doesn't fit into localStorage. */
const LARGEST_SEED = 2_000_000;

/**
 * Playwright would empty the browser's cache along with the storage. The page's script and its fonts are then fetched,
 * decoded and unpacked for each test, which takes longer than all else that the page does at its start.
 */
async function clearStorage(browser: ReusingBrowser, context: BrowserContext, origin: string) {
  browser._connection.toImpl(context).setStorageState = async () => {};
  await context.clearCookies();
  const session = await context.newCDPSession(context.pages()[0] ?? (await context.newPage()));
  const storageTypes = 'indexeddb,cache_storage,file_systems,service_workers';
  await session.send('Storage.clearDataForOrigin', { origin, storageTypes });
  await session.detach();
  // The page's process keeps these two in its memory: only it can clear them in time.
  return context.addInitScript(() => {
    if (window !== window.top) return;
    localStorage.clear();
    sessionStorage.clear();
  });
}

let withoutArgs: string[] = [];

/** They take room, as they do for the user. Call it before the first page is opened. */
export function showScrollBars(): void {
  withoutArgs = ['--hide-scrollbars'];
}

interface Running {
  server: http.Server;
  browser: ReusingBrowser;
  port: number;
  /** Whether a test has the context that is handed on. */
  isReusedOpen: boolean;
}
/** The process keeps it, not this module, which each test file gets anew. */
const BROWSER = Symbol.for('the browser of the pages');
const kept = globalThis as { [BROWSER]?: Promise<Running> };

/** One that can't start, or has crashed, takes no later test with it. */
const forget = () => {
  kept[BROWSER] = undefined;
};

async function start(): Promise<Running> {
  const server = http.createServer((request, response) => {
    const { pathname } = new URL(request.url!, 'http://localhost');
    const file = path.join(appDir, decodeURIComponent(pathname));
    fs.readFile(file, (error, content) => {
      const type = TYPES[path.extname(file)] ?? 'application/octet-stream';
      const headers = { 'content-type': type, ...(isTestRun && { 'cache-control': 'max-age=3600' }) };
      response.writeHead(error ? 404 : 200, headers).end(content);
    });
  });
  await once(server.listen(0, '127.0.0.1').unref(), 'listening');
  const browser = (await chromium.launch({
    executablePath: findChromium(),
    ignoreDefaultArgs: withoutArgs,
    args: [
      LETTERS_AS_ON_SCREEN,
      ...LESS_OVERHEAD,
      '--host-resolver-rules=MAP phone.test 127.0.0.1, MAP * ~NOTFOUND, EXCLUDE 127.0.0.1',
      // This list replaces Playwright's own, so it repeats what the tests need of that.
      `--disable-features=${TOOLBAR_FEATURES},HttpsUpgrades,HttpsFirstBalancedModeAutoEnable,PaintHolding,AvoidUnnecessaryBeforeUnloadCheckSync,MediaRouter,OptimizationHints,${READING_AHEAD}`,
    ],
  })) as ReusingBrowser;
  browser.on('disconnected', forget);
  return { server, browser, port: (server.address() as AddressInfo).port, isReusedOpen: false };
}

export async function closeBrowser(): Promise<void> {
  const running = await kept[BROWSER];
  await running?.browser.close();
  running?.server.close();
}

/**
 * Opens the page in a context of its own. `errors` collects uncaught errors and those that the page logs.
 * A test's page has no animations to wait for, and may get the context of the page before it.
 */
export async function launchPage(options: PageOptions = {}, isTest = false) {
  const { role = 'admin', now = `${TODAY}T07:00:00+09:00`, phone = false, search = '' } = options;
  const { users = Object.values(USERS), events = [], memos, clients, emailLogs, auditLogs } = options;
  kept[BROWSER] ??= start().catch((cause) => {
    forget();
    throw cause;
  });
  const running = await kept[BROWSER];
  const { browser, port } = running;
  const origin = `http://${phone ? 'phone.test' : '127.0.0.1'}:${port}`;

  const eventsJson = JSON.stringify(events);
  const fits = eventsJson.length < LARGEST_SEED;
  const lists = { users, events: fits ? events : [], memos, clients, emailLogs, auditLogs };
  const storage = {
    zodaz_workspace_id: WORKSPACE,
    zodaz_workspace_name: options.workspaceName ?? '한빛광고기획',
    zodaz_current_user_id: users.find((user) => user.role === role)?.id ?? '',
    [`zodaz_calendar_db_${WORKSPACE}`]: JSON.stringify({ saveCount: 1, workspaceId: WORKSPACE, ...lists }),
    ...options.storage,
  };
  const contextOptions: BrowserContextOptions = {
    viewport: options.viewport ?? (phone ? { width: 390, height: 844 } : { width: 1180, height: 820 }),
    isMobile: phone,
    hasTouch: phone,
    serviceWorkers: options.serviceWorker ? 'allow' : 'block',
    locale: 'ko-KR',
    timezoneId: 'Asia/Seoul',
    reducedMotion: isTest ? 'reduce' : 'no-preference',
  };
  const mayReuse = isTest && !running.isReusedOpen && !options.serviceWorker;
  if (mayReuse) running.isReusedOpen = true;
  // A page that was still loading when its test ended can't always be cleared.
  const reused = mayReuse
    ? await browser._newContextForReuse(contextOptions).catch(() => undefined)
    : undefined;
  if (mayReuse && !reused) running.isReusedOpen = false;
  const context = reused ?? (await browser.newContext(contextOptions));
  context.setDefaultTimeout(PATIENCE);
  // What clearing a context leaves as it was.
  if (reused) await Promise.all([context.setOffline(false), context.clearPermissions()]);
  const clearing = reused && (await clearStorage(browser, context, origin));
  if (now !== 'real') await context.clock.install({ time: new Date(now) });
  await recordToasts(context);
  await options.setUp?.(context);

  const page = context.pages()[0] ?? (await context.newPage());
  addOpenPage(page);
  // Playwright's `storageState` writes from another tab, whose entries may arrive after this one has read them.
  const seed = await page.addInitScript((entries) => {
    if (window === window.top) Object.assign(localStorage, entries);
  }, storage);
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message));
  page.on('console', (message) => {
    // Nothing outside this machine can be reached, and nothing at all while a test is offline, which the browser logs by itself.
    const isNetwork = /^Failed to load resource|ERR_INTERNET_DISCONNECTED$/.test(message.text());
    // Playwright tries its own init scripts in sandboxed frames too.
    const isSandbox = message.text().startsWith("Blocked script execution in 'about:srcdoc'");
    if (message.type() === 'error' && !isNetwork && !isSandbox) errors.push(message.text());
  });
  await page.goto(`${origin}/src/index.html${search}`);
  await Promise.all([seed.dispose(), clearing?.dispose()]);
  if (errors.length) throw new Error(`The page failed at its start:\n${errors.join('\n')}`);
  await pageIsReady(page);
  if (!fits) {
    await page.evaluate(async (json) => {
      const commands = window as unknown as Record<string, (...args: unknown[]) => Promise<unknown>>;
      await commands['batchUpsertToCloud']!('cal_events', JSON.parse(json));
      await commands['saveStoreLocally']!(true);
    }, eventsJson);
  }
  const close = async () => {
    if (!reused) return context.close();
    // It would run on until the next test takes its context, and sync and count beside that. A page may also be gone.
    await goTo(page, 'about:blank').catch(() => {});
    await browser._disconnectFromReusedContext('The test has ended');
    running.isReusedOpen = false;
  };
  return { page, errors, close };
}
