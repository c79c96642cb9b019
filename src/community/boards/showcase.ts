/** Covers of the gallery's built-in posts, drawn so that the program needs no picture files for them. */
const XML: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
/**
 * One pass over the text, so the '&' of an inserted entity isn't escaped again: '<' gives '&lt;',
 * not '&amp;lt;'.
 */
const xml = (text: string) => text.replace(/[&<>"']/g, (sign) => XML[sign]!);

export function makeGalleryShowcaseSvg(
  bgA: string,
  bgB: string,
  badgeTxt: string,
  mainTxt: string,
  subTxt: string,
  glowColor: string,
): string {
  const font = `font-family="Pretendard,Malgun Gothic,sans-serif" text-anchor="middle"`;
  // Everything is placed by fixed numbers on 800 × 500. The frame runs from 55 to 745, so its
  // middle is 400, where the large texts are anchored; the badge's middle is 85 + 175 / 2, about
  // 172. SVG text doesn't wrap, so a long title would run over the frame.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="500" viewBox="0 0 800 500">
<defs>
<linearGradient id="bg" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="${bgA}"/><stop offset="1" stop-color="${bgB}"/></linearGradient>
<filter id="glow" x="-20%" y="-20%" width="140%" height="140%"><feGaussianBlur stdDeviation="10" result="blur"/><feMerge><feMergeNode in="blur"/><feMergeNode in="SourceGraphic"/></feMerge></filter>
</defs>
<rect width="800" height="500" fill="url(#bg)"/>
<rect x="55" y="75" width="690" height="295" rx="18" fill="#0f172a" fill-opacity="0.78" stroke="${glowColor}" stroke-width="2.5"/>
<rect x="85" y="102" width="175" height="32" rx="16" fill="${glowColor}" fill-opacity="0.22" stroke="${glowColor}" stroke-width="1.2"/>
<text x="172" y="123" ${font} font-size="14" font-weight="800" fill="#ffffff">${xml(badgeTxt)}</text>
<text x="400" y="222" ${font} font-size="40" font-weight="900" letter-spacing="2" fill="#ffffff" filter="url(#glow)">${xml(mainTxt)}</text>
<text x="400" y="274" ${font} font-size="18" font-weight="700" fill="${glowColor}">${xml(subTxt)}</text>
<line x1="120" y1="322" x2="680" y2="322" stroke="#334155" stroke-width="1.5" stroke-dasharray="6,6"/>
<text x="400" y="425" ${font} font-size="16" font-weight="700" fill="#cbd5e1">누브라 AI 비서 시공·시안 갤러리</text>
</svg>`;
  // The encoding is needed: a bare '#', as in a colour or in `url(#bg)`, would end the address
  // there and cut off the drawing.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
}
