/** The seven looks of quote and statement. A theme sets only these roles; every colour is plain hex. */
export interface DocumentTheme {
  /**
   * No rule of the stylesheet takes it.
   */
  label: string;
  titleWeight: number;
  /** The rules over table and grand total, and the bar before the notices. The other two have it unless they say otherwise. */
  rule: string;
  /**
   * The bar at the title. Without it the bar has the colour of `rule`, as in all themes but
   * minimal_black.
   */
  titleBar?: string;
  /**
   * Colours the figure of the lower grand total, else `rule` does. The figure at the top takes
   * `summary.figure` instead, so a change here leaves that one as it is.
   */
  grandTotal?: string;
  /**
   * One fill lies behind the heads of summary, table and signatures. `summary.text`,
   * `table.headText` and `signHeadText` must all be legible on it: classic_gold has a dark fill,
   * and so white for the three of them.
   */
  headFill: string;
  /**
   * `frame` draws the box and also the rules between its rows. `radius` is a bare number, to which
   * themeCss adds the px.
   */
  summary: { text: string; figure: string; frame: string; radius: number };
  table: { headText: string; rowRule: string };
  /** None: the notices stand free, without a box. */
  noticeBox?: { fill: string; frame: string; radius: number };
  signHeadText: string;
  /**
   * Set or left out; the type has no `false`.
   */
  serif?: true;
}

/**
 * `satisfies` checks the entries but keeps their keys as literals, which ThemeKey is made of; an
 * annotation as Record would widen them to string. A key is also the end of a class name, as in
 * `theme-soft_blue`, so renaming one changes the class that a page needs.
 */
export const DOCUMENT_THEMES = {
  orange: {
    label: '🟠 테마 1: 모던 오렌지 포인트',
    titleWeight: 800,
    rule: '#f97316',
    headFill: '#f3f4f6',
    summary: { text: '#111827', figure: '#111827', frame: '#e5e7eb', radius: 0 },
    table: { headText: '#111827', rowRule: '#f3f4f6' },
    noticeBox: { fill: '#f9fafb', frame: '#e5e7eb', radius: 8 },
    signHeadText: '#374151',
  },
  minimal_black: {
    label: '⚫ 테마 2: 미니멀 블랙 & 화이트',
    titleWeight: 400,
    titleBar: '#27272a',
    rule: '#18181b',
    headFill: '#ffffff',
    summary: { text: '#18181b', figure: '#18181b', frame: '#e5e7eb', radius: 0 },
    table: { headText: '#18181b', rowRule: '#f4f4f5' },
    signHeadText: '#18181b',
  },
  classic_gold: {
    label: '🏛️ 테마 3: 클래식 네이비 & 골드 명조',
    titleWeight: 700,
    rule: '#c59b27',
    headFill: '#1e293b',
    summary: { text: '#ffffff', figure: '#ffffff', frame: '#e2e8f0', radius: 0 },
    table: { headText: '#ffffff', rowRule: '#f1f5f9' },
    noticeBox: { fill: '#fdfbf7', frame: '#dec378', radius: 2 },
    signHeadText: '#ffffff',
    serif: true,
  },
  corporate_slate: {
    label: '🟦 테마 4: 비즈니스 다크블루 실선',
    titleWeight: 800,
    rule: '#1e3a5f',
    headFill: '#e5e7eb',
    summary: { text: '#111827', figure: '#111827', frame: '#d1d5db', radius: 0 },
    table: { headText: '#111827', rowRule: '#6b7280' },
    noticeBox: { fill: '#ffffff', frame: '#374151', radius: 0 },
    signHeadText: '#1f2937',
  },
  soft_blue: {
    label: '💠 테마 5: 소프트 로열블루 라운드',
    titleWeight: 800,
    rule: '#0070f3',
    headFill: '#e8f1fc',
    summary: { text: '#1e3a8a', figure: '#0070f3', frame: '#dbeafe', radius: 8 },
    table: { headText: '#1e3a8a', rowRule: '#f1f5f9' },
    noticeBox: { fill: '#eff6ff', frame: '#dbeafe', radius: 10 },
    signHeadText: '#1e3a8a',
  },
  emerald_trust: {
    label: '🌿 테마 6: 에메랄드 포레스트 그린',
    titleWeight: 800,
    rule: '#059669',
    grandTotal: '#047857',
    headFill: '#ecfdf5',
    summary: { text: '#064e3b', figure: '#047857', frame: '#a7f3d0', radius: 8 },
    table: { headText: '#065f46', rowRule: '#f1f5f9' },
    noticeBox: { fill: '#f0fdf4', frame: '#bbf7d0', radius: 8 },
    signHeadText: '#065f46',
  },
  burgundy_rose: {
    label: '🍷 테마 7: 프리미엄 버건디 와인',
    titleWeight: 800,
    rule: '#be123c',
    headFill: '#fff1f2',
    summary: { text: '#881337', figure: '#be123c', frame: '#fecdd3', radius: 6 },
    table: { headText: '#881337', rowRule: '#f1f5f9' },
    noticeBox: { fill: '#fff1f2', frame: '#fecdd3', radius: 8 },
    signHeadText: '#881337',
  },
} satisfies Record<string, DocumentTheme>;

export type ThemeKey = keyof typeof DOCUMENT_THEMES;

/**
 * `Object.hasOwn` looks at the table's own keys alone: with `in`, "toString" would pass as a
 * theme. Undefined, an empty text and an unknown key all come to orange.
 */
export const asThemeKey = (key: string | undefined): ThemeKey =>
  key && Object.hasOwn(DOCUMENT_THEMES, key) ? (key as ThemeKey) : 'orange';

const SERIF = '"Noto Serif KR", "Noto Serif CJK KR", Batang, Gungsuh, Georgia, serif';

/**
 * Gives one line for each rule, such as `.theme-orange .title-bar{background:#f97316}`.
 */
function themeCss([key, theme]: [string, DocumentTheme]): string {
  const { summary, table, noticeBox: box } = theme;
  // The keys are selectors below the theme's class. The empty one means the themed element itself,
  // and its block stays empty without a serif. `:where` adds no specificity, so `.items
  // :where(thead) th` weighs no more than `.items th`.
  const rules = {
    '': theme.serif ? `font-family:${SERIF}` : '',
    '#sheet-main-title': `font-weight:${theme.titleWeight}`,
    '.title-bar': `background:${theme.titleBar ?? theme.rule}`,
    '.summary': `border-color:${summary.frame};border-radius:${summary.radius}px`,
    '.summary-row': `border-color:${summary.frame}`,
    '.summary-head': `background:${theme.headFill};color:${summary.text}`,
    '#top-grand-val': `color:${summary.figure}`,
    '.items :where(thead) th': `border-top-color:${theme.rule};background:${theme.headFill};color:${table.headText}`,
    '.items :where(.line) td': `border-color:${table.rowRule}`,
    '.totals .grand': `border-color:${theme.rule}`,
    '#bot-grand-val': `color:${theme.grandTotal ?? theme.rule}`,
    '.notice-bar': `background:${theme.rule}`,
    '.notice-box': box
      ? `background:${box.fill};border:1px solid ${box.frame};border-radius:${box.radius}px`
      : 'padding:4px 2px',
    '.sign th': `background:${theme.headFill};color:${theme.signHeadText}`,
  };
  // The class is put in front once, so a selector with a comma would leave its second part outside
  // the theme.
  return Object.entries(rules)
    .map(([selector, declarations]) => `.theme-${key} ${selector}{${declarations}}`)
    .join('\n');
}

/** A page carries all seven, so that switching is a change of class. */
export const themesCss = () => Object.entries(DOCUMENT_THEMES).map(themeCss).join('\n');
