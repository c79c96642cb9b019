/** What a test can read of the desktop and do on it, as the person at the PC would. */

import { loginItemList } from './app';
import { browserPid } from './browser';
import {
  answerDialog,
  calls,
  copyElsewhere,
  Menu,
  type MenuItem,
  readCopied,
  shortcuts,
  takenShortcuts,
  trays,
} from './desktop';
import { makeEvent } from './event';
import { changeDisplays, type DisplaySettings, moveCursor, screen } from './screen';
import { BrowserWindow } from './window';

export interface MenuRecord {
  label: string;
  type: string;
  checked: boolean;
  enabled: boolean;
  submenu?: MenuRecord[];
}

const menuRecord = (menu: Menu | null | undefined): MenuRecord[] =>
  (menu?.items ?? [])
    .filter((item) => item.visible)
    .map(({ label, type = 'normal', checked, enabled, submenu }) => ({
      label,
      type,
      checked,
      enabled,
      ...(submenu && { submenu: menuRecord(submenu) }),
    }));

const windowRecord = async (window: BrowserWindow) => ({
  id: window.id,
  title: await window.readTitle(),
  url: window.webContents.getURL(),
  bounds: window.getBounds(),
  minimumSize: window.getMinimumSize(),
  isVisible: window.isVisible(),
  isMinimized: window.isMinimized(),
  isFocused: window.isFocused(),
  isMovable: window.isMovable(),
  isResizable: window.isResizable(),
  isFlashing: window.isFlashing,
  isMuted: window.webContents.isAudioMuted(),
  ignoresMouse: window.ignoresMouse,
  /** "normal" when it isn't held above other windows. */
  level: window.level,
  opacity: window.getOpacity(),
  frame: window.options.frame ?? true,
  transparent: window.options.transparent ?? false,
});

/** A window may close while its title is being asked for. */
async function windowRecords() {
  const records = BrowserWindow.getAllWindows().map((window) =>
    windowRecord(window).catch((error) => (window.isDestroyed() ? [] : Promise.reject(error))),
  );
  return (await Promise.all(records)).flat();
}

const found = <Thing>(thing: Thing | undefined | null, what: string): Thing => {
  if (!thing) throw new Error(`There is no ${what}`);
  return thing;
};
const windowOf = (id: number) => found(BrowserWindow.fromId(id), `window ${id}`);
const tray = () => found([...trays].at(-1), 'tray icon');

const allItems = (menu: Menu | null | undefined): MenuItem[] =>
  (menu?.items ?? []).flatMap((item) => [item, ...allItems(item.submenu)]);

export const control = {
  async records() {
    return {
      windows: await windowRecords(),
      tray: trays.size ? { toolTip: tray().toolTip, menu: menuRecord(tray().menu) } : null,
      hasDefaultMenu: Menu.applicationMenu === undefined,
      shortcuts: [...shortcuts.keys()],
      notifications: calls.notifications.map(({ title, body, silent }) => ({ title, body, silent })),
      dialogs: calls.dialogs,
      shell: calls.shell,
      drags: calls.drags,
      loginItems: loginItemList(),
      displays: screen.getAllDisplays(),
      clipboard: await readCopied(),
      browserPid: await browserPid(),
    };
  },

  clickTray(event: 'click' | 'double-click' = 'click') {
    tray().emit(event);
  },
  /** Chooses an item of the tray's menu by its label or a part of it. */
  clickMenu(label: string) {
    found(
      allItems(tray().menu).find((item) => item.visible && item.label.includes(label)),
      `menu item "${label}"`,
    ).click();
  },
  pressShortcut(keys: string) {
    found(shortcuts.get(keys), `shortcut ${keys}`)();
  },
  /** Another program holds these keys from now on. */
  takeShortcut(keys: string) {
    takenShortcuts.add(keys);
  },
  /** `filePaths`, `filePath` or `response`; an empty record closes the dialog without a choice. */
  answerDialog,
  /** Clicks the newest notification, or the newest whose title contains the text. */
  clickNotification(title = '') {
    found(
      calls.notifications.findLast((each) => each.title.includes(title)),
      `notification "${title}"`,
    ).emit('click');
  },
  copyElsewhere,
  setDisplays(displays: DisplaySettings[]) {
    changeDisplays(displays);
  },
  setCursor(x: number, y: number) {
    moveCursor({ x, y });
  },
  /** Drags a window by its title bar or its edge, and lets it go. */
  moveWindow(id: number, bounds: Partial<Electron.Rectangle>) {
    const window = windowOf(id);
    window.setBounds(bounds);
    window.emit('width' in bounds || 'height' in bounds ? 'resized' : 'moved');
  },
  /** Windows asks whether it may shut down. True when the program holds it up. */
  askToEndSession(id: number) {
    const event = makeEvent();
    windowOf(id).emit('query-session-end', event);
    return event.defaultPrevented;
  },
  /** As Alt+F4 does. */
  closeWindow(id: number) {
    return windowOf(id).close();
  },
  /** Clicks into a window, or with 0 into another program. */
  focusWindow(id: number) {
    if (id) windowOf(id).focus();
    else BrowserWindow.getFocusedWindow()?.blur();
  },
  sendWindowMessage(id: number, message: number) {
    found(windowOf(id).messageHooks.get(message), `hook for message ${message}`)(
      Buffer.alloc(8),
      Buffer.alloc(8),
    );
  },
  crashPage(id: number) {
    windowOf(id)
      .webContents.command('Page.crash')
      .catch(() => {});
  },
};

export type Control = typeof control;
export type Records = Awaited<ReturnType<Control['records']>>;

/** Lets the process that started this one use the controls; without such a channel nobody can. */
export function obeyParent(): void {
  process.on(
    'message',
    async ({ id, method, args }: { id: number; method: keyof Control; args: never[] }) => {
      const answer = (result: object) => process.send?.({ id, ...result });
      try {
        const act = control[method] as (...args: never[]) => unknown;
        answer({ value: await act(...args) });
      } catch (error) {
        answer({ error: String(error) });
      }
    },
  );
}
