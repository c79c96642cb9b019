/** A card in the corner of the screen, for a message that comes while the calendar is out of sight. */

import { BrowserWindow, screen } from 'electron';
import { renderToString } from 'preact-render-to-string';
import type { NativeNotifyRequest } from '../channels';
import type { Bounds } from '../config-types';
import { host, isHeadless } from '../host';
import style from './corner-toast.css?inline';

/** The card has no script: its links ask for addresses that lead nowhere, and the host hears them. */
const OPEN = 'https://toast.invalid/open';
const CLOSE = 'https://toast.invalid/close';
const WIDTH = 364;
const HEIGHT = 128;
const KIND_LABELS: Record<string, string> = { chat: '실시간 채팅', dm: '1:1 쪽지' };

/** The bottom-right corner; on a very small screen at least its top left stays in sight. */
const cornerOf = (area: Bounds): Bounds => ({
  x: Math.max(area.x + 12, area.x + area.width - WIDTH - 16),
  y: Math.max(area.y + 12, area.y + area.height - HEIGHT - 16),
  width: WIDTH,
  height: HEIGHT,
});

/**
 * The message texts pass through renderToString, which escapes them, so markup in a title shows as
 * plain text. A kind without a label counts as a calendar notice, and a missing sender takes its
 * separator along: 'dm' without a sender gives just '1:1 쪽지'.
 */
const cardPage = ({ title, body, kind = '', sender, isBoss }: NativeNotifyRequest) =>
  `<!doctype html><html lang="ko"><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>알림</title><style>${style}</style>${renderToString(
    <body class={isBoss ? 'boss' : ''}>
      <header>
        <h1>{title || '새 메시지 도착'}</h1>
        <a href={CLOSE}>✕</a>
      </header>
      <p>{body}</p>
      <footer>
        <span>{[KIND_LABELS[kind] ?? '일정 알림', sender].filter(Boolean).join(' · ')}</span>
        <a href={OPEN}>열기 · 답장 ↗</a>
      </footer>
    </body>,
  )}</html>`;

/**
 * One window serves all messages; it is null before the first one and again after the window has
 * closed.
 */
let toast: BrowserWindow | null = null;
let hideTimer: NodeJS.Timeout | undefined;

export function hideCornerToast(): void {
  clearTimeout(hideTimer);
  toast?.hide();
}

function createToast(onOpen: () => void): BrowserWindow {
  const window = new BrowserWindow({
    width: WIDTH,
    height: HEIGHT,
    show: false,
    frame: false,
    transparent: true,
    hasShadow: true,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    focusable: false,
    skipTaskbar: true,
    alwaysOnTop: true,
  });
  // Fires for clicks on links but not for loadURL, so cancelling every navigation here doesn't
  // stop the card itself from loading.
  window.webContents.on('will-navigate', (details) => {
    details.preventDefault();
    if (details.url === OPEN) onOpen();
    if (details.url === CLOSE) hideCornerToast();
  });
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
  window.on('closed', () => {
    clearTimeout(hideTimer);
    toast = null;
  });
  // A hidden card is still an open window and would keep Electron from seeing that all windows are
  // closed.
  host.mainWindow?.once('closed', () => toast?.destroy());
  return window;
}

export function _showDesktopCornerToast(request: NativeNotifyRequest, onOpen: () => void): void {
  toast ??= createToast(onOpen);
  // Worked out for each message, since the screen or taskbar may have changed. A work area of 1920
  // by 1040 at 0,0 puts the card at 1540,896.
  toast.setBounds(cornerOf(screen.getPrimaryDisplay().workArea));
  // Base64 keeps characters such as # and % in a message from being read as part of the URL.
  toast
    .loadURL(`data:text/html;charset=utf-8;base64,${Buffer.from(cardPage(request)).toString('base64')}`)
    .catch((error) => console.error('Corner toast error:', error));
  toast.setAlwaysOnTop(true, 'screen-saver');
  // Shows the card without taking the keyboard from the window in which the user is typing.
  if (!isHeadless()) toast.showInactive();
  // Without this, the timer of an earlier message would hide the new one too soon.
  clearTimeout(hideTimer);
  hideTimer = setTimeout(hideCornerToast, request.isBoss ? 9500 : 7500);
}
