/** Makes pictures small enough to store: every picture that the page keeps has gone through here. */
import { command } from '../command';
import { estimateDataUrlKB, readFileAsDataUrl } from '../images';

interface CompressOptions {
  /** The longer side, in pixels. */
  maxDim?: number;
  /**
   * A goal, not a limit: the result can be larger. Missing, zero, negative or non-numeric values
   * give the default.
   */
  targetKB?: number;
  preferJpeg?: boolean;
}

/**
 * Tried from best to worst, so the first result within the target is also the best-looking one.
 */
const QUALITIES = [0.78, 0.68, 0.58, 0.48];

const loadImage = (source: string) =>
  new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('not a readable image'));
    image.src = source;
  });

function encode(image: HTMLImageElement, width: number, height: number, quality: number, asJpeg: boolean) {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d')!;
  const draw = (type: string) => {
    // JPEG has no transparency; without the white ground, see-through areas would turn black.
    if (type === 'image/jpeg') {
      context.fillStyle = '#ffffff';
      context.fillRect(0, 0, width, height);
    }
    context.drawImage(image, 0, 0, width, height);
    return canvas.toDataURL(type, quality);
  };
  const webp = asJpeg ? '' : draw('image/webp');
  // A browser that can't write WebP hands back a PNG from toDataURL, so the prefix decides, not
  // the requested type.
  return webp.startsWith('data:image/webp') ? webp : draw('image/jpeg');
}

const orDefault = (value: unknown, fallback: number) => (Number(value) > 0 ? Number(value) : fallback);

/** A picture as a data URL of about the wanted size; one that can't be read comes back as it is. */
export const smartCompressImageDataUrl = command(
  'smartCompressImageDataUrl',
  async (input: string | Blob | null | undefined, options: CompressOptions = {}): Promise<string> => {
    const source = (typeof input === 'string' ? input : input ? await readFileAsDataUrl(input) : '').trim();
    if (!source || /^(https?:\/\/|data:image\/svg)/i.test(source)) return source;
    const maxDim = orDefault(options.maxDim, 1180);
    const targetKB = orDefault(options.targetKB, 105);
    let image: HTMLImageElement;
    try {
      image = await loadImage(source);
    } catch {
      return source;
    }
    const natural = { width: image.naturalWidth || 1000, height: image.naturalHeight || 750 };
    // Capped at 1, so small pictures are never enlarged. With a maxDim of 1180, 4000 × 3000 gives
    // 0.295 and thus 1180 × 885.
    const scale = Math.min(1, maxDim / Math.max(natural.width, natural.height));
    const width = Math.max(1, Math.round(natural.width * scale));
    const height = Math.max(1, Math.round(natural.height * scale));
    const asJpeg = options.preferJpeg ?? false;
    let best = '';
    for (const quality of QUALITIES) {
      best = encode(image, width, height, quality, asJpeg);
      if (estimateDataUrlKB(best) <= targetKB) return best;
    }
    // Here best holds the lowest quality, 0.48. A modest excess is accepted rather than losing
    // pixels: a target of 105 allows up to 139 KB.
    if (estimateDataUrlKB(best) <= Math.round(targetKB * 1.32) || Math.max(width, height) <= 720) return best;
    const [lessWide, lessHigh] = [
      Math.max(480, Math.round(width * 0.8)),
      Math.max(360, Math.round(height * 0.8)),
    ];
    // Fewer pixels but a higher quality than the last try, so this one can turn out larger; hence
    // the comparison below.
    const smaller = encode(image, lessWide, lessHigh, 0.62, asJpeg);
    return estimateDataUrlKB(smaller) < estimateDataUrlKB(best) ? smaller : best;
  },
);
