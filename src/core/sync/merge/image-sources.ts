/** Where an image lies (inside its row or in the file store) and how its file is named. */
import { command } from '../../command';
import { getEventImages, serializeEventImages } from '../../device/images';

/** An image of this many characters or more never travels inside a row. */
export const INLINE_LIMIT = 320_000;

const INLINE = /^data:image\//i;
const PICTURE = /\.(webp|jpe?g|png|gif|bmp)(\?.*)?$/i;
/** In the file store, other attachments are known by their ending. */
const STORED = /\/storage\/v1\/object\/[^?]*\/[^./?]*(\?.*)?$/i;

/** Whether a file's source is an image, inline or stored; other attachments are not. */
export const isImageSourceUrl = command('isImageSourceUrl', (value: unknown): boolean => {
  const source = typeof value === 'string' ? value.trim() : '';
  return (
    INLINE.test(source) || (/^https?:\/\//i.test(source) && (PICTURE.test(source) || STORED.test(source)))
  );
});

/** The images of a row that may travel: stored ones and small inline ones. */
export const stripUnuploadedBase64FromImageField = command(
  'stripUnuploadedBase64FromImageField',
  (value: unknown): string => {
    const text = typeof value === 'string' ? value.trim() : '';
    if (!text.includes('data:image/')) return text;
    const mayTravel = (source: unknown) =>
      typeof source === 'string' && (!source.startsWith('data:image/') || source.length < INLINE_LIMIT);
    return serializeEventImages(getEventImages({ image_data: text }).filter(mayTravel));
  },
);

function hashOf(text: string, seed: number, sampleStep: number): string {
  let hash = seed;
  const visit = (from: number, to: number, step: number) => {
    for (let i = from; i < to; i += step) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  };
  visit(0, Math.min(256, text.length), 1);
  visit(256, text.length, sampleStep);
  visit(Math.max(0, text.length - 256), text.length, 1);
  return (hash >>> 0).toString(16).padStart(8, '0');
}

/**
 * 32-bit FNV-1a over UTF-16 units, as 8 hex digits: the first 256 units, a sample of the rest, the last 256.
 * However long an image is, its name costs a few thousand steps.
 */
export const _fnv1aHex = command('_fnv1aHex', (text: string, seed = 0x811c9dc5): string =>
  hashOf(text, seed, Math.max(1, Math.floor(text.length / 4096))),
);

export const computeCalImgFingerprint = command(
  'computeCalImgFingerprint',
  (source: string) => `${_fnv1aHex(source)}${_fnv1aHex(source, 0x9e3779b9)}_${source.length}`,
);

/** The same for a picture inside its row and for its address, once any device has stored it. */
export const pictureKey = (source: string) =>
  INLINE.test(source)
    ? computeCalImgFingerprint(source)
    : (/_([0-9a-f]{16}_\d+)\.\w+$/.exec(source)?.[1] ?? source);

/** Two versions of a document may differ in one figure, which a sample would miss. */
export const fileFingerprint = (source: string) =>
  `${hashOf(source, 0x811c9dc5, 1)}${hashOf(source, 0x9e3779b9, 1)}_${source.length}`;

/** The workspace's folder in the file store; the access rules build the same name. */
export const sanitizeCalStorageWsFolder = command(
  'sanitizeCalStorageWsFolder',
  (workspaceId: string): string => {
    const code = workspaceId || 'default';
    if (/^[\w-]{1,48}$/.test(code)) return code;
    return `${code.replace(/[^\w-]/g, '').slice(0, 16) || 'ws'}_${_fnv1aHex(code)}`;
  },
);
