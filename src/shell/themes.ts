/*
 * Applies the theme and the font size to the page and keeps the choice on the device. A theme is a
 * palette on the root element and, for some, a studio layout on the body. The `apply…` and
 * `choose…` functions serve the user's choices, while `restoreLook` brings the saved ones back at
 * the start. Two ways of scaling share one stored number: a zoom of the content, and on phones the
 * root font size.
 */
import { command } from '../core/command';
import { readLocalNumber, writeLocal } from '../core/local-storage';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import { clamp, keepSetting, numberSetting, textSetting } from './device-settings';
import { redrawTitleBar } from './slots';

interface Theme {
  key: string;
  label: string;
  palette: string;
  /** Studio layouts stand beside the palette. */
  studio?: string;
}

export const THEMES: readonly Theme[] = [
  { key: 'midnight', label: '🌌 미드나잇 다크', palette: 'midnight' },
  { key: 'emerald', label: '🌲 에메랄드 포레스트', palette: 'emerald' },
  { key: 'sunset', label: '🌇 선셋 로즈골드', palette: 'sunset' },
  { key: 'ocean', label: '🌊 오션 시안', palette: 'ocean' },
  { key: 'frost', label: '❄️ 프로스트 화이트 (밝은테마)', palette: 'frost' },
  { key: 'crystal', label: '💎 크리스탈 초투명', palette: 'crystal' },
  {
    key: 'studio_sidebar',
    label: '💼 비즈니스 사이드바 (다크 대시보드)',
    palette: 'midnight',
    studio: 'sidebar',
  },
  {
    key: 'studio_minimal',
    label: '☀️ 모던 다이어리 화이트 (기본 · 사이드바 라이트)',
    palette: 'frost',
    studio: 'minimal',
  },
  {
    key: 'studio_command',
    label: '📊 프리미엄 상황실 3단 (통합 원장형)',
    palette: 'emerald',
    studio: 'command',
  },
];
export const DEFAULT_THEME = 'studio_minimal';

/**
 * An unknown key gives the default theme, so the caller gets a theme in any case. `DEFAULT_THEME`
 * must therefore remain a key in `THEMES`.
 */
export const themeOf = (key: string): Theme =>
  THEMES.find((each) => each.key === key) ?? THEMES.find((each) => each.key === DEFAULT_THEME)!;

export const applyThemeAndStudioLayout = command('applyThemeAndStudioLayout', (key: string) => {
  const theme = themeOf(key);
  // Takes the key of the theme that was found, which for an unknown key is the default's.
  state.theme = theme.key;
  document.documentElement.dataset.theme = theme.palette;
  // A theme without a studio must remove the attribute, or the layout of the former theme would
  // stay beside the new palette.
  if (theme.studio) document.body.dataset.studio = theme.studio;
  else delete document.body.dataset.studio;
  redrawTitleBar();
});

/**
 * Saving and the message are kept out of `applyThemeAndStudioLayout`, because `restoreLook` calls
 * that too.
 */
export function chooseTheme(key: string) {
  applyThemeAndStudioLayout(key);
  keepSetting('zodaz_theme', 'theme', key);
  showToast('🎨 테마 및 화면 레이아웃이 변경되었습니다!', 'success');
}

// --- Font scale, in percent ---

let scale = 100;
export const fontScale = () => scale;
/** What a distance on the screen is divided by: the page's content is zoomed. */
export const zoomFactor = () => scale / 100;

function zoomContent(percent: number) {
  // NaN and 0 become 100 before the limits apply, so 0 gives 100 and not 80. Otherwise 97.6 gives
  // 98 and 150 gives 145.
  scale = clamp(Math.round(percent) || 100, 80, 145);
  document.querySelector<HTMLElement>('.main-container')?.style.setProperty('zoom', `${scale}%`);
}

export const applyFontScale = command('applyFontScale', (percent: number) => {
  zoomContent(percent);
  // Saves the limited `scale` and not `percent`: a request for 150 is kept as 145.
  keepSetting('zodaz_font_scale', 'fontScale', scale);
  redrawTitleBar();
});

/** The phone's letters grow at once, in place of the zoom that its content has from the start on. */
export const selectMobileFontScale = command('selectMobileFontScale', (percent: number) => {
  const chosen = clamp(Math.round(percent) || 100, 85, 130);
  writeLocal('zodaz_font_scale', String(chosen));
  // Sets `scale` back to 100 as well, since zoom and larger letters would multiply. For 112 the
  // root font becomes 16 × 112 / 100 = 17.92, rounded to 18px, while `fontScale()` says 100; the
  // chosen number is then found through `storedFontScale`.
  zoomContent(100);
  document.documentElement.style.fontSize = `${Math.round((16 * chosen) / 100)}px`;
  showToast(`🔤 모바일 글자 크기: ${chosen}% 적용`, 'success');
});
export const storedFontScale = () => readLocalNumber('zodaz_font_scale') ?? 100;

/**
 * Uses `zoomContent` and not `applyFontScale`, so that restoring doesn't save the value again. A
 * size chosen on a phone is stored under the same key and comes back here as zoom.
 */
export function restoreLook() {
  applyThemeAndStudioLayout(textSetting('zodaz_theme', 'theme', DEFAULT_THEME));
  zoomContent(numberSetting('zodaz_font_scale', 'fontScale', 100));
}
