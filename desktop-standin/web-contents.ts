/** The page in a window: what it loads, where it may go, and what can be made of it. */
import crypto from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { app, hasScreen } from './app';
import { type Browser, getBrowser } from './browser';
import { calls } from './desktop';
import { makeEvent } from './event';
import { asImage, NativeImage } from './image';
import { makeMailbox } from './ipc';
import { pageScript } from './page-side';
import type { Target } from './pages';
import { closeSideDoor, sideDoorFor } from './side-door';

// biome-ignore lint/suspicious/noExplicitAny: the browser's events are read where they are heard.
type Details = any;

/**
 * The page calls the program by this name; the way back is the same name with Receive at its end.
 */
const BINDING = '__desktop';

/**
 * Width and height in inches, the unit that Page.printToPDF takes.
 */
const PAPER: Record<string, [number, number]> = {
  A0: [33.1, 46.8],
  A1: [23.4, 33.1],
  A2: [16.54, 23.4],
  A3: [11.7, 16.54],
  A4: [8.27, 11.7],
  A5: [5.83, 8.27],
  A6: [4.13, 5.83],
  Letter: [8.5, 11],
  Legal: [8.5, 14],
  Tabloid: [11, 17],
  Ledger: [17, 11],
};

/**
 * The numbers that go with the browser's names for failed loads; loadURL uses -2 for a name that
 * isn't listed.
 */
const ERROR_CODES: Record<string, number> = {
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
};

type OpenHandler = (details: { url: string; frameName: string }) => {
  action: 'allow' | 'deny';
  overrideBrowserWindowOptions?: Electron.BrowserWindowConstructorOptions;
};

let count = 0;

/**
 * Stands between the program and one browser page. Commands go out through command, which waits
 * for the set-up, and the browser's events come back through #hear, which turns them into the
 * events that programs listen for. Messages have a path of their own: the mailbox gets them
 * through the binding or the side door, and answers by running a call in the page.
 */
export class WebContents extends EventEmitter {
  readonly id = ++count;
  /**
   * Settles only when the page is fully set up, so whatever awaits it can rely on #browser being
   * there.
   */
  readonly target: Promise<Target>;
  /** Addresses for which the page has opened a window that is still to come. */
  readonly openedWindows: string[] = [];
  readonly session = {
    clearCache: () => this.command('Network.clearBrowserCache'),
    /** The browser writes everything when it ends. */
    flushStorageData() {},
  };

  #browser!: Browser;
  #key = crypto.randomUUID();
  #url = '';
  #isLoading = false;
  #isDestroyed = false;
  #isMuted = false;
  /** The program itself takes the page away: it isn't asked again. */
  #isLeaving = false;
  /**
   * The address to which the main frame itself asked to go. #letGo takes it and empties it; it
   * stays empty when the program loads an address, which is how the two are told apart.
   */
  #wantsToGo = '';
  /** Windows that the page has asked for and may open: the program isn't asked twice. */
  #allowed = new Map<string, Electron.BrowserWindowConstructorOptions>();
  /**
   * Until the program sets a handler, every window may open.
   */
  #openHandler: OpenHandler = () => ({ action: 'allow' });
  #mailbox = makeMailbox(this, (page, number, text) => {
    // JSON.stringify makes each text a proper literal, so quotes and line breaks in a message
    // can't end the expression early.
    const call = `${BINDING}Receive(${JSON.stringify(page)}, ${number}, ${JSON.stringify(text)})`;
    this.command('Runtime.evaluate', { expression: call }).catch(() => {});
  });

  constructor(target: Promise<Target>, preload?: string) {
    super();
    this.target = this.#setUp(target, preload);
    // Handles the failure here, so that a page which never comes doesn't bring the process down as
    // an unhandled rejection. Those who await target still get the error.
    this.target.catch((error) => {
      if (!this.#isDestroyed) console.error('The window has no page:', error);
    });
  }

  async #setUp(created: Promise<Target>, preload?: string): Promise<Target> {
    const target = await created;
    this.#browser = await getBrowser();
    const { sessionId } = target;
    // The set-up needs a sender of its own: command waits for target, which settles only when this
    // method returns, so using it here would hang.
    const send = (method: string, params = {}) => this.#browser.send(method, params, sessionId);
    // Listening starts before the domains are enabled, so none of their first events is missed.
    this.#browser.events.on(sessionId, (method, details) => this.#hear(target, method, details));
    const sideDoor = await sideDoorFor(this.#key, (wish, text) => this.#answer(wish, text));
    const script = pageScript(
      { binding: BINDING, sideDoor, platform: process.platform, isOnScreen: hasScreen() },
      preload && fs.readFileSync(preload, 'utf8'),
    );
    // Everything goes out at once but in this order. The page is held until the last command, so
    // the script, the binding and the pausing of requests are in place before its first document
    // runs.
    await Promise.all([
      send('Page.enable'),
      send('Runtime.enable'),
      send('Runtime.addBinding', { name: BINDING }),
      send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
      send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
      // Pages that share a process share the language: the second one is told that it is set already.
      send('Emulation.setLocaleOverride', { locale: 'ko-KR' }).catch(() => {}),
      send('Runtime.runIfWaitingForDebugger'),
    ]);
    return target;
  }

  /** Sends a command to the page's session, after all that were sent before. */
  async command(method: string, params = {}): Promise<Details> {
    // Rejects when the set-up failed, so callers that don't care about the outcome catch it
    // themselves.
    const { sessionId } = await this.target;
    return this.#browser.send(method, params, sessionId);
  }

  /** What the page asks over the side door. */
  #answer(wish: string, text: string): string {
    if (wish === 'open') {
      // The page waits for this answer inside its own call. The options are kept under the address
      // until the window really comes, and decideOnWindow then finds them there.
      const options = this.decideOnWindow(text);
      if (options) this.#allowed.set(text, options);
      return options ? 'allow' : 'deny';
    }
    if (wish === 'message') this.#mailbox.receive(text);
    // A wish of fetch/ab12/3 gives out what the mailbox holds for page ab12 under number 3. For
    // other wishes page stays empty, and the empty text is the answer.
    const [, page = '', number] = /^fetch\/(\w+)\/(\d+)$/.exec(wish) ?? [];
    return page && this.#mailbox.fetch(page, Number(number));
  }

  /** The options for a window that the page may open; nothing when it may not. */
  decideOnWindow(url: string): Electron.BrowserWindowConstructorOptions | undefined {
    const asked = this.#allowed.get(url);
    // A kept decision serves one window; the next one with the same address is put to the handler
    // again.
    this.#allowed.delete(url);
    if (asked) return asked;
    const { action, overrideBrowserWindowOptions = {} } = this.#openHandler({ url, frameName: '' });
    return action === 'allow' ? overrideBrowserWindowOptions : undefined;
  }

  async #hear({ targetId }: Target, method: string, details: Details): Promise<void> {
    // The browser gives a page's main frame the same id as its target. Some events carry the id
    // directly, others within the frame, and an event with neither counts as not the main frame.
    const isMainFrame = (details.frameId ?? details.frame?.id) === targetId;
    switch (method) {
      case 'Runtime.bindingCalled':
        this.#mailbox.receive(details.payload);
        break;
      case 'Page.frameRequestedNavigation':
        if (!isMainFrame) break;
        // Nothing is decided yet: the request itself comes later as Fetch.requestPaused, and
        // #letGo then knows that the page wished for it.
        if (details.disposition === 'currentTab') this.#wantsToGo = details.url;
        else this.openedWindows.push(details.url);
        break;
      case 'Page.windowOpen':
        this.openedWindows.push(details.url);
        break;
      case 'Fetch.requestPaused':
        await this.#letGo(details, isMainFrame);
        break;
      case 'Page.frameStartedLoading':
        if (!isMainFrame) break;
        this.#isLoading = true;
        this.emit('did-start-loading');
        break;
      case 'Page.frameNavigated':
        if (!isMainFrame) break;
        this.#isLeaving = false;
        // The browser reports the fragment apart from the address, with its # included, so the two
        // are simply joined.
        this.#url = details.frame.url + (details.frame.urlFragment ?? '');
        this.emit('did-navigate', makeEvent(), this.#url, 200, 'OK');
        break;
      case 'Page.navigatedWithinDocument':
        // A changed fragment or history entry loads no document, so only the address is updated
        // and did-navigate stays silent.
        if (isMainFrame) this.#url = details.url;
        break;
      case 'Page.domContentEventFired':
        this.emit('dom-ready', makeEvent());
        break;
      case 'Page.loadEventFired':
        this.emit('did-finish-load');
        break;
      case 'Page.frameStoppedLoading':
        if (!isMainFrame) break;
        this.#isLoading = false;
        this.emit('did-stop-loading');
        break;
      case 'Page.javascriptDialogOpening':
        await this.#closeDialog(details.type);
        break;
      case 'Inspector.targetCrashed':
        this.emit('render-process-gone', makeEvent(), { reason: 'crashed', exitCode: 1 });
        break;
    }
  }

  /** The page's own way to another address is open until somebody objects. */
  async #letGo({ requestId, request }: Details, isMainFrame: boolean): Promise<void> {
    // Requests of inner frames are paused as well. They pass without a question and leave the main
    // frame's wish untouched.
    const isOwnWish = isMainFrame && this.#wantsToGo !== '';
    if (isMainFrame) this.#wantsToGo = '';
    const event = makeEvent({ url: request.url, isMainFrame, isSameDocument: false });
    if (isOwnWish) this.emit('will-navigate', event, request.url);
    // A paused request hangs until it is answered, so one of the two must be sent. When the
    // program prevents the event, the load is aborted and the page stays where it is.
    await (event.defaultPrevented
      ? this.command('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : this.command('Fetch.continueRequest', { requestId })
    ).catch(() => {});
  }

  /** A program that drives the page may answer its dialogs; where nobody does, the page must not hang. */
  async #closeDialog(type: string): Promise<void> {
    // An alert has only one answer. Confirm and prompt are dismissed if the answer falls to this
    // method.
    let accept = type === 'alert';
    if (type === 'beforeunload' && hasScreen()) {
      // On a screen, a page that leaves by the program's will or its own may go. Otherwise
      // somebody is closing the window: the page is kept, and -close lets the listeners decide.
      accept = this.#isLeaving || this.#wantsToGo !== '';
      if (!accept) this.emit('-close');
    } else if (type === 'beforeunload') {
      const leave = makeEvent();
      this.emit('will-prevent-unload', leave);
      // Preventing this event means overruling the page's objection, so it leaves.
      accept = leave.defaultPrevented;
    } else if (hasScreen()) return;
    else await pause(10_000, undefined, { ref: false });
    await this.command('Page.handleJavaScriptDialog', { accept }).catch(() => {});
  }

  #leave(method: 'Page.navigate' | 'Page.reload' | 'Page.close', params?: object): Promise<Details> {
    // Set before the command goes out, because the page's beforeunload dialog may come before the
    // command's answer. The next navigation of the main frame clears it.
    this.#isLeaving = true;
    return this.command(method, params);
  }

  async loadURL(url: string): Promise<void> {
    // The wait begins before the navigation, since a quick page could finish loading before the
    // command's answer is handled.
    const loaded = once(this, 'did-finish-load');
    const { errorText } = await this.#leave('Page.navigate', { url });
    if (!errorText) {
      await loaded;
      return;
    }
    // Nobody awaits this promise any more, so a later rejection must not count as unhandled.
    loaded.catch(() => {});
    // For example, net::ERR_FILE_NOT_FOUND becomes ERR_FILE_NOT_FOUND with -6, and both the event
    // and the thrown error carry them.
    const code = errorText.replace('net::', '');
    const errno = ERROR_CODES[code] ?? -2;
    this.emit('did-fail-load', makeEvent(), errno, code, url, true);
    throw Object.assign(new Error(`${code} (${errno}) loading '${url}'`), { code, errno, url });
  }

  loadFile(file: string, { query, search, hash }: Electron.LoadFileOptions = {}): Promise<void> {
    // A relative file is looked up from the program's folder and not from the working directory;
    // an absolute one stays as it is.
    const url = pathToFileURL(path.resolve(app.getAppPath(), file));
    // Where both are given, query wins over search.
    url.search = query ? new URLSearchParams(query as Record<string, string>).toString() : (search ?? '');
    url.hash = hash ?? '';
    return this.loadURL(url.href);
  }

  reload = () => void this.#leave('Page.reload');
  reloadIgnoringCache = () => void this.#leave('Page.reload', { ignoreCache: true });
  close = () => this.#leave('Page.close');
  getURL = () => this.#url;
  isLoading = () => this.#isLoading;
  isDestroyed = () => this.#isDestroyed;
  setAudioMuted(muted: boolean) {
    this.#isMuted = muted;
  }
  isAudioMuted = () => this.#isMuted;
  /** Only for those who watch a hidden window paint. */
  setFrameRate() {}
  setWindowOpenHandler(handler: OpenHandler) {
    this.#openHandler = handler;
  }

  send(channel: string, ...args: unknown[]) {
    this.#mailbox.send(channel, args);
  }

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    await this.target;
    // Code sent during a load could run in a document that is about to be replaced.
    if (this.#isLoading) await once(this, 'did-stop-loading');
    // The browser waits for a promise to settle and sends the value itself; without returnByValue
    // an object would come back only as a reference.
    const { result, exceptionDetails } = await this.command('Runtime.evaluate', {
      expression: code,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  async printToPDF(options: Electron.PrintToPDFOptions = {}): Promise<Buffer> {
    const { pageSize = 'Letter', margins, ...rest } = options;
    // A named size must be in the table; a size given as an object is taken as inches.
    const [paperWidth, paperHeight] =
      typeof pageSize === 'string' ? PAPER[pageSize]! : [pageSize.width, pageSize.height];
    // Only numbers are sides. Margins of marginType custom and top 0.5 leave just top, which goes
    // out as marginTop 0.5.
    const sides = Object.entries(margins ?? {}).filter(([, inches]) => typeof inches === 'number');
    const { data } = await this.command('Page.printToPDF', {
      generateTaggedPDF: false,
      ...rest,
      paperWidth,
      paperHeight,
      ...Object.fromEntries(
        sides.map(([side, inches]) => [`margin${side[0]!.toUpperCase()}${side.slice(1)}`, inches]),
      ),
    });
    return Buffer.from(data, 'base64');
  }

  async capturePage(rect?: Electron.Rectangle): Promise<NativeImage> {
    const { data } = await this.command('Page.captureScreenshot', {
      format: 'png',
      ...(rect && { clip: { ...rect, scale: 1 } }),
    });
    return NativeImage.fromScreenshot(Buffer.from(data, 'base64'));
  }

  startDrag({ file, files, icon }: { file?: string; files?: string[]; icon: unknown }) {
    // A list of files wins over a single file, even when it is empty. Both checks come before
    // anything is recorded, so a refused drag leaves no trace.
    const dragged = files ?? (file ? [file] : []);
    if (!dragged.length) throw new Error("Must specify either 'file' or 'files' option");
    if (asImage(icon).isEmpty()) throw new Error("Must specify non-empty 'icon' option");
    for (const each of dragged) calls.drags.push({ file: each });
  }

  /** The page is gone, whoever closed it. */
  forget() {
    // May be called more than once: only the first call closes the side door and emits destroyed.
    // The mark is set before the event, so listeners already see the page as gone.
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    closeSideDoor(this.#key);
    this.emit('destroyed');
  }
}
