/** Which of the maker's banners are shown today, and in what form. All of it was written outside the firm. */
import { parseRecord } from '../../core/values/json';
import { clamp } from '../../core/values/numbers';
import { EDITION } from '../maker';

/**
 * A row as it arrives: any field but the id may be missing or null, so the functions below each
 * settle what an absent value means.
 */
export interface SidebarBanner {
  id: string;
  is_active?: boolean;
  target_product?: string | null;
  start_date?: string | null;
  end_date?: string | null;
  ad_tier?: string | null;
  sort_order?: number | null;
  rotate_seconds?: number | null;
  title?: string | null;
  subtitle?: string | null;
  image_url?: string | null;
  layout_type?: string | null;
  badge_text?: string | null;
  tone_style?: string | null;
  transition_effect?: string | null;
  link_url?: string | null;
  style_config?: unknown;
}

const isBlank = (text: unknown) => !String(text ?? '').trim();
/**
 * Keeps the ten characters of the day, so '2031-04-02T09:00' compares as '2031-04-02'. A missing
 * date becomes ''.
 */
const dayOf = (text: unknown) => String(text ?? '').slice(0, 10);
/** 0 counts as no order. */
const orderOf = ({ sort_order }: SidebarBanner) => Number(sort_order) || 10;
const isVip = ({ ad_tier }: SidebarBanner) => Number(ad_tier === 'vip');

/**
 * Days are compared as text, so `today` must be written year first like the stored ones. A missing
 * start is '', which sorts before every day; a missing end would too, hence its own test. The end
 * day itself still counts. VIP rows come first, then lower orders, and ties keep their given
 * sequence. Sorting works on the filtered copy, so `rows` stays as it was.
 */
export const eligibleBanners = (rows: readonly SidebarBanner[], today: string): SidebarBanner[] =>
  rows
    .filter(
      (row) =>
        row.is_active &&
        ['', 'all', EDITION].includes(row.target_product ?? '') &&
        dayOf(row.start_date) <= today &&
        (isBlank(row.end_date) || dayOf(row.end_date) >= today) &&
        !(isBlank(row.title) && isBlank(row.image_url)),
    )
    .sort((a, b) => isVip(b) - isVip(a) || orderOf(a) - orderOf(b));

/**
 * Missing, 0 or unreadable gives 10 seconds; 3 or a negative number is raised to 5.
 */
export const secondsOf = ({ rotate_seconds }: SidebarBanner) => Math.max(5, Number(rotate_seconds) || 10);

/** Default and range in pixels. Of the first group a 0 is no size, of the second it is one. */
const SIZES = {
  imgHeight: [68, 36, 280],
  iconSize: [28, 18, 84],
  titleSize: [11.5, 9, 24],
  subtitleSize: [10, 8, 18],
  badgeSize: [9, 7, 14],
} as const;
const SPACES = { imgRadius: [7, 0, 20], cardPadding: [9, 0, 22], cardRadius: [11, 4, 20] } as const;
const WORDS = {
  imgFit: ['cover', 'contain', 'auto'],
  textWrap: ['nowrap', 'wrap'],
  textAlign: ['left', 'center'],
} as const;

export type BannerStyle = Record<keyof typeof SIZES | keyof typeof SPACES, number> & {
  [Key in keyof typeof WORDS]: (typeof WORDS)[Key][number];
};

/**
 * Fills in every key whatever the config holds: null becomes an empty object and so yields all the
 * defaults.
 */
export function bannerStyle(config: unknown): BannerStyle {
  const given: Record<string, unknown> = typeof config === 'string' ? parseRecord(config) : Object(config);
  const number = (
    key: string,
    [fallback, least, most]: readonly [number, number, number],
    isZeroReal: boolean,
  ) => {
    // Number('') and Number(null) are 0, which would pass for a real space. So a null cardPadding
    // gives 9 but a 0 gives 0, while an imgHeight of 0 gives 68 and one of 500 gives 280.
    const value = given[key] === '' || given[key] === null ? Number.NaN : Number(given[key]);
    return Number.isFinite(value) && (value || isZeroReal) ? clamp(value, least, most) : fallback;
  };
  return Object.fromEntries([
    ...Object.entries(SIZES).map(([key, range]) => [key, number(key, range, false)]),
    ...Object.entries(SPACES).map(([key, range]) => [key, number(key, range, true)]),
    ...Object.entries(WORDS).map(([key, words]) => [
      key,
      words.find((word) => word === given[key]) ?? words[0],
    ]),
  ]);
}

/** The corner badge; none when the maker hides it. */
export function badgeOf({ badge_text }: SidebarBanner): string {
  const text = badge_text?.trim() || 'AD';
  return text === 'NONE' || text === '숨김' ? '' : text;
}

/** Where a click goes. Whatever has none of these schemes is taken for a web address. */
export function linkOf({ link_url }: SidebarBanner): string {
  // An empty link stays empty instead of becoming a bare prefix. Text with any other scheme gets
  // the prefix as well, so it isn't followed as that scheme.
  const link = link_url?.trim() ?? '';
  return !link || /^(https?:\/\/|tel:|mailto:)/i.test(link) ? link : `https://${link}`;
}

const TONES: readonly string[] = ['soft_blue', 'soft_emerald', 'soft_amber'];
export const toneOf = ({ tone_style }: SidebarBanner) =>
  TONES.find((tone) => tone === tone_style) ?? 'neutral';
