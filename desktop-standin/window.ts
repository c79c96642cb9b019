/** A window of the program: its state lives here, and the browser's window follows it. */
import { EventEmitter } from 'node:events';
import { app, atEnd, hasScreen, needsReady } from './app';
import { endBrowser, getBrowser } from './browser';
import { makeEvent } from './event';
import { makeFrame } from './frame';
import { createPage, type Target, watchPages } from './pages';
import { moveCursor, screen } from './screen';
import { WebContents } from './web-contents';

type Rectangle = Electron.Rectangle;
type Options = Electron.BrowserWindowConstructorOptions;

/**
 * A window enters this map in the constructor and leaves it in forget(), under the id of its web
 * contents. The callbacks of watchPages search it, and forget() calls allClosed() once it is
 * empty.
 */
const windows = new Map<number, BrowserWindow>();
/**
 * At most one window holds the focus: focus() blurs the former holder first, and blur() and
 * forget() clear this only for the window that has it.
 */
let focused: BrowserWindow | null = null;

/** Electron's native side takes whole numbers only, and -0 is none. */
function whole(values: number[]): void {
  // Number.isInteger(-0) is true, so -0 needs its own test; Math.round(-0.4) gives one. NaN and
  // undefined fail the first test.
  if (values.some((value) => !Number.isInteger(value) || Object.is(value, -0))) {
    throw new TypeError(`Error processing argument at index 0, conversion failure from ${values}`);
  }
}

async function closePage(targetId: string): Promise<void> {
  const browser = await getBrowser();
  // It may have closed by itself in the meantime.
  await browser.send('Target.closeTarget', { targetId }).catch(() => {});
}

export class BrowserWindow extends EventEmitter {
  static getAllWindows = () => [...windows.values()];
  static getFocusedWindow = () => focused;
  static fromId = (id: number) => windows.get(id) ?? null;
  static fromWebContents = (contents: unknown) =>
    [...windows.values()].find((window) => window.webContents === contents) ?? null;

  readonly id: number;
  readonly webContents: WebContents;
  readonly options: Options;
  /**
   * Filled in when the promise of the target resolves; until then watchPages can't match this
   * window by its page.
   */
  targetId = '';
  isFlashing = false;
  level = 'normal';
  ignoresMouse = false;
  readonly messageHooks = new Map<number, (wParam: Buffer, lParam: Buffer) => void>();

  #bounds: Rectangle;
  #minimumSize: [number, number];
  #opacity: number;
  #title: string;
  #isShown = false;
  /**
   * Never reset, so it tells a window that was hidden from one that hasn't been shown yet.
   */
  #hasBeenShown = false;
  #isMinimized = false;
  #isDestroyed = false;
  #isMovable: boolean;
  #isResizable: boolean;
  /**
   * Doubles as the flag for isMaximized(): it holds a value only between maximize() and
   * unmaximize().
   */
  #boundsBeforeMaximize: Rectangle | undefined;
  #frame: ReturnType<typeof makeFrame>;
  /**
   * Resolvers of the close() calls that still wait; one settlement answers them all.
   */
  #closing: ((isClosed: boolean) => void)[] = [];

  constructor(options: Options = {}, opened?: Target) {
    super();
    needsReady('BrowserWindow');
    this.options = options;
    const { width = 800, height = 600, minWidth = 0, minHeight = 0 } = options;
    const { workArea } = screen.getPrimaryDisplay();
    this.#minimumSize = [minWidth, minHeight];
    // Without x and y the window is centred: 800 by 600 in a work area of 1920 by 1040 at 0, 0
    // gives x 560 and y 220. Rounding avoids half pixels, which whole() would refuse in a later
    // setBounds().
    this.#bounds = {
      x: options.x ?? Math.round(workArea.x + (workArea.width - width) / 2),
      y: options.y ?? Math.round(workArea.y + (workArea.height - height) / 2),
      width: Math.max(width, minWidth),
      height: Math.max(height, minHeight),
    };
    this.#opacity = options.opacity ?? 1;
    this.#title = options.title ?? app.getName();
    this.#isMovable = options.movable ?? true;
    this.#isResizable = options.resizable ?? true;
    if (options.alwaysOnTop) this.level = 'floating';

    this.webContents = new WebContents(
      opened ? Promise.resolve(opened) : createPage(this.#bounds),
      options.webPreferences?.preload,
    );
    this.id = this.webContents.id;
    // Registered before 'browser-window-created' and show(), so that handlers of those events
    // already find the window by its id.
    windows.set(this.id, this);
    this.webContents.target.then(({ targetId }) => (this.targetId = targetId)).catch(() => {});
    // The frame gets functions instead of values, so each call reads the bounds and visibility of
    // that moment. The last one carries changes the other way, from the screen into this object.
    this.#frame = makeFrame(
      this.webContents.target,
      () => ({ bounds: this.#bounds, isHidden: this.#isOutOfSight() }),
      ({ bounds, isHidden }) => this.#followHand(bounds, isHidden),
    );
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show'));
    this.webContents.on('-close', () => this.close());
    this.webContents.on('-focus', (isFocused: boolean) => (isFocused ? this.focus() : this.blur()));
    this.webContents.on('-cursor', (x: number, y: number) => moveCursor({ x, y }));
    void this.#frame.follow();
    app.emit('browser-window-created', makeEvent(), this);
    // This emits 'show' and 'focus' while the constructor still runs, so of the program's handlers
    // on this window only those attached during 'browser-window-created' hear them.
    if (options.show !== false) this.show();
  }

  /** Without a screen a page goes on painting until its window is hidden, and one that is never throttled always. */
  #isOutOfSight(): boolean {
    if (hasScreen()) return !this.isVisible();
    if (this.options.webPreferences?.backgroundThrottling === false) return false;
    // A window made with show: false counts as in sight here until it has been shown once and
    // hidden again, unless it is minimized.
    return this.#isMinimized || (this.#hasBeenShown && !this.#isShown);
  }

  /** The person has moved, minimised or brought back the window on the screen. */
  #followHand(bounds: Partial<Rectangle> | undefined, isHidden: boolean | undefined): void {
    // Not setBounds(): the screen has the new place already, so there is nothing to check against
    // the minimum or to send back through follow().
    if (bounds) this.#moveTo({ ...this.#bounds, ...bounds });
    if (isHidden) this.minimize();
    // Undefined leaves the visibility as it is; only an explicit false brings the window back.
    if (isHidden === false) {
      // Has to come before show(), because focus() refuses a window that is still minimized.
      this.restore();
      this.show();
    }
  }

  // ---- place and size

  getBounds = () => ({ ...this.#bounds });
  getSize = () => [this.#bounds.width, this.#bounds.height];
  getPosition = () => [this.#bounds.x, this.#bounds.y];
  getMinimumSize = () => [...this.#minimumSize];

  /**
   * Stores the new bounds before emitting, so handlers read the new values. Going from x 10 to x
   * 20 at the same size emits 'move' alone.
   */
  #moveTo(bounds: Rectangle) {
    const old = this.#bounds;
    this.#bounds = bounds;
    if (bounds.x !== old.x || bounds.y !== old.y) this.emit('move');
    if (bounds.width !== old.width || bounds.height !== old.height) this.emit('resize');
  }
  /**
   * Fields left out keep their present value. The check comes before any change, so a refused call
   * leaves the window as it was. With a minimum of 400 by 0, setSize(300, 0) gives 400 by 1.
   */
  setBounds(change: Partial<Rectangle>) {
    const wanted = { ...this.#bounds, ...change };
    whole([wanted.x, wanted.y, wanted.width, wanted.height]);
    wanted.width = Math.max(wanted.width, this.#minimumSize[0], 1);
    wanted.height = Math.max(wanted.height, this.#minimumSize[1], 1);
    this.#moveTo(wanted);
    void this.#frame.follow();
  }
  setSize = (width: number, height: number) => this.setBounds({ width, height });
  setContentSize = (width: number, height: number) => this.setBounds({ width, height });
  setPosition = (x: number, y: number) => this.setBounds({ x, y });
  /**
   * The present size stays; the new minimum counts from the next setBounds() on.
   */
  setMinimumSize(width: number, height: number) {
    whole([width, height]);
    this.#minimumSize = [width, height];
  }

  maximize() {
    if (this.#boundsBeforeMaximize) return;
    // Set before setBounds(), so isMaximized() is already true for 'move' and 'resize' handlers.
    // Keeping the reference is enough, since #moveTo() replaces the bounds object and doesn't
    // alter it.
    this.#boundsBeforeMaximize = this.#bounds;
    this.setBounds(screen.getDisplayMatching(this.#bounds).workArea);
    this.emit('maximize');
  }
  unmaximize() {
    if (!this.#boundsBeforeMaximize) return;
    const bounds = this.#boundsBeforeMaximize;
    this.#boundsBeforeMaximize = undefined;
    this.setBounds(bounds);
    this.emit('unmaximize');
  }
  isMaximized = () => this.#boundsBeforeMaximize !== undefined;

  // ---- in sight, in front, in use

  isVisible = () => this.#isShown && !this.#isMinimized;
  isMinimized = () => this.#isMinimized;
  isFocused = () => focused === this;

  show() {
    this.showInactive();
    this.focus();
  }
  showInactive() {
    const wasShown = this.#isShown;
    this.#isShown = true;
    this.#hasBeenShown = true;
    void this.#frame.follow();
    if (!wasShown) this.emit('show');
  }
  hide() {
    if (!this.#isShown) return;
    // Cleared before blur(), so that 'blur' handlers already see the window as hidden.
    this.#isShown = false;
    this.blur();
    void this.#frame.follow();
    this.emit('hide');
  }
  minimize() {
    if (this.#isMinimized) return;
    this.#isMinimized = true;
    this.blur();
    void this.#frame.follow();
    this.emit('minimize');
  }
  restore() {
    if (!this.#isMinimized) return;
    // focus() below depends on this, as it asks isVisible(). A window that isn't shown is restored
    // without getting the focus.
    this.#isMinimized = false;
    void this.#frame.follow();
    this.emit('restore');
    this.focus();
  }
  focus() {
    if (focused === this || !this.isVisible() || this.options.focusable === false) return;
    // The former holder's 'blur' goes out before this window's 'focus', and in between no window
    // is focused.
    focused?.blur();
    focused = this;
    this.emit('focus', makeEvent());
    app.emit('browser-window-focus', makeEvent(), this);
  }
  blur() {
    if (focused !== this) return;
    focused = null;
    this.emit('blur', makeEvent());
    app.emit('browser-window-blur', makeEvent(), this);
  }
  flashFrame(isOn: boolean) {
    this.isFlashing = isOn;
  }
  setAlwaysOnTop(isOn: boolean, level = 'floating') {
    this.level = isOn ? level : 'normal';
    this.emit('always-on-top-changed', makeEvent(), isOn);
  }
  isAlwaysOnTop = () => this.level !== 'normal';

  // ---- other properties

  getTitle = () => this.#title;
  setTitle(title: string) {
    this.#title = title;
  }
  setOpacity(opacity: number) {
    // Clamped to the range 0 to 1: 1.5 becomes 1 and -0.2 becomes 0.
    this.#opacity = Math.min(1, Math.max(0, opacity));
  }
  getOpacity = () => this.#opacity;
  setMovable(isMovable: boolean) {
    this.#isMovable = isMovable;
  }
  isMovable = () => this.#isMovable;
  setResizable(isResizable: boolean) {
    this.#isResizable = isResizable;
  }
  isResizable = () => this.#isResizable;
  setIgnoreMouseEvents(ignore: boolean) {
    this.ignoresMouse = ignore;
  }
  hookWindowMessage(message: number, callback: (wParam: Buffer, lParam: Buffer) => void) {
    this.messageHooks.set(message, callback);
  }

  /** The page's own title; until it has one, that of the window. */
  async readTitle(): Promise<string> {
    const { targetId } = await this.webContents.target;
    const { targetInfo } = await (await getBrowser()).send('Target.getTargetInfo', { targetId });
    return targetInfo.title || this.#title;
  }

  // ---- its page

  loadURL = (url: string) => this.webContents.loadURL(url);
  loadFile = (file: string, options?: Electron.LoadFileOptions) => this.webContents.loadFile(file, options);
  reload = () => this.webContents.reload();

  /** The page has opened a window: it becomes one of the program's, or is closed before it loads anything. */
  adopt(target: Target): void {
    const contents = this.webContents;
    // Takes the oldest noted address off the queue even if the window is then refused; left there,
    // it would be taken for that of the next window.
    const url = contents.openedWindows.shift() ?? target.url;
    const options = contents.decideOnWindow(url);
    if (options) {
      const window = new BrowserWindow({ ...options }, target);
      contents.emit('did-create-window', window, { url, frameName: '', options });
      return;
    }
    void closePage(target.targetId);
  }

  // ---- the end

  isDestroyed = () => this.#isDestroyed;

  /** Asks the program, then the page; true when the window is gone. */
  async close(): Promise<boolean> {
    if (this.#isDestroyed) return true;
    const event = makeEvent();
    this.emit('close', event);
    if (event.defaultPrevented) return false;
    // Queued before the page is asked. The answer comes through #settleClosing(): true from
    // forget(), false when the page objects and no handler overrules it.
    const closed = new Promise<boolean>((resolve) => this.#closing.push(resolve));
    this.webContents.once('will-prevent-unload', (leave: typeof event) => {
      // In Electron, preventDefault() here means leaving in spite of the page. This listener runs
      // after those attached earlier, so it sees their decision.
      if (!leave.defaultPrevented) this.#settleClosing(false);
    });
    this.webContents.close().catch(() => this.destroy());
    return closed;
  }

  #settleClosing(isClosed: boolean) {
    // splice(0) empties the list first, so no resolver is called a second time.
    for (const settle of this.#closing.splice(0)) settle(isClosed);
  }

  destroy() {
    if (this.#isDestroyed) return;
    // The program sees the window gone at once, while its page is closed in the background.
    this.forget();
    this.webContents.target.then(({ targetId }) => closePage(targetId)).catch(() => {});
  }

  /** The window is gone, whoever closed it. */
  forget() {
    if (this.#isDestroyed) return;
    // Set before 'closed' goes out, so a handler that calls close() or destroy() returns at once.
    this.#isDestroyed = true;
    this.#isShown = false;
    if (focused === this) focused = null;
    windows.delete(this.id);
    this.#frame.stop();
    this.webContents.forget();
    this.emit('closed');
    this.#settleClosing(true);
    // Comes after 'closed', so a window opened by one of its handlers keeps the program from
    // ending.
    if (windows.size === 0) allClosed();
  }
}

watchPages({
  opened(target) {
    const opener = [...windows.values()].find(
      (window) =>
        window.targetId === target.openerId ||
        // A file dropped on a page opens a window that names neither its opener nor its address.
        (target.url === '' && window.webContents.openedWindows.length > 0),
    );
    opener?.adopt(target);
    return opener !== undefined;
  },
  closed(targetId) {
    // forget() deletes from the map during this loop, which iterating a Map allows.
    for (const window of windows.values()) if (window.targetId === targetId) window.forget();
  },
});

let isEnding = false;

function allClosed(): void {
  if (isEnding) return;
  // emit() returns false when nobody listens, and then the program quits; a listener takes over
  // that decision.
  if (!app.emit('window-all-closed')) app.quit();
}

atEnd.closeWindows = async () => {
  isEnding = true;
  const results = await Promise.all([...windows.values()].map((window) => window.close()));
  // Put back because a window may have refused; the program then goes on, and closing its last
  // window counts again.
  isEnding = false;
  return results.every(Boolean);
};
atEnd.endBrowser = () => {
  // Stays set, so windows that vanish with the browser don't set off 'window-all-closed'.
  isEnding = true;
  return endBrowser();
};
