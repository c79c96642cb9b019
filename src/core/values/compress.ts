/** Makes pictures small enough to store: every picture that the page keeps has gone through here. */
import { command } from '../command';
import {
  drawOnCanvas,
  estimateDataUrlKB,
  fitWithin,
  loadImage,
  readFileAsDataUrl,
  sizeOf,
} from '../device/images';

interface CompressOptions {
  /** The longer side, in pixels. */
  maxDim?: number;
  targetKB?: number;
  preferJpeg?: boolean;
}

const QUALITIES = [0.78, 0.68, 0.58, 0.48];

function encode(image: HTMLImageElement, width: number, height: number, quality: number, asJpeg: boolean) {
  const webp = asJpeg ? '' : drawOnCanvas(image, { width, height }).toDataURL('image/webp', quality);
  if (webp.startsWith('data:image/webp')) return webp;
  return drawOnCanvas(image, { width, height, onWhite: true }).toDataURL('image/jpeg', quality);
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
    const { width, height } = fitWithin(image.naturalWidth || 1000, image.naturalHeight || 750, maxDim);
    const asJpeg = options.preferJpeg ?? false;
    let best = '';
    for (const quality of QUALITIES) {
      best = encode(image, width, height, quality, asJpeg);
      if (estimateDataUrlKB(best) <= targetKB) return best;
    }
    if (estimateDataUrlKB(best) <= Math.round(targetKB * 1.32) || Math.max(width, height) <= 720) return best;
    const [lessWide, lessHigh] = [
      Math.max(480, Math.round(width * 0.8)),
      Math.max(360, Math.round(height * 0.8)),
    ];
    const smaller = encode(image, lessWide, lessHigh, 0.62, asJpeg);
    return estimateDataUrlKB(smaller) < estimateDataUrlKB(best) ? smaller : best;
  },
);

/** In the background where the browser can, which it can't with an SVG: a phone's photo takes a second. */
async function decode(source: string | Blob): Promise<ImageBitmap | HTMLImageElement> {
  const bitmap = typeof source !== 'string' && (await createImageBitmap(source).catch(() => undefined));
  if (bitmap) return bitmap;
  const image = await loadImage(typeof source === 'string' ? source : await readFileAsDataUrl(source));
  return createImageBitmap(image).catch(() => image);
}

interface Scaling {
  /** The longer side, in pixels. Smaller pictures keep their size. */
  maxDim: number;
  /** For an encoding without transparency. */
  onWhite?: boolean;
}

/** The picture on a new canvas. Rejects when it can't be read. */
export async function drawScaled(source: string | Blob, { maxDim, onWhite }: Scaling) {
  const picture = await decode(source).catch(() => {
    throw new Error('이미지를 읽을 수 없습니다.');
  });
  const canvas = drawOnCanvas(picture, { ...fitWithin(...sizeOf(picture), maxDim), onWhite });
  if (picture instanceof ImageBitmap) picture.close();
  return canvas;
}

/** A JPEG in which small print stays legible, for text recognition and for paper. */
export async function encodeSharp(source: string | Blob, maxDim: number, quality: number): Promise<string> {
  const canvas = await drawScaled(source, { maxDim, onWhite: true });
  const jpeg = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', quality));
  if (!jpeg) throw new Error('이미지를 읽을 수 없습니다.');
  return readFileAsDataUrl(jpeg);
}

/** From this size on the image is wanted for text recognition, not for storing. */
const OCR_MIN_DIM = 1700;

/**
 * A picked or pasted image, ready to be stored: about 105 KB, or 45 KB for a logo or seal. `quality` counts
 * only for the high-resolution JPEG that text recognition asks for, which rejects when the file doesn't decode.
 */
export const compressImageToDataUrl = command(
  'compressImageToDataUrl',
  async (file: Blob | string, maxDim = 1200, quality = 0.8): Promise<string> => {
    const wanted = orDefault(maxDim, 1180);
    if (wanted < OCR_MIN_DIM) {
      return smartCompressImageDataUrl(file, {
        maxDim: Math.min(wanted, 1240),
        targetKB: wanted <= 650 ? 45 : 105,
      });
    }
    return encodeSharp(file, wanted, quality || 0.9);
  },
);
