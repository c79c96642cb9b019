/**
 * The program's menu. An entry is shown as soon as a feature supplies its tab or its command.
 * Keys without an entry here: `manual`, `trash`, `route` and `export_csv` (sidebar footer, widgets),
 * `briefing` and `calendar_pdf` (the phone's tool row).
 */

import { hasFinancePermission } from '../core/user/rights';

export interface MenuEntry {
  key: string;
  /** An emoji, a space and the name. */
  label: string;
  /** The name in the tab strip, which has less room. */
  short: string;
  pill?: string;
}

const entry = (key: string, label: string, short: string, pill?: string): MenuEntry => ({
  key,
  label,
  short,
  pill,
});

export const MENU_SECTIONS = [
  {
    title: '핵심 경영 · 정산 메뉴',
    entries: [
      entry('calendar', '🗓️ 월간/주간 달력', '달력', '홈'),
      entry('ocr', '📸 명세표·지로 OCR', 'OCR', 'AI'),
      entry('settlement', '💰 매출 · 미수금 원장', '매출원장'),
      entry('purchase', '📦 매입처 · 외상정산', '매입원장'),
      entry('giro', '🏛️ 지로 · 공과금', '지로'),
      entry('photo_report', '🖼️ 시공 사진대지 · 보고서', '사진대지', '3초PDF'),
      entry('mesuro', '📐 사진 사이즈 실측기', '실측기', '실측AI'),
      entry('design_proof', '🎨 시안 템플릿 · 컨펌카드', '시안카드', '고급시안'),
      entry('sign_calc', '🧮 자재계산 · 허가만기', '자재·만기'),
      entry('quote', '🧾 견적서 · 명세서', '견적서'),
      entry('clients', '🏢 거래처 히스토리', '거래처'),
      entry('designer_hub', '🌐 디자인소스 · 필수사이트', '디자인소스', '북마크'),
    ],
  },
  {
    title: '비서 자동화 & 시스템',
    entries: [
      entry('agenda', '📋 반복일정 · 목록', '일정목록'),
      entry('email', '✉️ 아침 브리핑 메일', '메일'),
      entry('users', '👥 직원 · 열람권한', '직원'),
      entry('audit', '🛡️ 백업 · 변경이력', '백업·이력'),
      entry('settings', '⚙️ 환경·메일 설정', '설정'),
    ],
  },
] as const;

export const MENU_ENTRIES = new Map(
  MENU_SECTIONS.flatMap(({ entries }) => entries.map((each) => [each.key, each] as const)),
);

const MONEY_ENTRIES = new Set(['ocr', 'settlement', 'purchase', 'giro', 'quote']);

/** Drawn pale: whoever presses it is asked for the PIN, and told what for. */
export const isEntryLocked = (key: string) => MONEY_ENTRIES.has(key) && !hasFinancePermission();

/** A tab that the lists above don't name goes to the end of the first section, under its own label. */
export function ensureMenuEntry({ key, label }: { key: string; label: string }): void {
  if (!MENU_ENTRIES.has(key)) MENU_ENTRIES.set(key, entry(key, label, label.slice(label.indexOf(' ') + 1)));
}

/** The keys of both sections, top to bottom. */
export type MenuOrder = [string[], string[]];

const keysOf = (section: 0 | 1) => MENU_SECTIONS[section].entries.map(({ key }) => key);

/** Entries that are younger than some stored orders stand after the first of these that is found. */
const ANCHORS: Record<string, string[]> = {
  photo_report: ['giro'],
  mesuro: ['photo_report', 'giro'],
  design_proof: ['mesuro', 'photo_report', 'giro'],
  sign_calc: ['design_proof', 'mesuro', 'photo_report', 'giro'],
};

/** The order that a stored record `{ sec0, sec1 }` stands for; the default one for anything else. */
export function menuOrderOf(stored: unknown): MenuOrder {
  const { sec0, sec1 } = (stored ?? {}) as Record<string, unknown>;
  const isStored = Array.isArray(sec0) || Array.isArray(sec1);
  const unplaced = new Set(MENU_ENTRIES.keys());
  const place = (keys: unknown): string[] =>
    Array.isArray(keys) ? keys.filter((key) => unplaced.delete(key)) : [];
  const order: MenuOrder = isStored ? [place(sec0), place(sec1)] : [place(keysOf(0)), place(keysOf(1))];
  const [first] = order;
  for (const key of unplaced) {
    const anchor = ANCHORS[key]?.find((each) => first.includes(each));
    first.splice(anchor ? first.indexOf(anchor) + 1 : first.length, 0, key);
  }
  return order;
}

/** Beside another entry, or at the end of a section. */
export type MenuPlace = { section: number; beside?: string; after?: boolean };

export function withEntryMoved(
  order: MenuOrder,
  key: string,
  { section, beside, after }: MenuPlace,
): MenuOrder {
  const moved = order.map((keys) => keys.filter((each) => each !== key)) as MenuOrder;
  const keys = moved[section]!;
  keys.splice(beside ? keys.indexOf(beside) + (after ? 1 : 0) : keys.length, 0, key);
  return moved;
}
