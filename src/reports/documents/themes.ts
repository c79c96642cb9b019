/** The seven looks of a report: those of the quote with a badge, and with whatever else a report has of its own. */
import { DOCUMENT_THEMES, type DocumentTheme, type ThemeKey } from '../../books/quotes/themes';

/**
 * What is given here replaces the quote's value for the same field; what is left out keeps it.
 */
interface OwnLook extends Partial<DocumentTheme> {
  /** In the document's top bar, and on the print modal's chip. */
  label: string;
  chip: string;
  accent?: string;
  badge: [fill: string, text: string, border: string];
  summaryFill?: string;
}

/**
 * The Record type demands an entry for each theme key, so a new quote theme won't compile until it
 * has a look here. The order of the entries is the order of REPORT_THEMES.
 */
const OWN_LOOKS: Record<ThemeKey, OwnLook> = {
  orange: {
    label: '🟧 모던 오렌지 포인트',
    chip: '모던 오렌지',
    badge: ['#fff7ed', '#c2410c', '#fdba74'],
    summary: { text: '#111827', figure: '#111827', frame: '#e5e7eb', radius: 2 },
    table: { headText: '#111827', rowRule: '#f1f5f9' },
  },
  soft_blue: {
    label: '💎 소프트 로열블루',
    chip: '로열 블루',
    badge: ['#eff6ff', '#1d4ed8', '#93c5fd'],
  },
  corporate_slate: {
    label: '🟦 비즈니스 다크네이비',
    chip: '다크 네이비',
    badge: ['#f1f5f9', '#1e3a5f', '#94a3b8'],
    summaryFill: '#1e3a5f',
    summary: { text: '#ffffff', figure: '#ffffff', frame: '#cbd5e1', radius: 0 },
    headFill: '#e2e8f0',
    table: { headText: '#0f172a', rowRule: '#cbd5e1' },
    noticeBox: { fill: '#f8fafc', frame: '#94a3b8', radius: 2 },
    signHeadText: '#0f172a',
  },
  minimal_black: {
    label: '⬛ 미니멀 블랙 & 화이트',
    chip: '미니멀 블랙',
    titleWeight: 600,
    badge: ['#f4f4f5', '#18181b', '#d4d4d8'],
    summaryFill: '#ffffff',
    summary: { text: '#18181b', figure: '#18181b', frame: '#d4d4d8', radius: 0 },
    headFill: '#fafafa',
    noticeBox: { fill: '#fafafa', frame: '#e4e4e7', radius: 0 },
  },
  classic_gold: {
    label: '🏛️ 클래식 네이비 & 골드',
    chip: '클래식 골드',
    accent: '#b78a1e',
    grandTotal: '#b45309',
    badge: ['#fefce8', '#854d0e', '#dec378'],
    summary: { text: '#ffffff', figure: '#fde68a', frame: '#cbd5e1', radius: 0 },
    table: { headText: '#ffffff', rowRule: '#e2e8f0' },
  },
  emerald_trust: {
    label: '🌿 에메랄드 포레스트 그린',
    chip: '에메랄드',
    badge: ['#ecfdf5', '#065f46', '#6ee7b7'],
  },
  burgundy_rose: {
    label: '🍷 프리미엄 버건디 와인',
    chip: '버건디 와인',
    badge: ['#fff1f2', '#9f1239', '#fda4af'],
  },
};

/**
 * The report's own look is spread last so that it wins. The merge is shallow: a summary, table or
 * noticeBox given above replaces the quote's whole object, so it has to be complete.
 */
export const REPORT_THEMES = Object.entries(OWN_LOOKS).map(([key, own]) => ({
  value: key,
  ...(DOCUMENT_THEMES[key as ThemeKey] as DocumentTheme),
  ...own,
}));

const SERIF = 'font-family:"Noto Serif KR","Noto Serif CJK KR",Batang,Georgia,serif';

/** The variables of report.css. */
function themeCss({ value, rule, badge, summary, table, ...theme }: (typeof REPORT_THEMES)[number]): string {
  // The assertion relies on each theme having a notice box, either from the quote or from its own
  // look; without one, reading its fill would throw.
  const box = theme.noticeBox!;
  // Accent and grand total fall back to the rule colour, and the summary fill to that of the table
  // head. The gold theme sets its own accent, #b78a1e, while the navy one sets a summary fill of
  // #1e3a5f against a head of #e2e8f0.
  const roles = {
    accent: theme.accent ?? rule,
    bar: rule,
    'grand-total': theme.grandTotal ?? rule,
    'title-weight': theme.titleWeight,
    'badge-fill': badge[0],
    'badge-text': badge[1],
    'badge-border': badge[2],
    'summary-fill': theme.summaryFill ?? theme.headFill,
    'summary-text': summary.text,
    'summary-figure': summary.figure,
    'card-border': summary.frame,
    'card-radius': `${summary.radius}px`,
    'head-fill': theme.headFill,
    'head-text': table.headText,
    'row-rule': table.rowRule,
    'notice-fill': box.fill,
    'notice-border': box.frame,
    'notice-radius': `${box.radius}px`,
    'sign-text': theme.signHeadText,
  };
  // Each key becomes the name of a custom property, so renaming one here means renaming it in the
  // stylesheet too.
  const variables = Object.entries(roles).map(([role, color]) => `--${role}:${color};`);
  // The font comes last in the block and so needs no closing semicolon.
  return `.theme-${value}{${variables.join('')}${theme.serif ? SERIF : ''}}`;
}

/** A document carries all seven, so that switching is a change of class. */
export const reportThemesCss = () => REPORT_THEMES.map(themeCss).join('\n');
