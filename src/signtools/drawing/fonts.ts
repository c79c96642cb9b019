/** The cards name their fonts, and every device has to draw the same card: so the program brings them along. */
import { libraryUrl, readLibraryFile } from '../../ui';

/** Names of their own, because the page would change its look if `Pretendard` appeared while it is open. */
const FACES = [
  { family: 'Card Sans', file: 'sans', use: 'sans', weight: '45 920' },
  { family: 'Card Serif Latin', file: 'serifLatin', use: 'serif', weight: '700' },
  { family: 'Card Serif', file: 'serif', use: 'serif', weight: '700' },
  { family: 'Card Mono', file: 'mono', use: 'mono', weight: '100 800' },
] as const;

const SANS_FALLBACK = 'Pretendard, "Malgun Gothic", "Noto Sans CJK KR", sans-serif';

export const FONTS = {
  sans: `"Card Sans", ${SANS_FALLBACK}`,
  serif: '"Card Serif Latin", "Card Serif", "Noto Serif KR", Batang, Georgia, serif',
  /** It has no Korean. */
  mono: `"Card Mono", "JetBrains Mono", Consolas, "Card Sans", ${SANS_FALLBACK}`,
};

/** Without its file a card is drawn with the device's own fonts. */
async function loadFace({ family, file, weight }: (typeof FACES)[number]): Promise<void> {
  const content = await readLibraryFile('cardFonts', file);
  try {
    if (!content) throw new Error('The file is missing');
    document.fonts.add(await new FontFace(family, content, { weight }).load());
  } catch (error) {
    console.warn(`A font can't be loaded: ${libraryUrl('cardFonts', file)}`, error);
  }
}

const loading = new Map<string, Promise<void>>();

/**
 * Wait for it before drawing: a canvas doesn't wait for fonts. Reading one holds the page up, so name only those
 * that the card uses.
 */
export const cardFontsLoaded = (...used: (keyof typeof FONTS)[]): Promise<unknown> =>
  Promise.all(
    FACES.filter(({ use }) => used.includes(use)).map((face) => {
      const loaded = loading.get(face.file) ?? loadFace(face);
      loading.set(face.file, loaded);
      return loaded;
    }),
  );
