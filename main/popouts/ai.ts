/** The assistant in a window of its own; it is always brought back on the screen. */
import { screen } from 'electron';
import type { AiPopoutPayload } from '../channels';
import { loadConfig, saveConfig } from '../config';
import { emit, type Handlers } from '../handlers';
import { host } from '../host';
import { bringForward } from '../window/window';
import style from './ai.css?inline';
import script from './ai-page.tsx?inline';
import { clampAiPopoutBounds, isMisplaced, placeAiPopout } from './placement';
import { buildPage, makePopout, readDesk } from './popout';

const popout = makePopout({
  prefix: 'ai_sec_popout_',
  saveAfterMs: 400,
  // Clamped against the displays as they are at the moment of saving, so a place off the screen
  // isn't stored.
  saveBounds: (bounds) => saveConfig({ aiPopoutBounds: clampAiPopoutBounds(bounds, readDesk()) }),
  onClosed: () => {
    // These listeners sit on Electron's shared `screen` and would outlive the window, adding up
    // with each opening. `off` needs the very function that was registered, hence the one constant
    // `keepOnScreen`.
    screen.off('display-removed', keepOnScreen);
    screen.off('display-metrics-changed', keepOnScreen);
    emit(host.mainWindow, 'onAiPopoutClosed');
  },
});

/**
 * Does nothing without a window or while it is minimised. A window counts as misplaced when a side
 * or a corner coordinate is off by more than 3 pixels: off by 3 it stays, off by 4 it is moved. If
 * `setBounds` raises `moved` again, the next pass finds the window in its place and doesn't move
 * it, so this can't go round in circles.
 */
function enforceAiPopoutOnScreen(forceCenter: boolean): void {
  const window = popout.window();
  if (!window || window.isMinimized()) return;
  const now = window.getBounds();
  const wanted = clampAiPopoutBounds(now, readDesk(), forceCenter);
  const mustMove = forceCenter || isMisplaced(now, wanted);
  if (mustMove) window.setBounds(wanted);
  saveConfig({ aiPopoutBounds: mustMove ? wanted : now });
}
const keepOnScreen = () => enforceAiPopoutOnScreen(false);

/** Brings the open pop-out to the front, in the middle when asked; false when there is none. */
export function showAiPopout(forceCenter: boolean): boolean {
  // The result tells `openAiPopout` whether a window still has to be made.
  const window = popout.window();
  if (!window) return false;
  bringForward(window);
  enforceAiPopoutOnScreen(forceCenter);
  return true;
}

const sync = (payload: AiPopoutPayload) =>
  popout.whenDrawn((window) => emit(window, 'onAiPopoutSync', payload));

const buildAiPopoutWindowHtml = (payload: AiPopoutPayload) => buildPage({ script, style, payload });

export const aiPopoutHandlers = {
  openAiPopout(payload) {
    const forceCenter = payload.forceCenter === true;
    if (showAiPopout(forceCenter)) {
      // The page's own button for restoring the window sends only `forceCenter`. Such a payload
      // moves the window and leaves its contents untouched.
      if (typeof payload.messagesHtml === 'string') sync(payload);
      return { ok: true, reused: true };
    }
    const window = popout.create(
      payload.title || 'AI 명령 비서',
      buildAiPopoutWindowHtml(payload),
      placeAiPopout(loadConfig().aiPopoutBounds, readDesk(), forceCenter),
      payload.isLight,
    );
    window.on('moved', keepOnScreen);
    window.on('resized', keepOnScreen);
    // Reached only when a new window was made, so each window adds one pair of `screen` listeners,
    // and `onClosed` removes it.
    screen.on('display-removed', keepOnScreen);
    screen.on('display-metrics-changed', keepOnScreen);
    return { ok: true };
  },
  closeAiPopout: popout.close,
  toggleAiPopoutPin: popout.togglePin,
  syncAiPopout: sync,
  // The pop-out's page can't reach the calendar's page directly; commands and actions are passed
  // on here to the main window.
  sendAiPopoutCommand: (text) => emit(host.mainWindow, 'onAiPopoutCommand', text),
  sendAiPopoutAction: (action) => emit(host.mainWindow, 'onAiPopoutAction', action),
} satisfies Partial<Handlers>;
