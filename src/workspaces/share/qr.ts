import { encode } from 'uqr';

export const QR_SIZE = 220;
const MARGIN = 6;

/** The text as a QR code in an SVG data URL. It is made here because the link holds the passcode. */
export function qrDataUrl(text: string): string {
  const { data, size } = encode(text, { ecc: 'M', border: 0 });
  const modules = data
    .flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')))
    .join('');
  const transform = `translate(${MARGIN} ${MARGIN}) scale(${(QR_SIZE - 2 * MARGIN) / size})`;
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${QR_SIZE}" height="${QR_SIZE}" shape-rendering="crispEdges">` +
    `<rect width="100%" height="100%" fill="#fff"/><path transform="${transform}" d="${modules}"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
