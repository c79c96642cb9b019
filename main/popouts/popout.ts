/** A window that mirrors a part of the calendar's page on the desktop: what both of them share. */

import crypto from 'node:crypto';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { BrowserWindow, screen } from 'electron';
import type { Bounds } from '../config-types';
import { APP_DIR, host, isHeadless } from '../host';
import { createTrayIcon } from '../window/icon';
import { type Desk, MIN_SIZE } from './placement';

export function readDesk(): Desk {
  const calendar = host.mainWindow?.getBounds() ?? null;
  const { x, y } = calendar ?? screen.getCursorScreenPoint();
  return {
    calendar,
    reference: screen.getDisplayNearestPoint({ x, y }).workArea,
    workAreas: screen.getAllDisplays().map((display) => display.workArea),
  };
}

interface PageParts {
  script: string;
  style: string;
  /** What the page shows first; its script reads it from there. */
  payload: { isLight?: boolean };
}

/** A page with the bridge in it and markup that was made elsewhere: no script runs but its own. */
export function buildPage({ script, style, payload }: PageParts): string {
  const hash = crypto.createHash('sha256').update(script).digest('base64');
  const policy = [
    "default-src 'none'",
    `script-src 'sha256-${hash}'`,
    "style-src 'unsafe-inline'",
    'img-src data: https: http:',
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');
  return `<!doctype html>
<html lang="ko" data-theme="${payload.isLight ? 'frost' : 'midnight'}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<style>${style}</style>
</head>
<body class="is-desktop-pc">
<script type="application/json" id="payload">${JSON.stringify(payload).replaceAll('<', '\\u003c')}</script>
<script>${script}</script>
</body>
</html>
`;
}

interface PopoutSettings {
  /** Start of the page file's name. */
  prefix: string;
  saveAfterMs: number;
  saveBounds: (bounds: Bounds) => void;
  onClosed: () => void;
}

export function makePopout({ prefix, saveAfterMs, saveBounds, onClosed }: PopoutSettings) {
  let current: BrowserWindow | null = null;
  let isDrawn: Promise<unknown> = Promise.resolve();
  let saveTimer: NodeJS.Timeout | undefined;

  const saveSoon = () => {
    clearTimeout(saveTimer);
    saveTimer = setTimeout(() => {
      if (current && !current.isMinimized()) saveBounds(current.getBounds());
    }, saveAfterMs);
  };

  return {
    window: () => current,

    create(title: string, html: string, bounds: Bounds, isLight = false): BrowserWindow {
      const file = path.join(os.tmpdir(), `${prefix}${Date.now()}.html`);
      fs.writeFileSync(file, html);
      const window = new BrowserWindow({
        ...bounds,
        minWidth: MIN_SIZE.width,
        minHeight: MIN_SIZE.height,
        title,
        icon: createTrayIcon(),
        backgroundColor: isLight ? '#f8fafc' : '#0d121e',
        frame: false,
        alwaysOnTop: true,
        show: !isHeadless(),
        webPreferences: { preload: path.join(APP_DIR, 'bridge.js') },
      });
      current = window;
      window.webContents.on('will-navigate', (details) => details.preventDefault());
      window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
      // Its ✕ is part of the page: without one, the window would stay in front of everything.
      window.webContents.on('render-process-gone', () => window.destroy());
      window.on('move', saveSoon);
      window.on('resize', saveSoon);
      window.on('closed', () => {
        current = null;
        onClosed();
        fs.rmSync(file, { force: true });
      });
      isDrawn = once(window.webContents, 'dom-ready');
      window.loadFile(file).catch((error) => console.error('Pop-out load error:', error));
      return window;
    },

    /** Runs once the page's script listens. What is sent to it earlier would be lost. */
    async whenDrawn(tell: (window: BrowserWindow | null) => void): Promise<void> {
      const window = current;
      await isDrawn;
      tell(window);
    },

    /** Forgotten at once, so that opening it again right away makes a new window. */
    close: () => {
      current?.destroy();
      return { ok: true } as const;
    },

    togglePin: (isPinned: boolean) => {
      current?.setAlwaysOnTop(isPinned);
      return { ok: true, pinned: isPinned } as const;
    },
  };
}
