/** The seven looks of a report. The keys are those of the quote; a theme sets the variables of report.css. */
import type { ThemeKey } from '../../books/quotes/themes';

interface ReportTheme {
  /** In the document's top bar, and on the print modal's chip. */
  label: string;
  chip: string;
  bar: string;
  accent?: string;
  grandTotal?: string;
  titleWeight?: number;
  serif?: true;
  badge: [fill: string, text: string, border: string];
  summaryHead: [fill: string, text: string, figure: string];
  card: [border: string, radius: number];
  tableHead: [fill: string, text: string];
  rowRule: string;
  notice: [fill: string, border: string, radius: number];
  signHeadText?: string;
}

export const REPORT_THEMES: Record<ThemeKey, ReportTheme> = {
  orange: {
    label: '🟧 모던 오렌지 포인트',
    chip: '모던 오렌지',
    bar: '#f97316',
    badge: ['#fff7ed', '#c2410c', '#fdba74'],
    summaryHead: ['#f3f4f6', '#111827', '#111827'],
    card: ['#e5e7eb', 2],
    tableHead: ['#f3f4f6', '#111827'],
    rowRule: '#f1f5f9',
    notice: ['#f9fafb', '#e5e7eb', 8],
    signHeadText: '#374151',
  },
  soft_blue: {
    label: '💎 소프트 로열블루',
    chip: '로열 블루',
    bar: '#0070f3',
    badge: ['#eff6ff', '#1d4ed8', '#93c5fd'],
    summaryHead: ['#e8f1fc', '#1e3a8a', '#0070f3'],
    card: ['#dbeafe', 8],
    tableHead: ['#e8f1fc', '#1e3a8a'],
    rowRule: '#f1f5f9',
    notice: ['#eff6ff', '#dbeafe', 10],
  },
  corporate_slate: {
    label: '🟦 비즈니스 다크네이비',
    chip: '다크 네이비',
    bar: '#1e3a5f',
    badge: ['#f1f5f9', '#1e3a5f', '#94a3b8'],
    summaryHead: ['#1e3a5f', '#ffffff', '#ffffff'],
    card: ['#cbd5e1', 0],
    tableHead: ['#e2e8f0', '#0f172a'],
    rowRule: '#cbd5e1',
    notice: ['#f8fafc', '#94a3b8', 2],
  },
  minimal_black: {
    label: '⬛ 미니멀 블랙 & 화이트',
    chip: '미니멀 블랙',
    bar: '#18181b',
    titleWeight: 600,
    badge: ['#f4f4f5', '#18181b', '#d4d4d8'],
    summaryHead: ['#ffffff', '#18181b', '#18181b'],
    card: ['#d4d4d8', 0],
    tableHead: ['#fafafa', '#18181b'],
    rowRule: '#f4f4f5',
    notice: ['#fafafa', '#e4e4e7', 0],
  },
  classic_gold: {
    label: '🏛️ 클래식 네이비 & 골드',
    chip: '클래식 골드',
    bar: '#c59b27',
    accent: '#b78a1e',
    grandTotal: '#b45309',
    titleWeight: 700,
    serif: true,
    badge: ['#fefce8', '#854d0e', '#dec378'],
    summaryHead: ['#1e293b', '#ffffff', '#fde68a'],
    card: ['#cbd5e1', 0],
    tableHead: ['#1e293b', '#ffffff'],
    rowRule: '#e2e8f0',
    notice: ['#fdfbf7', '#dec378', 2],
  },
  emerald_trust: {
    label: '🌿 에메랄드 포레스트 그린',
    chip: '에메랄드',
    bar: '#059669',
    grandTotal: '#047857',
    badge: ['#ecfdf5', '#065f46', '#6ee7b7'],
    summaryHead: ['#ecfdf5', '#064e3b', '#047857'],
    card: ['#a7f3d0', 8],
    tableHead: ['#ecfdf5', '#065f46'],
    rowRule: '#f1f5f9',
    notice: ['#f0fdf4', '#bbf7d0', 8],
  },
  burgundy_rose: {
    label: '🍷 프리미엄 버건디 와인',
    chip: '버건디 와인',
    bar: '#be123c',
    badge: ['#fff1f2', '#9f1239', '#fda4af'],
    summaryHead: ['#fff1f2', '#881337', '#be123c'],
    card: ['#fecdd3', 6],
    tableHead: ['#fff1f2', '#881337'],
    rowRule: '#f1f5f9',
    notice: ['#fff1f2', '#fecdd3', 8],
  },
};

const SERIF = 'font-family:"Noto Serif KR","Noto Serif CJK KR",Batang,Georgia,serif';

function themeCss([key, theme]: [string, ReportTheme]): string {
  const { bar, badge, summaryHead, card, tableHead, notice } = theme;
  const roles = {
    accent: theme.accent ?? bar,
    bar,
    'grand-total': theme.grandTotal ?? bar,
    'title-weight': theme.titleWeight ?? 800,
    'badge-fill': badge[0],
    'badge-text': badge[1],
    'badge-border': badge[2],
    'summary-fill': summaryHead[0],
    'summary-text': summaryHead[1],
    'summary-figure': summaryHead[2],
    'card-border': card[0],
    'card-radius': `${card[1]}px`,
    'head-fill': tableHead[0],
    'head-text': tableHead[1],
    'row-rule': theme.rowRule,
    'notice-fill': notice[0],
    'notice-border': notice[1],
    'notice-radius': `${notice[2]}px`,
    'sign-text': theme.signHeadText ?? tableHead[1],
  };
  const variables = Object.entries(roles).map(([role, value]) => `--${role}:${value};`);
  return `.theme-${key}{${variables.join('')}${theme.serif ? SERIF : ''}}`;
}

/** A document carries all seven, so that switching is a change of class. */
export const reportThemesCss = () => Object.entries(REPORT_THEMES).map(themeCss).join('\n');
