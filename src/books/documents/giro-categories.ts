/*
 * Gives each kind of giro bill its labels, badge colours and payment portal, with portal addresses
 * read from the settings once, at load. The type and the list of categories both derive from the
 * one table, so a new entry there extends them too.
 */
import { settings } from '../../../settings';

export interface GiroCategoryMeta {
  label: string;
  shortLabel: string;
  badgeBg: string;
  badgeBorder: string;
  badgeColor: string;
  portalLabel: string;
  portalUrl: string;
}

type Portal = Pick<GiroCategoryMeta, 'portalLabel' | 'portalUrl'>;

const INTERNET_GIRO: Portal = { portalLabel: '💳 인터넷지로 납부', portalUrl: settings.giroPortalUrl };

/**
 * `hue` must be a six-digit hex colour, because two alpha digits are appended: '#7dd3fc' gives the
 * background '#7dd3fc2e', about 18% opaque, and the border '#7dd3fc80', about half.
 */
const category = (
  label: string,
  shortLabel: string,
  hue: string,
  portal = INTERNET_GIRO,
): GiroCategoryMeta => ({
  label,
  shortLabel,
  badgeBg: `${hue}2e`,
  badgeBorder: `${hue}80`,
  badgeColor: hue,
  ...portal,
});

/**
 * Bills store these keys as `giroCategory`, so a renamed key turns its stored bills into
 * 'other_giro'.
 */
export const GIRO_CATEGORY_META = {
  highway_toll: category('🛣️ 고속도로 통행료', '통행료', '#7dd3fc', {
    portalLabel: '🛣️ 하이패스 통행료 납부',
    portalUrl: settings.tollPortalUrl,
  }),
  fine_penalty: category('🚔 범칙금·과태료', '범칙금/과태료', '#fca5a5', {
    portalLabel: '🚔 경찰청 이파인 납부',
    portalUrl: settings.finePortalUrl,
  }),
  tax_national_local: category('🏛️ 세금(국세·지방세)', '세금', '#fde047', {
    portalLabel: '🏛️ 위택스/홈택스 납부',
    portalUrl: settings.taxPortalUrl,
  }),
  health_insurance: category('🏥 건강보험·4대보험', '건강/4대보험', '#6ee7b7', {
    portalLabel: '🏥 사회보험 통합징수 포털',
    portalUrl: settings.insurancePortalUrl,
  }),
  utility_power_gas: category('⚡ 전기·수도·가스', '전기/수도/가스', '#d8b4fe'),
  telecom_rental: category('📡 통신·렌탈', '통신/렌탈', '#93c5fd'),
  dues_maint: category('🏢 관리비·협회비', '관리비/협회비', '#cbd5e1'),
  other_giro: category('📄 기타 지로·고지서', '기타지로', '#c4b5fd'),
};

export type GiroCategory = keyof typeof GIRO_CATEGORY_META;

export const GIRO_CATEGORIES = Object.keys(GIRO_CATEGORY_META) as GiroCategory[];

/**
 * Missing or unknown stored values become 'other_giro', so a lookup in the table with the result
 * finds an entry.
 */
export const toGiroCategory = (key: unknown): GiroCategory =>
  GIRO_CATEGORIES.find((known) => known === key) ?? 'other_giro';
