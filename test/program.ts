/** Starts the built program as a device of its own, drives its pages and plays the person at the PC. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { findChromium, LETTERS_AS_ON_SCREEN } from '../desktop-standin/browser';
import bundleStandin, { STANDIN } from '../desktop-standin/bundle.mjs';
import type { Control } from '../desktop-standin/control';
import { pageIsReady } from './loading';
import { addOpenPage } from './open-pages';
import { PATIENCE } from './patience';
import { LESS_OVERHEAD, LOCAL_ONLY, READING_AHEAD } from './switches';
import { recordToasts, recordToastsOn } from './toasts';

const root = path.resolve(import.meta.dirname, '..');
const CALENDAR = 'src/index.html';
let bundled: Promise<void> | undefined;

type Remote = {
  [Name in keyof Control]: (
    ...args: Parameters<Control[Name]>
  ) => Promise<Awaited<ReturnType<Control[Name]>>>;
};

export interface ProgramOptions {
  /** The device: what lies in this folder is there again at the next start. A new, empty one by default. */
  userDataDir?: string;
  /** More switches for the command line. */
  args?: string[];
  /** The folder with the built program; `build` by default, or the one that PROGRAM_DIR names. */
  appDir?: string;
  env?: Record<string, string>;
  /** Prepares the device's folder before the program starts. */
  init?: (userDataDir: string) => void;
}

export type Program = Awaited<ReturnType<typeof startProgram>>;

/** Ended and removed when the test file ends, however it does. */
const leftovers = new Set<() => void>();
function cleanUpAtExit(): void {
  process.on('exit', () => {
    for (const end of [...leftovers].reverse()) end();
  });
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, () => process.exit(1));
}

const killGroup = (pid: number | undefined) => {
  try {
    if (pid) process.kill(-pid, 'SIGKILL');
  } catch {
    // It has ended already.
  }
};

async function until<Found>(
  what: string,
  find: () => Found | undefined | Promise<Found | undefined>,
): Promise<Found> {
  for (const end = Date.now() + PATIENCE; Date.now() < end; await pause(20)) {
    const found = await find();
    if (found) return found;
  }
  throw new Error(`Waited in vain for ${what}`);
}

function remoteControl(child: ChildProcess): Remote {
  let count = 0;
  const call =
    (method: string) =>
    (...args: unknown[]) =>
      new Promise((resolve, reject) => {
        const id = ++count;
        const stop = () => {
          child.off('message', hear);
          child.off('exit', gone);
        };
        const hear = (message: { id?: number; value?: unknown; error?: string }) => {
          if (message.id !== id) return;
          stop();
          if (message.error === undefined) resolve(message.value);
          else reject(new Error(message.error));
        };
        const gone = () => {
          stop();
          reject(new Error(`The program ended before it answered "${method}"`));
        };
        child.on('message', hear);
        child.on('exit', gone);
        child.send({ id, method, args });
      });
  return new Proxy({} as Remote, { get: (_target, method) => call(String(method)) });
}

/** A folder for a device, which may start the program several times. */
export function newDevice(): string {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'program-'));
  leftovers.add(() => fs.rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 }));
  return folder;
}

const changedAt = (file: string) => fs.statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/**
 * The first start of a build prints the manual, which costs more than the start itself. Programs that start at the same
 * time would each print it, so one of them goes first. Returns how to let the others go on.
 */
async function waitForManual(appDir: string): Promise<() => void> {
  const manual = path.join(appDir, '누브라AI비서_사용설명서');
  const turn = `${manual}.pdf.printing`;
  const end = () => fs.rmSync(turn, { recursive: true, force: true });
  while (changedAt(`${manual}.pdf`) < changedAt(`${manual}.html`)) {
    try {
      fs.mkdirSync(turn);
      return end;
    } catch {
      // A process that was killed has left it.
      if (Date.now() - changedAt(turn) > PATIENCE) end();
      await pause(100);
    }
  }
  return () => {};
}

export async function startProgram(options: ProgramOptions = {}) {
  const appDir = path.resolve(root, options.appDir ?? process.env['PROGRAM_DIR'] ?? 'build');
  const letOthersStart = await waitForManual(appDir);
  return start(appDir, options).finally(letOthersStart);
}

/** The program's process, and all that it prints. */
async function launch(appDir: string, userDataDir: string, { args = [], env = {} }: ProgramOptions) {
  if (!bundled) cleanUpAtExit();
  bundled ??= bundleStandin();
  await bundled;
  const child = fork(
    STANDIN,
    [
      appDir,
      `--user-data-dir=${userDataDir}`,
      '--remote-debugging-port=0',
      LOCAL_ONLY,
      ...LESS_OVERHEAD,
      `--disable-features=${READING_AHEAD}`,
      ...args,
    ],
    // With an empty DISPLAY the program runs as on any PC, and its windows stay out of sight.
    {
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      env: { ...process.env, DISPLAY: '', DESKTOP_STANDIN_LOG: '1', ...env },
    },
  );
  let log = '';
  for (const stream of [child.stdout!, child.stderr!]) stream.on('data', (text) => (log += text));
  return { child, log: () => log };
}

/** As on a server: no window, and an address for browsers. */
export async function startWithoutScreen(userDataDir = newDevice()) {
  const appDir = path.resolve(root, process.env['PROGRAM_DIR'] ?? 'build');
  const letOthersStart = await waitForManual(appDir);
  const { child, log } = await launch(appDir, userDataDir, { args: ['--headless'] });
  const end = () => child.kill('SIGKILL');
  leftovers.add(end);
  const ended = once(child, 'exit');
  const address = await until('the address', () => /http:\S+/.exec(log())?.[0]).finally(letOthersStart);
  return {
    address,
    log,
    userDataDir,
    ended,
    async stop() {
      child.kill('SIGTERM');
      await ended;
      leftovers.delete(end);
    },
  };
}

async function start(appDir: string, options: ProgramOptions) {
  const userDataDir = options.userDataDir ?? newDevice();
  options.init?.(userDataDir);
  const portFile = path.join(userDataDir, 'DevToolsActivePort');
  fs.rmSync(portFile, { force: true });

  const { child, log } = await launch(appDir, userDataDir, options);
  const hasEnded = () => child.exitCode !== null || child.signalCode !== null;
  const ended = once(child, 'exit').then(([code]) => code as number | null);
  const standin = remoteControl(child);

  let browserPid: number | undefined;
  const end = () => {
    child.kill('SIGKILL');
    killGroup(browserPid);
  };
  leftovers.add(end);

  // A browser ends with its program. Its number may soon be that of another test's.
  child.on('exit', () => leftovers.delete(end));

  const connect = async () => {
    const port = await until('the browser', () => {
      if (hasEnded()) throw new Error('The program ended at its start');
      return fs.existsSync(portFile) && fs.readFileSync(portFile, 'utf8').split('\n')[0];
    });
    // The first start of a build prints the manual in a window of its own. Whoever touches it while it closes fails.
    ({ browserPid } = await until('the calendar alone', async () => {
      const records = await standin.records();
      return records.windows.length === 1 && records.windows[0]!.url.includes(CALENDAR) ? records : undefined;
    }));
    const browser: Browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    for (const context of browser.contexts()) {
      context.setDefaultTimeout(PATIENCE);
      await recordToasts(context);
    }
    const pages = () => browser.contexts().flatMap((context) => context.pages());
    const waitForWindow = (urlPart: string): Promise<Page> =>
      until(`a window with "${urlPart}"`, () => pages().find((page) => page.url().includes(urlPart)));
    const page = await waitForWindow(CALENDAR);
    addOpenPage(page);
    await page.emulateMedia({ reducedMotion: 'reduce' });
    // After a power cut the page may bring back its settings and start once more, with the recorder of its context.
    await recordToastsOn(page).catch((error) => {
      if (!/context was destroyed/.test(error.message)) throw error;
    });
    await pageIsReady(page);
    return { page, pages, waitForWindow };
  };
  const { page, pages, waitForWindow } = await connect().catch(async (cause) => {
    // What has happened to it may be on its way.
    await Promise.race([ended, pause(1000)]);
    const state = hasEnded() ? `ended (${child.exitCode ?? child.signalCode})` : 'runs';
    end();
    throw new Error(`${cause.message}\nThe program ${state} and has printed:\n${log()}`, {
      cause,
    });
  });

  return {
    page,
    pages,
    waitForWindow,
    standin,
    userDataDir,
    dataDir: path.join(userDataDir, 'nv_data'),
    /** All that the program has printed. */
    log,
    /** Waits until the program ends by itself; it gives 75 when it wants to be started again. */
    exitCode: () => ended,
    /** Ends the program as its own "quit" does. */
    async stop() {
      if (!hasEnded()) child.kill('SIGTERM');
      const isLate = await Promise.race([ended.then(() => false), pause(PATIENCE, true, { ref: false })]);
      end();
      leftovers.delete(end);
      if (isLate) throw new Error(`The program did not end:\n${log()}`);
    },
    /** A power cut: the program and its pages are gone within the moment. */
    async kill() {
      end();
      await ended;
      leftovers.delete(end);
    },
  };
}

/** A page as a phone shows it, without the desktop program around it. */
export async function openPhone(url: string): Promise<Page> {
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--no-sandbox', LETTERS_AS_ON_SCREEN, LOCAL_ONLY, ...LESS_OVERHEAD],
  });
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    isMobile: true,
    hasTouch: true,
    locale: 'ko-KR',
    reducedMotion: 'reduce',
  });
  context.setDefaultTimeout(PATIENCE);
  await recordToasts(context);
  const page = await context.newPage();
  addOpenPage(page);
  page.on('close', () => void browser.close());
  await page.goto(url);
  return page;
}
