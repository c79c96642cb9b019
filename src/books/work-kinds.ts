/**
 * The built-in kinds of work. Whatever another screen needs of a kind stands here, so that a new one is a single entry:
 * the compiler asks for each field. The firm's own list (`work-items.ts`) begins with these.
 */
import type { WorkItem } from '../../main/config-types';

interface WorkKind extends WorkItem {
  /** What such a job is called in the phone's line, which offers the kind; null when it doesn't. */
  words: RegExp | null;
  /** Its place among the quote studio's work stages; null when it is none. */
  placeInStudio: number | null;
  /** As a follow-up that the job form lays down with a job: how many days later; null when it is none. */
  daysAfterJob: number | null;
}

export const WORK_KINDS = {
  measure: {
    ...{ id: 'wi_1', icon: '📐', name: '실측/견적', color: '#0ea5e9' },
    words: /실측|견적/,
    placeInStudio: 1,
    daysAfterJob: null,
  },
  design: {
    ...{ id: 'wi_2', icon: '🎨', name: '디자인/시안', color: '#8b5cf6' },
    words: /디자인|시안/,
    placeInStudio: 4,
    daysAfterJob: 2,
  },
  prod: {
    ...{ id: 'wi_3', icon: '🖨️', name: '출력/제작', color: '#f59e0b' },
    words: /출력|제작/,
    placeInStudio: 3,
    daysAfterJob: 4,
  },
  install: {
    ...{ id: 'wi_4', icon: '🏗️', name: '시공/설치', color: '#10b981' },
    words: /시공|설치|철거/,
    placeInStudio: 2,
    daysAfterJob: 6,
  },
  service: {
    ...{ id: 'wi_5', icon: '🔧', name: 'A/S·점검', color: '#ef4444' },
    words: /A\/?S|점검|수리/i,
    placeInStudio: 6,
    daysAfterJob: null,
  },
  collect: {
    ...{ id: 'wi_6', icon: '💰', name: '수금/완료', color: '#3b82f6' },
    words: /(?<![착선])수금/,
    placeInStudio: 5,
    daysAfterJob: null,
  },
  make: {
    ...{ id: 'wi_7', icon: '📌', name: '제작', color: '#e11d48' },
    words: null,
    placeInStudio: null,
    daysAfterJob: null,
  },
} as const satisfies Record<string, WorkKind>;

type Kinds = typeof WORK_KINDS;
export type FollowUp = {
  [K in keyof Kinds]: Kinds[K]['daysAfterJob'] extends number ? K : never;
}[keyof Kinds];

const kinds: readonly WorkKind[] = Object.values(WORK_KINDS);

export const DEFAULT_WORK_ITEMS: readonly WorkItem[] = kinds.map(({ id, icon, name, color }) => ({
  id,
  icon,
  name,
  color,
}));

export const STUDIO_STAGES = kinds
  .filter(({ placeInStudio }) => placeInStudio !== null)
  .sort((a, b) => a.placeInStudio! - b.placeInStudio!)
  .map(({ name }) => name);

export const KINDS_IN_LINE = kinds.flatMap(({ name, color, words }) =>
  words ? [{ name, color, words }] : [],
);

export const FOLLOW_UPS = (Object.keys(WORK_KINDS) as (keyof Kinds)[])
  .filter((key): key is FollowUp => WORK_KINDS[key].daysAfterJob !== null)
  .map((key) => ({ key, ...WORK_KINDS[key] }));
