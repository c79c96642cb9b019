import { command } from '../../core/command';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { clamp } from '../../core/values/numbers';
import { followFontScale, isPhoneLayout } from '../../ui';
import { keepSetting, numberSetting, textSetting } from '../device-settings';
import { frameChanged } from '../frame/use-frame';

/** Studio layouts stand beside the palette. */
type Studio = 'sidebar' | 'minimal' | 'command';

/** `card` and `order`: its name and place among the small pictures of the themes. */
const theme = (key: string, label: string, card: string, order: number, palette = key, studio?: Studio) => ({
  key,
  label,
  card,
  order,
  palette,
  studio,
});
type Theme = ReturnType<typeof theme>;

export const THEMES: readonly Theme[] = [
  theme('midnight', '🌌 미드나잇 다크', '🌌 미드나잇', 1),
  theme('emerald', '🌲 에메랄드 포레스트', '🌲 에메랄드', 4),
  theme('sunset', '🌇 선셋 로즈골드', '🌇 로즈골드', 5),
  theme('ocean', '🌊 오션 시안', '🌊 오션시안', 6),
  theme('frost', '❄️ 프로스트 화이트 (밝은테마)', '❄️ 화이트', 2),
  theme('crystal', '💎 크리스탈 초투명', '💎 크리스탈', 7),
  theme('studio_sidebar', '💼 비즈니스 사이드바 (다크 대시보드)', '💼 비즈니스', 8, 'midnight', 'sidebar'),
  theme(
    'studio_minimal',
    '☀️ 모던 다이어리 화이트 (기본 · 사이드바 라이트)',
    '☀️ 다이어리',
    3,
    'frost',
    'minimal',
  ),
  theme('studio_command', '📊 프리미엄 상황실 3단 (통합 원장형)', '📊 상황실', 9, 'emerald', 'command'),
];
const DEFAULT_THEME = 'studio_minimal';

const themeOf = (key: string): Theme =>
  THEMES.find((each) => each.key === key) ?? THEMES.find((each) => each.key === DEFAULT_THEME)!;

export const currentTheme = () => themeOf(state.theme);

/** The menu stands at the side, and not above the screen. */
export const hasSidebar = () => ['sidebar', 'minimal'].includes(currentTheme().studio ?? '');

const applyThemeAndStudioLayout = command('applyThemeAndStudioLayout', (key: string) => {
  const theme = themeOf(key);
  state.theme = theme.key;
  document.documentElement.dataset.theme = theme.palette;
  if (theme.studio) document.body.dataset.studio = theme.studio;
  else delete document.body.dataset.studio;
  frameChanged.emit();
});

export function chooseTheme(key: string) {
  applyThemeAndStudioLayout(key);
  keepSetting('zodaz_theme', 'theme', key);
  showToast('🎨 테마 및 화면 레이아웃이 변경되었습니다!', 'success');
}

// --- Font scale, in percent ---

let scale = 100;
let zoom = 100;
export const fontScale = () => scale;
/** What a distance on the screen is divided by: the page's content is zoomed. */
export const zoomFactor = () => zoom / 100;

/** A phone gets larger letters everywhere, a PC a larger calendar: its windows have a zoom of their own. */
function showFontScale(percent: number) {
  scale = percent;
  const isPhone = isPhoneLayout();
  zoom = isPhone ? 100 : scale;
  document.documentElement.style.fontSize = isPhone ? `${Math.round((16 * scale) / 100)}px` : '';
  frameChanged.emit();
  followFontScale(zoom);
}

export const applyFontScale = command('applyFontScale', (percent: number) => {
  showFontScale(clamp(Math.round(percent) || 100, 80, 145));
  keepSetting('zodaz_font_scale', 'fontScale', scale);
});

export const selectMobileFontScale = command('selectMobileFontScale', (percent: number) => {
  applyFontScale(clamp(percent || 100, 85, 130));
  showToast(`🔤 모바일 글자 크기: ${scale}% 적용`, 'success');
});

export function restoreLook() {
  applyThemeAndStudioLayout(textSetting('zodaz_theme', 'theme', DEFAULT_THEME));
  showFontScale(clamp(Math.round(numberSetting('zodaz_font_scale', 'fontScale', 100)) || 100, 80, 145));
}
