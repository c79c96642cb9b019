import { command } from '../../core/command';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { clamp } from '../../core/values/numbers';
import { followFontScale, isPhoneLayout } from '../../ui';
import { keepSetting, numberSetting, textSetting } from '../device-settings';
import { frameChanged } from '../frame/use-frame';

interface Theme {
  key: string;
  label: string;
  /** Its card among the small pictures of the themes. */
  card: { name: string; order: number };
  palette: string;
  /** Studio layouts stand beside the palette. */
  studio?: 'sidebar' | 'minimal' | 'command';
}

export const THEMES: readonly Theme[] = [
  {
    key: 'midnight',
    label: '🌌 미드나잇 다크',
    card: { name: '🌌 미드나잇', order: 1 },
    palette: 'midnight',
  },
  {
    key: 'emerald',
    label: '🌲 에메랄드 포레스트',
    card: { name: '🌲 에메랄드', order: 4 },
    palette: 'emerald',
  },
  { key: 'sunset', label: '🌇 선셋 로즈골드', card: { name: '🌇 로즈골드', order: 5 }, palette: 'sunset' },
  { key: 'ocean', label: '🌊 오션 시안', card: { name: '🌊 오션시안', order: 6 }, palette: 'ocean' },
  {
    key: 'frost',
    label: '❄️ 프로스트 화이트 (밝은테마)',
    card: { name: '❄️ 화이트', order: 2 },
    palette: 'frost',
  },
  {
    key: 'crystal',
    label: '💎 크리스탈 초투명',
    card: { name: '💎 크리스탈', order: 7 },
    palette: 'crystal',
  },
  {
    key: 'studio_sidebar',
    label: '💼 비즈니스 사이드바 (다크 대시보드)',
    card: { name: '💼 비즈니스', order: 8 },
    palette: 'midnight',
    studio: 'sidebar',
  },
  {
    key: 'studio_minimal',
    label: '☀️ 모던 다이어리 화이트 (기본 · 사이드바 라이트)',
    card: { name: '☀️ 다이어리', order: 3 },
    palette: 'frost',
    studio: 'minimal',
  },
  {
    key: 'studio_command',
    label: '📊 프리미엄 상황실 3단 (통합 원장형)',
    card: { name: '📊 상황실', order: 9 },
    palette: 'emerald',
    studio: 'command',
  },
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
