/**
 * A panel in a window of its own: the host's, or a browser's pop-up window. This page goes on owning the data
 * and drawing the panel, hidden; the window shows a copy and reports what is done to it.
 */
import { type ComponentType, render } from 'preact';
import { showToast } from '../../core/toast';
import { isComposing } from '../forms/keys';
import type { FloatingPanel } from './panel';

/** One redraw makes many small changes of the page. */
const SYNC_AFTER_MS = 30;

interface PopoutSpec<Payload extends object> {
  panel: FloatingPanel;
  /** What the window shows, read from the drawn panel. */
  payload: () => Payload;
  /** The host's methods; they do nothing without a host. */
  host: {
    open: (payload: Payload) => Promise<{ ok: boolean }> | undefined;
    sync: (payload: Payload) => void;
    close: () => unknown;
    onClosed: (listener: () => void) => void;
  };
  browser: { name: string; title: string; width: number; height: number; Page: ComponentType<Payload> };
  texts: { opened: string; blocked: string };
}

function openBrowserWindow({
  name,
  title,
  width,
  height,
}: Omit<PopoutSpec<object>['browser'], 'Page'>): Window | null {
  const opened = window.open('', name, `popup,width=${width},height=${height},resizable=yes,scrollbars=no`);
  if (!opened) return null;
  const { documentElement, head, body } = opened.document;
  documentElement.lang = 'ko';
  Object.assign(documentElement.dataset, document.documentElement.dataset);
  Object.assign(body.dataset, document.body.dataset);
  head.replaceChildren(
    ...[...document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')].map(({ href }) =>
      Object.assign(opened.document.createElement('link'), { rel: 'stylesheet', href }),
    ),
  );
  // The new head has taken the place of the one with a title.
  opened.document.title = title;
  body.className = 'popout-page';
  return opened;
}

const popouts: { isOpen(): boolean; open(): Promise<void>; dock(): void }[] = [];

/** Takes all panels back into the page, where a lock screen can cover them. Returns how to pop them out again. */
export function dockPopouts(): () => void {
  const open = popouts.filter((popout) => popout.isOpen());
  for (const popout of open) popout.dock();
  return () => {
    for (const popout of open) void popout.open();
  };
}

export function createPopout<Payload extends object>(spec: PopoutSpec<Payload>) {
  const { panel, payload, host, browser, texts } = spec;
  let browserWindow: Window | null = null;
  let pending: Partial<Payload> = {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  let changes: MutationObserver | undefined;

  const isOpen = () => panel.get().view === 'popped-out';

  function show(content: Payload) {
    if (browserWindow) render(<browser.Page {...content} />, browserWindow.document.body);
    else host.sync(content);
  }

  function push() {
    if (!isOpen()) return;
    show({ ...payload(), ...pending });
    pending = {};
    // Reading the payload may mark elements of the panel, which is no news.
    changes?.takeRecords();
  }

  /** Every change inside the panel reaches the window by itself. This adds fields to the next payload. */
  function sync(extra?: Partial<Payload>) {
    pending = { ...pending, ...extra };
    clearTimeout(timer);
    timer = setTimeout(push, SYNC_AFTER_MS);
  }

  function follow() {
    changes ??= new MutationObserver(() => sync());
    const everything = { subtree: true, childList: true, characterData: true, attributes: true };
    changes.observe(document.getElementById(panel.spec.id)!, everything);
  }

  function forget() {
    changes?.disconnect();
    browserWindow = null;
    if (isOpen()) panel.close();
  }

  function close() {
    const opened = browserWindow;
    forget();
    opened?.close();
    void host.close();
  }

  function showInBrowser(): boolean {
    if (browserWindow) {
      browserWindow.focus();
      return true;
    }
    browserWindow = openBrowserWindow(browser);
    browserWindow?.addEventListener('pagehide', forget);
    browserWindow?.addEventListener('keydown', (event) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !isComposing(event)) close();
    });
    return browserWindow !== null;
  }

  host.onClosed(forget);
  globalThis.addEventListener?.('pagehide', () => browserWindow?.close());

  const popout = {
    isOpen,
    sync,
    close,
    /** Opens the window, or brings it to the front. */
    async open(): Promise<void> {
      const before = panel.get().view;
      panel.setView('popped-out');
      // The payload is read from the panel, so that must have been drawn.
      await new Promise((drawn) => setTimeout(drawn));
      const content = payload();
      const reply = browserWindow ? undefined : await host.open(content)?.catch(() => undefined);
      if (reply?.ok) {
        if (before !== 'popped-out') showToast(texts.opened, 'success');
      } else if (showInBrowser()) {
        show(content);
      } else {
        panel.setView(before);
        return showToast(texts.blocked, 'warn');
      }
      follow();
    },
    /** Closes the window, and opens the panel in the page again. */
    dock() {
      close();
      panel.open();
    },
  };
  popouts.push(popout);
  return popout;
}
