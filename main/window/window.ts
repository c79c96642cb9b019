/** The calendar's window on the desktop: its place, its modes, its keys and where its links lead. */

import path from 'node:path';
import { app, BrowserWindow, globalShortcut, screen, shell, type WebContents } from 'electron';
import { applyAutoLaunch } from '../auto-launch';
import { loadConfig, saveConfig } from '../config';
import type { Bounds } from '../config-types';
import { emit, type Handlers } from '../handlers';
import { APP_DIR, host, isHeadless } from '../host';
import { refreshLoadedAppSnapshot } from '../update/update';
import { createTrayIcon } from './icon';
import {
  defaultBounds,
  fillsWorkArea,
  grownBounds,
  isClearlySmaller,
  MIN_SIZE,
  MINI_MIN_SIZE,
  miniWidgetBounds,
  opacityFrom,
  placeAtStart,
  restoredBounds,
} from './window-geometry';

/**
 * The program's own kind of maximizing, as the window is created with maximizable off. It is saved
 * as isWorkAreaMaximized; a drag, the mini widget or a second toggle ends it.
 */
let fillsScreen = false;
/**
 * Where a window that fills the screen goes back to; null as long as no clearly smaller place is
 * known.
 */
let restoreBounds: Bounds | null = null;
/**
 * Kept for this run only. After a start in the mini widget it is null, and leaving the widget
 * falls back to restoreBounds, then to the default place.
 */
let boundsBeforeMiniWidget: Bounds | null = null;
let isMiniWidget = false;
/** The widget's place before a document made it grow. */
let widgetBounds: Bounds | null = null;

const workAreaOf = (window: BrowserWindow) => screen.getDisplayMatching(window.getBounds()).workArea;

/**
 * Reads the saved state first, works out a place from it, creates the window hidden and attaches
 * its listeners. The page is loaded last, so that no event of its loading is missed.
 */
export function createWindow(): BrowserWindow {
  const config = loadConfig();
  host.windowOpacity = config.opacity || 0.92;
  host.isPinned = config.isPinned;
  fillsScreen = config.isWorkAreaMaximized === true;
  restoreBounds = config.restoreBounds ?? null;

  const saved = config.bounds ?? {};
  // The zeros only help to find the screen. placeAtStart gets the saved values with their gaps, so
  // that it can tell a missing size from a small one.
  const { x, y = 0, width = 0, height = 0 } = saved;
  const display =
    typeof x === 'number' ? screen.getDisplayMatching({ x, y, width, height }) : screen.getPrimaryDisplay();
  // Every screen counts here: a title bar that has its middle on a neighbouring one can still be
  // reached.
  const workAreas = screen.getAllDisplays().map((each) => each.workArea);
  const bounds = placeAtStart(saved, display.workArea, workAreas);

  const window = new BrowserWindow({
    ...bounds,
    title: '누브라 AI 비서 - 바탕화면 투명 달력',
    icon: createTrayIcon(),
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    hasShadow: true,
    alwaysOnTop: host.isPinned,
    resizable: true,
    maximizable: false,
    minWidth: MIN_SIZE.width,
    minHeight: MIN_SIZE.height,
    show: false,
    webPreferences: {
      preload: path.join(APP_DIR, 'bridge.js'),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: false,
    },
  });
  // Set before the listeners, because saveBoundsSoon, setClickThroughMode and others find the
  // window through host.
  host.mainWindow = window;

  // Once only, so that a page loaded again after a crash doesn't throw the window back to its
  // place at the start.
  window.once('ready-to-show', () => {
    // On a busy PC the page has made it the mini widget by now.
    if (!isMiniWidget) window.setBounds(fillsScreen ? display.workArea : bounds);
    window.webContents.setAudioMuted(false);
    window.setOpacity(host.windowOpacity);
    reveal(window);
    if (host.isPinned) window.setAlwaysOnTop(true);
    // Goes through the function instead of just setting the flag, so that the window, the page and
    // the tray menu all learn of the lock.
    if (config.isClickThrough) setClickThroughMode(true);
  });
  window.webContents.on('did-finish-load', refreshLoadedAppSnapshot);
  // Keeps the title given above, whatever the page calls itself.
  window.on('page-title-updated', (event) => event.preventDefault());
  window.on('move', saveBoundsSoon);
  window.on('resize', saveBoundsSoon);
  // Closing means hiding, unless the program is quitting. The state is saved in both cases, before
  // the window can go.
  window.on('close', (event) => {
    saveWindowState();
    if (host.isQuitting) return;
    event.preventDefault();
    window.hide();
  });
  window.on('closed', () => {
    host.mainWindow = null;
  });
  // Windows ends a program without any quit event. So its shutdown is held up by an ordinary quit, in which the
  // page sends its last changes and they are written; a forced one gives as much time as it gives.
  window.on('query-session-end', (event) => {
    event.preventDefault();
    app.quit();
  });
  window.on('session-end', () => app.quit());
  if (process.platform === 'win32') {
    const WM_NCLBUTTONDBLCLK = 0x00a3;
    // A double-click on the title area comes as this Windows message. The short delay lets Windows
    // finish with it before the size changes.
    window.hookWindowMessage(WM_NCLBUTTONDBLCLK, () => setTimeout(toggleMaximizeWorkArea, 10));
  }

  keepLinksOutside(window.webContents);
  keepPageAlive(window);
  registerGlobalShortcuts();
  loadPage(window);
  return window;
}

function loadPage(window: BrowserWindow): void {
  window.loadFile(path.join(APP_DIR, 'src', 'index.html')).catch((error) => {
    console.error('Page load error:', error);
  });
}

function keepPageAlive(window: BrowserWindow): void {
  // A crashed page is loaded again into the same window after 600 ms. By then the window may have
  // been closed, hence the check.
  window.webContents.on('render-process-gone', (_event, details) => {
    if (details.reason === 'clean-exit') return;
    console.error('[Renderer Gone]', details);
    setTimeout(() => {
      if (!window.isDestroyed()) loadPage(window);
    }, 600);
  });
  window.on('unresponsive', () => console.warn('[Renderer Unresponsive] Waiting for recovery...'));
}

const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

function openOutside(address: string): void {
  shell.openExternal(address).catch((error) => console.error('Browser launch error:', error));
}

/**
 * Links in the page may also lead to the phone or mail program; the handler openExternalUrl
 * accepts web addresses alone.
 */
const leadsOutside = (address: string) => isWebAddress(address) || /^(tel|mailto):/i.test(address);

/**
 * Links open in the user's browser, phone or mail program. The window never navigates away from the program's
 * page, not even when a file is dropped on it.
 */
function keepLinksOutside(contents: WebContents): void {
  contents.on('will-navigate', (details) => {
    // Loading the same address again is let through. Anything else is cancelled, and a file:
    // address from a dropped file then opens nowhere.
    if (details.url === contents.getURL()) return;
    details.preventDefault();
    if (leadsOutside(details.url)) openOutside(details.url);
  });
  // Outside addresses go to the user's browser and get no window. Others, such as the blank window
  // that a page writes a document into, open as an ordinary framed window.
  contents.setWindowOpenHandler(({ url }) => {
    if (leadsOutside(url)) {
      openOutside(url);
      return { action: 'deny' };
    }
    return {
      action: 'allow',
      overrideBrowserWindowOptions: {
        width: 980,
        height: 920,
        frame: true,
        transparent: false,
        backgroundColor: '#ffffff',
        autoHideMenuBar: true,
        alwaysOnTop: host.isPinned,
        show: !isHeadless(),
        // What the page writes into such a window is a document: it gets no bridge.
        webPreferences: { preload: undefined },
      },
    };
  });
  // A window opened by the page gets the same rules, and so do the windows opened from that one.
  contents.on('did-create-window', (opened) => keepLinksOutside(opened.webContents));
}

/**
 * A headless run takes the same paths as any other, but its window stays hidden.
 */
function reveal(window: BrowserWindow): void {
  if (!isHeadless()) window.show();
}

export function bringForward(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore();
  reveal(window);
  window.focus();
}

export function showMainWindow(): void {
  if (host.mainWindow) bringForward(host.mainWindow);
}

export function toggleMainWindow(): void {
  if (host.mainWindow?.isVisible()) host.mainWindow.hide();
  else showMainWindow();
}

/**
 * The place and the flag are saved together, so that a start doesn't take a filled screen for a
 * size the user chose.
 */
const geometry = (window: BrowserWindow) => ({
  bounds: window.getBounds(),
  isWorkAreaMaximized: fillsScreen,
  restoreBounds,
});

let boundsTimer: NodeJS.Timeout | undefined;
/**
 * Moving and resizing send events in quick succession; each one restarts the wait, so the file is
 * written 120 ms after the last.
 */
function saveBoundsSoon(): void {
  clearTimeout(boundsTimer);
  boundsTimer = setTimeout(() => {
    const window = host.mainWindow;
    // A minimized window reports a place off the screen on Windows, which must not become the
    // saved one.
    if (window && !window.isMinimized()) saveConfig(geometry(window));
  }, 120);
}

/**
 * Writes at once, without the wait of saveBoundsSoon, because the window is about to be hidden or
 * closed.
 */
function saveWindowState(): void {
  const window = host.mainWindow;
  if (!window || window.isMinimized()) return;
  saveConfig({
    ...geometry(window),
    opacity: host.windowOpacity,
    isPinned: host.isPinned,
    isClickThrough: host.isClickThrough,
  });
}

/** The window has no frame of its own to drag: it follows the cursor until the page says stop. */
let dragPoll: NodeJS.Timeout | undefined;

function startWindowDrag(): void {
  const window = host.mainWindow;
  if (!window || host.isClickThrough) return;
  // Ends a drag whose stop never came; otherwise two timers would move the window.
  stopWindowDrag();
  const start = screen.getCursorScreenPoint();
  const from = window.getBounds();
  dragPoll = setInterval(() => {
    if (window.isDestroyed() || host.isClickThrough) return stopWindowDrag();
    const cursor = screen.getCursorScreenPoint();
    // Measured from the start of the drag, not from the last step, so rounding can't add up. With
    // the cursor moved from (500, 20) to (530, 10), a window at (100, 80) goes to (130, 70).
    const dx = cursor.x - start.x;
    const dy = cursor.y - start.y;
    if (dx === 0 && dy === 0) return;
    // An unsteady click of up to 6 pixels doesn't end the filled state; 7 pixels do.
    if (Math.max(Math.abs(dx), Math.abs(dy)) > 6) fillsScreen = false;
    // With the size given each time, a scaled screen can't let the window grow while it moves.
    window.setBounds({ ...from, x: from.x + dx, y: from.y + dy });
  }, 12);
}

/**
 * May be called with no drag under way: clearing an unset timer does nothing. While the window
 * fills the screen its place isn't saved here.
 */
function stopWindowDrag(): void {
  clearInterval(dragPoll);
  if (host.mainWindow && !fillsScreen) saveConfig({ bounds: host.mainWindow.getBounds() });
}

/** The lock holds the window's place and size; clicks reach the page all the same. */
export function setClickThroughMode(wanted?: boolean): boolean {
  // Without an argument the lock is flipped, as Alt+L does.
  host.isClickThrough = wanted ?? !host.isClickThrough;
  const window = host.mainWindow;
  if (!window) return host.isClickThrough;
  // A drag under way has to end before the lock holds the window.
  stopWindowDrag();
  window.setIgnoreMouseEvents(false);
  window.setMovable(!host.isClickThrough);
  window.setResizable(!host.isClickThrough);
  emit(window, 'onClickThroughChanged', host.isClickThrough);
  saveConfig({ isClickThrough: host.isClickThrough });
  host.updateTrayMenu();
  return host.isClickThrough;
}

let lastMaxToggleAt = 0;

function toggleMaximizeWorkArea(): boolean {
  const window = host.mainWindow;
  if (!window) return false;
  // A second request within 250 ms is ignored, so that one double-click reported twice doesn't
  // undo itself.
  if (host.isClickThrough || Date.now() - lastMaxToggleAt < 250) return fillsScreen;
  lastMaxToggleAt = Date.now();
  stopWindowDrag();
  // The screen under the cursor counts, which needn't be the one where the window stands.
  const area = screen.getDisplayNearestPoint(screen.getCursorScreenPoint()).workArea;
  const before = window.getBounds();

  // A window that was pulled to nearly the size of the screen by hand also counts as filled, so
  // the toggle makes it smaller.
  if (fillsScreen || window.isMaximized() || fillsWorkArea(before, area)) {
    fillsScreen = false;
    if (window.isMaximized()) window.unmaximize();
    // The remembered place may be too large for this screen or lie left of it; then a centred one
    // takes over and is remembered instead.
    restoreBounds = restoredBounds(restoreBounds, area);
    window.setBounds(restoreBounds);
    saveConfig({ bounds: restoreBounds, restoreBounds, isWorkAreaMaximized: false });
    return false;
  }

  // A window 1900 wide on a screen of 1920 would hardly look smaller on the way back, so the
  // earlier place is kept.
  if (isClearlySmaller(before, area)) restoreBounds = before;
  fillsScreen = true;
  window.setBounds(area);
  saveConfig({ bounds: area, restoreBounds: restoreBounds ?? before, isWorkAreaMaximized: true });
  // A move to a screen with another scale changes the size once more.
  setTimeout(() => {
    // Within these 25 ms a drag or the mini widget may have ended the filled state, or the window
    // may be gone.
    if (fillsScreen && !window.isDestroyed()) window.setBounds(area);
  }, 25);
  return true;
}

/**
 * False means that there is no window or that it is locked. True comes back both after growing and
 * when there was room enough.
 */
function ensureMinSize(wanted: { width?: number; height?: number }): boolean {
  const window = host.mainWindow;
  if (!window || host.isClickThrough) return false;
  const before = window.getBounds();
  const grown = grownBounds(before, wanted ?? {}, workAreaOf(window));
  if (!grown) return true;
  // Only the first growth is noted: if the widget goes from 430 to 900 and then to 1200 wide, it
  // still returns to 430.
  if (isMiniWidget) widgetBounds ??= before;
  window.setBounds(grown);
  return true;
}

/** Called again for the mini widget, it takes back what a document has made it grow. */
function setMiniWidget(isOn: boolean): boolean {
  const window = host.mainWindow;
  if (!window) return false;
  // Taken and cleared on every call, so that a place noted in one spell as a widget can't turn up
  // in the next.
  const before = widgetBounds;
  widgetBounds = null;
  if (isOn && isMiniWidget) {
    if (before) window.setBounds(before);
    return true;
  }
  isMiniWidget = isOn;
  const area = workAreaOf(window);
  const now = window.getBounds();
  if (!isOn) {
    window.setMinimumSize(MIN_SIZE.width, MIN_SIZE.height);
    // The place before the widget comes first, then the one before filling the screen, then the
    // default.
    window.setBounds(boundsBeforeMiniWidget ?? restoreBounds ?? defaultBounds(area));
    return false;
  }
  // A start opens the widget's saved place at the calendar's least width: nobody wants to go back there.
  if (now.width > MIN_SIZE.width) boundsBeforeMiniWidget = now;
  // The limit has to drop before the size does: with the calendar's least width of 540 in force,
  // the window couldn't become 430 wide.
  window.setMinimumSize(MINI_MIN_SIZE.width, MINI_MIN_SIZE.height);
  fillsScreen = false;
  window.setBounds(miniWidgetBounds(now, area));
  return true;
}

/**
 * Returns what was applied, which may differ from what was asked: 0.1 becomes 0.2, and 0 becomes
 * 0.92.
 */
function setOpacity(value: number): number {
  host.windowOpacity = opacityFrom(value);
  host.mainWindow?.setOpacity(host.windowOpacity);
  saveConfig({ opacity: host.windowOpacity });
  return host.windowOpacity;
}

export function togglePin(): boolean {
  host.isPinned = !host.isPinned;
  // This level keeps the window above other programs' ordinary always-on-top windows too.
  if (host.isPinned) host.mainWindow?.setAlwaysOnTop(true, 'screen-saver');
  else host.mainWindow?.setAlwaysOnTop(false);
  saveConfig({ isPinned: host.isPinned });
  host.updateTrayMenu();
  return host.isPinned;
}

function registerGlobalShortcuts(): void {
  const askPage = (action: 'new-event' | 'new-memo' | 'toggle-mini-widget') => {
    showMainWindow();
    emit(host.mainWindow, 'onGlobalShortcut', action);
  };
  // Writing something new lifts the lock first, since ensureMinSize refuses to make room in a
  // locked window.
  const compose = (action: 'new-event' | 'new-memo') => {
    if (host.isClickThrough) setClickThroughMode(false);
    askPage(action);
  };
  const shortcuts = {
    'Alt+C': toggleMainWindow,
    'Alt+L': () => setClickThroughMode(),
    'Alt+N': () => compose('new-event'),
    'Alt+M': () => compose('new-memo'),
    'Alt+W': () => askPage('toggle-mini-widget'),
  };
  try {
    for (const [keys, action] of Object.entries(shortcuts)) {
      // When another program already holds the keys, register returns false and doesn't throw, so
      // the remaining shortcuts still get their turn.
      globalShortcut.register(keys, () => {
        // The keys stay registered after the window is gone; then they do nothing.
        if (host.mainWindow) action();
      });
    }
  } catch (error) {
    console.error('Global shortcut registration error:', error);
  }
}

/**
 * What the page may ask of its window. The satisfies check holds names and types against Handlers
 * and still keeps each function's own type.
 */
export const windowHandlers = {
  minimize: () => host.mainWindow?.minimize(),
  maximize: toggleMaximizeWorkArea,
  // Hiding sends no close event, so the state has to be saved here.
  close: () => {
    saveWindowState();
    host.mainWindow?.hide();
    return true;
  },
  startDrag: startWindowDrag,
  stopDrag: stopWindowDrag,
  setOpacity,
  togglePin,
  toggleAutoLaunch: () => applyAutoLaunch(!host.isAutoLaunch),
  hideToTray: () => {
    host.mainWindow?.hide();
    return true;
  },
  setClickThrough: setClickThroughMode,
  setMiniWidgetMode: setMiniWidget,
  ensureMinWindowSize: ensureMinSize,
  openExternalUrl: async (address) => {
    // A missing address becomes an empty string and is refused like any other that isn't a web
    // address. A browser that fails to start rejects the promise, so the caller hears of it.
    if (!isWebAddress(String(address ?? ''))) return { ok: false, error: 'Invalid URL' };
    await shell.openExternal(address);
    return { ok: true };
  },
} satisfies Partial<Handlers>;
