/** The program itself: its name, folders, command line, life and end. */
import { EventEmitter } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { makeEvent } from './event';
import { takeLock } from './lock';

const commandLineSwitches = () => {
  const switches = new Map<string, string>();
  for (const argument of process.argv.slice(1)) {
    const [, name, value = ''] = /^--([^=]+)(?:=(.*))?$/s.exec(argument) ?? [];
    if (name) switches.set(name, value);
  }
  return switches;
};
export const switches = commandLineSwitches();

const commandLine = {
  appendSwitch(name: string, value = '') {
    switches.set(name, value);
  },
  hasSwitch: (name: string) => switches.has(name),
  getSwitchValue: (name: string) => switches.get(name) ?? '',
  removeSwitch(name: string) {
    switches.delete(name);
  },
} satisfies Partial<Electron.CommandLine>;

/** An empty DISPLAY says "no screen" on every system. */
export const hasScreen = () =>
  !switches.has('headless') &&
  Boolean(process.env['DISPLAY'] ?? process.env['WAYLAND_DISPLAY'] ?? process.platform !== 'linux');

function defaultPath(name: string): string {
  const home = os.homedir();
  const configs =
    process.platform === 'win32'
      ? process.env['APPDATA']
      : (process.env['XDG_CONFIG_HOME'] ?? `${home}/.config`);
  const folders: Record<string, () => string> = {
    home: () => home,
    appData: () => configs ?? home,
    userData: () => path.join(app.getPath('appData'), app.getName()),
    sessionData: () => app.getPath('userData'),
    temp: () => os.tmpdir(),
    exe: () => process.execPath,
    module: () => process.execPath,
    logs: () => path.join(app.getPath('userData'), 'logs'),
    crashDumps: () => path.join(app.getPath('userData'), 'Crashpad'),
  };
  for (const name of ['Desktop', 'Documents', 'Downloads', 'Music', 'Pictures', 'Videos']) {
    folders[name.toLowerCase()] = () => path.join(home, name);
  }
  const folder = folders[name];
  if (!folder) throw new Error(`Failed to get '${name}' path`);
  return folder();
}

const paths = new Map<string, string>();
const loginItems = new Map<string, Electron.Settings>();
const loginItemKey = ({ path: file = process.execPath, args = [] }: Electron.Settings = {}) =>
  JSON.stringify([file, args]);

let state: 'imported' | 'starting' | 'ready' = 'imported';
let name = '';
let appPath = process.cwd();
let release: (() => void) | undefined;
let startsAgain = false;
let isQuitting = false;

/** What the windows do when the program ends; they say it themselves, so that `app` knows no window. */
export const atEnd = {
  /** Asks every window to close; false when one refuses. */
  closeWindows: async () => true,
  endBrowser: async () => {},
};

/** Ends with this code when it wants to be started again with the same command line. */
export const START_AGAIN = 75;

let ending: Promise<never> | undefined;
/** The windows that close on the way ask for an end once more: there is only one. */
const finish = (exitCode: number) => {
  ending ??= end(exitCode);
  return ending;
};

async function end(exitCode: number): Promise<never> {
  await atEnd.endBrowser().catch(console.error);
  app.emit('quit', makeEvent(), exitCode);
  release?.();
  process.exit(startsAgain ? START_AGAIN : exitCode);
}

const events = new EventEmitter();

export const app = Object.assign(events, {
  commandLine,
  isPackaged: false,
  /** Somebody at the other end can read records, answer dialogs and press keys. */
  isAttended: process.send !== undefined,

  whenReady: () =>
    state === 'ready'
      ? Promise.resolve()
      : new Promise<void>((resolve) => events.once('ready', () => resolve())),
  isReady: () => state === 'ready',

  getName: () => name || 'Electron',
  setName(text: string) {
    name = text;
  },
  getVersion: () => {
    const manifest = path.join(appPath, 'package.json');
    return fs.existsSync(manifest) ? String(JSON.parse(fs.readFileSync(manifest, 'utf8')).version) : '0.0.0';
  },
  getAppPath: () => appPath,
  getLocale: () => 'ko',
  setAppUserModelId() {},
  getPath: (of: string): string => paths.get(of) ?? defaultPath(of),
  setPath(of: string, folder: string) {
    defaultPath(of);
    if (!path.isAbsolute(folder)) throw new Error('Path must be absolute');
    if (!fs.existsSync(folder)) throw new Error(`Failed to set path: ${folder} does not exist`);
    paths.set(of, folder);
  },

  getLoginItemSettings: (options?: Electron.LoginItemSettingsOptions) => ({
    openAtLogin: loginItems.has(loginItemKey(options)),
  }),
  setLoginItemSettings(settings: Electron.Settings) {
    if (settings.openAtLogin) loginItems.set(loginItemKey(settings), settings);
    else loginItems.delete(loginItemKey(settings));
  },

  requestSingleInstanceLock(data?: unknown): boolean {
    const start = { argv: process.argv, cwd: process.cwd(), data };
    release ??= takeLock(app.getPath('userData'), start, (second) =>
      app.emit('second-instance', makeEvent(), second.argv, second.cwd, second.data),
    );
    return release !== undefined;
  },
  hasSingleInstanceLock: () => release !== undefined,
  releaseSingleInstanceLock() {
    release?.();
    release = undefined;
  },

  async quit() {
    if (isQuitting || ending) return;
    isQuitting = true;
    const asked = makeEvent();
    app.emit('before-quit', asked);
    if (asked.defaultPrevented || !(await atEnd.closeWindows())) {
      isQuitting = false;
      return;
    }
    const last = makeEvent();
    app.emit('will-quit', last);
    // The real runtime runs the listeners' promises before it takes another quit.
    await new Promise((resolve) => process.nextTick(resolve));
    isQuitting = false;
    if (!last.defaultPrevented) await finish(0);
  },
  exit: (exitCode = 0) => void finish(exitCode),
  relaunch() {
    startsAgain = true;
  },
});

export const loginItemList = () => [...loginItems.values()];

/** Nothing of the desktop can be used while the program is only starting. */
export function needsReady(what: string): void {
  if (state === 'starting') throw new Error(`${what} can't be used before the app is ready`);
}

/** Runs the program in a folder, as the real runtime does with the folder that it is given. */
export async function runProgram(
  folder: string,
  load: (main: string) => void,
  prepare: () => Promise<void>,
): Promise<void> {
  state = 'starting';
  appPath = path.resolve(folder);
  const {
    main,
    productName,
    name: packageName,
  } = JSON.parse(fs.readFileSync(path.join(appPath, 'package.json'), 'utf8'));
  name = productName ?? packageName;
  // A program without a window lives on until it quits.
  setInterval(() => {}, 2 ** 30);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, app.quit);
  process.on('disconnect', () => app.exit());
  load(path.join(appPath, main));
  await new Promise(setImmediate);
  if (isQuitting) return;
  await prepare();
  state = 'ready';
  app.emit('ready', makeEvent(), {});
}
