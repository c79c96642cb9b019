import { libraryUrl } from '../../ui';
import { isPhoneLayout } from './layout';

/**
 * Windows' own Korean font has no weight between regular and bold, so the program brings the one it is designed
 * with. Phones have a good one, and would have to fetch it.
 */
export function loadPageFont() {
  if (isPhoneLayout()) return;
  const source = `url("${libraryUrl('cardFonts', 'sans')}")`;
  const face = new FontFace('Pretendard', source, { weight: '45 920', display: 'swap' });
  document.fonts.add(face);
  // At once, not when the first text is laid out. Without its file the device's own font stays.
  face.load().catch(() => {});
}
