/** The installed Chromium, started with the first window and driven over a pipe: it ends when the pipe does. */
import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import fs from 'node:fs';
import path from 'node:path';
import type { Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { app, hasScreen, switches } from './app';
import places from './chromium.json';

type Params = Record<string, unknown>;
// biome-ignore lint/suspicious/noExplicitAny: what the browser answers is read where it is asked.
type Answer = any;

export interface Browser {
  process: ChildProcess;
  send(method: string, params?: Params, sessionId?: string): Promise<Answer>;
  /** Emits the browser's events by session, under the session's id; those of the browser itself under ''. */
  events: EventEmitter;
}

/** Where nobody looks at the browser's own window, the build without one serves: it starts pages in half the time. */
export function findChromium(isHeadless = true): string {
  const folders = (process.env['PATH'] ?? '').split(path.delimiter);
  const found = [...(isHeadless ? places.headless : []), ...places.complete]
    .flatMap((name) => (path.isAbsolute(name) ? [name] : folders.map((folder) => path.join(folder, name))))
    .find((file) => fs.existsSync(file));
  if (!found) throw new Error('No Chromium found. Install Chromium or Google Chrome.');
  return found;
}

/** The build without a window would fit letters to whole pixels, which the complete browser doesn't. */
export const LETTERS_AS_ON_SCREEN = '--font-render-hinting=none';

/** Parts of Chromium's own tool bar, which cost every window a renderer process that nobody sees. */
export const TOOLBAR_FEATURES =
  'WebUIOmniboxPopup,WebUIOmniboxAimPopup,WebUIOmniboxFullPopup,InitialWebUI,WebUIReloadButton,PreloadTopChromeWebUI,AimEnabled';
const DISABLED_FEATURES = `Translate,MediaRouter,BackForwardCache,LocalNetworkAccessChecks,${TOOLBAR_FEATURES}`;

function chromiumArguments(profile: string): string[] {
  const own: Record<string, string> = {
    'remote-debugging-pipe': '',
    'no-startup-window': '',
    'no-first-run': '',
    'no-default-browser-check': '',
    'password-store': 'basic',
    'accept-lang': 'ko-KR,ko,en-US',
    'disable-background-networking': '',
    'disable-component-update': '',
    'disable-popup-blocking': '',
    'disable-backgrounding-occluded-windows': '',
    'disable-renderer-backgrounding': '',
    'disable-background-timer-throttling': '',
    'allow-file-access-from-files': '',
    ...Object.fromEntries(switches),
    'user-data-dir': profile,
  };
  own['disable-features'] = [DISABLED_FEATURES, switches.get('disable-features')].filter(Boolean).join();
  if (!hasScreen()) Object.assign(own, { headless: '', 'screen-info': '{1920x1080}' });
  // Only root needs them here, and the browser warns in every window of a person who has them.
  delete own['no-sandbox'];
  delete own['disable-gpu-sandbox'];
  if (process.getuid?.() === 0) own['no-sandbox'] = '';
  return [
    LETTERS_AS_ON_SCREEN,
    ...Object.entries(own).map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`)),
  ];
}

/** A browser whose program was killed may still be writing: the folder is free when it has ended. */
async function freeProfile(profile: string): Promise<void> {
  const lock = path.join(profile, 'SingletonLock');
  const holder = fs.lstatSync(lock, { throwIfNoEntry: false }) && fs.readlinkSync(lock);
  const pid = Number(holder?.split('-').at(-1));
  const isOurs = () => {
    try {
      return fs.readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(profile);
    } catch {
      return false;
    }
  };
  for (let waited = 0; pid && isOurs(); waited += 50) {
    if (waited === 3000) process.kill(pid, 'SIGKILL');
    await pause(50);
  }
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket', 'DevToolsActivePort']) {
    fs.rmSync(path.join(profile, name), { force: true });
  }
}

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null;

function connect(child: ChildProcess): Browser {
  const [, , , input, output] = child.stdio as unknown as [null, null, null, Writable, NodeJS.ReadableStream];
  const events = new EventEmitter();
  const open = new Map<number, { resolve(answer: Answer): void; reject(error: Error): void }>();
  let count = 0;
  let parts: Buffer[] = [];

  output.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const message = JSON.parse(Buffer.concat([...parts, chunk.subarray(start, end)]).toString());
      parts = [];
      start = end + 1;
      const request = open.get(message.id);
      open.delete(message.id);
      // A listener that throws must not take the rest of the messages with it.
      if (!message.id)
        queueMicrotask(() => events.emit(message.sessionId ?? '', message.method, message.params));
      else if (message.error) request?.reject(new Error(message.error.message));
      else request?.resolve(message.result);
    }
    parts.push(chunk.subarray(start));
  });
  input.on('error', () => {});
  child.on('exit', () => {
    for (const { reject } of open.values()) reject(new Error('The browser has ended.'));
    open.clear();
  });

  return {
    process: child,
    events,
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        if (hasEnded(child)) {
          reject(new Error('The browser has ended.'));
          return;
        }
        count += 1;
        open.set(count, { resolve, reject });
        input.write(`${JSON.stringify({ id: count, method, params, sessionId })}\0`);
      }),
  };
}

async function start(): Promise<Browser> {
  const profile = app.getPath('sessionData');
  fs.mkdirSync(profile, { recursive: true });
  await freeProfile(profile);
  const child = spawn(findChromium(!hasScreen()), chromiumArguments(profile), {
    // In a group of its own: Ctrl+C reaches the program, which then closes its windows itself.
    detached: true,
    stdio: ['ignore', 'ignore', process.env['DESKTOP_STANDIN_LOG'] ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  });
  const failed = once(child, 'error').then(([error]) => Promise.reject(error));
  const browser = connect(child);
  child.once('exit', () => {
    if (!running) return;
    console.error('The browser has ended, and the program with it.');
    app.exit(1);
  });
  await Promise.race([browser.send('Browser.getVersion'), failed]);
  await browser.send('Browser.grantPermissions', {
    permissions: [
      'audioCapture',
      'clipboardReadWrite',
      'clipboardSanitizedWrite',
      'notifications',
      'videoCapture',
    ],
  });
  return browser;
}

let running: Promise<Browser> | undefined;
export const getBrowser = () => {
  running ??= start();
  return running;
};
/** The number of the browser's process, which is also its group's. */
export const browserPid = async () => (running ? (await running).process.pid : undefined);

export async function endBrowser(): Promise<void> {
  const browser = await running?.catch(() => undefined);
  running = undefined;
  if (!browser || hasEnded(browser.process)) return;
  const ended = once(browser.process, 'exit');
  browser.send('Browser.close').catch(() => {});
  if ((await Promise.race([ended, pause(5000, 'late', { ref: false })])) !== 'late') return;
  process.kill(-browser.process.pid!, 'SIGKILL');
  await ended;
}
