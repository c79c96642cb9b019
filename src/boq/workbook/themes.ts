/** The colour themes of the workbook and the printed statement. */
import { readLocal, writeLocal } from '../../core/device/local-storage';

/**
 * The key under which the device keeps the choice. Under another key, a choice made earlier would
 * no longer be found and the original theme would return.
 */
const THEME_KEY = 'zodaz_xlsx_theme_v1';

/** Colours as ARGB. */
export const ZODAZ_XLSX_THEMES = {
  zodaz_original: {
    name: '🏛️ 누브라 오리지널 (관급 표준)',
    headerBg: 'FFFFFFFF',
    headerText: 'FF000000',
    creamBg: 'FFFFF2CC',
    peachBg: 'FFFCE4D6',
    yellowBg: 'FFFFFF00',
    greenBg: 'FFE2EFDA',
    blueBg: 'FFDDEBF7',
    grayBg: 'FFEDEDED',
    subBg: 'FFF2F2F2',
    totalBg: 'FFF2F2F2',
    borderColor: 'FF404040',
  },
  navy_modern: {
    name: '🏢 네이비 모던 (프리미엄 관급)',
    headerBg: 'FF1E3A5F',
    headerText: 'FFFFFFFF',
    creamBg: 'FFD9E1F2',
    peachBg: 'FFEDE9FE',
    yellowBg: 'FFFEF3C7',
    greenBg: 'FFDCFCE7',
    blueBg: 'FFE0F2FE',
    grayBg: 'FFF1F5F9',
    subBg: 'FFEDF2F7',
    totalBg: 'FFD9E1F2',
    borderColor: 'FF475569',
  },
  emerald_zodaz: {
    name: '🌿 에메랄드 누브라 (시그니처)',
    headerBg: 'FF065F46',
    headerText: 'FFFFFFFF',
    creamBg: 'FFD1FAE5',
    peachBg: 'FFFEF3C7',
    yellowBg: 'FFFDE68A',
    greenBg: 'FFDCFCE7',
    blueBg: 'FFCCFBF1',
    grayBg: 'FFF1F5F9',
    subBg: 'FFECFDF5',
    totalBg: 'FFD1FAE5',
    borderColor: 'FF334155',
  },
  mono_clean: {
    name: '🖨️ 흑백 심플 (절약 인쇄용)',
    headerBg: 'FFE5E7EB',
    headerText: 'FF111827',
    creamBg: 'FFF3F4F6',
    peachBg: 'FFF9FAFB',
    yellowBg: 'FFE5E7EB',
    greenBg: 'FFF3F4F6',
    blueBg: 'FFE5E7EB',
    grayBg: 'FFE5E7EB',
    subBg: 'FFF3F4F6',
    totalBg: 'FFE5E7EB',
    borderColor: 'FF374151',
  },
};

/**
 * Derived from the object above, so a theme added there is at once a valid key.
 */
export type XlsxThemeKey = keyof typeof ZODAZ_XLSX_THEMES;
export type XlsxTheme = (typeof ZODAZ_XLSX_THEMES)[XlsxThemeKey];

/**
 * Looks at own properties only: with `in`, a stored word such as `toString` would count as a theme
 * and yield a function instead of colours.
 */
const isThemeKey = (key: string | null): key is XlsxThemeKey =>
  key !== null && Object.hasOwn(ZODAZ_XLSX_THEMES, key);

/**
 * An unknown key gives the original theme, so callers get a full set of colours for any string.
 */
export const themeOf = (key: string): XlsxTheme =>
  ZODAZ_XLSX_THEMES[isThemeKey(key) ? key : 'zodaz_original'];

/**
 * Checks what was stored, since it may be absent or name a theme that no longer exists.
 */
export function getSelectedXlsxThemeKey(): XlsxThemeKey {
  const stored = readLocal(THEME_KEY);
  return isThemeKey(stored) ? stored : 'zodaz_original';
}

/**
 * An unknown key is ignored and the earlier choice stays.
 */
export function setSelectedXlsxThemeKey(key: string): void {
  if (isThemeKey(key)) writeLocal(THEME_KEY, key);
}
