/** The window that the page is drawn in: what its title bar can do, and the state that it shows. */

import { callCommand, command } from '../../core/command';
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { hasOwnWindow, hostBridge } from '../../core/host';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { openModals, pageValue } from '../../ui';
import { HOME_TAB, switchTab } from '../navigation';
import { frameChanged } from './use-frame';

/**
 * A plain object that the frame reads while drawing. Setting a field redraws nothing, so whoever
 * writes one has to call `redraw` afterwards.
 */
export const windowState = {
  /** In percent. */
  opacity: 92,
  pinned: false,
  autoLaunch: false,
  locked: false,
  sound: true,
  mini: false,
};

pageValue('soundEnabled', () => windowState.sound);

const redraw = () => frameChanged.emit();

/**
 * Takes percent, while the host gets a fraction: 92 becomes 0.92. The page does not wait for the
 * host, so the slider and its label keep up with the hand.
 */
export function setOpacity(percent: number) {
  windowState.opacity = percent;
  redraw();
  void hostBridge()?.setOpacity?.(percent / 100);
}

export async function togglePin() {
  // The host's answer is the new state, not a flip of the local one, so the two can't drift apart.
  // Without a host or the method it counts as off.
  windowState.pinned = (await hostBridge()?.togglePin?.()) ?? false;
  redraw();
  showToast(windowState.pinned ? '바탕화면 항상 위 고정 켜짐' : '항상 위 고정 해제됨');
}

export async function toggleAutoLaunch() {
  windowState.autoLaunch = (await hostBridge()?.toggleAutoLaunch?.()) ?? false;
  redraw();
  if (windowState.autoLaunch) showToast('🚀 윈도우 부팅 시 달력 자동실행이 켜졌습니다!', 'success');
  else showToast('자동실행이 해제되었습니다.');
}

/**
 * Keeps the button, the shared state and the body's class in step. It never calls the host, which
 * makes it fit to be the host's own callback as well: a reported change can't cause another one.
 */
function showLock(locked: boolean) {
  windowState.locked = locked;
  state.isPositionLocked = locked;
  document.body.classList.toggle('position-locked', locked);
  redraw();
}

export async function toggleLock() {
  const locked = (await hostBridge()?.setClickThrough?.()) ?? false;
  showLock(locked);
  if (locked) {
    showToast('🔒 달력 창 위치·크기가 고정되었습니다! (일정 등록 및 클릭은 그대로 가능합니다)');
  } else {
    showToast('🔓 창 위치·크기 고정이 해제되어 자유롭게 이동할 수 있습니다.', 'success');
  }
}

export function toggleSound() {
  windowState.sound = !windowState.sound;
  writeLocal('zodaz_sound_enabled', String(windowState.sound));
  redraw();
  // After the state has changed, so the chime is heard on switching on and not on switching off.
  if (windowState.sound) callCommand('playAlertChime');
  showToast(
    windowState.sound
      ? '🔔 일정 알림 효과음(차임벨)이 켜졌습니다!'
      : '🔕 일정 알림음이 무음으로 설정되었습니다.',
  );
}

/**
 * Changes the page alone; resizing the window is left to the callers.
 */
function showMini(on: boolean) {
  windowState.mini = on;
  document.body.classList.toggle('mini-widget-mode', on);
  redraw();
}

export const toggleMiniWidgetMode = command('toggleMiniWidgetMode', async (forced?: boolean) => {
  // Only a real boolean forces a state. Anything else, such as an event handed over by a listener,
  // flips the present one.
  const on = typeof forced === 'boolean' ? forced : !windowState.mini;
  writeLocal('zodaz_mini_widget', String(on));
  if (on) switchTab(HOME_TAB);
  showMini(on);
  await hostBridge()?.setMiniWidgetMode?.(on);
  showToast(
    on
      ? '📱 초슬림 미니위젯 모드 — 오늘 일정과 포스트잇만 깔끔하게 표시합니다. (단축키: Alt+W)'
      : '🗓️ 전체 달력 모드로 복원되었습니다.',
  );
});

/** Maximises the window; in a browser the page goes full screen and back. */
function toggleFullWindow() {
  const host = hostBridge();
  if (host) void host.maximize?.();
  else if (document.fullscreenElement) void document.exitFullscreen();
  else void document.documentElement.requestFullscreen();
}

// --- Dragging the window by its title bar ---

const NO_HANDLE = 'button, input, select, .current-user-chip, [popover]';
/**
 * `closest` also looks at the ancestors, so pressing the icon inside a button counts as pressing
 * the button.
 */
const isHandle = (event: Event) => !(event.target as Element).closest(NO_HANDLE);

export function startWindowDrag(event: MouseEvent) {
  const host = hostBridge();
  if (!host || event.button !== 0 || !isHandle(event)) return;
  void host.startDrag?.();
  // Listens on the window because the button may be released away from the title bar. `once` gives
  // each drag a single stop.
  window.addEventListener('mouseup', () => void host.stopDrag?.(), { once: true });
}

export function onTitleBarDoubleClick(event: MouseEvent) {
  if (isHandle(event)) toggleFullWindow();
}

/** The switches that the page itself remembers. */
export function restorePageState() {
  document.body.classList.toggle('is-desktop-pc', hasOwnWindow());
  // With nothing stored, sound is on and the mini widget off, hence the two different comparisons.
  windowState.sound = readLocal('zodaz_sound_enabled') !== 'false';
  showMini(readLocal('zodaz_mini_widget') === 'true');
}

/** Shows the switches that the host remembers, and follows their changes. */
export function restoreWindowState() {
  // Reads `windowState.mini`, so `restorePageState` has to come first. It also adds listeners that
  // are never taken off, which makes it a matter for one call.
  const host = hostBridge();
  const { opacity = 0.92, isPinned, autoLaunch, isClickThrough } = state.config;
  // The rounding removes floating-point remains: 0.29 * 100 is slightly less than 29.
  windowState.opacity = Math.round(opacity * 100);
  windowState.pinned = Boolean(isPinned);
  windowState.autoLaunch = Boolean(autoLaunch);
  showLock(Boolean(isClickThrough));
  if (windowState.mini) setTimeout(() => void host?.setMiniWidgetMode?.(true), 300);
  // A document that was opened from the mini widget has made the window grow.
  openModals.on((ids) => {
    if (windowState.mini && !ids.length) void host?.setMiniWidgetMode?.(true);
  });
  host?.onClickThroughChanged?.(showLock);
  host?.onGlobalShortcut?.((action) => {
    if (action === 'toggle-mini-widget') void toggleMiniWidgetMode();
  });
}
