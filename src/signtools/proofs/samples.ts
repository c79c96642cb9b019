/** Two drafts of a café's sign, to try the board with. */
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import { escapeHtml } from '../../ui/text';
import { dpsState, replaceDrafts } from './board';

/**
 * The colours go into the markup as they are, so they must be valid SVG colours; the subtitle
 * alone is escaped.
 */
interface SampleSign {
  ground: string;
  border: string;
  accent: string;
  subtitle: string;
}

/**
 * At 1200 × 420 the proportion is about 2.86, over the 2.35 up to which ab_compare sets drafts
 * side by side, so the samples appear one above the other. textLength holds the name to 780 units
 * whatever font is found, and escaping keeps the "&" of a subtitle from breaking the XML.
 */
const signSvg = ({ ground, border, accent, subtitle }: SampleSign) => `
<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="420" viewBox="0 0 1200 420">
  <defs>
    <linearGradient id="ground" x1="0" y1="0" x2="1" y2="1">
      <stop offset="0" stop-color="${ground}"/><stop offset="1" stop-color="#090d16"/>
    </linearGradient>
    <filter id="glow" x="-20%" y="-50%" width="140%" height="200%">
      <feGaussianBlur stdDeviation="6" result="blur"/>
      <feMerge><feMergeNode in="blur"/><feMergeNode in="SourceGraphic"/></feMerge>
    </filter>
  </defs>
  <rect x="24" y="24" width="1152" height="372" rx="18" fill="url(#ground)" stroke="${border}" stroke-width="6"/>
  <rect x="46" y="46" width="1108" height="328" rx="10" fill="none" stroke="${accent}" stroke-opacity="0.4" stroke-width="2"/>
  <circle cx="155" cy="210" r="64" fill="${accent}" fill-opacity="0.18" stroke="${accent}" stroke-width="4"/>
  <g font-family="Malgun Gothic, sans-serif" text-anchor="middle">
    <text x="155" y="227" font-size="46" font-weight="900" fill="${accent}">S</text>
    <text x="640" y="205" font-size="74" font-weight="900" textLength="780" lengthAdjust="spacingAndGlyphs" fill="#ffffff" filter="url(#glow)">SIGNATURE COFFEE</text>
    <text x="640" y="275" font-size="26" font-weight="800" letter-spacing="5" fill="${accent}">${escapeHtml(subtitle)}</text>
  </g>
</svg>`;

/**
 * Encoding is needed for the colours: a bare "#" would end the data of the URL and begin a
 * fragment.
 */
const sampleSign = (sign: SampleSign) =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(signSvg(sign))}`;

/**
 * Prices are plain digits, as priceOf reads "1,850,000" with commas as 0. The labels name OPTION A
 * and OPTION B beside other words, so no layout adds the two up to 3,600,000.
 */
const SAMPLES = [
  {
    source: sampleSign({
      ground: '#111827',
      border: '#D4AF37',
      accent: '#FDE047',
      subtitle: 'ROASTERY & BAKERY · SINCE 2026',
    }),
    label: 'OPTION A · 오닉스 매트블랙 & 골드채널',
    spec: '4,200 × 950mm',
    material: '무광 흑색갈바 프레임 + 골드스텐 전후광 LED채널',
    qty: '1식',
    price: '1850000',
  },
  {
    source: sampleSign({
      ground: '#0F2922',
      border: '#34D399',
      accent: '#6EE7B7',
      subtitle: 'ARTISAN ESPRESSO BAR',
    }),
    label: 'OPTION B · 딥포레스트 그린 & 화이트채널',
    spec: '4,200 × 950mm',
    material: '딥그린 지정도장 갈바 + 백색 에폭시 LED채널',
    qty: '1식',
    price: '1750000',
  },
];

export const loadSampleDraftsIntoProofStudio = command('loadSampleDraftsIntoProofStudio', async () => {
  // A customer or title that was already typed stays; blanks alone count as empty and take the
  // sample's text. The drafts on the board, however, are replaced.
  const { client, title } = dpsState.get();
  dpsState.set({
    client: client.trim() || '시그니처 로스터리 카페',
    title: title.trim() || '전면 LED 채널간판 디자인 시안 비교 (A안 / B안)',
    layoutId: 'ab_compare',
  });
  await replaceDrafts(SAMPLES);
  showToast(
    '✨ 고급 시안 샘플 2종(A안/B안)이 적용되었습니다! 좌측에서 테마와 레이아웃을 자유롭게 바꿔보세요.',
    'success',
  );
});
