/** Side by side on a wide screen, one above the other on an upright one; a phone has a layout of its own. */
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { isPhoneLayout } from '../../ui';
import { keepSetting, textSetting } from '../device-settings';
import { frameChanged } from '../frame/use-frame';
import { zoomFactor } from './themes';

export { isPhoneLayout };

export type LayoutMode = 'auto' | 'portrait' | 'landscape';

let mode: LayoutMode = 'auto';
export const layoutMode = () => mode;

const TITLE_BAR = 49;
/**
 * The window that would have as much room at the normal size of letters: larger ones leave less.
 * The style sheets ask the container `page`, which begins below the title bar.
 */
const width = () => window.innerWidth / zoomFactor();
const height = () => (window.innerHeight - TITLE_BAR) / zoomFactor() + TITLE_BAR;

/** So low that the month needs its whole height. */
const FLAT = 720;
export const isFlatWindow = () => height() <= FLAT && !isPhoneLayout();

/** Two cards need this width beside each other. */
export const areCardsSideBySide = () => isPortrait() && width() > 660;

export const fitsPortrait = (width: number, height: number) =>
  height >= 0.92 * width || width <= (height <= FLAT ? 700 : 1120);

export const isPortrait = () => (mode === 'auto' ? fitsPortrait(width(), height()) : mode === 'portrait');

/** A laptop's window, where what is looked at rarely gives way to the day's jobs. */
export const isLowWindow = () => height() <= 900;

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

// Before the parts of the frame redraw, because they began to listen later.
frameChanged.on(() => void document.body.classList.toggle('portrait-mode', isPortrait()));

export const evaluatePortraitMode = command('evaluatePortraitMode', () => frameChanged.emit());

export function cycleLayoutMode() {
  mode = nextLayoutMode(mode, isPortrait());
  keepSetting('zodaz_layout_mode', 'layoutMode', mode);
  evaluatePortraitMode();
  showToast(ANNOUNCED[mode]);
}

export function restoreLayout() {
  const stored = textSetting('zodaz_layout_mode', 'layoutMode', 'auto');
  mode = stored === 'portrait' || stored === 'landscape' ? stored : 'auto';
  evaluatePortraitMode();
}
