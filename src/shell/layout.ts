/** Side by side on a wide screen, one above the other on an upright one; a phone has a layout of its own. */

import { isDesktop, saveHostConfig } from '../core/host';
import { readLocalNumber, writeLocal } from '../core/local-storage';
import { showToast } from '../core/toast';
import { clamp, keepSetting, numberSetting, textSetting } from './device-settings';
import { redrawTitleBar } from './slots';
import { zoomFactor } from './themes';

export const isPhoneLayout = () => !isDesktop() && window.innerWidth <= 768;

export type LayoutMode = 'auto' | 'portrait' | 'landscape';

let mode: LayoutMode = 'auto';
export const layoutMode = () => mode;

/**
 * Almost square already counts as upright, and so does any narrow window: 1200 × 1200 passes by
 * its height, 1100 × 700 by its width, 1920 × 1080 by neither.
 */
export const fitsPortrait = (width: number, height: number) => height >= 0.92 * width || width <= 1120;

export const isPortrait = () =>
  mode === 'auto' ? fitsPortrait(window.innerWidth, window.innerHeight) : mode === 'portrait';

/**
 * The first press out of automatic mode picks the opposite of what is on screen, so it has a
 * visible effect. From an upright automatic layout the round is landscape, auto; from a wide one
 * it is portrait, landscape, auto.
 */
export const nextLayoutMode = (current: LayoutMode, portrait: boolean): LayoutMode => {
  if (current === 'auto') return portrait ? 'landscape' : 'portrait';
  return current === 'portrait' ? 'landscape' : 'auto';
};

const ANNOUNCED: Record<LayoutMode, string> = {
  portrait: '📱 세로형 모니터 레이아웃(상하 분할)으로 전환되었습니다.',
  landscape: '🖥️ 가로형 모니터 레이아웃(좌우 분할)으로 전환되었습니다.',
  auto: '📐 창 비율에 맞춰 가로/세로 레이아웃이 자동 전환됩니다.',
};

export function layoutButtonText(): string {
  if (mode === 'portrait') return '📱 세로형고정';
  if (mode === 'landscape') return '🖥️ 가로형고정';
  return isPortrait() ? '📐 자동(세로)' : '📐 자동(가로)';
}

/**
 * Brings the body's class, the splitter's hint and the title bar in line with `mode` and the
 * window's size. It has to run after either changes, as nothing here watches them.
 */
export function evaluatePortraitMode() {
  document.body.classList.toggle('portrait-mode', isPortrait());
  const splitter = document.getElementById('col-resizer');
  if (splitter) {
    splitter.title = isPortrait()
      ? '위아래로 드래그하여 달력과 하단 패널 높이를 조절하세요'
      : '좌우로 드래그하여 우측 창 너비를 조절하세요';
  }
  redrawTitleBar();
}

export function cycleLayoutMode() {
  // `isPortrait` is evaluated with the old mode, before the assignment.
  mode = nextLayoutMode(mode, isPortrait());
  keepSetting('zodaz_layout_mode', 'layoutMode', mode);
  evaluatePortraitMode();
  showToast(ANNOUNCED[mode]);
}

// --- The splitter between the calendar and the side panel ---

const SIDE = {
  key: 'zodaz_side_width',
  field: 'sideWidth',
  normal: 360,
  variable: '--side-panel-width',
} as const;
/**
 * Height and width are kept under separate keys, so changing one arrangement leaves the other's
 * size alone.
 */
const BOTTOM = {
  key: 'zodaz_portrait_side_height',
  field: 'portraitSideHeight',
  normal: 440,
  variable: '--portrait-side-height',
} as const;

const sidePanel = () => document.getElementById('right-side-panel');

function setPanelSize({ key, variable }: typeof SIDE | typeof BOTTOM, size: number) {
  sidePanel()?.style.setProperty(variable, `${size}px`);
  writeLocal(key, String(size));
}

/**
 * Measures from the far edge, because the panel lies at the right or at the bottom. With an area
 * of 1600 and its right edge at 1600, a pointer at 1194 and no zoom give 400. The upper limit
 * leaves 300 for the calendar, or 22% of the height when upright, but never falls below 260, so it
 * stays above the minimum of 200 even in a tiny window.
 */
function dragTo(event: PointerEvent, area: DOMRect) {
  const zoom = zoomFactor();
  if (isPortrait()) {
    const height = Math.round((area.bottom - event.clientY - 6) / zoom);
    setPanelSize(BOTTOM, clamp(height, 200, Math.max(260, Math.round((area.height / zoom) * 0.78))));
  } else {
    const width = Math.round((area.right - event.clientX - 6) / zoom);
    setPanelSize(SIDE, clamp(width, 200, Math.max(260, Math.round(area.width / zoom - 300))));
  }
}

/** Follows a pressed pointer until it is released, wherever it goes. */
export function trackPointer(press: PointerEvent, onMove: (event: PointerEvent) => void, onEnd: () => void) {
  const handle = press.currentTarget as HTMLElement;
  press.preventDefault();
  // Capturing sends the moves to the handle even when the pointer has left it. The capture is lost
  // on release and on cancellation alike, so one listener ends both.
  handle.setPointerCapture(press.pointerId);
  handle.addEventListener('pointermove', onMove);
  handle.addEventListener(
    'lostpointercapture',
    () => {
      handle.removeEventListener('pointermove', onMove);
      onEnd();
    },
    { once: true },
  );
}

export function startSplitterDrag(event: PointerEvent) {
  if (event.button !== 0) return;
  // Measured once per drag; the area around the panel is the frame of reference for all the moves.
  const area = sidePanel()!.parentElement!.getBoundingClientRect();
  trackPointer(
    event,
    (move) => dragTo(move, area),
    () => {
      // The moves write to local storage only; the host's file gets both sizes once, at the end. A
      // size that was never set goes in as its normal value.
      void saveHostConfig({
        [SIDE.field]: readLocalNumber(SIDE.key) ?? SIDE.normal,
        [BOTTOM.field]: readLocalNumber(BOTTOM.key) ?? BOTTOM.normal,
      });
    },
  );
}

/**
 * Resets just the arrangement in use, and stores the normal size as if it had been dragged there.
 */
export function resetSplitter() {
  if (isPortrait()) {
    setPanelSize(BOTTOM, BOTTOM.normal);
    showToast('↺ 세로 모니터 하단 패널 높이를 기본값으로 초기화했습니다.');
  } else {
    setPanelSize(SIDE, SIDE.normal);
    showToast('↺ 우측 패널 너비를 기본값으로 초기화했습니다.');
  }
}

export function restoreLayout() {
  const stored = textSetting('zodaz_layout_mode', 'layoutMode', 'auto');
  // Anything but the two fixed modes, including a damaged value, means automatic.
  mode = stored === 'portrait' || stored === 'landscape' ? stored : 'auto';
  for (const { key, field, variable } of [SIDE, BOTTOM]) {
    const size = numberSetting(key, field, 0);
    // Until somebody has dragged it, the style sheet fits the panel to the window.
    if (size) sidePanel()?.style.setProperty(variable, `${size}px`);
  }
  // Comes last because it reads the mode restored above.
  evaluatePortraitMode();
}
