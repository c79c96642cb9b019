import { libraryUrl } from '../../ui';
import { isPhoneLayout } from './layout';

const WEIGHTS = { regular: '400', medium: '500', semiBold: '600', bold: '700' } as const;

/**
 * Windows' own Korean font has no weight between regular and bold, so the program brings the one it is designed
 * with. Phones have a good one, and would have to fetch it.
 */
export function loadPageFont() {
  if (isPhoneLayout()) return;
  // With the common syllables only: unpacking all of them would hold up each start.
  for (const [file, weight] of Object.entries(WEIGHTS)) {
    const source = `url("${libraryUrl('pageFonts', file as keyof typeof WEIGHTS)}")`;
    const face = new FontFace('Pretendard', source, { weight, display: 'swap' });
    document.fonts.add(face);
    // At once, not when the first text is laid out. Without its file the device's own font stays.
    face.load().catch(() => {});
  }
  // The browser loads it when a name has one of the others.
  const all = { weight: '45 920', display: 'swap', unicodeRange: 'U+AC00-D7A3' } as const;
  const source = `url("${libraryUrl('cardFonts', 'sans')}")`;
  document.fonts.add(new FontFace('Pretendard Variable', source, all));
}
