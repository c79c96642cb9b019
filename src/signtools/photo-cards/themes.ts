/** The looks of the photo cards. */

export interface PhotoCardTheme {
  name: string;
  /** Of its chip. */
  label: string;
  /**
   * Decides more than the ground: dark or white grid lines, the arrow's colour and, together with
   * topRibbon, the footer's letters.
   */
  isLight: boolean;
  /** A dark band behind the heading. */
  topRibbon?: boolean;
  /**
   * The ground runs from bg1 at the upper left corner to bg2 at the lower right.
   */
  bg1: string;
  bg2: string;
  /**
   * The glow near the upper left, glowB the one near the lower right. Both fade to transparent and
   * are laid over the ground, so their own opacity sets their strength; the table keeps it between
   * 0.07 and 0.25.
   */
  glowA: string;
  glowB: string;
  outerStroke: string;
  /**
   * Used for the footer's stripe and the ring of the medallion.
   */
  accent: string;
  /**
   * The medallion's arrow takes it on dark themes; on light ones the arrow is white.
   */
  accent2: string;
  /**
   * May be see-through, in which case the backdrop shows in the pill. With a ribbon that is the
   * dark band, so eyebrowText has to be readable there: gov_navy uses yellow although its ground
   * is light.
   */
  eyebrowBg: string;
  eyebrowBorder: string;
  eyebrowText: string;
  /**
   * Not used for the heading on a ribbon, where drawPcsHeader writes in white; the same goes for
   * subColor.
   */
  titleColor: string;
  subColor: string;
  /**
   * Also sets the rim around the photo: exactly '#ffffff' gives 8 pixels, anything else 4. Another
   * spelling of white would change the frame.
   */
  cardMat: string;
  /**
   * In the table the before badges have grey or dark slate grounds, the after badges strong
   * yellow, green, cyan, blue or red ones, which tells the two photos apart.
   */
  beforeBadgeBg: string;
  beforeBadgeText: string;
  beforeStroke: string;
  afterBadgeBg: string;
  afterBadgeText: string;
  afterStroke: string;
  /**
   * Has to suit letters the theme can't choose: drawPcsFooterCard writes light ones if the theme
   * is dark or has a ribbon, and dark ones otherwise. A light theme with a ribbon therefore needs
   * a dark footer.
   */
  footerBg: string;
  footerStroke: string;
  /**
   * The ground of the phone pill, which isn't drawn when there is no phone number.
   */
  ctaBg: string;
  ctaText: string;
}

/**
 * The keys are more than labels: they are kept as the chosen theme and become part of the PNG's
 * file name. onyx_gold must stay, being both the first choice and the fallback of setPcsTheme.
 * With satisfies the fields are checked while the keys keep their exact names.
 */
export const PCS_THEMES = {
  onyx_gold: {
    name: '오닉스 골드 럭셔리',
    label: '🖤 오닉스 골드 럭셔리',
    isLight: false,
    bg1: '#07090e',
    bg2: '#131722',
    glowA: 'rgba(212,175,55,0.20)',
    glowB: 'rgba(56,189,248,0.08)',
    outerStroke: 'rgba(212,175,55,0.45)',
    accent: '#eab308',
    accent2: '#fef08a',
    eyebrowBg: 'rgba(234,179,8,0.16)',
    eyebrowBorder: 'rgba(234,179,8,0.65)',
    eyebrowText: '#fde047',
    titleColor: '#f8fafc',
    subColor: '#cbd5e1',
    cardMat: '#161b28',
    beforeBadgeBg: 'rgba(30,41,59,0.92)',
    beforeBadgeText: '#e2e8f0',
    beforeStroke: 'rgba(148,163,184,0.42)',
    afterBadgeBg: '#ca8a04',
    afterBadgeText: '#fffbeb',
    afterStroke: '#eab308',
    footerBg: 'rgba(15,23,42,0.88)',
    footerStroke: 'rgba(212,175,55,0.38)',
    ctaBg: '#eab308',
    ctaText: '#090d16',
  },
  magazine_white: {
    name: '매거진 화이트',
    label: '🤍 매거진 화이트 (블로그)',
    isLight: true,
    bg1: '#fafaf9',
    bg2: '#eff3f8',
    glowA: 'rgba(14,165,233,0.08)',
    glowB: 'rgba(16,185,129,0.08)',
    outerStroke: '#cbd5e1',
    accent: '#059669',
    accent2: '#0f172a',
    eyebrowBg: '#0f172a',
    eyebrowBorder: '#0f172a',
    eyebrowText: '#ffffff',
    titleColor: '#0f172a',
    subColor: '#475569',
    cardMat: '#ffffff',
    beforeBadgeBg: 'rgba(15,23,42,0.86)',
    beforeBadgeText: '#ffffff',
    beforeStroke: '#cbd5e1',
    afterBadgeBg: '#059669',
    afterBadgeText: '#ffffff',
    afterStroke: '#10b981',
    footerBg: '#ffffff',
    footerStroke: '#e2e8f0',
    ctaBg: '#0f172a',
    ctaText: '#ffffff',
  },
  cyber_neon: {
    name: '네온 시안 스튜디오',
    label: '🌃 네온 시안 (LED간판)',
    isLight: false,
    bg1: '#040714',
    bg2: '#0b1528',
    glowA: 'rgba(6,182,212,0.25)',
    glowB: 'rgba(236,72,153,0.18)',
    outerStroke: 'rgba(56,189,248,0.45)',
    accent: '#06b6d4',
    accent2: '#67e8f9',
    eyebrowBg: 'rgba(6,182,212,0.18)',
    eyebrowBorder: 'rgba(34,211,238,0.7)',
    eyebrowText: '#67e8f9',
    titleColor: '#ffffff',
    subColor: '#94a3b8',
    cardMat: '#0f172a',
    beforeBadgeBg: 'rgba(15,23,42,0.90)',
    beforeBadgeText: '#cbd5e1',
    beforeStroke: 'rgba(100,116,139,0.5)',
    afterBadgeBg: '#0891b2',
    afterBadgeText: '#ecfeff',
    afterStroke: '#22d3ee',
    footerBg: 'rgba(8,15,32,0.90)',
    footerStroke: 'rgba(34,211,238,0.4)',
    ctaBg: '#06b6d4',
    ctaText: '#041019',
  },
  nordic_cream: {
    name: '노르딕 아이보리',
    label: '🌿 노르딕 아이보리 (감성)',
    isLight: true,
    bg1: '#f9f6f0',
    bg2: '#efe9dd',
    glowA: 'rgba(20,83,45,0.07)',
    glowB: 'rgba(180,83,9,0.08)',
    outerStroke: '#d6cfc2',
    accent: '#14532d',
    accent2: '#b45309',
    eyebrowBg: 'rgba(20,83,45,0.10)',
    eyebrowBorder: 'rgba(20,83,45,0.35)',
    eyebrowText: '#14532d',
    titleColor: '#1c1917',
    subColor: '#57534e',
    cardMat: '#ffffff',
    beforeBadgeBg: 'rgba(87,83,78,0.90)',
    beforeBadgeText: '#fafaf9',
    beforeStroke: '#d6d3d1',
    afterBadgeBg: '#15803d',
    afterBadgeText: '#ffffff',
    afterStroke: '#16a34a',
    footerBg: '#fffdf9',
    footerStroke: '#dcd5c7',
    ctaBg: '#14532d',
    ctaText: '#ffffff',
  },
  gov_navy: {
    name: '로열 네이비',
    label: '🏛️ 로열 네이비 (관공서)',
    isLight: true,
    bg1: '#f8fafc',
    bg2: '#e2e8f0',
    glowA: 'rgba(30,58,138,0.08)',
    glowB: 'rgba(2,132,199,0.08)',
    outerStroke: '#94a3b8',
    accent: '#1d4ed8',
    accent2: '#0f294a',
    eyebrowBg: 'rgba(250,204,21,0.22)',
    eyebrowBorder: 'rgba(250,204,21,0.65)',
    eyebrowText: '#fde047',
    titleColor: '#0f172a',
    subColor: '#334155',
    cardMat: '#ffffff',
    beforeBadgeBg: '#475569',
    beforeBadgeText: '#ffffff',
    beforeStroke: '#94a3b8',
    afterBadgeBg: '#1d4ed8',
    afterBadgeText: '#ffffff',
    afterStroke: '#2563eb',
    footerBg: '#0f294a',
    footerStroke: '#1e3a8a',
    ctaBg: '#facc15',
    ctaText: '#0f172a',
    topRibbon: true,
  },
  impact_coral: {
    name: '임팩트 다크 코랄',
    label: '🔥 임팩트 썸네일 (당근)',
    isLight: false,
    bg1: '#101014',
    bg2: '#1c1917',
    glowA: 'rgba(249,115,22,0.24)',
    glowB: 'rgba(225,29,72,0.18)',
    outerStroke: 'rgba(249,115,22,0.50)',
    accent: '#f97316',
    accent2: '#fb7185',
    eyebrowBg: '#ea580c',
    eyebrowBorder: '#fb923c',
    eyebrowText: '#ffffff',
    titleColor: '#ffffff',
    subColor: '#d6d3d1',
    cardMat: '#1f1f23',
    beforeBadgeBg: 'rgba(39,39,42,0.92)',
    beforeBadgeText: '#e4e4e7',
    beforeStroke: 'rgba(113,113,122,0.5)',
    afterBadgeBg: '#e11d48',
    afterBadgeText: '#ffffff',
    afterStroke: '#f43f5e',
    footerBg: 'rgba(24,24,27,0.94)',
    footerStroke: 'rgba(249,115,22,0.4)',
    ctaBg: '#f97316',
    ctaText: '#ffffff',
  },
} satisfies Record<string, PhotoCardTheme>;

/**
 * Follows the table, so a theme added there is accepted by the state and by setPcsTheme without a
 * change here.
 */
export type PhotoCardThemeId = keyof typeof PCS_THEMES;
