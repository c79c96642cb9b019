/** The looks and the arrangements of the proof card. */

export interface ProofTheme {
  /**
   * Must be unique, since themeOf returns the first theme whose id matches. The theme cards pass
   * this value to selectDpsTheme, so a renamed id also needs an entry in LEGACY_DPS_THEME_MAP, or
   * the old one falls back to the first theme.
   */
  id: string;
  label: string;
  sub: string;
  /** The sheet. */
  bg1: string;
  sheetBorder: string;
  /**
   * May equal bg1: in swiss_minimal and arch_blueprint both are white, so there cardBorder alone
   * sets a card off from the sheet.
   */
  cardBg: string;
  cardBorder: string;
  stageBg: string;
  stageBorder: string;
  accent: string;
  textMain: string;
  textSub: string;
  /**
   * A CSS colour of any form, not just six hex digits: obsidian_dark gives an rgba() value with an
   * alpha of 0.18, so code that takes the digits apart would fail on it.
   */
  badgeBg: string;
  badgeText: string;
  tableHdr: string;
  tableHdrText: string;
  tableBorder: string;
  /**
   * Each theme fills in both dimension colours, the dark theme too, so a reader of either needs no
   * fallback.
   */
  dimColorLight: string;
  dimColorDark: string;
  /**
   * Left out means false. Only obsidian_dark sets it, together with stageIsDark; the two are
   * separate fields, so a theme could darken the sheet and keep a light stage.
   */
  isDark?: boolean;
  stageIsDark?: boolean;
  isSerif?: boolean;
}

/**
 * The order counts twice: the window shows the cards in this order, and the first entry is what
 * themeOf returns for an id it can't find. The labels carry their own running number and the
 * window's texts speak of six themes, so adding or moving one means changing those too.
 */
export const DPS_THEMES: readonly ProofTheme[] = [
  {
    id: 'royal_navy',
    label: '01. 로열 네이비 & 골드',
    sub: '호텔·기업·프랜차이즈 표준 제안서형',
    bg1: '#F8FAFC',
    sheetBorder: '#CBD5E1',
    cardBg: '#FFFFFF',
    cardBorder: '#E2E8F0',
    stageBg: '#F1F5F9',
    stageBorder: '#E2E8F0',
    accent: '#0F1C3F',
    textMain: '#0F172A',
    textSub: '#64748B',
    badgeBg: '#0F1C3F',
    badgeText: '#FDE68A',
    tableHdr: '#F1F5F9',
    tableHdrText: '#334155',
    tableBorder: '#CBD5E1',
    dimColorLight: '#DC2626',
    dimColorDark: '#FBBF24',
  },
  {
    id: 'swiss_minimal',
    label: '02. 스위스 갤러리 미니멀',
    sub: '여백과 그리드 중심의 모던 에이전시형',
    bg1: '#FFFFFF',
    sheetBorder: '#E5E7EB',
    cardBg: '#FFFFFF',
    cardBorder: '#E5E7EB',
    stageBg: '#FAFAFA',
    stageBorder: '#F3F4F6',
    accent: '#111827',
    textMain: '#111827',
    textSub: '#6B7280',
    badgeBg: '#111827',
    badgeText: '#FFFFFF',
    tableHdr: '#FFFFFF',
    tableHdrText: '#4B5563',
    tableBorder: '#111827',
    dimColorLight: '#DC2626',
    dimColorDark: '#38BDF8',
  },
  {
    id: 'editorial_serif',
    label: '03. 에디토리얼 럭셔리',
    sub: '파인다이닝·부티크 클래식 세리프형',
    bg1: '#FAF7F2',
    sheetBorder: '#CBBBA0',
    cardBg: '#FDFBF7',
    cardBorder: '#E7DEC8',
    stageBg: '#F4EFE6',
    stageBorder: '#E7DEC8',
    accent: '#8C6D46',
    textMain: '#1C1917',
    textSub: '#78716C',
    badgeBg: '#5C462C',
    badgeText: '#FAF7F2',
    tableHdr: '#F8F4EC',
    tableHdrText: '#5C462C',
    tableBorder: '#8C6D46',
    dimColorLight: '#9A3412',
    dimColorDark: '#FBBF24',
    isSerif: true,
  },
  {
    id: 'arch_blueprint',
    label: '04. 아키텍처 블루프린트',
    sub: '간판·조형물·인테리어 정밀 제작 도면형',
    bg1: '#FFFFFF',
    sheetBorder: '#0F172A',
    cardBg: '#FFFFFF',
    cardBorder: '#0F172A',
    stageBg: '#F8FAFC',
    stageBorder: '#CBD5E1',
    accent: '#0284C7',
    textMain: '#0F172A',
    textSub: '#475569',
    badgeBg: '#0F172A',
    badgeText: '#FFFFFF',
    tableHdr: '#F1F5F9',
    tableHdrText: '#0F172A',
    tableBorder: '#CBD5E1',
    dimColorLight: '#0284C7',
    dimColorDark: '#38BDF8',
  },
  {
    id: 'sage_stone',
    label: '05. 세이지 & 웜 스톤',
    sub: '카페·웰니스·자연친화 브랜드 감성형',
    bg1: '#F4F6F3',
    sheetBorder: '#DCE2DA',
    cardBg: '#FFFFFF',
    cardBorder: '#E2E7E0',
    stageBg: '#F8FAF7',
    stageBorder: '#EDF0EC',
    accent: '#23382C',
    textMain: '#1F2D24',
    textSub: '#4A5D50',
    badgeBg: '#23382C',
    badgeText: '#D3E4D7',
    tableHdr: '#EEF2ED',
    tableHdrText: '#23382C',
    tableBorder: '#DCE2DA',
    dimColorLight: '#B91C1C',
    dimColorDark: '#6EE7B7',
  },
  {
    id: 'obsidian_dark',
    label: '06. 옵시디언 스튜디오',
    sub: '야간 조명·채널간판·시안 색감 강조 다크형',
    bg1: '#121316',
    sheetBorder: '#27272A',
    cardBg: '#18181B',
    cardBorder: '#2E3138',
    stageBg: '#1C1F26',
    stageBorder: '#2E3138',
    accent: '#F59E0B',
    textMain: '#F4F4F5',
    textSub: '#A1A1AA',
    badgeBg: 'rgba(245,158,11,0.18)',
    badgeText: '#FBBF24',
    tableHdr: '#202024',
    tableHdrText: '#A1A1AA',
    tableBorder: '#27272A',
    dimColorLight: '#F59E0B',
    dimColorDark: '#FBBF24',
    isDark: true,
    stageIsDark: true,
  },
];

/**
 * The `as const` keeps each id as a literal type, which ProofLayoutId needs; without it that type
 * would widen to string. The array order is the order of the cards in the window.
 */
export const DPS_LAYOUTS = [
  { id: 'hero_single', label: '① 단독 메인 집중형', desc: '1컷 대형 시안 + 상세사양' },
  { id: 'ab_compare', label: '② A안 vs B안 비교형', desc: '고객 선택용 옵션 비교' },
  { id: 'mockup_elevation', label: '③ 현장합성+도면 2단형', desc: '상단 합성뷰 + 하단 제작도면' },
  { id: 'multi_grid', label: '④ 다품목 그리드 보드', desc: '2~6종 간판 패키지 정렬' },
  { id: 'banner_stack', label: '⑤ 현수막·긴간판 와이드', desc: '가로형 시안 100% 풀폭' },
  { id: 'kakao_mobile', label: '⑥ 카톡 모바일 세로형', desc: '스마트폰 열람 최적화' },
] as const;

/**
 * Derived from the list, so a new layout extends the union by itself, and an id that is removed
 * becomes a type error wherever it is still written out.
 */
export type ProofLayoutId = (typeof DPS_LAYOUTS)[number]['id'];

/** The ids that themes had before. */
export const LEGACY_DPS_THEME_MAP = new Map([
  ['gov_navy', 'royal_navy'],
  ['editorial_white', 'swiss_minimal'],
  ['nordic_atelier', 'editorial_serif'],
  ['cad_blueprint', 'arch_blueprint'],
  ['emerald_brand', 'sage_stone'],
  ['onyx_gold', 'obsidian_dark'],
]);

/**
 * Translates an old id first and then searches: 'gov_navy' becomes 'royal_navy' and finds the
 * first theme, while 'sage_stone' isn't in the map and is searched as it stands. An unknown or
 * empty id gives DPS_THEMES[0], so callers always get a theme and need no check.
 */
export const themeOf = (id: string): ProofTheme =>
  DPS_THEMES.find((theme) => theme.id === (LEGACY_DPS_THEME_MAP.get(id) ?? id)) ?? DPS_THEMES[0]!;
